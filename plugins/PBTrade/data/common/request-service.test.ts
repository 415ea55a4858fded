/*
 * Drives TradeRequestService against a host made by hand and checks what goes out to the firm,
 * what callers hear and which notices appear. Each request lands in `calls`, while `answer` and
 * `patience` decide whether and when a reply comes; a test that wants a late reply calls the
 * stored callback itself. Time moves only through the shared ManualClock, so timeouts are reached
 * by advancing it, and `beforeEach` must run its leftovers out before it builds a new service.
 * Arrivals of records are played through `service.trace`, `service.conditionArrived`,
 * `cache.untold` and the `changed` emitter. The cases near the end encode and decode binary
 * requests to compare the values that are read on the other side.
 */
import {
  type Callback,
  Emitter,
  type LbmAnswer,
  type LbmResult,
  ManualClock,
  type Notice,
  PB_LBM,
  TIMED_OUT,
  type TradeRow,
  toDataset,
} from '@ob/trade';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { convertRequest } from '../../../../base/schema/common/convert';
import { isBinaryCall } from '../../../../base/schema/common/requests';
import { decodeRequest } from '../../../../base/schema/node/firm';
import { encodeRequest } from '../../../../base/schema/node/terminal';
import { type RequestHost, TradeRequestService } from './request-service';
import { TraceStage } from './trace-marks';
import { UntoldInstrs } from './untold-instrs';

type Options = NonNullable<Parameters<RequestHost['api']['callLBMAsync']>[2]>;

/**
 * In the order of sending. The options are kept because they hold the callback, through which a
 * test can deliver an answer long after the request.
 */
let calls: { funcid: number; params: TradeRow; options: Options }[];
/**
 * Callbacks and notices share this one list, as their order relative to each other is what the
 * table of "who is told first" compares.
 */
let told: string[];
let notices: Notice[];
/** What the firm says: nothing for no answer in time. */
let answer: (funcid: number) => LbmAnswer | undefined;
/** When the back end gives up waiting for one. */
let patience: Promise<void>;
let service: TradeRequestService;
/**
 * The same object that the service holds, not a copy: what a test reports to `untold` or assigns
 * to it is seen by the service.
 */
let cache: { untold: UntoldInstrs };
/** Of the instructions that are asked about. */
let records: TradeRow[] = [];
/**
 * Stands behind `cache.on` whatever event is asked for. Tests change `records` in place, which
 * nobody notices until they fire this; its `size` tells whether listeners were left behind.
 */
let changed: Emitter<void>;
/**
 * One clock for the whole run, never set back. Tests therefore reckon from `clock.passed()` and
 * not from zero.
 */
const clock = new ManualClock();

/**
 * Two levels of error: no answer at all becomes TIMED_OUT on the result, while any answer, even a
 * refusal, has errcode 0 here and carries its own error inside `jdata`. So `refuse(30005)` arrives
 * as errcode 0 with `jdata.errno` -1.
 */
function resultOf(funcid: number, jdata: LbmAnswer | null): LbmResult {
  const { errcode, errmsg } = jdata ? { errcode: 0, errmsg: '' } : { errcode: TIMED_OUT, errmsg: '数据查询超时' };
  return { req: null, jdata, data: [], funcid, errcode, errmsg };
}

beforeEach(async () => {
  // what the last test has left to be told
  await clock.advanceAsync(120_000);
  // Only after the clock has run out: the old service's last notices still go into these
  // variables, and would otherwise be counted in the next test.
  [calls, told, notices, records] = [[], [], [], []];
  changed = new Emitter();
  answer = (funcid) => ({ funcid, errno: 0 });
  patience = Promise.resolve();
  const host = {
    clock,
    api: {
      // Runs without a pause up to its first `await`, so a request is recorded, and its callback
      // called if there is an answer, before the service gets the promise back. Without an answer
      // the callback is never called from here; the promise stays open until `patience` resolves
      // and then yields TIMED_OUT.
      async callLBMAsync(funcid: number, params: TradeRow, options: Options = {}) {
        // Before `answer` is asked, since one test builds its answer from the message id of the
        // last entry.
        calls.push({ funcid, params, options });
        const result = resultOf(funcid, answer(funcid) ?? null);
        if (result.jdata) options.callback?.(result);
        else await patience;
        return result;
      },
      queryQuote: vi.fn(async (list: TradeRow[]) => list.map((entry) => ({ ...entry, lastprice: 5 }))),
    },
    cache: {
      asset: () => undefined,
      // Whatever account is asked for, these are all the records; picking the right one out of
      // them is left to the service.
      instrsOf: () => records,
      getInstr: (kid: string) => records.find((row) => row['kid'] === kid),
      on: (_event: string, listener: () => void) => changed.event(listener),
      untold: new UntoldInstrs(),
      records: () => new Map(),
      quotes: new Map<string, unknown>(),
      updateStock(market: string, stkcode: string, quote: unknown) {
        this.quotes.set(`${market}:${stkcode}`, quote);
      },
      getETFBaseInfo: () => [
        { ofcode: '510051', chaneltype: '2' },
        { ofcode: '510052', chaneltype: '1' },
      ],
      today: () => '20260610',
    },
    ...{ userId: () => 7, machine: () => ({ ip: '10.0.0.1', mac: '02' }), anyFlag: { bsflag: '@', market: '@' } },
    // Gives away what it was asked with: a 9, then the digits of all arguments run together. A
    // transferoperid of 91001 means that the arguments had just the digits 1001.
    nextOperator: (...asked: unknown[]) => `9${asked.join('')}`.replace(/\D/g, ''),
    sendNotice(notice: Notice) {
      notices.push(notice);
      told.push('notice');
    },
  };
  cache = host.cache;
  // The cast is needed because the host has only those members that these tests reach.
  service = new TradeRequestService(host as unknown as RequestHost);
});

/**
 * Writes down the places of the arguments: `(undefined, answer)` becomes "-,answer" and `(answer,
 * null)` becomes "answer,null". Undefined and null are kept apart since the methods differ in
 * which of them they pass.
 */
const callback: Callback = (...args) =>
  told.push(args.map((arg) => (arg === null ? 'null' : arg ? 'answer' : '-')).join());
const refuse = (funcid: number) => ({ funcid, errno: -1, errmsg: '不行' });
const table = toDataset(['projectid', 'market', 'stkcode', 'applyqty1'], [[1, '1', '600000', 5]]);

/**
 * Has quantities that differ on purpose of comparison: 300 instructed but 200 to be executed, so
 * an expected value shows which field it came from. It has no `stkid`; the requests that carry one
 * have to derive it.
 */
const instr: TradeRow = {
  ...{ kid: '100_0_600000SS', instrsno: 100, instrsnomodi: 2, projectid: 1001, combid: 0, schemeid: 3, market: '1' },
  ...{
    stkcode: '600000',
    bsflag: '0B',
    instrtype: '1',
    instrqty: 300,
    instramt: 3000,
    ori_param_value_instr_stk: '{"a":1}',
  },
  ...{
    FN_EX_EXEC_ORDERPRICE: 10.5,
    FN_EX_EXEC_ORDERQTY: 200,
    remark: '原因',
    algoparam: '{}',
    ordersno: 55,
    orderdate: 20240105,
  },
};

describe('placing', () => {
  // A trial wins over a hedge: with both set the request goes out as RISK_PRECALC. The text "0"
  // counts as not set, although it is truthy in JavaScript.
  test.each<[TradeRow, number]>([
    [{}, PB_LBM.INSTR_ORDER_MULTI],
    [{ ishedgestategy: '1' }, PB_LBM.HEDGE_INSTR_ORDER],
    [{ ishedgestategy: '1', risk_precalc: 1 }, PB_LBM.RISK_PRECALC],
    [{ risk_precalc: '0' }, PB_LBM.INSTR_ORDER_MULTI],
  ])('%o goes out as %i', (params, funcid) => {
    service.instrOrderMulti({ ...params, instrstk: table });
    expect(calls[0]?.funcid).toBe(funcid);
  });

  // Both tables are given each time, and `businclass` decides which one leaves: "4" keeps only
  // `ft_instrstk`, "1" only `instrstk`, and "1" with `ishedgestategy` keeps both.
  test("futures have a table of their own, hedges of the market both, and names are told in the firm's letters", () => {
    const given = { instrstk: table, ft_instrstk: table, schemename: '成长', utf2gbk: 'remark,' };
    const place = (more: TradeRow) => service.instrOrderMulti({ ...given, ...more });
    for (const more of [{ businclass: '4' }, { businclass: '1' }, { businclass: '1', ishedgestategy: '1' }])
      place(more);
    // The column `applyqty1` goes out as `targetqty`; the other columns keep their names and
    // places.
    const renamed = { keys: ['projectid', 'market', 'stkcode', 'targetqty'] };
    expect(calls.map(({ params }) => [params['instrstk'], params['ft_instrstk']])).toMatchObject([
      [undefined, renamed],
      [renamed, undefined],
      [renamed, renamed],
    ]);
    // `schemename` is added to the list of fields to be converted, behind the "remark," that the
    // caller had put there.
    expect(calls[0]?.params['utf2gbk']).toBe('remark,schemename');
    // The renaming must not reach the caller's own table, which is used again for the next order.
    expect(given.instrstk.keys).toContain('applyqty1');
    // Without parameters nothing is sent, so the count stays at the three from the loop.
    service.instrOrderMulti(undefined, callback);
    expect(calls).toHaveLength(3);
  });

  // The message id of the request is written into `Base.msgid` of every row, which is how a record
  // that is pushed later can be matched to its order. The parameters may come as an object or as
  // text, and go out as text with what `Base` already held, here `IPaddr`, still in it.
  test('an order is followed from its beginning by the id that its rows carry, a trial is not', () => {
    const marks = vi.spyOn(service.trace, 'mark');
    const told = [{}, '{"Base":{"IPaddr":"10.0.0.1"}}'];
    const instrstk = toDataset(
      ['projectid', 'ori_paramvalue'],
      told.map((one, at) => [at, one]),
    );
    // Echoes the id of the request that is being answered, which works because the request is
    // already in `calls` by then.
    answer = (funcid) => ({ funcid, errno: 0, reqmsgid: calls.at(-1)!.options.msgID });
    service.instrOrderMulti({ instrstk });
    const { params, options } = calls[0]!;
    const { rows } = params['instrstk'] as ReturnType<typeof toDataset>;
    expect(rows.map(([, text]) => JSON.parse(String(text)))).toEqual([
      { Base: { msgid: options.msgID } },
      { Base: { IPaddr: '10.0.0.1', msgid: options.msgID } },
    ]);
    // Sorted, as only the set of stages matters here: 0, 1 and 2, each marked once under the same
    // id.
    expect(marks.mock.calls.map(([stage, { traceid }]) => `${stage} ${traceid}`).sort()).toEqual(
      [0, 1, 2].map((stage) => `${stage} ${options.msgID}`),
    );
    // The trial adds no mark to the three, and its table leaves with the rows as given, without a
    // message id.
    answer = (funcid) => ({ funcid, errno: 0 });
    service.instrOrderMulti({ instrstk, risk_precalc: 1 });
    expect([marks.mock.calls.length, calls[1]!.params['instrstk']]).toEqual([3, instrstk]);
  });
});

// Each row has the expected list for an answer and then for a refusal. They differ by method:
// `instrOrderMulti` sends its notice before it calls back, `batchOrder` calls back first and has a
// notice only for a refusal, `batchCancelOrder` expects none. Cancels of instructions and orders
// fill the empty place with null, the others with undefined.
test.each<[string, (callback: Callback) => void, string[], string[]]>([
  [
    'instrOrderMulti',
    (done) => service.instrOrderMulti({ instrstk: table }, done),
    ['notice', '-,answer'],
    ['notice', 'answer,-'],
  ],
  ['batchOrder', (done) => service.batchOrder([instr], done), ['-,answer'], ['answer,-', 'notice']],
  [
    'batchCancelInstr',
    (done) => service.batchCancelInstr([instr], '0', done),
    ['null,answer'],
    ['answer,null', 'notice'],
  ],
  ['batchCancelOrder', (done) => service.batchCancelOrder([instr], true, done), ['null,answer'], ['answer,null']],
  [
    'cancelling file orders',
    (done) => service.batchCancelFoInstr({ instrstk: table }, done),
    ['-,answer'],
    ['notice', 'answer,-'],
  ],
  [
    'condition orders',
    (done) => service.managerCondtionOrderBath([{}], done),
    // the firm has nothing to say of it
    ['-,answer'],
    ['notice', 'answer,-'],
  ],
])('%s: who is told first, and in which place', async (_name, send, good, bad) => {
  send(callback);
  await vi.waitFor(() => expect(told).toEqual(good));
  // Emptied before the second request, so that the list holds nothing of the first.
  told = [];
  answer = refuse;
  send(callback);
  await vi.waitFor(() => expect(told).toEqual(bad));
});

// `patience` has already resolved here, so the back end gives up at once and the clock needn't
// move. Both callers get TIMED_OUT as an error, but the wording has to leave the result open: a
// user who reads of a failure might order a second time.
test('what never came is unknown, and never told as a failure', async () => {
  answer = () => undefined;
  const errors: unknown[] = [];
  service.batchCancelInstr([instr], '0', (error) => errors.push(error));
  service.managerSchemeInfo(0, { schemename: '成长' }, (error) => errors.push(error));
  await vi.waitFor(() => expect(errors).toHaveLength(2));
  expect(errors).toMatchObject([{ errcode: TIMED_OUT }, { errcode: TIMED_OUT }]);
  for (const { message } of notices) {
    expect(message['title']).toBe('指令结果未知，请核对后再操作');
    expect(message['remark']).not.toContain('失败');
  }
  // the answer comes after all
  calls[0]!.options.callback!(resultOf(30005, refuse(30005)));
  // The late refusal calls nobody back a second time, hence still two errors, but its text does
  // reach the notices.
  expect([errors.length, notices.at(-1)?.message['remark']]).toEqual([2, '不行（指令100）']);
});

// The raw message has bracketed technical parts in front of its reason. Caller and notice both get
// the reworded text, and `isUnsent` stays on the answer, so that a caller can still tell "not
// sent" from "unknown".
test('what never left is told in the words of users, to its caller and in the notice centre', () => {
  const errmsg = '[PBAgent][callConnector][funcid: 30002][reqmsgid: 7]会话已失效';
  answer = (funcid) => ({ funcid, errcode: -1, errmsg, isUnsent: true });
  const answers: LbmAnswer[] = [];
  service.instrOrderMulti({ instrstk: table }, (error) => answers.push(error!));
  const told = '登录已失效，请求未发送。请退出登录，重新登录并核对后再操作';
  expect(answers).toMatchObject([{ errmsg: told, isUnsent: true }]);
  expect(notices).toMatchObject([{ message: { remark: told } }]);
});

describe('without an answer', () => {
  let giveUp: () => void;
  beforeEach(() => {
    // the back end waits much longer than users do
    answer = () => undefined;
    // Never resolves unless a test calls `giveUp`, so within this group a timeout comes from the
    // service's own clock. Runs after the outer `beforeEach`, whose answer and patience it
    // replaces.
    patience = new Promise((resolve) => (giveUp = resolve));
  });

  // The limit is exact: nothing at 9999 ms, TIMED_OUT at 10000. The callback is used up by that;
  // what comes afterwards resolves the `later` promise of the answer that was given, so `answers`
  // keeps its one entry.
  test('a caller is told after ten seconds, and hears what comes after all', async () => {
    const answers: LbmAnswer[] = [];
    service.batchCancelInstr([instr], '0', (error) => answers.push(error!));
    clock.advance(9999);
    expect(answers).toEqual([]);
    clock.advance(1);
    expect(answers).toMatchObject([{ errcode: TIMED_OUT, funcid: PB_LBM.BATCH_INSTR_CANCEL }]);
    calls[0]!.options.callback!(resultOf(30005, refuse(30005)));
    expect(await answers[0]!.later).toMatchObject({ errmsg: '不行' });
    expect(answers).toHaveLength(1);
  });

  // Each order has two rows and so needs two different records. The pushes a, a, b complete the
  // first order, because a repeated `kid` counts once; the second has only "a" when its time is
  // up, and its `later` waits for "b".
  test('records that show all of an order are as good as its answer, before and after its caller gave up', async () => {
    const answers: LbmAnswer[] = [];
    const row = [1, '{}'];
    const place = () => {
      const instrstk = toDataset(['projectid', 'ori_paramvalue'], [row, row]);
      service.instrOrderMulti({ instrstk }, (error, answer) => answers.push((error ?? answer)!));
      // Read from what was sent, not from `row`: only the sent text has the message id that ties a
      // push to this order.
      const { rows } = calls.at(-1)!.params['instrstk'] as ReturnType<typeof toDataset>;
      return (kid: string) =>
        service.trace.mark(TraceStage.pushed, { ...instr, kid, ori_param_value_instr_stk: rows[0]![1] });
    };
    const [push, pushLate] = [place(), place()];
    for (const kid of ['a', 'a', 'b']) push(kid);
    pushLate('a');
    // the answer may be right behind
    clock.advance(999);
    expect(answers).toEqual([]);
    // A complete order is told 1000 ms after its last record, not at once. With the 9000 ms below
    // that makes the ten seconds after which the other order is given up.
    clock.advance(1);
    expect(answers.map(({ errcode }) => errcode)).toEqual([0]);
    clock.advance(9000);
    expect(answers.map(({ errcode }) => errcode)).toEqual([0, TIMED_OUT]);
    let later: LbmAnswer | undefined;
    void answers[1]!.later!.then((answer) => (later = answer));
    pushLate('a');
    // A real turn of the event loop, which lets promise callbacks run; the manual clock has no
    // part in it.
    await new Promise(setImmediate);
    expect(later).toBeUndefined();
    pushLate('b');
    await new Promise(setImmediate);
    expect(later).toMatchObject({ errcode: 0 });
    // answers that come now say what has been told
    const before = notices.length;
    for (const { funcid, options } of calls) options.callback!(resultOf(funcid, { funcid, errno: 0 }));
    expect([answers.length, notices.length]).toEqual([2, before]);
    // nor is it in doubt again once the back end has given them up
    giveUp();
    await new Promise(setImmediate);
    expect([answers.length, notices.length]).toEqual([2, before]);
  });

  // Two orders time out and only the first has a record. Before the second may be called absent, a
  // trial must have been answered by the firm, and the records must be complete up to a moment
  // after that. Completeness reported earlier doesn't count, hence the second `completeUntil`.
  test('who was told that an order is unknown hears that it has no record, once the firm’s records are complete without it', async () => {
    const answers: LbmAnswer[] = [];
    const place = () => {
      const instrstk = toDataset(['kid', 'ori_paramvalue'], [['', '{}']]);
      service.instrOrderMulti({ instrstk }, (error, answer) => answers.push((error ?? answer)!));
      return (calls.at(-1)!.params['instrstk'] as ReturnType<typeof toDataset>).rows[0]![1];
    };
    const [came] = [place(), place()];
    cache.untold.arrived({ kid: 'a', ori_param_value_instr_stk: came });
    clock.advance(10_000);
    const later = answers.map((one) => one.later);
    const before = notices.length;
    let giveUp = () => {};
    // A promise of its own for the trials to come, so that they hang until the test lets them go,
    // while the two orders still wait on the old one.
    patience = new Promise((resolve) => (giveUp = resolve));
    cache.untold.completeUntil(clock.passed() + 60_000);
    // as long as the firm takes no orders, it may be among those that wait there
    await clock.advanceAsync(20_000);
    // Yields "open" only if `later[1]` hasn't settled, since a race goes to the first entry that
    // is already settled. This asks about a promise without waiting for it.
    expect(await Promise.race([later[1], 'open'])).toBe('open');
    expect(cache.untold.rows).toHaveLength(1);
    answer = (funcid) => (funcid === PB_LBM.RISK_PRECALC ? { funcid, errno: 0 } : undefined);
    giveUp();
    await clock.advanceAsync(20_000);
    // the firm may have taken it just now, and the push is lost
    expect(await Promise.race([later[1], 'open'])).toBe('open');
    expect(cache.untold.rows).toHaveLength(1);
    cache.untold.completeUntil(clock.passed());
    expect(await later[1]).toMatchObject({
      ...{ errcode: TIMED_OUT, errmsg: expect.stringContaining('后台没有该指令的记录') },
    });
    // The order that has a record must not be swept along with the one that has none.
    expect(await Promise.race([later[0], 'open'])).toBe('open');
    await new Promise(setImmediate);
    const news = notices.slice(before).map(({ message }) => String(message['remark']));
    expect(new Set(news.map((text) => text.includes('后台没有该指令的记录')))).toEqual(new Set([true]));
    // however late it comes, whoever has ordered again has to know
    const missing = calls.filter(({ funcid }) => funcid === PB_LBM.INSTR_ORDER_MULTI)[1]!;
    missing.options.callback!(resultOf(missing.funcid, { funcid: missing.funcid, errno: 0 }));
    // Answers form a chain: the message that there is no record carries a `later` of its own,
    // which the real answer resolves.
    expect(await (await later[1])!.later).toMatchObject({ errno: 0 });
    await new Promise(setImmediate);
    expect(notices.slice(-2).map(({ message }) => `${message['title']} ${message['remark']}`)).toContainEqual(
      expect.stringMatching(/^结果未知的指令已到达 .*请核对是否重复/),
    );
  });

  // Three orders are still looked for, one of account 1 and two of account 2, yet there are just
  // two trials: one for each account, not one for each order.
  test('missing orders are looked for at the servers of their own accounts', async () => {
    const columns = ['projectid', 'ori_paramvalue'];
    const place = (projectid: number) =>
      service.instrOrderMulti({ instrstk: toDataset(columns, [[projectid, '{}']]) }, () => {});
    for (const projectid of [1, 1, 2, 2]) place(projectid);
    const [first] = (calls[0]!.params['instrstk'] as ReturnType<typeof toDataset>).rows;
    cache.untold.arrived({ kid: 'a', projectid: 1, ori_param_value_instr_stk: first![1] });
    clock.advance(10_000);
    cache.untold.completeUntil(clock.passed() + 60_000);
    const trials = calls.filter(({ funcid }) => funcid === PB_LBM.RISK_PRECALC).map(({ params }) => params['instrstk']);
    expect((trials as ReturnType<typeof toDataset>[]).map(({ rows }) => rows[0]![0])).toEqual([1, 2]);
  });

  test.each([
    [
      'order',
      () => service.instrOrderMulti({ instrstk: toDataset(['projectid', 'ori_paramvalue'], [[1, '{}']]) }, () => {}),
    ],
    [
      'order of all that there is',
      () => void service.t0TradeAllinInstrOrder({ t0_allin_instr: { projectid: 1 } }, 500).catch(() => {}),
    ],
  ])(
    'a missing %s is looked for until a trial has reached the firm, and counts until its user says that it isn’t there',
    async (_what, place) => {
      // A trial that never left says nothing about whether the firm takes orders, so it can't help
      // to decide that an order is absent.
      const unsent = { errcode: -1, errmsg: '未连接交易站点', isUnsent: true };
      answer = (funcid) => (funcid === PB_LBM.RISK_PRECALC ? { funcid, ...unsent } : undefined);
      place();
      const tellAll = async () => {
        await clock.advanceAsync(20_000);
        cache.untold.completeUntil(clock.passed() + 60_000);
      };
      /** It holds back its quantity, and a cancel of all finds it. */
      const known = () => [cache.untold.rows.length, service.recent.of(1).length, cache.untold.lost.length];
      // After three rounds with unsent trials the order is still untold and still awaited, but not
      // yet lost. Once trials are answered it is also listed as lost, and goes on counting in the
      // other two until `release` removes it from all three.
      for (let round = 0; round < 3; round++) await tellAll();
      expect(known()).toEqual([1, 1, 0]);
      answer = (funcid) => (funcid === PB_LBM.RISK_PRECALC ? { funcid, errno: 0 } : undefined);
      for (let round = 0; round < 3; round++) await tellAll();
      expect(known()).toEqual([1, 1, 1]);
      // nor does a list show it as refused
      expect(notices.map(({ message }) => message['FN_BUSI_SOURCE'])).toEqual(notices.map(() => ''));
      cache.untold.release(cache.untold.lost[0]!.id);
      expect(known()).toEqual([0, 0, 0]);
    },
  );

  // The counts run on within the test: 0 after the hedge and 1 after the plain order, so the hedge
  // has added nothing.
  test('a cancel of all awaits nothing of a hedge: its shares alone would be taken back once they are ordered', () => {
    const instrstk = toDataset(['projectid', 'ori_paramvalue'], [[1, '{}']]);
    const awaited = [{ hedgeuuid: 'h' }, {}].map((of) => {
      service.instrOrderMulti({ ...of, instrstk }, () => {});
      return service.recent.of(1).length;
    });
    expect(awaited).toEqual([0, 1]);
  });

  test('nobody goes on looking for a missing order once the session is over', async () => {
    answer = (funcid) => (funcid === PB_LBM.RISK_PRECALC ? { funcid, errcode: -1, isUnsent: true } : undefined);
    service.instrOrderMulti({ instrstk: toDataset(['projectid', 'ori_paramvalue'], [[1, '{}']]) }, () => {});
    await clock.advanceAsync(10_000);
    cache.untold.completeUntil(clock.passed() + 60_000);
    await clock.advanceAsync(10_000);
    // Set on the cache while the search is running. The step of ten seconds after it lets a trial
    // that was already due go by before the calls are counted.
    Object.assign(cache, { recordsState: 'ended' });
    await clock.advanceAsync(10_000);
    const before = calls.length;
    await clock.advanceAsync(60_000);
    // More than two calls, the order and at least two trials, prove that the search was under way;
    // otherwise an unchanged count would prove nothing.
    expect([before > 2, calls.length]).toEqual([true, before]);
  });

  // The record makes the order known within the ten seconds. When the back end then resolves with
  // TIMED_OUT, that must add neither a second answer nor a second notice.
  test('what the records have shown isn’t told as unknown when the back end gives up, too', async () => {
    let giveUp = () => {};
    patience = new Promise((resolve) => (giveUp = resolve));
    const answers: LbmAnswer[] = [];
    service.instrOrderMulti({ instrstk: toDataset(['projectid', 'ori_paramvalue'], [[1, '{}']]) }, (error, answer) =>
      answers.push((error ?? answer)!),
    );
    const { rows } = calls[0]!.params['instrstk'] as ReturnType<typeof toDataset>;
    service.trace.mark(TraceStage.pushed, { ...instr, kid: 'a', ori_param_value_instr_stk: rows[0]![1] });
    clock.advance(10_000);
    giveUp();
    await new Promise(setImmediate);
    expect([answers.map(({ errcode }) => errcode), notices.length]).toEqual([[0], 1]);
  });

  // All three orders are for the same security with an empty name, and the service gives each a
  // different `strategy_name`, by which its record is recognised. Status "9" settles nothing, even
  // if the same record came with "1" before, and a record without a name matches no order. So only
  // the first is told in time, and only the second later.
  test('the record of a condition order tells what became of it, and one more like it stands for no other', async () => {
    const answers: LbmAnswer[] = [];
    const place = () => {
      const strategy_info = { strategy_sno: 0, stkid: '600000SS', strategy_name: '' };
      void service.manageConditionOrder({ cmd: 41001, strategy_info }).then((told) => void answers.push(told));
      return Object(calls.at(-1)!.params['strategy_info'])['strategy_name'] as string;
    };
    const [first, second, third] = [place(), place(), place()];
    service.conditionArrived({ kid: '7', strategy_name: first });
    // the firm has called it invalid: it doesn't stand
    for (const strategy_status of ['1', '9']) {
      service.conditionArrived({ kid: '6', strategy_name: third, strategy_status });
    }
    await clock.advanceAsync(3000);
    expect(answers.map(({ errcode }) => errcode)).toEqual([0, TIMED_OUT, TIMED_OUT]);
    const later: unknown[] = [];
    for (const told of answers) void told.later?.then(({ errcode }) => later.push(errcode));
    service.conditionArrived({ kid: '8', strategy_name: '' });
    service.conditionArrived({ kid: '6', strategy_name: third, strategy_status: '9' });
    service.conditionArrived({ kid: '9', strategy_name: second });
    await new Promise(setImmediate);
    expect([later, new Set([first, second, third]).size]).toEqual([[0], 3]);
  });

  // The same `kid` makes the second notice replace the first instead of standing beside it, where
  // the two would contradict each other.
  test('what the record of a condition order tells takes the place of the message that it is unknown', async () => {
    void service.manageConditionOrder({ strategy_info: { projectid: 1 } });
    await clock.advanceAsync(3000);
    const { strategy_info } = calls[0]!.params as { strategy_info: TradeRow };
    service.conditionArrived({ kid: '7', strategy_name: strategy_info['strategy_name'] });
    await new Promise(setImmediate);
    const [unknown, known] = notices.map(({ message }) => message);
    expect([unknown!['kid'], unknown!['remark'] === known!['remark']]).toEqual([expect.any(String), false]);
    expect(known!['kid']).toBe(unknown!['kid']);
  });

  // Silence doesn't undo a stop: it still holds after ten seconds, and ends with a refusal or a
  // new `batchOrder`. The statuses in the last line depend on their order: "h" ends the stop for
  // good, so "3", which counted as stopped at the start, no longer does.
  test('a chase counts as stopped until that is refused, however late, or its instruction is ordered anew', async () => {
    const isStopped = (confirmstatus = '3') => service.isStopAsked({ ...instr, confirmstatus });
    const stop = () => service.stopAutoAddOrder([instr], false, true);
    stop();
    clock.advance(10_000);
    expect(isStopped()).toBe(true);
    calls[0]!.options.callback!(resultOf(30008, refuse(30008)));
    await new Promise(setImmediate);
    expect(isStopped()).toBe(false);
    stop();
    service.batchOrder([instr]);
    expect(isStopped()).toBe(false);
    // somebody has to approve it, and doesn't
    stop();
    expect(['f', 'f', 'h', '3'].map((confirm) => isStopped(confirm))).toEqual([true, true, false, false]);
  });

  // The first failure is told at once, and the next within the same message, which then covers all
  // 1 + 4 = 5 instructions. Three are named, with the security's name where the row has one, and
  // the rest are only counted.
  test('a failure names the instructions that are meant', () => {
    answer = refuse;
    const more = [2, 3, 4, 5].map((at) => ({ ...instr, instrsno: 100 + at, stkname: '江河' }));
    service.batchOrder([instr]);
    expect(notices[0]?.message['remark']).toBe('不行（指令100）');
    service.batchOrder(more);
    clock.advance(2000);
    expect(notices.at(-1)?.message['remark']).toBe('不行（指令100、102 江河、103 江河等，共5笔）');
  });

  test.each([
    ['3', 0],
    ['1', 1],
  ])('a cancel is called unknown unless the records have it: at status %s', (instrstkstatus, messages) => {
    // The first record differs in its `kid` and has no status, so the answer is right only if the
    // record is looked up by its key and not by its place.
    records = [
      { ...instr, kid: 'other' },
      { ...instr, instrstkstatus },
    ];
    service.batchCancelInstr([instr]);
    clock.advance(10_000);
    expect(notices).toHaveLength(messages);
  });

  // Each row names the field in which the records show that this kind of request has worked. A
  // change of another field, here `remark`, leaves the result unknown; a change of the named one
  // replaces the notice under its old `kid`.
  test.each([
    ['an execution', 'order_counts', (row: TradeRow) => service.batchOrder([row])],
    ['what was handed on', 'transfer_location', (row: TradeRow) => service.batchInstrDispatch([row])],
    ['a cancel', 'instrstkstatus', (row: TradeRow) => service.batchCancelInstr([row])],
  ])('%s without an answer is called unknown until the records show it', async (_name, field, send) => {
    records = [{ ...instr, [field]: '1' }];
    send(instr);
    clock.advance(10_000);
    records[0]!['remark'] = 'something else';
    changed.fire();
    await new Promise(setImmediate);
    expect(notices.map(({ message }) => message['title'])).toEqual(['指令结果未知，请核对后再操作']);
    records[0]![field] = '3';
    changed.fire();
    await new Promise(setImmediate);
    expect(notices.at(-1)!.message).toMatchObject({
      kid: notices[0]!.message['kid'],
      title: '应答已到，以最新记录为准',
    });
    // Once settled, the service has to stop listening, or each unanswered request would leave a
    // listener behind.
    expect(changed.size).toBe(0);
  });

  // The clock moves 10 ms after every hundredth cancel, 20 times in all, so the requests are
  // spread over 200 ms and their timeouts too. They still end in two notices under one `kid`, the
  // second with the full count; the instruction is named once although it was cancelled 2000
  // times.
  test('thousands of cancels leave one message, which counts them', () => {
    for (let at = 0; at < 2000; at++) {
      service.batchCancelInstr([instr]);
      if (at % 100 === 0) clock.advance(10);
    }
    clock.advance(12_000);
    // the second takes the place of the first
    expect(new Set(notices.map(({ message }) => message['kid'])).size).toBe(1);
    expect([notices.length, notices[1]?.message['remark']]).toEqual([
      2,
      expect.stringMatching(/（指令100，共2000笔）$/),
    ]);
  });

  // Checked before each answer: after one and after two of the three, the message must still say
  // that no answer has come. Only the third changes it, with the same `kid` and the same count.
  test('once the answers to all of them have come, their message says so', async () => {
    for (let at = 0; at < 3; at++) service.batchCancelInstr([instr]);
    clock.advance(12_000);
    const told = () => notices.at(-1)!.message;
    const { kid } = told();
    for (const { options } of calls) {
      expect(told()['remark']).toMatch(/^未收到应答.*（指令100，共3笔）$/);
      options.callback!(resultOf(30005, { errcode: 0 }));
      await new Promise(setImmediate);
    }
    expect(told()).toMatchObject({ kid, remark: '应答已到，以最新记录为准（指令100，共3笔）' });
  });
});

/** What the firm reads of the last request. */
function received(): TradeRow {
  const { funcid, params } = calls.at(-1)!;
  // Calls that aren't binary are compared just as the service passed them.
  if (!isBinaryCall(funcid)) return params;
  // Takes the way of a real request: converted, encoded by the terminal's side and decoded by the
  // firm's. Expected values are therefore those on the wire, where a flag is the code of its
  // letter: "0" is 48, as in `busi_source`.
  const converted = convertRequest(funcid, params, { groups: [], instructionProjects: {} });
  return decodeRequest(encodeRequest({ funcid, gparams: {}, ...converted } as never, clock)).params;
}

describe('the firm reads', () => {
  const id = { instrsno: 100, stkid: '600000SS' };
  const code = (letter: string) => letter.charCodeAt(0);

  // Compared with `toMatchObject`, so a row lists only the fields that matter to it and others may
  // be present. In the orders, price 10.5 and quantity 200 come from the FN_EX_EXEC fields, not
  // from the instructed 300; the seat and contract number of the second order stand for the whole
  // request.
  test.each<[string, () => void, number, TradeRow]>([
    [
      'a cancellation',
      () => service.batchCancelInstr([instr]),
      30005,
      {
        ...{ approveflag: code('0'), cancel_source: code('1'), transferoperid: 9100101 },
        instrcancelstk_list: [{ ...id, projectid: 1001, hedgeflag: code('0'), ori_paramvalue: '{"a":1}' }],
      },
    ],
    [
      "a basket's cancellation",
      () => service.batchCancelInstr([{ ...instr, instrtype: '2' }]),
      30005,
      { transferoperid: 91001 },
    ],
    ['a withdrawal', () => service.cancelStockOrder([instr]), 30013, { order_list: [{ ordersno: 55, instrsno: 100 }] }],
    [
      'orders',
      () =>
        service.batchOrder([
          { ...instr, targetseat: 'first' },
          { ...instr, pricemode: '4', targetseat: '123', contractno: '9' },
        ]),
      30004,
      {
        ...{ targetseat: '123', contractno: '9', busi_source: 48, bondparam: { cbpconfer_id: '9' } },
        OrderByInsStk_list: [
          {
            instrsno: 100,
            market: code('1'),
            orderprice: 10.5,
            orderqty: 200,
            limitqty: -1,
            instrsubtype: code('1'),
            subpricetype: 0,
          },
          { subpricetype: code('9') },
        ],
      },
    ],
    [
      'a refusal',
      () => service.batchInstrRejecApprove([instr]),
      30006,
      { remark: '原因', refuse_type: '', objInstrstkpack_list: [id] },
    ],
    [
      'the refusal of a modification',
      () =>
        service.batchInstrRejecApprove([
          { ...instr, ori_param_value_instr_stk: '{"StkAlgoParam":{"action":2,"opertype":3}}' },
        ]),
      30006,
      { refuse_type: '1' },
    ],
    ['an approval', () => service.batchInstrApprove([instr]), 30011, { objInstrstkpack_list: [id] }],
    [
      'the end of a chase',
      () => service.stopAutoAddOrder([instr], false, true),
      30008,
      { approveflag: code('0'), cancelflag: code('1'), objInstrstkpack_list: [{ ...id, algoparam: '{}' }] },
    ],
    [
      'a scheme',
      () => service.managerSchemeInfo(1, { schemeid: 5, schemename: '成长', projectid: 1001 }),
      30009,
      { action: 1, mts_schemeinfo: { schemeid: 5, schemename: '成长', openoperid: 7, projectid: 1001 } },
    ],
    [
      'a dispatch',
      () => service.batchInstrDispatch([instr]),
      807455,
      { parampack: { rows: [['1', 100, 2, '600000SS', 300, 3000, 7, '{"a":1}']] } },
    ],
    [
      'a day trade',
      () => void service.t0TradeAllinInstrOrder({ t0_allin_instr: { market: '1', ori_paramvalue: '{"O32":{}}' } }),
      30043,
      {
        t0_allin_instr: {
          ori_paramvalue: expect.stringMatching(
            /^{"O32":{},"Base":{"IPaddr":"10.0.0.1","MACaddr":"02","msgid":"\w+"}}$/,
          ),
        },
      },
    ],
  ])('%s', (_name, send, funcid, expected) => {
    send();
    expect(calls.at(-1)?.funcid).toBe(funcid);
    expect(received()).toMatchObject(expected);
  });

  // Empty lists send no request, and neither do a file cancel whose table has only `instrsno` nor
  // a position query with only `fund_id`.
  test('nothing about no instructions', () => {
    service.batchOrder([]);
    service.batchCancelInstr([]);
    service.batchCancelOrder([]);
    service.batchCancelFoInstr({ instrstk: toDataset(['instrsno'], [[1]]) });
    service.qryposi({ fund_id: 5 });
    expect(calls).toEqual([]);
  });
});

// Of 60 orders 50 leave before the call returns, and the other ten follow as answers make room.
// Each carries the limit of 3000 ms, the same time after which a single condition order is told as
// unknown above.
test('fifty condition orders are on their way at once', async () => {
  service.managerCondtionOrderBath(Array.from({ length: 60 }, () => ({})));
  expect(calls).toHaveLength(50);
  expect(calls[0]?.options.givesUpAfter).toBe(3000);
  await vi.waitFor(() => expect(calls).toHaveLength(60));
});
