import { isMsgTimeValid, type TradeRow, textOf } from '@ob/trade';

/** After so many quotes one after the other it is no late one: it is the clock. */
const CERTAIN = 3;

/**
 * A basis starts a hedge only when its time is now, by the firm's clock, or by this computer's when the firm doesn't tell
 * its time. Where that is wrong the quotes go on and none ever counts.
 */
export class BasisClock {
  private readonly times = new Set<string>();
  private isTold = false;

  constructor(private readonly serverTime: () => Date) {}

  /** Says once how late it is by the quotes, when these show that the clock is wrong. */
  look({ updatetime, isOld }: TradeRow): string {
    if (isMsgTimeValid(this.serverTime(), updatetime)) {
      this.times.clear();
      this.isTold = false;
      return '';
    }
    if (isOld !== true) this.times.add(textOf(updatetime));
    if (this.isTold || this.times.size < CERTAIN) return '';
    this.isTold = true;
    return textOf(updatetime)
      .padStart(6, '0')
      .replace(/^(..)(..)(..)$/, '$1:$2:$3');
  }
}
