/*
 * Builds the lists of money movements and of bank transfers, which share columns, form and paging
 * and differ in name, title and the rows they keep. The form's values go to flowQuestion, which
 * picks one of two systems by the days and returns a function that gives one page per call. Both
 * systems' answers are brought to the same shape, so the paging needn't know which one was asked.
 * The record returned with a page must be handed back to get the next.
 */
import {
  accountValues,
  cellClassOf,
  columnTable,
  Dict,
  PBDicts as F,
  formatDate,
  formatTimeOfDay,
  isRecord,
  type ListDescription,
  numberOf,
  PB_LBM,
  pagedQuery,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { accountsOf, type FlowQuery, flowForm, PAGE_SIZE } from './flow-query';
import type { FundDeliveryHost } from './fund-deliveries';

// What moved the money of accounts: from banks and to them, and between counters. What is older than a day that the firm
// sets is asked of another system, and a question can't reach across that day.

export interface FundFlowHost extends FundDeliveryHost {
  /** YYYYMMDD; nothing where one system has all. */
  splitDate(): string;
  /** What the system that keeps the history has, as it answers. */
  askHistory(interfaceId: number, params: TradeRow): Promise<unknown>;
}

const sortable = true;

const columns = columnTable([
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 180, sortable },
  { label: '发生日期', title: 'init_date', width: 90, sortable },
  { label: '发生时间', title: 'business_time', width: 90, sortable },
  { label: '业务名称', title: 'business_name', width: 90 },
  { label: '币种', title: 'money_type', width: 70 },
  { label: '发生金额(元)', title: 'occur_balance', width: 130, dataType: 'money', sortable },
  { label: '后资金额(元)', title: 'post_balance', width: 130, dataType: 'money', sortable },
  { label: '客户编号', title: 'client_id_s', width: 140, sortable },
  { label: '资金账号', title: 'fund_account', width: 110, sortable },
  { label: '备注', title: 'remark', width: 160 },
  { label: '流水序号', title: 'serial_no', width: 90, sortable },
]);

const plainClass = cellClassOf(columns);
const currencies: Readonly<Record<string, string>> = Dict.money_type;
/**
 * Goes by the first two characters of the business name, as the rows are filtered here and not in
 * the question.
 */
const isOfBank = ({ business_name }: TradeRow) => textOf(business_name).startsWith('银证');

export const fundFlows = (host: FundFlowHost) => flowsOf(host, 'query.flow.funds', '资金变动流水', () => true);
export const bankTransfers = (host: FundFlowHost) => flowsOf(host, 'query.flow.bank', '银证转账', isOfBank);

function flowsOf(
  host: FundFlowHost,
  name: string,
  title: string,
  isMeant: (row: TradeRow) => boolean,
): ListDescription<SharedFilterKey> {
  return {
    name,
    ...pagedQuery<FlowQuery, TradeRow>({
      clock: host.clock,
      form: flowForm(host),
      question: flowQuestion(host, isMeant),
    }),
    columns,
    values: {
      ...accountValues(host),
      // The lookahead asks for one more character, so no space is left at the end: '12345678'
      // becomes '1234 5678'.
      client_id_s: (row) => textOf(row['client_id']).replace(/(.{4})(?=.)/g, '$1 '),
      business_time: (row) => formatTimeOfDay(numberOf(row['business_time'])),
      // A code that the dictionary lacks is shown as it is.
      money_type: (row) => currencies[textOf(row['money_type'])] ?? textOf(row['money_type']),
    },
    // Money that left is green. What isn't below 0 is red, and so is a row whose amount is no
    // number.
    cellClass: (field, row) =>
      field === 'business_name' ? (numberOf(row['occur_balance']) < 0 ? 'green' : 'red') : plainClass(field),
    filters: [],
    sort: [],
    sums: { balance: (row) => numberOf(row['occur_balance']) || 0 },
    totals: [{ label: '发生金额合计', sum: 'balance', decimals: 2 }],
    ...{ empty: `没有${title}记录`, exportName: title },
  };
}

/** Asks page after page, where the days are kept. */
export function flowQuestion(host: FundFlowHost, isMeant: (row: TradeRow) => boolean) {
  return ({ accounts, dates, intraday }: FlowQuery) => {
    // Read once per question, so later pages keep to the same day even if midnight passes between
    // them.
    const today = formatDate('yyyyMMdd', host.clock.now());
    const { begin, end } = intraday ? { begin: today, end: today } : dates;
    const params = {
      ...{ request_num: PAGE_SIZE, accounts: accountsOf(accounts, host).join() },
      ...{ begin_date: Number(begin), end_date: Number(end) },
    };
    // Days as YYYYMMDD sort as text in the order of time. An empty split is below any day, so both
    // comparisons fail and the counter is asked for the whole range.
    const split = host.splitDate();
    // The split day belongs to the counter: with 20260901, a range ending on 20260831 goes to the
    // history and one ending on 20260901 doesn't.
    const ask = end < split ? askHistory : askCounter;
    return async (record: TradeRow = {}) => {
      // Thrown when a page is asked for, not when the question is built, so the caller gets a
      // rejected promise and no request is sent.
      if (begin < split && end >= split) throw new Error('请选择正确的日期区间');
      for (let next: TradeRow | undefined = record; ; ) {
        // The record is spread last, so its fields win over parameters of the same name.
        const { data, last } = await ask(host, { ...params, ...next });
        const rows: TradeRow[] = data.filter(isMeant).map((row) => ({ ...row, kid: keyOf(row) }));
        // Counts the rows as they came, not those that were kept. If 100 come and 3 are meant,
        // there may be more; if 40 come, this was the last page. A full page without a record ends
        // it too, as there is nothing to go on from.
        next = data.length < PAGE_SIZE ? undefined : last;
        // a page of others' is no end
        if (rows.length || !next) return { rows, next };
      }
    };
  };
}

/**
 * The common shape of both systems' answers, before rows are filtered.
 */
interface Page {
  data: readonly TradeRow[];
  /** Goes back in the question for the next page. */
  last: TradeRow | undefined;
}

/**
 * A refusal becomes an error, so it can't pass for an empty page. Without a message the code is
 * told instead.
 */
async function askCounter(host: FundFlowHost, params: TradeRow): Promise<Page> {
  const { errcode, errmsg, data, more } = await host.ask(PB_LBM.ACCOUNT_ROLLOVER_OBOP_ZJBD, params);
  if (errcode !== 0) throw new Error(errmsg || `错误码${errcode}`);
  // The record is the first row of the last further table; with no such table there is no next
  // page.
  return { data, last: more.at(-1)?.[0] };
}

async function askHistory(host: FundFlowHost, params: TradeRow): Promise<Page> {
  const answer = await host.askHistory(PB_LBM.QUERY_FUND_FLOW, params);
  // An answer that is no record is treated as an empty one. It then lacks the code '0' and ends in
  // the error below.
  const body = isRecord(answer) ? answer : {};
  if (textOf(body['errorCode']) !== '0') throw new Error(textOf(body['errorMsg'] || body['errmsg']) || '没有应答');
  const { list, dspPosBasePageInfo: last } = isRecord(body['data']) ? body['data'] : {};
  // A missing list counts as no rows, which is less than a page and so ends the paging.
  return { data: Array.isArray(list) ? list.filter(isRecord) : [], last: isRecord(last) ? last : undefined };
}

/**
 * Serial number 5 of account 88 on 20260801 gives '5-20260801-88'. The day and the account keep
 * rows apart that have the same serial number.
 */
const keyOf = (row: TradeRow) => ['serial_no', 'init_date', 'fund_account'].map((name) => textOf(row[name])).join('-');
