import type { Clock, Disposable } from '@ob/trade';

/** A list that is read while it moves is put in order so often, at most. */
const EVERY = 300;

/** Runs soon after it was asked to, once for however many asked. Thousands of quotes a second do. */
export class Passes implements Disposable {
  private planned: Disposable | undefined;
  private last = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly clock: Pick<Clock, 'passed' | 'after'>,
    private readonly run: () => void,
  ) {}

  soon(): void {
    if (this.planned) return;
    const wait = Math.max(0, this.last + EVERY - this.clock.passed());
    this.planned = this.clock.after(wait, () => {
      this.planned = undefined;
      this.last = this.clock.passed();
      this.run();
    });
  }

  dispose(): void {
    this.planned?.dispose();
  }
}
