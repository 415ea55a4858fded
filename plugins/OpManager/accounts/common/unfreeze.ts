import {
  ADMIN_PAGE_LBM,
  columnTable,
  type ListAction,
  type ListDescription,
  numberOf,
  PB_LBM,
  pagedQuery,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { OpAnswer } from '../../common/risk-base-store';
import { type ScreenHost, tablesOf } from '../../common/screen-store';
import { timeOf } from './free-accounts';

// Accounts that are frozen, and what was done about it.

export interface UnfreezeHost extends ScreenHost {
  accounts(): readonly TradeRow[];
}

export const accountMode = { account: '0', client: '1' } as const;

interface Asked {
  accountMode: string;
  projectids: readonly string[];
  custids: readonly string[];
}

/** In one question. */
const MOST = 100;
const clientsOf = (accounts: readonly TradeRow[]) =>
  [...new Set(accounts.map(({ custid }) => textOf(custid)))].filter(Boolean);

/** What the firm is asked for: accounts, or for each client all of his. */
export function entriesOf({ accountMode: mode, projectids, custids }: Asked, accounts: readonly TradeRow[]): string[] {
  if (mode === accountMode.account) return [...projectids];
  return custids.map((custid) =>
    accounts
      .filter((account) => textOf(account['custid']) === custid)
      .map(({ projectid }) => textOf(projectid))
      .join(),
  );
}

export function selectionFault(asked: Asked): Partial<Record<keyof Asked, string>> {
  const field = asked.accountMode === accountMode.account ? 'projectids' : 'custids';
  const count = asked[field].length;
  if (!count) return { [field]: field === 'custids' ? '请选择需要查询的客户编号' : '请选择需要查询的资金账户' };
  return count > MOST ? { [field]: '选择总数不能超过一百个' } : {};
}

const sortable = true;
export const accountColumns = columnTable([
  { title: 'fundname_s', label: '产品名称', sortable, sortMapping: 'fundname', width: 200 },
  { title: 'projectid', label: '资产单元编号', sortable, width: 110 },
  { title: 'projectname', label: '资产单元', sortable, width: 130 },
  { title: 'exfundacct', label: '资金账户', sortable, width: 120 },
  { title: 'custid', label: '客户编号', sortable, width: 110 },
]);

export const accountLabel = ({ exfundacct, fundname, projectname }: TradeRow): string =>
  `${textOf(exfundacct)} ${textOf(fundname)}/${textOf(projectname)}`;

/** The frozen ones of the accounts or clients that the user has chosen. */
export function frozenList(host: UnfreezeHost, unfreeze: ListAction['run']): ListDescription {
  const accounts = host.accounts();
  const isNotBy = (mode: string) => (form: { $(name: 'accountMode'): { value: string } }) =>
    form.$('accountMode').value !== mode;
  const ids = accounts.map(({ projectid }) => textOf(projectid));
  const clients = clientsOf(accounts);
  const isWithin = (chosen: readonly string[]) => chosen.length <= MOST;
  // all are asked about at first, in the way in which they fit. Where there is none the user chooses
  const isByClient = !isWithin(ids) && isWithin(clients) && accounts.every(({ custid }) => textOf(custid));
  return {
    name: 'AccountUnfreeze',
    columns: accountColumns,
    ...pagedQuery<Asked, never>({
      clock: host.clock,
      form: {
        fields: [
          {
            ...{ name: 'accountMode', label: '查询方式', kind: 'radio' },
            value: isByClient ? accountMode.client : accountMode.account,
            props: {
              options: [
                { value: accountMode.account, label: '资金账户' },
                { value: accountMode.client, label: '客户编号' },
              ],
            },
          },
          {
            ...{ name: 'projectids', label: '资金账户', kind: 'choices', hidden: isNotBy(accountMode.account) },
            value: isWithin(ids) ? ids : [],
            props: () => ({
              options: host.accounts().map((one) => ({ value: textOf(one['projectid']), label: accountLabel(one) })),
              placeholder: '8位资金账户/产品名称',
            }),
          },
          {
            ...{ name: 'custids', label: '客户编号', kind: 'choices', hidden: isNotBy(accountMode.client) },
            value: isWithin(clients) ? clients : [],
            props: () => ({ options: clientsOf(host.accounts()).map((value) => ({ value, label: value })) }),
          },
        ],
      },
      refusal: selectionFault,
      question: (asked) => async () => {
        const [rows = []] = await tablesOf(host, PB_LBM.UNFREEZE_QUERY, {
          accounts: entriesOf(asked, host.accounts()).join(),
        });
        // ticks are kept by key: what takes the place of one that was freed isn't ticked
        return { rows: rows.map((row) => ({ ...row, kid: textOf(row['projectid']) })), total: rows.length };
      },
    }),
    values: { fundname_s: ({ fundname }) => textOf(fundname) },
    cellClass: () => 'white text-left',
    actions: [
      {
        ...{ id: 'unfreeze', action: 'unfreeze', caption: '解冻', needsTicks: true, isCounted: true },
        ...{ log: ['OpManager', '账户解冻'], run: unfreeze },
      },
    ],
    filters: [],
    sort: [],
    empty: '没有已冻结的资产单元',
  };
}

export interface Unfrozen {
  /** With what became of each. */
  readonly rows: readonly TradeRow[];
  readonly kind: 'success' | 'error' | 'warn';
  readonly text: string;
}

/** Each row takes the word of the firm about itself. Where there is none nobody knows. */
export function unfrozen(rows: readonly TradeRow[], { errcode, errmsg, results, isUnknown }: OpAnswer): Unfrozen {
  if (isUnknown) {
    return {
      ...{ kind: 'warn', text: errmsg },
      rows: rows.map((row) => ({ ...row, status: 'unknown', mark: '未收到答复' })),
    };
  }
  const told = rows.map((row) => {
    if (errcode) return { ...row, status: 'fail', mark: '账号解冻失败' };
    const its = results[0]?.findLast(({ projectid }) => textOf(projectid) === textOf(row['projectid']));
    if (!its) return { ...row, status: 'unknown', mark: '未返回结果，请重新查询核对' };
    const isDone = textOf(its['errorcode']) !== '' && numberOf(its['errorcode']) === 0;
    return { ...row, status: isDone ? 'success' : 'fail', mark: isDone ? '-' : textOf(its['errmsg']) };
  });
  const count = (status: string) => told.filter((row) => row.status === status).length;
  const [good, bad] = [count('success'), count('fail')];
  if (bad === rows.length) return { rows: told, kind: 'error', text: `全部解冻失败${errcode ? `：${errmsg}` : ''}` };
  if (good === rows.length) return { rows: told, kind: 'success', text: '全部解冻成功' };
  const open = rows.length - good - bad;
  const unknown = open ? `，${open}个资产单元结果未知` : '';
  return { rows: told, kind: 'warn', text: `${good}个资产单元解冻成功，${bad}个资产单元解冻失败${unknown}` };
}

export const sendUnfreeze = ({ ask }: Pick<ScreenHost, 'ask'>, rows: readonly TradeRow[]): Promise<OpAnswer> =>
  ask(ADMIN_PAGE_LBM.ACCOUNT_UNFREEZE, { accounts: rows.map(({ projectid }) => textOf(projectid)).join() }, false);

/** What was done with one account. */
export function accountSteps(host: UnfreezeHost): ListDescription {
  const choices = () => host.accounts().map((one) => ({ value: textOf(one['fundacct']), label: accountLabel(one) }));
  return {
    name: 'AccountQuery',
    columns: columnTable([
      { title: 'fundacct', label: '资金账户', width: 130 },
      { title: 'opertype', label: '操作', width: 80 },
      { title: 'operdate', label: '日期', dataType: 'date', sortable, width: 100 },
      { title: 'opertime', label: '时间', sortable, width: 90 },
      { title: 'opername', label: '操作人', sortable, width: 100 },
      { title: 'remark', label: '备注', width: 220 },
    ]),
    ...pagedQuery<{ fundacct: string }, never>({
      clock: host.clock,
      form: {
        fields: [
          {
            ...{
              name: 'fundacct',
              label: '账户',
              kind: 'tree',
              value: choices()[0]?.value ?? '',
              required: '请选择账户',
            },
            props: () => ({ options: choices(), placeholder: '8位资金账户/产品名称' }),
          },
        ],
      },
      question:
        ({ fundacct }) =>
        async () => {
          const params = { fundacct: Number(fundacct) };
          const [rows = []] = await tablesOf(host, ADMIN_PAGE_LBM.ACCOUNT_STEPS_QUERY, params);
          return { rows: rows.map((row, at) => ({ ...row, kid: String(at + 1) })), total: rows.length };
        },
    }),
    values: { opertime: (row) => timeOf(row['opertime']) },
    cellClass: () => 'white text-left',
    filters: [],
    sort: [],
    empty: '该账户没有冻结或解冻记录',
  };
}
