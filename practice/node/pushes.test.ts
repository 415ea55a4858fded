/*
 * Runs a whole firm in a temporary folder for each test and listens to it with one terminal over a
 * real line. Login attaches a listener that gathers push messages in `pushed`; the tests then
 * subscribe, trade or add a fault, wait for a certain message, and compare topics and numbers with
 * what the firm should have sent. Waits are set up before the request that causes the message, so
 * that a fast push is not missed. The last test needs no firm: it drives `Pushes` alone with a
 * made-up session and line.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { CONTENT_FILES, type StationFile } from '../../base/backend/common/content-files';
import { encryptLoginSecret } from '../../base/backend/node/login-cipher';
import { systemClock } from '../../base/core/common/clock';
import { getDatasetValue, toDataset } from '../../base/core/common/dataset';
import { pushedMessages } from '../../base/schema/common/push';
import type { PushEnvelope, PushedMessage } from '../../base/schema/common/records';
import { decodeInbound } from '../../base/schema/node/terminal';
import { Faults } from '../common/faults';
import { PRACTICE_PASSWORD } from '../common/seed-users';
import type { Logins, Session } from './logins';
import { type Practice, startPractice } from './practice';
import { Pushes } from './pushes';
import { connect, type Heard, type TestTerminal } from './test-terminal';

let folder: string;
let practice: Practice;
let terminal: TestTerminal;
/**
 * Emptied in place with `pushed.length = 0` when a test wants only what follows; the listener goes
 * on filling the same array.
 */
let pushed: PushedMessage[];

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'pushes-'));
  practice = await startPractice({ folder });
  terminal = await logIn();
});
afterEach(async () => {
  terminal.close();
  await practice.stop();
  rmSync(folder, { recursive: true });
});

/** The south centre's user trades the projects 1001 to 1005. */
async function logIn() {
  const configs = (await (await fetch(`${practice.origin}/${CONTENT_FILES.stations}`)).json()) as StationFile;
  // The firm publishes the key among its files at startup, so a login needs nothing but the
  // address of the content server.
  const secret = (text: string) => encryptLoginSecret(text, configs.login_public_key);
  const terminal = await connect(`ws://127.0.0.1:${practice.sites.southCentre[0]!.PORT}/msg`);
  // Emptied and listened to before the login, so that nothing sent right after it is lost.
  pushed = [];
  terminal.onMessage((message) => pushed.push(...messagesOf(message)));
  await terminal.login({ ucode: '600001', pwd: secret(PRACTICE_PASSWORD), mac: secret('m'), hdd: secret('h') });
  return terminal;
}

/**
 * Pushes come in two forms: binary frames, which may hold several messages, and JSON under one
 * topic, which holds a single message as its data. Everything else, such as notices and answers,
 * counts as none.
 */
function messagesOf({ inbound, topic, data }: Heard): PushedMessage[] {
  if (inbound?.kind === 'push') return pushedMessages(inbound.record);
  return topic === 'qxpb.pub' ? [data as PushedMessage] : [];
}

/**
 * Progress messages have the same topic, but a remark such as "0.20"; only the very last one has
 * this text as its remark.
 */
const finished = () => terminal.next(({ data }) => remarkOf(data) === 'loading.finished');
const remarkOf = (data: unknown) => (data as { data?: { remark?: string }[] } | undefined)?.data?.[0]?.remark;

/**
 * Builds a new table at each call, so a test may change its rows without touching another's.
 */
const instruction = (projectid: number, qty = 1000) => ({
  ...{ instrtype: '1', instrsubtype: '1' },
  instrstk: toDataset(
    ['projectid', 'market', 'stkcode', 'bsflag', 'pricemode', 'price', 'instrqty', 'ori_paramvalue'],
    [[projectid, '1', '600000', '0B', '4', 0, qty, '{"extend":{"Base":{"msgid":"m7"}}}']],
  ),
});

test('a subscription begins with all records and their numbers, and ends with "loading.finished"', async () => {
  const loaded = finished();
  const answer = await terminal.call(920003, { reportsno: toDataset(['projectid'], []) });
  expect(getDatasetValue(answer, 1)).toEqual([{ pidCounts: '5', fixuserfilter: 0 }]);
  await loaded;
  const topics = pushed.map(({ topic }) => topic);
  const records = ['asset', 'stkhold', 'advice', 'credit.contract', 'credit.cash.private', 'bbcontract'];
  // Each kind of record fits in one frame, so its topic comes once. Five projects give five
  // progress messages, "0.20" to "1.00", and the closing one makes six.
  expect(topics).toEqual(['manage.cache_reload', ...records, ...Array(6).fill('loading.finished')]);
  // Nothing has been published for the project yet, so its stream is empty and its highest number
  // is 0.
  expect(getDatasetValue(pushed[0]!)).toContainEqual({ msg_recvid: '1001', msg_pid_maxsno: 0 });
  expect(pushed[1]).toMatchObject({ mpoint: '1' });
  expect(pushed[1]!.data.map(({ projectid }) => projectid)).toEqual([1001, 1002, 1003, 1004, 1005]);
});

test('an instruction is followed by its orders, matches, holdings and money; a lost push comes again', async () => {
  const loaded = finished();
  await terminal.call(920003);
  await loaded;
  // The order is still numbered and kept in the stream; only its delivery fails. That is why it
  // can be asked for later.
  practice.faults.add({ kind: 'losePush', topic: 'order' });
  pushed.length = 0;
  const matched = terminal.next((message) => messagesOf(message).some(({ topic }) => topic === 'match'));
  const noticed = terminal.next(({ inbound }) => inbound?.kind === 'notice');
  const { results } = await terminal.callBinary(30002, instruction(1001));
  expect(results).toMatchObject([[{ projectid: '1001', errmsg: '' }]]);
  await matched;
  expect((await noticed).inbound?.record).toMatchObject({
    notice_push_list: [{ topic: 'notice.match', msubtype: 'b' }],
  });
  // These are the numbers that did arrive. The instruction is 1 and the lost order 2, so the hole
  // is at 2.
  const missing = pushed.map(({ sno }) => sno);
  expect(missing).not.toContain(2);

  const all = practice.exchange.records(new Set([1001]));
  expect(pushed.find(({ topic }) => topic === 'match')?.data[0]).toMatchObject({ matchqty: 1000, stkname: '东岭银行' });
  expect(pushed.find(({ topic }) => topic === 'instr')?.data[0]).toMatchObject({
    ori_param_value_instr_stk: '{"extend":{"Base":{"msgid":"m7"}}}',
  });

  const last = Math.max(...(missing as number[]));
  const again = terminal.next((message) => messagesOf(message).some(({ sno }) => sno === last));
  // Copied before the array is emptied, to compare the first delivery with the second.
  const heard = new Map(pushed.map((message) => [message.sno, message]));
  pushed.length = 0;
  // Asking for what follows 0 brings the whole stream, 1 to `last`, not just the hole.
  await terminal.call(920002, { reportsno: toDataset(['recvid', 'lastsno'], [['1001', 0]]) });
  await again;
  expect(pushed.map(({ sno }) => sno)).toEqual(Array.from({ length: last }, (_, index) => index + 1));
  // A repeated message is the stored one, so it keeps its `mid`. Number 2 was not heard the first
  // time and has nothing to be compared with.
  for (const { sno, mid, topic } of pushed) if (heard.has(sno)) expect(heard.get(sno)).toMatchObject({ mid, topic });
  expect(pushed.find(({ topic }) => topic === 'order')?.data[0]).toMatchObject({ orderqty: 1000 });
  expect(all.filter(({ topic }) => topic === 'order')).toHaveLength(1);
});

test('a push comes late or twice when a fault names its topic', async () => {
  const loaded = finished();
  await terminal.call(920003);
  await loaded;
  pushed.length = 0;
  practice.faults.add({ kind: 'late', topic: 'instr', ms: 300 });
  practice.faults.add({ kind: 'twice', topic: 'order' });
  const last = terminal.next((message) => messagesOf(message).some(({ sno }) => sno === 1));
  await terminal.callBinary(30002, instruction(1001));
  await last;
  // Numbers are given before faults act: the order comes twice under 2, while the instruction, 300
  // ms late, still has 1 and comes last.
  expect(pushed.map(({ sno }) => sno).slice(0, 2)).toEqual([2, 2]);
  expect(pushed.at(-1)).toMatchObject({ topic: 'instr', sno: 1 });
});

test('a terminal that lost its line goes on with another one, and misses nothing', async () => {
  const loaded = finished();
  await terminal.call(920003);
  await loaded;
  practice.faults.add({ kind: 'drop', site: '仿真南方站点' });
  await terminal.closed;
  const line = { projectid: 1002, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '1', price: 0, qty: 100 };
  // Placed at the exchange by another user while the terminal has no line. Pushes go by project,
  // not by who ordered, so they belong to this terminal as well.
  practice.exchange.place([{ ...line, amount: 0, more: {} }], { uid: 1, name: '别人' });

  const heard: PushedMessage[] = [];
  // The old session is taken along, and with it the subscription: no 920003 is needed, and a
  // repeat is answered only for projects that the session listens to. The new terminal replaces
  // the old one, so that `afterEach` closes it.
  terminal = await connect(`ws://127.0.0.1:${practice.sites.southCentre[0]!.PORT}/msg`, terminal.session);
  terminal.onMessage((message) => heard.push(...messagesOf(message)));
  const matched = terminal.next((message) => messagesOf(message).some(({ topic }) => topic === 'match'));
  await terminal.call(920002, { reportsno: toDataset(['recvid', 'lastsno'], [['1002', 0]]) });
  await matched;
  // Numbers 1, 2, 3 and so on, without a hole or a double.
  expect(heard.map(({ sno }) => sno)).toEqual(heard.map((_, index) => index + 1));
  expect(heard.map(({ topic }) => topic).slice(0, 2)).toEqual(['instr', 'order']);
});

test('nobody trades or hears of projects that are not his', async () => {
  const { errcode, errmsg } = await terminal.callBinary(30002, instruction(1020));
  expect({ errcode, errmsg }).toEqual({ errcode: -1, errmsg: '没有该资产单元的交易权限' });
  const loaded = finished();
  await terminal.call(920003, { reportsno: toDataset(['projectid'], [[1001], [1020]]) });
  await loaded;
  // Of the two projects asked for, only 1001 is his, so one row comes.
  expect(pushed.find(({ topic }) => topic === 'asset')?.data).toHaveLength(1);
});

test('a risk trial tells what the rules say and places nothing', async () => {
  const { results } = await terminal.callBinary(30028, { ...instruction(1001, 2_000_000), risk_precalc_str: '4' });
  expect(results[0]).toMatchObject([{ result: '1', warncount: '1', precalc_str: '4' }]);
  const banned = { ...instruction(1001) };
  // The third column is `stkcode`.
  banned.instrstk.rows[0]![2] = '600013';
  const { results: second } = await terminal.callBinary(30028, banned);
  expect(second).toMatchObject([[{ result: '2', warncount: '1' }], [{ detail_name: '证券黑名单', action: '3' }]]);
  expect(practice.exchange.instrs.size).toBe(0);
});

test('what changes while the records are sent is newer than they are', async () => {
  const holding = { topic: 'stkhold', projectid: 1001 } as const;
  const sent: PushedMessage[] = [];
  const line = {
    isOpen: true,
    // JSON frames are passed over. Once the asset frame goes out, the holding changes, in the
    // midst of the subscription.
    send(frame: string | Uint8Array) {
      if (typeof frame === 'string') return;
      const messages = pushedMessages(decodeInbound(frame).record as PushEnvelope);
      sent.push(...messages);
      if (messages[0]!.topic === 'asset') pushes.publish([{ ...holding, row: { kid: 'h1', stkholdqty: 100 } }]);
    },
  };
  const session = { id: '1', line } as unknown as Session;
  // `Pushes` drops a listener unless the logins still return the very same session for its id.
  const logins = { session: () => session } as unknown as Logins;
  const pushes = new Pushes(systemClock, logins, new Faults(systemClock));
  await pushes.subscribe(session, new Set([1001]), [
    { topic: 'asset', projectid: 1001, row: { kid: 'a1' } },
    { ...holding, row: { kid: 'h1', stkholdqty: 0 } },
  ]);
  // The reload message takes `mid` 1, the assets 2, and the old holding 3, since its row is read
  // before the assets are sent. The change published during that sending gets 4, so sorting by
  // `mid` puts 100 before 0, in whichever order they arrived.
  const newest = sent
    .filter(({ topic }) => topic === 'stkhold')
    .sort((one, other) => Number(other.mid) - Number(one.mid));
  expect(newest.map(({ data }) => data[0]!['stkholdqty'])).toEqual([100, 0]);
});
