/*
 * Runs `Api` and `MsgManager` against push sides that are only played, with no socket and no real
 * time. What goes out is collected in `sent`, and a test answers it by its place there, so the
 * order of calls decides which index `answer` needs. Calls wait until `goOnline` or the matching
 * reports. Time-outs, refusals and repeats come about by advancing the `ManualClock`, and
 * `beforeEach` builds the chain anew.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { DisposableStore } from '../../core/common/lifecycle';
import { installProcessLog } from '../../core/common/process-log';
import { Api } from './api';
import { type LbmAnswer, type LbmResult, TIMED_OUT } from './calls';
import { type ApiMessage, callOf, type ToPushSide } from './envelope';
import { MsgManager } from './msg-manager';
import { type PushSide, PushSides } from './push-sides';
import { SessionRecord } from './session-record';
import { TimeoutReport } from './timeout-report';

const ORDER = 30002;
const MULTI = 30035;
const QUERY = 923012;
const SERVER = 'ws://site/msg';

const logged: unknown[] = [];
const write = (...args: unknown[]) => void logged.push(...args);
installProcessLog({ error: write, warn: write, silent: write, info: write, log: write, debug: write });

let clock: ManualClock;
let user: SessionRecord;
let env: Record<string, string>;
let sent: [PushSide, ApiMessage][];
let pushSides: PushSides;
let messages: MsgManager;
let api: Api;
const showMessage = vi.fn();

beforeEach(() => {
  logged.length = 0;
  clock = new ManualClock(1_000_000);
  user = new SessionRecord();
  // A call is refused without a user or with an ended session, so each test starts with a session
  // in place.
  Object.assign(user.PB_GPARAMS, { g_userid: 7, g_sessionid: 'session-of-seven', g_userpwd: 'handed-out' });
  env = {};
  sent = [];
  // Only calls are recorded; messages of other types would shift the indexes that `answer` counts
  // on.
  const post = (side: PushSide, message: ToPushSide) => message.type === 'API' && sent.push([side, message]);
  pushSides = new PushSides({ clock, post });
  messages = new MsgManager(user, { clock, env, road: pushSides });
  api = new Api({ clock, env, messages, isWindows: false, serverTime: () => clock.now(), showMessage });
});
afterEach(() => showMessage.mockClear());

const report = (side: PushSide, type: 'READY' | 'RECONNECTED' | 'CLOSED', url = SERVER) =>
  pushSides.receive(side, { type, payload: { url, conectTime: 1, missedHeartbeats: 0 } });
function goOnline(): void {
  pushSides.connect(SERVER);
  report('thread', 'READY');
  report('process', 'READY');
}
const idOfSent = (index = 0) => callOf(sent[index]![1]).reqmsgid;
function answer(fields: LbmAnswer, index = 0): void {
  const data = { reqmsgid: idOfSent(index), ...fields };
  messages.receive({ buffer: [{ type: 'qxpb.json', payload: { topic: 'qxpb.json', data } }] });
}
const table = (...rows: number[]) => ({ keys: ['a'], rows: rows.map((a) => [a]), colnum: 1, rownum: rows.length });

describe('an order that was reported as failed is never sent', () => {
  const instruction = { instrstk: { keys: ['projectid'], rows: [[1]] } };

  it('because its time was over while it waited, which is not the same as an order without an answer', async () => {
    const unsent = api.callLBMAsync(ORDER, instruction, { timeout: 3000 });
    const patient = api.callLBMAsync(ORDER, instruction, { timeout: -1 });
    clock.advance(3000);
    // The refusal of the waiting call has to come before the 3000 ms of `callLBMAsync` itself are
    // over; otherwise the result would be -109999, which leaves open whether the order was carried
    // out.
    expect(await unsent).toMatchObject({ errcode: -1, errmsg: expect.stringContaining('未发送') });
    goOnline();
    expect(sent).toHaveLength(1);
    answer({ errcode: 0 });
    expect(await patient).toMatchObject({ errcode: 0 });
    // The same 3000 ms, but now the line is there: the order went out and its fate is unknown, so
    // the code has to differ from -1.
    const unanswered = api.callLBMAsync(ORDER, instruction, { timeout: 3000 });
    clock.advance(3000);
    expect(await unanswered).toMatchObject({ errcode: -109999, errmsg: '数据查询超时[funcid: 30002]' });
  });

  it('also when its caller tells his own before he stops waiting for the answer, and that at the moment it ends', async () => {
    const heard: unknown[] = [];
    const options = { givesUpAfter: 10_000 };
    // `givesUpAfter` is shorter than the default time-out of 60000 ms, whose result has no
    // `jdata`; a `true` here can only come from the refusal of the waiting call.
    void api.callLBMAsync(ORDER, instruction, options).then(({ jdata }) => heard.push(jdata?.isUnsent));
    const query = api.callLBMAsync(QUERY, {}, { isQuery: true });
    // nobody can give it more time by setting the clock back
    clock.setNow(0);
    // One millisecond short of the 10000: the order has to be given up before its caller speaks,
    // or it could still go out in between.
    await clock.advanceAsync(9999);
    expect(heard).toEqual([true]);
    goOnline();
    expect(sent.map(([, message]) => callOf(message).funcid)).toEqual([QUERY]);
    answer({ errcode: 0 });
    expect(await query).toMatchObject({ errcode: 0 });
  });

  it('also not by the push side, which is told how long it may', () => {
    goOnline();
    // From 3000, 5000 and the default two minutes, 750, 1000 and 1000 ms are taken off, which
    // leaves 2250, 4000 and 119000 in `left`.
    void api.callLBMAsync(ORDER, instruction, { timeout: 3000 });
    api.callConnector(ORDER, { system_id: 1, interface_id: 2 }, () => {}, 5000, true);
    api.callLBM(ORDER, instruction, () => {});
    // sooner than its caller stops waiting, so that he hears of it
    expect(sent.map(([, { left }]) => left)).toEqual([2250, 4000, 119_000]);
  });

  it('because it waited for two minutes, and then its caller hears that too', () => {
    const heard: LbmAnswer[] = [];
    api.callPBBiz(ORDER, instruction, (_request, given) => heard.push(given));
    clock.advance(120_000);
    expect(heard).toEqual([expect.objectContaining({ errcode: -1 })]);
    goOnline();
    expect(sent).toEqual([]);
  });

  it('because too many others waited too: then its caller hears at once', async () => {
    const first = api.callLBMAsync(ORDER, instruction);
    // With the order, 101 calls wait where 100 may: the oldest is dropped without the clock having
    // moved, and the rest keep their order.
    for (let index = 0; index < 100; index++) void api.callLBMAsync(QUERY, { index });
    expect(await first).toMatchObject({ errcode: -1 });
    goOnline();
    const indexes = sent.map(
      ([, { payload }]) => (payload as { data: { jparams: { index: number } } }).data.jparams.index,
    );
    expect(indexes).toEqual(Array.from({ length: 100 }, (_, index) => index));
  });
});

describe('calls wait for the push side', () => {
  it('that holds the connection in the current mode, on the first start for both', () => {
    void api.callLBMAsync(QUERY);
    pushSides.connect(SERVER);
    report('thread', 'READY');
    expect(sent).toEqual([]);
    report('process', 'READY');
    expect(sent.map(([side]) => side)).toEqual(['thread']);
    pushSides.isProcessMode = true;
    void api.callLBMAsync(QUERY);
    expect(sent.map(([side]) => side)).toEqual(['thread', 'process']);
  });

  it('until it is connected to the site in use', () => {
    goOnline();
    pushSides.connect('ws://other/msg');
    void api.callLBMAsync(QUERY);
    // Neither report counts: the first is for the former address, the second from the side that
    // isn't in use.
    report('thread', 'RECONNECTED');
    report('process', 'RECONNECTED', 'ws://other/msg');
    expect(sent).toEqual([]);
    report('thread', 'RECONNECTED', 'ws://other/msg');
    expect(sent).toHaveLength(1);
  });
});

it('asks for quotes again when the line was lost before their answer', async () => {
  goOnline();
  // `queryQuote` goes through `qryCache`, which marks the call as a query; without that mark it
  // would not be sent again.
  const quotes = api.queryQuote([{ market: '0', stkcode: '000001' }]);
  for (const type of ['CLOSED', 'RECONNECTED'] as const) report('thread', type);
  answer({ data: [table(1)] }, 1);
  expect(await quotes).toEqual([{ a: 1 }]);
});

it('asks a query again when the line was lost before its answer, and never an order', async () => {
  goOnline();
  void api.callLBMAsync(ORDER, {});
  const asked = api.callLBMAsync(QUERY, {}, { isQuery: true });
  const given = api.callLBMAsync(QUERY, {}, { isQuery: true, timeout: 3000 });
  // Places 0 to 2 are the order and the two queries, so the repeat of `asked` comes to stand at 3.
  const first = idOfSent(1);
  report('thread', 'CLOSED');
  // 4000 ms without a line use up the 3000 of `given`, while `asked` has 60000 and is sent again.
  clock.advance(4000);
  report('thread', 'RECONNECTED');
  expect(sent.map(([, message]) => callOf(message).funcid)).toEqual([ORDER, QUERY, QUERY, QUERY]);
  // what is left of the first try is no answer
  messages.receiveAnswer({ reqmsgid: first, errcode: -1 });
  // The repeat has an id of its own, so the stale answer under the first id couldn't settle the
  // promise with -1.
  answer({ errcode: 0, data: [table(1)] }, 3);
  expect([(await asked).data, (await given).errcode]).toEqual([[{ a: 1 }], -1]);
  // one that costs every line is not asked for ever
  void api.callLBMAsync(QUERY, {}, { isQuery: true, timeout: -1 });
  // Nine losses, but only three repeats: with no time limit it is their number that ends it. The
  // earlier calls are answered, given up or an order, so they add nothing to the four.
  for (let line = 0; line < 9; line++) for (const type of ['CLOSED', 'RECONNECTED'] as const) report('thread', type);
  expect(sent).toHaveLength(4 + 1 + 3);
});

describe('callLBMAsync', () => {
  beforeEach(goOnline);

  // Each case gives an answer, the options and the part of the result that matters. By default an
  // only table is lifted out of its list, `[[{ a: 1 }]]` becoming `[{ a: 1 }]`; where two with
  // rows are left, the list stays.
  it.each<[string, LbmAnswer, object, Partial<LbmResult>]>([
    ['one table: its records', { data: [table(1, 2)] }, {}, { data: [{ a: 1 }, { a: 2 }], errcode: 0 }],
    ['or a list of them', { data: [table(1)] }, { tryUpOneDataset: false }, { data: [[{ a: 1 }]] }],
    ['tables without rows go', { data: [table(1), {}, table(3)] }, {}, { data: [[{ a: 1 }], [{ a: 3 }]] }],
    ['or stay', { data: [table(1), {}] }, { keepDatasetWithEmpty: true }, { data: [[{ a: 1 }], []] }],
    ['results that came as records', { results: [[{ b: 1 }]], isHasConvert: true }, {}, { data: [{ b: 1 }] }],
    ['a JSON error', { errno: 5, err: '没有权限' }, {}, { errcode: 5, errmsg: '没有权限', data: [] }],
    ['a binary error', { errcode: 6, errmsg: '资金不足', results: [], isHasConvert: true }, {}, { errcode: 6 }],
    [
      'raw answer dropped',
      { data: [table(1)] },
      { formatData: 'removeRaw' },
      { jdata: { reqmsgid: expect.any(String) } },
    ],
  ])('%s', async (_name, given, options, expected) => {
    const result = api.callLBMAsync(QUERY, {}, options);
    answer(given);
    expect(await result).toMatchObject(expected);
    // `toMatchObject` passes over properties it wasn't told of, so the dropped tables need a check
    // of their own.
    if ('formatData' in options) expect((await result).jdata).not.toHaveProperty('data');
  });

  // 50 is still read as no limit; 51 is the first value that starts the timer.
  it.each([
    [50, false],
    [51, true],
    [-1, false],
  ])('a time-out of %i ms: told %s', async (timeout, isTold) => {
    const told = vi.fn();
    void api.callLBMAsync(QUERY, {}, { timeout }).then(told);
    await clock.advanceAsync(600_000);
    expect(told).toHaveBeenCalledTimes(isTold ? 1 : 0);
  });

  it('gives every answer of a streaming call to its callback, until told to stop', async () => {
    const stream = new DisposableStore();
    const heard: unknown[] = [];
    const first = api.callLBMAsync(QUERY, {}, { stream, callback: ({ data }) => heard.push(data) });
    for (const value of [1, 2]) answer({ data: [table(value)] });
    // Far beyond the default 60000 ms: the first answer has disposed of the timer, so the stream
    // goes on.
    clock.advance(600_000);
    answer({ data: [table(3)] });
    stream.dispose();
    answer({ data: [table(4)] });
    expect(heard).toEqual([[{ a: 1 }], [{ a: 2 }], [{ a: 3 }]]);
    expect(await first).toMatchObject({ data: [{ a: 1 }] });
  });

  it('tells who has changed something in another system also what is answered when he has given up', async () => {
    const heard: unknown[] = [];
    const request = { system_id: 1, interface_id: 2, timeout: 3000 };
    const changed = api.callConnectorAsync({ ...request, callback: (told) => heard.push(told) });
    clock.advance(3000);
    expect(await changed).toMatchObject({ errcode: TIMED_OUT });
    // The text lies at `data.data` and is parsed by `bodyOf`. The promise is already settled with
    // the time-out, so only `callback` can carry this answer.
    answer({ data: { data: '{"errorCode":"0"}' } as unknown as LbmAnswer['data'] });
    expect(heard).toEqual([{ errorCode: '0' }]);
  });

  it('shows an error only when asked to', async () => {
    const quiet = api.callLBMAsync(QUERY);
    const loud = api.callLBMAsync(QUERY, {}, { alertErr: true });
    answer({ errno: 5 }, 0);
    answer({ errno: 5 }, 1);
    await Promise.all([quiet, loud]);
    expect(showMessage.mock.calls).toEqual([['提示', '[errorcode: 5]']]);
  });
});

describe('the message manager', () => {
  beforeEach(goOnline);

  it('gives a call one answer, some functions all that come in time, and late ones too', () => {
    const heard: string[] = [];
    messages.callBiz(QUERY, {}, () => heard.push('query'), { timeout: 2000 });
    messages.callBiz(MULTI, {}, () => heard.push('multi'), { timeout: 5000 });
    clock.advance(3000);
    // At 3000 ms the query's 2000 are over, and its first answer still counts, the second no more.
    // `MULTI` is within its 5000 and hears both; the one that comes at 5000 ms is dropped.
    for (const index of [0, 0, 1, 1]) answer({}, index);
    clock.advance(2000);
    answer({}, 1);
    expect(heard).toEqual(['query', 'multi', 'multi']);
  });

  it.each([
    ['nobody is logged in', { g_userid: 0 }, '数据查询公参不存在'],
    ['the session has ended', { g_sessionid: 'over' }, '会话已失效'],
  ])('refuses a call at once when %s', (_name, gparams, errmsg) => {
    user.logoutSessionId = 'over';
    const heard: LbmAnswer[] = [];
    messages.callBiz(QUERY, {}, (_request, given) => heard.push(given), { gparams });
    expect(heard).toMatchObject([{ errcode: -1, errmsg: expect.stringContaining(errmsg), isUnsent: true }]);
    expect(sent).toEqual([]);
    // The check before login carries user id 0 as well, yet has to pass, or nobody could ever log
    // in.
    api.pbPreLoginCheck('100001', 'secret-cipher', 'm', 'h', '1', () => {});
    expect(sent).toHaveLength(1);
  });

  it('has slow calls reported, also when their caller had given up before the answer came', () => {
    const slow: unknown[] = [];
    const timeoutReport = new TimeoutReport(
      clock,
      () => 7,
      (rows) => slow.push(...rows.map(({ id, diy2 }) => [id, diy2])),
    );
    timeoutReport.init(`[{"funcid":"${QUERY}","timeout":2000}]`);
    // Replaces the manager that `answer` feeds; `api` keeps the earlier one, so the call is made
    // on `messages` directly.
    messages = new MsgManager(user, { clock, env, road: pushSides, timeoutReport });
    messages.callBiz(QUERY, {}, () => {}, { timeout: 3000, replyOnTimeout: true });
    clock.advance(4000);
    // The answer comes 1000 ms after the caller was told, and the row holds the full 4000, not the
    // 3000 at which he gave up.
    answer({ errcode: 0 });
    clock.advance(10_000);
    expect(slow).toEqual([[String(QUERY), 4000]]);
  });

  it('finds the answer at either depth, and survives callers that fail', () => {
    const heard: unknown[] = [];
    messages.callBiz(QUERY, {}, () => {
      throw new Error('caller');
    });
    messages.callBiz(QUERY, {}, (_request, { funcid }) => heard.push(funcid));
    // The first caller throws here; the manager has to catch it, or the exception would end the
    // test before the second answer.
    answer({});
    messages.receiveAnswer({ topic: 'qxpb.json', data: { data: { reqmsgid: idOfSent(1), funcid: 1 } } });
    expect(heard).toEqual([1]);
  });

  it('writes no secret into the log, whatever goes wrong', () => {
    env['OB_CALLLBM_TIMEOUT'] = '2';
    api.modifyPwd('old-secret', 'new-secret', () => {});
    api.pbPreLoginCheck('100001', 'secret-cipher', 'secret-mac', 'secret-disk', '1', () => {});
    void api.callLBMAsync(QUERY, { mm_trdpwd: 'secret' }, { timeout: 1500 });
    clock.advance(5000);
    const text = JSON.stringify(logged);
    // Proves that something was logged; an empty log would pass the next check for nothing.
    expect(text).toContain('TIMEOUT');
    expect(text).not.toMatch(/secret|session-of|handed-out/);
  });
});

it('writes whole rows into the back end log store and leaves others out', () => {
  goOnline();
  const row = { type: '1', id: 'i', sno: 's', projectid: 1, info: '{"pwd":"x"}' };
  // A blank `info` makes a row incomplete, so one of the two goes out; the next call has no whole
  // row left and sends nothing.
  api.writeOBLog([{ ...row, info: ' ' }, row]);
  api.writeOBLog([{ ...row, info: '' }]);
  expect(sent).toHaveLength(1);
  const { jparams } = (sent[0]![1].payload as { data: { jparams: { parampack: { rows: unknown[][] } } } }).data;
  expect(jparams.parampack.rows.map((values) => values.slice(0, 5))).toEqual([['1', 'i', 's', 1, '{"pwd":"***"}']]);
});

it('asks for the quotes of many projects in parts', async () => {
  goOnline();
  const quotes = api.queryHoldQryQuote(Array.from({ length: 41 }, (_, index) => index));
  // 41 projects make parts of 20, 20 and 1, all under way together, as up to 10 may be.
  await clock.advanceAsync(1);
  const quote = { market: '0', stkcode: '000001', lastprice: 0, closeprice: 5, pricechange: 0.0123 };
  // Each answer gets a copy, because `queryHoldQryQuote` writes into the records. The row without
  // a `market` is filtered out, which leaves one quote per answer.
  for (const index of [0, 1, 2]) answer({ results: [[{ ...quote }, { stkcode: 'x' }]], isHasConvert: true }, index);
  expect(await quotes).toHaveLength(3);
  // A `lastprice` of 0 gives way to `closeprice`, and the 0 stays in `onlylastprice`; 0.0123 * 100
  // gives 1.23%.
  expect((await quotes)[0]).toMatchObject({ code: '000001', lastprice: 5, onlylastprice: 0, roc: '1.23%' });
});

it('tells whoever shows or asks about watched securities that the firm has changed them', () => {
  const heard = vi.fn();
  const listening = messages.on(messages.event.monitorStockUpdate, heard);
  // No call is waiting for this message: it carries no `reqmsgid` and reaches its listeners by the
  // topic.
  messages.receive({ type: 'FINAL', payload: { topic: 'monitorStockUpdate', data: { data: [] } } });
  listening.dispose();
  expect(heard).toHaveBeenCalledOnce();
});
