/*
 * Takes back orders of accounts at an outside counter, lists their earlier orders and matches, and
 * starts exports for the download centre. Each path finds the project through ownAccount before it
 * touches records, so a user reaches the accounts of his own projects only. Earlier records come
 * from firm.past by way of earlier, and firm.past.splitDate divides them between two ways of
 * asking: answeredFromHistory serves the days before it, the counter's handler the days from it
 * on. Both check their own paging and wrap the same rows in replies of different shape.
 */
import { numberOf, recordsIn, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { accountBusiFlag, asset_path_type } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { atpOrder } from '../../common/atp-day';
import { fundAccountOf } from '../../common/base-info/accounts';
import type { OrderRow } from '../../common/exchange/rows';
import { htsOrder } from '../../common/hts-day';
import type { Delivery } from '../../common/past-deliveries';
import { type Project, projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { outcome } from './trade';

// Orders of accounts that a counter outside of the firm keeps: those of today and earlier ones, and taking them back.

const { ATP, hts } = asset_path_type;

/**
 * The code of the first character as a number: '1' gives 49, an empty text NaN.
 */
const code = (letter: unknown) => textOf(letter).charCodeAt(0);

/** What whoever takes an order back has to say of it. */
const names: Readonly<Record<string, (project: Project, order: OrderRow) => TradeRow>> = {
  [ATP](project, order) {
    const { account_id, business_type, side, security_id, market_id, ord_type, cl_ord_no } = atpOrder(project, order);
    // withdraw compares each of these fields with the request, so a field added here is one more
    // that a request must match.
    return { cl_ord_no, account_id, business_type, side: code(side), security_id, market_id, ord_type: code(ord_type) };
  },
  [hts](project, order) {
    const { secuaccount, stockcode, market, entrusttype, orderid } = htsOrder(project, order);
    // The market goes under hts_market because withdraw looks for it in the request by the name
    // given here.
    return { orderid, secuaccount, stockcode, hts_market: market, entrusttype };
  },
};

/**
 * An unknown account and one of somebody else both give undefined, so the answer to the user
 * doesn't tell them apart.
 */
const ownAccount = ({ projects }: Firm, session: Session, fundacct: string): Project | undefined => {
  const own = new Set(projectIds(session.user.projects));
  return projects.find((one) => own.has(one.projectid) && fundAccountOf(one) === fundacct);
};

/** Nothing is taken back before every order of the request was found as it says. */
function withdraw({ params, session }: Call & { session: Session }, firm: Firm): Reply {
  const project = ownAccount(firm, session, textOf(params['fundacct']));
  const nameOf = project && names[project.pathtype];
  if (!nameOf) return refuse(-1, `没有该柜台的资金账户：${textOf(params['fundacct'])}`);
  const lists: Readonly<Record<string, TradeRow[]>> = {
    [ATP]: recordsIn(params['order_list']),
    [hts]: recordsIn(params['hts_order_list']),
  };
  // The `!` holds because names and lists have the same two keys; a new counter needs an entry in
  // both.
  const asked = lists[project.pathtype]!;
  // A row in the other counter's list refuses the request as well: 2 rows asked and 1 in the wrong
  // list make 3, which is more than 2.
  if (!asked.length || Object.values(lists).flat().length > asked.length) return refuse(-1, '委托列表与柜台不符');
  const { exchange } = firm;
  // Only this project's orders are searched, so the number of an order in another account counts
  // as not existing.
  const own = [...exchange.orders.values()].filter(({ projectid }) => projectid === project.projectid);
  const found: OrderRow[] = [];
  for (const one of asked) {
    // ATP rows bring cl_ord_no and hts rows orderid; either one is looked up as the orderlocalid.
    const number = textOf(one['cl_ord_no'] ?? one['orderid']);
    const order = own.find(({ orderlocalid }) => orderlocalid === number);
    if (!order) return refuse(-1, `委托不存在：${number}`);
    // Both sides are compared as text, so it doesn't matter whether the request sends a number or
    // its digits. The first field that differs is the one named in the refusal.
    const wrong = Object.entries(nameOf(project, order)).find(([name, value]) => textOf(one[name]) !== String(value));
    if (wrong) return refuse(-1, `委托${number}的${wrong[0]}应为${wrong[1]}，收到${textOf(one[wrong[0]])}`);
    found.push(order);
  }
  // Each result of cancelOrder is laid over its ordersno, so every entry that outcome gets names
  // its order.
  return outcome(found.map(({ ordersno }) => ({ ordersno, ...exchange.cancelOrder(ordersno) })));
}

const MOST_ROWS = 1000;
/** What was ordered on earlier days, and what came of it. */
type Earlier = 'orders' | 'marginOrders' | 'matches';
/**
 * The keys are strings at run time, which is why the businessid can be looked up as text. An id
 * that isn't listed gives undefined, and the handler refuses it.
 */
const businesses: Readonly<Record<string, Earlier>> = {
  ...{ 339303: 'orders', 339313: 'marginOrders', 339304: 'matches' },
};

/** Of an account that one of these counters keeps: what is wrong with the question, or its rows, the newest first. */
function earlier(kind: Earlier, asked: TradeRow, session: Session, firm: Firm) {
  const { fundacct, market, stkcode } = texts(asked, 'fundacct', 'market', 'stkcode');
  const project = ownAccount(firm, session, fundacct);
  // A project that wasn't found is refused here too, since undefined differs from both counters.
  if (project?.pathtype !== ATP && project?.pathtype !== hts) return `资金账户不存在：${fundacct}`;
  const isOnCredit = project.busiflag === accountBusiFlag.credit || project.pathtype === hts;
  // An hts account counts as a credit account whatever its busiflag. 'orders' is refused for
  // credit accounts and 'marginOrders' for the others, while 'matches' is open to both.
  if (kind !== 'matches' && (kind === 'marginOrders') !== isOnCredit) return '资金账户与业务不符';
  const [begin, end] = [numberOf(asked['begin_date']), numberOf(asked['end_date'])];
  // The whole condition is negated so that a date that is NaN fails as well. The end must lie
  // before the exchange's current day; today itself is refused.
  if (!(begin > 0 && begin <= end && end < firm.exchange.moment().date)) return '日期区间有误';
  // Deliveries of other kinds than buying and selling are left out. An empty market or stkcode
  // lets all of them through.
  const isMeant = ({ security, kind: what }: Delivery) =>
    (what === 'buy' || what === 'sale') &&
    (!market || security.market === market) &&
    (!stkcode || security.code === stkcode);
  const all = firm.past.deliveries([project.projectid], begin, end).filter(isMeant);
  // Rows are made only for the page that the caller cuts out, so the caller must pass the place in
  // the whole list, counted from 1, and not the place in the page.
  return { all, rowOf: (one: Delivery, place: number) => (kind === 'matches' ? match : order)(one, place, fundacct) };
}

/**
 * The padding keeps the parts of entrust_no at a fixed width up to place 9999: time 93005 at place
 * 7 gives the day followed by 093005 and 0007.
 */
const place = ({ day, time, security }: Delivery, at: number, fund_account: string): TradeRow => ({
  ...{ position_str: String(at), fund_account, stock_code: security.code, stock_name: security.name },
  ...{
    exchange_type: security.market,
    entrust_no: `${day}${String(time).padStart(6, '0')}${String(at).padStart(4, '0')}`,
  },
});
/**
 * A delivery is shown as an order filled completely: ordered and dealt quantity are the same and
 * nothing is withdrawn. Quantities lose their sign, and entrust_bs alone tells the direction. A
 * time of 93005 becomes 93005000.
 */
const order = (one: Delivery, at: number, account: string): TradeRow => ({
  ...{ ...place(one, at, account), entrust_date: one.day, entrust_time: one.time * 1000, entrust_type: '0' },
  ...{ entrust_bs: one.kind === 'buy' ? '1' : '2', entrust_status: '8', entrust_price: one.price },
  ...{ entrust_amount: Math.abs(one.qty), business_price: one.price, business_amount: Math.abs(one.qty) },
  ...{ withdraw_amount: 0, business_balance: one.amount },
});
const match = (one: Delivery, at: number, account: string): TradeRow => ({
  ...{ ...place(one, at, account), init_date: one.day, business_time: one.time * 1000, business_no: String(at) },
  ...{ entrust_bs: one.kind === 'buy' ? '1' : '2', business_price: one.price, occur_amount: Math.abs(one.qty) },
  business_balance: one.amount,
});

/** By number, from the query system. */
const answeredFromHistory =
  (kind: Earlier) =>
  ({ params, session }: Call & { session: Session }, firm: Firm): Reply => {
    // Object() turns a missing body into an empty record, so reading its fields doesn't throw.
    const asked: TradeRow = Object(params['body']);
    const fault = (errorMsg: string): Reply => ({ body: { errorCode: '280434901', errorMsg } });
    const [size, page] = [numberOf(asked['page_size']), numberOf(asked['current_page'])];
    if (!(size > 0 && size <= MOST_ROWS && page >= 1)) return fault('page_size或current_page不正确');
    // Testing the end is enough, because earlier refuses a range that begins after its end.
    if (numberOf(asked['end_date']) >= firm.past.splitDate) return fault(`${firm.past.splitDate}起的记录由柜台提供`);
    const found = earlier(kind, asked, session, firm);
    if (typeof found === 'string') return fault(found);
    // Page 3 with size 20 starts at 40, and its first row has place 41. A page past the end gives
    // an empty list and no error.
    const from = (page - 1) * size;
    const data_list = found.all.slice(from, from + size).map((one, index) => found.rowOf(one, from + index + 1));
    return { body: { errorCode: '0', errorMsg: '', data: { data_list, current_page: page } } };
  };

/** The firm writes the whole list for the download centre. */
const exported =
  (file_name: string, pathtype: string) =>
  ({ params, session, funcid }: Call & { session: Session }, firm: Firm): Reply => {
    const asked: TradeRow = Object(params['body']);
    // An empty message means success. That lets the text returned by exportTasks.create go
    // straight in, be it empty or a reason for refusal.
    const told = (errorMsg: string): Reply => ({ body: { errorCode: errorMsg ? `${funcid}01` : '0', errorMsg } });
    const { fundacct, custPath, fileSuffix } = texts(asked, 'fundacct', 'custPath', 'fileSuffix');
    if (ownAccount(firm, session, fundacct)?.pathtype !== pathtype) return told('资金账户不存在');
    if (asked['downloadFlag'] !== true || !custPath || !fileSuffix) return told('导出参数不完整');
    return told(firm.exportTasks.create(session, { export_interface_id: funcid, file_name }));
  };

export const outsideOrderHandlers: Handlers = {
  [PB_LBM.ATP_STOCK_ORDER_WITHDRAW]: withdraw,

  /** By position, from the counter. */
  [PB_LBM.ATP_TRADE_STOCK_ORDER_HISTORY]({ params, session }, firm) {
    const { businessid, pathtype } = texts(params, 'businessid', 'pathtype');
    const kind = businesses[businessid];
    // This is the pathtype of the request, which must be uf20; the account's own pathtype is
    // tested in earlier and must be ATP or hts.
    if (!kind || pathtype !== asset_path_type.uf20) return refuse(-1, `柜台未提供功能${businessid}`);
    const size = numberOf(params['request_num']);
    if (!(size > 0 && size <= MOST_ROWS)) return refuse(-1, `request_num应为1到${MOST_ROWS}`);
    // The counterpart of the test on end_date in answeredFromHistory. A range that crosses
    // splitDate is refused by both, so it has to be asked in two parts.
    if (numberOf(params['begin_date']) < firm.past.splitDate)
      return refuse(-1, `${firm.past.splitDate}之前的记录由查询系统提供`);
    const found = earlier(kind, params, session, firm);
    if (typeof found === 'string') return refuse(-1, found);
    // The position_str of the last row received serves as the cursor: 20 skips twenty rows, and
    // the next one gets 21. Without it the list starts at the beginning.
    const from = numberOf(params['position_str']) || 0;
    return { sets: [found.all.slice(from, from + size).map((one, index) => found.rowOf(one, from + index + 1))] };
  },

  [PB_LBM.QUERY_STOCK_ORDER_HISTORY]: answeredFromHistory('orders'),
  [PB_LBM.QUERY_MARGIN_STOCK_ORDER_HISTORY]: answeredFromHistory('marginOrders'),
  [PB_LBM.QUERY_STOCK_MATCH_HISTORY]: answeredFromHistory('matches'),

  [PB_LBM.ATP_TRADE_ORDER_TODAY_EXPORT]: exported('ATP当日委托', ATP),
  [PB_LBM.ATP_TRADE_MATCH_TODAY_EXPORT]: exported('ATP当日成交', ATP),
  [PB_LBM.ATP_MARGIN_CONTRACT_EXPORT]: exported('ATP两融合约', ATP),
  [PB_LBM.HTS_TRADE_ORDER_TODAY_EXPORT]: exported('HTS当日委托', hts),
  [PB_LBM.HTS_TRADE_MATCH_TODAY_EXPORT]: exported('HTS当日成交', hts),
  [PB_LBM.HTS_MARGIN_CONTRACT_EXPORT]: exported('HTS两融合约', hts),
};
