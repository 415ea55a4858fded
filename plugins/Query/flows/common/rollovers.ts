/*
 * Describes six lists: interest on bonds and on stocks, dividends, bonus shares, subscription
 * numbers and winning lots. Each is made by `rollover`, which first takes what sets the list apart
 * (name, title, question, columns, totals) and later the host, and then hands everything to
 * `flowList`. The column tables are put together from shared pieces. Both the value getters and
 * the cell classes are derived from those tables, so a column's `dataType` affects more than its
 * look.
 */
import {
  cellClassOf,
  columnTable,
  PBDicts as F,
  type ListDescription,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { amountOf, flowList } from './flow-list';
import {
  type FlowHost,
  type FlowQuestion,
  queryBondInterestFlow,
  queryStockBonusFlow,
  queryStockDividendFlow,
  queryStockInterestFlow,
  querySubscriptionNumberFlow,
  queryWinningLotFlow,
} from './flow-pages';

// What whoever holds a security gets for it, and new issues: numbers in the draw, and lots that won.

const day = { dataType: 'date', width: 96 } as const;
const money = { dataType: 'money', width: 116 } as const;
const count = { dataType: 'number', width: 100 } as const;
const account = { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 180 } as const;
const security = [
  { label: '证券代码', title: F.FN_STKCODE, width: 84 },
  { label: '证券名称', title: F.FN_STKNAME, width: 110 },
] as const;
const owner = [
  { label: '股东账号', title: F.FN_SECUID, width: 130 },
  { label: '客户编号', title: F.FN_CUSTID_S, width: 130 },
  { label: '资金账号', title: F.FN_EX_FUNDACCT, width: 110 },
] as const;

/**
 * Interest and dividend lists have the same fields and differ in two captions: `each` heads the
 * amount per unit and `moved` heads `hitqty`.
 */
const earnedColumns = (each: string, moved: string) =>
  columnTable([
    ...[{ label: '发生日期', title: F.FN_BUSIDATE, ...day }, account, ...security],
    { label: '业务名称', title: 'digestname', width: 96 },
    { label: '登记数量', title: F.FN_MATCHQTY, ...count },
    // dividends have as many decimals as their issuers like
    { label: each, title: F.FN_MATCHPRICE, dataType: 'number', width: 116 },
    { label: moved, title: 'hitqty', ...count },
    { label: '应发金额(元)', title: F.FN_MATCHAMT, ...money },
    { label: '实发金额(元)', title: F.FN_CLEARAMT, ...money },
    ...owner,
  ]);

const interestColumns = earnedColumns('每张(股)金额(元)', '兑付数量');
const dividendColumns = earnedColumns('每股(份)分红(元)', '送股数量');

const numberColumns = columnTable([
  ...[{ label: '申购日期', title: F.FN_BUSIDATE, ...day }, account, ...security],
  { label: '申购价格(元)', title: 'orderprice', ...money },
  { label: '申购数量', title: F.FN_MATCHQTY, ...count },
  { label: '起始配号', title: 'mateno', width: 120 },
  { label: '配号数量', title: 'mateqty', ...count },
  ...owner,
]);

/**
 * `hitqty` means the quantity won here, while in the tables of `earnedColumns` it is what was paid
 * off or given as shares.
 */
const lotColumns = columnTable([
  ...[{ label: '中签日期', title: F.FN_BUSIDATE, ...day }, account, ...security],
  { label: '发行价格(元)', title: 'orderprice', ...money },
  { label: '申购数量', title: F.FN_MATCHQTY, ...count },
  { label: '中签数量', title: 'hitqty', ...count },
  { label: '中签金额(元)', title: 'payamt', ...money },
  { label: '已缴金额(元)', title: 'settlepayamt', ...money },
  { label: '放弃数量', title: 'giveupqty', ...count },
  ...owner,
]);

/** These are numbers whatever the firm tells. What else it doesn't tell isn't 0. */
const counted = new Set<string>([F.FN_MATCHQTY, 'hitqty']);
/**
 * Makes a getter for each money or number column outside `counted`, so that an empty value stays
 * empty instead of going through `amountOf`. For `dividendColumns` that covers the dividend per
 * share and the two amounts, but neither the registered quantity nor `hitqty`. Date and text
 * columns get no getter.
 */
const toldAmounts = (columns: ListDescription['columns']) =>
  Object.fromEntries(
    columns
      .filter(({ title, dataType }) => (dataType === 'money' || dataType === 'number') && !counted.has(title))
      .map(({ title }) => [title, (row: TradeRow) => (textOf(row[title]) === '' ? '' : amountOf(row[title]))]),
  );

/**
 * The first call runs when the module loads and fixes the list; the function it returns is what a
 * page calls with its host.
 */
const rollover =
  (name: string, title: string, question: FlowQuestion<number>, columns: ListDescription['columns'], summed: object) =>
  (host: FlowHost): ListDescription<SharedFilterKey> => {
    const plain = cellClassOf(columns);
    return flowList(host, {
      ...{ name: `query.flow.${name}`, title, question, columns, hasStock: true, hasDashes: true },
      // The security code stands out in yellow; other fields keep the class that their column
      // gives them.
      cellClass: (field) => (field === F.FN_STKCODE ? 'yellow1 text-left' : plain(field)),
      summed: { ...summed },
      values: toldAmounts(columns),
    });
  };

/**
 * Shared by the three lists whose total is the money actually paid out.
 */
const paid = { [F.FN_CLEARAMT]: '实发金额合计' };

export const bondInterests = rollover('bondInterest', '债券兑息兑付', queryBondInterestFlow, interestColumns, paid);
export const stockInterests = rollover('stockInterest', '股票兑息', queryStockInterestFlow, interestColumns, paid);
export const dividends = rollover('dividend', '股基分红', queryStockDividendFlow, dividendColumns, paid);
/**
 * Takes the dividend columns, where `hitqty` is captioned as shares given, and totals those shares
 * instead of money.
 */
export const bonusShares = rollover('bonus', '股票送股', queryStockBonusFlow, dividendColumns, {
  hitqty: '送股数量合计',
});
export const subscriptionNumbers = rollover('number', '申购配号', querySubscriptionNumberFlow, numberColumns, {
  mateqty: '配号数量合计',
});
export const winningLots = rollover('lot', '中签流水', queryWinningLotFlow, lotColumns, { payamt: '中签金额合计' });
