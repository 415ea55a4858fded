import { bsFlagConst, type TradeRow, textOf } from '@ob/trade';
import type { RulesCache } from '../../rules/common/order-form';
import type { PopupKey } from './popup-keys';

const STAR =
  '科创板股票在连续竞价期间，当委托买入价格高于买入基准价的102%，或当委托卖出价格低于卖出基准价的98%，交易所将作废单处理。请及时查询成交结果';
const ofShares = new Set<PopupKey>(['stockDoOrder', 'stockDoMinstrOrder', 'etfDoStock', 'etfStockDoMinstrOrder']);
/** After hours there is no such range. */
const atClosingPrice = new Set<unknown>([bsFlagConst.SPGJMR, bsFlagConst.SPGJMC]);

/** What the exchange does with orders for the STAR market that are too far from its prices. */
export function starTip(cache: Pick<RulesCache, 'stock'>, popupKey: PopupKey, rows: readonly TradeRow[]): string {
  const isConcerned = ({ market, stkcode, bsflag }: TradeRow) =>
    !atClosingPrice.has(bsflag) && cache.stock(textOf(market), textOf(stkcode))?.isSTI();
  return ofShares.has(popupKey) && rows.some(isConcerned) ? STAR : '';
}

/** The first thing that is to be said of a row, in full. */
export function firstRemark(rows: readonly TradeRow[]): string {
  return textOf(rows.find(({ remark }) => remark)?.['remark']);
}
