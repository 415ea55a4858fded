/*
 * Rewrites an order or a trade as a row with the HTS counter's field names and codes. Both
 * exported converters begin with the same shared part, which works out the account, the market and
 * the side, and then add their own quantities, prices and times. Codes are translated by lookup in
 * small tables, and what happens to a code that a table lacks is decided where it is looked up. No
 * state is kept between calls.
 */
import type { TradeRow } from '../../base/core/common/trade/row';
import { businessProps } from '../../base/core/common/vocabulary/business-props';
import { marketType, order_status_const as status } from '../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../base/core/common/vocabulary/trade-types';
import { cardOf, clientOf } from './base-info/accounts';
import type { OrderRow } from './exchange/rows';
import type { Project } from './seed-projects';

// The day's orders and trades in the words of the HTS counter.

/** What the counter's codes read as. */
export const htsDictionaries = {
  203650: {
    ...{ 1: '买入', 2: '卖出', 12: '逆回购', 13: '正回购' },
    ...{ 61: '融资买入', 62: '卖券还款', 63: '买券还券', 64: '融券卖出' },
  },
  203651: { 0: '未报', 2: '已报', 5: '部撤', 6: '已撤', 7: '部成', 8: '已成', 9: '废单' },
};

/**
 * Flags that aren't listed here get 1 or 2 in `common`, by whether they sell.
 */
const sides: Readonly<Record<string, number>> = {
  ...{ [f.NHG]: 12, [f.ZHG]: 13, [f.RZMR]: 61, [f.MQHK]: 62, [f.MQHQ]: 63, [f.RQMC]: 64 },
};
/**
 * A state that is missing here goes out unchanged, because `htsOrder` falls back on the order's
 * own code.
 */
const states: Readonly<Record<string, string>> = {
  ...{ [status.completeReported]: '2', [status.partsComplete]: '7', [status.complete]: '8', [status.wasteOrder]: '9' },
  ...{ [status.parisRevoke]: '5', [status.completeRevoke]: '6', [status.notReported]: '0' },
};
/**
 * Any other market reads as undefined.
 */
export const htsMarkets: Readonly<Record<string, string>> = { [marketType.sh]: 'SH', [marketType.sz]: 'SZ' };

/**
 * `||` lets an empty `secuid` fall back on the project's card too. A flag that neither table knows
 * counts as a buy, 1.
 */
const common = (project: Project, row: TradeRow): TradeRow => ({
  accountid: clientOf(project),
  secuaccount: row['secuid'] || cardOf(project.projectid, String(row['market'])),
  ...{ market: htsMarkets[String(row['market'])], stockcode: row['stkcode'], stockname: row['stkname'] },
  entrusttype: sides[String(row['bsflag'])] ?? (businessProps[String(row['bsflag'])]?.opType === 'Sale' ? 2 : 1),
  ...{ orderid: row['orderlocalid'], batchno: row['instrsno'] },
});

/**
 * 93005 is padded to 093005 and becomes 09:30:05. Unpadded, five digits wouldn't match the pattern
 * and would stay without colons.
 */
const clock = (time: unknown) =>
  String(time)
    .padStart(6, '0')
    .replace(/(..)(..)(..)/, '$1:$2:$3');

/**
 * Of 1000 ordered, 300 matched and 700 cancelled give `order_flag` '1', while 300 matched and none
 * cancelled give '0'.
 */
export const htsOrder = (project: Project, order: OrderRow): TradeRow => ({
  ...common(project, order),
  ...{ sbwth: order.ordersno, entrustdate: order['orderdate'], EntrustDate: order['orderdate'] },
  ...{ entrusttime: clock(order['ordertime']), orderprice: order.orderprice, orderqty: order.orderqty },
  ...{ matchprice: order['avg_matchprice'], matchqty: order.matchqty, withdrawqty: order.cancelqty },
  ...{ matchamt: order.matchamt, orderstatus: states[order.orderstatus] ?? order.orderstatus },
  // what can't be taken back any more
  order_flag: order.matchqty + order.cancelqty >= order.orderqty ? '1' : '0',
});

export const htsMatch = (project: Project, match: TradeRow): TradeRow => ({
  ...common(project, match),
  ...{ matchtime: clock(match['matchtime']), matchprice: match['matchprice'], matchqty: match['matchqty'] },
  ...{ matchamt: match['matchamt'], reportserialno: match['matchsno'], matchserialno: match['business_id'] },
});
