/*
 * Runs baskets from the form through the preview to a practice firm, and compares the firm's books
 * with what was previewed. Each test chooses a basket, waits until it is priced, presses, and
 * reads the booked rows. Firm, window and clock are shared by the tests; the last one loses its
 * line and puts a new window in place, which the helpers then pick up because they read `window`
 * when called.
 */
import {
  ManualClock,
  numTypeConst,
  PB_LBM,
  type RowOutcome,
  type TradeRow,
  textOf,
  toDisposable,
  toldOf,
  untilKnown,
} from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { basketOrders } from '../common/basket-orders';
import { BasketPreview } from '../common/basket-preview';
import { basketLines, basketRequest, sendLines } from '../common/basket-request';
import { indexAction, indexInfo, membersRequest } from '../common/basket-templates';

// What the preview of a basket shows is what the firm has in its books afterwards, row by row.

/** Of each product the four that order shares themselves. */
const ACCOUNTS = [0, 12, 24, 36, 48].flatMap((first) => [1001, 1002, 1008, 1012].map((id) => first + id));
/**
 * Firm and preview share this clock, which the tests move by hand, while `vi.waitFor` and
 * `setTimeout` run on real time. A test may need both to get an answer through.
 */
const clock = new ManualClock(Date.now());
let firm: TestFirm;
let window: Awaited<ReturnType<TestFirm['open']>>;

beforeAll(async () => {
  firm = await startFirm(clock, 60);
  window = await firm.open();
});
afterAll(async () => {
  window.line.close();
  await firm.stop();
});

const ask = async (funcid: number, params: object) => {
  const told = toldOf(await window.line.api.callLBMAsync(funcid, params, { isQuery: true }));
  // A refused query has to fail the test here, or it would look like an empty basket further on.
  if (told.errcode) throw new Error(told.errmsg);
  return told.data;
};

/** A basket of the firm's first shares, chosen in the form for some accounts. */
async function chooseBasket(indexname: string, count: number, ids: readonly number[]) {
  const { cache, requests, rules, line } = window;
  const user = line.user.PB_GPARAMS.g_userid;
  const created = indexInfo({ indexname, righttype: '1' }, indexAction.create, user);
  const [{ indexid } = {} as TradeRow] = await ask(PB_LBM.CREATE_INDEX_INFO, created);
  const members = Array.from({ length: count }, (_, at) => ({ market: '1', stkcode: String(600000 + at), qty: 100 }));
  await requests.ImportIndexstkdetail(membersRequest(textOf(indexid), '1', members));

  const preview = new BasketPreview({
    ...{ clock, cache, rules: rules.minstr, filter: { get: () => ({}), set: () => {} } },
    watchQuote: () => toDisposable(() => {}),
    loadQuotes: (stocks) => requests.queryQuote(stocks),
    membersOf: (_kind, { stkcode }) => ask(PB_LBM.QUERY_INDEX_DETAIL_INFO_SIMPLE, { indexid: stkcode }),
  });
  const accounts = ids.map((id) => ({ asset: cache.asset(id)! }));
  // The cast hides that this host is a part of the real one: should the model come to use another
  // member, the compiler won't tell.
  const order = new OrderModel(basketOrders(preview), {
    ...{ clock, cache, rules, search: () => [], settings: { get: () => '', set: () => {} }, send: async () => [] },
    accounts: { accounts, onChange: () => toDisposable(() => {}), untick: () => {} },
  } as never as OrderHost);
  order.watch();
  const data = { indexid, righttype: '1' };
  const stock = { stkcode: textOf(indexid), market: '', name: indexname, data };
  order.form.set({ stock, num: '2', numType: numTypeConst.NUM_TYPE });
  // Refreshes before each look, as `vi.waitFor` repeats this until the count fits or ten seconds
  // are over. 297 shares for 20 accounts make 5940 chosen rows.
  const isPriced = (shares: number) => {
    preview.refresh();
    expect(preview.chosen).toHaveLength(shares * ids.length);
  };
  // Filtered by the basket's own id, since the firm keeps the instructions of the earlier tests
  // too.
  const booked = () => [...firm.practice.exchange.instrs.values()].filter(({ bastketid }) => bastketid === indexid);
  return { preview, booked, priced: (shares: number) => vi.waitFor(() => isPriced(shares), 10_000) };
}

/** As the form's button does, once all questions are answered. */
async function send(preview: BasketPreview): Promise<readonly RowOutcome[]> {
  const { minstr } = window.rules;
  preview.press();
  // `pressed` is read after `press()`, and its subject is handed to both calls of `settle`, so
  // that late outcomes are matched to this press and not to a later one.
  const { values, chosen, subject } = preview.pressed!;
  const lines = basketLines(minstr, chosen, values);
  const outcomes = await sendLines({ send: (request) => minstr.instrOrderMulti(request) }, lines, (one) =>
    basketRequest(minstr, one as (typeof lines)[number], { values, risks: [] }, {}),
  );
  preview.settle(outcomes, subject);
  // Not awaited: `send` returns while unknown outcomes are still being followed, and they settle
  // as the clock moves on.
  untilKnown(clock, outcomes, (known) => preview.settle(known, subject));
  return outcomes;
}

const told = (row: TradeRow) => ['projectid', 'stkcode', 'bsflag', 'instrprice', 'instrqty'].map((field) => row[field]);
/**
 * Sorted by their text, because the books need not keep the order of the preview. Duplicates stay
 * in, so a row booked twice shows up as a difference.
 */
const byKey = (rows: readonly TradeRow[]) =>
  rows.map(told).sort((one, other) => String(one).localeCompare(String(other)));

test('300 shares for 20 accounts: previewed at once, changed in two rows, sent, and in the books row by row but for three', async () => {
  const { preview, booked, priced } = await chooseBasket('三百', 300, ACCOUNTS);
  // three are suspended
  await priced(297);

  // by processor time: others work on this machine too
  const before = process.cpuUsage();
  preview.refresh();
  // `cpuUsage` counts in microseconds, so the limit is 500 milliseconds.
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(500);

  preview.change('1001_1_600000', { qty: 700 });
  const cheap = Number(preview.rows[1]!['instrprice']) - 0.01;
  preview.change('1001_1_600001', { price: cheap });
  // Taken before sending, because afterwards the preview has only the refused rows still chosen.
  const { chosen } = preview;
  const outcomes = await send(preview);
  const refused = outcomes.filter(({ state }) => state === 'refused').map(({ row }) => textOf(row['stkcode']));
  expect([...new Set(refused)]).toEqual(['600013', '600113', '600213']);
  // Three shares refused in each of 20 accounts make 60, and the last line of the test expects
  // just these to stay ticked.
  expect(refused).toHaveLength(3 * ACCOUNTS.length);
  expect(byKey(booked())).toEqual(byKey(chosen.filter(({ stkcode }) => !refused.includes(textOf(stkcode)))));
  expect(new Set(booked().map(({ instrsno }) => instrsno)).size).toBe(ACCOUNTS.length);
  expect(preview.chosen).toHaveLength(refused.length);
}, 120_000);

/** What the preview says of an account's shares: one text for all, or each one's. */
const remarksIn = (preview: BasketPreview, id: number) => [
  ...new Set(preview.rows.filter(({ projectid }) => projectid === id).map(({ remark }) => textOf(remark))),
];

test('answers that are late, lost or a refusal: each row is told truly, and further presses send what was refused alone', async () => {
  const ids = ACCOUNTS.slice(0, 4);
  // the firm lets nobody buy the last one
  const { preview, booked, priced } = await chooseBasket('四家', 14, ids);
  await priced(14);
  const { chosen } = preview;
  const { faults } = firm.practice;
  const funcid = PB_LBM.INSTR_ORDER_MULTI;
  // One request goes out per account, so the faults fall on them in turn: the first is refused,
  // the second loses its answer, the third gets it late, the fourth is answered as usual.
  faults.add({ kind: 'refuse', funcid, text: '柜台繁忙' });
  faults.add({ kind: 'lose', funcid, after: 1 });
  faults.add({ kind: 'late', funcid, ms: 6000, after: 2 });
  // Not awaited yet, as the clock has to be advanced while it is under way.
  const sending = send(preview);
  // The lost and the late one are in the books as well; only their answers are missing. That makes
  // three accounts with 13 of 14 shares, 600013 being barred.
  await vi.waitFor(() => expect(booked()).toHaveLength(3 * 13));
  // the answers that do come are on their way yet
  await new Promise((resolve) => setTimeout(resolve, 1500));
  clock.advance(10_000);
  await sending;
  const remarks = () => ids.map((id) => remarksIn(preview, id));
  const unknown = ['结果未知，请核对指令'];
  const done = ['已下达', '未下达：风控禁止：600013在公司黑名单中，禁止交易'];
  // Still chosen are the 14 rows of the refused account and the barred share of the fourth.
  // Unknown rows are unticked, or a second press could book them twice.
  expect([remarks(), preview.chosen.length]).toEqual([[['未下达：柜台繁忙'], unknown, unknown, done], 14 + 1]);

  await send(preview);
  // The first account is through now but for 600013, which was refused to the fourth again: two
  // rows.
  expect([remarks(), preview.chosen.length]).toEqual([[done, unknown, unknown, done], 2]);
  await vi.waitFor(() => {
    clock.advance(300);
    // The late account becomes known and adds its own barred share, the third row. The lost one
    // stays unknown.
    expect([remarks(), preview.chosen.length]).toEqual([[done, unknown, done, done], 3]);
  }, 15_000);
  await send(preview);
  // After three presses the books hold 4 times 13 rows, each once.
  expect(byKey(booked())).toEqual(byKey(chosen.filter(({ stkcode }) => stkcode !== '600013')));
}, 60_000);

test('the line drops while a basket goes out: what may have left is unknown, and a second press sends none of it', async () => {
  const { preview, booked, priced } = await chooseBasket('断线', 5, ACCOUNTS.slice(0, 4));
  await priced(5);
  const { chosen } = preview;
  firm.practice.faults.add({ kind: 'drop', funcid: PB_LBM.INSTR_ORDER_MULTI, after: 1 });
  const sending = send(preview);
  // Two accounts of five shares are to be booked before time moves on, so the drop comes in the
  // middle of the basket.
  await vi.waitFor(() => expect(booked().length).toBeGreaterThanOrEqual(10));
  clock.advance(60_000);
  const outcomes = await sending;
  expect([outcomes.filter(({ state }) => state === 'refused'), preview.chosen]).toEqual([[], []]);

  // the user is back
  window = await firm.open();
  await send(preview);
  // How many accounts got through before the drop is left open. Those that did must have their
  // rows complete and once only, even after the second press.
  const left = new Set(booked().map(({ projectid }) => projectid));
  expect(byKey(booked())).toEqual(byKey(chosen.filter(({ projectid }) => left.has(Number(projectid)))));
}, 60_000);
