import { add, Deci, larger, mul, type Numeric, round, toFixed } from '../decimal';
import {
  BondLevel,
  FixedIncomeType,
  netpriceflag,
  opTypeConst,
  CollateralKindCode as settle,
} from '../vocabulary/codes';
import { bsFlagConst } from '../vocabulary/trade-types';
import type { TradeCache } from './cache';
import { buildStkid } from './markets';
import { numberOf, type TradeRow, textOf } from './row';

// Amounts and choices of bond trades and repos.

export const YEAR = 365;

export interface SecurityRef {
  market: string;
  code: string;
}

/** The face value of a quantity; none for an unknown security. */
export function getDenomination(
  cache: Pick<TradeCache, 'stock'>,
  qty: unknown,
  { market, code }: SecurityRef,
): number | undefined {
  const known = readNumbers({ qty, face: cache.stock(market, code)?.ticketprice });
  return known && mul(known.face, known.qty);
}

export function getSettleAmt(amount: unknown, interest: unknown): number | undefined {
  const known = readNumbers({ amount, interest });
  return known && round(add(known.amount, known.interest), 2);
}

/** Simple interest at a yearly rate in percent. Without a day of use there is none to speak of, not 0. */
export function getInterest(amount: unknown, days: unknown, ratePercent: unknown): number | undefined {
  const known = readNumbers({ amount, days, ratePercent });
  if (!known || !larger(known.days, 0)) return undefined;
  const yearly = new Deci(known.amount).mul(new Deci(known.ratePercent).div(100));
  return yearly.mul(new Deci(known.days).div(YEAR)).round(2).toNumber();
}

/** The numbers that texts begin with, all of them or none: an empty field is no 0. */
export function readNumbers<Name extends string>(values: Record<Name, unknown>): Record<Name, string> | undefined {
  const read = Object.entries<unknown>(values).map(([name, value]) => [name, leading.exec(textOf(value))?.[0].trim()]);
  return read.every(([, value]) => value) ? Object.fromEntries(read) : undefined;
}

const leading = /^\s*[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?/i;

export interface PledgedBond {
  ratio: unknown;
  qty: unknown;
  amt: unknown;
  denomination: number | undefined;
  interest: number | undefined;
  settleAmt: number | undefined;
}

/** What one of several pledged bonds brings. Its rate comes as a fraction. */
export function getMultiPledgedBondData(
  cache: Pick<TradeCache, 'stock'>,
  list: readonly TradeRow[],
  { stkcode, market, takeUpDay, price }: { stkcode: string; market: string; takeUpDay: number; price: number },
): PledgedBond | undefined {
  const stkid = buildStkid(market, stkcode);
  const bond = list.find((item) => item['stkid'] === stkid);
  if (!bond) return undefined;
  const amount = numberOf(bond['impawnamt']);
  const interest = getInterest(amount, takeUpDay, mul(price, 100));
  return {
    ratio: bond['exchrate'],
    qty: bond['impawnqty'],
    amt: bond['impawnamt'],
    denomination: getDenomination(cache, bond['impawnqty'], { market, code: stkcode }),
    interest,
    settleAmt: getSettleAmt(amount, interest),
  };
}

const flags: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  [opTypeConst.Buy]: {
    [FixedIncomeType.specify]: bsFlagConst.XQBXSSB,
    [FixedIncomeType.ensure]: bsFlagConst.XQBDJSB,
    [FixedIncomeType.click]: bsFlagConst.XQSDJQR,
    [FixedIncomeType.merge]: bsFlagConst.XQBHBSB,
  },
  [opTypeConst.Sale]: {
    [FixedIncomeType.specify]: bsFlagConst.XQSXSSB,
    [FixedIncomeType.ensure]: bsFlagConst.XQSDJSB,
    [FixedIncomeType.click]: bsFlagConst.XQBDJQR,
    [FixedIncomeType.merge]: bsFlagConst.XQSHBSB,
  },
};

/** The flag of a trade on a fixed-income platform. Who clicks a quote confirms the other side's declaration. */
export function getFixedIncomeBsflag(opType: string, kind: string): string | undefined {
  return flags[opType]?.[kind];
}

export interface Choice {
  value: string;
  label: string;
}

/** How a bond can be settled: 全额 (T+0). `text` captions a code of the dictionaries settle_type and settle_period. */
export function getSettleTypeList(
  cache: Pick<TradeCache, 'bond'>,
  market: string,
  code: string,
  text: (dict: 'settle_type' | 'settle_period', code: string) => string,
): Choice[] {
  const bond = cache.bond(market, code);
  if (!bond?.settletype) return [];
  const types = bond.settletype === settle.DBJFDBJS ? [settle.FDBJS, settle.DBJS] : [bond.settletype];
  return types.map((value) => ({ value, label: `${text('settle_type', value)} (${text('settle_period', value)})` }));
}

export function getAccruedInterest(
  cache: Pick<TradeCache, 'bond'>,
  market: string,
  code: string,
  qty: Numeric,
): number {
  const interest = numberOf(cache.bond(market, code)?.nextbondintr);
  return interest ? mul(qty, interest) : 0;
}

/** What a trader wants to know of a bond, with its captions. What the firm doesn't say is left out. */
export function bondFacts(bond: Readonly<Record<string, unknown>>): readonly (readonly [string, string])[] {
  const { appraise, netpriceflag: priceKind, nextbondintr, exchrate, changetype } = bond;
  const has = (value: unknown) => value !== undefined && value !== null && value !== '';
  const trend = { 1: '（上调）', 2: '（下调）' }[String(changetype)] ?? '';
  const facts: [string, string | false | undefined][] = [
    ['信用评级', BondLevel[String(appraise)]],
    ['报价方式', has(priceKind) && (String(priceKind) === netpriceflag.netprice ? '净价' : '全价')],
    ['应计利息', has(nextbondintr) && toFixed(String(nextbondintr), 8)],
    ['折算率', has(exchrate) && `${new Deci(String(exchrate)).mul(100).toString()}%${trend}`],
  ];
  return facts.filter((fact): fact is [string, string] => Boolean(fact[1]));
}
