// A window with one of its workers, and a firm that says what it is told to. Each has a thread, as in the terminal.
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { Worker } from 'node:worker_threads';
import WebSocket from 'ws';
import { nodeAliases } from '../packages.mjs';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';

/** Builds programs into the folder's `node`, and modules into one that is given back. */
export async function buildParts(folder, programs, modules) {
  const common = { bundle: true, packages: 'external', platform: 'node', format: 'esm', logLevel: 'error' };
  const shared = { ...common, alias: nodeAliases, loader: { '.proto': 'text' } };
  const named = programs.map((path) => [/([^/]+)\.entry/.exec(path)[1], join(root, path)]);
  await build({ ...shared, entryPoints: Object.fromEntries(named), outdir: join(folder, 'node') });
  const outfile = join(folder, 'tools.mjs');
  const contents = ['shell/common/hub', 'shell/common/endpoint', ...modules].map(
    (path) => `export * from './${path}';`,
  );
  await build({ ...shared, stdin: { contents: contents.join('\n'), resolveDir: root }, outfile });
  return { ...(await import(pathToFileURL(outfile).href)), url: pathToFileURL(outfile).href };
}

/** The trading window's place on the bus, and a real worker. */
export function openWorker({ Hub, Endpoint }, folder, name) {
  const hub = new Hub();
  const page = { id: 1, send: (frame) => endpoint.receive(frame) };
  const endpoint = new Endpoint({
    id: 1,
    send: (frame) => queueMicrotask(() => hub.receive(page, frame)),
    random: randomBytes,
    openSocket: openPageSocket,
  });
  hub.join(page);
  const [port, theirs] = endpoint.createPorts();
  const paths = { appPath: folder, logToday: folder, records: folder, userData: folder };
  const boot = { id: 2, name, origin: 'http://127.0.0.1' };
  const worker = new Worker(join(folder, 'node', `${name}.js`), {
    workerData: { boot, port: endpoint.release(theirs) },
    env: { ...process.env, OB_APP_PATHS: JSON.stringify(paths), OB_GENERAL_DEBUG: 'warn', APP_START_SN: 'bench' },
  });
  const place = { id: 2, send: (frame) => worker.postMessage(frame) };
  hub.join(place);
  worker.on('message', (frame) => hub.receive(place, frame));
  return { port, endpoint, close: () => worker.terminate() };
}

/** A browser reads texts many times faster than Node does. Taking bytes for letters is as fast, and spoils names only. */
function openPageSocket(url) {
  const ws = new WebSocket(url, { perMessageDeflate: false });
  const on = (event, listener) => {
    ws.on(event, listener);
    return { dispose: () => ws.off(event, listener) };
  };
  return {
    url,
    get isOpen() {
      return ws.readyState === WebSocket.OPEN;
    },
    send: (data) => ws.send(data),
    close: () => ws.close(),
    onOpen: (listener) => on('open', listener),
    onMessage: (listener) => on('message', (data, isBinary) => listener(isBinary ? data : data.latin1Slice())),
    onClose: (listener) => on('close', listener),
  };
}

/** A socket in a thread of its own. `serve` runs there, and gets the address of `ws` and what else is given. */
export async function openFirm(serve, ...more) {
  const ws = pathToFileURL(join(root, 'node_modules/ws/wrapper.mjs')).href;
  const thread = new Worker(
    new URL(
      `data:text/javascript,${encodeURIComponent(`(${serve})(${[ws, ...more].map((one) => JSON.stringify(one)).join()})`)}`,
    ),
  );
  const next = () => new Promise((resolve) => thread.once('message', resolve));
  const address = await next();
  return {
    address,
    close: () => thread.terminate(),
    /** All at once: the seconds until so many rows were heard. */
    async burst(frames, listen, rows) {
      let left = rows;
      const end = new Promise((resolve) => {
        listen(() => --left === 0 && resolve(performance.timeOrigin + performance.now()));
      });
      thread.postMessage({ frames, every: 0 });
      const [begin] = await next();
      return ((await end) - begin) / 1000;
    },
    /** One frame in 50 ms: how long each took until it was heard. */
    async delays(frames, listen) {
      const heard = [];
      const all = new Promise((resolve) => {
        listen(() => heard.push(performance.timeOrigin + performance.now()) === frames.length && resolve());
      });
      thread.postMessage({ frames, every: 50 });
      const sent = await next();
      await all;
      const times = heard.map((time, index) => time - sent[index]).sort((a, b) => a - b);
      return { median: times[times.length >> 1], worst: times.at(-1) };
    },
  };
}
