/*
 * Runs the day's list, cancelling and the history against a practice firm that is started for
 * these tests. `beforeAll` logs one trader in and builds a host whose questions travel over that
 * trader's line. `waiting` places orders, `list` reads them through the form as a user would, and
 * `cancel` takes them back. Firm, accounts and `today` are shared by all tests, so orders left
 * open by one are still there for the next, and their sequence matters.
 */
import { type Ask, type KeptAccount, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { openFirm } from '../../../../practice/node/test-trader';
import { questionOf } from '../../common/query-form';
import { cancelOutside } from '../common/cancel-orders';
import { type OutsideCounter, type OutsideHost, outsideDay, pastDayOf } from '../common/outside-counters';
import { historyPages } from '../common/outside-history';

// From the bytes in which a counter tells its orders to those that take them back. The numbers of the orders have 64 bits and
// follow each other, so that JavaScript takes several of them for one.

const ACCOUNTS = { ATP: 1008, HTS: 1022 } as const;
const counters = ['ATP', 'HTS'] as const;
let firm: Awaited<ReturnType<typeof openFirm>>;
let trader: Awaited<ReturnType<typeof firm.logIn>>;
let host: OutsideHost;
/**
 * Both the host and `cancel` read this through functions, so assigning it moves the day for the
 * lists and for cancelling at once.
 */
let today = '20240105';

beforeAll(async () => {
  firm = await openFirm();
  trader = await firm.logIn('100001');
  // The trader answers with rows, or with a text where the question was refused. Either becomes
  // the answer that the lists expect from a counter, the text as its `errmsg`.
  const ask: Ask = async (funcid, params = {}) => {
    const rows = await trader.ask(funcid, { ...params });
    return typeof rows === 'string'
      ? { errcode: -1, errmsg: rows, data: [], more: [] }
      : { errcode: 0, errmsg: '', data: rows, more: [] };
  };
  // The number of the funds account follows from the project, 1008 giving 8810080001. `cancel`
  // builds it by the same pattern, and the two have to stay alike.
  const accounts = Object.entries(ACCOUNTS).map(([counter, projectid]) => ({
    ...{ projectid, fundacct: `88${projectid}0001`, pathtype: counter === 'ATP' ? 'a' : 'o' },
    isCreditAsset: () => counter === 'HTS',
  }));
  host = {
    ...{ askOutside: ask, assets: () => accounts as KeptAccount[], dict: () => '', clock: firm.clock },
    ...{ isTradeDay: () => true, businessDate: () => today, mostAccounts: () => 100 },
    account: (projectid: unknown) => accounts.find((one) => one.projectid === Number(projectid)),
    splitDate: () => String(firm.practice.past.splitDate),
    // The answer carries its real content as JSON text inside `data.data`, which is unpacked here
    // because the history code expects the parsed object.
    async askSystem({ interface_id, body }: { interface_id: number; body: TradeRow }) {
      const { data } = await trader.line.call(interface_id, { body });
      return JSON.parse(textOf(Object(data)['data']));
    },
  } as unknown as OutsideHost;
});
afterAll(() => firm.stop());
// A fault that one test has added must not meet the orders of the next.
beforeEach(() => firm.practice.faults.clear());

/** Orders that wait, as the list of the day has them. */
async function waiting(counter: OutsideCounter, count: number): Promise<TradeRow[]> {
  const projectid = ACCOUNTS[counter];
  const { close } = firm.practice.exchange.security({ market: '1', stkcode: '600000' });
  // Eight percent below the close, so that the orders wait instead of being filled: a close of 10
  // gives 9.2.
  const price = Number((close * 0.92).toFixed(2));
  const line = { projectid, market: '1', stkcode: '600000', bsflag: '0B', instrqty: 100, price };
  for (let index = 0; index < count; index++) expect(await trader.order(line)).toBe('');
  firm.clock.advance(1000);
  // Everything the account has open is returned, not just the orders placed above. A test that
  // counts on `count` rows needs the earlier ones to be gone.
  return list(counter);
}

/** What can be taken back, as a user sees it who has asked for it. */
async function list(counter: OutsideCounter): Promise<TradeRow[]> {
  const rows: TradeRow[] = [];
  let note = '';
  // The description is used without a page around it: `source` does the reading, and `query`
  // builds the form that hands it the values.
  const { source, query } = outsideDay(host, counter, 'orders');
  const data = { replaceAll: (all: TradeRow[]) => void rows.push(...all) };
  const open = source.open({ rows: data as never, accepts: () => true, tell: (text) => (note = text) });
  const form = query!((values) => open.ask?.({ condition: { text: '', params: [] }, sort: [], values }));
  form.$('projectid').value = ACCOUNTS[counter];
  // With this ticked the list leaves out orders that have ended and reads on without a limit, so
  // that none of the open ones is missed.
  form.$('order_query_condition').value = true;
  await form.submit();
  // Submitting only starts the reading. The rows are complete once it has stopped, and a note
  // would mean that it failed or was cut short.
  await expect.poll(() => open.isReading).toBe(false);
  expect(note).toBe('');
  return rows;
}

const cancel = (counter: OutsideCounter, rows: readonly TradeRow[]) =>
  cancelOutside(counter, rows, {
    fundacct: (projectid) => `88${projectid}0001`,
    today: () => today,
    async send(request) {
      // Orders of both counters go out by this one interface, in binary form, so the bytes of the
      // long order numbers are part of what is tested.
      const { errcode, errmsg, results } = await trader.line.callBinary(PB_LBM.ATP_STOCK_ORDER_WITHDRAW, request);
      return { errcode, errmsg, results };
    },
  });

test.each(counters)('at %s the order that was meant is taken back, and not its neighbour', async (counter) => {
  const rows = await waiting(counter, 2);
  const numberOfRow = (row: TradeRow) => textOf(row[counter === 'ATP' ? 'cl_ord_no' : 'orderid']);
  // Compared as text, because as numbers the two would be equal and their order left to chance.
  const [one, other] = rows.toSorted((a, b) => (numberOfRow(a) < numberOfRow(b) ? -1 : 1)) as [TradeRow, TradeRow];
  // This and the next line make sure that the case is the hard one: the numbers differ by 1 and
  // yet are the same to JavaScript, as 9007199254740992 and 9007199254740993 are. Without that,
  // taking back the right order would prove little.
  expect(BigInt(numberOfRow(other)) - BigInt(numberOfRow(one))).toBe(1n);
  expect(Number(numberOfRow(other))).toBe(Number(numberOfRow(one)));
  expect(one['kid']).not.toBe(other['kid']);
  expect(await cancel(counter, [other])).toMatchObject([{ row: other, state: 'done' }]);
  expect((await list(counter)).map(numberOfRow)).toEqual([numberOfRow(one)]);
  // The firm's books have to agree with the list: the order that was meant has its whole quantity
  // of 100 cancelled.
  const booked = firm.rowsOf('order', ACCOUNTS[counter]);
  expect(booked.find(({ orderlocalid }) => orderlocalid === numberOfRow(other))).toMatchObject({ cancelqty: 100 });
  // Leaves nothing waiting, as the next test expects exactly twelve open orders at ATP.
  await cancel(counter, [one]);
});

test('behind a batch that is refused nothing is sent, and each order has its outcome', async () => {
  const rows = await waiting('ATP', 12);
  // Twelve orders go out in batches of five. The first batch passes, the second meets this fault,
  // and the last two orders are never sent: 5 done, 5 refused, 2 kept.
  firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.ATP_STOCK_ORDER_WITHDRAW, after: 1, text: '柜台忙' });
  const outcomes = await cancel('ATP', rows);
  expect(outcomes.map(({ state }) => state).join(' ')).toBe(
    `${'done '.repeat(5)}${'refused '.repeat(5)}${'kept '.repeat(2)}`.trim(),
  );
  // Refused and kept orders are both still open, which leaves the seven from the sixth on, in
  // their old sequence.
  expect((await list('ATP')).map(({ kid }) => kid)).toEqual(rows.slice(5).map(({ kid }) => kid));
});

test('a list that was left open overnight is neither read on nor acted on', async () => {
  const rows = await waiting('ATP', 1);
  expect(pastDayOf(rows, today)).toBeUndefined();
  const asked = { projectid: ACCOUNTS.ATP, today };
  today = '20240108';
  // Registered before the checks below, so that the day is put back even if one of them fails.
  onTestFinished(() => {
    today = asked.today;
  });
  expect(pastDayOf(rows, today)).toBe(asked.today);
  const notes: string[] = [];
  const { source } = outsideDay(host, 'ATP', 'orders');
  const open = source.open({
    rows: { replaceAll() {} } as never,
    accepts: () => true,
    tell: (note) => notes.push(note),
  });
  // Asked at the source, not through the form: the form would stamp the question with the new day,
  // and nothing would be out of date.
  open.ask?.({ condition: { text: '', params: [] }, sort: [], values: asked });
  await expect.poll(() => notes.at(-1)).toBe('查询失败：20240105已经过去，请重新查询');
});

test('earlier days are asked for where they are kept, and both say what the books say', async () => {
  const { past } = firm.practice;
  for (const [begin, end] of [
    ['20230501', '20230630'],
    ['20230901', '20230930'],
  ] as const) {
    const asked = { ...questionOf({ projectid: 1022, dates: { begin, end } }) };
    // The books hold other kinds of entries as well; only purchases and sales are compared with
    // the orders.
    const booked = past
      .deliveries([1022], Number(begin), Number(end))
      .filter(({ kind }) => kind === 'buy' || kind === 'sale');
    const { rows } = await historyPages(host, 'HTS', 'orders', asked)(undefined);
    // Two empty lists would be equal, so a span without any trades would pass unnoticed.
    expect(booked.length).toBeGreaterThan(0);
    // Only the first page is read, hence the cut at 300. Days and codes have to agree in sequence,
    // too.
    expect(rows.map((row) => [row['entrust_date'], row['stock_code']].map(String))).toEqual(
      booked.slice(0, 300).map(({ day, security }) => [String(day), security.code]),
    );
  }
});
