import {
  bsFlagConst,
  calcMinUtil,
  PBDicts as F,
  filterSaleStkHold,
  GSDT_DIRECTIONCTRL,
  getOddShare,
  HoldingOperationType,
  isBondStkType,
  leastSale,
  marketType,
  numberOf,
  numTypeConst,
  OriParamValue,
  opTypeConst,
  risk_precalc,
  StockTradeType,
  standardBonds,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type InstrOrderRequest, knownColumns } from '../../../rules/common/instr-requests';
import type { OrderRow, RulesCache } from '../../../rules/common/order-form';
import { orderQtyRemark } from '../../../rules/common/order-remarks';
import { calcSaleOrderData, calcStkholdQty } from '../../../rules/common/sale-orders';
import { holdingsToTarget } from '../../../rules/common/under-way';

// From holdings that a user has ticked to orders: sold as far as they can be, or brought to what their scheme wants.

const { CLEAN, MAKE_TARGET } = HoldingOperationType;
export type HoldingDeal = typeof CLEAN | typeof MAKE_TARGET;

/** A row for the user to confirm, as far as it says itself what is ordered. `holding` is what it came from. */
export interface HoldingOrderRow extends TradeRow {
  readonly holding: TradeRow;
}

export function holdingOrderRows(
  cache: RulesCache,
  holdings: readonly TradeRow[],
  deal: HoldingDeal,
): HoldingOrderRow[] {
  const meant =
    deal === CLEAN
      ? filterSaleStkHold(holdings).filter((holding) => isTraded(cache, holding))
      : holdingsToTarget(cache, holdings);
  return meant.map((holding) => ({ ...keysOf(holding), ...wantedOf(cache, holding, deal), remark: '', holding }));
}

/** Beijing's exchange takes no such orders, and standard bonds can't be sold. */
function isTraded(cache: RulesCache, holding: TradeRow): boolean {
  const [market, stkcode] = [textOf(holding[F.FN_MARKET]), textOf(holding[F.FN_STKCODE])];
  const security = cache.stock(market, stkcode);
  return market !== marketType.NT && security?.trdid === StockTradeType.ZCJY && !standardBonds.has(stkcode);
}

function keysOf(holding: TradeRow) {
  return {
    ...{ kid: holding[F.FN_KID], projectid: holding[F.FN_PROJECTID] },
    ...{ market: textOf(holding[F.FN_MARKET]), stkcode: textOf(holding[F.FN_STKCODE]), stkName: holding[F.FN_STKNAME] },
    ...{ schemeid: holding[F.FN_SCHEMEID] || 0, schemename: holding[F.FN_SCHEMENAME] },
    ...{ secuid: holding[F.FN_SECUID] || '', t0stkavl: numberOf(holding[F.FN_T0STKAVL]) || 0 },
  };
}

function wantedOf(cache: RulesCache, holding: TradeRow, deal: HoldingDeal) {
  const [market, stkcode] = [textOf(holding[F.FN_MARKET]), textOf(holding[F.FN_STKCODE])];
  const security = cache.stock(market, stkcode);
  const available = numberOf(holding[F.FN_T0STKAVL]) || 0;
  const price = numberOf(holding[F.FN_LASTPRICE]) || 0;
  const sale = { opType: opTypeConst.Sale, price };
  if (deal === CLEAN) {
    const stktype = textOf(holding[F.FN_STKTYPE]) || (security?.stktype ?? '');
    return { ...sale, bsflag: isBondStkType(stktype, stkcode) ? bsFlagConst.BONDS : bsFlagConst.ZQMC, qty: available };
  }
  const missing = sub(numberOf(holding[F.FN_TARGETQTY]), numberOf(holding[F.FN_STKHOLDQTY]));
  if (missing < 0) {
    const qty = getOddShare(Math.min(-missing, available), available, security?.buyunit);
    return { ...sale, bsflag: bsFlagConst.ZQMC, qty };
  }
  const qty = calcMinUtil(missing, security?.buyunit, security?.minbuyqty);
  return { opType: opTypeConst.Buy, price, bsflag: bsFlagConst.ZQMR, qty };
}

/** What the firm gets of a typed quantity: no more than there is, and odd lots whole or not at all. */
export function orderedQty(cache: RulesCache, row: TradeRow): number {
  const security = cache.stock(textOf(row['market']), textOf(row['stkcode']));
  const [available, qty] = [numberOf(row['t0stkavl']) || 0, numberOf(row['qty']) || 0];
  return calcStkholdQty(available, qty, textOf(row['bsflag']), security?.buyunit, security?.minbuyqty);
}

/** In few words: it stands in a narrow column. */
export function quantityRemark(cache: RulesCache, row: TradeRow): string {
  const [ordered, stkcode] = [orderedQty(cache, row), textOf(row['stkcode'])];
  const security = cache.stock(textOf(row['market']), stkcode);
  const least = row['opType'] === opTypeConst.Sale ? leastSale(security) : 0;
  if (ordered > 0 && ordered < least && ordered < numberOf(row['t0stkavl'])) return `少于最小数量${least}`;
  // of bonds the exchange takes any quantity at once; brought to a target they have the flags of shares
  const isCapped = !isBondStkType(security?.stktype ?? '', stkcode);
  if (ordered === numberOf(row['qty'])) return isCapped ? orderQtyRemark(cache, row as OrderRow) : '';
  return ordered ? `按 ${ordered} 下达` : '不足一个单位';
}

/** The request for a confirmed row. Nothing when its quantity comes to none. */
export function holdingOrderRequest(
  cache: RulesCache,
  row: HoldingOrderRow,
  deal: HoldingDeal,
  { remark = '', isTrial = false } = {},
): InstrOrderRequest | undefined {
  const orders = calcSaleOrderData(cache, [
    {
      ...row.holding,
      ...{ [F.FN_BSFLAG]: row['bsflag'], [F.FN_EX_SALE_STKHOLD_QTY]: row['qty'] },
      ...{ [F.FN_EX_SALE_STKHOLD_PRICE]: row['price'], [F.FN_EX_SALE_STKHOLD_PRICE_MODE]: row['pricemode'] },
      ...{ [F.FN_EX_SALE_STKHOLD_PRICE_TYPE]: row['pricetype'], [F.FN_INSTR_PRICE_TYPE_SZ]: row['pricetypesz'] },
      ...{ [F.FN_INSTR_PRICE_TYPE_SH]: row['pricetypesh'], [F.FN_INSTR_PRICE_TYPE_NT]: row['pricetypeNT'] },
    },
  ]);
  if (!orders.length) return undefined;
  const { projectid, schemeid, serialNum, pellmarStatus: status } = row;
  const checked = serialNum
    ? OriParamValue.setVal('{}', OriParamValue.Module.TradePanel, { pellmar: { status, serialNum } })
    : '{}';
  const isToTarget = deal === MAKE_TARGET;
  return {
    // there its record names the request: until it comes the order counts as being under way
    datas: orders.map((order) => ({ ori_paramvalue: checked, ...knownColumns(order), projectid, schemeid })),
    params: {
      bsflagctrl: isToTarget ? GSDT_DIRECTIONCTRL.ADJUST : GSDT_DIRECTIONCTRL.ONLYSELL,
      targettype: isToTarget ? numTypeConst.ADJUST_TO_TARGETQTY : numTypeConst.NUM_TYPE,
      ...{ investstrategy: remark, risk_precalc: isTrial ? risk_precalc : '0' },
    },
    isMultiShareholder: true,
  };
}
