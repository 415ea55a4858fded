import type { Clock } from '@ob/trade';

/** Knows a button that was pressed twice: the same was wanted of the same rows just before. */
export class SamePress {
  private last = '';
  private at = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly clock: Pick<Clock, 'passed'>,
    private readonly ms: number,
  ) {}

  isAgain(wanted: string): boolean {
    const now = this.clock.passed();
    const isAgain = wanted === this.last && now - this.at < this.ms;
    this.last = wanted;
    this.at = now;
    return isAgain;
  }

  /** Nothing came of it, or the user was asked: the next press is meant. */
  forget(): void {
    this.last = '';
  }
}
