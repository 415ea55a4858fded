/*
 * Describes the tables of new issues for the list component: columns, how a cell gets its value,
 * colours, sums and texts. A column's title is also the key under which `values`, `drawings` and
 * `cellClass` know it, so a renamed title has to be renamed there too. Rows arrive through the
 * `source` that the caller hands in. Allotments must first go through `allotmentRows`, which gives
 * them the field names that their table reads, while tables in the given order need the position
 * that `inOrder` writes.
 */
import {
  accountNameOf,
  accountOrders,
  bsFlagConst,
  businessProps,
  captionText,
  cellClassOf,
  Dict,
  div,
  PBDicts as F,
  formatQty,
  type ListDescription,
  type ListSource,
  mul,
  numberOf,
  type RowHost,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { type IssueKind, issueWords } from './issue-desk';

// Lists of new issues: those of today, what subscribing to them would come to, what was won of earlier ones, and what isn't
// listed yet.

type List = ListDescription<SearchFilterKey>;
type Column = List['columns'][number];

/**
 * `more` is spread last and wins over the defaults, which is how `sorted` makes a column sortable.
 */
const column = (title: string, label: string, width: number, more: Partial<Column> = {}): Column => ({
  ...{ title, label, width, sortable: false, ...more },
});
const sorted = { sortable: true } as const;
const number = { dataType: 'number', dataTypeParam: 0 } as const;
const market = (row: TradeRow) => captionText(Dict.MarketCn, row['market']);

/** Rows that stay as the firm, or the rules, have put them. */
const AT = 'at';
/**
 * Copies the rows and numbers them from 0; those passed in stay as they are.
 */
export const inOrder = (rows: readonly TradeRow[]): TradeRow[] => rows.map((row, at) => ({ ...row, [AT]: at }));
/**
 * Rows that haven't been through `inOrder` have no position: `Number(undefined)` is NaN, which
 * puts nothing in order.
 */
const asGiven = { sort: { sortKey: AT, asc: true }, orders: { [AT]: (row: TradeRow) => Number(row[AT]) } };

/** Prices of bonds have three decimals. */
export const issueDecimals = (isBond: boolean): number => (isBond ? 3 : 2);

/**
 * Built while the module loads, so the constants and arrow functions that it uses have to be
 * declared above it.
 */
const today: Readonly<Record<IssueKind, readonly Column[]>> = {
  ipo: [
    column('stkname', '股票名称', 96, sorted),
    column('market', '交易市场', 76, sorted),
    column('stkcode', '股票代码', 76, sorted),
    column(F.FN_EX_APPLY_QTY_GP, '申购数量', 104),
    column(F.FN_EX_APPLY_QTY_MAX, '申购上限', 84, number),
    column(F.FN_EX_ISSUE_PRICE, '发行价', 70, { dataType: 'price', dataTypeParam: issueDecimals(false) }),
  ],
  ipo_bond: [
    column('stkname', '股票名称', 96, sorted),
    column('stkcode', '股票代码', 76),
    column(F.FN_EX_ISSUE_PRICE, '发行价', 72, { dataType: 'price', dataTypeParam: issueDecimals(true) }),
    column(F.FN_EX_APPLY_QTY, '申购数量（张）', 104),
    column(F.FN_EX_APPLY_QTY_MAX, '申购上限（张）', 100, number),
    column('market', '交易市场', 76),
  ],
};

export interface TodayIssuesHost {
  readonly source: ListSource;
  /** The quantity, to be typed. */
  quantity(issue: TradeRow): object;
  open(issue: TradeRow): void;
}

/** What can be subscribed to today, in the firm's order. */
export function todaysIssues(kind: IssueKind, { source, quantity, open }: TodayIssuesHost): List {
  // One set of drawings serves both kinds: shares have the `_GP` quantity column and bonds the
  // other, so each table meets just one of the two.
  return {
    ...{ name: kind, source, columns: today[kind], filters: [], open, ...asGiven },
    values: {
      market,
      // The titles of these two columns aren't the names that the issue itself uses, so its raw
      // fields are fetched here.
      [F.FN_EX_APPLY_QTY_MAX]: ({ applyqtymax }) => applyqtymax,
      [F.FN_EX_ISSUE_PRICE]: ({ lowerprice }) => lowerprice,
    },
    drawings: { [F.FN_EX_APPLY_QTY_GP]: quantity, [F.FN_EX_APPLY_QTY]: quantity },
    // The name has its own class and is caught first; the other cells get theirs from the columns
    // of this kind.
    cellClass: (field) => (field === 'stkname' ? 'yellow1 text-left' : cellClassOf(today[kind])(field)),
  };
}

/**
 * A function, unlike the other column sets, because the price has 3 decimals for bonds and 2 for
 * shares. `most` and `note` are what `IssueDesk.plan` adds to the order rows.
 */
const previewOf = (kind: IssueKind) => [
  column(F.FN_FUNDNAME_PROJECTNAME, '产品/账户', 190, sorted),
  column(F.FN_STKCODE, '代码', 80, sorted),
  column(F.FN_STKNAME, '证券名称', 104, sorted),
  column(F.FN_BSFLAG_S, '业务', 84),
  column('price', '发行价', 84, { dataType: 'price', dataTypeParam: issueDecimals(kind === 'ipo_bond') }),
  column('most', '申购上限', 96, number),
  column('qty', '申购数量', 96, number),
  column(F.FN_REMARK, '备注', 240),
];

/** What would go out, account by account. */
export function subscriptionPreview(kind: IssueKind, host: RowHost & { readonly source: ListSource }): List {
  // Without a second wording, bonds are called what shares are. The `!` relies on an entry for
  // this business: without one, taking it apart throws.
  const { text, subText = text } = businessProps[bsFlagConst.XGSG]!;
  const preview = previewOf(kind);
  // 1 or 0, so that it can be added up and multiplied with. With 1000 going and 9000 held back,
  // the sums are 1 going, 1 held and a quantity of 1000.
  const isGoing = (row: TradeRow) => Number(!row['isHasError']);
  return {
    ...{ name: `${kind}Preview`, source: host.source, columns: preview, filters: [], ...asGiven },
    values: {
      [F.FN_FUNDNAME_PROJECTNAME]: (row) => accountNameOf(host.account(row[F.FN_PROJECTID])),
      // Order rows call the security's name `stockname`, not `stkname`.
      [F.FN_STKNAME]: ({ stockname }) => stockname,
      [F.FN_BSFLAG_S]: () => (kind === 'ipo' ? text : subText),
      // The remark on an earlier subscription comes before the note on a reduced quantity. `||`
      // lets an empty remark give way to the note.
      [F.FN_REMARK]: ({ remark, note }) => remark || note,
    },
    orders: { ...asGiven.orders, ...accountOrders(host) },
    cellClass(field, row) {
      if (field === F.FN_BSFLAG_S) return 'red text-left';
      // Red is for rows that stay behind. A doubtful one can still go out, so its remark is gray
      // like a note.
      if (field === F.FN_REMARK) return `${row['isHasError'] ? 'red' : 'gray'} text-left`;
      return cellClassOf(preview)(field);
    },
    sums: { going: isGoing, held: (row) => 1 - isGoing(row), qty: (row) => isGoing(row) * (numberOf(row['qty']) || 0) },
    totals: [
      { label: '将申购', sum: 'going', decimals: 0 },
      { label: '不申购', sum: 'held', decimals: 0, needs: 'held' },
      { label: '合计数量', sum: 'qty', decimals: 0 },
    ],
    ...{ empty: `勾选${issueWords[kind]}和账户后，在此预览每个账户的申购`, exportName: `${issueWords[kind]}预览` },
  };
}

/**
 * The titles are keys that `allotmentRow` writes, except for those that `allotments` works out in
 * its `values`.
 */
const allotted = [
  column(F.FN_HIT_DATE, '中签日期', 88, { ...sorted, dataType: 'date' }),
  column(F.FN_FUNDNAME_PROJECTNAME, '产品/账户', 190, sorted),
  column(F.FN_STKCODE, '代码', 80, sorted),
  column(F.FN_STKNAME, '证券名称', 100, sorted),
  column(F.FN_MARKET_S, '交易市场', 84),
  column(F.FN_EX_ISSUE_PRICE, '发行价', 80, { dataType: 'price', dataTypeParam: 2 }),
  column(F.FN_EX_APPLY_QTY, '申购数量', 88, number),
  column(F.FN_HIT_QTY, '中签数量', 84, { ...sorted, ...number }),
  column(F.FN_SHOULD_PAY, '应缴金额', 104, { ...sorted, dataType: 'money' }),
  column(F.FN_PAYED_AMT, '已缴金额', 104, { ...sorted, dataType: 'money' }),
  column(F.FN_EX_FINAL_PAY_DATETIME, '最晚缴款时间', 140, sorted),
  column(F.FN_GAVEUP_QTY, '放弃数量', 84, number),
  column(F.FN_GAVEUP_AMT, '放弃金额', 96, { dataType: 'money' }),
  column(F.FN_MATE_NO, '配号', 110, { hide: true }),
  column(F.FN_MATE_QTY, '配号数量', 80, { ...number, hide: true }),
  column(F.FN_MATE_RATIO, '中签率', 80, { hide: true }),
];
/**
 * Marked by column and not by value: a given-up quantity of 0 is red as well.
 */
const warnings = new Set<string>([F.FN_GAVEUP_QTY, F.FN_GAVEUP_AMT, F.FN_EX_FINAL_PAY_DATETIME]);

/** As lists have them. Who has won nothing isn't told. */
export const allotmentRows = (records: readonly TradeRow[]): TradeRow[] =>
  records.filter(({ hitqty }) => numberOf(hitqty) > 0).map(allotmentRow);

/**
 * Moves a record from the firm's names to those that the table reads. The row's key joins date,
 * holder, market and code, as in 20260609_B1_1_730981, so records alike in all four would share
 * one key. The amount is quantity times price, 500 at 12.4 giving 6200.
 */
function allotmentRow(record: TradeRow): TradeRow {
  const { busidate, secuid, market, stkcode, stkname, hitqty, orderprice, matchqty } = record;
  const price = numberOf(orderprice);
  return {
    ...{ [F.FN_KID]: [busidate, secuid, market, stkcode].map(textOf).join('_'), [F.FN_BUSIDATE]: busidate },
    ...{ [F.FN_FUNDID]: record['fundid'], [F.FN_PROJECTID]: record['projectid'] },
    ...{ [F.FN_FUNDNAME]: record['fundname'], [F.FN_FUNDTYPE]: record['fundtype'] },
    ...{ [F.FN_MARKET]: market, [F.FN_STKCODE]: stkcode, [F.FN_STKNAME]: stkname },
    ...{ [F.FN_GAVEUP_AMT]: record['giveupamt'], [F.FN_GAVEUP_QTY]: record['giveupqty'] },
    ...{ [F.FN_HIT_DATE]: record['hitdate'], [F.FN_HIT_QTY]: hitqty, [F.FN_HIT_AMT]: mul(numberOf(hitqty), price) },
    ...{ [F.FN_ORDERQTY]: matchqty, [F.FN_MATCHQTY]: matchqty, [F.FN_ORDERPRICE]: orderprice },
    ...{ [F.FN_PAYDATE]: record['orderdate'], [F.FN_PAYDATE_T2]: record['t2paydate'] },
    ...{ [F.FN_PAYDATE_T3]: record['t3paydate'], [F.FN_PAYAMT]: record['payamt'] },
    ...{ [F.FN_MATE_NO]: record['mateno'], [F.FN_MATE_QTY]: record['mateqty'] },
    ...{ [F.FN_MATE_RATIO]: record['materate'], [F.FN_PAYED_AMT]: record['settlepayamt'] },
  };
}

/** What was won, and what is to be paid for it by when. */
export function allotments(host: RowHost & { readonly source: ListSource }): List {
  return {
    ...{ name: 'IPOQueryCheckedDataGridEx', source: host.source, columns: allotted, filters: ['stFunds'] },
    values: {
      // For an account that isn't known here, the row itself stands in; `allotmentRow` copies the
      // fund's name and type onto it.
      [F.FN_FUNDNAME_PROJECTNAME]: (row) => accountNameOf(host.account(row[F.FN_PROJECTID]) ?? row),
      [F.FN_MARKET_S]: market,
      [F.FN_EX_ISSUE_PRICE]: (row) => row[F.FN_ORDERPRICE],
      [F.FN_EX_APPLY_QTY]: (row) => row[F.FN_ORDERQTY],
      // The amount due was worked out in `allotmentRow`, and the total below adds up the same
      // field, so the cells and the total agree.
      [F.FN_SHOULD_PAY]: (row) => row[F.FN_HIT_AMT],
      // The record has only the day, and the hour is fixed here: 20260612 becomes '20260612
      // 16:00:00'.
      [F.FN_EX_FINAL_PAY_DATETIME]: (row) => `${textOf(row[F.FN_PAYDATE_T3])} 16:00:00`,
    },
    orders: accountOrders(host),
    cellClass: (field) => (warnings.has(field) ? 'red data' : cellClassOf(allotted)(field)),
    sort: { sortKey: F.FN_HIT_DATE, asc: false },
    sums: { due: ofRow(F.FN_HIT_AMT), paid: ofRow(F.FN_PAYED_AMT) },
    totals: [
      { label: '应缴金额', sum: 'due', decimals: 2 },
      { label: '已缴金额', sum: 'paid', decimals: 2 },
    ],
    ...{ empty: '没有中签记录', exportName: '中签查询' },
  };
}

/**
 * A missing or unreadable number counts as 0, since one NaN would spoil the whole total. Declared
 * below its user, which works because `allotments` is called only after the module has loaded.
 */
const ofRow = (field: string) => (row: TradeRow) => numberOf(row[field]) || 0;

/**
 * These titles are the record's own field names, except `IssueShare` and `IssueShareOn`, which
 * exist only in `values`.
 */
const unlisted = [
  column('linkstkid', '申购代码', 88, sorted),
  column('stkname', '证券名称', 110, sorted),
  column('stkcode', '证券代码', 88, sorted),
  column('market', '交易市场', 88, sorted),
  column('lowerprice', '发行价', 84, sorted),
  column('issuedate', '发行日期', 92, { ...sorted, dataType: 'date' }),
  column('applyqtymax', '申购上限', 96),
  column('IssueShare', '发行总量', 104),
  column('IssueShareOn', '网上发行量', 104),
];
/**
 * 12,000,000 becomes 1,200万. What is missing counts as 0.
 */
const inTenThousands = (count: unknown) => `${formatQty(div(numberOf(count) || 0, 10_000))}万`;
const orDash = (field: string) => (row: TradeRow) => textOf(row[field]) || '-';

/** Issued, and not traded yet. */
export function issuedNotListed(source: ListSource): List {
  return {
    ...{ name: 'IssueToBeListedDataGridEx', source, columns: unlisted, filters: [], ...asGiven },
    values: {
      market,
      // Drops what follows the six digits: 730991SS is shown as 730991.
      linkstkid: ({ linkstkid }) => textOf(linkstkid).slice(0, 6),
      stkcode: orDash('stkcode'),
      lowerprice: orDash('lowerprice'),
      // Looks at the text first, so a missing cap becomes a dash and isn't formatted as a number.
      applyqtymax: ({ applyqtymax }) => (textOf(applyqtymax) ? formatQty(applyqtymax) : '-'),
      // The total is both parts together. Each falls back to 0 by itself, so one that is missing
      // doesn't take the other with it.
      IssueShare: ({ netcirculation, circulation }) =>
        inTenThousands((numberOf(netcirculation) || 0) + (numberOf(circulation) || 0)),
      IssueShareOn: ({ netcirculation }) => inTenThousands(netcirculation),
    },
    cellClass: (field) => (field === 'stkname' ? 'yellow1 text-left' : cellClassOf(unlisted)(field)),
    ...{ empty: '没有待上市的证券', exportName: '发行待上市' },
  };
}
