/*
 * Passes named events from emitters to listeners, with one Emitter per name, created when the name
 * gets its first listener.
 */
import { type Disposable, Emitter } from '../../core/common/lifecycle';

/** Events by name, each with one value. */
export class EventBus {
  private readonly emitters = new Map<string, Emitter<unknown>>();

  addEventListener<T = unknown>(name: string, listener: (data: T) => void): Disposable {
    const emitter = this.emitters.get(name) ?? new Emitter<unknown>();
    this.emitters.set(name, emitter);
    return emitter.event(listener as (data: unknown) => void);
  }

  once<T = unknown>(name: string, listener: (data: T) => void): Disposable {
    // Stops listening before the call, so a listener that emits the same name again isn't called
    // twice.
    const listening = this.addEventListener<T>(name, (data) => {
      listening.dispose();
      listener(data);
    });
    return listening;
  }

  /**
   * Without listeners the value is dropped, not kept for later ones.
   */
  emit(name: string, data?: unknown): void {
    this.emitters.get(name)?.fire(data);
  }
}

/** The page's own. */
export const globalEventBus = new EventBus();
