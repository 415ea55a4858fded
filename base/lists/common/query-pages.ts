/*
 * Builds the descriptions of lists of orders, matches and holdings that are read from the local
 * tables. Each builder joins its page's condition with the caller's, lets sourceOf turn the host
 * and that condition into the input of a table source, and adds columns, computed values and the
 * initial sort. Orders and matches also total bought less sold through netOf, next to a sum of
 * rows whose amount has no rate. The caller's options are spread last, so what they set replaces
 * the builder's own entry.
 */
import type { OrderBy } from '../../backend/common/sqlite/filter';
import type { RecordKind } from '../../backend/common/sqlite/trade-record-schema';
import type { Clock } from '../../core/common/clock';
import { add, div, mul } from '../../core/common/decimal';
import { formatMoneyDefault } from '../../core/common/format';
import type { Disposable } from '../../core/common/lifecycle';
import { isHeldToday } from '../../core/common/trade/instr-filters';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { isHKMarket, isStockOptionStkType, standardBonds } from '../../core/common/trade/security-kinds';
import { businessProps } from '../../core/common/vocabulary/business-props';
import { opTypeConst, StockTradeType } from '../../core/common/vocabulary/codes';
import { instrSource } from '../../core/common/vocabulary/codes/instructions';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { columnsOf } from './column-table';
import type { ListAction, ListDescription } from './list';
import { type Condition, isOneOf } from './list-filter';
import { matchColumnsWithRepo } from './match-columns';
import { type MatchKindHost, matchKinds, matchSums } from './match-rows';
import { orderColumnsWithCancel } from './order-columns';
import { orderKinds } from './order-kinds';
import { orderStateCounts, orderStateSums } from './order-rows';
import type { RecordTables } from './record-loader';
import type { RecordsNews } from './records-news';
import { isUnrated, yuanOf } from './row-host';
import { joined, type SearchItem } from './search-conditions';
import { tableSource } from './table-rows';

// The lists of orders, matches and holdings for windows that have no records of their own: they read the local tables.

export interface QueryHost extends MatchKindHost {
  /**
   * A function rather than the tables themselves, so a description can be built before they are
   * reached.
   */
  readonly tables: () => RecordTables;
  readonly clock: Clock;
  /** Tells that records of the kind have been written. */
  onWritten?(kind: RecordKind, listener: () => void): Disposable;
  readonly news?: RecordsNews;
  /**
   * May find nothing. holdQuery then goes by what the row itself says.
   */
  stock(market: string, stkcode: string): { readonly stktype: string; readonly trdid?: unknown } | undefined;
}

export interface QueryOptions {
  name?: string;
  /**
   * Joined to the page's own condition by AND, so it can narrow a page but never widen it.
   */
  condition?: Condition;
  searchList?: readonly SearchItem[];
  actions?: readonly ListAction[];
  exportName?: string;
}

/** Whose records a page shows. */
export type QueryPageKind = 'default' | 'strategy' | 'multiInstrT0' | 'multiInstr';

const none: Condition = { text: '', params: [] };
const all = (...conditions: Condition[]) => joined(conditions, ' AND ');
/**
 * The column becomes part of the query text and only the value is bound, so columns have to be
 * names from the code, never input. A column c and the value 0 give "c == ?" with [0].
 */
const is = (column: string, value: unknown): Condition => ({ text: `${column} == ?`, params: [value] });
/**
 * The first column leads and later ones settle ties: orders go by time, and those of the same time
 * by their number.
 */
const newestFirst = (...columns: string[]) => columns.map((columnName): OrderBy => ({ columnName, order: 'DESC' }));

/** Trades in shares and funds: what two sides agree on, options and funds at counters have pages of their own. */
const ordinary = all(
  ...[F.FN_EX_IS_AGREEMENT_TRADE_TYPE, F.FN_EX_IS_REPURCHASE_AGREEMENT, F.FN_EX_IS_STOCKOPTION_TYPE].map((column) =>
    is(column, 0),
  ),
  ...[F.FN_EX_IS_PREFERRED_STOCKASSIGN, F.FN_EX_IS_CW].map((column) => is(column, 0)),
);
const ofMultiInstr = is(F.FN_INSTRSOURCE, instrSource.multiInstr);

/**
 * What the host doesn't offer is left out instead of passed on as undefined. The listener is bound
 * to the kind here, so the source doesn't have to name it, and onWritten is called on the host to
 * keep its "this".
 */
function sourceOf(host: QueryHost, kind: RecordKind, condition: Condition, defaultOrderBy: readonly OrderBy[]) {
  const { tables, clock, news } = host;
  return {
    ...{ kind, tables, clock, condition, defaultOrderBy, ...(news && { news }) },
    ...(host.onWritten && { onWritten: (listener: () => void) => host.onWritten!(kind, listener) }),
  };
}

/** Bought less sold, in yuan. */
function netOf(host: QueryHost, amount: string): (row: TradeRow) => number {
  // The converter is made once for the list and then used for each row.
  const yuan = yuanOf(host, amount);
  return (row) => {
    // A side that is neither buying nor selling, or a flag that businessProps doesn't know, counts
    // as 0. Buying for 300 and selling for 500 gives -200.
    const side = businessProps[textOf(row[F.FN_BSFLAG])]?.opType;
    return side === opTypeConst.Buy ? yuan(row) : side === opTypeConst.Sale ? -yuan(row) : 0;
  };
}

/**
 * Here sortable is set after the column's own fields, so each column can be sorted whatever it
 * says itself. Texts made for display name the column to sort by in sortMapping.
 */
const orderColumns = columnsOf(
  [orderColumnsWithCancel],
  [
    { title: F.FN_ORDERTIME_S, width: 100 },
    { title: F.FN_ORDERSNO, dataType: undefined },
    { title: F.FN_FUNDNAME_PROJECTNAME, minWidth: 150 },
    ...[F.FN_STKCODE, F.FN_STKNAME, F.FN_BSFLAG_S],
    { title: F.FN_ORDERPRICE_S, sortMapping: F.FN_ORDERPRICE },
    ...[F.FN_ORDERQTY, F.FN_ORDERAMT, F.FN_MATCHQTY],
    { title: F.FN_MATCHQTY_ORDERQTY, minWidth: 130, isProgress: true, sortMapping: 'ratio' },
    ...[F.FN_AVG_MATCHPRIVE, F.FN_MATCHAMT_S, F.FN_CANCELQTY, F.FN_ORDERSTATUS_S, F.FN_REMARK, F.FN_EX_TRADE_MARKET],
  ],
).map((column) => ({ ...column, sortable: true }));

/**
 * The default page sets no condition, so it also has the trades that "ordinary" keeps out of the
 * other three.
 */
const orderConditions: Readonly<Record<QueryPageKind, Condition>> = {
  default: none,
  strategy: all(ordinary, is(F.FN_INSTR_BSFLAG, 'T0')),
  multiInstrT0: all(ordinary, is(F.FN_INSTRSOURCE, instrSource.T0Multi)),
  multiInstr: all(ordinary, ofMultiInstr),
};

/**
 * Orders are narrowed in two steps: the condition goes to the tables with the question, while
 * accepts judges rows that have been read. The source's default order uses the raw time column,
 * the list's sort the displayed one.
 */
export function orderQuery(host: QueryHost, page: QueryPageKind = 'default', options: QueryOptions = {}) {
  const condition = all(orderConditions[page], options.condition ?? none);
  return {
    name: `order.query.${page}`,
    source: tableSource(sourceOf(host, 'order', condition, newestFirst(F.FN_ORDERTIME, F.FN_ORDERSNO))),
    // the order that takes another one back is no order of its own
    accepts: (row) => textOf(row[F.FN_CACELFLAG]) !== 'T',
    columns: orderColumns,
    ...orderKinds(host).stock,
    filters: [],
    sort: { sortKey: F.FN_ORDERTIME_S, asc: false },
    sums: {
      ...orderStateSums,
      net: netOf(host, F.FN_ORDERAMT),
      unrated: isUnrated(host, F.FN_ORDERAMT),
    },
    counts: orderStateCounts,
    totals: [{ label: '总委托金额', sum: 'net', decimals: 2, awaited: 'unrated' }],
    empty: '没有委托',
    exportName: '今日委托',
    ...options,
  } satisfies ListDescription as ListDescription;
}

/**
 * Unlike in orderColumns, sortable comes first here, so a column can refuse it. averagePrice
 * depends on that order.
 */
const matchColumns = (fields: Parameters<typeof columnsOf>[1]) =>
  columnsOf([matchColumnsWithRepo], fields).map((column) => ({ sortable: true, ...column }));
/**
 * No value is read for this column: matchQuery computes it for each row from amount and quantity.
 */
const averagePrice = { title: F.FN_MATCHAVGPRICE, label: '成交均价', dataType: 'price', sortable: false } as const;

/**
 * Empty columns mean that the page takes those of the default page, which matchQuery puts in.
 */
const matchPages: Readonly<Record<QueryPageKind, { condition: Condition; columns: ListDescription['columns'] }>> = {
  default: {
    condition: none,
    columns: matchColumns([
      ...[F.FN_MATCHTIME_S, F.FN_MATCHSNO, F.FN_FUNDNAME_PROJECTNAME, F.FN_STKCODE, F.FN_STKNAME, F.FN_BSFLAG_S],
      ...[F.FN_MATCHPRICE_S, F.FN_MATCHQTY, F.FN_MATCHAMT_S, F.FN_MATCHTYPE_S, F.FN_MATCHCODE, F.FN_REMARK],
    ]),
  },
  strategy: {
    condition: all(ordinary, is(F.FN_INSTR_BSFLAG, 'T0')),
    columns: matchColumns([
      { title: F.FN_MATCHSNO, dataType: 'sno' },
      { title: F.FN_FUNDNAME_PROJECTNAME, sortMapping: F.FN_PROJECTID },
      ...[F.FN_MATCHTIME_S, F.FN_STKCODE, F.FN_STKNAME, F.FN_BSFLAG_S, F.FN_MATCHPRICE_S, F.FN_MATCHQTY],
      ...[F.FN_MATCHAMT_S, F.FN_MATCHTYPE_S, F.FN_MATCHCODE, F.FN_REMARK],
    ]),
  },
  multiInstrT0: {
    condition: all(ordinary, is(F.FN_INSTRSOURCE, instrSource.T0Multi)),
    columns: [],
  },
  multiInstr: {
    condition: all(ordinary, isOneOf(F.FN_MATCHTYPE, ['0']), ofMultiInstr),
    columns: matchColumns([
      ...[F.FN_MATCHTIME_S, F.FN_STKCODE, F.FN_STKNAME, F.FN_BSFLAG_S, F.FN_MATCHQTY, averagePrice, F.FN_MATCHAMT_S],
      { title: F.FN_MATCHCODE, dataType: 'sno' },
      { title: F.FN_ORDERSNO, label: '委托编号', dataType: 'sno' },
      { title: F.FN_EX_FUNDACCT, label: '账号', sortMapping: F.FN_PROJECTID },
      ...[F.FN_EX_TRADE_MARKET, F.FN_REMARK],
    ]),
  },
};

/**
 * What a discarded match adds to the net amount.
 */
const DISCARDED = 0;
/**
 * Compared with FN_MATCHTYPE; matches of this type can lower the net amount but not raise it.
 */
const CHECKED = 'G';

/**
 * Starts from the stock kind of matches and extends it. The kind is spread first and its values
 * are merged again by hand, because a plain "values" entry after the spread would drop all those
 * of the kind.
 */
export function matchQuery(host: QueryHost, page: QueryPageKind = 'default', options: QueryOptions = {}) {
  const own = matchPages[page];
  const kind = matchKinds(host).stock;
  const condition = all(own.condition, options.condition ?? none);
  const net = netOf(host, F.FN_MATCHAMT);
  const isDollars = isUnrated(host, F.FN_MATCHAMT);
  return {
    name: `match.query.${page}`,
    source: tableSource(sourceOf(host, 'match', condition, newestFirst(F.FN_MATCHTIME, F.FN_MATCHSNO))),
    columns: own.columns.length ? own.columns : matchPages.default.columns,
    ...kind,
    values: {
      ...kind.values,
      // An amount of 1000 for 400 shares gives 2.5. Without a quantity the cell stays empty, which
      // also avoids dividing by 0; an amount that is no number counts as 0.
      [F.FN_MATCHAVGPRICE](row) {
        const quantity = numberOf(row[F.FN_MATCHQTY]);
        return quantity ? div(numberOf(row[F.FN_MATCHAMT]) || 0, quantity) : '';
      },
    },
    // The average price is a column of this page, so its class is set here and the other fields
    // are left to the kind. The assertion relies on the stock kind having a cellClass.
    cellClass: (field, row) => (field === F.FN_MATCHAVGPRICE ? 'white data' : kind.cellClass!(field, row)),
    filters: [],
    sort: { sortKey: F.FN_MATCHTIME_S, asc: false },
    sums: {
      ...matchSums,
      // The net called inside is the constant above, since a method in this short form doesn't
      // bind its own name. Turned into a named function expression it would call itself forever. A
      // checked purchase of 300 gives min(0, 300) = 0, while a checked sale of 300 stays -300.
      net(row) {
        if (matchSums['discard']?.(row)) return DISCARDED;
        // what is only checked has been paid for before
        return textOf(row[F.FN_MATCHTYPE]) === CHECKED ? Math.min(0, net(row)) : net(row);
      },
      // Discarded matches add 0 whatever the rate, so a missing rate doesn't matter for them and
      // they are left out here.
      unrated: (row) => !matchSums['discard']?.(row) && isDollars(row),
    },
    // The names are those of the sums; one that is missing counts as 0.
    counts: ({ rows = 0, match = 0, discard = 0 }) => [
      ['ORDER_STATUS_ALL', rows],
      ['ORDER_STATUS_MATCH', match],
      ['ORDER_STATUS_DISCARD', discard],
    ],
    totals: [{ label: '总成交金额', sum: 'net', decimals: 2, awaited: 'unrated' }],
    empty: '没有成交',
    exportName: '今日成交',
    ...options,
  } satisfies ListDescription as ListDescription;
}

/**
 * Cost price and cost are shown as holdQuery computes them but sorted by the raw columns, since a
 * text such as "12.300 (HKD)" wouldn't sort as a number.
 */
const holdColumns: ListDescription['columns'] = [
  { label: '证券代码', title: F.FN_STKCODE, dataType: 'string' },
  { label: '证券名称', title: F.FN_STKNAME },
  { label: '持仓数量', title: F.FN_STKHOLDQTY },
  { label: '持仓可用', title: F.FN_T0STKAVL },
  { label: '成本价', title: F.FN_COSTPRICE_S, sortMapping: F.FN_COSTPRICE },
  { label: '持仓成本', title: F.FN_COST_S, sortMapping: F.FN_COST, dataType: 'money' },
].map((column) => ({ ...column, sortable: true }) as ListDescription['columns'][number]);

const isFromHongKong = (row: TradeRow) => isHKMarket(textOf(row[F.FN_MARKET]));

/** What is held is worth what lies between the rates for buying and selling; 0 where nobody knows them. */
const midRateOf = ({ yuanFor }: QueryHost, market: string): number =>
  div(add(yuanFor?.(market, false) ?? 0, yuanFor?.(market, true) ?? 0), 2);

export function holdQuery(host: QueryHost, page: 'default' | 'multiInstr' = 'default', options: QueryOptions = {}) {
  // Only the page for several instructions narrows the holdings by itself; the default one leaves
  // that to the caller.
  const own = page === 'multiInstr' ? all(is(F.FN_SCHEMEID, 0), { text: `${F.FN_MARKET} != ?`, params: ['W'] }) : none;
  // standard bonds are counted in parts
  const quantity = (field: string) => (row: TradeRow) =>
    formatMoneyDefault(row[field], standardBonds.has(textOf(row[F.FN_STKCODE])) ? 2 : 0);
  return {
    name: `hold.query.${page}`,
    source: tableSource({
      ...sourceOf(host, 'stkhold', all(own, options.condition ?? none), newestFirst(F.FN_STKCODE)),
      isWhole: true,
    }),
    // Options are refused first, so neither of the later rules can bring one back. The row's own
    // type is used if it has one, and the host's record of the security fills in when that text is
    // empty.
    accepts(row) {
      const security = host.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
      if (isStockOptionStkType(textOf(row[F.FN_STKTYPE]) || (security?.stktype ?? ''))) return false;
      // what was allotted has to be paid for, whatever there is of it yet
      return security?.trdid === StockTradeType.JK || isHeldToday(row);
    },
    columns: holdColumns,
    values: {
      [F.FN_STKHOLDQTY]: quantity(F.FN_STKHOLDQTY),
      [F.FN_T0STKAVL]: quantity(F.FN_T0STKAVL),
      // The price stays in the currency of its market and says so for Hong Kong, while the cost
      // below is converted to yuan.
      [F.FN_COSTPRICE_S]: (row) =>
        `${formatMoneyDefault(row[F.FN_COSTPRICE], 3)}${isFromHongKong(row) ? ' (HKD)' : ''}`,
      // With rates of 0.90 and 0.92 the middle is 0.91, so a Hong Kong cost of 1000 becomes 910. A
      // rate of 0 means that it isn't known: dashes are shown, because a cost of 0 would look like
      // a real one.
      [F.FN_COST_S](row) {
        const rate = isFromHongKong(row) ? midRateOf(host, textOf(row[F.FN_MARKET])) : 1;
        return rate ? mul(numberOf(row[F.FN_COST]) || 0, rate) : '--';
      },
    },
    // The name gets "yellow1 text-left", the available quantity "yellow1 data", the code "white
    // text-left" and the rest "white data".
    cellClass: (field) => {
      const colour = field === F.FN_STKNAME || field === F.FN_T0STKAVL ? 'yellow1' : 'white';
      return `${colour} ${field === F.FN_STKCODE || field === F.FN_STKNAME ? 'text-left' : 'data'}`;
    },
    filters: [],
    sort: { sortKey: F.FN_STKCODE, asc: false },
    empty: '没有持仓',
    exportName: '持仓',
    ...options,
  } satisfies ListDescription as ListDescription;
}
