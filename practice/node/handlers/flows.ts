/*
 * Answers what moved on accounts: money, deliveries, fund and option trades, bond settlements,
 * earnings on holdings and subscriptions. For the paged questions, pageOf checks accounts, rights,
 * page size and dates, a Flows function gathers the rows, found cuts and numbers the page, and the
 * handler shapes the reply. Two wrappers share the money and delivery flows and divide them at the
 * firm's splitDate. Earnings and subscriptions go another way, as plain row functions handed to
 * reportOf. Paging relies on rows lying account after account, newest first, so a new flow must
 * keep that order.
 */
import { div, mul, sub } from '../../../base/core/common/decimal';
import { numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { isStockOptionStkType } from '../../../base/core/common/trade/security-kinds';
import { marketType } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { cardOf, clientOf, fundAccountOf } from '../../common/base-info/accounts';
import { pastIssues } from '../../common/base-info/new-issues';
import { isBond } from '../../common/bonds/terms';
import { confirmationPath } from '../../common/confirmations';
import { yuanRate } from '../../common/exchange/currency';
import type { MoneyMove } from '../../common/exchange/money-desk';
import { allotmentRows } from '../../common/exchange/subscriptions';
import { type Delivery, type DeliveryKind, deliveryKinds } from '../../common/past-deliveries';
import type { Project } from '../../common/seed-projects';
import { projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { type RowsOf, reportOf } from './reports';

// What moved on accounts. An account's flows follow the next one's, the newest first, and an answer says where the next
// page begins: behind the rows, or beside them where an older system answers.

const MOST_ROWS = 1000;

type UserCall = Call & { session: Session };
interface Asked {
  readonly ids: readonly number[];
  readonly begin: number;
  readonly end: number;
}
/** All flows that were asked for, and how one of them is told. */
type Flows = (asked: Asked, firm: Firm, params: TradeRow) => Found;
/** So many rows behind a position: from the beginning without one. */
type Found = (position: string, size: number) => readonly TradeRow[];

/**
 * Rows of an account are counted from its oldest, so that those which come between two pages move none of the others.
 * `all` has account after account.
 */
function found<T extends { projectid: number }>(all: readonly T[], rowOf: (one: T, place: number) => TradeRow): Found {
  return (position, size) => {
    const ends = new Map<number, number>();
    // The last index of an account wins, so ends holds the index just behind its oldest row. With
    // three rows of account 7 and then two of account 9, that is 3 and 5.
    for (let at = 0; at < all.length; at++) ends.set(all[at]!.projectid, at + 1);
    const [projectid, behind] = position.split('-').map(Number) as [number, number];
    // Position 7-2 gives 3 - 2 + 1 = 2, the row after the one at place 2, and 7-1 gives 3, the
    // first row of account 9. If account 7 gains a newer row, its end becomes 4 and 7-2 starts at
    // 3, which is still the same row. An account without rows in the list starts at infinity,
    // which gives an empty page.
    const from = position ? (ends.get(projectid) ?? Number.POSITIVE_INFINITY) - behind + 1 : 0;
    return all.slice(from, from + size).map((one, index) => {
      // The place counts down to 1 at the oldest row: from the start, the rows of account 7 get 3,
      // 2, 1 and those of account 9 get 2, 1.
      const place = ends.get(one.projectid)! - from - index;
      return { position_str: `${one.projectid}-${place}`, serial_no: place, ...rowOf(one, place) };
    });
  };
}

/** One page, or why there is none. */
function pageOf(flows: Flows, params: TradeRow, session: Session, firm: Firm) {
  // Account 88120001 is read as project 12, by the pattern 88, digits, 0001; other texts are taken
  // as the number itself.
  const ids = splitList(params['accounts']).map(projectOf);
  if (!ids.length) return 'accounts不能为空';
  const own = new Set(projectIds(session.user.projects));
  // One foreign account refuses the whole question instead of being left out silently.
  if (!ids.every((id) => own.has(id))) return '没有查询该账户的权限';
  const size = numberOf(params['request_num']);
  if (!(size > 0 && size <= MOST_ROWS)) return `request_num应为1到${MOST_ROWS}`;
  const today = firm.exchange.moment().date;
  // A date that is missing or 0 becomes today, so a question without dates covers today alone.
  const [begin, end] = ['begin_date', 'end_date'].map((name) => numberOf(params[name]) || today) as [number, number];
  if (begin > end) return '日期区间有误';
  const position = textOf(params['position_str']);
  const rows = flows({ ids, begin, end }, firm, params)(position, size);
  // An empty page gives back the position that was asked, so the reader's place is not lost.
  return { begin, end, rows, record: { position_str: rows.at(-1)?.['position_str'] ?? position } };
}

/** By its id, or by the number that its counter knows it by. */
const projectOf = (account: string) => Number(/^88(\d+)0001$/.exec(account)?.[1] ?? account);

const answered =
  (flows: Flows, isSplit = false) =>
  ({ params, session }: UserCall, firm: Firm): Reply => {
    const page = pageOf(flows, params, session, firm);
    if (typeof page === 'string') return refuse(-1, page);
    const { splitDate } = firm.past;
    // This check looks at begin and the one in answeredFromHistory at end, so a range that crosses
    // splitDate is refused by both. The day splitDate itself belongs to this side.
    if (isSplit && page.begin < splitDate) return refuse(-1, `${splitDate}之前的流水由查询系统提供`);
    return { sets: [page.rows, [page.record]] };
  };

/** What the older system has of it. */
const answeredFromHistory =
  (flows: Flows) =>
  ({ params, session }: UserCall, firm: Firm): Reply => {
    const page = pageOf(flows, Object(params['body']), session, firm);
    const { splitDate } = firm.past;
    const refusal = typeof page === 'string' ? page : page.end >= splitDate ? `${splitDate}起的流水由柜台提供` : '';
    if (typeof page === 'string' || refusal) return { body: { errorCode: '280434701', errorMsg: refusal } };
    return { body: { errorCode: '0', errorMsg: '', data: { list: page.rows, dspPosBasePageInfo: page.record } } };
  };

const accountFields = (project: Project): TradeRow => ({
  ...{ projectid: project.projectid, client_id: clientOf(project), fund_account: fundAccountOf(project) },
  money_type: '0',
});

/**
 * Filtering keeps the order of past.deliveries, which has to be the one that found counts by.
 */
const deliveredTo = ({ past }: Firm, { ids, begin, end }: Asked, isMeant: (one: Delivery) => boolean) =>
  past.deliveries(ids, begin, end).filter(isMeant);

const isOption = ({ security }: Delivery) => isStockOptionStkType(security.stktype);
const isOfFund = ({ security }: Delivery) => security.market === marketType.CW;
const isBuyOrSale = ({ kind }: Delivery) => kind === 'buy' || kind === 'sale';

const deliveries: Flows = (asked, firm) =>
  found(
    deliveredTo(firm, asked, (one) => !isOption(one) && !isOfFund(one)),
    (one, place) => {
      const { security, kind, qty, price, amount, fee, balance, left } = one;
      // A sale carries 0.05% of its amount as duty, capped by the fee. Amount 10000 with fee 8
      // gives duty 5 and rest 3, told below as 2.4, 0.3 and 0.3; with fee 3 the duty is 3 and the
      // rest 0.
      const duty = kind === 'sale' && fee ? Math.min(fee, mul(amount, 0.0005)) : 0;
      const rest = sub(fee, duty);
      return {
        ...{
          ...dealFields(one, firm),
          business_flag: deliveryKinds[kind].flag,
          business_name: deliveryKinds[kind].name,
        },
        ...{
          exchange_type: exchanges[security.market] ?? security.market,
          business_type: isBuyOrSale(one) ? '0' : '1',
        },
        ...{ stock_code: security.code, stock_name: security.name, stock_type: security.stktype },
        stock_account: cardOf(one.projectid, security.market),
        ...{ entrust_bs: isBuyOrSale(one) ? (kind === 'buy' ? '1' : '2') : '' },
        ...{ exchange_rate: yuanRate(security, kind === 'buy') },
        ...{ business_price: price, occur_amount: qty, business_amount: Math.abs(qty), post_amount: left },
        ...{ business_balance: amount, clear_balance: balance, total_fare: fee, fare1: cents(duty) },
        ...{ clear_fare0: cents(mul(rest, 0.8)), fare2: cents(mul(rest, 0.1)), exchange_fare: cents(mul(rest, 0.1)) },
        ...{ report_time: one.time, entrust_no: `${one.day}${place}`, business_no: String(place) },
        file_path: confirmationPath(one),
      };
    },
  );

/**
 * Rounds to two decimals. Shares of a fee are rounded one by one, so their sum can miss it: a rest
 * of 1.23 becomes 0.98, 0.12 and 0.12.
 */
const cents = (amount: number) => Math.round(amount * 100) / 100;

const dealFields = ({ projectid, day, time, balance, money }: Delivery, { exchange }: Firm): TradeRow => ({
  ...{ ...accountFields(exchange.account({ projectid }).project), init_date: day, exchange_time: time },
  ...{ occur_balance: balance, post_balance: money },
});

const exchanges: Readonly<Record<string, string>> = {
  ...{
    [marketType.sh]: '1',
    [marketType.sz]: '2',
    [marketType.NT]: '9',
    [marketType.ggt]: 'G',
    [marketType.szgt]: 'S',
  },
};

/** What deliveries brought and cost, and what came from elsewhere. */
const moneyFlows: Flows = (asked, firm) => {
  const { ids, begin, end } = asked;
  // Reversed so that among moves of one moment the one later in the list comes first; the sort
  // below is stable and keeps that.
  const moves = firm.money.moves.filter(({ date }) => date >= begin && date <= end).toReversed();
  const all = ids.flatMap((id) => {
    const own = moves.filter(({ projectid }) => projectid === id);
    const paid = deliveredTo(firm, { ...asked, ids: [id] }, ({ balance }) => balance !== 0);
    // Merged within one account, never across accounts, because found needs the rows of an account
    // side by side. At an equal moment a move goes before a delivery, as it stands first in the
    // joined list. Deliveries alone stay in the order they came in.
    return own.length ? [...own, ...paid].sort((one, other) => momentOf(other) - momentOf(one)) : paid;
  });
  // Both types have a kind; serial is what tells a move from a delivery, here and in momentOf.
  return found<MoneyMove | Delivery>(all, (one) =>
    'kind' in one && 'serial' in one ? moveRow(one, firm) : paidRow(one as Delivery, firm),
  );
};

/**
 * Day and time become one sortable number: day 20 and time 93000 give 20093000. This sorts rightly
 * while time has at most six digits.
 */
const momentOf = (one: MoneyMove | Delivery) => ('serial' in one ? one.date : one.day) * 1e6 + one.time;

function paidRow(one: Delivery, { exchange }: Firm): TradeRow {
  const { security, kind, qty, balance, money, day, time } = one;
  return {
    ...{ ...accountFields(exchange.account(one).project), init_date: day, business_time: time },
    ...{ business_name: deliveryKinds[kind].name, business_flag: deliveryKinds[kind].flag },
    ...{ occur_balance: balance, post_balance: money, remark: `${security.name}${qty ? ` ${Math.abs(qty)}` : ''}` },
  };
}

function moveRow(move: MoneyMove, { exchange }: Firm): TradeRow {
  const { date, time, kind, amount, left, remark } = move;
  return {
    ...{ ...accountFields(exchange.account(move).project), init_date: date, business_time: time },
    ...{ business_name: kind, business_flag: '', occur_balance: amount, post_balance: left, remark },
  };
}

const fundFlows: Flows = (asked, firm) =>
  found(deliveredTo(firm, asked, isOfFund), (one, place) => {
    // The ratio is a percentage: fee 15 on amount 1000 gives 1.5, and an amount of 0 gives 0
    // instead of a division by zero. redeemdue_date is the day itself unless the quantity is
    // positive.
    const { security, kind, day, projectid, qty, amount, fee, price, left } = one;
    return {
      ...{ ...dealFields(one, firm), entrust_date: day, prod_code: security.code, prod_name: security.name },
      ...{ business_flag: deliveryKinds[kind].flag, business_name: deliveryKinds[kind].name },
      ...{ secum_account: `98${projectid}`, trans_account: `T${projectid}`, business_price: price, nav: price },
      ...{ occur_amount: qty, post_amount: left, charge_type: '0', redeemdue_date: qty > 0 ? 0 : day },
      ...{ fare_sx: fee, ratio_sx: amount ? cents(mul(div(fee, amount), 100)) : 0, return_msg: '成功' },
      ...{ entrust_no: `${day}${security.code}`, allot_no: `A${day}${place}`, original_appno: '' },
    };
  });

const optionFlows: Flows = (asked, firm) =>
  found(deliveredTo(firm, asked, isOption), (one, place) => {
    const { security, kind, qty, price, amount, fee, left, time, balance } = one;
    // Buy or sell comes from the kind, open or close from the sign of the quantity, so the two
    // vary independently. Kinds other than buy are told as 2.
    return {
      ...{ ...dealFields(one, firm), business_time: time, report_time: time, business_type: '0' },
      ...{ exchange_type: exchanges[security.market], stock_code: security.code, stock_name: security.name },
      ...{ entrust_bs: kind === 'buy' ? '1' : '2', entrust_oc: qty > 0 ? 'O' : 'C', covered_flag: '0' },
      ...{ opthold_type: '0', opt_business_price: price, occur_amount: qty, business_amount: Math.abs(qty) },
      ...{ business_balance: amount, clear_balance: balance, post_amount: left, clear_fare0: fee },
      ...{ entrust_no: `${one.day}${place}`, business_id: String(place) },
    };
  });

/** Bonds that are settled one by one: what was dealt in them today and on the day before. */
const settlements: Flows = ({ ids }, firm, params) => {
  // The asked begin and end are not used here, though pageOf still checks them: the search runs
  // from 0 to today and is narrowed to two days below.
  const { date } = firm.exchange.moment();
  const { market, stkcode } = params;
  const ofBonds = deliveredTo(
    firm,
    { ids, begin: 0, end: date },
    (one) =>
      isBuyOrSale(one) &&
      isBond(one.security) &&
      (!market || one.security.market === market) &&
      (!stkcode || one.security.code === stkcode),
  );
  // The inner set removes repeated days before the cut. Deals on days 5, 3, 3 and 2 keep 5 and 3.
  // Market and code were filtered before, so these are the two latest days with matching deals.
  const days = new Set([...new Set(ofBonds.map(({ day }) => day))].sort((one, other) => other - one).slice(0, 2));
  return found(
    ofBonds.filter(({ day }) => days.has(day)),
    (one, place) => {
      const { security, kind, day, time, price, qty, amount, fee, balance } = one;
      // A deal of today is told as unsettled with a settled amount of 0, one of an earlier day as
      // settled in full.
      const isSettled = day < date;
      return {
        ...{ ...accountFields(firm.exchange.account(one).project), init_date: day, market: security.market },
        ...{ stock_code: security.code, stock_name: security.name, business_time: time, entrust_time: time },
        ...{ entrust_bs: kind === 'buy' ? '1' : '2', busi_type: '1', business_price: price },
        money_type: security.market === marketType.sz ? 'RMB' : '0',
        ...{ business_amount: Math.abs(qty), settle_amount: isSettled ? Math.abs(qty) : 0, business_balance: amount },
        ...{ clear_balance: balance, net_balance: balance, fare1: 0, fare2: 0, clearing_fee: fee },
        ...{
          regulatory_fee: 0,
          settle_balance_total_sz: isSettled && security.market === marketType.sz ? Math.abs(balance) : 0,
        },
        ...{
          shdc_authority_type: '0',
          shdc_circulate_type: '0',
          transfer_type: '1',
          clear_flag: isSettled ? '1' : '0',
        },
        ...{ report_flag: '1', settle_mark: isSettled ? '1' : '0', report_no: String(place) },
      };
    },
  );
};

/** Of one security, where the question names one. */
function isChosen(params: TradeRow, market: unknown, code: unknown): boolean {
  // An absent or empty market or code leaves that side open, and Object turns a missing
  // stock_params into an empty record.
  const { markets, stkcode }: TradeRow = Object(params['stock_params']);
  return (!markets || textOf(markets) === market) && (!stkcode || textOf(stkcode) === code);
}

/** What whoever held a security got for it. */
const earned =
  (...kinds: DeliveryKind[]): RowsOf =>
  ({ ids, begin, end }, { past, exchange }, params) =>
    past
      .deliveries(ids, begin, end)
      .filter(({ kind, security }) => kinds.includes(kind) && isChosen(params, security.market, security.code))
      .map((one): TradeRow => {
        // qty is signed and left is the holding afterwards, so left minus qty is what was held
        // before: 200 added to reach 1200 gives 1000.
        const { security, kind, day, price, amount, qty, left, balance } = one;
        const { project } = exchange.account(one);
        return {
          ...{ projectid: project.projectid, fundid: project.fundid, custid: clientOf(project) },
          ...{ fundacct: fundAccountOf(project), secuid: cardOf(project.projectid, security.market), busidate: day },
          ...{ market: security.market, stkcode: security.code, stkname: security.name },
          ...{ digestname: deliveryKinds[kind].name, matchprice: price, matchamt: amount, clearamt: balance },
          // what was held, and what came or went of it
          ...{ matchqty: sub(left, qty), hitqty: Math.abs(qty), stkbal: left },
        };
      });

const subscriptions =
  (isOfLots: boolean): RowsOf =>
  ({ ids, begin, end }, { exchange, clock }, params) => {
    const accounts = ids.map((projectid) => exchange.account({ projectid }));
    const now = clock.now();
    // busidate is the hit date for lots and the order date otherwise. It has to be set before the
    // last filter, which compares it with the asked range. For lots, rows with nothing hit are
    // dropped.
    return [...allotmentRows(accounts, now), ...allotmentRows(accounts, now, pastIssues(now))]
      .filter(({ market, stkcode }) => isChosen(params, market, stkcode))
      .map(
        (row) =>
          ({
            ...row,
            busidate: isOfLots ? row['hitdate'] : row['orderdate'],
            custid: clientOf(exchange.account(row as { projectid: number }).project),
          }) as TradeRow,
      )
      .filter((row) => !isOfLots || numberOf(row['hitqty']) > 0)
      .filter(({ busidate }) => numberOf(busidate) >= begin && numberOf(busidate) <= end);
  };

/**
 * The calls of answered, earned and subscriptions run while the module loads, so this constant has
 * to stay below the functions and flows it uses. The flag true makes the two flows that the
 * history handlers also serve refuse days before splitDate; fund and option flows have no such
 * limit.
 */
export const flowHandlers: Handlers = {
  [PB_LBM.ACCOUNT_ROLLOVER_BOND_DXDF]: reportOf(earned('interest', 'repaid')),
  [PB_LBM.ACCOUNT_ROLLOVER_STOCK_DX]: reportOf(earned('preferred')),
  [PB_LBM.ACCOUNT_ROLLOVER_STOCK_FH]: reportOf(earned('dividend')),
  [PB_LBM.ACCOUNT_ROLLOVER_STOCK_SG]: reportOf(earned('bonus')),
  [PB_LBM.ACCOUNT_ROLLOVER_SGPH]: reportOf(subscriptions(false)),
  [PB_LBM.ACCOUNT_ROLLOVER_ZQLS]: reportOf(subscriptions(true)),
  [PB_LBM.ACCOUNT_ROLLOVER_OBOP_ZJBD]: answered(moneyFlows, true),
  [PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJG]: answered(deliveries, true),
  [PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJJJG]: answered(fundFlows),
  [PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNQQJG]: answered(optionFlows),
  [PB_LBM.QUERY_FUND_FLOW]: answeredFromHistory(moneyFlows),
  [PB_LBM.QUERY_DELIVERY_FLOW]: answeredFromHistory(deliveries),
  [PB_LBM.ACCOUNT_ROLLOVER_OBOP_RTGS]({ params, session }, firm) {
    const page = pageOf(settlements, Object(params['body']), session, firm);
    if (typeof page === 'string') return { body: { errorCode: '280405401', errorMsg: page } };
    return { body: { errorCode: '0', errorMsg: '', rtgsSettInfoList: page.rows, ...page.record } };
  },
};
