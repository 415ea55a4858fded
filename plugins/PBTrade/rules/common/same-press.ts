import type { Clock } from '@ob/trade';

/** Knows a button that was pressed twice: the same was wanted of the same rows just before. */
export class SamePress {
  private last = '';
  private at = Number.NEGATIVE_INFINITY;
  private among: ReadonlySet<unknown> = new Set();

  constructor(
    private readonly clock: Pick<Clock, 'passed'>,
    private readonly ms: number,
  ) {}

  /** Where rows may be chosen in between: which of them are meant now, and `among` which they were. */
  isAgain(wanted: string, meant: readonly unknown[] = [], among = meant): boolean {
    const now = this.clock.passed();
    const isSoon = wanted === this.last && now - this.at < this.ms;
    const isAgain = isSoon && meant.every((one) => this.among.has(one));
    if (!isAgain) this.among = new Set(among);
    this.last = wanted;
    this.at = now;
    return isAgain;
  }

  /** Nothing came of it, or the user was asked: the next press is meant. */
  forget(): void {
    this.last = '';
  }
}
