/*
 * Runs orders against a simulated firm whose answers and pushes are made late, lost, refused or
 * stalled, and checks what the terminal believes against what the exchange really holds. Each test
 * opens its own window, orders through that window's rules, and then reads the window's cache and
 * the firm's books. The firm and its manual clock are shared by the tests, so bookings are counted
 * against a figure read beforehand, and a fault left behind could reach a later test. Timeouts are
 * brought on by advancing the clock, whereas waitFor polls in real time.
 */
import {
  ApproveResult,
  Emitter,
  getStkid,
  type LbmAnswer,
  ManualClock,
  outcomeOf,
  outcomesIn,
  PB_LBM,
  PriceMode,
  PriceType,
  storeEvent,
  TIMED_OUT,
  type TradeRow,
  toDisposable,
} from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { connectApi } from '../../../../practice/node/test-api';
import { chaseRow } from '../../confirm-popups/common/additional-order';
import { pricedRow } from '../../confirm-popups/common/price-terms';
import { instrRowOf } from '../../rules/common/instr-requests';
import { makeUpRow } from '../../rules/common/make-up';
import { pledgeRequest, pledgeRows } from '../../rules/common/pledge-orders';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { AutoAddOrderService } from '../common/auto-chase';

// What is sent at a limit of the day, and what becomes of an order whose answer comes when nobody waits any more.

const [FIRST, DEALT] = [1001, 1009];
const clock = new ManualClock(Date.now());
let firm: TestFirm;
beforeAll(async () => {
  firm = await startFirm(clock);
});
afterAll(() => firm.stop());

type Window = Awaited<ReturnType<TestFirm['open']>>;
/**
 * Looks only in market 1, so a code from elsewhere finds no entry and the property access throws.
 */
const closeOf = (code: string) => Number(firm.securities.get(`1:${code}`)!['closeprice']);
/**
 * Products of prices carry binary fractions, and toEqual compares exactly: 3 * 1.1 gives
 * 3.3000000000000003, which becomes 3.3 here.
 */
const centsOf = (price: number) => Math.round(price * 100) / 100;

/**
 * Orders through the same two steps as the other tests, calcOrderData and then instrOrderMulti,
 * but returns the firm's own booking, so callers can use its kid and instrsno before the cache has
 * heard of it.
 */
async function place({ cache, rules }: Window, projectid: number, params: TradeRow = {}) {
  const { common } = rules.instr;
  // Nine percent under the close, rounded up to the cent: a close of 10.03 gives 912.73, then 913,
  // then 9.13. Rounding up keeps the price from falling below 91 percent of the close.
  const price = Math.ceil(closeOf('600000') * 91) / 100;
  const input = { market: '1', stkcode: '600000', opType: 'Buy', bsflag: '0B', num: 300, price };
  const funds = [{ asset: cache.asset(projectid)! }];
  const datas = common
    .calcOrderData({ ...input, funds, priceMode: PriceMode.LIMIT_PRICE })
    .map((row) => instrRowOf(row));
  const [answer] = await common.instrOrderMulti({ datas, params });
  return firm.bookedBy(answer!)!;
}
/**
 * One instruction can have several orders, the first and those added by a chase, so the length of
 * this list shows whether something was ordered twice.
 */
const ordersOf = (kid: string) =>
  [...firm.practice.exchange.orders.values()].filter(({ instrkid }) => instrkid === kid);

/**
 * Stands in for the queue around a real chase service: what the service tells it is collected in
 * told, and round sends a request back in through asked.
 */
function chase({ cache, requests }: Window) {
  const [told, asked] = [[] as TradeRow[], new Emitter<TradeRow>()];
  const service = new AutoAddOrderService({
    ...{ clock, cache, requests, userId: () => 100001, mayChase: () => true, nextId: () => '' },
    isBarred: () => false,
    ...{ isCloseMarket: () => false, tellLeft: vi.fn(), tellTrouble: vi.fn(), watch: () => toDisposable(() => {}) },
    // The event carries the changed rows, but the listener gets a map from kid to the row the
    // cache holds now, so the service works on cached rows and not on the pushed ones.
    onInstrChange: (listener) =>
      cache.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) =>
        listener(new Map(rows.map((row) => [String(row['kid']), cache.getInstr(row['kid'])!]))),
      ),
    queue: { tell: (message) => told.push(message), onRequest: asked.event },
  });
  service.start();
  return { service, told, round: (id: string) => asked.fire({ method: 'add', datas: { [id]: { id, left: 2 } } }) };
}

test('a chase that follows a side on which nobody stands orders at the limit there, once, though its answer is late', async () => {
  const window = await firm.open();
  const limit = firm.practice.faults.add({ kind: 'rise', code: '600000' });
  // The day's limits, ten percent to either side of the close: a close of 10 gives 11 and 9.
  const [highest, lowest] = [centsOf(closeOf('600000') * 1.1), centsOf(closeOf('600000') * 0.9)];
  const days = { closeprice: closeOf('600000'), maxrisevalue: highest, maxdownvalue: lowest };
  // A quote at the upper limit: buyers stand at the highest price and the first sale price is 0. A
  // buy that follows the opposite side finds no price there, and must not be sent at 0.
  window.cache.setStock('1', '600000', {
    ...days,
    lastprice: highest,
    buyprice1: highest,
    saleprice1: 0,
    isOld: false,
  });
  const { service, told, round } = chase(window);
  const $autoAddOrder = {
    ...{ interval: 5, num: 3, priceMode: PriceMode.FOLLOW_PRICE, priceType: PriceType.MATCH_PRICE_ONE },
  };
  const instr = await place(window, FIRST, { $autoAddOrder });
  // The service has to announce the chase to the queue before a round for it makes sense.
  await vi.waitFor(() => expect(told.some(({ method }) => method === 'add')).toBe(true), 3000);
  // Added after the first order is placed and before the round, so that it meets the answer to the
  // additional order.
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.BATCH_ADDITIONAL_ORDER, ms: 1000 });
  round(instr.kid);
  await vi.waitFor(() => expect(ordersOf(instr.kid)).toHaveLength(2), 3000);
  clock.advance(10_000);
  const answers = () => told.filter(({ method }) => method === 'answered').map(({ datas }) => datas);
  // Exactly one answer, and with isUnsent false: the order did reach the exchange, and reporting
  // it as unsent would invite another one.
  await vi.waitFor(() => expect(answers()).toEqual([[{ id: instr.kid, isUnsent: false }]]));
  // The first order keeps the instruction's price, the second goes out at the upper limit.
  expect(ordersOf(instr.kid).map(({ orderprice }) => Number(orderprice))).toEqual([instr.instrprice, highest]);
  firm.practice.exchange.cancelInstr(instr.instrsno, getStkid(instr));
  service.dispose();
  limit.dispose();
  window.line.close();
});

test('what was sold at the market’s price where nobody bought is ordered anew at the last price, not at the lowest of the day', async () => {
  const { cache, line, requests, rules } = await firm.open();
  // The sale below is for 100, so the holding must have at least that many available.
  const holding = cache.holdingsIn(FIRST).find(({ market, t0stkavl }) => market === '1' && Number(t0stkavl) >= 100)!;
  const stkcode = String(holding['stkcode']);
  const limit = firm.practice.faults.add({ kind: 'fall', code: stkcode });
  const { common } = rules.instr;
  const sale = { market: '1', stkcode, opType: 'Sale', bsflag: '0S', num: 100 };
  const input = { ...sale, priceMode: PriceMode.MARKET_PRICE, price: 0.01 };
  const funds = [{ asset: cache.asset(FIRST)! }];
  const datas = common.calcOrderData({ ...input, priceTypeSH: PriceType.SHF, funds }).map((row) => instrRowOf(row));
  const [answer] = await common.instrOrderMulti({ datas, params: {} });
  const { instrsno, kid } = firm.bookedBy(answer!, stkcode)!;
  firm.practice.exchange.cancelInstr(instrsno, getStkid(input));
  // Lifted before the quote is asked for again, so that the last price leaves the lower limit.
  // Otherwise both candidate prices would be equal and the test could not tell them apart.
  limit.dispose();
  await requests.queryQuote([{ market: '1', stkcode }]);
  await vi.waitFor(() => expect(cache.getInstr(kid)?.['instrstkstatus']).toBe('3'));
  const { lastprice, maxdownvalue } = cache.quote('1', stkcode)!;
  const [instr, atLimit] = [cache.getInstr(kid)!, { priceMode: PriceMode.LIMIT_PRICE }];
  // Secures the premise: the instruction was booked at the day's lowest price, not at the 0.01
  // passed in, and the last price now differs from it.
  expect([instr['instrprice'], lastprice === maxdownvalue]).toEqual([maxdownvalue, false]);
  // Making up and chasing are two separate ways to order the rest anew; both rows go through
  // pricedRow and must arrive at the same price.
  const anew = [makeUpRow(cache, instr), chaseRow(cache, instr)].map((row) => pricedRow(cache, row, atLimit)['price']);
  expect(anew).toEqual([lastprice, lastprice]);
  line.close();
});

test('a target that is sent again while neither answer nor push has come isn’t reached twice', async () => {
  const { cache, line, rules } = await firm.open();
  const { common } = rules.instr;
  const held = cache.holdingsIn(FIRST).find(({ market, t0stkavl }) => market === '1' && Number(t0stkavl) >= 100)!;
  const stkcode = String(held['stkcode']);
  // For a Transfer the number is the holding to reach, not the amount to buy: with 1000 held the
  // target is 1300, and calcOrderData yields 300.
  const num = Number(held['stkholdqty']) + 300;
  const form = { market: '1', stkcode, opType: 'Transfer', bsflag: '0B', num, priceMode: PriceMode.LIMIT_PRICE };
  let price = centsOf(closeOf(stkcode) * 0.91);
  // Computed afresh on each call, so it sees the current price variable and whatever the cache and
  // its untold rows hold at that moment.
  const wanted = () => common.calcOrderData({ ...form, price, funds: [{ asset: cache.asset(FIRST)! }] });
  const missing = () => wanted().map(({ qty }) => qty);
  expect(missing()).toEqual([300]);
  firm.practice.faults.add({ kind: 'lose', funcid: PB_LBM.INSTR_ORDER_MULTI });
  // With the answer and the push both lost, the window hears nothing from the firm, and only its
  // own note of what it sent can keep the target from being ordered again.
  firm.practice.faults.add({ kind: 'losePush', topic: 'instr' });
  const before = firm.practice.exchange.instrs.size;
  const sent = common.instrOrderMulti({ datas: wanted().map((row) => instrRowOf(row)), params: {} });
  await vi.waitFor(() => expect(firm.practice.exchange.instrs.size).toBe(before + 1));
  // Already 0 while the request is still open; the timeout below must not change that.
  expect(missing()).toEqual([0]);
  clock.advance(10_000);
  expect((await sent)[0]!.errcode).toBe(TIMED_OUT);
  expect(missing()).toEqual([0]);
  // the next push of it tells all of it
  const instr = [...firm.practice.exchange.instrs.values()].at(-1)!;
  firm.practice.exchange.cancelInstr(instr.instrsno, getStkid(instr));
  await vi.waitFor(() => expect(cache.getInstr(instr.kid)).toBeDefined());
  // The cancelled instruction no longer counts towards the target, so 300 are missing again, and
  // the untold row has given way to the real record.
  expect([missing(), cache.untold.rows]).toEqual([[300], []]);
  // what the firm refuses is not there, either
  firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.INSTR_ORDER_MULTI });
  await common.instrOrderMulti({ datas: wanted().map((row) => instrRowOf(row)), params: {} });
  expect(missing()).toEqual([300]);
  // nor is what the account has bought, and its holding doesn't tell yet
  price = centsOf(closeOf(stkcode) * 1.1);
  // Keeps the holding at its old figure while the purchase itself becomes known through the
  // instruction.
  firm.practice.faults.add({ kind: 'losePush', topic: 'stkhold', times: 20 });
  const [answer] = await common.instrOrderMulti({ datas: wanted().map((row) => instrRowOf(row)), params: {} });
  const { kid } = firm.bookedBy(answer!, stkcode)!;
  await vi.waitFor(() => expect(cache.getInstr(kid)?.['matchqty']).toBe(300));
  // The holding still shows 300 too few, yet nothing is missing, because the matched 300 of the
  // instruction are counted: 1000 held and 300 bought reach 1300.
  expect([held['stkholdqty'], missing()]).toEqual([num - 300, [0]]);
  // Pushes still marked to be lost would otherwise carry over into the next test, which shares
  // this firm.
  firm.practice.faults.clear();
  line.close();
});

test.each(['the first of its kind', 'one of several'])(
  'an order that waits at the firm, %s, is unknown until the firm takes it, though all records have come without it',
  async (which) => {
    const window = await firm.open();
    const { cache, rules } = window;
    // With the records declared complete, an order missing from them could be mistaken for one
    // that was never placed.
    cache.setRecordsState('complete');
    if (which !== 'the first of its kind') {
      const { kid } = await place(window, FIRST);
      await vi.waitFor(() => expect(cache.getInstr(kid)).toBeDefined());
    }
    const before = firm.practice.exchange.instrs.size;
    const placed = () => firm.practice.exchange.instrs.size - before;
    const stall = firm.practice.faults.add({ kind: 'stall' });
    const form = { market: '1', stkcode: '600000', opType: 'Buy', bsflag: '0B', num: 300, price: 10 };
    const rows = rules.instr.common.calcOrderData({ ...form, funds: [{ asset: cache.asset(FIRST)! }] });
    const sent = rules.instr.common.instrOrderMulti({ datas: rows.map((row) => instrRowOf(row)), params: {} });
    // A short real wait lets the request leave before the clock jumps past its timeout.
    await new Promise((resolve) => setTimeout(resolve, 100));
    clock.advance(10_000);
    // A timed-out answer carries a later one, which may itself have timed out; this follows the
    // chain to the first answer with another code.
    const known = async (answer: LbmAnswer): Promise<unknown> =>
      answer.errcode === TIMED_OUT ? known((await answer.later)!) : answer.errcode;
    const end = known((await sent)[0]!);
    clock.advance(60_000);
    cache.untold.completeUntil(clock.passed());
    await new Promise((resolve) => setTimeout(resolve, 200));
    await clock.advanceAsync(10_000);
    // The race yields 'open' as long as end is unsettled; end stands first, so it would win if it
    // had settled. The order must still be unknown, noted once and not booked.
    expect([await Promise.race([end, 'open']), cache.untold.rows.length, placed()]).toEqual(['open', 1, 0]);
    stall.dispose();
    expect(await end).toBe(0);
    expect(placed()).toBe(1);
    window.line.close();
  },
);

test('an order that waits at a site which the terminal has left stays unknown until it is carried out, though another site answers', async () => {
  const window = await firm.open();
  const { cache, rules, line } = window;
  cache.setRecordsState('complete');
  const { kid } = await place(window, FIRST);
  await vi.waitFor(() => expect(cache.getInstr(kid)).toBeDefined());
  const before = firm.practice.exchange.instrs.size;
  const stall = firm.practice.faults.add({ kind: 'stall', site: '仿真站点1' });
  const form = { market: '1', stkcode: '600000', opType: 'Buy', bsflag: '0B', num: 300, price: 10 };
  const rows = rules.instr.common.calcOrderData({ ...form, funds: [{ asset: cache.asset(FIRST)! }] });
  const sent = rules.instr.common.instrOrderMulti({ datas: rows.map((row) => instrRowOf(row)), params: {} });
  await new Promise((resolve) => setTimeout(resolve, 100));
  clock.advance(10_000);
  const { sites } = firm.practice;
  const others = { ...sites, northCentre: sites.northCentre.slice(1) };
  const other = await connectApi({ ...firm.practice, sites: others }, '100014', clock);
  // Sends further calls through the other site while the window keeps its cache and rules. The
  // bind keeps the other connection as the receiver of the call.
  Object.assign(line.api, { callLBMAsync: other.api.callLBMAsync.bind(other.api) });
  const told: (readonly [string, string])[] = [];
  // Records each answer in turn, so the test can check the whole sequence and not just the last
  // state.
  const follow = (answer: LbmAnswer) => {
    told.push([outcomeOf(answer), answer.errmsg ?? '']);
    void answer.later?.then(follow);
  };
  follow((await sent)[0]!);
  clock.advance(60_000);
  // Each attempt declares the records complete up to now and moves the clock on, until the message
  // says that the back end has no record of the instruction.
  await vi.waitFor(async () => {
    cache.untold.completeUntil(clock.passed());
    await clock.advanceAsync(5000);
    expect(told.at(-1)![1]).toContain('后台没有该指令的记录');
  });
  // who orders up to a target doesn't order it once more
  expect([firm.practice.exchange.instrs.size, cache.untold.rows.length]).toEqual([before, 1]);
  stall.dispose();
  await vi.waitFor(() => expect(told.at(-1)![0]).toBe('done'));
  expect(firm.practice.exchange.instrs.size).toBe(before + 1);
  // whoever takes it for refused orders it again
  expect(told.map(([outcome]) => outcome)).not.toContain('refused');
  for (const { close } of [line, other]) close();
});

test('an execution whose answer is late is not ordered twice by who presses again, and is told as done in the end', async () => {
  const [manager, dealer] = [await firm.open(), await firm.open('100009', 'dealer')];
  const instr = await place(manager, DEALT);
  await vi.waitFor(() => expect(dealer.cache.getInstr(instr.kid)).toBeDefined());
  const datas = [dealer.cache.getInstr(instr.kid)!];
  const press = () => dealer.rules.stock.approveOrder({ datas, opType: ApproveResult.PASS });
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.BATCH_ORDER, ms: 1000 });
  const first = press();
  await vi.waitFor(() => expect(ordersOf(instr.kid)).toHaveLength(1));
  clock.advance(10_000);
  const [outcome] = await first;
  // Either state is accepted, since the late answer may or may not overtake the timeout.
  expect(['unknown', 'done']).toContain(outcome!.state);
  expect((await press()).map(({ state }) => state)).not.toContain('done');
  // An outcome that is already done may have no later one, so the first outcome is then checked
  // itself.
  expect(((await outcome!.later) ?? outcome!).state).toBe('done');
  expect(ordersOf(instr.kid).map(({ orderqty }) => orderqty)).toEqual([300]);
  for (const { line } of [manager, dealer]) line.close();
});

test('a pledge whose answer is late is unknown, and told as done when it comes', async () => {
  const { bond, cache, line, rules } = await firm.open();
  const [row] = await pledgeRows(cache, bond.pledge, cache.holdingsIn(FIRST));
  const before = firm.practice.exchange.instrs.size;
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 1000 });
  const sent = rules.instr.common.instrOrderMulti(pledgeRequest({ ...row!, qty: 10 }));
  await vi.waitFor(() => expect(firm.practice.exchange.instrs.size).toBe(before + 1));
  clock.advance(10_000);
  const [outcome] = outcomesIn([row!], (await sent)[0]!);
  // The timeout leaves the pledge unknown, and the late answer then settles the same outcome
  // through later.
  expect([outcome!.state, (await outcome!.later)?.state]).toEqual(['unknown', 'done']);
  expect(firm.practice.exchange.instrs.size).toBe(before + 1);
  line.close();
});
