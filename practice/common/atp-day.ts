/*
 * Translates order and trade rows into the field names and codes of the counter. atpOrder and
 * atpMatch both start from common, which fills in time, account, security and side, and then add
 * what is particular to them. Nothing is stored. Both turn orderlocalid into a BigInt, which
 * throws when it is missing or not a whole number, and which JSON.stringify can't write by itself.
 */
import type { TradeRow } from '../../base/core/common/trade/row';
import { businessProps } from '../../base/core/common/vocabulary/business-props';
import { marketType, order_status_const as status } from '../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../base/core/common/vocabulary/trade-types';
import { cardOf, clientOf, fundAccountOf } from './base-info/accounts';
import type { OrderRow } from './exchange/rows';
import type { Project } from './seed-projects';

// The day's orders and trades in the words of the ATP counter.

/** What the counter's codes read as. */
export const atpDictionaries = {
  203600: {
    1: '买入',
    2: '卖出',
    G: '逆回购',
    F: '正回购',
    U: '融资买入',
    K: '融券卖出',
    V: '买券还券',
    L: '卖券还款',
  },
  203601: { 0: '已报', 1: '部分成交', 2: '全部成交', 3: '部分撤单', 4: '已撤单', 5: '待撤单', 8: '废单', 10: '待报' },
  203602: { F: '成交', 4: '撤单', 8: '拒绝' },
};

const sides: Readonly<Record<string, string>> = {
  ...{ [f.NHG]: 'G', [f.ZHG]: 'F', [f.RZMR]: 'U', [f.RQMC]: 'K', [f.MQHQ]: 'V', [f.MQHK]: 'L' },
};
/**
 * The special trades above win over opType. Any other flag that isn't a sale, even an unknown one,
 * counts as a purchase.
 */
const sideOf = (bsflag: string) => sides[bsflag] ?? (businessProps[bsflag]?.opType === 'Sale' ? '2' : '1');

/**
 * A status without an entry here goes out under its own code.
 */
const states: Readonly<Record<string, string>> = {
  ...{ [status.completeReported]: '0', [status.partsComplete]: '1', [status.complete]: '2', [status.wasteOrder]: '8' },
  ...{ [status.parisRevoke]: '3', [status.completeRevoke]: '4', [status.notReported]: '10' },
};

/**
 * The last three digits of ordersno fill the thousandths, which keeps rows of one moment apart:
 * time 93000 with number 1234567 gives 93000567.
 */
const common = (project: Project, row: TradeRow, time: unknown) => ({
  ...{ transact_time: Number(time) * 1000 + (Number(row.ordersno) % 1000), projectid: project.projectid },
  ...{ fund_account_id: fundAccountOf(project), fundacctname: project.fundname, cust_id: clientOf(project) },
  ...{ security_id: row.stkcode, security_symbol: row.stkname, side: sideOf(String(row.bsflag)) },
});

const markets: Readonly<Record<string, number>> = { [marketType.sh]: 101, [marketType.sz]: 102 };
const MARKET_ORDER = '1';
const LIMIT_ORDER = '2';

/**
 * A pricetype of one letter from a to j makes a market order, and anything else, a missing one
 * included, a limit order. For order_flag, 600 matched and 400 cancelled of 1000 leave nothing
 * open and give "1".
 */
export const atpOrder = (project: Project, order: OrderRow): TradeRow => ({
  ...common(project, order, order.ordertime),
  ...{ account_id: order['secuid'] || cardOf(project.projectid, order.market), business_type: 1 },
  ...{
    market_id: markets[order.market] ?? 0,
    ord_type: /^[a-j]$/.test(String(order['pricetype'])) ? MARKET_ORDER : LIMIT_ORDER,
  },
  ...{ order_price: order.orderprice, order_qty: order.orderqty, exec_price: order.avg_matchprice },
  ...{ cum_qty: order.matchqty, canceled_qty: order.cancelqty, order_cum_transaction_amt: order.matchamt },
  ...{ ord_status: states[order.orderstatus] ?? order.orderstatus, cl_ord_no: BigInt(String(order['orderlocalid'])) },
  // what can't be taken back any more
  order_flag: order.matchqty + order.cancelqty >= order.orderqty ? '1' : '0',
});

/**
 * The time is that of the match, but its thousandths still come from ordersno, as for orders.
 */
export const atpMatch = (project: Project, match: TradeRow): TradeRow => ({
  ...common(project, match, match.matchtime),
  ...{ last_px: match.matchprice, last_qty: match.matchqty, total_value_traded: match.matchamt, exec_type: 'F' },
  ...{ last_index: match.matchsno, exec_id: match.business_id, cl_ord_no: BigInt(String(match['orderlocalid'])) },
});
