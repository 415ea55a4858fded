import {
  type AskPage,
  accountsOf,
  accountValues,
  bsFlagConst,
  captionText,
  columnsOf,
  columnTable,
  PBDicts as F,
  fundRedemption,
  getBsflagName,
  type ListDescription,
  marketType,
  matchCellClass,
  orderCellClass,
  orderValues,
  otcFundMatchColumns,
  PB_LBM,
  type RowHost,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { QueryFormHost, QueryValues } from '../../common/query-form';
import { INCREMENT_PAGESIZE, type PagesHost, pageRecord } from '../../common/query-pages';
import { fundTypes } from '../../holdings/common/fund-holdings';

// Orders and matches of funds over the counter. They come from functions of their own, rows first.

export interface FundTradeHost extends RowHost, QueryFormHost, PagesHost {
  /** Of a fund over the counter. */
  fundName(stkcode: string): string;
}

type Look = Pick<ListDescription, 'columns' | 'widths' | 'values' | 'cellClass' | 'exportMore' | 'filters' | 'sort'>;

const dividendWays: Readonly<Record<string, string>> = { 0: '红利再投', 1: '现金分红' };

const { RGQR, RGCL, FHQR, CWJJZHZR, CWJJZHZC, JJZHZR, XTSG, XTSH, XTRG } = bsFlagConst;
const { LCQRM, LCDXB, LCDXS, LCSG, LCSH, LCRG, LCYXB, LCYXS, LCQRS, LCZH } = bsFlagConst;
/** What is ordered over the counter, of banks, brokers and trusts too, but for how dividends are to be paid. */
const ordered: readonly string[] = [
  ...fundRedemption.filter((flag) => flag !== bsFlagConst.FHFS),
  ...[RGQR, RGCL, FHQR, CWJJZHZR, CWJJZHZC, JJZHZR, XTSG, XTSH, XTRG],
  ...[LCQRM, LCDXB, LCDXS, LCSG, LCSH, LCRG, LCYXB, LCYXS, LCQRS, LCZH],
];

/** Today is told as no day. */
export const daysOf = ({ intraday, dates }: Pick<QueryValues, 'intraday' | 'dates'>) => ({
  begin_date: intraday ? 0 : Number(dates.begin),
  end_date: intraday ? 0 : Number(dates.end),
});
const codeOf = ({ input_stock }: QueryValues) => (input_stock ? input_stock.stkcode : '');

/** Page after page. `more` narrows them to those that have a confirmation. */
export function fundOrderPages(host: FundTradeHost, values: QueryValues, more: TradeRow = {}): AskPage<number> {
  const directions = values.has_dividend_way ? ordered : [];
  const asked = { ...daysOf(values), stkcode: codeOf(values), markets: marketType.CW, bsflag: directions.join() };
  const accounts = accountsOf(values.funds, 'projectid', host.assets()).join();
  // the last of a page comes again with the next one when there are new ones before it
  const keyed = newKeys((row) => {
    const about = [F.FN_ORDERSNO, F.FN_ORDERDATE, F.FN_PROJECTID, F.FN_STKCODE, F.FN_BSFLAG].map((field) => row[field]);
    return textOf(about[0]) && about.join('-');
  });
  return async (current_page = 1) => {
    const conditions = { ...asked, current_page, page_size: INCREMENT_PAGESIZE, schemeid: 0, stat: 0 };
    const params = { ...more, accounts, conditions };
    const [rows = [], ...others] = await host.askTables(PB_LBM.DETAILINFO_FUND_ORDER_OBOP_QRD, params);
    // here the record of the page stands behind its rows
    const { size } = pageRecord(others.at(-1)?.[0]);
    return {
      rows: rows.map((row) => withTarget(keyed(row), host)),
      next: rows.length < size ? undefined : current_page + 1,
    };
  };
}

/** All at once; `is_trade_statement` for those alone that have a confirmation. */
export function fundMatchPages(host: FundTradeHost, values: QueryValues, more: TradeRow = {}): AskPage<never> {
  const keyed = newKeys();
  return async () => {
    const params = {
      ...{ accounts: accountsOf(values.funds, 'fundacct', host.assets()).join(), ...daysOf(values) },
      ...{ request_num: 0, stkcode: codeOf(values), ...more },
      has_monetary_dividend: values.omitdividend ? 0 : 1,
    };
    const [rows = []] = await host.askTables(PB_LBM.MATCH_HISTORY_QUERY, params);
    return { rows: rows.map((row) => withTarget(keyed(row), host)) };
  };
}

/** With the name of the fund that a conversion ends in: its confirmation is called after that. */
const withTarget = (row: TradeRow, { fundName }: FundTradeHost): TradeRow => ({
  ...row,
  [F.FN_EXCHANGENAME_S]: fundName(textOf(row[F.FN_EXCHANGECODE])) || row[F.FN_EXCHANGENAME],
});

const orderColumns = columnTable([
  { label: '日期', title: F.FN_ORDERDATE, dataType: 'date' },
  { label: '委托时间', title: F.FN_ORDERTIME_S, dataType: 'time' },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 180 },
  { label: '代码', title: F.FN_STKCODE },
  { label: '名称', title: F.FN_STKNAME, width: 160 },
  { label: '业务类型', title: F.FN_BSFLAG_S },
  { label: '委托金额(元)', title: F.FN_ORDERAMT, dataType: 'money' },
  { label: '委托数量(份)', title: F.FN_ORDERQTY, dataType: 'money' },
  { label: '委托状态', title: F.FN_ORDERSTATUS_S },
  { label: '转换基金代码', title: F.FN_EXCHANGECODE },
  { label: '转换基金名称', title: F.FN_EXCHANGENAME_S, width: 160 },
  { label: '备注', title: F.FN_REMARK },
  { label: '客户编号', title: F.FN_CUSTID_S },
  { label: '资金账户', title: F.FN_EX_FUNDACCT },
  { label: '委托序号', title: F.FN_ORDERSNO },
  { label: '柜台委托编号', title: F.FN_ORDERLOCALID },
]);

export const fundOrderLook = (host: FundTradeHost): Look => ({
  ...{ columns: orderColumns, values: orderValues(host), cellClass: orderCellClass, filters: [], sort: [] },
});

const matchColumns = columnsOf(
  [otcFundMatchColumns],
  otcFundMatchColumns.map(({ title }) => title),
).map((column) => ({
  ...column,
  sortable: false,
  ...(column.title === F.FN_TRDDATE && { dataType: 'date' as const }),
}));
const numbers = new Set(
  matchColumns.flatMap(({ title, dataType }) =>
    title !== F.FN_MATCHQTY && (dataType === 'money' || dataType === 'price') ? [title] : [],
  ),
);

export const fundMatchLook = (host: FundTradeHost): Look => ({
  columns: matchColumns,
  widths: {
    [F.FN_FUNDNAME_PROJECTNAME]: { width: 180 },
    [F.FN_STKNAME]: { width: 160 },
    [F.FN_CUSTID_S]: { width: 110 },
  },
  values: {
    ...accountValues(host),
    [F.FN_MATCHTIME_S]: (row) => row[F.FN_MATCHTIME],
    [F.FN_BSFLAG_S]: (row) => getBsflagName(row, 'match'),
    [F.FN_DIVIDENDWAY_S]: (row) => dividendWays[textOf(row[F.FN_DIVIDENDWAY])] ?? '',
    [F.FN_DIVIDEND_BALANCE_S]: (row) => row[F.FN_DIVIDEND_BALANCE],
    [F.FN_INTERNAL_FUNDTYPE]: (row) => captionText(fundTypes, row[F.FN_INTERNAL_FUNDTYPE]),
  },
  cellClass: (field, row) => (numbers.has(field) ? 'white data' : matchCellClass(field, row)),
  exportMore,
  ...{ filters: [], sort: [] },
});

let questions = 0;

/** Each answer has rows of its own: what was ticked in the one before isn't any more, and no two rows are taken for one. */
export function newKeys(nameOf: (row: TradeRow) => string = () => ''): (row: TradeRow) => TradeRow {
  const question = ++questions;
  let place = 0;
  return (row) => ({ ...row, kid: `${question}-${nameOf(row) || ++place}` });
}

/** In files the number of a customer is one that can be looked for. */
const exportMore: ListDescription['exportMore'] = (columns, rows) => [
  columns.map((column) => (column.title === F.FN_CUSTID_S ? { ...column, title: F.FN_CUSTID } : column)),
  rows.map((row) => ({ ...row, [F.FN_CUSTID]: textOf(row[F.FN_CUSTID_S]).replaceAll(' ', '') })),
];
