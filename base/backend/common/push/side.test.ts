import { expect, it, vi } from 'vitest';
import { settle, testBus } from '../../../../shared/common/bus.testing';
import { Packed } from '../../../../shell/common/packed';
import type { Port } from '../../../../shell/common/types';
import { ManualClock } from '../../../core/common/clock';
import { departures } from '../../../core/common/transit';
import { type FromPushSide, RECORDS_LOADING, RECORDS_STORED } from '../envelope';
import { createRecorder } from './recorder';
import { PortGroup } from './side';
import { testSide } from './side.testing';

for (const level of ['error', 'warn', 'log', 'info'] as const) vi.spyOn(console, level).mockImplementation(() => {});

const order = (sno: number, more = {}) => ({
  topic: 'order',
  mid: sno,
  recvid: '7',
  sno,
  data: [{ kid: `o${sno}`, orderqty: 100, matchqty: 50 }],
  ...more,
});
const ready = { ASSETNUM: 5, CHECK_MSG_INTERVAL: 1000, pbIsLoadingFinished: true };

const LOGIN = '{"topic":"qxpb.json","data":{"data":{"reqmsgid":"1","funcid":922001,"errno":0}}}';

/** A side whose window has loaded everything. */
async function running(options?: Parameters<typeof testSide>[0]) {
  const side = testSide(options);
  await settle();
  await side.tell('READY', ready);
  return side;
}

it('holds the login load until the window is there, then sends it in its order', async () => {
  const side = testSide();
  side.push({ topic: 'loading.finished', data: [{ remark: '1/2', projectid: 1001 }] });
  side.push(order(1, { mpoint: '1' }));
  side.push({ topic: 'loading.finished', data: [{ remark: 'loading.finished' }] });
  side.push(order(2));
  side.clock.advance(500);
  expect(side.items().map(({ payload }) => payload.topic)).toEqual(['loading.finished']);
  await side.tell('READY', { LOGIN_INFO: { lastloginfo: { lastdate: 20240105, lasttime: 93015, lastip: '::1' } } });
  side.clock.advance(500);
  side.push({ topic: 'loading.finished', data: [{ remark: 'loading.finished' }] });
  side.clock.advance(500);
  expect(side.rows('order').map(({ kid }) => kid)).toEqual(['o1', 'o2']);
  expect(side.items().filter(({ payload }) => payload.topic === 'loading.finished')).toHaveLength(2);
  // each load names its own accounts
  const ends = side.items().filter(({ payload }) => payload.topic === 'records.complete');
  expect(ends.map(({ payload }) => payload.data)).toMatchObject([{ data: [{ projectid: '1001' }] }, { data: [] }]);
  expect(side.rows('notice')[0]).toMatchObject({
    notice_remark: '上次登录时间:[20240105 09:30:15].上次登录IP地址:[::1].上次登录MAC地址:[undefined]',
    NOTICESUBTYPE: 'll',
  });
});

it('hands on the records of the load while more of them come, and what changes meanwhile behind them', async () => {
  const side = testSide();
  await settle();
  side.push(order(1, { mpoint: '1' }));
  await side.tell('READY', {});
  side.push(order(5));
  side.push({ topic: 'data_change_event', data: [{ event_name: 'fundworkflow' }] });
  side.push(order(2, { mpoint: '1' }));
  side.clock.advance(500);
  expect(side.rows('order').map(({ kid }) => kid)).toEqual(['o1', 'o2']);
  // orders go by it
  expect(side.items().map(({ payload }) => payload.topic)).toContain('data_change_event');
  side.push({ topic: 'loading.finished', data: [{ remark: 'loading.finished' }] });
  side.clock.advance(500);
  expect(side.rows('order').map(({ kid }) => kid)).toEqual(['o1', 'o2', 'o5']);
});

it('asks again from the last number before a gap, and never moves past it', async () => {
  const side = await running();
  await side.tell('SYNC:MSG_SNO', [{ recvid: 7, lastsno: 10 }]);
  for (const sno of [11, 13, 14, 16]) side.push(order(sno));
  const numbers = () => side.told.filter(({ type }) => type === 'PBMSG_FIXED').map(({ payload }) => payload);
  side.clock.advance(7000);
  await settle();
  expect(numbers()).toEqual([{ 7: 11 }]);
  // the firm sends everything behind 11 again: nothing is shown twice, nothing is missing
  for (const sno of [12, 13, 14]) side.push(order(sno));
  side.push(order(16));
  side.push(order(15));
  side.clock.advance(7000);
  await settle();
  expect(numbers().slice(0, 2)).toEqual([{ 7: 11 }, { 7: 16 }]);
  const orders = side.items().filter(({ payload }) => payload.topic === 'order');
  const kids = orders.flatMap(({ payload }) => (payload.data as { kid: string }[]).map(({ kid }) => kid));
  expect(kids).toEqual(['o11', 'o13', 'o14', 'o16', 'o12', 'o15']);
});

it('says that an account is told of as often as the firm sends its last push again, also where one came just before the question', async () => {
  const side = await running();
  await side.tell('SYNC:MSG_SNO', [{ recvid: 7, lastsno: 10 }]);
  side.push(order(11));
  side.clock.advance(7000);
  await settle();
  const heard = () => side.items().filter(({ payload }) => payload.topic === 'account.heard').length;
  const before = heard();
  for (const sno of [12, 12]) {
    side.push(order(sno));
    side.clock.advance(500);
  }
  expect([before, heard()]).toEqual([0, 2]);
});

it('asks after seconds for a push that is missing, however long the period is, and then no more than once', async () => {
  const side = await running();
  await side.tell('READY', { ...ready, ASSETNUM: 300, CHECK_MSG_INTERVAL: 5000 });
  const numbers = () => side.told.filter(({ type }) => type === 'PBMSG_FIXED').map(({ payload }) => payload);
  // one that was only overtaken is none
  for (const sno of [2, 1, 3, 5]) side.push(order(sno));
  side.clock.advance(1000);
  await settle();
  expect(numbers()).toEqual([]);
  for (let sno = 6; sno < 30; sno++) {
    side.clock.advance(1000);
    side.push(order(sno));
  }
  await settle();
  expect(numbers()).toEqual([{ 7: 3 }]);
});

it('asks for what a silent firm has not sent as soon as it speaks again, or the window misses something, though no number is missing', async () => {
  const side = await running();
  await side.tell('READY', { ...ready, ASSETNUM: 300, CHECK_MSG_INTERVAL: 5000 });
  const numbers = () => side.told.filter(({ type }) => type === 'PBMSG_FIXED').map(({ payload }) => payload);
  const pong = () => side.sockets.last().hear('{"topic":"sys.hb","data":{"method":"pong"}}');
  await side.connect();
  side.push(order(1));
  pong();
  side.clock.advance(31_000);
  await settle();
  expect(numbers()).toEqual([]);
  pong();
  await settle();
  expect(numbers()).toEqual([{ 7: 1 }]);
  await side.tell('CHECK_NUMBERS');
  expect(numbers()).toHaveLength(2);
});

it('tells the numbers at every sixth check while pushes keep coming, and once after the window was reloaded', async () => {
  const side = await running();
  await side.tell('READY', ready);
  for (let sno = 1; sno <= 12; sno++) {
    side.push(order(sno));
    side.clock.advance(1000);
  }
  await settle();
  const count = (type: string) => side.told.filter((message) => message.type === type).length;
  expect([count('PBMSG_FIXED'), count('VALID_PBASSET')]).toEqual([2, 12]);
});

it('only the side that carried the login reports and makes notices', async () => {
  const bus = testBus();
  const [process, thread] = [testSide({ bus, isProcess: true }), await running({ bus })];
  await process.connect();
  process.sockets.last().hear(LOGIN);
  await settle();
  await thread.tell('SEND_NOTICE', { topic: 'tips', msubtype: 'ii', datas: { title: '提醒' } });
  await thread.tell('SYNC:MSG_SNO', [{ recvid: 7, lastsno: 10 }]);
  process.push({ topic: 'loading.finished', data: [{ remark: 'loading.finished' }] });
  for (const { clock } of [thread, process]) clock.advance(9000);
  await settle();
  expect(thread.rows('notice')).toEqual([]);
  expect(process.rows('notice')).toMatchObject([{ title: '提醒', topic: 'notice.tips' }]);
  // the process at the end of the load and at its one check since, the thread never
  expect(thread.told.filter(({ type }) => type === 'PBMSG_FIXED')).toHaveLength(2);
});

const load = {
  topic: 'manage.cache_reload',
  data: { keys: ['msg_recvid', 'msg_pid_maxsno'], rows: [['7', 4]], colnum: 2, rownum: 1 },
};
const finished = { topic: 'loading.finished', data: [{ remark: 'loading.finished' }] };

it.each([
  ['a process', true],
  ['a worker thread', false],
])('%s that is made again goes on from where the last one stood', async (_name, isProcess) => {
  const bus = testBus();
  const other = testSide({ bus, isProcess: !isProcess });
  const first = testSide({ bus, isProcess });
  await settle();
  await other.tell('READY', { ASSETNUM: 5, CHECK_MSG_INTERVAL: 1000 });
  await first.connect();
  first.sockets.last().hear(LOGIN);
  first.push(finished);
  for (const sno of [1, 2]) first.push(order(sno));
  await first.clock.advanceAsync(9000);
  await settle();
  first.leave();
  const second = testSide({ bus, isProcess });
  await second.connect('ws://site/msg', true);
  expect(other.told.filter(({ type }) => type === 'PBMSG_FIXED').at(-1)?.payload).toEqual({ 7: 2 });
  expect(other.told.filter(({ type }) => type === 'LOAD_AGAIN')).toEqual([]);
  second.push(order(3));
  second.clock.advance(200);
  expect(second.rows('order')).toMatchObject([{ kid: 'o3' }]);
});

it('a side that is made again asks for the rows that were not stored yet', async () => {
  const bus = testBus();
  const other = testSide({ bus, isProcess: true });
  const first = testSide({ bus });
  await settle();
  await other.tell('READY', { ASSETNUM: 5, CHECK_MSG_INTERVAL: 1000 });
  await first.connect();
  first.sockets.last().hear(LOGIN);
  first.push(finished);
  first.push(order(1));
  await first.clock.advanceAsync(9000);
  first.store.fails = Number.POSITIVE_INFINITY;
  for (const sno of [2, 3]) first.push(order(sno));
  await first.clock.advanceAsync(9000);
  expect([...first.stored['order']!.keys()]).toEqual(['o1']);
  first.leave();
  await testSide({ bus }).connect('ws://site/msg', true);
  expect(other.told.filter(({ type }) => type === 'PBMSG_FIXED').at(-1)?.payload).toEqual({ 7: 1 });
});

it('a process that may end at any moment has never said of a push that it needs not come again before the window has it', async () => {
  const bus = testBus();
  const thread = testSide({ bus });
  const side = testSide({ bus, isProcess: true });
  await settle();
  // with so many accounts the firm is asked for missing ones every half an hour
  await thread.tell('READY', { ASSETNUM: 300, CHECK_MSG_INTERVAL: 5000 });
  await side.connect();
  side.sockets.last().hear(LOGIN);
  side.push(finished);
  const lost = new Set<number>();
  let stored = 0;
  for (let sno = 1; sno <= 2500; sno++) {
    side.push({ topic: 'stkhold', mid: sno, recvid: '7', sno, data: [{ kid: 'h', stkholdqty: sno }] });
    await side.clock.advanceAsync(10);
    for (const { type, payload } of thread.told.splice(0)) {
      if (type === RECORDS_STORED) stored = Object(payload)[7] ?? 0;
    }
    const shown = Number(side.posted.length && side.rows('stkhold')[0]?.['stkholdqty']);
    if (stored > shown) lost.add(stored);
  }
  expect(stored).toBeGreaterThan(1900);
  expect([...lost]).toEqual([]);
});

it('a process that is made again before the login load was stored has it sent once more', async () => {
  const bus = testBus();
  const thread = testSide({ bus });
  const first = testSide({ bus, isProcess: true });
  await settle();
  await first.connect();
  first.sockets.last().hear(LOGIN);
  await thread.tell('READY', { ASSETNUM: 5, CHECK_MSG_INTERVAL: 1000 });
  first.push(load);
  first.push(order(4, { mpoint: '1', sno: 0 }));
  // it has been told numbers, and not everything that was there before them
  await first.clock.advanceAsync(9000);
  first.leave();
  const second = testSide({ bus, isProcess: true });
  await second.connect('ws://site/msg', true);
  expect(thread.told.at(-1)?.type).toBe('LOAD_AGAIN');
  second.push(order(4, { mpoint: '1', sno: 0 }));
  second.push(finished);
  await second.clock.advanceAsync(200);
  expect(second.items().map(({ payload }) => payload.topic)).toEqual(['order', 'loading.finished']);
  expect(second.stored['order']?.size).toBe(1);
  await second.connect('ws://site/msg', true);
  expect(thread.told.filter(({ type }) => type === 'LOAD_AGAIN')).toHaveLength(1);
});

it('a process that is made again while the records were sent anew has them sent once more', async () => {
  const bus = testBus();
  const thread = testSide({ bus });
  const first = testSide({ bus, isProcess: true });
  await settle();
  await first.connect();
  first.sockets.last().hear(LOGIN);
  await thread.tell('READY', { ASSETNUM: 5, CHECK_MSG_INTERVAL: 1000 });
  for (let loads = 0; loads < 2; loads++) {
    for (const message of [load, finished]) first.push(message);
    await first.clock.advanceAsync(9000);
    expect(thread.told.filter(({ type }) => type === RECORDS_STORED).at(-1)?.payload).toEqual({ 7: 4 });
  }
  first.push(load);
  await first.clock.advanceAsync(9000);
  first.leave();
  await testSide({ bus, isProcess: true }).connect('ws://site/msg', true);
  expect(thread.told.at(-1)?.type).toBe('LOAD_AGAIN');
});

it('has the login load sent once more when the line was lost before its end', async () => {
  const side = await running();
  const asked = () => side.told.filter(({ type }) => type === 'LOAD_AGAIN').length;
  await side.connect();
  side.sockets.last().hear(LOGIN);
  await side.connect();
  expect(asked()).toBe(0);
  side.push(load);
  side.push(order(4, { mpoint: '1', sno: 0 }));
  await side.connect();
  expect(asked()).toBe(1);
  side.push(finished);
  await side.connect();
  expect(asked()).toBe(1);
});

it('the end of a load that nobody waits for any more is not that of the one beside it', async () => {
  const side = await running();
  const numbers = () =>
    side.posted
      .flatMap((message) => ('type' in message && message.type === RECORDS_STORED ? [message.payload] : []))
      .at(-1);
  await side.connect();
  side.sockets.last().hear(LOGIN);
  for (const message of [load, load, finished]) side.push(message);
  side.push(order(4, { mpoint: '1', sno: 0 }));
  await side.clock.advanceAsync(9000);
  expect(numbers()).toBeUndefined();
  await side.connect();
  expect(side.told.at(-1)?.type).toBe('LOAD_AGAIN');
  for (const message of [load, finished]) side.push(message);
  await side.clock.advanceAsync(9000);
  // the ends that went with the line never come
  expect(numbers()).toEqual({ 7: 4 });
  await side.connect();
  expect(side.told.filter(({ type }) => type === 'LOAD_AGAIN')).toHaveLength(1);
});

it('who writes the tables tells no numbers of a load while it is beside another one that has ended', async () => {
  const clock = new ManualClock();
  const stored: unknown[] = [];
  const nothing = async () => {};
  const recorder = createRecorder({
    ...{ clock, readFrame: () => {}, store: { createTable: nothing, upsert: nothing, index: nothing, clear: nothing } },
    ...{ onWritten: () => {}, onRefused: () => {}, onIncomplete: () => {}, onMarked: () => {} },
    onStored: (numbers) => stored.push(numbers),
  });
  for (const data of [load, load, finished]) recorder.receive({ type: 'push', data });
  await clock.advanceAsync(9000);
  expect(stored).toEqual([]);
  recorder.receive({ type: 'push', data: finished });
  await clock.advanceAsync(9000);
  expect(stored.at(-1)).toEqual({ 7: 4 });
});

it('keeps of each record the newest row while the window does not ask for any', async () => {
  const side = testSide();
  await settle();
  const push = (mid: number, kid: string) => side.push({ topic: 'order', mid, data: [{ kid, mid }] });
  push(1, 'quiet');
  for (let mid = 2; mid < 50_000; mid++) push(mid, `o${mid % 10}`);
  // sent again by the firm
  push(5, 'o5');
  side.push(finished);
  await side.tell('READY', {});
  side.clock.advance(500);
  const count = side.items().filter(({ payload }) => payload.topic === 'order').length;
  expect(count).toBeLessThan(20_100);
  expect(side.rows('order').find(({ kid }) => kid === 'o5')).toMatchObject({ mid: 49_995 });
  expect(side.rows('order')).toHaveLength(11);
});

it('shows a record only when it is newer, texts and numbers alike', async () => {
  const side = await running();
  const push = (mid: unknown, orderqty: number) => side.push({ topic: 'order', mid, data: [{ kid: 'a', orderqty }] });
  push(9, 1);
  push('10', 2);
  push('9', 3);
  push(-1, 4);
  push(11, 5);
  side.clock.advance(100);
  const seen = side.items().map(({ payload }) => (payload.data as { orderqty: number }[])[0]?.orderqty);
  expect(seen).toEqual([1, 2, 4]);
  // compact records have no key of their own
  side.push({ topic: 'mini.algo', mid: 1, data: [{ instr_no: 5, stkcode: '600000' }] });
  side.clock.advance(100);
  await settle();
  expect(side.rows('mini.algo')).toEqual([]);
  expect([...side.stored['miniInstr']!.keys()]).toEqual(['5600000']);
});

it('sends the first batch at once and then one in 15 ms; what is not urgent never waits for more than 150 ms', async () => {
  const side = await running();
  const sizes = () => side.posted.map((message) => ('buffer' in message ? message.buffer.length : 0));
  for (let sno = 1; sno <= 20; sno++) side.push(order(sno));
  expect(sizes()).toEqual([1]);
  side.clock.advance(15);
  expect(sizes()).toEqual([1, 19]);
  side.clock.advance(1000);
  const asset = (mid: number) => side.push({ topic: 'asset', mid, data: [{ kid: mid }] });
  for (let mid = 1; mid <= 6; mid++) asset(mid);
  side.clock.advance(64);
  expect(sizes().length).toBe(2);
  side.clock.advance(1);
  expect(sizes().slice(2)).toEqual([6]);
  side.clock.advance(1000);
  asset(7);
  for (let sno = 21; sno < 35; sno++) {
    side.push(order(sno));
    side.clock.advance(15);
  }
  const batches = side.posted.flatMap((message) => ('buffer' in message ? [message.buffer[0]?.payload.topic] : []));
  expect(batches.slice(3).indexOf('asset')).toBe(9);
});

it('says that all records are there behind the last of them, though orders wait for their next batch', async () => {
  const side = await running();
  side.push(finished);
  side.clock.advance(1000);
  side.push({ topic: 'asset', mid: 1, data: [{ kid: 1 }] });
  side.clock.advance(140);
  side.push(order(1));
  side.clock.advance(5);
  side.push(order(2));
  side.push(finished);
  side.clock.advance(200);
  const topics = side.posted.flatMap((message) => ('buffer' in message ? message.buffer : []));
  const told = topics.map(({ payload }) => payload.topic).filter((topic) => topic !== 'loading.finished');
  expect(told.slice(-4)).toEqual(['order', 'order', 'asset', 'records.complete']);
});

it('sends of securities on their first trading day what is left after 50 ms, to users who trade fast', async () => {
  const side = testSide();
  await settle();
  await side.tell('READY', { ...ready, isT0User: true, CACHE: { inFirstDayList: ['1:688001'] } });
  const push = (mid: number, kid: string, stkcode: string) =>
    side.push({ topic: 'order', mid, data: [{ kid, market: '1', stkcode, mid }] });
  push(1, 'a', '688001');
  push(2, 'a', '688001');
  push(3, 'b', '688001');
  push(4, 'a', '688001');
  push(5, 'c', '600000');
  side.clock.advance(100);
  const mids = side.items().map(({ payload }) => (payload.data as { mid: number }[]).map(({ mid }) => mid));
  expect(mids).toEqual([[1], [5], [3], [4]]);
});

it('answers reach their callers, refused ones too; the load and the system state overtake', async () => {
  const side = await running();
  const answer = (reqmsgid: string, more: object) =>
    JSON.stringify({ topic: 'qxpb.json', data: { reqmsgid, ...more } });
  await side.connect();
  const { hear } = side.sockets.last();
  hear(answer('0', { funcid: 44006 }));
  hear(answer('1', { funcid: 30002, errno: 5, errmsg: '资金不足' }));
  hear(answer('2', { funcid: 923018 }));
  hear(answer('3', { funcid: '103223' }));
  hear(
    `{"topic":"qxpb.json","data":{"data":{"reqmsgid":"4","funcid":1,"convert":1,"data":[{"types":[0,1],"rows":[["1","2"]]}]}}}`,
  );
  side.clock.advance(15);
  const answers = side.items().map(({ payload }) => payload.data as Record<string, unknown>);
  expect(answers.map(({ reqmsgid }) => reqmsgid)).toEqual(['0', '3', '1', '4']);
  expect(answers[2]).toMatchObject({ errno: 5, errmsg: '资金不足' });
  expect(answers[3]).toMatchObject({ data: [{ rows: [['1', 2]] }] });
});

it('joins the parts of an answer in their order, and tells its caller when one failed or never comes', async () => {
  const side = await running();
  await side.connect();
  const part = (reqmsgid: string, currSno: number, error?: object) => {
    const data = error ? [] : [{ keys: ['n'], colnum: 1, rownum: 1, rows: [[currSno]] }];
    const answer = { reqmsgid, funcid: 1, errno: 0, errmsg: '', totalCounts: 3, currSno, data, ...error };
    side.sockets.last().hear(JSON.stringify({ topic: 'qxpb.json', data: { data: answer } }));
  };
  for (const currSno of [2, 0, 1]) part('whole', currSno);
  for (const currSno of [0, 1, 2])
    part('failed', currSno, currSno === 1 ? { errno: -5, errmsg: '查询失败' } : undefined);
  // the firm's programs have two names for either
  for (const currSno of [0, 1, 2])
    part('refused', currSno, currSno === 1 ? { errno: undefined, errmsg: '', errcode: 6, err: '没有权限' } : undefined);
  part('broken', 0);
  side.clock.advance(300_020);
  const answers = side.items().map(({ payload }) => payload.data);
  expect(answers).toMatchObject([
    { reqmsgid: 'whole', data: [{ keys: ['n'], rownum: 3, rows: [[0], [1], [2]] }] },
    { reqmsgid: 'failed', errno: -5, errmsg: '查询失败' },
    { reqmsgid: 'refused', errcode: 6, err: '没有权限' },
    // the call was received: nobody may take it for one that was not sent
    { reqmsgid: 'broken', errcode: -109999 },
  ]);
});

it('never sends a call whose time is over, and answers all that it does not send', async () => {
  const side = await running();
  side.command({ type: 'SET_CONNECTION', payload: { server: 'ws://site/msg' } });
  side.clock.advance(20);
  const departure = departures(side.clock);
  const call = (g_reqmsgid: string, left?: number) =>
    side.command({
      type: 'API',
      // some systems let the page see for a minute longer what time it was before the clock was set
      t: side.clock.now() - 60_000,
      ...{ left, sent: departure() },
      payload: { topic: 'qxpb.http', data: { funcid: 30002, jgparams: { g_reqmsgid } } },
    });
  call('given up', 2000);
  call('patient', 9000);
  // set back by an hour: that gives nobody more time
  side.clock.setNow(side.clock.now() - 3_600_000);
  await side.clock.advanceAsync(2000);
  expect(side.items().map(({ payload }) => payload.data)).toMatchObject([{ reqmsgid: 'given up', isUnsent: true }]);
  side.sockets.last().open();
  await side.clock.advanceAsync(1000);
  const sent = side.sockets.last().sent.join();
  expect([sent.includes('given up'), sent.includes('patient')]).toEqual([false, true]);
  side.command({ type: 'CLOSE_CONNECTION' });
  call('nowhere to go');
  await side.clock.advanceAsync(4000);
  expect(side.items().map(({ payload }) => payload.data)).toMatchObject([
    { reqmsgid: 'given up', errcode: -1 },
    { reqmsgid: 'nowhere to go', errcode: -1 },
  ]);
});

it.each([
  ['that says nothing is cut when the time of an order is over', [], 1],
  ['that says anything stays, however long the firm takes', ['{"topic":"sys.hb","data":{"method":"pong"}}'], 0],
])('a line %s', async (_name, said, losses) => {
  const side = await running();
  await side.connect();
  const payload = { topic: 'qxpb.http', data: { funcid: 30002, jgparams: { g_reqmsgid: 'order' } } };
  side.command({ type: 'API', t: side.clock.now(), left: 9000, payload });
  await side.clock.advanceAsync(6000);
  for (const text of said) side.sockets.last().hear(text);
  await side.clock.advanceAsync(3000);
  expect(side.reports.filter(({ type }) => type === 'CLOSED')).toHaveLength(losses);
});

it('stores pushes, and keeps answers of the same form from those who store', async () => {
  const recorded: unknown[] = [];
  const frames: Record<string, object> = {
    answer: { topic: 'proto_ans_topic', reqmsgid: 'm', funcid: 44050, errcode: 0, results: [] },
    push: { topic: 'order', mid: 1, data: [{ kid: 'a' }] },
  };
  const side = testSide({
    wire: {
      encode: async () => '',
      readFrame: (bytes, deliver) => deliver({ topic: 'qxpb.pub', data: frames[new TextDecoder().decode(bytes)] }),
    },
    openRecorder: () => ({ receive: ({ type, data }) => void (type === 'push' && recorded.push(data)) }),
  });
  await side.connect();
  for (const name of ['answer', 'push']) side.sockets.last().hear(new TextEncoder().encode(name));
  expect(recorded).toEqual([frames['push']]);
  expect(side.items()).toMatchObject([{ payload: { data: { reqmsgid: 'm' } } }]);
});

it('tells the window about its session', async () => {
  const side = await running();
  await side.connect();
  const { hear } = side.sockets.last();
  hear('{"topic":"sys.userManager","data":{"err":"invalidSession"}}');
  hear('{"topic":"sys.captcha","data":{"captcha":{"captcha":"data:"}}}');
  hear('{"topic":"sys.captcha","data":{"result":"err"}}');
  hear('{"topic":"disconnected"}');
  hear('{"topic":"order","data":{"token":"secret"}}');
  const notices = side.posted.map((message) => (message as FromPushSide).payload as Record<string, unknown>);
  expect(notices.map(({ type, payload }) => [type, payload])).toEqual([
    ['trade.session.expired', undefined],
    ['trade.captcha', 'data:'],
    ['trade.verify.result', false],
    ['trade.network', { status: 'disconnected' }],
  ]);
});

it('sends a worker new records of its topics, and says when the tables hold what came before', async () => {
  const side = testSide();
  const [port, theirs] = side.createPorts();
  const heard: { type?: string; buffer?: { payload: { topic: string; data: { kid: string }[]; mid: number } }[] }[] =
    [];
  port.onMessage((message) => heard.push(message as (typeof heard)[number]));
  const told = () =>
    heard
      .splice(0)
      .map(({ type, buffer }) => type ?? buffer?.map(({ payload }) => [payload.data[0]?.kid, payload.mid]));
  const pass = async () => {
    for (let turn = 0; turn < 10; turn++) {
      side.clock.advance(50);
      await settle();
    }
  };
  side.feed.add(theirs, ['order']);
  await side.tell('READY', ready);
  side.push(order(1, { mpoint: '1' }));
  side.push({ topic: 'asset', mid: 1, data: [{ kid: 'a' }] });
  await pass();
  expect(told()).toEqual([[['o1', 1]]]);
  const finished = { topic: 'loading.finished', data: [{ remark: 'loading.finished' }] };
  side.push(finished);
  await pass();
  expect(told()).toEqual([RECORDS_STORED]);
  side.push({ topic: 'manage.cache_reload', data: { keys: [], rows: [] } });
  side.push(order(2));
  await pass();
  expect(told()).toEqual([RECORDS_LOADING, [['o2', 2]]]);
  side.push(finished);
  await pass();
  expect(told()).toEqual([RECORDS_STORED]);
});

it.each([
  ['a short answer', 'qxpb.json', { byteLen: 900 }, false],
  ['a long answer', 'qxpb.json', { byteLen: 900_000 }, true],
  ['what the disk has of a long answer', 'qxpb.json', { byteLen: 900, zip_flag: '1' }, true],
  ['pushed rows', 'final', [{ kid: 'a' }], true],
])('a window gets %s in the form that is read sooner', (_what, type, data, isPacked) => {
  const sent: unknown[] = [];
  const ports = new PortGroup();
  ports.add({
    onClose: () => ({ dispose() {} }),
    postMessage: (message: unknown) => sent.push(message),
  } as never as Port);
  const batch = { buffer: [{ type, payload: { topic: type, data } }] };
  ports.post(batch);
  expect(sent[0] instanceof Packed).toBe(isPacked);
  expect(JSON.parse(JSON.stringify(sent[0]))).toEqual(batch);
});
