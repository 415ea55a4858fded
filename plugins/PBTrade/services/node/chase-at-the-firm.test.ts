/*
 * Runs the service that chases unfilled orders inside windows of a practice firm. The service
 * tells a queue which chases to count down, and the queue asks for a round when one is due. Here
 * the test is that queue: it collects the messages and fires the requests itself, so it decides
 * when a round comes. Results are read from the rows of the firm's exchange, from the window's
 * cache, and from spies on what the user is told. Firm and clock are shared, so tests cancel what
 * they leave open and dispose of their service.
 */
import {
  ApproveResult,
  Emitter,
  type LbmAnswer,
  ManualClock,
  NOT_SENT,
  PB_LBM,
  PriceMode,
  PriceType,
  storeEvent,
  summaryOf,
  TIMED_OUT,
  type TradeRow,
  toDisposable,
} from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { instrRowOf } from '../../rules/common/instr-requests';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { cancelInstructions, planCancel, planStop } from '../../workflow/common/cancel';
import { AutoAddOrderService } from '../common/auto-chase';

// Automatic chases of a window, against the practice firm. The main process, which has their clock, is played by the test.

const PROJECT = 1001;
/**
 * Starts at the present and is shared with the firm, so both sides agree on the time when a test
 * moves it on.
 */
const clock = new ManualClock(Date.now());
let firm: TestFirm;
beforeAll(async () => {
  firm = await startFirm(clock);
});
afterAll(() => firm.stop());

type Window = Awaited<ReturnType<TestFirm['open']>>;

/**
 * Builds and starts a service on a window and gives the test its ends: what was told to the queue,
 * a way to ask for rounds, and the switches for rights and market hours. It has to run before the
 * instruction is placed where the chase should be seen from its beginning.
 */
function follow({ cache, requests }: Window, uid = 100001, mayChase = true) {
  const told: TradeRow[] = [];
  const asked = new Emitter<TradeRow>();
  const [tellLeft, tellTrouble] = [vi.fn(), vi.fn()];
  // Both sets are read at each call, so a test can take away an account or close an exchange in
  // the middle of a chase.
  const barred = new Set<unknown>();
  const closed = new Set<string>();
  const service = new AutoAddOrderService({
    ...{
      clock,
      cache,
      requests,
      userId: () => uid,
      mayChase: () => mayChase,
      isBarred: (projectid) => barred.has(projectid),
      nextId: () => '',
      // A call without an instruction looks for '', so closing '' stands for the general state,
      // and closing '1' for that one exchange.
      isCloseMarket: (instr) => closed.has(String(instr?.['market'] ?? '')),
      tellLeft,
      tellTrouble,
    },
    onInstrChange: (listener) =>
      cache.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) =>
        listener(new Map(rows.map((row) => [String(row['kid']), cache.getInstr(row['kid'])!]))),
      ),
    // Prices aren't watched here; the service gets something it can dispose of and no event.
    watch: () => toDisposable(() => {}),
    queue: { tell: (message) => told.push(message), onRequest: asked.event },
  });
  service.start();
  // Everything that was ever added, in order. Chases that have stopped since stay in it, so it
  // can't show what is still running.
  const queued = () => told.filter(({ method }) => method === 'add').flatMap(({ datas }) => datas as TradeRow[]);
  return {
    service,
    told,
    barred,
    closed,
    tellLeft,
    tellTrouble,
    ask: (request: TradeRow) => asked.fire(request),
    queued,
  };
}

/** At a price that the market won't come to. */
async function place({ cache, rules }: Window, params: TradeRow = {}, more: TradeRow = {}) {
  const { common } = rules.instr;
  const last = Number(firm.securities.get('1:600000')!['closeprice']);
  // 91% of the last close, rounded up to a cent: 10.03 gives 9.13. The first order therefore
  // rests, and there is something left to chase.
  const price = Math.ceil(last * 91) / 100;
  const funds = [{ asset: cache.asset(PROJECT)! }];
  const limit = { priceMode: PriceMode.LIMIT_PRICE, price, num: 300 };
  const input = { market: '1', stkcode: '600000', opType: 'Buy', bsflag: '0B', funds, ...limit };
  const chase = { interval: 5, num: 3, priceMode: PriceMode.FOLLOW_PRICE, priceType: PriceType.RAISE_LIMIT_PRICE };
  const [answer] = await common.instrOrderMulti({
    datas: common.calcOrderData(input).map((row) => instrRowOf(row)),
    params: { $autoAddOrder: { ...chase, ...params }, ...more },
  });
  // The row is the firm's own, so a test can wait for its matchqty or algostatus to change without
  // asking again.
  return firm.bookedBy(answer!)!;
}

test('a chase orders what is left at a fresh price, to the last share, and is stopped then', async () => {
  const window = await firm.open();
  const { ask, queued, told, service } = follow(window);
  const instr = await place(window);
  // The whole count of three is left, as the first order isn't a round of the chase.
  await vi.waitFor(() => expect(queued()).toMatchObject([{ id: instr.kid, interval: 5, left: 3, num: 3 }]));
  expect([instr.matchqty, instr.algostatus]).toEqual([0, '2']);

  // The queue reports two left after taking one. The service answers with a new order at the
  // market's present price, which fills all 300.
  ask({ method: 'add', datas: { [instr.kid]: { id: instr.kid, left: 2 } } });
  await vi.waitFor(() => expect(instr.matchqty).toBe(300), 5000);
  // the firm is asked to end it, once its last push has come
  await vi.waitFor(() => expect(instr.algostatus).toBe('3'), 3000);
  expect(told.some(({ method, datas }) => method === 'stop' && (datas as TradeRow[])[0]?.['id'] === instr.kid)).toBe(
    true,
  );
  // The order that was placed first and the one of the single round; a third would mean that the
  // chase went on after it was filled.
  expect([...firm.practice.exchange.orders.values()].filter(({ instrkid }) => instrkid === instr.kid)).toHaveLength(2);
  service.dispose();
  window.line.close();
});

test('a chase for an intention never orders beyond the price that its manager names, also where he has named it since', async () => {
  const window = await firm.open();
  const { ask, queued, service } = follow(window);
  const { exchange } = firm.practice;
  const last = Number(firm.securities.get('1:600000')!['closeprice']);
  const stock = { market: '1', stkcode: '600000', bsflag: '0B' };
  for (const priceMode of [PriceMode.FOLLOW_PRICE, PriceMode.MARKET_PRICE]) {
    // The intention has no price yet when the instruction is placed, so the limit isn't known at
    // the start and must be read when the round comes.
    const advicesno = exchange.advise({ ...stock, name: '', projectid: PROJECT, qty: 300, deadline: 0 });
    const instr = await place(window, { priceMode }, { advicesno });
    await vi.waitFor(() => expect(queued().some(({ id }) => id === instr.kid)).toBe(true));
    // Between the price of the placing and the market: for a close of 10.00 the order rests at
    // 9.10 and the manager allows 9.20. A round that ignored him would go near 10.00.
    const price = Math.ceil(last * 92) / 100;
    exchange.changeAdvice(advicesno, { price });
    // The round must not be asked for earlier, as the window wouldn't know the new price yet.
    await vi.waitFor(() => expect(window.cache.getAdvice().get(`${advicesno}`)!['adviceprice']).toBe(price));
    ask({ method: 'add', datas: { [instr.kid]: { id: instr.kid, left: 2 } } });
    const prices = () =>
      [...exchange.orders.values()].filter(({ instrkid }) => instrkid === instr.kid).map((order) => order.orderprice);
    await vi.waitFor(() => expect(prices()).toHaveLength(2), 3000);
    expect(prices()[1]).toBeLessThanOrEqual(price);
    exchange.cancelInstr(instr.instrsno, '600000SS');
  }
  service.dispose();
  window.line.close();
});

test('a chase at the market’s price goes as far as the day’s limit, and not only to where the instruction was placed', async () => {
  const window = await firm.open();
  const { ask, queued, service } = follow(window);
  const instr = await place(window, { priceMode: PriceMode.MARKET_PRICE, priceTypeSH: PriceType.SHF });
  await vi.waitFor(() => expect(queued()).toHaveLength(1));
  const sent: unknown[] = [];
  // Takes the place of the request and notes its mode and price. The row is a plain list, so the
  // price is found by the position of its key.
  window.requests.additionalOrder = ({ pricemode, instrstk }) => {
    const { keys, rows } = instrstk as { keys: string[]; rows: unknown[][] };
    sent.push([pricemode, rows[0]![keys.indexOf('price')]]);
  };
  const quote = vi.spyOn(window.cache, 'quote');
  // With a quote a purchase may go up to the day's highest price, 99 here. Without one the price
  // of the instruction is the only one known.
  for (const known of [{ maxrisevalue: 99, maxdownvalue: 1 }, undefined]) {
    quote.mockReturnValue(known as never);
    ask({ method: 'add', datas: { [instr.kid]: { id: instr.kid, left: 2 } } });
  }
  expect(sent).toEqual([
    [PriceMode.MARKET_PRICE, 99],
    [PriceMode.MARKET_PRICE, instr.instrprice],
  ]);
  firm.practice.exchange.cancelInstr(instr.instrsno, '600000SS');
  service.dispose();
  window.line.close();
});

test('a window that opens while exchanges trade sets the count going that an earlier one has stopped', async () => {
  const window = await firm.open();
  const { service, told } = follow(window);
  // There is no chase in this window; the message comes from the service's own tick, and doesn't
  // wait for one.
  clock.advance(1000);
  expect(told).toContainEqual({ method: 'start' });
  service.dispose();
  window.line.close();
});

test('a chase goes on as long as its own exchange trades, though others rest, and keeps its rounds while that rests', async () => {
  const window = await firm.open();
  const { ask, queued, service, told, closed } = follow(window);
  // The exchanges in general rest from here on, while the one of this instruction, '1', is still
  // open.
  closed.add('');
  const instr = await place(window);
  await vi.waitFor(() => expect(queued()).toHaveLength(1));
  // Rounds are counted and go no further, so the first one can't fill the instruction and end the
  // chase.
  const additionalOrder = vi.spyOn(window.requests, 'additionalOrder').mockImplementation(() => {});
  const lastOf = (...methods: string[]) => told.findLast(({ method }) => methods.includes(String(method)));
  const round = () => ask({ method: 'add', datas: { [instr.kid]: { id: instr.kid, left: 2 } } });
  clock.advance(1000);
  round();
  // The open exchange of one running chase is enough to keep the count going, and its round is
  // sent.
  expect([lastOf('pause', 'start'), additionalOrder.mock.calls.length]).toEqual([{ method: 'start' }, 1]);
  closed.add('1');
  // another one of the same user is due then
  round();
  // Reported as unsent, so the queue can give the round back: it isn't lost to the break.
  expect(lastOf('answered')).toEqual({ method: 'answered', datas: [{ id: instr.kid, isUnsent: true }] });
  clock.advance(1000);
  // With its exchange closed too nothing is left to count for, and the second round has added no
  // request.
  expect([lastOf('pause', 'start'), additionalOrder.mock.calls.length]).toEqual([{ method: 'pause' }, 1]);
  firm.practice.exchange.cancelInstr(instr.instrsno, '600000SS');
  service.dispose();
  window.line.close();
});

test('odd shares that are sold with a chase stay in the market: as a purchase they would be too few for another order', async () => {
  const { exchange } = firm.practice;
  const held = [...exchange.accounts.get(PROJECT)!.holdings.values()];
  // Needs a plain holding of more than 100 shares, which is then cut to 50, too few for a round
  // lot.
  const odd = held.find(({ stkcode, schemeid, sellable }) => /^600/.test(stkcode) && !schemeid && sellable > 100)!;
  const { stkcode } = odd;
  // Written straight into the exchange's rows before the window opens, so the window starts with a
  // holding of 50.
  Object.assign(odd, { stkholdqty: 50, sellable: 50, earlier: 50, baseqty: 50 });
  const window = await firm.open();
  const { queued, service } = follow(window);
  const chase = { interval: 5, num: 3, priceMode: PriceMode.FOLLOW_PRICE, priceType: PriceType.MATCH_PRICE_ONE };
  // A sale rests above the market, so this is 108% of the close, rounded down: 10.03 gives
  // 1083.24, then 1083, and so 10.83.
  const price = Math.floor(Number(firm.securities.get(`1:${stkcode}`)!['closeprice']) * 108) / 100;
  const { common } = window.rules.instr;
  const limit = { priceMode: PriceMode.LIMIT_PRICE, price, num: 50, funds: [{ asset: window.cache.asset(PROJECT)! }] };
  const datas = common.calcOrderData({ market: '1', stkcode, opType: 'Sale', bsflag: '0S', ...limit });
  const params = { $autoAddOrder: chase };
  const [answer] = await common.instrOrderMulti({ datas: datas.map((row) => instrRowOf(row)), params });
  const instr = firm.bookedBy(answer!, stkcode)!;
  await vi.waitFor(() => expect(queued()).toMatchObject([{ id: instr.kid }]));
  // The odd 50 are accepted for a sale with a chase, and the firm has the chase as running.
  expect([instr.instrqty, instr.algostatus]).toEqual([50, '2']);
  exchange.cancelInstr(instr.instrsno, `${stkcode}SS`);
  service.dispose();
  window.line.close();
});

test('a round that never left may go again, one that may have left never does, and no user is asked to send it', async () => {
  const window = await firm.open();
  const { ask, queued, service, told } = follow(window);
  const instr = await place(window);
  await vi.waitFor(() => expect(queued()).toHaveLength(1));
  const round = () => ask({ method: 'add', datas: { [instr.kid]: { id: instr.kid, left: 2 } } });
  const answers = () => told.filter(({ method }) => method === 'answered').map(({ datas }) => datas);
  const { additionalOrder } = window.requests;
  // The first answer says for certain that nothing went out. After the second the order may be at
  // the firm, and repeating it could buy twice.
  const fates: LbmAnswer[] = [{ errcode: NOT_SENT, isUnsent: true }, { errcode: TIMED_OUT }];
  for (const fate of fates) {
    // Answers at once, so both rounds are over before the loop ends and the order of the messages
    // is fixed.
    window.requests.additionalOrder = (_params, callback) => callback!(fate, null);
    round();
  }
  window.requests.additionalOrder = additionalOrder;
  // The queue learns the difference from isUnsent alone, and gives back the round where it is
  // true.
  expect(answers()).toEqual([[{ id: instr.kid, isUnsent: true }], [{ id: instr.kid, isUnsent: false }]]);
  firm.practice.exchange.cancelInstr(instr.instrsno, '600000SS');
  service.dispose();
  window.line.close();
});

test('a chase whose instruction was cancelled runs no longer, is not told as left, and nothing is asked of the firm', async () => {
  const window = await firm.open();
  const { ask, queued, service, tellLeft, told } = follow(window);
  const instr = await place(window);
  await vi.waitFor(() => expect(queued()).toHaveLength(1));
  firm.practice.exchange.cancelInstr(instr.instrsno, '600000SS');
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject({ method: 'stop', datas: [{ id: instr.kid }] }), 3000);
  // Still as it was: the service has ended its count and hasn't asked the firm to stop a chase
  // whose instruction is gone.
  expect(instr.algostatus).toBe('2');
  // A round that was already due and a late push both arrive after the end. Neither may revive the
  // chase or have it told as left.
  ask({ method: 'add', datas: { [instr.kid]: { id: instr.kid, left: 2 } } });
  window.cache.emit(storeEvent.InstrChange, [window.cache.getInstr(instr.kid)!]);
  expect([tellLeft.mock.calls, await service.stopAllChases()]).toEqual([[], []]);
  service.dispose();
  window.line.close();
});

test('a round that comes due while its user stops the chase orders nothing, and does where the stop is refused', async () => {
  const window = await firm.open();
  const { service, ask, told, queued } = follow(window);
  const ordersOf = ({ kid }: { kid: string }) =>
    [...firm.practice.exchange.orders.values()].filter(({ instrkid }) => instrkid === kid).length;
  // Asks for one round while the stop is on its way and for another once it is answered, then
  // leaves time for an order to reach the firm.
  const stopInTheSameSecond = async () => {
    const instr = await place(window);
    await vi.waitFor(() => expect(queued().some(({ id }) => id === instr.kid)).toBe(true));
    // Not awaited here on purpose: the first round has to fall between the request and its answer.
    const stopping = window.rules.stock.stopAddOrder({
      datas: [window.cache.getInstr(instr.kid)!],
      params: { approveflag: false, cancelflag: true, autoflag: '0' },
    });
    const round = () => ask({ method: 'add', datas: { [instr.kid]: { id: instr.kid, left: 2 } } });
    round();
    await stopping;
    round();
    await new Promise((resolve) => setTimeout(resolve, 100));
    return instr;
  };
  // the push that tells of it is late
  firm.practice.faults.add({ kind: 'losePush', topic: 'instr', after: 1 });
  const stopped = await stopInTheSameSecond();
  const unsent = { id: stopped.kid, isUnsent: true };
  // Just the order of the placing. The answer alone has to hold back the second round, since no
  // push has told the window of the stop.
  expect(ordersOf(stopped)).toBe(1);
  expect(told.filter(({ method }) => method === 'answered').map(({ datas }) => datas)).toEqual([[unsent], [unsent]]);
  firm.practice.faults.clear();
  firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.AUTO_ADD_ORDER_STOP, text: '柜台繁忙' });
  const running = await stopInTheSameSecond();
  // The placing and one more: a stop that was refused no longer holds the chase back.
  expect(ordersOf(running)).toBe(2);
  firm.practice.exchange.cancelInstr(running.instrsno, '600000SS');
  service.dispose();
  window.line.close();
});

test('a chase whose end nobody answers orders nothing more, and the firm is asked until its records say so', async () => {
  const window = await firm.open();
  const { service, ask, queued, tellTrouble } = follow(window);
  const instr = await place(window);
  await vi.waitFor(() => expect(queued()).toHaveLength(1));
  const { faults, exchange } = firm.practice;
  const orders = exchange.orders.size;
  const status = () => window.cache.getInstr(instr.kid)!['algostatus'];
  // Counts requests that arrive at the firm, also those whose answer is lost on the way back.
  const asked = vi.spyOn(exchange, 'stopChase');
  // Answers and pushes are lost twice each, so the window can't learn of the end before the third
  // request.
  faults.add({ kind: 'lose', funcid: PB_LBM.AUTO_ADD_ORDER_STOP, times: 2 });
  faults.add({ kind: 'losePush', topic: 'instr', times: 2 });
  window.requests.stopAutoAddOrder([window.cache.getInstr(instr.kid)!], false, true);
  for (const times of [1, 2, 3]) {
    await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(times), 3000);
    if (times < 3) expect(status()).toBe('2');
    await clock.advanceAsync(10_000);
    // A round in every interval shows that the chase stays held back for as long as its end is in
    // doubt.
    ask({ method: 'add', datas: { [instr.kid]: { id: instr.kid, left: 2 } } });
  }
  await vi.waitFor(() => expect(status()).toBe('3'), 3000);
  // No order was added, and three attempts brought the user one message and not three.
  expect([exchange.orders.size, tellTrouble.mock.calls.length]).toEqual([orders, 1]);
  faults.clear();
  service.dispose();
  window.line.close();
});

test('a chase ends with the right to its account: nothing more is asked of the firm, until its user has the account again', async () => {
  const window = await firm.open();
  const { service, ask, barred, queued, told, tellLeft, tellTrouble } = follow(window);
  // One chase simply runs, the other is in the middle of being stopped when the right to the
  // account goes.
  const [instr, stopping] = [await place(window), await place(window)];
  await vi.waitFor(() => expect(queued()).toHaveLength(2));
  const asked = [vi.spyOn(window.requests, 'additionalOrder'), vi.spyOn(window.requests, 'stopAutoAddOrderSimple')];
  const push = () => window.cache.emit(storeEvent.InstrChange, [window.cache.getInstr(instr.kid)!]);
  const round = (method: string, { kid }: { kid: string }) => ask({ method, datas: { [kid]: { id: kid, left: 2 } } });
  firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.AUTO_ADD_ORDER_STOP, text: '没有权限' });
  // The only request of the stop: it is refused, and would be repeated if the account weren't
  // barred right after.
  round('stop', stopping);
  barred.add(PROJECT);
  round('add', instr);
  // Long enough for a repeated stop to come due. The push afterwards tests that a new record
  // doesn't revive the chase either.
  await clock.advanceAsync(30_000);
  push();
  expect(asked.map(({ mock }) => mock.calls.length)).toEqual([0, 1]);
  expect(told.at(-1)).toMatchObject({ method: 'stop', datas: [{ id: instr.kid }, { id: stopping.kid }] });
  expect(tellTrouble).toHaveBeenCalledOnce();
  // Nothing is reported as left on logging out, since the user can't do anything about an account
  // he has lost.
  expect(await service.stopAllChases()).toEqual([]);

  // no record tells of that
  barred.clear();
  // The chase still runs at the firm. With the account back the service finds it by its own tick,
  // has it stopped, and tells the user.
  await clock.advanceAsync(1000);
  await vi.waitFor(() => expect(instr.algostatus).toBe('3'), 3000);
  expect(tellLeft).toHaveBeenCalledOnce();
  for (const { instrsno } of [instr, stopping]) firm.practice.exchange.cancelInstr(instrsno, '600000SS');
  service.dispose();
  window.line.close();
});

test('a chase whose end is refused twice by who has to approve it goes on', async () => {
  const window = await firm.open();
  const { service, ask, queued } = follow(window);
  const instr = await place(window);
  await vi.waitFor(() => expect(queued()).toHaveLength(1));
  // Feeds the window a push that differs from its own record in confirmstatus alone; the firm
  // knows nothing of it.
  const tell = (confirmstatus: string) =>
    window.cache.receive({ topic: 'instr', data: [{ ...window.cache.getInstr(instr.kid)!, confirmstatus }] });
  const order = vi.spyOn(window.requests, 'additionalOrder').mockReturnValue();
  // The mark of an earlier refusal is there before the stop is asked for, so it must not be taken
  // for the answer to it.
  tell('h');
  window.requests.stopAutoAddOrder([window.cache.getInstr(instr.kid)!], false, true);
  // The last mark equals the one from before. The change by way of 'f' is what shows that this
  // stop was refused as well.
  for (const confirm of ['f', 'h']) tell(confirm);
  ask({ method: 'add', datas: { [instr.kid]: { id: instr.kid, left: 2 } } });
  expect(order).toHaveBeenCalledOnce();
  firm.practice.exchange.cancelInstr(instr.instrsno, '600000SS');
  service.dispose();
  window.line.close();
});

test('what somebody else has ordered is chased at one terminal alone', async () => {
  const window = await firm.open();
  // The service works for 100009 in a window whose instructions are placed by somebody else.
  const { queued, service, tellLeft } = follow(window, 100009);
  const instr = await place(window);
  await vi.waitFor(() => expect(window.cache.getInstr(instr.kid)).toMatchObject({ algostatus: '2' }));
  // Neither queued nor told as left: the chase belongs to another terminal, so this one doesn't
  // touch it.
  expect([queued(), tellLeft.mock.calls, instr.algostatus]).toEqual([[], [], '2']);
  // else the windows that come next find it left
  window.requests.stopAutoAddOrder([window.cache.getInstr(instr.kid)!], false, true);
  await vi.waitFor(() => expect(instr.algostatus).toBe('3'), 3000);
  service.dispose();
  window.line.close();
});

test('what somebody has passed is chased at his terminal alone; where he may not chase it is stopped, and he hears it', async () => {
  const APPROVER = 100010;
  const [standard] = firm.practice.workflows.of(PROJECT);
  // A second step is added to the way, so an instruction waits for the approver before it is
  // ordered.
  firm.practice.changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [APPROVER]] });
  const [sender, approver] = [await firm.open(), await firm.open(String(APPROVER), 'assessor')];
  for (const mayChase of [true, false]) {
    // Both services listen before the placing, so the test sees which of the two takes the chase.
    const [sent, passed] = [follow(sender), follow(approver, APPROVER, mayChase)];
    const instr = await place(sender);
    await vi.waitFor(() => expect(approver.cache.getInstr(instr.kid)).toBeDefined());
    const datas = [approver.cache.getInstr(instr.kid)!];
    expect(await approver.rules.stock.approveOrder({ datas, opType: ApproveResult.PASS })).toMatchObject([
      { state: 'done' },
    ]);
    // Where the approver may not chase, his terminal has it ended at the firm, since the sender's
    // won't take it either.
    await vi.waitFor(() => expect(instr.algostatus).toBe(mayChase ? '2' : '3'), 3000);
    await vi.waitFor(() => expect(sender.cache.getInstr(instr.kid)).toMatchObject({ algostatus: instr.algostatus }));
    // The sender's terminal has none in both cases, the approver's has one if he may chase.
    expect([sent.queued().length, passed.queued().length]).toEqual([0, Number(mayChase)]);
    expect([sent.tellLeft.mock.calls, passed.tellLeft.mock.calls]).toEqual([[], mayChase ? [] : [[1]]]);
    // its order stays
    expect(instr.orderqty).toBe(300);
    firm.practice.exchange.cancelInstr(instr.instrsno, '600000SS');
    for (const { service } of [sent, passed]) service.dispose();
  }
  // The other tests place with the standard way and would otherwise wait for an approval that
  // nobody gives.
  firm.practice.changeWorkflow(standard!);
  for (const { line } of [sender, approver]) line.close();
});

test('who takes back a chase that somebody else carries out hears what stays of it, and takes that back by another press', async () => {
  const dealer = { uid: 100010, name: '许观澜' };
  const { exchange, workflows } = firm.practice;
  const [standard] = workflows.of(PROJECT);
  firm.practice.changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [dealer.uid]] });
  const window = await firm.open();
  const { cache, rules } = window;
  // One press of the button, with the questions to the user answered by stubs. By default it plans
  // to cancel, and planStop plans to end the chase alone.
  const take = (kid: string, planOf = planCancel) =>
    cancelInstructions(
      {
        ...{ clock, rules: rules.instr.common, underWay: new Set(), asked: { follow() {} }, sending() {} },
        record: (kid) => cache.getInstr(String(kid)),
        isResting: (kid) => cache.ordersOf(kid).some(({ orderstatus }) => orderstatus === '2'),
        onRecords: () => toDisposable(() => {}),
        ...{ isSilent: () => true, checkNextPersons: async () => true, confirm: async () => undefined },
      },
      [cache.getInstr(kid)!],
      planOf,
    );
  const notCancelled = '未发送 1 条（仅停止了追单，指令未撤销，请在今日指令中再次撤单）';
  // The rows are a resting order for all, a filled order for 100 of 300, and a press that asks for
  // the stop alone.
  for (const [ordered, isFilled, planOf, told] of [
    [300, false, planCancel, notCancelled],
    // he can order the rest
    [100, true, planCancel, notCancelled],
    [300, false, planStop, '成功 1 条（未成委托仍在市场，请撤单）'],
  ] as const) {
    const instr = await place(window);
    exchange.order(instr, ordered, instr.instrprice, dealer);
    const order = [...exchange.orders.values()].find(({ instrkid }) => instrkid === instr.kid)!;
    // Fills just the 100 that were ordered. No order rests then, but 200 can still be ordered, so
    // there is something to take back.
    if (isFilled) exchange['floor'].fulfil(order, order.orderprice, ordered);
    exchange.publish();
    await vi.waitFor(() => {
      expect(cache.getInstr(instr.kid)).toMatchObject({ algostatus: '2' });
      expect(cache.ordersOf(instr.kid)).toMatchObject([{ orderstatus: isFilled ? '8' : '2' }]);
    }, 3000);
    const taken = take(instr.kid, planOf);
    await vi.waitFor(() => expect(cache.getInstr(instr.kid)).toMatchObject({ algostatus: '3' }), 3000);
    // The press waits on the manual clock before it gives its result, so the clock has to move
    // before that is awaited.
    await clock.advanceAsync(1000);
    // All three are warnings, also the one that succeeded: something of the instruction is still
    // open.
    expect(summaryOf('撤单', (await taken)!)).toMatchObject({ kind: 'warning', text: expect.stringContaining(told) });
    // The chase is over by now, so the same press goes through to the instruction itself.
    expect(summaryOf('撤单', (await take(instr.kid))!)).toMatchObject({ kind: 'success' });
    expect(instr.instrstkstatus).toBe('3');
  }
  firm.practice.changeWorkflow(standard!);
  window.line.close();
});

test('a chase that nobody looks after is stopped by the page that comes next', async () => {
  const before = await firm.open();
  const first = follow(before);
  const [instr, filled] = [await place(before), await place(before)];
  await vi.waitFor(() => expect(first.queued()).toHaveLength(2));
  // the page is gone, and with it what it knew
  first.service.dispose();
  before.line.close();
  const { exchange } = firm.practice;
  const order = [...exchange.orders.values()].find(({ instrkid }) => instrkid === filled.kid)!;
  // Filled while no page is there to see it, so nobody has asked for the end of its chase.
  exchange['floor'].fulfil(order, order.orderprice, 300);
  const after = await firm.open();
  const second = follow(after);
  // it may have come before anybody listened
  const records = () => [instr, filled].map(({ kid }) => after.cache.getInstr(kid)!);
  await vi.waitFor(() => expect(records()).toEqual([expect.anything(), expect.anything()]));
  after.cache.emit(storeEvent.InstrChange, records());
  await vi.waitFor(() => expect([instr.algostatus, filled.algostatus]).toEqual(['3', '3']), 3000);
  // Both are stopped, but the user hears of one: the filled instruction has nothing left that he
  // would have to look after.
  expect([second.queued(), second.tellLeft.mock.calls]).toEqual([[], [[1]]]);
  second.service.dispose();
  after.line.close();
});

test('who leaves has his chases ended, and hears which one was not: that one is asked for again', async () => {
  const window = await firm.open();
  const { service, queued } = follow(window);
  const chases = [await place(window), await place(window)];
  await vi.waitFor(() => expect(queued()).toHaveLength(2));
  // Strikes one of the two requests. Which chase that is isn't fixed, so the states are compared
  // sorted below.
  firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.AUTO_ADD_ORDER_STOP, text: '柜台繁忙' });
  // Gives the outcomes that weren't successful, so the caller can name what still runs.
  const left = await service.stopAllChases();
  expect(left).toMatchObject([{ state: 'refused', reason: '柜台繁忙' }]);
  expect(chases.map(({ algostatus }) => algostatus).sort()).toEqual(['2', '3']);
  // The service isn't disposed of yet, and its ticks repeat the refused stop, which the firm now
  // accepts.
  for (let second = 0; second < 10; second++) clock.advance(1000);
  await vi.waitFor(() => expect(chases.map(({ algostatus }) => algostatus)).toEqual(['3', '3']), 3000);
  service.dispose();
  window.line.close();
});
