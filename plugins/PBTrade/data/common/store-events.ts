import { type Disposable, Emitter, processLog, type StoreEvent } from '@ob/trade';

/** What the trade cache tells its listeners, by the names in `storeEvent`. One that fails keeps no other from hearing. */
export class StoreEvents {
  private readonly emitters = new Map<StoreEvent, Emitter<unknown>>();

  on<T = unknown>(event: StoreEvent, listener: (value: T) => void): Disposable {
    const emitter = this.emitters.get(event) ?? new Emitter<unknown>(logError);
    this.emitters.set(event, emitter);
    return emitter.event(listener as (value: unknown) => void);
  }

  emit(event: StoreEvent, value?: unknown): void {
    this.emitters.get(event)?.fire(value);
  }
}

function logError(error: unknown): void {
  processLog.error('[PBCS] a listener of the trade cache failed', error);
}
