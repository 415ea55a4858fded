import { add, div, mul, type Numeric, sub } from '../../core/common/decimal';
import type { ExchangeRate, Security, TradeCache } from '../../core/common/trade/cache';
import { isFtMarket } from '../../core/common/trade/markets';
import { numberOf, splitList, type TradeRow, textOf } from '../../core/common/trade/row';
import {
  isBondStkType,
  isConvertibleBond,
  isGpStkType,
  isHKMarket,
  isStockOptionStkType,
  standardBonds,
} from '../../core/common/trade/security-kinds';
import { marketType, StockOptionHoldDirection, StockTradeType } from '../../core/common/vocabulary/codes/markets';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { isCleanQuoted } from './bond-prices';

// Holdings as lists show them: what they cost, what they are worth, and what they have earned.

export interface HoldCache extends Pick<TradeCache, 'asset' | 'stock' | 'quote' | 'bond'> {
  getHKExchangeRate(market?: string): ExchangeRate;
}

const FACE = 100;
const NO_CHANGE = '0.00%';

/** What a holding is worth now. */
export interface HoldingWorth {
  /** There is a price. Without one its value isn't known, and 0 stands for it and for the profit. */
  readonly isPriced: boolean;
  /** The day's rate of its currency isn't there yet: 0 stands for its cost, too. */
  readonly isUnrated?: boolean;
  /** It may still come. */
  readonly isAwaited?: boolean;
  readonly last: number;
  readonly costPrice: number;
  readonly cost: number;
  readonly value: number;
  readonly profit: number;
  /** Of the price since yesterday, as a text. */
  readonly change: string;
  /** Of funds over the counter, in percent of their cost: income that was paid, and all of it. */
  readonly paidIncome: number;
  readonly allIncome: number;
}

/** The fields of a record under which screens find it. */
const fields: Readonly<Record<Exclude<keyof HoldingWorth, 'isPriced' | 'isUnrated' | 'isAwaited'>, string>> = {
  ...{ last: F.FN_LASTPRICE, costPrice: F.FN_COSTPRICE, cost: F.FN_COST_S, value: F.FN_STKMKTVALUE },
  profit: F.FN_FLOATPROFIT,
  ...{ change: F.FN_RISEDOWNRATE, paidIncome: F.FN_HOLD_INCOME_BALANCE, allIncome: F.FN_ACCINCOME },
};

/** Completed copies. Fields that a row lists under `useOrginalDataKey` stay as they came. */
export function dealHoldData(cache: HoldCache, rows: readonly TradeRow[]): TradeRow[] {
  return rows.map((row) => {
    const worth = holdingWorth(cache, row);
    const account = (cache.asset(row[F.FN_PROJECTID]) ?? {}) as TradeRow;
    const value: TradeRow = { ...row, [F.FN_CUSTID]: account[F.FN_CUSTID] };
    value[F.FN_EX_FUNDACCT] = account[F.FN_EX_FUNDACCT];
    for (const [name, field] of Object.entries(fields)) value[field] = worth[name as keyof HoldingWorth];
    value[F.FN_PROFITRATE] = profitRateOf(worth);
    value[F.FN_EX_HOLDQRY_RATIO_S] = ratioOf(worth, (account['detail'] as TradeRow | undefined)?.[F.FN_NETASSET]);
    return value;
  });
}

/** In percent: of the profit to the cost, and of the value to the account's net asset. */
export const profitRateOf = ({ profit, cost }: HoldingWorth) => (cost > 0 ? percentOf(profit, cost) : 0);
export const ratioOf = ({ value }: HoldingWorth, netAsset: unknown) => percentOf(value, amountOf(netAsset));

/** Asked for some ten thousand holdings at a time: it copies nothing. */
export function holdingWorth(cache: HoldCache, row: TradeRow): HoldingWorth {
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const quote = cache.quote(market, stkcode) as TradeRow | undefined;
  const kept = row[F.FN_USE_ORGINALDATA_KEY] ? namesIn(row[F.FN_USE_ORGINALDATA_KEY]) : undefined;
  const own = (field: string, value: number) => (kept?.includes(field) ? amountOf(row[field]) : value);

  const qty = amountOf(row[F.FN_STKHOLDQTY]);
  let [last, costPrice] = [amountOf(row[F.FN_LASTPRICE]), amountOf(row[F.FN_COSTPRICE])];
  let [cost, value, paidIncome, allIncome] = [0, 0, 0, 0];
  let isOwed = textOf(row[F.FN_DIRECTION]) === 'S';
  let [isPriced, isUnrated] = [true, false];
  if (market === marketType.CW) {
    // told with their value and income
    cost = amountOf(row[F.FN_COST]);
    value = amountOf(row[F.FN_MKTVALUE]);
    const income = amountOf(row[F.FN_EXT_INCOME_BALANCE]);
    paidIncome = percentOf(income, cost);
    allIncome = percentOf(add(income, amountOf(row['ext_unpaid_income'])), cost);
  } else if (standardBonds.has(stkcode)) {
    last = costPrice = FACE;
    cost = value = mul(qty, FACE);
  } else {
    const security = cache.stock(market, stkcode);
    // the price of futures that lists show, where the firm tells one apart
    if (isFtMarket(market)) costPrice = amountOf(row[F.FN_FT_HOLDPRICE]) || costPrice;
    // what was not traded today is worth what it was
    last = lastPriceOf(security, quote) || (isFtMarket(market) ? 0 : amountOf(quote?.['closeprice']));
    const units = mul(qty, amountOf(row[F.FN_CONVERTUNIT]) || 1);
    const rate = isHKMarket(market) ? cache.getHKExchangeRate(market).mid : 1;
    const stktype = textOf(row[F.FN_STKTYPE]) || (security?.stktype ?? '');
    // options that were sold
    isOwed ||= isStockOptionStkType(stktype) && textOf(row[F.FN_QQ_HOLD_DIRECTION]) !== StockOptionHoldDirection.right;
    const paid = row[F.FN_COST] === undefined ? mul(costPrice, units) : amountOf(row[F.FN_COST]);
    cost = mul(paid, rate);
    const price = valuationPriceOf(cache, stktype, last, { market, stkcode, quote });
    // without the rate of the day nobody knows what dollars are worth
    isUnrated = !rate && qty !== 0;
    isPriced = (price > 0 && rate > 0) || qty === 0 || Boolean(kept?.includes(F.FN_STKMKTVALUE));
    value = mul(price, units, rate);
  }
  const gain = isOwed ? sub(cost, value) : sub(value, cost);
  const profit = own(F.FN_FLOATPROFIT, isPriced ? gain : 0);
  return {
    isPriced,
    ...(isUnrated && { isUnrated, isAwaited: true }),
    last: own(F.FN_LASTPRICE, last),
    costPrice,
    cost: own(F.FN_COST_S, cost),
    value: own(F.FN_STKMKTVALUE, value),
    profit,
    change: textOf(quote?.['roc']) || NO_CHANGE,
    paidIncome,
    allIncome,
  };
}

interface Held {
  market: string;
  stkcode: string;
  quote: TradeRow | undefined;
}

/** What is paid for at a fixed price has no other. */
function lastPriceOf(security: (Security & { fixprice?: unknown }) | undefined, quote: TradeRow | undefined): number {
  const { stktype = '', trdid, fixprice } = security ?? {};
  const isFixed = trdid === StockTradeType.JK && (isGpStkType(stktype) || isConvertibleBond(stktype));
  return amountOf(isFixed ? fixprice : quote?.['lastprice']);
}

function valuationPriceOf(cache: HoldCache, stktype: string, last: number, { market, stkcode, quote }: Held): number {
  if (isFtMarket(market) || isStockOptionStkType(stktype)) {
    return amountOf(quote?.['settprice']) || last || amountOf(quote?.['presettprice']);
  }
  if (!isBondStkType(stktype, stkcode)) return last;
  const isClean = isCleanQuoted(cache, market, stkcode);
  const bond = cache.bond(market, stkcode) as TradeRow | undefined;
  return amountOf(bond?.[isClean ? F.FN_BOND_ANAL_NETPRICE_CNBD : F.FN_BOND_ANAL_FULLPRICE_CNBD]) || last;
}

function amountOf(value: unknown): number {
  const amount = numberOf(value);
  return Number.isFinite(amount) ? amount : 0;
}

function percentOf(part: Numeric, whole: number): number {
  return whole ? div(mul(part, 100), whole) : 0;
}

function namesIn(list: unknown): string[] {
  return Array.isArray(list) ? list.map(textOf) : splitList(list);
}
