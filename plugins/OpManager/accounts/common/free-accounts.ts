import { columnTable, type ListDescription, numberOf, PB_LBM, pagedQuery, type TradeRow, textOf } from '@ob/trade';
import type { Choice } from '../../common/record-rows';
import type { OpAnswer } from '../../common/risk-base-store';
import { RecordEdit, type ScreenHost, tablesOf } from '../../common/screen-store';

// Accounts whose trading password the firm keeps: agents trade them without it.

export interface FreeAccountHost extends ScreenHost {
  readonly orgs: () => readonly Choice[];
  account(projectid: unknown): TradeRow | undefined;
  accounts(): readonly TradeRow[];
  /** The organisation of a product. */
  fundOrganisation(fundid: unknown): string;
  dict(name: string, code: unknown): string;
  /** The cipher text of a password; '' when that fails. */
  protect(password: string): Promise<string>;
}

/** The dictionary of counters, where it has no name of its own. */
const COUNTERS = '50028';

const nameOf = (account: TradeRow | undefined) =>
  account ? `${textOf(account['fundname'])}/${textOf(account['projectname'])}` : '';
/** What keeps an account, in the words of the firm. */
const counterOf = (host: FreeAccountHost, { pathtype }: TradeRow) =>
  host.dict('pathtype', pathtype) || host.dict(COUNTERS, pathtype) || textOf(pathtype);
const stateName = (code: unknown) => (textOf(code) === '0' ? '正常' : '冻结');

/** 93005 is 09:30:05, and 0 is midnight. */
export function timeOf(value: unknown): string {
  const digits = textOf(value);
  return digits && digits.padStart(6, '0').replace(/^(\d\d)(\d\d)(\d\d)$/, '$1:$2:$3');
}

interface Asked {
  orgid: readonly string[];
  fundacct: readonly string[];
}

const sortable = true;
const columns = columnTable([
  { title: 'operation', label: '操作', width: 100, isDrawn: true },
  { title: 'orgid_label', label: '机构', sortable, width: 170 },
  { title: 'PBAccout', label: 'Ombrel账户', sortable, width: 200 },
  { title: 'status_format', label: 'Ombrel账户状态', sortable, sortMapping: 'status', width: 120 },
  { title: 'exfundacct', label: '柜台资金账号', sortable, width: 120 },
  { title: 'pathtype_format', label: '资金账号所属柜台', sortable, sortMapping: 'pathtype', width: 130 },
  { title: 'mm_status_format', label: '免密账号状态', sortable, sortMapping: 'mm_status', width: 110 },
  { title: 'remark', label: '备注', sortable, width: 140 },
  { title: 'mm_upd_operid', label: '最后修改人', sortable, width: 90 },
  { title: 'mm_upd_date', label: '最后修改日期', sortable, width: 100 },
  { title: 'mm_upd_time', label: '最后修改时间', sortable, width: 100 },
]);
const states = new Set(['status_format', 'mm_status_format']);

/** Those that stand for an account that this terminal knows, with what it is called. */
export function knownAccounts(host: FreeAccountHost, rows: readonly TradeRow[]): TradeRow[] {
  const orgs = new Map(host.orgs().map(({ value, label }) => [Number(value), label]));
  return rows.flatMap((row) => {
    const account = host.account(row['projectid']);
    const orgid_label = orgs.get(Number(row['orgid']));
    if (!account || orgid_label === undefined) return [];
    return [{ ...row, kid: textOf(row['fundacct']), orgid_label, PBAccout: nameOf(account) }];
  });
}

export function freeAccountList(host: FreeAccountHost, operations: (row: TradeRow) => object): ListDescription {
  const accountsOf = (orgs: readonly string[]) =>
    host
      .accounts()
      .filter(({ fundid }) => !orgs.length || orgs.includes(host.fundOrganisation(fundid)))
      .map((account) => ({ value: textOf(account['fundacct']), label: nameOf(account) }));
  return {
    name: 'free-accout-gird',
    columns,
    ...pagedQuery<Asked, never>({
      clock: host.clock,
      form: {
        fields: [
          {
            ...{ name: 'orgid', label: '机构', kind: 'choices', value: [] },
            props: { options: host.orgs(), placeholder: '全部机构' },
          },
          {
            ...{ name: 'fundacct', label: 'Ombrel账户', kind: 'choices', value: [] },
            props: (form) => ({ options: accountsOf(form.$('orgid').value), placeholder: '全部账户' }),
          },
        ],
        // accounts of other organisations would be asked for unseen
        observers: [{ of: ['orgid'], run: (form) => form.set({ fundacct: [] }) }],
      },
      question:
        ({ orgid, fundacct }) =>
        async () => {
          const params = { action: 'Q', orgid: orgid.join(), fundacct: fundacct.join() };
          const [rows = []] = await tablesOf(host, PB_LBM.CMBL_LOGINNOPASSWD, params);
          const known = knownAccounts(host, rows);
          return { rows: known, total: known.length };
        },
    }),
    values: {
      operation: (row) => row,
      status_format: (row) => stateName(row['status']),
      mm_status_format: (row) => stateName(row['mm_status']),
      pathtype_format: (row) => counterOf(host, row),
      mm_upd_date: (row) => numberOf(row['mm_upd_date']) || '',
      mm_upd_time: (row) => timeOf(row['mm_upd_time']),
    },
    drawings: { operation: (view) => operations(view['operation'] as TradeRow) },
    cellClass: (field, row) => (states.has(field) && row[field] === '冻结' ? 'red text-left' : 'white text-left'),
    filters: [],
    sort: [],
    empty: '没有免密账号',
  };
}

/** Accounts that may be added. Throws why they can't be told. */
export async function offeredAccounts(host: FreeAccountHost): Promise<readonly TradeRow[]> {
  const [rows = []] = await tablesOf(host, PB_LBM.CMBL_LOGINNOPASSWD, { action: 'B' });
  const order = (row: TradeRow) => [numberOf(host.account(row['projectid'])?.['fundid']), numberOf(row['projectid'])];
  return knownAccounts(host, rows).toSorted((one, other) => {
    const [a, b] = [order(one), order(other)];
    return a[0]! - b[0]! || a[1]! - b[1]!;
  });
}

interface FreeAccountForm {
  organName: string;
  PBAccout: string;
  accout_status: string;
  ex_accout: string;
  counter: string;
  password: string;
}

/** Keeps the password of an account: one of those that are offered, or the one of the row again. */
export function freeAccountEdit(host: FreeAccountHost, offered: readonly TradeRow[], row?: TradeRow) {
  const accounts = row ? [row] : offered;
  const chosen = (fundacct: string) => accounts.find((one) => textOf(one['fundacct']) === fundacct);
  const orgs = host.orgs().filter(({ value }) => accounts.some(({ orgid }) => Number(orgid) === Number(value)));
  const first = row && orgs[0] ? orgs[0].value : '';
  const facts = (fundacct: string) => {
    const account = chosen(fundacct);
    return {
      accout_status: account ? stateName(account['status']) : '',
      ex_accout: textOf(account?.['exfundacct']),
      counter: account ? counterOf(host, account) : '',
    };
  };
  const begun = facts(textOf(row?.['fundacct']));
  const told = { kind: 'text', readOnly: true } as const;
  return new RecordEdit<FreeAccountForm>({
    fields: [
      {
        ...{ name: 'organName', label: '机构', kind: 'select', value: first, required: '请选择机构' },
        ...{ disabled: Boolean(row), props: { options: orgs, empty: '没有可新增免密账号的机构' } },
      },
      {
        ...{ name: 'PBAccout', label: 'Ombrel账户', kind: 'select', value: textOf(row?.['fundacct']) },
        ...{ required: '请选择Ombrel账户', disabled: Boolean(row) },
        props: (form) => ({
          options: accounts
            .filter(({ orgid }) => Number(orgid) === Number(form.$('organName').value))
            .map(({ fundacct, PBAccout }) => ({ value: textOf(fundacct), label: textOf(PBAccout) })),
          empty: '请先选择机构',
        }),
      },
      { name: 'accout_status', label: 'Ombrel账户状态', value: begun.accout_status, ...told },
      { name: 'ex_accout', label: '柜台资金账号', value: begun.ex_accout, ...told },
      { name: 'counter', label: '资金账号所属柜台', value: begun.counter, ...told },
      {
        ...{ name: 'password', label: '免密交易密码', kind: 'text', required: '请输入免密交易密码' },
        props: { type: 'password', autoComplete: 'new-password', maxLength: 32, autoFocus: Boolean(row) },
      },
    ],
    observers: [
      { of: ['organName'], run: (form) => form.set({ PBAccout: '' }) },
      { of: ['PBAccout'], run: (form) => form.set(facts(form.$('PBAccout').value)) },
    ],
    record: {},
    async save(_changes, { organName: orgid, PBAccout: fundacct, password }) {
      // only its cipher text leaves the form
      const mm_trdpwd = await host.protect(password).catch(() => '');
      if (!mm_trdpwd) return refusal('密码加密失败，未保存，请重试');
      return host.ask(PB_LBM.CMBL_LOGINNOPASSWD, { action: row ? 'U' : 'A', fundacct, mm_trdpwd, orgid }, false);
    },
  });
}

const refusal = (errmsg: string): OpAnswer => ({ errcode: -1, errmsg, results: [], isUnknown: false });
