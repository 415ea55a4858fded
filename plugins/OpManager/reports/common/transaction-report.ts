/*
 * Describes the report list of instructions: its form, the check of what was filled in, the
 * question to the firm and the rows that come back. A query takes the form's values through
 * questionOf and the page numbers, and the result is what is sent. Of the two tables in the
 * answer, one gives the total and the other the rows, which toTransactionRow renames to the fields
 * that the columns read. The host supplies the firm's day and keeps the chosen markets.
 */
import {
  accountValues,
  columnTable,
  PBDicts as F,
  filterInstrSource,
  getInstrStatus,
  instrCellClass,
  instrValues,
  type ListDescription,
  marketType,
  numberOf,
  PB_LBM,
  pagedQuery,
  type RowHost,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { PageNumbers } from '../../common/page-numbers';
import { choicesOf } from '../../common/record-rows';
import { type ScreenHost, tablesOf } from '../../common/screen-store';

// Instructions of past days with what came of them, a page at a time.

export interface ReportHost extends ScreenHost, RowHost {
  businessDate(): string;
  /** Of the last time. */
  markets(): readonly string[];
  keepMarkets(markets: readonly string[]): void;
}

export interface ReportForm {
  intraday: boolean;
  begin_date: string;
  end_date: string;
  market: readonly string[];
  stock: { readonly market: string; readonly stkcode: string } | '' | undefined;
}

export const reportMarkets: Readonly<Record<string, string>> = {
  [marketType.sh]: '上海',
  [marketType.sz]: '深圳',
  [marketType.NT]: '北京',
  [marketType.ggt]: '沪港通',
  [marketType.szgt]: '深港通',
};

/**
 * Eight digits exactly: text of one width sorts as its days do, and the comparisons in reportFault
 * rely on that.
 */
const isDay = (text: string) => /^\d{8}$/.test(text);
/** As days are written: from one to the same day of the next year. */
const YEAR = 10_000;

/** What speaks against a question, by the field that the user has to look at. */
export function reportFault(form: ReportForm, today: string): Partial<Record<keyof ReportForm, string>> {
  // Only the first fault is told, so the order matters: the shape of both days comes before any
  // arithmetic with them.
  const { intraday, begin_date: begin, end_date: end, market, stock } = form;
  if (!intraday) {
    if (!isDay(begin)) return { begin_date: '请输入对应的查询日期区间' };
    if (!isDay(end)) return { end_date: '请输入对应的查询日期区间' };
    // 20230315 to 20240315 differ by 10000 and pass, while 20240316 as the end gives 10001 and is
    // refused. The difference is taken without its sign, so days far apart in the wrong order get
    // this message and not the next.
    if (Math.abs(Number(end) - Number(begin)) > YEAR) return { begin_date: '查询的数据日期范围不能超过1年' };
    if (begin > end) return { begin_date: '起始日期大于结束日期，请检查' };
    if (begin >= today) return { begin_date: '请输入小于当天的查询日期' };
    if (end >= today) return { end_date: '请输入小于当天的查询日期' };
  }
  // No chosen market means all of them, and then any security fits.
  return stock && market.length && !market.includes(stock.market) ? { stock: '请输入正确的证券代码' } : {};
}

/** What the answer calls otherwise than lists. */
const names: Readonly<Record<string, string>> = {
  ...{ directtime: F.FN_DIRECTTIME_S, exfundacct: F.FN_FUNDACCT, bsflag: F.FN_BSFLAG_S },
  ...{ matchratio: F.FN_MATCHQTY_INSTRQTY, pricetype: F.FN_PRICEMODE, subpricetype: F.FN_EX_PRICETYPE_S },
  ...{ price: F.FN_INSTRPRICE, avgprice: F.FN_AVG_MATCHPRIVE, tradefee: F.FN_FEE, bondintr: F.FN_ACCRUED_INTR },
  ...{ instrremark: F.FN_INVESTSTRATEGY, instrsktremark: F.FN_REMARK },
};
/**
 * Named as in the answer, not as in the list, because they are looked up by the old name.
 */
const numbers = new Set(['directtime', 'matchratio', 'price', 'avgprice', 'tradefee', 'bondintr']);

/** An instruction as lists have it. Its number is unique for a day only, and a basket has several rows of one. */
export function toTransactionRow(row: TradeRow, place: number): TradeRow {
  // Absent values are left out; as undefined they would overwrite what the row already has under
  // the list's name.
  const told = Object.entries(names).flatMap(([name, field]) => {
    const value = row[name];
    return value === undefined ? [] : [[field, numbers.has(name) ? numberOf(value) : value]];
  });
  const record: TradeRow = { ...row, ...Object.fromEntries(told) };
  // Filled in before the source and the status are worked out, since both are given this record.
  record[F.FN_INSTRSNOMODI] ||= '0';
  return {
    ...record,
    kid: [record[F.FN_DIRECTDATE], record[F.FN_INSTRSNO], record[F.FN_STKCODE], place].map(textOf).join('_'),
    [F.FN_EX_SOURCE]: filterInstrSource(record),
    [F.FN_EX_INSTRSTATUS]: getInstrStatus(record),
  };
}

const sortable = true;
const amount = { dataType: 'number', sortable } as const;
const columns = columnTable([
  { title: F.FN_DIRECTDATE, label: '日期', dataType: 'date', sortable, width: 90 },
  { title: F.FN_DIRECTTIME_S, label: '下达时间', dataType: 'time', width: 90 },
  { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', width: 170 },
  { title: F.FN_FUNDACCT, label: '资金账户', width: 96 },
  { title: F.FN_STKCODE, label: '证券代码', sortable, width: 76 },
  { title: F.FN_STKNAME, label: '证券名称', width: 96 },
  { title: F.FN_BSFLAG_S, label: '买卖方向', width: 76 },
  { title: F.FN_INSTRPRICE, label: '指令价格', dataType: 'moneyFormat', sortable, width: 90 },
  { title: F.FN_INSTRQTY, label: '指令数量', ...amount, width: 90 },
  { title: F.FN_MATCHQTY, label: '成交数量', ...amount, width: 90 },
  { title: F.FN_MATCHQTY_INSTRQTY, label: '成交比例', isProgress: true, width: 110 },
  { title: F.FN_AVG_MATCHPRIVE, label: '成交均价', dataType: 'moneyFormat', sortable, width: 90 },
  { title: F.FN_MATCHAMT, label: '成交金额', dataType: 'money', sortable, width: 120 },
  { title: F.FN_FEE, label: '交易费用', dataType: 'money', sortable, width: 90 },
  { title: F.FN_ACCRUED_INTR, label: '应计利息', dataType: 'money', sortable, width: 90 },
  { title: F.FN_EX_INSTRSTATUS_S, label: '指令状态', width: 80 },
  { title: F.FN_EX_SOURCE, label: '指令类型', width: 90 },
  { title: F.FN_INVESTSTRATEGY, label: '投资备注', width: 110 },
  { title: F.FN_REMARK, label: '备注', width: 110 },
]);

const right = new Set<string>([F.FN_FEE, F.FN_ACCRUED_INTR]);

export function transactionReport(
  host: ReportHost,
  pages: PageNumbers,
  days: { readonly begin: string; readonly end: string },
): ListDescription<SharedFilterKey> {
  const isOfToday = (form: { $(name: 'intraday'): { value: boolean } }) => form.$('intraday').value;
  const paged = pagedQuery<ReportForm, never>({
    clock: host.clock,
    form: {
      fields: [
        { name: 'intraday', label: '当日', kind: 'check', value: false },
        { name: 'begin_date', label: '起始日期', kind: 'date', value: days.begin, disabled: isOfToday },
        { name: 'end_date', label: '结束日期', kind: 'date', value: days.end, disabled: isOfToday },
        {
          ...{ name: 'market', label: '交易市场', kind: 'choices', value: host.markets() },
          props: {
            placeholder: '全部交易市场',
            options: choicesOf(reportMarkets),
          },
        },
        { name: 'stock', label: '证券代码', kind: 'security' },
      ],
    },
    // The day is asked for at each check, so a page left open overnight is held to the new one.
    refusal: (form) => reportFault(form, host.businessDate()),
    question: (asked) => async () => {
      const params = asked as unknown as TradeRow;
      // A missing table counts as empty, and a total that can't be read as 0. The map below hands
      // each row its index as place, which keeps apart rows that share day, number and code.
      const [[record] = [], rows = []] = await tablesOf(host, PB_LBM.TRANSACTION_QUERY, params);
      return { rows: rows.map(toTransactionRow), total: numberOf(record?.['total_count']) || 0 };
    },
  });
  // A chosen security narrows the markets to its own; otherwise the chosen ones go joined by
  // commas, and none at all as empty text.
  const questionOf = ({ intraday, begin_date, end_date, market, stock }: ReportForm) => {
    const today = Number(host.businessDate());
    host.keepMarkets(market);
    return {
      ...{
        querytype: 0,
        begin_date: intraday ? today : Number(begin_date),
        end_date: intraday ? today : Number(end_date),
      },
      stock_params: { markets: stock ? stock.market : market.join(), stkcode: stock ? stock.stkcode : '' },
    };
  };
  return {
    ...{ name: 'TransactionReports_Grid', source: paged.source, columns },
    // PagedList moves the page numbers before it submits the form, so they have to be read here,
    // for each question, and not once for the list.
    query: (ask) => paged.query((values) => ask(pages.of(questionOf(values as ReportForm)))),
    values: {
      ...instrValues(host),
      ...accountValues(host),
      // Stands after the shared values so that it wins over one of the same name, and gives 0
      // where there is no ratio.
      [F.FN_MATCHQTY_INSTRQTY]: (row) => numberOf(row[F.FN_MATCHQTY_INSTRQTY]) || 0,
    },
    cellClass: (field, row) => (right.has(field) ? 'white data' : instrCellClass(field, row)),
    filters: [],
    sort: [],
    ...{ title: '交易报告', empty: '没有找到匹配的结果' },
  };
}
