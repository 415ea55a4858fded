/*
 * Puts securities in order by a chosen measure and answers with one page of full rows. `rank`
 * first has a key worked out for each member, sorts by it and cuts out the page, then works out
 * the keys of that page again and sorts it once more before the rows are made. For long lists the
 * first pass uses rough totals and the second exact ones. Passes under way are shared through
 * `running`, but no result is kept once it is finished.
 */
import type { Clock } from '../../../base/core/common/clock';
import { RankSortType as R } from '../../../base/schema/common/quote/enums';
import type { RankRes, RankRow } from '../../../base/schema/common/quote/records';
import type { Prices } from '../prices';
import { mapCalmly } from './calmly';
import type { Listed } from './listing';
import type { MarketData } from './market-data';
import { type Minute, startOfDay } from './trading-day';

export interface Ranking {
  /**
   * A number without a key of its own ranks by change in per cent.
   */
  sort: number;
  isRising: boolean;
  from: number;
  count: number;
}

/** The totals of so many aren't added up before anybody is answered. */
const MANY = 1000;

type Key = (one: Listed, now: number, total: Minute) => number | string;

interface Keyed {
  one: Listed;
  key: number | string;
}

/** Securities in an order. */
export class Rankings {
  /** What is being worked out. Whoever asks for the same meanwhile waits for it too. */
  private readonly running = new Map<readonly Listed[], Map<number, Promise<Keyed[]>>>();

  constructor(
    private readonly clock: Clock,
    private readonly prices: Prices,
    private readonly market: MarketData,
  ) {}

  /** One page of them, and how many there are. */
  async rank(members: readonly Listed[], { sort, isRising, from, count }: Ranking): Promise<RankRes> {
    const page = inOrder(await this.keyed(members, sort), isRising).slice(from, from + count);
    // prices have moved since, and the totals of these few are soon added up
    const now = this.clock.now();
    // Only the order within the page is corrected, so that it fits the values shown. Who is on the
    // page was settled by the first pass.
    const keyed = page.map(({ one }) => ({ one, key: this.keyOf(sort)(one, now, this.market.total(one)) }));
    return { total: members.length, data: inOrder(keyed, isRising).map(({ one }) => this.row(one)) };
  }

  private keyOf(sort: number): Key {
    return this.keys[sort] ?? (this.keys[R.RST_CHANGE_PCT] as Key);
  }

  private keyed(members: readonly Listed[], sort: number): Promise<Keyed[]> {
    // Found by the list itself and not by its contents: callers share a pass only if they hand
    // over the same array.
    const bySort = this.running.get(members) ?? new Map<number, Promise<Keyed[]>>();
    this.running.set(members, bySort);
    const running = bySort.get(sort);
    if (running) return running;
    // One moment for all, so that no member is compared at a later price than another.
    const [keyOf, now] = [this.keyOf(sort), this.clock.now()];
    const totalOf = (one: Listed) => (members.length > MANY ? this.market.roughTotal(one) : this.market.total(one));
    const found = mapCalmly(this.clock, members, (one) => ({ one, key: keyOf(one, now, totalOf(one)) }));
    // Stored before anything is awaited, so a second page asked for meanwhile finds it.
    bySort.set(sort, found);
    // Removed after a failure as well, so the next to ask starts anew and doesn't get the old
    // error.
    return found.finally(() => bySort.delete(sort));
  }

  private row(one: Listed): RankRow {
    const { id, data: quote, info, priceBase } = this.market.quote(one, true);
    const { netin } = this.market.capitalFlow(one);
    return { id, quote, info, priceBase, accer: quote?.accer ?? 0, netInflow: netin, contribution: 0 };
  }

  private readonly keys: Readonly<Record<number, Key>> = {
    [R.RST_CODE]: ({ security }) => security.code,
    [R.RST_NOW]: ({ security }, now) => this.prices.last(security, now),
    [R.RST_PCLOSE]: ({ security }) => security.close,
    // The price at the start of the day serves as the open, without any minutes being added up.
    [R.RST_OPEN]: ({ security }, now) => this.prices.last(security, startOfDay(now)),
    [R.RST_CHANGE]: ({ security }, now) => this.prices.last(security, now) - security.close,
    [R.RST_CHANGE_PCT]: ({ security }, now) => this.prices.last(security, now) / security.close,
    // Earnings are told as a fixed part of the last close, so this ratio gives the same order as
    // the true one.
    [R.RST_PE]: ({ security }, now) => this.prices.last(security, now) / security.close,
    [R.RST_ACCER_5_MIN]: ({ security }, now) =>
      this.prices.last(security, now) / this.prices.last(security, now - 300_000),
    [R.RST_VOLUME]: (_one, _now, { volume }) => volume,
    [R.RST_AMOUNT]: (_one, _now, { amount }) => amount,
    [R.RST_HIGH]: (_one, _now, { high }) => high,
    [R.RST_LOW]: (_one, _now, { low }) => low,
    [R.RST_AMPLITUDE]: ({ security }, _now, { high, low }) => (high - low) / security.close,
    [R.RST_TURNOVER]: (one, _now, total) => this.market.turnover(one, total),
    // Flows are scaled by `priceBase`, so they are scaled back before securities with different
    // ones are compared: 5,000 with 2 decimals and 50,000 with 3 are both 50.
    [R.RST_NET_INFLOW]: (one, _now, total) => this.market.capitalFlow(one, total).netin / 10 ** one.priceBase,
  };
}

function inOrder(keyed: readonly Keyed[], isRising: boolean): Keyed[] {
  const sign = isRising ? 1 : -1;
  // Sorts a copy, because those who share a pass hold the same array. Equal keys keep the order of
  // the members, whichever way the list runs.
  return [...keyed].sort((some, other) => (some.key === other.key ? 0 : some.key < other.key ? -sign : sign));
}
