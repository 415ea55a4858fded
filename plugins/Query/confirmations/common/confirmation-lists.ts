import {
  accountsOf,
  accountValues,
  bsFlagConst,
  columnsOf,
  columnTable,
  PBDicts as F,
  fundRedemption,
  getBsflagName,
  type ListAction,
  type ListDescription,
  marketType,
  matchCellClass,
  orderCellClass,
  orderValues,
  otcFundMatchColumns,
  PB_LBM,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { accountRules, dateRules } from '../../common/query-checks';
import { askedQuery, type QueryValues } from '../../common/query-form';
import { INCREMENT_PAGESIZE, recordedPages } from '../../common/query-pages';
import { deliveries } from '../../flows/common/deliveries';
import type { FlowHost } from '../../flows/common/flow-pages';

// Orders and matches of funds over the counter that the firm has confirmed: each can be had as a file.

export interface ConfirmationHost extends FlowHost {
  /** Of a fund over the counter. */
  fundName(stkcode: string): string;
}

/** What a list does with its rows. */
export interface ConfirmationTools {
  readonly actions: readonly ListAction[];
  readonly operation: (row: TradeRow) => object;
}

const OPERATION = 'operation';
export const operationColumn = { label: '操作', title: OPERATION, width: 70, isDrawn: true, brief: true } as const;

const dividendWays: Readonly<Record<string, string>> = { 0: '红利再投', 1: '现金分红' };

/** Today is told as no day. */
const daysOf = ({ intraday, dates }: QueryValues) => ({
  begin_date: intraday ? 0 : Number(dates.begin),
  end_date: intraday ? 0 : Number(dates.end),
});
const codeOf = ({ input_stock }: QueryValues) => (input_stock ? input_stock.stkcode : '');
const rules = [...dateRules, ...accountRules];

const orderColumns = columnTable([
  operationColumn,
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

export function fundOrderConfirmations(
  host: ConfirmationHost,
  { actions, operation }: ConfirmationTools,
): ListDescription<SharedFilterKey> {
  return {
    name: 'TradeConfirmation_OrderFundGrid_name',
    ...askedQuery<number>(host, {
      fields: ['intraday', 'has_dividend_way', 'dates', 'funds', 'input_stock'],
      rules,
      question: (values) => {
        const directions = values.has_dividend_way ? fundRedemption.filter((flag) => flag !== bsFlagConst.FHFS) : [];
        const asked = { ...daysOf(values), stkcode: codeOf(values), markets: marketType.CW, bsflag: directions.join() };
        const accounts = accountsOf(values.funds, 'projectid', host.assets()).join();
        const keyed = newKeys();
        return async (current_page = 1) => {
          const conditions = { ...asked, current_page, page_size: INCREMENT_PAGESIZE, schemeid: 0, stat: 0 };
          const params = { instrsource: 65, instrtype: '3'.charCodeAt(0), querytype: 1, accounts, conditions };
          const [rows = []] = await host.askTables(PB_LBM.DETAILINFO_FUND_ORDER_OBOP_QRD, params);
          return {
            rows: rows.map((row) => {
              return { ...keyed(row), [F.FN_EXCHANGENAME_S]: host.fundName(textOf(row[F.FN_EXCHANGECODE])) };
            }),
            next: rows.length < INCREMENT_PAGESIZE ? undefined : current_page + 1,
          };
        };
      },
    }),
    columns: orderColumns,
    values: orderValues(host),
    cellClass: orderCellClass,
    drawings: { [OPERATION]: operation },
    ...{
      filters: [],
      sort: [],
      actions,
      empty: '没有委托确认单',
      title: '委托确认单',
      exportName: '委托确认单场外基金',
    },
  };
}

const matchColumns = [
  operationColumn,
  ...columnsOf(
    [otcFundMatchColumns],
    otcFundMatchColumns.map(({ title }) => title),
  ),
].map((column) => ({
  ...column,
  sortable: false,
  ...(column.title === F.FN_TRDDATE && { dataType: 'date' as const }),
}));
const numbers = new Set(
  matchColumns.flatMap(({ title, dataType }) =>
    title !== F.FN_MATCHQTY && (dataType === 'money' || dataType === 'price') ? [title] : [],
  ),
);

export function fundMatchConfirmations(
  host: ConfirmationHost,
  { actions, operation }: ConfirmationTools,
): ListDescription<SharedFilterKey> {
  return {
    name: 'TradeConfirmation_MatchFundGrid_name',
    ...askedQuery<never>(host, {
      fields: ['intraday', 'has_dividend_way', 'dates', 'funds', 'input_stock'],
      rules,
      question: (values) => async () => {
        const params = {
          ...{ accounts: accountsOf(values.funds, 'fundacct', host.assets()).join(), ...daysOf(values) },
          ...{ request_num: 0, stkcode: codeOf(values), funcid: 0, is_trade_statement: 1 },
          has_monetary_dividend: values.has_dividend_way ? 0 : 1,
        };
        const [rows = []] = await host.askTables(PB_LBM.MATCH_HISTORY_QUERY, params);
        return { rows: rows.map(newKeys()) };
      },
    }),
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
    },
    cellClass: (field, row) => (numbers.has(field) ? 'white data' : matchCellClass(field, row)),
    drawings: { [OPERATION]: operation },
    exportMore,
    ...{
      filters: [],
      sort: [],
      actions,
      empty: '没有成交确认单',
      title: '成交确认单',
      exportName: '成交确认单场外基金',
    },
  };
}

/** On exchanges: deliveries, each of which is confirmed. */
export function stockMatchConfirmations(
  host: ConfirmationHost,
  { actions, operation }: ConfirmationTools,
): ListDescription<SharedFilterKey> {
  const list = deliveries(host, actions);
  const title = '成交确认单场内证券';
  return {
    ...list,
    ...askedQuery<TradeRow>(host, {
      ...{ fields: ['intraday', 'dates', 'funds'], rules },
      question: (values) => {
        const accounts = accountsOf(values.funds, 'fundacct', host.assets()).join();
        const params = { accounts, ...daysOf(values), is_trade_statement: 1 };
        const ask = recordedPages(host, PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJG, params);
        const keyed = newKeys();
        return async (record) => {
          const page = await ask(record);
          return { ...page, rows: page.rows.map(keyed) };
        };
      },
    }),
    columns: [operationColumn, ...list.columns.map((column) => ({ ...column, sortable: false }))],
    drawings: { [OPERATION]: operation },
    sort: [{ sortKey: 'init_date', asc: false }],
    ...{ name: 'TradeConfirmation_MatchInStockGrid_name', title, exportName: title, empty: '没有成交确认单' },
  };
}

let questions = 0;

/** Each answer has rows of its own: what was ticked in the one before isn't any more, and no two rows are taken for one. */
function newKeys(): (row: TradeRow) => TradeRow {
  const question = ++questions;
  let place = 0;
  return (row) => ({ ...row, kid: `${question}-${++place}` });
}

/** In files the number of a customer is one that can be looked for. */
const exportMore: ListDescription['exportMore'] = (columns, rows) => [
  columns.map((column) => (column.title === F.FN_CUSTID_S ? { ...column, title: F.FN_CUSTID } : column)),
  rows.map((row) => ({ ...row, [F.FN_CUSTID]: textOf(row[F.FN_CUSTID_S]).replaceAll(' ', '') })),
];
