import { type ChildProcess, fork } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { build } from 'esbuild';
import { afterAll, expect, it, vi } from 'vitest';
import { type AgentMessage, PUSH_CHANNELS, RECORDS_STORED, type ToPushSide } from '../../base/backend/common/envelope';
import { readLoginAnswer } from '../../base/backend/common/login-answer';
import type { PushItem } from '../../base/backend/common/push/batches';
import { createPushSide } from '../../base/backend/common/push/side';
import { isRecordKind, type RecordKind, recordTables } from '../../base/backend/common/sqlite/trade-record-schema';
import { FirmWire } from '../../base/backend/node/firm-wire';
import { encryptLoginSecret } from '../../base/backend/node/login-cipher';
import { sleep, systemClock } from '../../base/core/common/clock';
import type { Answer } from '../../base/core/common/dataset';
import { IPC_EVENTS, RECEIVE_EVENTS } from '../../base/core/common/ipc-events';
import { installProcessLog } from '../../base/core/common/process-log';
import type { TradeRow } from '../../base/core/common/trade/row';
import { openSocket } from '../../base/core/node/socket';
import { pushedMessages } from '../../base/schema/common/push';
import type { PushEnvelope } from '../../base/schema/common/records';
import { encodePush } from '../../base/schema/node/firm';
import { decodeInbound } from '../../base/schema/node/terminal';
import { bustle } from '../../practice/common/exchange/bustle';
import { randomOf } from '../../practice/common/random';
import { PRACTICE_PASSWORD } from '../../practice/common/seed-users';
import { startPractice } from '../../practice/node/practice';
import { Endpoint } from '../../shell/common/endpoint';
import type { Frame } from '../../shell/common/frames';
import { Hub } from '../../shell/common/hub';

// A busy firm, a line that drops, pushes that get lost, come late or twice, accounts that are loaded by themselves, and a
// receive process that stands still or is killed: at the end the window and the local tables must have every record as the
// exchange has it. SOAK_SECONDS makes it longer, and SOAK_ORDERS busier: each brings some ten pushes.

const SECONDS = Number(process.env['SOAK_SECONDS']) || 8;
const ORDERS_A_SECOND = Number(process.env['SOAK_ORDERS']) || 100;
const root = join(__dirname, '..', '..');
mkdirSync(join(root, '.run'), { recursive: true });
const folder = mkdtempSync(join(root, '.run', 'soak-'));
const quiet = () => {};
installProcessLog({ error: quiet, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });
process.env['APP_START_SN'] = 'soak';

const ends: (() => unknown)[] = [];
afterAll(async () => {
  for (const end of ends.reverse()) await end();
  rmSync(folder, { recursive: true, force: true });
});

/** The trading window, with the other push side beside it. */
function openWindow(server: string) {
  const hub = new Hub();
  const place = (id: number) => {
    const member = { id, send: (frame: Frame) => queueMicrotask(() => endpoint.receive(frame)) };
    const endpoint: Endpoint = new Endpoint({
      id,
      send: (frame) => queueMicrotask(() => hub.receive(member, structuredClone(frame))),
      random: randomBytes,
      openSocket,
    });
    hub.join(member);
    return endpoint;
  };
  const [page, thread] = [place(1), place(2)];
  createPushSide({
    clock: systemClock,
    openSocket,
    wire: new FirmWire(folder, systemClock),
    isProcess: false,
    openRecorder: () => ({ receive: quiet }),
    channel: (name) => thread.channel(name),
    report: quiet,
    post: quiet,
  });

  const records = new Map<string, TradeRow>();
  const answers = new Map<string, (answer: Answer) => void>();
  let session = {};
  let calls = 0;
  let loads = 0;
  let process: ChildProcess;
  let id = 10;
  let isRestartForReceive = false;
  const tell = (message: ToPushSide | object) => page.sendTo(id, RECEIVE_EVENTS.toReceive, message);
  const connect = () => tell({ type: 'SET_CONNECTION', payload: { server, isRestartForReceive } });

  function receive(message: unknown) {
    if (Object(message).type === RECORDS_STORED) agent.postMessage(message);
    for (const { type, payload } of (message as { buffer?: PushItem[] }).buffer ?? []) {
      const data = payload.data as Answer;
      if (type === 'qxpb.json') answers.get(String(data['reqmsgid']))?.(data);
      else if (type === 'FINAL' && Array.isArray(payload.data)) {
        for (const row of payload.data as TradeRow[]) records.set(`${payload.topic} ${row['kid']}`, row);
      } else if (payload.topic === 'loading.finished')
        records.set(String((data.data as TradeRow[])[0]?.['remark']), {});
    }
  }

  function start() {
    const paths = { appPath: folder, records: join(folder, 'sqlite'), userData: folder };
    const boot = { id: ++id, name: 'receive-process', origin: 'http://127.0.0.1' };
    const env = { ...globalThis.process.env, OB_APP_PATHS: JSON.stringify(paths), OMBREL_BOOT: JSON.stringify(boot) };
    const child = fork(join(folder, 'node', 'receive-process.js'), { env, execArgv: [], stdio: 'ignore' });
    const member = { id, send: (frame: Frame) => void (child.connected && child.send(frame)) };
    hub.join(member);
    child.on('message', (frame) => hub.receive(member, frame as Frame));
    child.on('exit', () => hub.leave(member));
    child.on('error', quiet);
    process = child;
    const [port, theirs] = page.createPorts();
    port.onMessage(receive);
    page.postMessage(IPC_EVENTS.pb.createMsgChannelPort, null, [theirs], id);
    connect();
  }

  page.on(RECEIVE_EVENTS.toTrade, ({ senderId }, report) => {
    if (senderId === id && (report as { type: string }).type === 'CLOSED') setTimeout(connect, 50);
  });
  const agent = page.channel(PUSH_CHANNELS.agent);
  agent.onMessage((message) => {
    const { type, payload } = message as AgentMessage;
    if (type === 'LOAD_AGAIN') void loadAll(++loads);
    if (type !== 'PBMSG_FIXED') return;
    void call(920002, { reportsno: { keys: ['recvid', 'lastsno'], rows: Object.entries(Object(payload)) } });
  });

  /** Until the firm has answered: a line that drops takes the question with it. */
  async function loadAll(load: number): Promise<void> {
    const isAnswered = call(920003, {}).then(() => true);
    const isLate = sleep(systemClock, 2000).then(() => false);
    if (!(await Promise.race([isAnswered, isLate])) && load === loads) await loadAll(load);
  }

  function call(funcid: number, jparams: object): Promise<Answer> {
    const g_reqmsgid = `m${++calls}`;
    const data = { method: 'asyncSend', funcid, jgparams: { ...session, g_reqmsgid }, jparams };
    tell({ type: 'API', t: 0, payload: { topic: 'qxpb.http', data } });
    return new Promise((resolve) => answers.set(g_reqmsgid, resolve));
  }
  start();
  return {
    records,
    call,
    async logIn(params: object) {
      const answer = await call(922001, params);
      session = readLoginAnswer(answer).session;
      const settings = { ASSETNUM: 5, CHECK_MSG_INTERVAL: 300, MAX_CHECK_MSG_RECVTIME: 0.5 };
      agent.postMessage({ type: 'READY', payload: settings });
    },
    killProcess() {
      process.kill('SIGKILL');
      isRestartForReceive = true;
      setTimeout(start, 200);
    },
    freezeProcess(ms: number) {
      const frozen = process;
      frozen.kill('SIGSTOP');
      setTimeout(() => frozen.kill('SIGCONT'), ms);
    },
    close: () => process.kill('SIGKILL'),
  };
}

/** These follow the price, which moves on without a push. */
const moving = /^(last_price|mktvalue_price|stkmktvalue|floatprofit|ftmargin|\w*asset|\w+_m\w*value)$/;
/** These are worked out where the record comes in. */
const derived = /^(ratio|etfcode|cost|is[A-Z]\w+|exposureCount|FN_EX_\w+)$/;

/** The record as it looks after the way to the terminal. */
function asPushed(topic: string, row: TradeRow): [string, unknown][] {
  const { record } = decodeInbound(encodePush([{ topic, data: [row] }]));
  const [message] = pushedMessages(record as PushEnvelope);
  const fields = Object.entries(message?.data[0] ?? {});
  return fields.filter(
    ([name]) => !moving.test(name) && !derived.test(name) && !(topic === 'instr' && name === 'cancelqty'),
  );
}

it('nothing is lost, whatever happens on the way', { timeout: (SECONDS + 90) * 1000 }, async () => {
  const bundle = { bundle: true, packages: 'external', platform: 'node', format: 'esm', logLevel: 'error' } as const;
  const entryPoints = {
    'receive-process': join(root, 'receive-process/node/receive-process.entry.ts'),
    'record-writer': join(root, 'base/workers/node/record-writer.entry.ts'),
  };
  await build({ ...bundle, entryPoints, outdir: join(folder, 'node'), loader: { '.proto': 'text' } });
  const practice = await startPractice({ folder });
  ends.push(practice.stop);
  const { exchange, faults } = practice;
  const { HOST, PORT, NAME } = practice.sites.northCentre[0]!;
  const window = openWindow(`${HOST}:${PORT}/msg`);
  ends.push(window.close);

  const configs = await (await fetch(`${practice.origin}/get_configs.json`)).json();
  const secret = (text: string) => encryptLoginSecret(text, configs.login_public_key);
  const account = { ucode: '100005', checkflags: '0', mac: secret('1'), hdd: secret('2') };
  await window.logIn({ ...account, pwd: secret(PRACTICE_PASSWORD) });
  await window.call(920003, {});
  // with the load on its way
  window.killProcess();
  await vi.waitFor(() => expect(window.records.has('loading.finished')).toBe(true), 20_000);

  const random = randomOf(Date.now());
  const projects = [1001, 1002, 1012];
  const busy = bustle(exchange, { clock: systemClock, random, projects, perSecond: ORDERS_A_SECOND });
  // a terminal calls all the time, and with its first call on a new line the firm finds it again
  const heartbeat = systemClock.every(200, () => void window.call(100030, {}));
  ends.push(() => heartbeat.dispose());
  const end = Date.now() + SECONDS * 1000;
  for (let step = 1; Date.now() < end; step++) {
    await new Promise((resolve) => setTimeout(resolve, 100));
    if (random() < 0.5) faults.add({ kind: 'losePush' });
    const topic = ['instr', 'order', 'match', 'stkhold', 'asset'][step % 5]!;
    if (random() < 0.3) faults.add({ kind: random() < 0.5 ? 'late' : 'twice', topic, ms: random() * 3000 });
    if (step % 17 === 0) faults.add({ kind: 'drop', site: NAME, ms: random() * 500 });
    // the next line has hardly opened
    if (step % 34 === 6) faults.add({ kind: 'drop', site: NAME });
    if (step % 13 === 0) void window.call(920003, { reportsno: { keys: ['projectid'], rows: [[1002]] } });
    if (step % 29 === 0) window.freezeProcess(random() * 2000);
    if (step % 40 === 0) window.killProcess();
  }
  busy.dispose();
  exchange.dispose();
  faults.clear();

  const truth = exchange.records(new Set(projects));
  // a busy machine places fewer
  expect(truth.length).toBeGreaterThan(SECONDS * 20);
  const database = new Database(join(folder, 'sqlite', 'tradeRecord_soak.db'), { readonly: true });
  ends.push(() => database.close());
  const stored = (topic: RecordKind) => {
    const { name, twin } = recordTables[topic];
    const rows = database.prepare(`SELECT kid, data_value FROM ${twin?.name ?? name}`).all() as TradeRow[];
    return new Map(rows.map(({ kid, data_value }) => [kid, JSON.parse(String(data_value)) as TradeRow]));
  };
  const expected = truth.map(({ topic, row }) => ({ topic, kid: row['kid'], fields: asPushed(topic, row) }));
  const wrong = () => {
    const topics: string[] = [...new Set(truth.map(({ topic }) => topic))];
    const tables = new Map(topics.filter(isRecordKind).map((topic) => [topic as string, stored(topic)]));
    return expected.flatMap(({ topic, kid, fields }) => {
      // intentions are kept in the window alone
      const table = tables.get(topic);
      const places = { window: window.records.get(`${topic} ${kid}`), ...(table && { table: table.get(kid) }) };
      return Object.entries(places).flatMap(([place, row]) => {
        const field = fields.find(([name, value]) => JSON.stringify(row?.[name]) !== JSON.stringify(value));
        return field ? [`${place}: ${topic} ${kid} ${row ? `${field} is ${row[field[0]]}` : 'is missing'}`] : [];
      });
    });
  };
  await vi.waitFor(() => expect(wrong().slice(0, 5)).toEqual([]), { timeout: 60_000, interval: 500 });
});
