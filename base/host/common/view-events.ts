import { type Disposable, Emitter } from '../../core/common/lifecycle';
import type { PartAnswer } from './view-held';
import { baseTopics, type ViewMessenger } from './view-messages';

// What happens in a window is told to a view for as long as somebody there listens to it.

const HEAR = 'base.event.hear';
const LEAVE = 'base.event.leave';
const HAPPENED = baseTopics.msgMangerEvent;

/** Something of a window that views may listen to, such as its message manager. */
export type EventSource = (event: string, tell: (value: unknown) => void) => Disposable;

/** The view's end. */
export class WindowEvents {
  private readonly heard = new Map<string, Emitter<unknown>>();
  private telling = Promise.resolve();

  /** `before` may put off an event, and all that follow, until what it is about is here. */
  constructor(
    private readonly line: Pick<ViewMessenger, 'postMessage' | 'onTopic'>,
    before: (name: string) => Promise<unknown> | undefined,
  ) {
    line.onTopic(HAPPENED, ({ payload }) => {
      const { name, value } = payload as { name: string; value: unknown };
      this.telling = this.telling.then(async () => {
        await before(name);
        this.heard.get(name)?.fire(value);
      });
    });
  }

  on(source: string, event: string, listener: (value: unknown) => void): Disposable {
    const name = `${source}:${event}`;
    const known = this.heard.get(name);
    const emitter = known ?? new Emitter<unknown>();
    const listening = emitter.event(listener);
    if (!known) {
      this.heard.set(name, emitter);
      this.line.postMessage({ topic: HEAR, payload: name });
    }
    return {
      dispose: () => {
        listening.dispose();
        if (emitter.size || this.heard.get(name) !== emitter) return;
        this.heard.delete(name);
        this.line.postMessage({ topic: LEAVE, payload: name });
      },
    };
  }
}

/** The window's end, by topic. */
export function answersToListeners(sources: Readonly<Record<string, EventSource>>): Record<string, PartAnswer> {
  return {
    [HEAR](payload, held, tell) {
      const name = String(payload);
      const [source = '', ...event] = name.split(':');
      const listen = Object.hasOwn(sources, source) ? sources[source] : undefined;
      const told = (value: unknown) => tell({ topic: HAPPENED, payload: { name, value } });
      if (listen) held.hold(name, listen(event.join(':'), told));
    },
    [LEAVE]: (payload, held) => held.drop(String(payload)),
  };
}
