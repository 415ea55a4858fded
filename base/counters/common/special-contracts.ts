/*
 * Collects the contracts by which securities are lent to one account alone, and describes the list
 * that shows them. `querySpecialContracts` goes through the accounts in groups; for each account
 * `specialContractsOf` picks the counter function, reads page after page and keeps the private
 * contracts, with `contractOf` working out what is left of each. The joined rows are then sorted
 * and given keys. Failures travel as text beside the rows, so that what was read survives them.
 * `specialContractList` works on such rows and takes product and account names from the host.
 */
import { type Ask, answerRows } from '../../backend/common/ask';
import { add, sub } from '../../core/common/decimal';
import { processLog } from '../../core/common/process-log';
import { marketsOfCounters } from '../../core/common/trade/markets';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { captionText, Dict } from '../../core/common/vocabulary/captions';
import { asset_path_type, CashType } from '../../core/common/vocabulary/codes';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { columnTable } from '../../lists/common/column-table';
import type { ListDescription, ListSource } from '../../lists/common/list';
import { cellClassOf } from '../../lists/common/list-look';
import { allPages } from '../../lists/common/paged-rows';
import { accountValues, type RowHost } from '../../lists/common/row-host';
import { counterParams, type KeptAccount } from './counters';

// Securities that the firm keeps for one account alone: the contracts by which it has lent them. Only the counters know
// these.

const BUSINESS = 336109;
/**
 * Sent as the page size and compared with the length of the answer, so a change must reach both.
 */
const PAGE = 1000;
const AT_ONCE = 5;
const { uf20, uft, uf20JG, ATP, hts } = asset_path_type;
/** One counter answers for those that don't know such contracts themselves. */
const functions: Readonly<Record<string, number>> = {
  ...{ [uf20]: PB_LBM.QUERY_AMOUNT_FROM_UF20, [ATP]: PB_LBM.QUERY_AMOUNT_FROM_UF20 },
  ...{ [hts]: PB_LBM.QUERY_AMOUNT_FROM_UF20, [uft]: PB_LBM.QUERY_AMOUNT_FROM_UFT },
  [uf20JG]: PB_LBM.QUERY_AMOUNT_FROM_UF20JG,
};
const LOG = '[专项合约查询队列]';

export interface SpecialContracts {
  /**
   * Holds also what the accounts in `incomplete` told before they failed.
   */
  readonly rows: TradeRow[];
  /** Accounts whose counters didn't tell all. */
  readonly incomplete: readonly KeptAccount[];
}

/** Five accounts are asked at a time. One that fails keeps nothing from the others. */
export async function querySpecialContracts(ask: Ask, accounts: readonly KeptAccount[]): Promise<SpecialContracts> {
  const rows: TradeRow[] = [];
  const incomplete: KeptAccount[] = [];
  for (let at = 0; at < accounts.length; at += AT_ONCE) {
    const group = accounts.slice(at, at + AT_ONCE);
    // The next group waits for the slowest of this one. It relies on failures coming back as
    // `missing`: a rejected promise here would end the query for all accounts.
    const answers = await Promise.all(group.map((account) => specialContractsOf(ask, account)));
    for (const [index, answer] of answers.entries()) {
      rows.push(...answer.rows);
      // `Promise.all` keeps the order of its input, so the index of an answer is also that of its
      // account in `group`.
      if (answer.missing) incomplete.push(group[index]!);
    }
  }
  // Rows are ordered by fund, then by account within it, then by due day.
  const placeOf = (row: TradeRow) =>
    [F.FN_FUNDID, F.FN_PROJECTID, F.FN_VALID_DATE].map((field) => numberOf(row[field]));
  const sorted = rows.sort((a, b) => {
    const [left, right] = [placeOf(a), placeOf(b)];
    // The first field that differs decides. With none, the result is 0 and the rows stay in the
    // order in which they were told, since the sort is stable.
    const at = left.findIndex((value, index) => value !== right[index]);
    return at < 0 ? 0 : left[at]! - right[at]!;
  });
  // The index comes after sorting and keeps keys apart even when contract number and fund account
  // repeat. It also means that a contract can get another `kid` in a later query, when rows before
  // it come or go.
  const keyed = sorted.map((row, index) => ({
    ...row,
    kid: `${index}-${textOf(row[F.FN_CASH_COMPACT_ID])}-${textOf(row[F.FN_FUND_ACCOUNT])}`,
  }));
  return { rows: keyed, incomplete };
}

/** Those of one account. What came before a failure comes with the reason. */
export async function specialContractsOf(
  ask: Ask,
  account: KeptAccount,
): Promise<{ rows: TradeRow[]; missing: string }> {
  const { projectid, pathtype = '' } = account;
  const funcid = functions[pathtype];
  // A counter without a function counts as having no such contracts: `missing` stays empty, so the
  // account doesn't appear in `incomplete`. Only the log tells of it.
  if (!funcid) {
    processLog.info(LOG, `资产单元id[${textOf(projectid)}]对应机构`, pathtype, '功能号不存在');
    return { rows: [], missing: '' };
  }
  // The first page is asked for with an empty position, each later one with the position of the
  // last row before it.
  const readPage = async (position_str = '') => {
    const page = { request_num: PAGE, position_str };
    const question = { businessid: BUSINESS, counters: { ref_type: '1' }, page };
    const data = answerRows(await ask(funcid, counterParams(account, question)));
    // Fewer than 1000 rows end the reading. Exactly 1000 lead to one more question, which may
    // bring nothing.
    const next = data.length < PAGE ? undefined : textOf(data.at(-1)?.['position_str']);
    return { rows: data.map((row) => contractOf(row, account)), next };
  };
  const { rows, missing } = await allPages(readPage, { from: '' });
  if (missing) processLog.info(LOG, `资产单元id[${textOf(projectid)}]查询出错:`, missing, '已查询:', rows.length);
  // The private ones are picked after paging, because a page's length must be judged with all its
  // rows. The count in the log is therefore that of all rows read, not of those returned.
  return { rows: rows.filter((row) => textOf(row[F.FN_CASHGROUP_PROP]) === CashType.PRIVATE_CASH), missing };
}

/**
 * The row's own fields stay, but those named after the spread replace them, among them the ids,
 * which come from the account. Remainders are taken from the untouched row: 1500 less 200 returned
 * leaves 1300.
 */
export function contractOf(row: TradeRow, { projectid, fundid }: KeptAccount): TradeRow {
  // A figure that is missing or can't be read counts as 0, so the sums below still give numbers.
  const of = (field: string) => numberOf(row[field]) || 0;
  return {
    ...{ ...row, projectid, fundid, stkcode: row[F.FN_REPUR_STOCK_CODE], stkname: row[F.FN_REPUR_STOCK_NAME] },
    market: marketsOfCounters.get(textOf(row[F.FN_EXCHANGE_TYPE])),
    [F.FN_LEFT_COMPACT_AMOUNT]: sub(of(F.FN_COMPACT_AMOUNT), of(F.FN_RETURN_AMOUNT)),
    [F.FN_COMPACT_AMOUNT]: Math.trunc(of(F.FN_COMPACT_AMOUNT)),
    [F.FN_LEFT_COMPACT_BALANCE]: sub(of(F.FN_COMPACT_BALANCE), of(F.FN_RETURN_BALANCE)),
    [F.FN_OCCUPED_INTEREST]: add(of(F.FN_PRE_OCCUPED_INTEREST), of(F.FN_OCCUPED_INTEREST_BACK)),
  };
}

const sortable = true;
const columns = columnTable([
  { title: F.FN_FUNDNAME, label: '产品名称', group: true, brief: true, isAllExpand: 1, width: 104 },
  { title: F.FN_PROJECTNAME, label: '资产单元', width: 76 },
  { title: F.FN_STKCODE, label: '证券代码', sortable, width: 68 },
  { title: F.FN_STKNAME, label: '证券名称', sortable, width: 80 },
  { title: F.FN_CONTRACT_CREATE_DATE, label: '合约创建日期', dataType: 'date', sortable, width: 100 },
  { title: F.FN_VALID_DATE, label: '到期日', dataType: 'date', sortable, width: 88 },
  { title: F.FN_COMPACT_AMOUNT, label: '初始合约数量', dataType: 'number', sortable },
  { title: F.FN_LEFT_COMPACT_AMOUNT, label: '剩余合约数量', dataType: 'number', sortable },
  { title: F.FN_COMPACT_BALANCE, label: '初始合约金额', dataType: 'money', sortable },
  { title: F.FN_LEFT_COMPACT_BALANCE, label: '剩余合约金额', dataType: 'money', sortable },
  { title: F.FN_REFOCCUPED_RATE, label: '专项合约费率', dataType: 'money', dataTypeParam: 4, sortable },
  { title: F.FN_REF_TERM, label: '合约期限', sortable, width: 76 },
  { title: F.FN_REFCOMPACT_STATUS, label: '合约状态', width: 80 },
  { title: F.FN_OCCUPED_INTEREST, label: '总利息', dataType: 'money', sortable },
  { title: F.FN_PRE_OCCUPED_INTEREST, label: '累计未扣收专项费用', dataType: 'money', sortable },
  { title: F.FN_OCCUPED_INTEREST_BACK, label: '累计已扣收专项费用', dataType: 'money', sortable },
  { title: F.FN_CASH_COMPACT_ID, label: '合约编号', width: 96 },
  { title: F.FN_CUSTID, label: '客户编号', width: 96 },
  { title: F.FN_EX_FUNDACCT, label: '资金账户', width: 96 },
]);

type SpecialContractFilter = 'stFunds' | 'specialContractStatus' | 'contractValidDate' | 'stock';

/**
 * Names are looked up through the host when a value is needed, and an account that it doesn't find
 * is passed on as undefined instead of failing.
 */
export function specialContractList(host: RowHost, source: ListSource): ListDescription<SpecialContractFilter> {
  const account = (row: TradeRow) => host.account(row[F.FN_PROJECTID]);
  return {
    ...{ name: 'specialContract', source, columns },
    values: {
      ...accountValues(host),
      // Standing after the spread, these three take precedence over values of the same name from
      // `accountValues`.
      [F.FN_FUNDNAME]: (row) => textOf(account(row)?.fundname),
      [F.FN_PROJECTNAME]: (row) => textOf(account(row)?.projectname),
      [F.FN_REFCOMPACT_STATUS]: (row) => captionText(Dict.specialContractStatusCn, row[F.FN_REFCOMPACT_STATUS]),
    },
    orders: { [F.FN_VALID_DATE]: (row) => numberOf(row[F.FN_VALID_DATE]) },
    cellClass: cellClassOf(columns),
    filters: ['stFunds', 'specialContractStatus', 'contractValidDate', 'stock'],
    sort: { sortKey: F.FN_VALID_DATE, asc: true },
    // One group for each account, not for each product, although the product name is the grouped
    // column.
    group: (row) => ({ group: true, id: textOf(row[F.FN_PROJECTID]) }),
    // Rows of a group share their account, so the first one is enough to name it; the empty
    // default covers a group without rows.
    groupValues: ([first = {}]) => ({
      [F.FN_FUNDNAME]: textOf(account(first)?.fundname),
      [F.FN_PROJECTNAME]: textOf(account(first)?.projectname),
    }),
    sums: {
      // Without the fallback to 0, one unreadable figure could spoil the total of the whole list.
      left: (row) => numberOf(row[F.FN_LEFT_COMPACT_AMOUNT]) || 0,
      amount: (row) => numberOf(row[F.FN_LEFT_COMPACT_BALANCE]) || 0,
    },
    totals: [
      { label: '剩余合约数量', sum: 'left' },
      { label: '剩余合约金额', sum: 'amount', decimals: 2 },
    ],
    ...{ empty: '没有专项合约', exportName: '专项合约' },
  };
}
