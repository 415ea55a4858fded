import { mul } from '../../base/core/common/decimal';
import { isETFStkType, isHKMarket, isLofStkType } from '../../base/core/common/trade/security-kinds';
import { ETF_TYPE, marketType, replaceflagConst } from '../../base/core/common/vocabulary/codes';
import { yuanRate } from './exchange/currency';
import type { Securities, Security } from './securities';

// What the issuers of listed funds offer today. ETFs are bought for a basket of shares, LOFs for money.

/** Most ETFs are made and given back in multiples of this. */
const BASKET_UNITS = 100_000;
/** Subscribed to at this price, before there is a market for it. */
export const ISSUE_PRICE = 1;
/** The least that a LOF is bought for, and the least of it that is given back. */
export const LEAST_AMOUNT = 1000;
export const LEAST_UNITS = 100;

const { BanCashRepl, AllowCashRepl, MustCashRepl } = replaceflagConst;

export const isListedFund = ({ market, stktype }: Pick<Security, 'market' | 'stktype'>): boolean =>
  market !== marketType.CW && (isETFStkType(stktype) || isLofStkType(stktype));

/** By the end of the code: 95 is being issued, 94 takes nobody, 93 only redemptions, 92 only purchases. */
export interface Offer {
  isIssued: boolean;
  canBuy: boolean;
  canRedeem: boolean;
}

export function offerOf(fund: Pick<Security, 'market' | 'stktype' | 'code'>): Offer {
  const end = isListedFund(fund) ? fund.code.slice(-2) : '';
  const isIssued = end !== '95';
  return {
    isIssued,
    canBuy: isIssued && end !== '94' && end !== '93',
    canRedeem: isIssued && !['92', '94'].includes(end),
  };
}

/** Of the same place in their lists: every fifth one holds foreign shares, a third of the others those of both exchanges. */
export function etfTypeOf({ code }: Pick<Security, 'code'>): string {
  const number = Number(code);
  if (number % 5 === 4) return ETF_TYPE.KJ;
  return number % 3 ? ETF_TYPE.BSC : ETF_TYPE.KSC;
}

/** In which way an ETF changes hands: those that end in 0 can also be had for money alone. */
export const CASH_WAY = '1';
export const waysOf = ({ code }: Pick<Security, 'code'>): readonly string[] =>
  code.endsWith('0') ? ['0', CASH_WAY] : ['0'];

/** Whose shares a fund across borders has: 1 is Hong Kong, whose prices terminals know. */
export const sharesAbroadOf = (fund: Pick<Security, 'code'>): string =>
  etfTypeOf(fund) === ETF_TYPE.KJ ? (Number(fund.code) % 2 ? '2' : '1') : '0';

export interface Constituent {
  security: Security;
  /** Shares for one basket. */
  amount: number;
  /** Whether money may take its place (`replaceflagConst`). */
  flag: string;
}

interface Part {
  market: string;
  first: number;
  step: number;
  flag: string;
}

const parts: readonly Part[] = [
  { market: marketType.sh, first: 600_000, step: 0, flag: BanCashRepl },
  { market: marketType.sh, first: 603_000, step: 0, flag: AllowCashRepl },
  { market: marketType.sh, first: 600_000, step: 37, flag: AllowCashRepl },
  { market: marketType.sh, first: 603_000, step: 74, flag: AllowCashRepl },
  { market: marketType.sz, first: 2001, step: 0, flag: MustCashRepl },
];

/** Suspended, refused by the firm, or without limits: nobody who buys a whole basket gets these. */
const isHardToGet = (code: number) => [77, 13, 55].includes(code % 100);
const listOf = (market: string, first: number, count: number, flag: string): Part[] =>
  Array.from({ length: count * 2 }, (_, step) => ({ market, first, step, flag }))
    .filter((part) => !isHardToGet(part.first + part.step))
    .slice(0, count);
const abroad = (market: string) => listOf(market, 1, 30, MustCashRepl);
const suspended = [77, 177, 277].map((step) => ({ market: marketType.sh, first: 600_000, step, flag: AllowCashRepl }));

/** These have long lists of their own: 300 shares of both exchanges, and one in which three are suspended. */
export const WIDE_FUND = '510300';
export const HALTED_FUND = '510306';
const own: Readonly<Record<string, { units: number; parts: readonly Part[] }>> = {
  [WIDE_FUND]: {
    units: 1_000_000,
    parts: [...listOf(marketType.sh, 600_000, 200, AllowCashRepl), ...listOf(marketType.sz, 2001, 100, AllowCashRepl)],
  },
  [HALTED_FUND]: { units: 200_000, parts: [...listOf(marketType.sh, 600_000, 17, AllowCashRepl), ...suspended] },
};

/** An ETF is made and given back in multiples of this. */
export const unitsOf = ({ code }: Pick<Security, 'code'>): number => own[code]?.units ?? BASKET_UNITS;

/** They are those of the day before, and asked for by the thousand. */
const known = new WeakMap<Security, Map<boolean, readonly Constituent[]>>();

/** Accounts that hold an ETF hold some of its shares too. Of foreign ones nobody delivers any. */
export function constituentsOf(securities: Securities, fund: Security, way: unknown = ''): readonly Constituent[] {
  const ways = known.get(fund) ?? new Map<boolean, readonly Constituent[]>();
  known.set(fund, ways);
  const isForCash = way === CASH_WAY;
  const list = ways.get(isForCash) ?? listed(securities, fund, isForCash);
  ways.set(isForCash, list);
  return list;
}

function listed(securities: Securities, fund: Security, isForCash: boolean): Constituent[] {
  const isForeign = etfTypeOf(fund) === ETF_TYPE.KJ;
  const isOfHongKong = sharesAbroadOf(fund) === '1';
  const place =
    own[fund.code] || isOfHongKong ? 0 : Number(fund.code) - (fund.market === marketType.sh ? 510_010 : 159_001);
  const list =
    own[fund.code]?.parts ??
    (isOfHongKong ? abroad(fund.market === marketType.sh ? marketType.ggt : marketType.szgt) : parts);
  const share = (fund.close * unitsOf(fund)) / (list.length + 0.5);
  return list.flatMap(({ market, first, step, flag }) => {
    const code = String(first + ((place + step) % 800));
    const security = securities.get(market, code.padStart(isHKMarket(market) ? 5 : 6, '0'));
    if (!security) return [];
    const amount = Math.max(100, Math.floor(share / yuanOf(security) / 100) * 100);
    const isPaid = isForCash || isForeign || security.isSuspended;
    return [{ security, amount, flag: isPaid ? MustCashRepl : flag }];
  });
}

/** What one share counts as where money stands for it. */
export function yuanOf(security: Security, price = security.close): number {
  const rate = yuanRate(security, true);
  return rate === 1 ? price : mul(price, rate);
}

/** What a basket is worth beside its shares, paid in money. */
export function cashComponentOf(securities: Securities, fund: Security): number {
  let cash = fund.close * unitsOf(fund);
  for (const { security, amount } of constituentsOf(securities, fund)) cash -= yuanOf(security) * amount;
  return Math.round(cash * 100) / 100;
}
