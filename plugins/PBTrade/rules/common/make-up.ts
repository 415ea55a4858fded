import type { CachedQuote } from '@ob/trade';
import {
  add,
  bsFlagConst,
  businessProps,
  CashType,
  CLOSE_POSITION_AMOUNTTYPE,
  calcMinUtil,
  PBDicts as F,
  getStkid,
  isBondStkType,
  isBuyBackStkType,
  isRecord,
  lastPrice,
  mul,
  numberOf,
  numTypeConst,
  OriParamValue,
  opTypeConst,
  order_status_const,
  PriceMode,
  PriceType,
  round,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type InstrCache, returnKey, returnsUnderWay } from './credit-calc';
import type { RulesCache } from './order-form';

// What ended too early, or is owed, is ordered anew: instructions that are made up, and short positions that are closed.

const f = bsFlagConst;

/** The ways in which an account can trade a security, with what the instruction was. */
export function sidesFor(stktype: string, isCredit: boolean, own: string): string[] {
  const usual = isBuyBackStkType(stktype)
    ? []
    : isBondStkType(stktype)
      ? [f.BONDB, f.BONDS]
      : [f.ZQMR, f.ZQMC, ...(isCredit ? [f.RZMR, f.RQMC, f.MQHQ, f.MQHK] : [])];
  return [...new Set([own, ...usual])];
}

type Cache = Pick<RulesCache, 'stock' | 'asset' | 'quote'>;
type Orders = { ordersOf(instrkid: unknown): readonly TradeRow[] };

const o = order_status_const;
const open = new Set<string>([
  ...[o.notReported, o.reporting, o.reporting2, o.waitForReported, o.completeReported, o.partsComplete],
  ...[o.completeReportedWaitForRevoke, o.partsCompleteReportedWaitForRevoke],
]);

/** Whether an order of a cancelled instruction may still be matched: until the exchange has taken it back nobody knows what is lacking. */
export const mayStillMatch = (orders: readonly TradeRow[]): boolean =>
  // a cancellation has a row of its own, which stays reported
  orders.some((order) => !isCancellation(order) && open.has(textOf(order[F.FN_ORDERSTATUS])));

const isCancellation = (order: TradeRow) => textOf(order[F.FN_CACELFLAG]) === 'T';

/** How much has come of an instruction. Its orders may tell of a match before its own record does, or alone when a push is missing. */
function matchedOf(cache: Orders, instr: TradeRow): number {
  const orders = cache.ordersOf(instr[F.FN_KID]).filter((order) => !isCancellation(order));
  const matched = (rows: readonly TradeRow[]) => add(0, ...rows.map((row) => numberOf(row[F.FN_MATCHQTY]) || 0));
  return Math.max(matched([instr]), matched(orders));
}

/** What an instruction lacks, as an order row. A purchase comes in whole units. */
export function makeUpRow(cache: Cache & Orders, instr: TradeRow): TradeRow {
  // an odd lot that was left over is sold like others
  const flag = textOf(instr[F.FN_BSFLAG]);
  const bsflag = flag === f.SGMC ? f.ZQMC : flag;
  const left = Math.max(0, sub(numberOf(instr[F.FN_INSTRQTY]), matchedOf(cache, instr)));
  const row = orderRow(cache, instr, bsflag, left);
  const told = OriParamValue.getVal(instr[F.FN_ORI_PARAM_VALUE_INSTR_STK]);
  const { ETF: etf, TradePanel: panel } = told as Record<string, TradeRow | undefined>;
  return {
    ...row,
    // what is left of an arbitrage belongs to it
    ...(etf?.['etfcode'] !== undefined && { etf }),
    // what was signed for it holds for the rest, and the compliance service's earlier answer stays with it
    ...(panel?.['zdzqSignId'] ? { monitorStockSignStr: panel['zdzqSignId'] } : {}),
    ...(isRecord(panel?.['pellmar']) && { checkedBefore: panel['pellmar'] }),
    ...{ qty: wholeUnits(row), inputNum: wholeUnits(row) },
    ...{ combid: instr[F.FN_COMBID], schemeid: instr[F.FN_SCHEMEID], schemename: instr[F.FN_SCHEMENAME] },
    ...{ cashType: lentFrom(flag, panel), secuid: instr[F.FN_SECUID] },
    // of what is owed it gives back the contracts that were named
    ...(instr['compact_id_str'] ? { compact_id_str: instr['compact_id_str'] } : {}),
    // it is still what its manager wants
    ...(numberOf(instr[F.FN_ADVICESNO]) > 0 && { advicesno: instr[F.FN_ADVICESNO] }),
    chased_instr_list: [{ instrsno: instr[F.FN_INSTRSNO], stkid: getStkid(instr) }],
  };
}

const ofAccount = new Set<string>([f.ZXRQMC, f.ZXMQHQ]);
const onCredit = new Set<string>([f.RZMR, f.RQMC, f.MQHQ, f.MQHK]);

/** Whose securities it was about: those for everybody or those kept for the account. Pushes have no field for that. */
function lentFrom(bsflag: string, typed: TradeRow | undefined): string | undefined {
  if (ofAccount.has(bsflag)) return CashType.PRIVATE_CASH;
  return onCredit.has(bsflag) ? textOf(typed?.['cash_type']) || CashType.NORMAL_CASH : undefined;
}

/** The same when its user has chosen another side, which gives back none of these contracts, nor what was kept for the account. */
export function onItsSide(row: TradeRow): TradeRow {
  const { bsflag, bsflagOptions, cashType } = row;
  const [own] = Array.isArray(bsflagOptions) ? bsflagOptions : [bsflag];
  return bsflag === own ? row : { ...row, compact_id_str: '', cashType: cashType && CashType.NORMAL_CASH };
}

const owed: Readonly<Record<string, string>> = {
  [CLOSE_POSITION_AMOUNTTYPE.expireTotalAmount]: F.FN_EX_SHORT_EXPIRE_QTY,
  [CLOSE_POSITION_AMOUNTTYPE.contractExpiredAmount]: F.FN_EX_CONTRACT_EXPIRE_QTY,
};

/** How much of a short position is closed. */
export function closingQuantity(position: TradeRow, amountType: string): number {
  return numberOf(position[owed[amountType] ?? F.FN_SHORT_AMOUNT]) || 0;
}

/**
 * Buys what an account has borrowed and sold, to give it back. How much of it, `closingOf` tells: of what is due, what no
 * instruction is buying already.
 */
export function closingRow(cache: Cache & InstrCache, position: TradeRow): TradeRow {
  const key = returnKey(position[F.FN_PROJECTID], position[F.FN_MARKET], position[F.FN_STKCODE]);
  const [ofAll, own] = [CashType.NORMAL_CASH, CashType.PRIVATE_CASH].map(
    (cashType) => returnsUnderWay(cache, cashType).get(key) ?? 0,
  ) as [number, number];
  const left = (field: string, bought: number) => Math.max(0, sub(numberOf(position[field]) || 0, bought));
  const [contracts, gap] = [left(F.FN_EX_CONTRACT_EXPIRE_QTY, ofAll), left(F.FN_SHORT_AMOUNT, own)];
  const row = orderRow(cache, position, f.MQHQ, numberOf(position[F.FN_EX_SHORT_HOLD_QTY]) || 0);
  return {
    ...row,
    ...{ [F.FN_EX_CONTRACT_EXPIRE_QTY]: contracts, [F.FN_SHORT_AMOUNT]: gap },
    ...{ [F.FN_EX_SHORT_EXPIRE_QTY]: add(contracts, gap), underWay: add(ofAll, own) },
    bsflagOptions: [f.MQHQ, f.ZXMQHQ],
  };
}

/** The same for a kind of what is due. What the firm keeps for the account alone is given back by a flag of its own. */
export function closingOf(row: TradeRow, amountType: string): TradeRow {
  const qty = closingQuantity(row, amountType);
  const isPrivate = qty > 0 && qty === numberOf(row[F.FN_SHORT_AMOUNT]);
  const bsflag = row['isSideChosen'] ? row['bsflag'] : isPrivate ? f.ZXMQHQ : f.MQHQ;
  const cash_type = bsflag === f.ZXMQHQ ? CashType.PRIVATE_CASH : CashType.NORMAL_CASH;
  return { ...row, qty, inputNum: qty, bsflag, cash_type, cashType: cash_type };
}

function orderRow(cache: Cache, source: TradeRow, bsflag: string, qty: number): TradeRow {
  const [market, stkcode] = [textOf(source[F.FN_MARKET]), textOf(source[F.FN_STKCODE])];
  const security = cache.stock(market, stkcode);
  const account = cache.asset(source[F.FN_PROJECTID]);
  const stktype = security?.stktype ?? '';
  const isCredit = account?.isCreditAsset() ?? false;
  const price = priceOfInstr(cache, source);
  return {
    ...{ kid: source[F.FN_KID], projectid: source[F.FN_PROJECTID], fundid: source[F.FN_FUNDID] },
    ...{ market, stkcode, stkName: source[F.FN_STKNAME], stktype, stkType: stktype, bsflag },
    ...{ opType: businessProps[bsflag]?.opType, bsflagOptions: sidesFor(stktype, isCredit, bsflag) },
    ...{ pricemode: PriceMode.LIMIT_PRICE, pricetype: PriceType.SUBPIRCETYPE, price, money: round(mul(price, qty), 2) },
    ...{ qty, inputNum: qty, numType: numTypeConst.NUM_TYPE },
    ...{ buyunit: security?.buyunit, minbuyqty: security?.minbuyqty },
  };
}

/** An instruction that leaves its price to the market has none of its own: the firm books the worst of the day for it. */
export function namesPrice(instr: TradeRow): boolean {
  const mode = textOf(instr[F.FN_PRICEMODE]);
  return mode !== PriceMode.MARKET_PRICE && mode !== PriceMode.ANY_PRICE;
}

/** The price from which an instruction is ordered anew. */
export function priceOfInstr(cache: Pick<RulesCache, 'quote'>, instr: TradeRow): number {
  const quote = cache.quote(textOf(instr[F.FN_MARKET]), textOf(instr[F.FN_STKCODE]));
  return (namesPrice(instr) && numberOf(instr[F.FN_INSTRPRICE])) || (quote ? lastPrice(quote as CachedQuote) : 0);
}

/** The quantity that goes out. Purchases are cut to whole units, and sales are as they were typed. */
export function wholeUnits({ opType, qty, buyunit, minbuyqty }: TradeRow): number {
  const wanted = numberOf(qty) || 0;
  return opType === opTypeConst.Sale ? wanted : calcMinUtil(wanted, numberOf(buyunit), numberOf(minbuyqty));
}
