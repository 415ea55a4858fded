/*
 * Turns rows of a holdings list into rows of orders. For each row the quantity is settled first,
 * then the price, typed or taken from the day's limits, and the amount follows from both. A row
 * that fails on quantity or price becomes undefined and is filtered out at the end, so the result
 * can be shorter than the list and its places don't match.
 */
import {
  businessProps,
  calcMinUtil,
  PBDicts as F,
  getOddShare,
  isGroupRow,
  numberOf,
  opTypeConst,
  PriceMode,
  type Security,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RulesCache } from './order-form';
import { type MoneyCache, orderMoney } from './order-money';
import { marketPriceType } from './order-rows';

// Orders that come from a list of holdings: selling them, or bringing them to their target.

type SaleCache = MoneyCache & Pick<RulesCache, 'asset' | 'quote'>;

/** A purchase in whole units; of a holding what it has, with its odd lot whole or not at all. */
export function calcStkholdQty(
  t0Avail: number,
  qty: number,
  bsflag: string,
  buyunit: number | undefined,
  minbuyqty: number | undefined,
): number {
  // A purchase isn't bound by `t0Avail`, and what the account can pay isn't looked at here.
  if (businessProps[bsflag]?.opType === opTypeConst.Buy) return calcMinUtil(qty, buyunit, minbuyqty);
  // Who wants 500 of 320 asks for 320 of 320. A `bsflag` that isn't in the table is cut to the
  // holding too.
  return getOddShare(Math.min(qty, t0Avail), t0Avail, buyunit);
}

/** One row a holding, without those that come to no quantity or have no price. */
export function calcSaleOrderData(cache: SaleCache, holdings: readonly TradeRow[]): TradeRow[] {
  const orders = holdings.map((row) => (isGroupRow(row) ? undefined : saleOrderOf(cache, row)));
  return orders.filter((order) => order !== undefined);
}

function saleOrderOf(cache: SaleCache, row: TradeRow): TradeRow | undefined {
  const [market, stkcode, bsflag] = [row[F.FN_MARKET], row[F.FN_STKCODE], row[F.FN_BSFLAG]].map(textOf) as [
    string,
    string,
    string,
  ];
  const security = cache.stock(market, stkcode);
  const typed = numberOf(row[F.FN_EX_SALE_STKHOLD_PRICE]) || 0;
  // What was chosen for the sale goes before the instruction's own mode. Only null and undefined
  // fall through; an empty string stays.
  const pricemode = textOf(row[F.FN_EX_SALE_STKHOLD_PRICE_MODE] ?? row[F.FN_INSTR_PRICE_MODE]);
  const available = numberOf(row[F.FN_T0STKAVL]) || 0;
  const wanted = numberOf(row[F.FN_EX_SALE_STKHOLD_QTY]) || 0;
  const qty = calcStkholdQty(available, wanted, bsflag, security?.buyunit, security?.minbuyqty);
  const isMarket = pricemode === PriceMode.MARKET_PRICE;
  // Written as negations so that NaN drops the row too. At the market's price no typed price is
  // needed.
  if (!(qty > 0) || !(isMarket || typed > 0)) return undefined;

  const isBuy = businessProps[bsflag]?.opType === opTypeConst.Buy;
  const price = isMarket ? marketPrice(cache, security, { market, stkcode, typed, isBuy }) : typed;
  return {
    fund: cache.asset(row[F.FN_PROJECTID])?.detail ?? { projectid: row[F.FN_PROJECTID] },
    ...{ pricemode, pricetype: isMarket ? marketTypeOf(row, market) : priceTypeOf(row), price, qty },
    ...{ amt: orderMoney(cache, { market, stkcode, price, qty }, { isSale: !isBuy }) || 0 },
    ...{ market, stkcode, hedgeflag: '0', bsflag },
    ...{ algostatus: '1', algoparam: '', schemeid: row[F.FN_SCHEMEID] || 0, applyqty1: row[F.FN_TARGETQTY] || 0 },
    secuid: row[F.FN_SECUID] || '',
  };
}

const priceTypeOf = (row: TradeRow) => textOf(row[F.FN_EX_SALE_STKHOLD_PRICE_TYPE] ?? row[F.FN_INSTR_PRICE_TYPE]);

/**
 * The market's own type wins; where it is empty, the row's ordinary price type is taken.
 */
function marketTypeOf(row: TradeRow, market: string): string {
  const [ofShenzhen, ofShanghai, ofBeijing] = [
    row[F.FN_INSTR_PRICE_TYPE_SZ],
    row[F.FN_INSTR_PRICE_TYPE_SH],
    row[F.FN_INSTR_PRICE_TYPE_NT],
  ].map(textOf);
  return marketPriceType(market, ofShenzhen, ofShanghai, ofBeijing) || priceTypeOf(row);
}

/** The worst price of the day, except where the order names one. */
function marketPrice(
  cache: Pick<RulesCache, 'quote'>,
  security: Security | undefined,
  { market, stkcode, typed, isBuy }: { market: string; stkcode: string; typed: number; isBuy: boolean },
): number {
  // Without a typed price such a security goes on to the day's limit like the others.
  if (security?.isSTI() && typed) return typed;
  const quote = cache.quote(market, stkcode);
  // Typed 10 with limits of 11 and 9, a purchase is reckoned at 11 and a sale at 9. Without a
  // quote or a limit the typed price is left, which may be 0.
  return numberOf(isBuy ? quote?.maxrisevalue : quote?.maxdownvalue) || typed;
}
