/*
 * Runs the automatic approval and ordering of instructions against a practice firm that is started
 * for the tests. A test places instructions at the firm's exchange, waits until the window's cache
 * has them, starts the service, and moves a manual clock on while real messages travel. Spies on
 * the exchange count what reached it, and faults make the firm refuse or delay answers. The firm,
 * the window and the clock are shared by the tests, while the service is built anew for each.
 */
import {
  Emitter,
  getStkid,
  instr_status_const,
  last_order_flag_const,
  ManualClock,
  PB_GSDT_InstrType,
  PB_LBM,
  type RowOutcome,
  storeEvent,
  TIMED_OUT,
  type TradeRow,
  userPostsOf,
} from '@ob/trade';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { InstrRow } from '../../../../practice/common/exchange/rows';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { AutoExecInstrService } from '../common/auto-exec';

// What goes on by itself, against the practice firm: a user places, approves and carries out for one product.

const [USER, PROJECT, POSTS] = [100014, 1021, 'im,assessor,dealer'];
const single = { instrtype: PB_GSDT_InstrType.Single };
/**
 * Time in the service passes when a test advances this clock, but the line to the firm works in
 * real time. The helpers below therefore have to move both.
 */
const clock = new ManualClock(Date.now());
let firm: TestFirm;
let window: Awaited<ReturnType<TestFirm['open']>>;
beforeAll(async () => {
  firm = await startFirm(clock);
  window = await firm.open(String(USER), POSTS, { person: USER });
});
afterAll(async () => {
  window.line.close();
  await firm.stop();
});

const line = { isCurrent: true, current: new Emitter<void>() };
const [tellRefused, tellDoubtful] = [vi.fn(), vi.fn()];
/**
 * Read through a closure at each call, so a test can change it after the service was built; it is
 * put back after each test.
 */
let toSign: (row: TradeRow) => boolean = () => false;
const on = { instAutoApprove: true, instAutoExec: true };
let service: AutoExecInstrService;
beforeEach(() => {
  const { cache, rules, adapter } = window;
  service = new AutoExecInstrService({
    ...{ clock, cache, rules: rules.stock, adapter, tellRefused, tellDoubtful },
    needsSomebody: (rows) => new Set(rows.filter((row) => toSign(row))),
    checkFundAutoApproveAuth: () => true,
    isReady: async () => true,
    isCurrent: () => line.isCurrent,
    onCurrent: line.current.event,
    // A push names rows, but the listener gets the cache's merged records of them, by kid, as they
    // are after the push.
    onInstrChange: (listener) =>
      cache.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) =>
        listener(new Map(rows.map((row) => [String(row['kid']), cache.getInstr(row['kid'])!]))),
      ),
    ...{ userId: () => USER, posts: () => userPostsOf(POSTS) },
  });
});
// The service goes first, so that it doesn't act on the next test's instructions. Faults and spies
// would otherwise reach into that test too.
afterEach(() => {
  service.dispose();
  firm.practice.faults.clear();
  vi.restoreAllMocks();
  vi.clearAllMocks();
  toSign = () => false;
});

/** Waits at the exchange, as the market doesn't come to its price. */
function place(count = 1, uid = USER, stkcode = '600000'): InstrRow[] {
  // A purchase at 91% of the last close, rounded up to a cent: a close of 10.03 gives 912.73, then
  // 913, and so 9.13.
  const price = Math.ceil(Number(firm.securities.get(`1:${stkcode}`)!['closeprice']) * 91) / 100;
  const one = { projectid: PROJECT, market: '1', stkcode, bsflag: '0B', qty: 300, amount: 0, more: {}, price };
  return Array.from({ length: count }, () => {
    const [done] = firm.practice.exchange.place([{ ...one, pricemode: '2' }], { uid, name: '' }, single);
    expect(done!.errmsg).toBe('');
    // Gives the exchange's own row and not a copy. Tests see its orderqty change, and the spies
    // can compare by identity.
    return firm.practice.exchange.findInstr(Number(done!['instrsno']), '1', stkcode)!;
  });
}
/** What the firm was asked for about each. */
function follow() {
  // Must be called before the actions it is to count. Each pair is the calls of handOn and then of
  // order, so [1, 0] is an instruction that was handed on and not ordered.
  const { exchange } = firm.practice;
  const asked = [vi.spyOn(exchange, 'handOn'), vi.spyOn(exchange, 'order')];
  return (instr: InstrRow) => asked.map(({ mock }) => mock.calls.filter(([row]) => row === instr).length);
}
/**
 * Placing returns before the push has reached the window, so tests wait here where the service has
 * to find the instructions at its start.
 */
const seen = (instrs: readonly InstrRow[]) =>
  vi.waitFor(() => expect(instrs.every(({ kid }) => window.cache.getInstr(kid))).toBe(true));
/** Time goes on while the line works. */
async function pass(until: () => void): Promise<void> {
  // Every attempt moves the clock by 250 ms, and the pauses between attempts give messages time to
  // arrive. It fails after five seconds of real time.
  await vi.waitFor(() => {
    clock.advance(250);
    until();
  }, 5000);
}
/**
 * One second on the clock and a quarter of a second in real time. It stands before checks that
 * something did not happen, which would otherwise pass for being too early.
 */
async function idle(): Promise<void> {
  for (let i = 0; i < 5; i++) {
    clock.advance(200);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

test('scans, pushes and answers that overlap hand each instruction on once, and order it once', async () => {
  const asked = follow();
  const before = place(20);
  await seen(before);
  // the push is here before the answer
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.CMTL_INSTRANSFER, ms: 300 });
  service.start(on);
  const after = place(20);
  // Fires every 30 ms while the answers take 300, so new scans begin while earlier requests are
  // still open.
  const scanning = setInterval(() => line.current.fire(), 30);
  const all = [...before, ...after];
  await pass(() => expect(all.filter(({ orderqty }) => orderqty < 300)).toEqual([]));
  clearInterval(scanning);
  // The quantities are complete by now; a second request for the same instruction would still show
  // up in this pause.
  await idle();
  // The set folds 40 instructions into one entry, which proves that each had exactly one call of
  // both kinds.
  expect(new Set(all.map((instr) => asked(instr).join()))).toEqual(new Set(['1,1']));
  expect([tellRefused.mock.calls, tellDoubtful.mock.calls]).toEqual([[], []]);
});

test('nothing begins while pushes may be missing, and nothing that came meanwhile is forgotten', async () => {
  const asked = follow();
  // The instructions reach the cache although the line isn't current, so it is the service that
  // has to hold back.
  line.isCurrent = false;
  service.start(on);
  const instrs = place(3);
  await seen(instrs);
  await idle();
  expect(instrs.map(asked)).toEqual(Array(3).fill([0, 0]));
  line.isCurrent = true;
  // Nothing is placed or pushed after this, so the three have to be found among the records that
  // came before.
  line.current.fire();
  await pass(() => expect(instrs.map(({ orderqty }) => orderqty)).toEqual([300, 300, 300]));
});

test('nothing is handed on for an account that was taken from the user until he has it again, with its records of now', async () => {
  const { cache } = window;
  const asked = follow();
  const [instr] = place() as [InstrRow];
  await seen([instr]);
  // The instruction is still open at the firm; what is gone is the window's right to rely on its
  // records of this account.
  cache.loseRecords([String(PROJECT)]);
  service.start(on);
  line.current.fire();
  await idle();
  expect(asked(instr)).toEqual([0, 0]);
  let end = () => {};
  // The load hangs until end is called, which keeps the account between lost and loaded for the
  // second check.
  void cache.loadApart([String(PROJECT)], () => new Promise((resolve) => (end = () => resolve(true))));
  line.current.fire();
  await idle();
  expect(asked(instr)).toEqual([0, 0]);
  // No further event is fired here: the end of the load has to be enough to set the instruction
  // going.
  end();
  await pass(() => expect(instr.orderqty).toBe(300));
});

test('what was refused stays with the user until all is looked at anew', async () => {
  const asked = follow();
  const [instr] = place() as [InstrRow];
  await seen([instr]);
  firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.CMTL_INSTRANSFER, text: '柜台繁忙' });
  service.start(on);
  await pass(() => expect(tellRefused).toHaveBeenCalledTimes(1));
  // A push about the refused instruction must not count as a reason to try again. The fault is
  // used up, so another try would reach handOn and be counted.
  window.cache.emit(storeEvent.InstrChange, [window.cache.getInstr(instr.kid)!]);
  await idle();
  expect(asked(instr)).toEqual([0, 0]);
  // A line that is current again is such a reason: everything is looked at anew, and this time the
  // firm accepts.
  line.current.fire();
  await pass(() => expect(instr.orderqty).toBe(300));
});

test('who cancels in the same moment isn’t told to look after what was refused', async () => {
  const [cancelled, refused] = place(2) as [InstrRow, InstrRow];
  await seen([cancelled, refused]);
  firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.CMTL_INSTRANSFER, text: '柜台繁忙', times: 2 });
  service.start(on);
  // Comes right after the start, so the cancellation crosses the request for the same instruction.
  // Both requests are refused, but one of them no longer concerns anybody.
  firm.practice.exchange.cancelInstr(cancelled.instrsno, getStkid(cancelled));
  await pass(() => expect(tellRefused).toHaveBeenCalledTimes(1));
  const [[told]] = tellRefused.mock.calls as [[RowOutcome[]]];
  expect(told.map(({ row }) => row['kid'])).toEqual([refused.kid]);
  // The firm outlives the test, and an instruction left open would be picked up by the service of
  // the next one.
  firm.practice.exchange.cancelInstr(refused.instrsno, getStkid(refused));
});

test('a refusal that the firm marks in the record is told, also to who has switched it off since', async () => {
  const { exchange, faults } = firm.practice;
  const marked = place(2) as [InstrRow, InstrRow];
  await seen(marked);
  faults.add({ kind: 'refuse', funcid: PB_LBM.CMTL_INSTRANSFER, text: '柜台繁忙', times: 2 });
  const [failed, left] = marked;
  service.start(on);
  // Changes the firm's row without telling the window. The push is sent by hand further down, so
  // the refusals are known before the mark is.
  Object.assign(failed, { confirmstatus: 'Y', lastorderflag: last_order_flag_const.innerOrderFail });
  // Small steps stop at the moment when both refusals are noted and the user hasn't been told yet.
  await vi.waitFor(() => {
    clock.advance(50);
    expect(service['refused'].size).toBe(2);
  });
  exchange['changed']('instr', failed.projectid, failed);
  exchange.publish();
  // Switched off between the refusal and the telling, which must still happen, for the marked one
  // and the plain one together.
  service.change({ instAutoApprove: false, instAutoExec: false });
  await pass(() => expect(tellRefused).toHaveBeenCalledTimes(1));
  const [[told]] = tellRefused.mock.calls as [[RowOutcome[]]];
  expect(told.map(({ row }) => row['kid'])).toEqual([failed.kid, left.kid]);
  for (const instr of marked) exchange.cancelInstr(instr.instrsno, getStkid(instr));
});

test('a refusal that comes after he has switched it off is told all the same, and while the records are loaded anew', async () => {
  const [instr] = place() as [InstrRow];
  await seen([instr]);
  firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.CMTL_INSTRANSFER, text: '柜台繁忙' });
  const { rules } = service['host'];
  // Bound before the spy is set, as the replacement below would otherwise call itself.
  const send = rules.approveOrder.bind(rules);
  const records = vi.spyOn(window.cache, 'getInstr');
  vi.spyOn(rules, 'approveOrder').mockImplementationOnce((approval) => {
    service.change({ instAutoApprove: false, instAutoExec: false });
    // From the answer on the cache seems to have no instructions, as while it loads. The refusal
    // has to be told without finding its record.
    return send(approval).finally(() => records.mockReturnValue(new Map() as never));
  });
  service.start(on);
  await pass(() => expect(tellRefused).toHaveBeenCalledTimes(1));
  firm.practice.exchange.cancelInstr(instr.instrsno, getStkid(instr));
});

test('what another terminal of the user has handed on in the same moment isn’t told as refused', async () => {
  const [instr] = place() as [InstrRow];
  await seen([instr]);
  const { rules } = service['host'];
  const send = rules.approveOrder.bind(rules);
  const sent = vi.spyOn(rules, 'approveOrder').mockImplementationOnce((approval) => {
    // The firm has the instruction handed on just before this terminal's own request arrives,
    // which is then refused for being too late.
    firm.practice.exchange.handOn(instr, USER, { uid: USER, name: '' });
    return send(approval);
  });
  // he carries it out by hand
  service.start({ ...on, instAutoExec: false });
  await pass(() => expect(service['refused'].size).toBe(1));
  expect(await sent.mock.results[0]!.value).toMatchObject([{ state: 'refused' }]);
  // Three seconds on the clock, so that the telling would have come if the record didn't show that
  // the instruction has moved on.
  for (let i = 0; i < 3; i++) await idle();
  expect([window.cache.getInstr(instr.kid)!['FN_EX_INSTRSTATUS'], tellRefused.mock.calls]).toEqual(['04', []]);
  firm.practice.exchange.cancelInstr(instr.instrsno, getStkid(instr));
});

test('who has logged out hears of no refusal any more', async () => {
  const [instr] = place() as [InstrRow];
  await seen([instr]);
  firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.CMTL_INSTRANSFER, text: '柜台繁忙' });
  service.start(on);
  await vi.waitFor(() => {
    clock.advance(50);
    expect(service['refused'].size).toBe(1);
  });
  service.dispose();
  // Far more time than a pending refusal needs, so a timer that outlived the service would show
  // here.
  clock.advance(5000);
  expect(tellRefused).not.toHaveBeenCalled();
  firm.practice.exchange.cancelInstr(instr.instrsno, getStkid(instr));
});

test('an order whose answer and push are lost is never sent again: the user hears of it', async () => {
  const asked = follow();
  // Ordering is off at first, so that the instruction stops between the two steps and the loss can
  // be set up for the order alone.
  service.start({ ...on, instAutoExec: false });
  const [instr] = place() as [InstrRow];
  await pass(() => expect(window.cache.getInstr(instr.kid)).toMatchObject({ FN_EX_INSTRSTATUS: '04' }));
  expect(asked(instr)).toEqual([1, 0]);
  const { requests } = window;
  // Nothing reaches the firm, so no push follows either. The service learns no more than that the
  // time ran out, and can't tell this from an order that was carried out.
  const send = vi.spyOn(requests, 'batchOrder').mockImplementation((_rows, callback) => {
    callback!({ errcode: TIMED_OUT, errmsg: '' } as never, undefined as never);
  });
  service.change(on);
  await pass(() => expect(tellDoubtful.mock.calls).toEqual([[1]]));
  // Even a full scan, which tries refused ones again, must leave this one alone, as a second order
  // could double the first.
  line.current.fire();
  await idle();
  expect(send).toHaveBeenCalledTimes(1);
});

test('leaves what others have placed or want back, and what is to be signed', async () => {
  const asked = follow();
  const way = firm.practice.workflows.of(PROJECT).find(({ sno }) => sno === 2)!;
  // With this way USER is next for what 100001 places, so those instructions do come to him and
  // are left alone for another reason.
  firm.practice.changeWorkflow({ ...way, nodes: [[100001], [USER], [USER]], sno: 3 });
  const [others, signed] = [place(2, 100001), place(1, USER, '600001')];
  toSign = ({ stkcode }) => stkcode === '600001';
  // he has ordered a part of it by hand, and is asked to take it back
  const [, half] = others as [InstrRow, InstrRow];
  // These calls are the test's own and pass through the spies, which is why half shows [1, 1]
  // below and not [0, 0].
  firm.practice.exchange.handOn(half, USER, { uid: USER, name: '' });
  firm.practice.exchange.order(half, 100, half.instrprice, { uid: USER, name: '' });
  firm.practice.exchange.askToCancel(half, { uid: USER, name: '' });
  await seen([...others, ...signed]);
  service.start(on);
  await idle();
  expect([...others, ...signed].map(asked)).toEqual([
    [0, 0],
    [1, 1],
    [0, 0],
  ]);
  // The request to take it back is still open: the service has neither ordered the other 200 nor
  // cancelled anything.
  expect(half.instrstkstatus).toBe(instr_status_const.valid);
});
