/*
 * Lists the movements on special lending contracts, read page by page for each account on credit.
 * `question` picks one of two ways: on screen the pages of one account follow those of another,
 * while for a file each account is read to its end and sorted before it is handed on. Both ways
 * use the function that `flowsOf` makes, which asks for one page, has `readAnswer` unpack it and
 * tells the place where the next page begins. That place goes back in unchanged with the next
 * call, until an answer without rows ends the account.
 */
import {
  accountValues,
  allPages,
  cellClassOf,
  columnTable,
  PBDicts as F,
  isRecord,
  type KeptAccount,
  type ListDescription,
  numberOf,
  PB_LBM,
  processLog,
  type SharedFilterKey,
  safeJSONParse,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type AskAccount, accountAfterAccount, everyAccount, type Place } from '../../common/every-account';
import { askedQuery, type QueryValues, securitiesOf } from '../../common/query-form';
import { INCREMENT_PAGESIZE, type PagesHost } from '../../common/query-pages';
import { creditAccounts, lendingMarket, lendingMarkets, lendingRules, type SpecialHost } from './special-lending';

// What moved on the contracts by which the firm lends securities to one account alone. One account may have more of it than a
// page takes.

// under the names of the service that tells it
const DAY = F.FN_REPUR_INIT_DATE;
/**
 * These three names are at once fields of the answer and titles of columns, so they serve for
 * reading, summing and showing alike.
 */
const KIND = 'business_flag';
const AMOUNT = 'occur_amount';
const BALANCE = 'occur_balance';

const columns = columnTable([
  { label: '发生日期', title: DAY, dataType: 'date', width: 96, sortable: true },
  { label: '产品名称', title: F.FN_FUNDNAME, width: 150 },
  { label: '资产单元', title: F.FN_PROJECTNAME, width: 100 },
  { label: '业务类型', title: KIND, width: 110 },
  { label: '证券代码', title: F.FN_STKCODE, width: 90, sortable: true },
  { label: '证券名称', title: F.FN_STKNAME, width: 110 },
  { label: '发生数量', title: AMOUNT, dataType: 'number', width: 110, sortable: true },
  { label: '发生金额', title: BALANCE, dataType: 'money', width: 130, sortable: true },
  { label: '合约编号', title: F.FN_CASH_COMPACT_ID, width: 140 },
  { label: '客户编号', title: F.FN_CUSTID_S, width: 140 },
  { label: '资金账户', title: F.FN_EX_FUNDACCT, width: 110 },
]);

export type SpecialFlowHost = SpecialHost & PagesHost;

export function specialFlows(host: SpecialFlowHost): ListDescription<SharedFilterKey> {
  return {
    name: 'query.contract.specialFlow',
    ...askedQuery(host, {
      fields: ['funds', 'dates', lendingMarket, 'input_stock'],
      rules: ['起止日期不为空', '起始日期不大于结束日期', ...lendingRules],
      // Accounts and dates are taken from the form once, when the question is put. The pages that
      // follow all work with that same choice.
      question(values, isForFile) {
        const [accounts, ask] = [creditAccounts(values, host), flowsOf(host, values)];
        if (!isForFile) return accountAfterAccount(accounts, ask, INCREMENT_PAGESIZE);
        // For a file an account is gathered whole, since newest first can only be settled when all
        // its pages are there. Days compare as numbers: 20240105 less 20240103 is 2, so the later
        // day comes first. Rows of one day keep the order in which they came. What `allPages`
        // tells as `missing` is passed on with the rows.
        const whole = async (account: KeptAccount) => {
          const { rows, missing } = await allPages<FlowPlace>((from) => ask(account, from, INCREMENT_PAGESIZE));
          return { rows: rows.sort((a, b) => numberOf(b[DAY]) - numberOf(a[DAY])), missing };
        };
        return everyAccount<KeptAccount, Place<FlowPlace>>(accounts, whole, isForFile);
      },
    }),
    columns,
    values: {
      ...accountValues(host),
      // A kind that the dictionary does not know is shown by its code.
      [KIND]: (row) => host.dict('special_contract_business_type', textOf(row[KIND])) || textOf(row[KIND]),
    },
    cellClass: cellClassOf(columns),
    filters: [],
    sort: [
      { sortKey: F.FN_FUNDID, asc: true },
      { sortKey: F.FN_PROJECTID, asc: true },
      { sortKey: DAY, asc: false },
    ],
    sums: { amount: (row) => numberOf(row[AMOUNT]) || 0, balance: (row) => numberOf(row[BALANCE]) || 0 },
    totals: [
      { label: '发生数量合计', sum: 'amount' },
      { label: '发生金额合计', sum: 'balance', decimals: 2 },
    ],
    ...{ empty: '没有专项合约流水', exportName: '专项合约流水查询' },
  };
}

/** Where the rows of an account go on: behind a row, from its day on. */
interface FlowPlace {
  /**
   * Taken from the last row that came and sent back as it is; '0' asks from the start.
   */
  readonly position_str: string;
  /**
   * Moves on together with the position, from the first day asked for to the day of the last row.
   */
  readonly begin_date: string;
}

/** The service may tell fewer rows than are wanted: an account ends with an answer that has none. */
function flowsOf(host: SpecialFlowHost, values: QueryValues): AskAccount<KeptAccount, FlowPlace> {
  const { dates, market } = values;
  // all of them are no choice
  const isAll = market.length === Object.keys(lendingMarkets).length;
  // With each of the three markets chosen, the filter goes out as if none were; with one or two,
  // the choice is sent. The last day stays the same for all pages, while the first day comes from
  // the place.
  const params = { end_date: dates.end, ...securitiesOf(isAll ? { ...values, market: [] } : values) };
  const first: FlowPlace = { position_str: '0', begin_date: dates.begin };
  // Without a place the account starts at `first`. The place is spread after `params`, and both go
  // out with the number of rows wanted.
  return async (account, from = first, request_num) => {
    const { fundacct, fundid, projectid, fundname, projectname } = account;
    try {
      const asked = { ...params, ...from, fundacct, request_num };
      // The defaults turn a missing table or a missing record into an empty one. That has no code
      // '200', so `readAnswer` throws and the gap is not mistaken for an account without
      // movements.
      const [[answer = {}] = []] = await host.askTables(PB_LBM.DATAQUERY_CONTRACT_SPECIALFLOW, asked);
      const flows = readAnswer(answer);
      const last = flows.at(-1);
      // A short page still has a next place: if 50 rows are wanted and 20 come, the next call
      // starts behind the 20th. Only a page without rows leaves this undefined.
      const next = last && { position_str: textOf(last['position_str']), begin_date: textOf(last[DAY]) };
      const owner = { fundid, projectid, fundname, projectname };
      // The names and ids of the account are written over those of the flow, and the security is
      // put under the usual field names, so that columns and sorting find them.
      const rows = flows.map((flow): TradeRow => {
        const security = { stkcode: flow[F.FN_REPUR_STOCK_CODE], stkname: flow[F.FN_REPUR_STOCK_NAME] };
        return { ...flow, ...owner, ...security };
      });
      return { rows, next };
    } catch (error) {
      // Logged here because the account is known here, then thrown on. An empty page in its place
      // would read as the end of the account.
      processLog.info('专项合约流水查询错误，账户id:', fundacct, ',原因:', error);
      throw error;
    }
  };
}

/** The rows come as a text in the first record, with a code of their own. */
function readAnswer({ code, response }: TradeRow): TradeRow[] {
  const told = safeJSONParse(textOf(response));
  const { data, errorInfo } = isRecord(told) ? told : {};
  // The code is looked at before the data, so a refusal is told in the service's own words and not
  // as a wrong format.
  if (textOf(code) !== '200') throw new Error(textOf(errorInfo) || '没有应答');
  if (!Array.isArray(data)) throw new Error('应答格式不正确');
  return data.filter(isRecord);
}
