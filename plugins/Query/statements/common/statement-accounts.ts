/*
 * Describes the list of accounts that statements can be had for, and fetches its rows. `refusal`
 * checks the form, and `question` hands its values to `accountRowsOf`, which asks for the records
 * and the details of each customer and joins both with the assets that the terminal holds. The
 * states of the files are no part of that answer: they are looked up in `host.files()` by the
 * customer and period of a row. So each row has to carry `pty_id` and `assetDate`.
 */
import {
  type AccountSelection,
  accountNameOf,
  accountsOf,
  allPages,
  type Clock,
  columnTable,
  concurrency,
  errorText,
  PBDicts as F,
  type ListAction,
  type ListDescription,
  noAccounts,
  PB_LBM,
  pagedQuery,
  type SharedFilterKey,
  shiftMonth,
  type TradeRow,
  textOf,
  writeDay,
} from '@ob/trade';
import { accountRules, type CheckHost, createValidator, pickRules } from '../../common/query-checks';
import { lastTradeDay, questionOf } from '../../common/query-form';
import { fileStateOf, fileTypes, type StatementFile, type StatementFileType } from './statement-files';
import {
  assetDateOf,
  isDayOffered,
  isMonthOffered,
  lastDayOf,
  type StatementPeriod,
  validateStatementPeriod,
} from './statement-period';

// The accounts that statements can be had of: all that the firm keeps for the customers behind the chosen ones.

export interface StatementAccountsHost extends CheckHost {
  readonly clock: Pick<Clock, 'now'>;
  /** Asks the system that has the statements. Throws what it says when it refuses. */
  askStatements(interface_id: number, body: TradeRow): Promise<unknown>;
  files(): readonly StatementFile[];
}

interface StatementQuery extends StatementPeriod {
  readonly funds: AccountSelection;
}

/**
 * Sent as the page size and also used to tell whether a page was full, so both uses have to keep
 * the same number.
 */
const PAGE = 100;
const MOST_PAGES = 9999;
/** Customers. */
const AT_ONCE = 5;
/**
 * The same two names tie together the columns, the computed values and the colours of the cells.
 */
const [PDF_STATE, EXCEL_STATE] = ['pdf_state', 'excel_state'];

const columns = columnTable([
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 240 },
  { label: '客户编号', title: F.FN_CUSTID, width: 120 },
  { label: '客户名称', title: 'pty_name', width: 240 },
  { label: '资金账户', title: F.FN_FUNDACCT, width: 130 },
  { label: '资产账户', title: 'ast_acct_agt_id', width: 130 },
  { label: '对账期间', title: 'assetDate', width: 160 },
  { label: 'PDF(盖章版)', title: PDF_STATE, width: 110 },
  { label: 'Excel(无盖章版)', title: EXCEL_STATE, width: 120 },
]);

/**
 * Keyed by the very texts that `fileStateOf` gives. A text without an entry, such as 未申请, turns
 * gray.
 */
const stateClasses: Readonly<Record<string, string>> = { 生成中: 'yellow', 已生成: 'green', 生成失败: 'red' };

export function statementAccounts(
  host: StatementAccountsHost,
  actions: readonly ListAction[],
): ListDescription<SharedFilterKey> {
  // Reads the files anew at each call, so a changed state needs no new question for the rows.
  const stateOf = (fileType: StatementFileType) => (row: TradeRow) =>
    fileStateOf(host.files(), { pty_id: textOf(row['pty_id']), assetDate: textOf(row['assetDate']), fileType });
  const accounts = createValidator(pickRules(accountRules), host);
  return {
    name: 'query.statements',
    ...pagedQuery<StatementQuery, never>({
      clock: host.clock,
      form: {
        fields: [
          { name: 'funds', label: '账户', kind: 'selection', value: noAccounts },
          {
            ...{ name: 'pickerMode', label: '期间', kind: 'select', value: 'date' },
            props: {
              options: [
                { value: 'date', label: '按日' },
                { value: 'month', label: '按月' },
              ],
            },
          },
          {
            ...{ name: 'pickerDate', label: '交易日', kind: 'date', value: lastTradeDay(host) },
            hidden: (form) => form.$('pickerMode').value !== 'date',
            props: { isDisabled: (day: string) => !isDayOffered(day, host) },
          },
          {
            ...{ name: 'pickerMonth', label: '月份', kind: 'month' },
            value: shiftMonth(host.businessDate().slice(0, 6), -1),
            hidden: (form) => form.$('pickerMode').value !== 'month',
            props: { isDisabled: (month: string) => !isMonthOffered(month, host), placeholder: '请选择月份' },
          },
        ],
      },
      // The period comes first, and what is wrong with it goes to the field that the chosen mode
      // shows. The accounts are checked only once the period passes.
      refusal(values) {
        const { pickerInput } = validateStatementPeriod(values, host);
        if (pickerInput) return { [values.pickerMode === 'month' ? 'pickerMonth' : 'pickerDate']: pickerInput };
        return accounts.getResult(questionOf({ funds: values.funds }));
      },
      question: (values) => async () => ({ rows: await accountRowsOf(values, host) }),
    }),
    beginsIn: 'funds',
    columns,
    values: { [PDF_STATE!]: stateOf(fileTypes.download), [EXCEL_STATE!]: stateOf(fileTypes.export) },
    cellClass: (field, row) =>
      `text-left ${field === PDF_STATE || field === EXCEL_STATE ? (stateClasses[textOf(row[field])] ?? 'gray') : 'white'}`,
    filters: [],
    sort: [],
    ...{ title: '对账单', empty: '没有可对账的账户' },
    actions,
  };
}

/** One for each account of each customer, those that the terminal knows first. */
async function accountRowsOf(query: StatementQuery, host: StatementAccountsHost): Promise<TradeRow[]> {
  const assets = host.assets();
  const custids = accountsOf(query.funds, 'custid', assets);
  const assetDate = assetDateOf(query, host);
  const end_date = writeDay(lastDayOf(assetDate));
  // Both walks run at the same time, and `AT_ONCE` limits each of them, not the two together. If
  // either fails, no rows are made.
  const [records, customers] = await Promise.all([
    eachOf(custids, (pty_id) => recordsOf({ end_date, pty_id }, host)),
    eachOf(custids, async (pty_id) => {
      const asked = { curPage: 1, end_date, pageSize: PAGE, pty_id };
      // The answer may be one object or an array; `flat` makes a list of either. An answer of null
      // stays in it, hence the `customer?.` below.
      return [await host.askStatements(PB_LBM.STATEMENT_ACCOUNT_CUSTOMER, asked)].flat() as TradeRow[];
    }),
  ]);
  // The firm's account number corresponds to `exfundacct`. Were two assets to share one, the later
  // would win.
  const byAccount = new Map(assets.map((asset) => [textOf(asset['exfundacct']), asset]));
  // A customer with several assets gets the place of the last one: at 0 and 3, he counts as 3.
  const places = new Map(assets.map((asset, place) => [textOf(asset['custid']), place]));
  const rows = records.map((record) => {
    const [pty_id, number] = [textOf(record['pty_id']), textOf(record['ast_acct_agt_id'])];
    const asset = byAccount.get(number);
    // The order of the spreads matters: a record overrides the details of its customer, and the
    // fields written out here override both.
    const row: TradeRow = {
      ...customers.find((customer) => textOf(customer?.['pty_id']) === pty_id),
      ...record,
      // not by its place: what is ticked stays the same account when the firm is asked again
      kid: `accountData_${pty_id}_${number}`,
      ...{ pty_id, assetDate, [F.FN_CUSTID]: pty_id, [F.FN_FUNDACCT]: asset?.[F.FN_FUNDACCT] },
      [F.FN_FUNDNAME_PROJECTNAME]: asset ? accountNameOf(asset) : `${pty_id}/${number}`,
    };
    // Known accounts get orders below `assets.length`, the others start from it. With two assets,
    // the known accounts of the first and second customer get 0 and 1, their other accounts 2 and
    // 3.
    return { row, order: (asset ? 0 : assets.length) + (places.get(pty_id) ?? 0) };
  });
  // The sort is stable, so accounts of equal order stay as the firm listed them.
  return rows.sort((one, other) => one.order - other.order).map(({ row }) => row);
}

async function recordsOf(
  asked: { end_date: string; pty_id: string },
  host: StatementAccountsHost,
): Promise<TradeRow[]> {
  const ask = async (curPage = 1) => {
    const data = await host.askStatements(PB_LBM.STATEMENT_ACCOUNT_ASSET, { ...asked, curPage, pageSize: PAGE });
    // `Object` turns null into an empty object, so an answer without a list counts as a page with
    // no rows.
    const { data_list: list }: TradeRow = Object(data);
    const rows = Array.isArray(list) ? (list as TradeRow[]) : [];
    // Only a full page leads to another question: 250 rows take three pages, and 200 rows also
    // take three, the last one empty.
    return { rows, next: rows.length === PAGE ? curPage + 1 : undefined };
  };
  const { rows, missing } = await allPages<number>(ask, { most: MOST_PAGES });
  // Rows that came in before the paging broke off are given up, as an incomplete list would pass
  // for the whole.
  if (missing) throw new Error(missing);
  return rows;
}

/** Of all customers, or nothing: a list without some of them would look whole. */
async function eachOf(custids: readonly string[], ask: (pty_id: string) => Promise<TradeRow[]>): Promise<TradeRow[]> {
  const asking = custids.map((custid) => async () => {
    try {
      // The `await` is needed: without it a rejection would pass by the `catch`, and the message
      // wouldn't name the customer.
      return await ask(custid);
    } catch (error) {
      throw new Error(`客户${custid}：${errorText(error)}`);
    }
  });
  return (await concurrency(asking, AT_ONCE)).flat();
}
