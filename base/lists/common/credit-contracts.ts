/*
 * Describes the contracts of credit accounts for lists: their columns, cell values, sort orders
 * and colours, and what a contract owes and has gained at a given price. The values and orders
 * look up the account through the host, while `liabilityOf` and `contractProfit` need only the row
 * and a price. `contractCellClass` works on rows whose cells already hold the shown values, so it
 * comes after `contractValues`. The type of the contract decides the arithmetic: borrowed
 * securities are reckoned by the quantity still owed, everything else as a loan of money.
 */
import { add, mul, sub } from '../../core/common/decimal';
import { LangUtil } from '../../core/common/lang';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { captionIn, Dict } from '../../core/common/vocabulary/captions';
import { contractStatus, contractType } from '../../core/common/vocabulary/codes';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { columnTable } from './column-table';
import { cellClassOf } from './list-look';
import { accountOrders, accountValues, type RowHost } from './row-host';

// Contracts of credit accounts: what was bought with a loan, or sold after it was borrowed. Every list that shows them
// takes its columns and their values from here.

const { Lang } = LangUtil;
const sortable = true;

export const contractColumns = columnTable([
  { title: F.FN_FUNDNAME, label: '产品名称', group: true, brief: true, isAllExpand: 1, width: 104 },
  { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), width: 76 },
  { title: F.FN_ORDERDATE, label: '合约开仓日期', dataType: 'date', width: 112 },
  { title: F.FN_CONTRACT_SNO, label: '合约编号', width: 80 },
  { title: F.FN_CONTRACT_TYPE, label: '合约类型', width: 76 },
  { title: F.FN_STKCODE, label: '证券代码', sortable, width: 68 },
  { title: F.FN_STKNAME, label: '证券名称', sortable, width: 80 },
  { title: F.FN_MATCHPRICE, label: '合约价格', dataType: 'price', sortable, width: 72, upimportantrefs: true },
  { title: F.FN_MATCHQTY, label: '合约数量', dataType: 'number', sortable, width: 72 },
  { title: F.FN_MATCHAMT, label: '合约金额', dataType: 'money', sortable },
  { title: F.FN_FLOATPROFIT, label: '浮动盈亏', dataType: 'money', sortable },
  { title: F.FN_CONTRACT_STATUS, label: '合约状态', width: 80 },
  { title: F.FN_FEE, label: '合约开仓费用', dataType: 'money' },
  { title: F.FN_PREMARGIN, label: '占用保证金', dataType: 'money', sortable },
  { title: F.FN_MARGINRATE, label: '保证金比例' },
  { title: F.FN_CONTRACT_INTEREST, label: '合约总利息', dataType: 'money', sortable },
  { title: F.FN_UNREPAID_CONTRACT_AMT, label: '未归还总金额', dataType: 'money', sortable, width: 96 },
  { title: F.FN_UNREPAID_CONTRACT_QTY, label: '未归还数量', dataType: 'number', sortable, width: 84 },
  { title: F.FN_UNREPAID_CONTRACT_INTEREST, label: '未归还总利息', dataType: 'money', sortable },
  { title: F.FN_TOTAL_UNREPAID_CONTRACT_AMT, label: '合约负债', dataType: 'money' },
  { title: F.FN_END_DATE, label: '归还截止日期', dataType: 'date', sortable, width: 100 },
  { title: F.FN_CASH_TYPE, label: '合约头寸', width: 76 },
  { title: F.FN_EX_FUNDACCT, label: '资金账户', width: 96 },
  { title: F.FN_CUSTID, label: '客户编号', width: 96 },
]);

/**
 * Both the shown value and the sort order of the unrepaid amount take this field, not the one that
 * the column is named after.
 */
const total = (row: TradeRow) => row[F.FN_TOTAL_UNREPAID_CONTRACT_AMT];

/** What was lent, without its interest where the counter tells that apart. Only counters that are asked do. */
export const principalOf = (row: TradeRow) => row[F.FN_UNREPAID_CONTRACT_AMT] ?? total(row);

/**
 * For a loan the unrepaid amount and the debt show the same figure. For borrowed securities the
 * first is the total as told, and the second follows the last price through `liabilityOf`.
 */
export function contractValues(host: RowHost) {
  const account = (row: TradeRow) => host.account(row[F.FN_PROJECTID]);
  return {
    ...accountValues(host),
    // Stands after the spread so that it replaces a value of the same field from `accountValues`.
    [F.FN_FUNDNAME]: (row: TradeRow) => textOf(account(row)?.fundname),
    [F.FN_PROJECTNAME]: (row: TradeRow) => textOf(account(row)?.projectname),
    [F.FN_CONTRACT_TYPE]: captionIn(Dict.compact_type_name, F.FN_CONTRACT_TYPE),
    [F.FN_CONTRACT_STATUS]: captionIn(Dict.contractStatusCn, F.FN_CONTRACT_STATUS),
    [F.FN_CASH_TYPE]: captionIn(Dict.cashType, F.FN_CASH_TYPE),
    // Kept as a fraction: 0.5 reads '50.00%', and a missing rate '0.00%'.
    [F.FN_MARGINRATE]: (row: TradeRow) => `${mul(numberOf(row[F.FN_MARGINRATE]) || 0, 100).toFixed(2)}%`,
    [F.FN_UNREPAID_CONTRACT_AMT]: total,
    // Wrapped so that a second argument from a caller can't be taken for the price.
    [F.FN_TOTAL_UNREPAID_CONTRACT_AMT]: (row: TradeRow) => liabilityOf(row),
  };
}

export const contractOrders = (host: RowHost) => ({
  ...accountOrders(host),
  // Has to sort by the same total that the cell shows, or the column would look out of order.
  [F.FN_UNREPAID_CONTRACT_AMT]: (row: TradeRow) => numberOf(total(row)) || 0,
});

/** Borrowed securities are owed at what they cost now. */
export function liabilityOf(row: TradeRow, price = numberOf(row[F.FN_LASTPRICE]) || 0): number {
  const of = (field: string) => numberOf(row[field]) || 0;
  // The price plays no part in a debt of money.
  if (textOf(row[F.FN_CONTRACT_TYPE]) !== contractType.securities) return of(F.FN_TOTAL_UNREPAID_CONTRACT_AMT);
  // With 600 shares owed, a price of 20 and an interest of 15 the debt is 12015. Only a price that
  // is left out or undefined falls back on the row's: a 0 that is passed leaves the interest
  // alone.
  return add(mul(of(F.FN_UNREPAID_CONTRACT_QTY), price), of(F.FN_UNREPAID_CONTRACT_INTEREST));
}

/** What the firm has told is as of the price that it told. What is paid back gains and loses nothing more. */
export function contractProfit(row: TradeRow, price: number): number {
  const of = (field: string) => numberOf(row[field]) || 0;
  const isShort = textOf(row[F.FN_CONTRACT_TYPE]) === contractType.securities;
  // A loan counts with its whole quantity while anything is owed, even if part is paid back, and
  // with none once the debt is 0.
  const held = of(F.FN_TOTAL_UNREPAID_CONTRACT_AMT) ? of(F.FN_MATCHQTY) : 0;
  const told = of(F.FN_LASTPRICE);
  // Both prices have to be there. Otherwise a missing one would count as a move from or to 0.
  const moved = price && told ? sub(price, told) : 0;
  // The minus turns a falling price into a gain: with 200 shares owed, a move from 10 to 9.5 adds
  // 100 to the told profit.
  return add(of(F.FN_FLOATPROFIT), mul(moved, isShort ? -of(F.FN_UNREPAID_CONTRACT_QTY) : held));
}

/**
 * A status that isn't listed gets no colour.
 */
const statusColours = new Map<string, string>([
  ...[contractStatus.end, contractStatus.userOwnEnd].map((code) => [code, 'green'] as const),
  ...[contractStatus.no, contractStatus.overdue, contractStatus.invalid].map((code) => [code, 'red'] as const),
  ...[contractStatus.notForm, contractStatus.parts].map((code) => [code, 'yellow1'] as const),
]);
/**
 * The way back from the shown name to the code, because the row that comes to `contractCellClass`
 * holds the name. It has to be built from the same table as the value in `contractValues`. If two
 * codes shared a name, the later would win.
 */
const statusOf = new Map(Object.entries(Dict.contractStatusCn).map(([code, name]) => [name, code]));

const plainClass = cellClassOf(contractColumns);

/** The row has the values that its cells show. */
export function contractCellClass(field: string, row: TradeRow): string {
  if (field === F.FN_MATCHQTY || field === F.FN_MATCHPRICE) return 'yellow1 data';
  if (field === F.FN_CONTRACT_STATUS) {
    return `${statusColours.get(statusOf.get(textOf(row[field])) ?? '') ?? ''} text-left`.trim();
  }
  // Gains are red and losses green. Zero, or what isn't a number, is white.
  if (field === F.FN_FLOATPROFIT) {
    const profit = numberOf(row[field]) || 0;
    return `${profit > 0 ? 'red' : profit < 0 ? 'green' : 'white'} data`;
  }
  return plainClass(field);
}
