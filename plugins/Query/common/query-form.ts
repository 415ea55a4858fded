import {
  type AccountSelection,
  type AskPage,
  type Clock,
  type Form,
  noAccounts,
  pagedQuery,
  type SpecOf,
  shiftDay,
  sideOf,
} from '@ob/trade';
import { type CheckHost, createValidator, pickRules, type RuleKey } from './query-checks';

/** Each belongs to one or two screens, which describe the field themselves: `oneOf`, `choiceOf`. */
export interface OwnValues {
  /** Algorithms by their codes; '0' is none. */
  strategies: readonly string[];
  /** What is summed up together. */
  sumtype: string;
  username: string;
  /** '' is any of these three. */
  orgid: string;
  action: string;
  risk_id: string;
}

/** What users choose before they ask. Every screen takes the fields that it needs; the others stay as they begin. */
export interface QueryValues extends Partial<OwnValues> {
  funds: AccountSelection;
  /** One day, YYYYMMDD. */
  date: string;
  dates: { begin: string; end: string };
  /** Of today alone. */
  intraday: boolean;
  /** '' is any; nothing stands there while one is typed. */
  input_stock: { readonly market: string; readonly stkcode: string } | '' | undefined;
  /** The same of what isn't listed, and in no list to choose from. */
  code?: string;
  /** None is all. */
  market: readonly string[];
  /** Whether it is about what accounts hold. It is where users can't choose that. */
  related?: boolean;
  /** Settings of how dividends are paid are left out. */
  has_dividend_way?: boolean;
  /** Dividends are left out. */
  omitdividend?: boolean;
  /** Types or states of what is looked for, as the screen calls them. None is all. */
  kinds: readonly string[];
  /** One account, where the firm is asked about no more. */
  projectid?: string | number | undefined;
  /** The number of an order. '' is any. */
  entrust_no?: string;
  /** Only orders that can still be taken back. */
  order_query_condition?: boolean;
}

/** With the day that was today when it was asked. */
type Dated = QueryValues & { readonly today?: string };

export interface QueryFormHost extends CheckHost {
  readonly clock: Pick<Clock, 'now'>;
}

/** Those that are the same wherever they are asked for. */
type CommonField = Exclude<keyof QueryValues, keyof OwnValues>;
export type QueryField = SpecOf<QueryValues, Form<QueryValues>>;

const beginning: QueryValues = {
  ...{ funds: noAccounts, date: '', dates: { begin: '', end: '' }, intraday: false, input_stock: '' },
  ...{ market: [], kinds: [] },
};

const isOfToday = (form: Form<QueryValues>) => form.has('intraday') && form.$('intraday').value;
const isOfNobody = (form: Form<QueryValues>) => form.has('related') && !form.$('related').value;

/** The latest one that is over. */
export function lastTradeDay({ isTradeDay, businessDate }: CheckHost): string {
  const today = businessDate();
  // no exchange closes for longer
  for (let days = 1; days <= 60; days++) {
    const day = shiftDay(today, -days);
    if (isTradeDay(day)) return day;
  }
  return '';
}

function fieldsOf(host: QueryFormHost): { readonly [N in CommonField]-?: QueryField & { name: N } } {
  const last = lastTradeDay(host);
  return {
    funds: { name: 'funds', label: '账户', kind: 'selection', value: noAccounts, hidden: isOfNobody },
    date: { name: 'date', label: '查询日期', kind: 'date', value: last, disabled: isOfToday },
    dates: datesFrom(last, last),
    intraday: { name: 'intraday', label: '查询当日', kind: 'check', value: false },
    input_stock: {
      ...{ name: 'input_stock', label: '证券', kind: 'security', value: '', props: { placeholder: '全部证券' } },
      // half a code must not ask for all
      validators: [(stock) => stock === undefined && '请从列表中选择证券'],
    },
    code: {
      ...{ name: 'code', label: '证券代码', value: '', props: { placeholder: '全部证券' } },
      validators: [(code) => !/^\w*$/.test(code ?? '') && '证券代码只有字母和数字'],
    },
    market: { name: 'market', label: '交易市场', kind: 'choices', value: [], props: { placeholder: '全部市场' } },
    related: { name: 'related', label: '关联账户', kind: 'check', value: false },
    has_dividend_way: { name: 'has_dividend_way', label: '不看分红方式设置', kind: 'check', value: true },
    omitdividend: { name: 'omitdividend', label: '不看分红', kind: 'check', value: false },
    kinds: { name: 'kinds', label: '类型', kind: 'choices', value: [], props: { placeholder: '全部' } },
    projectid: { name: 'projectid', label: '账户', kind: 'account', value: undefined },
    entrust_no: {
      ...{ name: 'entrust_no', label: '委托编号', value: '', props: { placeholder: '全部委托' } },
      validators: [(number) => !/^\d*$/.test(number ?? '') && '委托编号只有数字'],
    },
    order_query_condition: { name: 'order_query_condition', label: '仅可撤委托', kind: 'check', value: false },
  };
}

/** Days, of which another system has the earlier ones: the user is told from which day on. */
export const splitDates = (host: QueryFormHost & { splitDate(): string }): QueryField => ({
  ...fieldsOf(host).dates,
  ...{ kind: 'splitDates', props: () => ({ splitDate: host.splitDate() }) },
  // half of them would look like all
  validators: [(dates: QueryValues['dates']) => sideOf(dates, host.splitDate()) === 'across' && '请选择正确的日期区间'],
});

/** A range that begins with these days. */
export const datesFrom = (begin: string, end: string) =>
  ({ name: 'dates', label: '日期', kind: 'dates', value: { begin, end }, disabled: isOfToday }) as const;

/** The same for which none is no answer: it begins with all of them. */
export function wholeChoiceOf(...[name, label, captions]: Parameters<typeof choiceOf>): QueryField {
  const choice = choiceOf(name, label, captions);
  return {
    ...choice,
    value: Object.keys(captions),
    props: { ...choice.props, placeholder: `请选择${label}` },
  } as QueryField;
}

/** A choice of some, none of which stands for all of them. */
export const choiceOf = (
  name: 'market' | 'kinds' | 'strategies',
  label: string,
  captions: Readonly<Record<string, string>>,
): QueryField => ({
  ...{ name, label, kind: 'choices', value: [] },
  props: {
    placeholder: `全部${label}`,
    options: Object.entries(captions).map(([value, caption]) => ({ value, label: caption })),
  },
});

/** One of these. An observable record of captions may come later than its field. */
export const oneOf = (
  name: 'sumtype' | 'orgid' | 'action' | 'risk_id',
  label: string,
  captions: () => Readonly<Record<string, string>>,
  value = '',
): QueryField => ({
  ...{ name, label, kind: 'select', value },
  props: () => ({ options: Object.entries(captions()).map(([code, caption]) => ({ value: code, label: caption })) }),
});

/** What isn't asked stays as it begins. */
export const questionOf = (values: Partial<QueryValues>): Dated => ({ ...beginning, ...values });

/** Which securities it is about. One that was chosen is of one market, and others have some of the same code. */
export const securitiesOf = ({ market, input_stock }: Pick<QueryValues, 'market' | 'input_stock'>) => ({
  markets: input_stock ? input_stock.market : market.join(),
  stkcode: input_stock ? input_stock.stkcode : '',
});

export interface AskedQuery<Next> {
  /** In their order. */
  readonly fields: readonly (CommonField | QueryField)[];
  /** In the order in which users are told of them. */
  readonly rules: readonly RuleKey[];
  /** Asks for one page after the other. Some systems want to know that all of them go into a file. */
  question(values: QueryValues, isForFile: boolean): AskPage<Next>;
  /** Which day is told as today's, where that isn't always the one that it is. */
  dayOfNow?(): string;
}

/** The form above a list and the source below it: a screen says only which fields, which rules and which pages. */
export function askedQuery<Next>(
  host: QueryFormHost,
  { fields, rules, question, dayOfNow = () => host.businessDate() }: AskedQuery<Next>,
) {
  const known = fieldsOf(host);
  const checks = pickRules(rules);
  const validator = createValidator(checks, host);
  const accounts = createValidator(
    checks.filter(({ errorField }) => errorField === 'funds'),
    host,
  );
  const isOfThePast = rules.some((rule) => rule === '查询日期小于当天' || rule === '结束日期小于当天');
  const names = new Set(fields.map((field) => (typeof field === 'string' ? field : field.name)));
  const query = pagedQuery<QueryValues, Next>({
    clock: host.clock,
    form: { fields: fields.map((field) => (typeof field === 'string' ? known[field] : field)) },
    refusal: (values) => validator.getResult(questionOf(values)),
    // what isn't about days that were over when it was asked has gone on since, whether they are over by now or not
    isMoving: (values) => !isOfThePast || values.intraday,
    question(values, isForFile) {
      const today = host.businessDate();
      const asked = asOfThen(questionOf(values), dayOfNow());
      // accounts can go while their list stays, and the firm would take nobody for everybody
      const { funds } = accounts.getResult(asked);
      if (funds) return () => Promise.reject(new Error(funds));
      const ask = question(asked, isForFile);
      if (!asked.intraday) return ask;
      return async (next) => {
        // the firm would go on with the new day's
        if (host.businessDate() !== today) throw new Error('已是新的交易日，请重新查询');
        return ask(next);
      };
    },
  });
  const askedFor = (values: object) => {
    const { intraday, today = '', date, dates } = questionOf(values);
    if (intraday) return `当日 ${today}`;
    return names.has('dates') ? `${dates.begin} - ${dates.end}` : names.has('date') ? date : '';
  };
  const whatIsToday = (values: Partial<QueryValues>) => (values.intraday ? { today: dayOfNow() } : {});
  return {
    ...query,
    query: (ask: (values: object) => void) => query.query((values) => ask({ ...values, ...whatIsToday(values) })),
    askedFor,
    beginsIn: 'funds',
  };
}

/** Once another day has begun, what was asked of today is about a day that is over: its next pages and its file, too. */
function asOfThen(asked: Dated, now: string): QueryValues {
  const { intraday, today } = asked;
  if (!intraday || !today || today === now) return asked;
  return { ...asked, intraday: false, date: today, dates: { begin: today, end: today } };
}
