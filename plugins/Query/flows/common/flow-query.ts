import { type AccountChoice, type FormSpec, formatDate, textOf } from '@ob/trade';

// What users choose of all flows of accounts: which accounts, and which days.

export interface FlowQuery {
  accounts: readonly AccountChoice[];
  dates: { begin: string; end: string };
  /** Of today alone. */
  intraday: boolean;
}

export interface FlowHost {
  /** Of all accounts that the user may look at. */
  accountIds(): readonly string[];
  /** So many accounts may be asked about at once. */
  mostAccounts(): number;
}

/** Every flow asks for one more page than this many rows fill. */
export const PAGE_SIZE = 100;
const ALL = '-1';
const DAYS = 30;

export function flowForm(host: FlowHost, today = new Date()): Omit<FormSpec<FlowQuery>, 'onSubmit'> {
  const begin = new Date(today);
  begin.setDate(begin.getDate() - DAYS);
  return {
    fields: [
      {
        name: 'accounts',
        label: '账户',
        kind: 'accounts',
        value: [],
        required: '账户信息不为空',
        validators: [
          (accounts) => {
            const most = host.mostAccounts();
            return accountsOf(accounts, host).length > most && `选择总数不能超过${most}个`;
          },
        ],
      },
      {
        name: 'dates',
        label: '日期',
        kind: 'dates',
        value: { begin: formatDate('yyyyMMdd', begin), end: formatDate('yyyyMMdd', today) },
        disabled: (form) => form.$('intraday').value,
        validators: [
          ({ begin, end }) => (!begin || !end) && '请选择日期',
          ({ begin, end }) => begin > end && '开始日期不能大于结束日期',
        ],
      },
      { name: 'intraday', label: '查询当日', kind: 'check', value: false },
    ],
  };
}

/** Their ids, whether they were chosen one by one or all at once. */
export function accountsOf(chosen: FlowQuery['accounts'], host: Pick<FlowHost, 'accountIds'>): readonly string[] {
  const ids = chosen.map(({ value }) => textOf(value));
  return ids.includes(ALL) ? host.accountIds() : [...new Set(ids)];
}
