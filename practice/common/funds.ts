import { mul, sub } from '../../base/core/common/decimal';
import { isETFStkType, isLofStkType } from '../../base/core/common/trade/security-kinds';
import { ETF_TYPE, marketType, replaceflagConst } from '../../base/core/common/vocabulary/codes';
import type { Securities, Security } from './securities';

// What the issuers of listed funds offer today. ETFs are bought for a basket of shares, LOFs for money.

/** An ETF is bought and given back in multiples of this. */
export const BASKET_UNITS = 100_000;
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

export interface Constituent {
  security: Security;
  /** Shares for one basket. */
  amount: number;
  /** Whether money may take its place (`replaceflagConst`). */
  flag: string;
}

const parts = [
  { market: marketType.sh, first: 600_000, step: 0, flag: BanCashRepl },
  { market: marketType.sh, first: 603_000, step: 0, flag: AllowCashRepl },
  { market: marketType.sh, first: 600_000, step: 37, flag: AllowCashRepl },
  { market: marketType.sh, first: 603_000, step: 74, flag: AllowCashRepl },
  { market: marketType.sz, first: 2001, step: 0, flag: MustCashRepl },
] as const;

/** Accounts that hold an ETF hold some of its shares too. Of foreign ones nobody delivers any. */
export function constituentsOf(securities: Securities, fund: Security, way: unknown = ''): Constituent[] {
  const place = Number(fund.code) - (fund.market === marketType.sh ? 510_010 : 159_001);
  const isPaid = way === CASH_WAY || etfTypeOf(fund) === ETF_TYPE.KJ;
  const share = mul(fund.close, BASKET_UNITS) / (parts.length + 0.5);
  return parts.flatMap(({ market, first, step, flag }) => {
    const security = securities.get(market, String(first + ((place + step) % 800)).padStart(6, '0'));
    if (!security) return [];
    const amount = Math.max(100, Math.floor(share / security.close / 100) * 100);
    return [{ security, amount, flag: isPaid || security.isSuspended ? MustCashRepl : flag }];
  });
}

/** What a basket is worth beside its shares, paid in money. */
export function cashComponentOf(securities: Securities, fund: Security): number {
  const shares = constituentsOf(securities, fund).map(({ security, amount }) => mul(security.close, amount));
  return sub(mul(fund.close, BASKET_UNITS), ...shares);
}
