/*
 * Joins the clients' contracts with what the lender says of extending them, and derives faults,
 * figures and the table from the result. The fetch comes first: it writes the client, the
 * extension flag and the extension state into each row, and the later functions read them there.
 * The state travels as its Chinese label, which serves as the value for comparing, counting and
 * colouring alike.
 */
import {
  type Ask,
  add,
  applyDetailStatus,
  columnTable,
  PBDicts as F,
  incompleteNote,
  type ListAction,
  type ListDescription,
  type ListSource,
  numberOf,
  querySpecialContracts,
  type RowHost,
  specialContractList,
  type TradeRow,
  textOf,
  withPercentSign,
} from '@ob/trade';
import type { CreditAccount } from '../../data/common/credit-counters';
import type { SearchFilterKey } from '../../lists/common/filters';
import type { LendingDays } from './lending-rules';
import type { LendingService } from './lending-service';

// What clients have borrowed, until when, and whether it can be kept for longer.

const { SUCCESS, FAIL, CANCEL, EXPIRED } = applyDetailStatus;

export interface ContractHost {
  readonly ask: Ask;
  readonly service: Pick<LendingService, 'queryCompactExtendInfo'>;
  accounts(): readonly CreditAccount[];
}

/** What became of the last wish to extend a contract. */
export function extensionState(status: unknown): string {
  const code = textOf(status);
  if (!code) return '';
  if (code === SUCCESS) return '展期成功';
  if (code === FAIL) return '展期失败';
  // A code that isn't listed counts as waiting, so extendFault refuses another application for
  // that contract.
  return code === CANCEL || code === EXPIRED ? '已失效' : '待展期';
}

/**
 * The keys are the labels of extensionState; '待展期' is also compared in extendFault and figuresOf,
 * so a new wording has to reach all of them.
 */
const colours = new Map([
  ['已失效', 'gray'],
  ['展期失败', 'red'],
  ['展期成功', 'green'],
  ['待展期', 'yellow'],
]);
export const EXTENSION_STATE = 'extendStatus';

/** The contracts of all credit accounts, with what the lender says of extending them. */
export async function fetchContractSummary(host: ContractHost): Promise<{ rows: TradeRow[]; note: string }> {
  const accounts = host.accounts();
  const { rows, incomplete } = await querySpecialContracts(host.ask, accounts);
  // Contracts name their project but the lender answers by client, so this map leads from one to
  // the other.
  const clientOf = new Map(accounts.map((account) => [textOf(account.projectid), textOf(account['custid'])]));
  // Each client is asked about once. Contracts without a known client are left out of the question
  // but stay in the list.
  const clients = [...new Set(rows.map((row) => clientOf.get(textOf(row['projectid'])) ?? ''))].filter(Boolean);
  const { rows: told, fault } = await host.service.queryCompactExtendInfo(clients.map((clientid) => ({ clientid })));
  // The key takes client and contract together; of two answers with the same key the later one
  // stays.
  const extensions = new Map(told.map((row) => [`${textOf(row['clientId'])}-${textOf(row['compactId'])}`, row]));
  const completed = rows.map((row) => {
    const client_id = clientOf.get(textOf(row['projectid'])) ?? '';
    const extension = extensions.get(`${client_id}-${textOf(row[F.FN_CASH_COMPACT_ID])}`);
    // An undefined extendFlag means that the query failed, and extendFault suggests trying again.
    // A contract missing from a good answer gets a text instead and is called not extendable.
    return {
      ...{
        ...row,
        client_id,
        gt: extension?.['gt'],
        extendFlag: fault ? undefined : textOf(extension?.['extendFlag']),
      },
      [EXTENSION_STATE]: extensionState(extension?.['orderStatus']),
    };
  });
  const notes = [incompleteNote(incomplete, '合约'), fault && `展期状态未能查询：${fault}`];
  return { rows: completed, note: notes.filter(Boolean).join('；') };
}

/**
 * A quantity that can't be read becomes 0, and the contract then counts as given back.
 */
const left = (row: TradeRow) => numberOf(row[F.FN_LEFT_COMPACT_AMOUNT]) || 0;

/** Why a contract can't be extended, or ''. */
export function extendFault(row: TradeRow, today: string): string {
  // The first reason that fits is the one told, so the order matters: a settled contract is never
  // called expired.
  if (!left(row)) return '已了结';
  // Compared as text. A contract that ends today can still be extended, while one without a date
  // counts as expired.
  if (textOf(row[F.FN_VALID_DATE]) < today) return '已过期';
  if (row[EXTENSION_STATE] === '待展期') return '已有展期申请在处理';
  if (row['extendFlag'] === undefined) return '展期状态未能查询，请刷新后再试';
  return row['extendFlag'] === '1' ? '' : '不支持展期';
}

export interface ContractFigures {
  readonly count: number;
  readonly qty: number;
  readonly amount: number;
  /** What ends today, and in the seven days after it. */
  readonly today: number;
  readonly week: number;
  readonly waiting: number;
}

/** Of those that aren't given back. */
export function figuresOf(
  rows: readonly TradeRow[],
  days: Pick<LendingDays, 'today'>,
  weekLater: string,
): ContractFigures {
  const open = rows.filter(left);
  const today = days.today();
  const due = open.map((row) => textOf(row[F.FN_VALID_DATE]));
  // The two spans don't overlap: with today 20240105 and weekLater 20240112, a contract due on the
  // 5th counts in today alone, and one due on the 12th still counts in week.
  return {
    ...{ count: open.length, qty: add(0, ...open.map(left)), today: due.filter((day) => day === today).length },
    week: due.filter((day) => day > today && day <= weekLater).length,
    amount: add(0, ...open.map((row) => numberOf(row[F.FN_LEFT_COMPACT_BALANCE]) || 0)),
    waiting: open.filter((row) => row[EXTENSION_STATE] === '待展期').length,
  };
}

const extension = columnTable([{ title: EXTENSION_STATE, label: '展期状态', sortable: true, width: 76 }]);
const account = columnTable([{ title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', sortable: true, width: 150 }]);
const rate = columnTable([
  { title: F.FN_REFOCCUPED_RATE, label: '专项合约费率', dataType: 'string', sortable: true, width: 96 },
]);
/** The list is flat: its accounts stand in a column. */
const ofGroups = new Set<string>([F.FN_FUNDNAME, F.FN_PROJECTNAME]);

export function contractDetails(
  host: RowHost,
  source: ListSource,
  actions: readonly ListAction[],
): ListDescription<SearchFilterKey> {
  // The grouping is taken out of the shared list, as this table has no groups.
  const { group: _, groupValues: __, ...list } = specialContractList(host, source);
  // The extension state is put behind the first four columns, so this cut depends on their order
  // in the shared list.
  const [first, rest] = [list.columns.slice(0, 4), list.columns.slice(4)];
  return {
    ...list,
    ...{ name: 'ContractDetailTable', actions, exportName: '合约明细', empty: '没有融券合约' },
    columns: [
      ...[...account, ...first.filter(({ title }) => !ofGroups.has(title)), ...extension],
      ...rest.map((column) => rate.find(({ title }) => title === column.title) ?? column),
    ],
    // as everywhere on this page, and where it is extended
    values: { ...list.values, [F.FN_REFOCCUPED_RATE]: (row) => withPercentSign(row[F.FN_REFOCCUPED_RATE]) },
    orders: { ...list.orders, [F.FN_REFOCCUPED_RATE]: (row) => numberOf(row[F.FN_REFOCCUPED_RATE]) || 0 },
    // A state without a colour of its own, such as an empty one, is shown in white.
    cellClass: (field, row) =>
      `${field === EXTENSION_STATE ? (colours.get(textOf(row[field])) ?? 'white') : field === F.FN_STKNAME ? 'yellow1' : 'white'} text-left`,
    filters: ['creditFunds', 'contractDetailStatus', 'contractDetailDate', 'stock'],
  };
}
