import { type Clock, type Disposable, processLog } from '@ob/trade';

/** Hands on at most `count` items in `ms`, the first ones at once. However many follow, none waits longer than its turn. */
export class BufferQueue<Item> implements Disposable {
  count = 10;
  ms = 100;
  private items: Item[] = [];
  private pause: Disposable | undefined;

  constructor(
    private readonly clock: Clock,
    private readonly consume: (items: Item[]) => void,
  ) {}

  add(items: readonly Item[]): void {
    this.items.push(...items);
    if (!this.pause) this.next();
  }

  /** What has not been handed on, and won't be. */
  clear(): Item[] {
    return this.items.splice(0);
  }

  dispose(): void {
    this.pause?.dispose();
    this.items = [];
  }

  private next(): void {
    this.pause = undefined;
    if (!this.items.length) return;
    processLog.info('[BufferQueue]', this.items.length);
    this.pause = this.clock.after(this.ms, () => this.next());
    this.consume(this.items.splice(0, Math.max(1, this.count)));
  }
}
