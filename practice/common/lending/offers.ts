import { countersMarkets } from '../../../base/core/common/trade/markets';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { marketType } from '../../../base/core/common/vocabulary/codes';
import { isLent } from '../base-info/account-data';
import type { Securities, Security } from '../securities';

// What can be borrowed, for how long and at what rate. Some of each security is there for any number of days.

export const LONGEST = 182;
const terms = ['7', '14', '28', '91', String(LONGEST)] as const;
const ANY = `1-${LONGEST}`;

/** Sources that can be had today, or on the next trading day. */
export type Day = 'T0' | 'T1';

export interface Offer {
  readonly id: number;
  readonly security: Security;
  /** "7", or "1-182" where the client says how many. */
  readonly duration: string;
  readonly rate: number;
  /** What nobody has taken yet. */
  left: number;
}

const exchanges = new Set<string>([marketType.sh, marketType.sz]);
const numberOfCode = ({ code }: Security) => Number(code) / 10;

/** A year's, as a fraction: 3 to 7.25 per cent. Those for a long time cost more. */
export const rateOf = (security: Security, days: number): number =>
  (300 + 50 * (numberOfCode(security) % 9) + (days > 14 ? 25 : 0)) / 10_000;

/** What the firm keeps for each account by itself isn't offered. */
export const isOffered = (one: Security): boolean =>
  exchanges.has(one.market) && isLent(one) && !one.code.endsWith('30') && !one.isSuspended;

export function offersOf(securities: Securities, day: Day): Offer[] {
  const first = day === 'T0' ? 1_000_000 : 2_000_000;
  return securities.of(isOffered).flatMap((security, at) =>
    [...terms, ANY].map((duration, term) => ({
      ...{ id: first + at * 10 + term, security, duration },
      rate: rateOf(security, Number(duration) || LONGEST),
      left: 1000 * (1 + ((numberOfCode(security) + term * (day === 'T0' ? 3 : 5)) % 9)),
    })),
  );
}

export const exchangeOf = ({ market }: { market: string }) => countersMarkets.get(market) ?? '';

export function offerRow({ id, security, duration, rate, left }: Offer, lastprice: number): TradeRow {
  const { code: stockCode, name: stockName } = security;
  return { id, exchangeType: exchangeOf(security), stockCode, stockName, duration, rate, stockNum: left, lastprice };
}

/** Securities with the sum of what there is, and the lowest rate. */
export function summaryRows(offers: readonly Offer[]): TradeRow[] {
  const summaries = new Map<Security, TradeRow & { rate: number; stockNum: number }>();
  for (const { id, security, rate, left } of offers) {
    const known = summaries.get(security) ?? {
      ...{ id, exchangeType: exchangeOf(security), stockCode: security.code, rate, stockNum: 0 },
      ...{ newFlag: numberOfCode(security) % 17 ? '0' : '1', indtChName: security.name.slice(2) },
    };
    summaries.set(security, { ...known, rate: Math.min(known.rate, rate), stockNum: known.stockNum + left });
  }
  return [...summaries.values()];
}
