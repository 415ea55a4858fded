/*
 * Builds the order list and the trade list of quote repos from what the counters of the chosen
 * accounts answer. The question of a list runs `ordersOf` or `matchesOf` once per account; these
 * read pages through `reader`, copy fields from one answer into another with `completed`, and
 * carry the `missing` texts along beside the rows. Rows keep their raw codes and numbers, and
 * `valuesOf` makes the shown text from them, so filters, sums and cell colours work on the codes.
 * Nothing is remembered from one question to the next.
 */
import {
  accountValues,
  allPages,
  answerRows,
  counterFunction,
  counterParams,
  div,
  PBDicts as F,
  formartDate,
  formatPercent,
  formatTimeOfDay,
  type KeptAccount,
  type ListDescription,
  numberOf,
  quoteRepoOrderColumns,
  type RowHost,
  type SharedFilterKey,
  type TradeRow,
  textOf,
  type ValueOf,
} from '@ob/trade';
import { type CounterHost, chosenAccounts } from '../../common/counter-query';
import { type Answered, everyAccount } from '../../common/every-account';
import { detailQueryChecks } from '../../common/query-checks';
import { askedQuery, type QueryValues, wholeChoiceOf } from '../../common/query-form';
import { clientNumber } from '../../flows/common/flow-list';
import { statusColours } from '../../outside/common/hts-day';

// Orders and trades of quote repos, as the counters of accounts tell them. No function says all of a trade: each row is completed
// from the others. The first day is called `start_date` here and `begin_date` there, by one function even both: that is how each question
// is known to the counters.

export interface QuoteRepoHost extends CounterHost, RowHost {
  /** Captions of one of the firm's dictionaries, by code. */
  codesOf(dictionary: string): Readonly<Record<string, string>>;
}

const STATES = '203018';
const SIDES = '203003';
/**
 * Both the size asked for and the test for the last page, so the two have to stay one number.
 */
const PAGE = 1000;
/**
 * The numbers go out as `businessid`; the names also begin each row's `kid`, which keeps rows of
 * different functions apart.
 */
const functions = { orders: 332620, pastOrders: 339601, matches: 332705, pastMatches: 339603 } as const;
type Source = keyof typeof functions;

/** What one account's counter has of it. */
function reader({ ask }: QuoteRepoHost, account: KeptAccount, { input_stock }: QueryValues) {
  const funcid = counterFunction(account);
  const { projectid } = account;
  return async (source: Source, params: TradeRow): Promise<Answered> => {
    // An account without a counter function gives no rows and no `missing` text, so it counts as
    // empty and not as failed.
    if (!funcid) return { rows: [], missing: '' };
    const counters = { stock_code: input_stock ? input_stock.stkcode : '', ...params };
    return allPages(
      async (position_str = '') => {
        // The first page is asked with an empty position, each later one with the position of the
        // last row before it.
        const page = { position_str, request_num: PAGE };
        const question = { businessid: functions[source], counters, page };
        const data = answerRows(await ask(funcid, counterParams(account, question)));
        // positions begin anew with each function, and numbers with each day
        const rows = data.map((row) => ({
          ...row,
          projectid,
          kid: `${source}-${tradeOf(row)}-${textOf(row['position_str'])}`,
        }));
        // 1000 rows lead to another question from the last row's position, 999 end the reading.
        // When exactly 1000 exist, one more question brings an empty page, which ends it too.
        return { rows, next: data.length < PAGE ? undefined : textOf(data.at(-1)?.['position_str']) };
      },
      { from: '' },
    );
  };
}

/**
 * The key by which rows of different functions are matched, such as `20260102-881-1`. The day has
 * to be in it because the same order number comes back on another day.
 */
const tradeOf = (row: TradeRow) =>
  ['init_date', 'fund_account', 'entrust_no'].map((field) => textOf(row[field])).join('-');

/**
 * Each text is told once and empty ones are dropped: '', 'a', 'a' and 'b' become 'a；b', and '' is
 * left when nothing is missing.
 */
const missingOf = (parts: readonly Pick<Answered, 'missing'>[]) =>
  [...new Set(parts.map(({ missing }) => missing))].filter(Boolean).join('；');

/** With fields of the first other row about the same order. */
function completed({ rows, missing }: Answered, others: readonly Answered[], ...fields: readonly string[]): Answered {
  // Local to this call. The order of `others` matters, since the first row found under a key stays
  // and later ones are passed over.
  const known = new Map<string, TradeRow>();
  for (const row of others.flatMap((other) => other.rows)) {
    const key = tradeOf(row);
    if (!known.has(key)) known.set(key, row);
  }
  return {
    rows: rows.map((row) => {
      const other = known.get(tradeOf(row));
      // The copied fields replace the row's own, even by undefined where the other row lacks them.
      // A row without a partner stays as it was, so completing neither drops nor adds rows.
      return other ? { ...row, ...Object.fromEntries(fields.map((field) => [field, other[field]])) } : row;
    }),
    missing: missingOf([{ missing }, ...others]),
  };
}

/**
 * Rows are put one after the other without looking for duplicates.
 */
const together = (...parts: readonly Answered[]): Answered => ({
  rows: parts.flatMap(({ rows }) => rows),
  missing: missingOf(parts),
});

type Read = (host: QuoteRepoHost, account: KeptAccount, values: QueryValues) => Promise<Answered>;

/**
 * The past function's orders lack the end date, so it is taken from their trades; the state is
 * filtered last, here and not by the counters.
 */
const ordersOf: Read = async (host, account, values) => {
  const read = reader(host, account, values);
  const isMeant = ({ entrust_status }: TradeRow) => values.kinds.includes(textOf(entrust_status));
  const { begin: begin_date, end: end_date } = values.dates;
  const all = async () => {
    // The dates of the form aren't sent for the current day.
    if (values.intraday) return read('orders', { query_type: '0' });
    // Neither question needs the other's answer, so both run at once.
    const [recent, past] = await Promise.all([
      read('orders', { query_type: '3', start_date: begin_date, end_date }),
      read('pastOrders', { begin_date, end_date }),
    ]);
    // Without past orders there is nothing to complete, which spares the question about their
    // trades.
    if (!past.rows.length) return together(recent, past);
    // An order with several trades takes the end date of the first one listed; one without trades
    // keeps its row with no end date.
    const ends = completed(past, [await read('pastMatches', { begin_date, end_date })], 'end_date');
    return together(recent, ends);
  };
  const { rows, missing } = await all();
  // `missing` is passed on even if the filter leaves no rows, so an incomplete answer still shows
  // as one.
  return { rows: rows.filter(isMeant), missing };
};

/**
 * The trades are asked first and decide the rows; orders only lend them fields.
 */
const matchesOf: Read = async (host, account, values) => {
  const read = reader(host, account, values);
  if (values.intraday) {
    const matches = await read('matches', { en_entrust_prop: 'QCA,QNE,QNP' });
    // This returns the whole answer and not a bare empty list, because `missing` may say why there
    // are no rows.
    if (!matches.rows.length) return matches;
    return completed(matches, [await read('orders', { query_type: '0' })], 'postpone_flag', 'end_date');
  }
  const { begin, end: end_date } = values.dates;
  const matches = await read('pastMatches', { start_date: begin, end_date });
  if (!matches.rows.length) return matches;
  // Past orders come first because `completed` prefers the earlier answer when both know the same
  // order.
  const orders = await Promise.all([
    read('pastOrders', { begin_date: begin, end_date }),
    read('orders', { query_type: '3' }),
  ]);
  return completed(matches, orders, 'expire_year_rate', 'preend_year_rate');
};

/**
 * What isn't a number counts as 0, so one such row can't turn the whole sum into NaN.
 */
const amountOf = ({ entrust_balance }: TradeRow) => numberOf(entrust_balance) || 0;
/** Shanghai's units are a yuan. */
const quantityOf = (row: TradeRow) => (textOf(row['exchange_type']) === '1' ? amountOf(row) : div(amountOf(row), 100));
/**
 * Without a time the trailing blank is trimmed and the date stands alone.
 */
const moment =
  (field: string): ValueOf =>
  (row) => {
    const time = textOf(row[field]).trim();
    return `${formartDate(textOf(row['init_date']))} ${time && formatTimeOfDay(time, false)}`.trim();
  };
/**
 * An empty rate returns its empty text at once, so it isn't formatted as a percentage.
 */
const rate =
  (field: string): ValueOf =>
  (row) =>
    textOf(row[field]) && formatPercent(numberOf(row[field]), 2);

/**
 * `accountValues` is spread first, so the entries below win where both have the same key.
 */
function valuesOf(host: QuoteRepoHost, time: string): Readonly<Record<string, ValueOf>> {
  // A code the dictionary doesn't know is shown itself, which is better than an empty cell.
  const named = (dictionary: string, field: string) => (row: TradeRow) =>
    host.dict(dictionary, textOf(row[field])) || textOf(row[field]);
  return {
    ...accountValues(host),
    orderdatetime: moment(time),
    ...{ expire_year_rate: rate('expire_year_rate'), preend_year_rate: rate('preend_year_rate') },
    ...{ entrust_prop_S: named(SIDES, 'entrust_prop'), entrust_status_S: named(STATES, 'entrust_status') },
    [F.FN_ORDERQTY]: quantityOf,
    // The dash stands for any other flag or none, as with past orders, which are completed by
    // `end_date` alone.
    postpone_flag: ({ postpone_flag }) => ({ 1: '是', 0: '否' })[textOf(postpone_flag)] ?? '-',
    // 0 and an absent date both give an empty cell.
    end_date: ({ end_date }) => (numberOf(end_date) ? formartDate(textOf(end_date)) : ''),
    [F.FN_ENTRUST_NO]: ({ entrust_no }) => entrust_no,
    [F.FN_CLIENTID_S]: clientNumber,
  };
}

type Columns = ListDescription['columns'];

const widths: Readonly<Record<string, number>> = {
  ...{ orderdatetime: 150, [F.FN_FUNDNAME_PROJECTNAME]: 180, stock_name: 120, entrust_prop_S: 130 },
};
/**
 * Each column is copied, so the shared definitions stay unchanged for other lists. The quantity
 * gets 2 decimals because dividing by 100 can leave some: 12345 becomes 123.45.
 */
const columns: Columns = quoteRepoOrderColumns.map((column) => {
  const width = widths[column.title];
  return { ...column, ...(width && { width }), ...(column.title === F.FN_ORDERQTY && { dataTypeParam: 2 }) };
});
/** A trade has no state, and names what it was as traded. */
const matchColumns = columns
  .filter(({ title }) => title !== 'entrust_status_S')
  .map(({ tooltipProps: _, ...column }) => ({
    ...column,
    label: column.title === 'orderdatetime' ? '成交日期/时间' : column.label.replace(/^委托(?=金额|数量)/, '成交'),
  }));

/**
 * The outer call fixes what differs between the two lists; the inner one makes the description
 * once a host is there.
 */
const listOf =
  (name: string, label: string, read: Read, shown: Columns, time: string) =>
  (host: QuoteRepoHost): ListDescription<SharedFilterKey> => {
    const states = host.codesOf(STATES);
    // Compared by identity, so a wrapped `ordersOf` would lose the choice of states and its rule.
    // `ordersOf` needs that choice, as it filters by `values.kinds`.
    const hasStates = read === ordersOf;
    return {
      name: `query.detail.quoteRepo.${name}`,
      ...askedQuery<never>(host, {
        fields: [
          ...(['funds', 'dates', 'intraday'] as const),
          ...(hasStates ? [wholeChoiceOf('kinds', '委托状态', states)] : []),
          'input_stock',
        ],
        rules: [
          ...detailQueryChecks.filter((rule) => rule !== '市场范围不为空'),
          ...(hasStates ? (['委托状态不为空'] as const) : []),
        ],
        question: (values, isForFile) =>
          everyAccount(chosenAccounts(values, host), (account) => read(host, account, values), isForFile),
      }),
      columns: shown,
      values: valuesOf(host, time),
      // Colours go by the raw state code and not by its caption; a state without a colour is gray.
      cellClass(field, row) {
        if (field === 'stock_name') return 'yellow1 text-left';
        if (field === 'entrust_status_S')
          return `${statusColours.get(textOf(row['entrust_status'])) ?? 'gray'} text-left`;
        return field === 'entrust_balance' || field === F.FN_ORDERQTY ? 'white data' : 'white text-left';
      },
      sums: { amount: amountOf },
      totals: [{ label: `${label}金额`, sum: 'amount', decimals: 2 }],
      ...{ filters: [], sort: [], title: `报价回购${label}`, exportName: `报价回购${label}`, empty: `没有${label}` },
    };
  };

/**
 * The last argument names the field with the time of day, which orders and trades keep under
 * different names.
 */
export const quoteRepoOrders = listOf('order', '委托', ordersOf, columns, 'report_time');
export const quoteRepoMatches = listOf('match', '成交', matchesOf, matchColumns, 'curr_time');
