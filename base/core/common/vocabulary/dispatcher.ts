import { type Disposable, Emitter } from '../lifecycle';

/** An action's type is "<plugin>:<action>", a word of the application's constants or a number of `ActionTypes`. */
export interface Action {
  readonly type: string | number;
  readonly [field: string]: unknown;
}

export interface Dispatched {
  readonly source: 'SERVER_ACTION' | 'VIEW_ACTION' | 'PLUGIN_ACTION';
  readonly action: Action;
}

/**
 * Brings actions to everyone who registered, in the order of registration. One action is delivered to all before the
 * next one starts: what a handler dispatches meanwhile waits its turn. Handlers may come and go during a delivery.
 */
export class ActionDispatcher {
  private readonly handlers = new Emitter<Dispatched>();
  private readonly waiting: Dispatched[] = [];
  private delivering = false;

  register(handler: (payload: Dispatched) => void): Disposable {
    return this.handlers.event(handler);
  }

  dispatch(payload: Dispatched): void {
    this.waiting.push(payload);
    if (this.delivering) return;
    this.delivering = true;
    try {
      for (let next = this.waiting.shift(); next; next = this.waiting.shift()) this.handlers.fire(next);
    } finally {
      this.delivering = false;
    }
  }

  handleViewAction(action: Action): void {
    this.dispatch({ source: 'VIEW_ACTION', action });
  }

  handlePluginAction(action: Action): void {
    this.dispatch({ source: 'PLUGIN_ACTION', action });
  }
}

/** The window's own dispatcher. */
export const AppDispatcher = new ActionDispatcher();
