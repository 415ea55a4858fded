import {
  type AccountSelection,
  accountBusiFlag,
  accountsOf,
  countAccounts,
  isDay,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { QueryValues } from './query-form';

// What speaks against a question before it is asked. A screen names the rules that hold for it, in the order in which its users
// are told of them: the first that fails is the one.

export interface CheckHost {
  /** The accounts that the user may look at. */
  assets(): readonly TradeRow[];
  /** So many may be asked about at once. */
  mostAccounts(): number;
  isTradeDay(day: string): boolean;
  /** YYYYMMDD. */
  businessDate(): string;
}

export interface ValidationRule {
  readonly errorField: keyof QueryValues;
  /** What is wrong, in words for the user. Anything else is fine. */
  fault(values: QueryValues, host: CheckHost): string | false;
}

const ofAccounts = (fault: (funds: AccountSelection, host: CheckHost) => string | false): ValidationRule => ({
  errorField: 'funds',
  fault: ({ funds, related }, host) => related !== false && fault(funds, host),
});
/** Of the one day that is asked about. Today needs none. */
const ofDay = (fault: (day: string, host: CheckHost) => string | false): ValidationRule => ({
  errorField: 'date',
  fault: ({ date, intraday }, host) => !intraday && fault(date, host),
});
const ofDays = (fault: (days: QueryValues['dates'], host: CheckHost) => string | false): ValidationRule => ({
  errorField: 'dates',
  fault: ({ dates, intraday }, host) => !intraday && fault(dates, host),
});

const isOnCredit = ({ busiflag }: TradeRow) => busiflag === accountBusiFlag.credit;

/** Between two days as YYYYMMDD. */
const YEAR = 10_000;

const queryRules = {
  // accounts that aren't there any more leave nobody, which the firm would take for all
  资金账户不为空: ofAccounts(
    (funds, host) =>
      !funds.accountMode && !accountsOf(funds, 'projectid', host.assets()).length && '请选择需查询的资金账户',
  ),
  客户编号不为空: ofAccounts(({ accountMode, custids }, host) => {
    if (!accountMode) return false;
    if (!custids.length) return '请选择需查询的客户编号';
    // the firm would take none for all
    return !accountsOf({ accountMode, custids, projectids: [] }, 'projectid', host.assets()).length && '该客户没有账户';
  }),
  账户选择不超过100: ofAccounts((funds, host) => {
    const most = host.mostAccounts();
    return countAccounts(funds, host.assets()) > most && `选择总数不能超过${most}个`;
  }),
  // by what the firm says of an account
  两融账户不为空: ofAccounts((funds, host) => {
    const isChosen = accountsOf(funds, 'projectid', host.assets().filter(isOnCredit)).length > 0;
    return !isChosen && '所选账户中没有两融账户';
  }),
  // accounts without a customer aren't asked about with others' customers
  持仓账户不超过100: ofAccounts((funds, host) => {
    const most = host.mostAccounts();
    return accountsOf(funds, 'projectid', host.assets()).length > most && `选择总数不能超过${most}个`;
  }),
  查询日期不为空: ofDay((day) => !day && '请输入查询日期'),
  查询日期格式: ofDay((day) => !isDay(day) && '请输入正确格式日期YYYYMMDD'),
  查询日期为交易日: ofDay((day, host) => !host.isTradeDay(day) && '查询日期必须为交易日期'),
  查询日期小于当天: ofDay((day, host) => day >= host.businessDate() && '请输入小于当天的查询日期'),
  持仓日期格式: ofDay((day) => !isDay(day) && '请输入对应的查询日期'),
  持仓日期为交易日: ofDay((day, host) => !host.isTradeDay(day) && '查询日期为交易日'),
  起止日期不为空: ofDays(({ begin, end }) => !(isDay(begin) && isDay(end)) && '请选择查询日期'),
  开始日期有效: ofDays(({ begin }) => !isDay(begin) && '请输入对应的开始查询日期'),
  结束日期有效: ofDays(({ end }) => !isDay(end) && '请输入对应的结束查询日期'),
  起始日期不大于结束日期: ofDays(({ begin, end }) => begin > end && '起始日期大于结束日期，请检查'),
  日期区间有效: ofDays(({ begin, end }) => !(isDay(begin) && isDay(end)) && '请输入对应的查询日期区间'),
  日期范围不超过一年: ofDays(({ begin, end }) => Number(end) - Number(begin) > YEAR && '日期范围不能超过一年'),
  日期不超过当天: ofDays(
    ({ begin, end }, host) =>
      (begin > host.businessDate() || end > host.businessDate()) && '请输入不超过当天的查询日期',
  ),
  日期范围不超过365天: ofDays(({ begin, end }) => Number(end) - Number(begin) > YEAR && '查询的日期范围不能超过365天'),
  结束日期不小于开始日期: ofDays(({ begin, end }) => end < begin && '结束日期应大于等于开始日期'),
  结束日期小于当天: ofDays(({ end }, host) => end >= host.businessDate() && '请输入小于当天的查询日期'),
  日期区间不超过1年: ofDays(
    ({ begin, end }) => Math.abs(Number(end) - Number(begin)) > YEAR && '查询的数据日期范围不能超过1年',
  ),
  账户不为空: { errorField: 'projectid', fault: ({ projectid }) => !textOf(projectid) && '请选择需查询的账户信息' },
  市场范围不为空: { errorField: 'market', fault: ({ market }) => !market.length && '请选择所需查询的市场范围' },
  算法类型不为空: {
    errorField: 'strategies',
    fault: ({ strategies }) => !strategies?.length && '请选择需查询的算法类型',
  },
  汇总方式不为空: { errorField: 'sumtype', fault: ({ sumtype }) => !sumtype && '请选择需查询的汇总方式' },
  委托方向不为空: { errorField: 'kinds', fault: ({ kinds }) => !kinds.length && '请选择所需查询的委托方向' },
  基金状态不为空: { errorField: 'kinds', fault: ({ kinds }) => !kinds.length && '请选择需查询的基金状态' },
  委托状态不为空: { errorField: 'kinds', fault: ({ kinds }) => !kinds.length && '请选择所需查询的委托状态' },
  申赎状态不为空: { errorField: 'kinds', fault: ({ kinds }) => !kinds.length && '请选择需查询的申赎状态' },
} as const satisfies Readonly<Record<string, ValidationRule>>;

export type RuleKey = keyof typeof queryRules;

export const accountRules = ['资金账户不为空', '客户编号不为空', '账户选择不超过100'] as const satisfies RuleKey[];

/** Of days that are over; today is asked about by itself. */
export const dateRules = ['起止日期不为空', '起始日期不大于结束日期', '结束日期小于当天'] as const satisfies RuleKey[];

/** For instructions, orders and trades of any day. */
export const detailQueryChecks = [
  ...(['日期区间有效', '日期范围不超过一年', '起始日期不大于结束日期', '结束日期小于当天'] as const),
  ...(['资金账户不为空', '客户编号不为空', '市场范围不为空', '账户选择不超过100'] as const),
] as const satisfies RuleKey[];

/** For questions about securities, by what they ask for. Days on which something is to be paid may lie ahead. */
export const infoQueryRules = (
  { isDated, isOfAccounts, state }: { isDated?: boolean; isOfAccounts?: boolean; state?: '基金状态' | '申赎状态' },
  isAhead = false,
): RuleKey[] => [
  ...(isDated ? (['开始日期有效', '结束日期有效', '起始日期不大于结束日期'] as const) : []),
  ...(isDated && !isAhead ? (['结束日期小于当天'] as const) : []),
  ...(isOfAccounts ? accountRules : []),
  ...(state ? (['市场范围不为空', `${state}不为空`] as const) : []),
];

export const pickRules = (keys: readonly RuleKey[]): ValidationRule[] => keys.map((key) => queryRules[key]);

/** The first rule that fails, as its field and what it says; an empty record when all hold. */
export function createValidator(strategies: readonly ValidationRule[], host: CheckHost) {
  return {
    getResult(values: QueryValues): Partial<Record<keyof QueryValues, string>> {
      for (const { errorField, fault } of strategies) {
        const text = fault(values, host);
        if (text) return { [errorField]: text };
      }
      return {};
    },
  };
}
