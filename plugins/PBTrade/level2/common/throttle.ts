import type { Clock, Disposable } from '@ob/trade';

/** At once when the last time is long enough ago; otherwise once at the end of the wait, with the newest. */
export class Throttle<T> implements Disposable {
  private last = Number.NEGATIVE_INFINITY;
  private newest: { value: T } | undefined;
  private timer: Disposable | undefined;

  constructor(
    private readonly clock: Clock,
    private readonly wait: number,
    private readonly run: (value: T) => void,
  ) {}

  put(value: T): void {
    this.newest = { value };
    const left = this.last + this.wait - this.clock.passed();
    if (left <= 0) this.flush();
    else this.timer ??= this.clock.after(left, () => this.flush());
  }

  /** What waited is not wanted any more. */
  clear(): void {
    this.timer?.dispose();
    this.timer = this.newest = undefined;
  }

  dispose(): void {
    this.clear();
  }

  private flush(): void {
    const { newest } = this;
    this.clear();
    this.last = this.clock.passed();
    if (newest) this.run(newest.value);
  }
}
