/*
 * Completes holdings for display: dealHoldData copies a row, merges in what worthOf computes from
 * quote, security and bond data, then adds account fields and ratios. worthOf goes one of three
 * ways: over-the-counter funds bring their own value, standard bonds count at face value, and the
 * rest is price times quantity, unit and exchange rate. The order of steps in dealHoldData
 * matters, since fields that a row wants kept are put back after the computed ones and before the
 * profit rate is derived.
 */
import {
  add,
  div,
  PBDicts as F,
  isBondStkType,
  isConvertibleBond,
  isFtMarket,
  isGpStkType,
  isHKMarket,
  isStockOptionStkType,
  marketType,
  mul,
  type Numeric,
  numberOf,
  type Security,
  StockTradeType,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { isCleanQuoted } from './bond-prices';
import type { RulesCache } from './order-form';

// Holdings as lists show them: what they cost, what they are worth, and what they have earned.

type HoldCache = Pick<RulesCache, 'asset' | 'stock' | 'quote' | 'bond' | 'getHKExchangeRate'>;

/** Standard bonds of pledged repos have no market: each is worth its face value. */
export const standardBonds: ReadonlySet<string> = new Set(['888880', '131990']);
const FACE = 100;
const NO_CHANGE = '0.00%';

/** Completed copies. Fields that a row lists under `useOrginalDataKey` stay as they came. */
export function dealHoldData(cache: HoldCache, rows: readonly TradeRow[]): TradeRow[] {
  return rows.map((row) => {
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    const asset = cache.asset(row[F.FN_PROJECTID]);
    const quote = cache.quote(market, stkcode) as TradeRow | undefined;
    const value: TradeRow = { ...row, ...worthOf(cache, row, { market, stkcode, quote }) };
    const [worth, netasset] = [value[F.FN_STKMKTVALUE], asset?.detail?.[F.FN_NETASSET]].map(amountOf) as [
      number,
      number,
    ];
    const account = (asset ?? {}) as TradeRow;
    value[F.FN_CUSTID] = account[F.FN_CUSTID];
    value[F.FN_EX_FUNDACCT] = account[F.FN_EX_FUNDACCT];
    value[F.FN_RISEDOWNRATE] = quote?.['roc'] || NO_CHANGE;
    value[F.FN_EX_HOLDQRY_RATIO_S] = percentOf(worth, netasset);
    // Has to follow the assignments above, which would otherwise overwrite what the row wants
    // kept. The ratio to net assets is done by then and rests on the computed value, while the
    // profit rate below uses the restored fields.
    for (const name of namesIn(row[F.FN_USE_ORGINALDATA_KEY])) value[name] = row[name];
    const marketValue = amountOf(value[F.FN_STKMKTVALUE]);
    // Profit is measured against market value, not cost. Without a positive value the rate that
    // came with the row, if any, stays.
    if (marketValue > 0) value[F.FN_PROFITRATE] = percentOf(amountOf(value[F.FN_FLOATPROFIT]), marketValue);
    return value;
  });
}

interface Held {
  market: string;
  stkcode: string;
  quote: TradeRow | undefined;
}

function worthOf(cache: HoldCache, row: TradeRow, held: Held): TradeRow {
  const { market, stkcode, quote } = held;
  const qty = amountOf(row[F.FN_STKHOLDQTY]);
  if (market === marketType.CW) return fundValueOf(row);
  if (standardBonds.has(stkcode)) {
    const cost = mul(qty, FACE);
    const prices = { [F.FN_LASTPRICE]: FACE, [F.FN_COSTPRICE]: FACE, [F.FN_COST]: cost };
    return { ...prices, [F.FN_COST_S]: cost, [F.FN_STKMKTVALUE]: cost, [F.FN_FLOATPROFIT]: 0 };
  }
  const security = cache.stock(market, stkcode);
  const last = lastPriceOf(security, quote);
  // Cost and worth are converted with the same rate, so the profit is in one currency. The last
  // price is returned unconverted.
  const rate = isHKMarket(market) ? cache.getHKExchangeRate(market).mid : 1;
  const price = valuationPriceOf(cache, textOf(row[F.FN_STKTYPE]) || (security?.stktype ?? ''), last, held);
  // A cost of 0 that came with the row is kept: `??` derives one from the cost price only for null
  // or undefined.
  const paid = row[F.FN_COST] ?? mul(amountOf(row[F.FN_COSTPRICE]), qty, unitOf(row));
  const cost = mul(amountOf(paid), rate);
  const worth = mul(price, qty, unitOf(row), rate);
  // A short holding earns when its worth falls: 2 lots of 300 units sold at 4000 and now at 3900
  // cost 2,400,000, are worth 2,340,000 and have earned 60,000.
  const isShort = textOf(row[F.FN_DIRECTION]) === 'S';
  return {
    [F.FN_LASTPRICE]: last,
    [F.FN_COST_S]: cost,
    [F.FN_STKMKTVALUE]: worth,
    [F.FN_FLOATPROFIT]: isShort ? sub(cost, worth) : sub(worth, cost),
  };
}

/** Funds over the counter are told with their value and income. */
function fundValueOf(row: TradeRow): TradeRow {
  const [cost, worth, income, unpaid] = [
    row[F.FN_COST],
    row[F.FN_MKTVALUE],
    row[F.FN_EXT_INCOME_BALANCE],
    row['ext_unpaid_income'],
  ].map(amountOf) as [number, number, number, number];
  return {
    [F.FN_COST_S]: cost,
    [F.FN_STKMKTVALUE]: worth,
    [F.FN_FLOATPROFIT]: sub(worth, cost),
    [F.FN_HOLD_INCOME_BALANCE]: percentOf(income, cost),
    [F.FN_ACCINCOME]: percentOf(add(income, unpaid), cost),
  };
}

/** What is paid for at a fixed price has no other. */
function lastPriceOf(security: (Security & { fixprice?: unknown }) | undefined, quote: TradeRow | undefined): number {
  const { stktype = '', trdid, fixprice } = security ?? {};
  const isFixed = trdid === StockTradeType.JK && (isGpStkType(stktype) || isConvertibleBond(stktype));
  return amountOf(isFixed ? fixprice : quote?.['lastprice']);
}

function valuationPriceOf(cache: HoldCache, stktype: string, last: number, { market, stkcode, quote }: Held): number {
  // The settlement price goes first, then the last price, then the previous settlement. As `||`
  // skips 0, a missing price and a zero one are treated alike.
  if (isFtMarket(market) || isStockOptionStkType(stktype)) {
    return amountOf(quote?.['settlPrice']) || last || amountOf(quote?.['preSettlPrice']);
  }
  if (!isBondStkType(stktype, stkcode)) return last;
  const isClean = isCleanQuoted(cache, market, stkcode);
  const bond = cache.bond(market, stkcode) as TradeRow | undefined;
  // A bond quoted clean is valued at the net price, another at the full price; if that is 0 or
  // missing, the last price serves.
  return amountOf(bond?.[isClean ? F.FN_BOND_ANAL_NETPRICE_CNBD : F.FN_BOND_ANAL_FULLPRICE_CNBD]) || last;
}

/** Futures and options stand for several units each. */
const unitOf = (row: TradeRow) => amountOf(row[F.FN_CONVERTUNIT]) || 1;

/**
 * Turns what is no finite number into 0, so that one empty field can't spread NaN through the
 * sums.
 */
function amountOf(value: unknown): number {
  const amount = numberOf(value);
  return Number.isFinite(amount) ? amount : 0;
}

function percentOf(part: Numeric, whole: number): number {
  return whole ? mul(div(part, whole), 100) : 0;
}

function namesIn(list: unknown): string[] {
  return Array.isArray(list) ? list.map(textOf) : textOf(list).split(',').filter(Boolean);
}
