import { formatDate } from '../date';
import { marketsFt, marketType, marketTypeForHS } from '../vocabulary/codes';
import { Constants } from '../vocabulary/constants';
import { numberOf, type TradeRow } from './row';

// Markets are one-letter texts everywhere. A security's id is its code with the market's letters behind it.

const futuresMarkets = new Set<string>(marketsFt);
const suffixes = Constants.marketCode;
const markets = new Map(Object.entries(suffixes).map(([market, suffix]) => [suffix, market]));

/** What counters call the markets, and the other way round. */
export const countersMarkets: ReadonlyMap<string, string> = new Map(
  Object.entries(marketType).map(([name, market]) => [market, marketTypeForHS[name as keyof typeof marketType]]),
);
export const marketsOfCounters: ReadonlyMap<string, string> = new Map(
  [...countersMarkets].map(([market, type]) => [type, market]),
);

export function isFtMarket(market: string): boolean {
  return futuresMarkets.has(market);
}

/** 600000 in Shanghai is 600000SS. Futures and markets without letters keep the code alone. */
export function buildStkid(market: string, stkcode: string): string {
  return stkcode + (suffixes[market] ?? '');
}

export interface SecurityId {
  stkcode: string;
  market: string;
}

/** The other way round. Only ids of exchange-traded securities can be taken apart. */
export function parseStkid(stkid: string): SecurityId | undefined {
  const [, stkcode, suffix = ''] = /^(\d{5,6})(SS|SZ|GG|SG|NT)$/.exec(stkid) ?? [];
  const market = markets.get(suffix);
  return stkcode && market ? { stkcode, market } : undefined;
}

/** Whether one of a market's times of continuous trading is now. The firm gives them as hhmmss. */
export function isWithinAuctionTimes(times: readonly TradeRow[], market: string, now: Date): boolean {
  const time = Number(formatDate('hhmmss', now));
  return times.some(
    (row) => row['market'] === market && time >= numberOf(row['begintime']) && time < numberOf(row['endtime']),
  );
}
