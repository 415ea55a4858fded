// Pushed orders on their way: from the firm's socket through the back-end worker to the window's handler, which is this
// program, and into the local tables. Firm, worker, tables and window each have a thread, as in the terminal.
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import protobuf from 'protobufjs';
import WebSocket from 'ws';
import { root } from '../setup.mjs';
import { buildParts, openFirm, openWorker } from './worker-window.mjs';

const ROWS = 50_000;
const ROUNDS = 6;
const ROWS_A_FRAME = 50;
const SECONDS = 5;
const WARM_UP = 20;

export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const folder = mkdtempSync(join(root, '.run', 'pushes-'));
  const ends = [() => rmSync(folder, { recursive: true, force: true })];
  try {
    const tools = await buildParts(
      folder,
      ['base/workers/node/backend.entry.ts', 'base/workers/node/record-writer.entry.ts'],
      ['base/schema/node/firm', 'base/schema/node/terminal', 'base/schema/common/push'],
    );
    const frame = frames(tools);
    const firm = await openFirm(serve);
    ends.push(firm.close);
    const window = openWindow(tools, folder);
    ends.push(window.close);
    await window.connect(firm.address);

    // a thousand rows a second, and the same bytes on a bare socket
    const warmUp = Array.from({ length: WARM_UP }, (_, index) => frame(index));
    const steady = Array.from({ length: 20 * SECONDS }, (_, index) => frame(WARM_UP + index));
    await firm.delays(warmUp, (heard) => window.onFrame(heard));
    const ours = await firm.delays(steady, (heard) => window.onFrame(heard));
    const bare = new WebSocket(firm.address, 'msg-novra');
    await new Promise((resolve) => bare.once('open', resolve));
    const plain = await firm.delays(steady, (heard) => bare.on('message', heard));
    bare.close();
    for (const [name, { median, worst }] of Object.entries({ '': ours, ', on a bare socket': plain })) {
      yield [`pushes: median delay at 1000 rows/s${name}`, median, 'ms'];
      yield [`pushes: worst delay at 1000 rows/s${name}`, worst, 'ms'];
    }

    // as many as there are: the best of several rounds each, since the machine has other things to do
    let next = WARM_UP + steady.length;
    const best = { decoding: Infinity, window: Infinity, bare: Infinity };
    const keep = (name, seconds) => {
      best[name] = Math.min(best[name], seconds);
    };
    const burst = () => Array.from({ length: ROWS / ROWS_A_FRAME }, () => frame(next++));
    for (let round = 0; round < ROUNDS; round++) {
      const orders = burst();
      keep('decoding', decodeAlone(tools, orders));
      keep('window', await firm.burst(orders, (heard) => window.onRows((rows) => rows.forEach(heard)), ROWS));
      await new Promise((resolve) => setTimeout(resolve, 1000));
    }
    await window.close();
    const reader = new WebSocket(firm.address, 'msg-novra', { perMessageDeflate: false });
    await new Promise((resolve) => reader.once('open', resolve));
    for (let round = 0; round < ROUNDS; round++) {
      const listen = (heard) =>
        reader.removeAllListeners('message').on('message', (bytes) => {
          for (const { data } of tools.pushedMessages(tools.decodeInbound(bytes).record)) data.forEach(heard);
        });
      keep('bare', await firm.burst(burst(), listen, ROWS));
    }
    reader.close();
    yield ['pushes: from socket to window', ROWS / best.window, 'rows/s'];
    // Stands at 0.5 on a quiet machine, thirty times what a busy day needs. Half is decoding, the rest is spread over packing, sockets and garbage:
    // sending all of a turn together brought 0.05, and could lose the last messages of a process that is killed.
    yield ['pushes: against decoding alone (aim: 0.5)', best.decoding / best.window, 'x'];
    yield ['pushes: against decoding what a bare socket brings', best.bare / best.window, 'x'];
  } finally {
    for (const end of ends.reverse()) await end();
  }
}

/** Frames of orders as full as a busy day's, every order a new one. */
function frames({ encodePush }) {
  const schema = readFileSync(join(root, 'base/schema/node/messages/PushEnvelope.proto'), 'utf8');
  const fields = protobuf.parse(schema, { keepCase: true }).root.lookupType('OrderPushRecord').fieldsArray;
  const row = (index) => {
    const texts = ['', '1', '600000', (index * 1.37).toFixed(4), `20240105_${index}`];
    const value = ({ type, id }) => (type === 'string' ? texts[id % texts.length] : (id * 7919 + index) % 100_000);
    const record = Object.fromEntries(fields.map((field) => [field.name, value(field)]));
    const orderlocalid = index % ROWS_A_FRAME ? 'other' : 'first';
    return { ...record, orderlocalid, kid: `o${index}`, stkname: '浦发银行', ori_paramvalue: '{"Base":{"msgid":"1"}}' };
  };
  return (index) => {
    const numbers = Array.from({ length: ROWS_A_FRAME }, (_, at) => index * ROWS_A_FRAME + at);
    return encodePush(numbers.map((n) => ({ topic: 'order', mid: n + 1, recvid: '1', sno: n + 1, data: [row(n)] })));
  };
}

function decodeAlone({ decodeInbound, pushedMessages }, burst) {
  const begin = performance.now();
  for (const frame of burst) pushedMessages(decodeInbound(frame).record);
  return (performance.now() - begin) / 1000;
}

/** The trading window, and the real worker. */
function openWindow(tools, folder) {
  const { port, endpoint, close } = openWorker(tools, folder, 'backend');
  const agent = endpoint.channel('sw-messages:agent');
  let hear = () => {};
  port.onMessage((message) => hear(message));
  port.postMessage({ type: 'READY', payload: { userDataPath: folder } });

  const onRows = (heard) => {
    hear = ({ buffer = [] }) => {
      for (const { payload } of buffer) if (payload.topic === 'order') heard(payload.data);
    };
  };
  return {
    close,
    onRows,
    onFrame: (heard) =>
      onRows((rows) => {
        for (const { orderlocalid } of rows) if (orderlocalid === 'first') heard();
      }),
    async connect(server) {
      const ready = new Promise((resolve) => {
        hear = ({ type }) => type === 'READY' && resolve();
      });
      port.postMessage({ type: 'REQUEST', payload: { type: 'SET_CONNECTION', payload: { server } } });
      await ready;
      agent.postMessage({ type: 'READY', payload: { pbIsLoadingFinished: true } });
      await new Promise((resolve) => setTimeout(resolve, 100));
    },
  };
}

/** Runs in the firm's thread. */
async function serve(ws) {
  const { parentPort } = await import('node:worker_threads');
  const { WebSocketServer } = await import(ws);
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', handleProtocols: () => 'msg-novra' });
  server.on('listening', () => parentPort.postMessage(`ws://127.0.0.1:${server.address().port}`));
  const say = (frame) => {
    for (const client of server.clients) client.send(frame);
  };
  parentPort.on('message', async ({ frames, every }) => {
    const sent = [];
    for (const frame of frames) {
      if (every) await new Promise((resolve) => setTimeout(resolve, every));
      sent.push(performance.timeOrigin + performance.now());
      say(frame);
    }
    parentPort.postMessage(sent);
  });
}
