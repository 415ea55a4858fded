/** Something that holds on to something else until it is disposed. Whoever gets one owns it. */
export interface Disposable {
  dispose(): void;
}

export function toDisposable(release: () => void): Disposable {
  let done = false;
  return {
    dispose() {
      if (done) return;
      done = true;
      release();
    },
  };
}

/** Owns disposables and releases them together, the newest first. Adding to a disposed store releases at once. */
export class DisposableStore implements Disposable {
  private items: Disposable[] = [];
  private disposed = false;

  add<T extends Disposable>(item: T): T {
    if (this.disposed) item.dispose();
    else this.items.push(item);
    return item;
  }

  clear(): void {
    const items = this.items;
    this.items = [];
    for (let i = items.length - 1; i >= 0; i--) items[i]?.dispose();
  }

  dispose(): void {
    this.disposed = true;
    this.clear();
  }
}

/** What a service offers to listen to: `service.onChange(listener)` gives the disposable that ends it. */
export type Event<T> = (listener: (value: T) => void) => Disposable;

/**
 * The owner's side of an `Event`. Listeners may come and go while one value is delivered: those that were there when
 * it fired get it, unless they left meanwhile. A listener that throws does not keep the others from hearing.
 */
export class Emitter<T> implements Disposable {
  private listeners: { call: (value: T) => void; gone: boolean }[] = [];

  constructor(private readonly onError: (error: unknown) => void = rethrowLater) {}

  readonly event: Event<T> = (call) => {
    const entry = { call, gone: false };
    this.listeners = [...this.listeners, entry];
    return toDisposable(() => {
      entry.gone = true;
      this.listeners = this.listeners.filter((other) => other !== entry);
    });
  };

  get size(): number {
    return this.listeners.length;
  }

  fire(value: T): void {
    for (const entry of this.listeners) {
      if (entry.gone) continue;
      try {
        entry.call(value);
      } catch (error) {
        this.onError(error);
      }
    }
  }

  dispose(): void {
    for (const entry of this.listeners) entry.gone = true;
    this.listeners = [];
  }
}

/** An error in a listener is a fault of ours: it must reach the crash guard, but not the one who fired the event. */
function rethrowLater(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}
