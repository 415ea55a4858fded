import {
  type AskPage,
  accountValues,
  businessProps,
  cellClassOf,
  formatSecondToTime,
  type ListDescription,
  mul,
  numberOf,
  type RowAccount,
  type SharedFilterKey,
  type TradeRow,
  textOf,
  type ValueOf,
} from '@ob/trade';
import { accountRules, dateRules } from '../../common/query-checks';
import { type AskedQuery, askedQuery, splitDates } from '../../common/query-form';
import type { FlowHost, FlowQuestion } from './flow-pages';

// What all lists of flows have in common: accounts and days to ask about, amounts that count, and their sums.

type Column = ListDescription['columns'][number];

export interface FlowDescription<Next> extends Partial<Omit<ListDescription<SharedFilterKey>, 'source' | 'query'>> {
  readonly name: string;
  /** Of the screen and its file. */
  readonly title: string;
  readonly columns: readonly Column[];
  readonly question: FlowQuestion<Next>;
  /** Which days can be asked about: any, either side of the split, or none. */
  readonly days?: 'any' | 'split' | 'none';
  /** One security can be asked about. */
  readonly hasStock?: boolean;
  /** What is added up, in yuan: captions by field. */
  readonly summed?: Readonly<Record<string, string>>;
  /** Of those that are told in the money of an exchange: how many yuan one of it is. */
  readonly yuanFor?: Readonly<Record<string, (row: TradeRow) => number>>;
  /** Fields without a value show a dash. */
  readonly hasDashes?: boolean;
}

export function flowList<Next>(host: FlowHost, flow: FlowDescription<Next>): ListDescription<SharedFilterKey> {
  const { title, question, days = 'any', hasStock, summed = {}, yuanFor = {}, hasDashes, ...own } = flow;
  const { columns } = own;
  const counted = new Set(columns.filter(({ dataType }) => dataType === 'number').map(({ title: field }) => field));
  const fields: AskedQuery<Next>['fields'] = [
    'funds',
    ...(days === 'none' ? [] : ([days === 'split' ? splitDates(host) : 'dates', 'intraday'] as const)),
    ...(hasStock ? (['input_stock'] as const) : []),
  ];
  return {
    ...askedQuery<Next>(host, {
      fields,
      rules: [...(days === 'none' ? [] : dateRules), ...accountRules],
      question: (values, isForFile) => withAccounts(host, question(host, values, isForFile)),
    }),
    cellClass: cellClassOf(columns),
    ...(hasDashes && { adjust: dashes(columns) }),
    ...{ filters: [], sort: [], title, empty: `没有${title}记录`, exportName: title },
    sums: {
      ...Object.fromEntries(
        Object.keys(summed).map((field) => [field, (row: TradeRow) => inYuan(row, field, yuanFor[field])]),
      ),
      [FOREIGN]: (row) => (isForeign(row) ? 1 : 0),
    },
    totals: [
      ...Object.entries(summed).map(([sum, label]) => ({ label, sum, decimals: counted.has(sum) ? 0 : 2 })),
      { label: '未计入合计的外币记录', sum: FOREIGN, needs: FOREIGN },
    ],
    ...own,
    values: { ...accountValues(host), ...amounts(columns), ...own.values },
  };
}

/** Counters know an account by their own number alone. Several products may have one in common: it is told as theirs. */
export function withAccounts<Next>(host: FlowHost, ask: AskPage<Next>): AskPage<Next> {
  return async (next) => {
    const page = await ask(next);
    const owners = new Map<string, RowAccount[]>();
    for (const account of host.accounts()) {
      const number = textOf(account.exfundacct);
      if (number) owners.set(number, [...(owners.get(number) ?? []), account]);
    }
    const known = (row: TradeRow): TradeRow => {
      const [owner, ...others] = owners.get(textOf(row['fund_account'])) ?? [];
      if (textOf(row['projectid']) || !owner) return row;
      if (!others.length) return { ...row, projectid: owner.projectid };
      const all = (name: 'fundname' | 'projectname') =>
        [...new Set([owner, ...others].map((one) => textOf(one[name])))].join('、');
      const { custid, exfundacct } = owner;
      return { ...row, custid, exfundacct, fundname: all('fundname'), projectname: all('projectname') };
    };
    return { ...page, rows: page.rows.map(known) };
  };
}

const isAmount = ({ dataType }: Column) => dataType === 'money' || dataType === 'number';

/** What the firm has no number for counts as 0. */
export function amountOf(value: unknown): number {
  const number = numberOf(value);
  return Number.isFinite(number) ? number : 0;
}

/** Counts rows in other currencies: added to yuan they would make a sum of nothing. */
const FOREIGN = 'foreign';
/** Exchanges have their own codes for it. Where no currency is told, there is no other. */
const yuan = new Set(['', '0', 'RMB', 'CNY']);
const isForeign = ({ money_type }: TradeRow) => !yuan.has(textOf(money_type));

function inYuan(row: TradeRow, field: string, yuanFor?: (row: TradeRow) => number): number {
  if (isForeign(row)) return 0;
  const [amount, rate] = [amountOf(row[field]), yuanFor?.(row) ?? 1];
  return rate === 1 ? amount : mul(amount, rate);
}

const amounts = (columns: readonly Column[]): Record<string, ValueOf> =>
  Object.fromEntries(columns.filter(isAmount).map(({ title }) => [title, (row) => amountOf(row[title])]));

function dashes(columns: readonly Column[]) {
  const fields = columns.map(({ title }) => title);
  return (view: TradeRow): TradeRow =>
    Object.fromEntries(fields.filter((field) => textOf(view[field]) === '').map((field) => [field, '-']));
}

const businessColours = new Map(Object.values(businessProps).map(({ text, color }) => [text, color]));

/** Purchases and sales have the colours of their orders. What was booked by itself goes by what it brought. */
export function businessColour({ business_name, occur_balance }: TradeRow): string {
  return businessColours.get(textOf(business_name)) ?? (amountOf(occur_balance) < 0 ? 'green' : 'red');
}

/** In groups of four. */
export const clientNumber = (row: TradeRow): string => textOf(row['client_id']).replace(/(.{4})(?=.)/g, '$1 ');

/** A time of day that is told as a number. */
export const time =
  (field: string): ValueOf =>
  (row) =>
    formatSecondToTime(textOf(row[field]));

/** The caption of a code in one of the firm's dictionaries, or the code itself. */
export const named =
  (host: FlowHost, dictionary: string, field: string): ValueOf =>
  (row) =>
    host.dict(dictionary, textOf(row[field])) || textOf(row[field]);
