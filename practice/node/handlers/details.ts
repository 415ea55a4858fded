/*
 * Answers paged questions about instructions, orders and matches, for today or for a past range of
 * days. `askedOf` checks the request and turns it into one `Asked`, `find` picks the source by
 * `querytype`, and `details` cuts the page and renames fields. Each check returns a text when it
 * fails, and the handlers turn that text into a refusal. Today's fund orders have a handler apart,
 * which returns them unpaged and under their own field names.
 */
import { isRecord, numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { Dict } from '../../../base/core/common/vocabulary/captions';
import {
  DetailQueryType,
  type DetailRecord,
  DetailRecordType,
  marketType,
} from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { detailTypeOf, type RecordsAsked } from '../../common/day-records';
import type { MoneyMove } from '../../common/exchange/money-desk';
import { quoteRepoInstructions } from '../../common/quote-repos';
import { projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { letter } from './trade';

// Instructions, orders and matches of any day, page by page. These functions have names of their own for some fields.

const MOST_ROWS = 1000;
/**
 * The `instrtype` that the question for today's fund orders must carry.
 */
const OF_FUNDS = '6';

/**
 * Maps a row's field to the name it is told by; fields that aren't listed keep theirs. Each field
 * is renamed once from its original name, so `pricemode` becomes `pricetype` while the old
 * `pricetype` becomes `subpricetype`, and neither overwrites the other.
 */
const told: Readonly<Record<DetailRecord, Readonly<Record<string, string>>>> = {
  instr: {
    ...{ pricemode: 'pricetype', pricetype: 'subpricetype', instrprice: 'price', investstrategy: 'stgremark' },
    ...{ orderqty: 'td_orderqty', orderamt: 'td_orderamt', matchqty: 'td_matchqty', matchamt: 'td_matchamt' },
    ...{ instrfrozen_bal: 'instrfrzamt', ori_param_value_instr_stk: 'ori_paramvalue' },
    ...{ exchangecode: 'otherstkid', exchangename: 'otherstkname', avg_matchprice: 'avg_price' },
  },
  order: { orderfrozen_bal: 'orderfrzamt', exchangecode: 'switch_prod_code' },
  match: { exchangecode: 'switch_prod_code', exchangeqty: 'switch_balance', exchangenav: 'switch_nav' },
};

/** Rows of an answer have no key: that is the terminal's own. */
const toldAs =
  (record: DetailRecord) =>
  ({ kid: _, ...row }: TradeRow) =>
    Object.fromEntries(Object.entries(row).map(([field, value]) => [told[record][field] ?? field, value]));

/**
 * A request that has passed all checks. `page` counts from 1, and `begin` and `end` are real days
 * here, no longer 0.
 */
interface Asked extends RecordsAsked {
  readonly querytype: number;
  readonly size: number;
  readonly page: number;
}

/** Those that are asked about, or why nobody is told of them. */
function accountsIn({ accounts }: TradeRow, { user }: Session): readonly number[] | string {
  const ids = splitList(accounts).map(Number);
  if (!ids.length) return 'accounts不能为空';
  const own = new Set(projectIds(user.projects));
  // One account that isn't the user's refuses the whole request. An entry that is no number
  // becomes NaN, which is in no set of projects, and is refused the same way.
  return ids.every((id) => own.has(id)) ? ids : '没有查询该账户的权限';
}

/** What is asked, or why that can't be answered. */
function askedOf(
  { params, session }: Call & { session: Session },
  { exchange }: Firm,
  record: DetailRecord,
  types: ReadonlySet<number>,
): Asked | string {
  // Checks run from the cheapest to the date range and the first failure is returned, so a caller
  // learns of one mistake at a time.
  const { instrtype, conditions } = params;
  const querytype = numberOf(params['querytype']);
  if (letter(instrtype) !== DetailRecordType[record]) return `instrtype有误：${letter(instrtype)}`;
  if (!types.has(querytype)) return `querytype有误：${querytype}`;
  const ids = accountsIn(params, session);
  if (typeof ids === 'string') return ids;
  if (!isRecord(conditions)) return 'conditions不能为空';
  // Missing numbers become 0. For dates that means today, while a size or page of 0 is refused
  // below.
  const number = (field: string) => numberOf(conditions[field]) || 0;
  const [size, page, begin, end] = ['page_size', 'current_page', 'begin_date', 'end_date'].map(number) as [
    ...[number, number, number, number],
  ];
  if (!(size > 0 && size <= MOST_ROWS)) return `page_size应为1到${MOST_ROWS}`;
  if (!(page >= 1)) return 'current_page从1开始';
  const today = exchange.moment().date;
  // Dates go in pairs: both 0 for today, or both given. A begin alone is greater than the end of 0
  // and fails the first test, and an end alone fails the second.
  if (begin > end || (!begin && end)) return '日期区间有误';
  // A range has to end before today. Today is asked for with zeros only, so one request can't mix
  // past days with the current one.
  if (end >= today) return '当日的begin_date和end_date应为0';
  // Dates are numbers of year, month and day, so the same day a year later is 10000 more: 20230510
  // to 20240510 passes, and to 20240511 is refused.
  if (end - begin > 10_000) return '日期范围不超过一年';
  const markets = splitList(conditions['markets']);
  const unknown = markets.find((market) => !(market in Dict.MarketCn));
  if (unknown) return `markets有误：${unknown}`;
  const stkcode = textOf(conditions['stkcode']);
  // Tests a row's kind, market and code, but not its account or date. Whoever uses it has to apply
  // `ids`, `begin` and `end` as well.
  const isMeant: Asked['isMeant'] = (row) =>
    detailTypeOf(row) === querytype &&
    (!markets.length || markets.includes(textOf(row['market']))) &&
    (!stkcode || stkcode === row['stkcode']);
  return { ids, querytype, size, page, isMeant, begin: begin || today, end: end || today };
}

/**
 * Makes the handler for one kind of record, which admits only the given query types.
 */
const details =
  (record: DetailRecord, ...types: readonly number[]) =>
  (call: Call & { session: Session }, firm: Firm): Reply => {
    const asked = askedOf(call, firm, record, new Set(types));
    if (typeof asked === 'string') return refuse(-1, asked);
    const { size, page } = asked;
    const { count, rows } = find(record, asked, firm);
    const summary = { current_page: page, page_size: size, total_count: count };
    // Page 3 of size 50 takes the rows from 100 up to but not including 150. `total_count` is the
    // number before this cut, and a page past the end is empty.
    return { sets: [[summary], rows((page - 1) * size, page * size).map(toldAs(record))] };
  };

/**
 * All three sources answer in the same form, a count and a function that cuts rows, so `details`
 * needn't know where they come from.
 */
function find(record: DetailRecord, asked: Asked, firm: Firm) {
  if (asked.querytype === DetailQueryType.bankTransfer) return transfers(asked, firm);
  if (asked.querytype !== DetailQueryType.quoteRepo) return firm.dayRecords.find(record, asked);
  const { accounts, moment } = firm.exchange;
  // `moment` was taken off its object above, so it is given the exchange again as `this`.
  const today = moment.call(firm.exchange).date;
  // Quote repos are listed as instructions only. Asked for orders or matches of them, the answer
  // is an empty list with a count of 0.
  const all =
    record === 'instr' ? asked.ids.flatMap((id) => quoteRepoInstructions(accounts.get(id)!.project, today)) : [];
  const meant = all.filter(
    (row) => Number(row['directdate']) >= asked.begin && Number(row['directdate']) <= asked.end && asked.isMeant(row),
  );
  return { count: meant.length, rows: (from: number, to: number) => meant.slice(from, to) };
}

/** Money from banks and to them, each an order. */
function transfers({ ids, begin, end }: Asked, { money }: Firm) {
  const own = new Set(ids);
  // Other movements of money are left out by the start of their `kind`. The result is turned
  // round, so entries later in the list come first.
  const all = money.moves
    .filter(
      ({ projectid, date, kind }) => own.has(projectid) && date >= begin && date <= end && kind.startsWith('银证'),
    )
    .toReversed();
  // Rows are turned into orders only after the cut, so just the page asked for is built.
  return { count: all.length, rows: (from: number, to: number) => all.slice(from, to).map(transferOrder) };
}

/**
 * The sign of the amount is dropped because `bsflag` tells the direction: a withdrawal of -500 is
 * told as YZZC with 500.
 */
const transferOrder = ({ serial, projectid, date, time, kind, amount, remark }: MoneyMove): TradeRow => ({
  ...{ projectid, ordersno: serial, orderdate: date, ordertime: time * 1000, remark, orderstatus: '8' },
  ...{ bsflag: kind === '银证转入' ? bsFlagConst.YZZR : bsFlagConst.YZZC, orderamt: Math.abs(amount) },
});

/**
 * Splits stock from all the other query types, so a type added to `DetailQueryType` is admitted by
 * the OTHER functions without a change here.
 */
const { stock, ...rest } = DetailQueryType;
const others = Object.values(rest);

export const detailHandlers: Handlers = {
  /** Today's orders of funds over the counter, all at once. */
  [PB_LBM.DATAQUERY_DETAILINFO]({ params, session }, { exchange }) {
    const querytype = numberOf(params['querytype']);
    if (querytype !== DetailQueryType.fund) return refuse(-1, `querytype有误：${querytype}`);
    if (letter(params['instrtype']) !== OF_FUNDS) return refuse(-1, `instrtype有误：${letter(params['instrtype'])}`);
    const ids = accountsIn(params, session);
    if (typeof ids === 'string') return refuse(-1, ids);
    // Both tests are needed: the order must be of an account asked about, and on the market of
    // funds over the counter.
    const own = new Set(ids);
    const isMeant = (row: TradeRow) => own.has(Number(row['projectid'])) && row['market'] === marketType.CW;
    return { sets: [[...exchange.orders.values()].filter(isMeant)] };
  },
  [PB_LBM.DATAQUERY_DETAILINFO_STOCK_INSTR]: details('instr', stock),
  [PB_LBM.DATAQUERY_DETAILINFO_STOCK_ORDER]: details('order', stock),
  [PB_LBM.DATAQUERY_DETAILINFO_STOCK_MATCH]: details('match', stock),
  [PB_LBM.DATAQUERY_DETAILINFO_OTHER_INSTR]: details('instr', ...others),
  [PB_LBM.DATAQUERY_DETAILINFO_OTHER_ORDER]: details('order', ...others),
  [PB_LBM.DATAQUERY_DETAILINFO_OTHER_MATCH]: details('match', ...others),
};
