import { Emitter } from '../../../core/common/lifecycle';
import { isFtMarket } from '../../../core/common/trade/markets';
import { numberOf, type TradeRow } from '../../../core/common/trade/row';
import { marketType } from '../../../core/common/vocabulary/codes/markets';
import { type CachedQuote, momentOf, withTime } from './cached-quote';
import { changeText } from './quote-values';

export type QuoteCallback = (quote: CachedQuote | undefined, isPushed?: boolean) => void;

export interface QuoteTableHost {
  onChange(quote: CachedQuote): void;
  /** Seconds for which a Hong Kong quote with a whole book stands against one from elsewhere. */
  hongKongTimeout(): number;
}

const hongKong = new Set<string>([marketType.ggt, marketType.szgt]);

/** The last quote of each security that was watched or asked for, by market and code joined by ":". */
export class QuoteTable {
  readonly rows = new Map<string, CachedQuote>();
  private readonly changes = new Emitter<CachedQuote>();
  readonly onQuote = this.changes.event;
  /** Whose prices nobody follows any more. */
  private readonly left = new Set<string>();
  /** Who waits for the next price of a security. */
  private readonly waiting = new Map<string, QuoteCallback>();

  constructor(private readonly host: QuoteTableHost) {}

  get(market: string, stkcode: string): CachedQuote | undefined {
    return this.rows.get(keyOf(market, stkcode));
  }

  set(market: string, stkcode: string, quote: TradeRow, isPushed = false): void {
    const key = keyOf(market, stkcode);
    const kept = withTime(quote) as CachedQuote;
    this.rows.set(key, kept);
    this.host.onChange(kept);
    this.changes.fire(kept);
    const callback = isPushed && this.waiting.get(key);
    if (!callback) return;
    this.waiting.delete(key);
    callback(kept, true);
  }

  /** The newest price of a line that tells them in their order. */
  push(market: string, stkcode: string, quote: CachedQuote): void {
    this.set(market, stkcode, { ...ofSameDay(this.get(market, stkcode), quote), ...quote }, true);
  }

  /** Says once more what is known. */
  tell(market: string, stkcode: string): void {
    const known = this.get(market, stkcode);
    if (known) this.host.onChange(known);
  }

  /**
   * New fields of a quote. One that is not newer than what is known says nothing. Where nobody follows the prices one as new
   * does: nothing has been traded since, and what is known is still the latest.
   */
  update(market: string, stkcode: string, fields: TradeRow): void {
    const quote: TradeRow = withTime({ market, stkcode, ...changeOf(market, fields), ...fields });
    const known = this.get(market, stkcode);
    if (known?.isOld && this.left.has(keyOf(market, stkcode))) {
      // the firm tells whole seconds
      if (momentOf(quote['time']) < Math.floor(momentOf(known.time) / 1000) * 1000) return;
    } else if (known) {
      const isBookKept = hongKong.has(market) && numberOf(known['buyprice2']) !== 0;
      const least = isBookKept ? this.host.hongKongTimeout() * 1000 : 0;
      if (momentOf(quote['time']) - least <= momentOf(known.time)) return;
    }
    this.set(market, stkcode, { ...ofSameDay(known, quote), ...quote, isOld: false }, true);
  }

  /** No more prices come for it, until the next one does. */
  markOld(market: string, stkcode: string): void {
    const known = this.get(market, stkcode);
    if (known && !known.isOld) this.set(market, stkcode, { ...known, isOld: true });
  }

  /** Its prices are followed from now on, or not any more. */
  follow(market: string, stkcode: string, isFollowed: boolean): void {
    if (isFollowed) this.left.delete(keyOf(market, stkcode));
    else {
      this.left.add(keyOf(market, stkcode));
      this.markOld(market, stkcode);
    }
  }

  /** Takes the place of who has waited for the same security. */
  await(market: string, stkcode: string, callback: QuoteCallback): void {
    this.waiting.set(keyOf(market, stkcode), callback);
  }

  /** The wait is over: gives what there is to the one who still waits. */
  giveUp(market: string, stkcode: string, callback: QuoteCallback): void {
    const key = keyOf(market, stkcode);
    if (this.waiting.get(key) !== callback) return;
    this.waiting.delete(key);
    callback(this.rows.get(key));
  }
}

/** How far another price had moved says nothing of this one. Futures are held against what was settled. */
function changeOf(market: string, { lastprice, closeprice }: TradeRow): { roc?: string } {
  const [last, close] = [numberOf(lastprice), numberOf(closeprice)];
  return last > 0 && close > 0 && !isFtMarket(market) ? { roc: changeText(last, close) } : {};
}

/** What the new quote doesn't tell: yesterday's highest, average and limits are none of today. */
function ofSameDay(known: CachedQuote | undefined, { time }: TradeRow): CachedQuote | undefined {
  return isSameDay(known?.time, time) ? known : undefined;
}

/** By the times of two quotes. One that tells none is of the same day as any. */
export function isSameDay(one: unknown, other: unknown): boolean {
  const [before, now] = [one, other].map((time) => String(numberOf(time) || '').slice(0, 8));
  return !before || !now || before === now;
}

function keyOf(market: string, stkcode: string): string {
  return `${market}:${stkcode}`;
}
