// What the shell costs beside bare Chromium and a bare socket.
import { spawn } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { WebSocketServer } from 'ws';
import { onPath, root } from '../setup.mjs';

/**
 * A browser named in the environment goes first, then the first of these names that is on the
 * path.
 */
const browser = process.env.NOVRA_CHROMIUM ?? ['chromium', 'chromium-browser', 'google-chrome'].find(onPath);
/**
 * Sorts the given array in place. Of five values it takes the one at index 2.
 */
const median = (values) => values.sort((a, b) => a - b)[values.length >> 1];

export async function* figures() {
  const [bare, login] = [[], []];
  const screen = await openScreen();
  try {
    // The two take turns, so that a slow spell of the machine falls on both.
    for (let run = 0; run < 5; run++) {
      bare.push(await bareWindow(screen));
      login.push(await loginWindow(screen));
    }
  } finally {
    screen?.close();
  }
  // Stands at 1.7. Node's start, Chromium's and one page take 1.3, and nobody can begin sooner: the browser's flags, a used
  // profile, fewer pictures changed nothing. A form drawn at build time is seen 60 ms sooner, and typed into no sooner.
  yield ['shell: login window against a bare Chromium window (aim: 1.5)', median(login) / median(bare), 'x'];
  yield* await socketFigures();
}

/** Windows open in other ways where they are seen. Nothing where there is no such screen: then both are unseen. */
async function openScreen() {
  if (!['Xvfb', 'openbox'].every(onPath)) return undefined;
  // With -displayfd the server chooses a free display itself and writes its number to descriptor
  // 3, the fourth entry of stdio.
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1366x768x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  // The number comes with a line break: 99 becomes :99 after trimming. Waiting for it also means
  // that the server takes clients by then.
  const display = await new Promise((resolve) => server.stdio[3].once('data', (text) => resolve(`:${text}`.trim())));
  const env = { DISPLAY: display, NOVRA_HEADLESS: '' };
  const manager = spawn('openbox', { env: { ...process.env, ...env }, stdio: 'ignore' });
  return {
    env,
    close() {
      for (const one of [manager, server]) one.kill();
    },
  };
}

/**
 * Measures from the start of the process to the page's load event. The page reports that by
 * fetching /loaded, which the server passes on as an event of its own.
 */
async function bareWindow(screen) {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  const server = createServer((request, response) => {
    if (request.url === '/loaded') server.emit('loaded');
    response.setHeader('Content-Type', 'text/html');
    response.end('<title>empty</title><script>onload = () => fetch("/loaded")</script>');
  });
  await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve));
  const start = performance.now();
  // A new profile each time, so no run gains from an earlier one's cache.
  const flags = ['--no-first-run', `--user-data-dir=${folder}`];
  // Chromium refuses to start as root with its sandbox on. Windows has no getuid, hence the
  // optional call.
  if (process.getuid?.() === 0) flags.push('--no-sandbox');
  const url = `http://127.0.0.1:${server.address().port}/`;
  // With a screen, --app opens a window without tabs or address bar. Without one, the browser runs
  // headless.
  const child = spawn(browser, [...flags, ...(screen ? [`--app=${url}`] : ['--headless=new', url])], {
    env: { ...process.env, ...screen?.env },
    stdio: 'ignore',
  });
  await new Promise((resolve) => server.once('loaded', resolve));
  const took = performance.now() - start;
  child.kill('SIGKILL');
  server.close();
  // close alone would leave connections open that the browser kept alive.
  server.closeAllConnections();
  await remove(folder);
  return took;
}

/** Its log tells when the login can be typed in: its page has loaded with its form. So no line may wait. */
function startTerminal(folder, screen) {
  // The screen's variables are spread last, so its NOVRA_HEADLESS replaces the one set here. Debug
  // port 0 has Chromium choose a free port, which socketFigures reads from a file in the user
  // data.
  return spawn(process.execPath, [join(root, 'dist/node/main.js')], {
    env: {
      ...process.env,
      NOVRA_USER_DATA: folder,
      NOVRA_HEADLESS: '1',
      NOVRA_DEBUG_PORT: '0',
      OB_LOG_WRITE_DELAY: '0',
      ...screen?.env,
    },
    stdio: 'ignore',
  });
}

async function loginWindow(screen) {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  const start = performance.now();
  const terminal = startTerminal(folder, screen);
  // The logs are read every 5 ms or so, which bounds how late the line is noticed.
  await until(() => readLogs(folder).includes('[登录窗口] 加载完毕'));
  const took = performance.now() - start;
  // The folder can go only after the process that writes into it.
  await end(terminal);
  await remove(folder);
  return took;
}

async function* socketFigures() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  const sockets = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
  sockets.on('connection', (socket) =>
    socket.on('message', (text) => {
      const message = JSON.parse(text);
      // A message without batches is the echo's and goes straight back.
      if (!message.batches) return socket.send(JSON.stringify(message));
      // Turned into text once and sent many times, so the bare side pays for the rows' parsing in
      // each batch but not for their encoding.
      const rows = JSON.stringify(message.rows);
      for (let sent = 0; sent < message.batches; sent++) socket.send(rows);
    }),
  );
  const terminal = startTerminal(folder);
  const portFile = join(folder, 'chromium/DevToolsActivePort');
  // The port is the file's first line. As long as the file is missing or empty, read gives an
  // empty text and the wait goes on.
  const port = await until(() => read(portFile).split('\n')[0]);
  const control = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const page = await until(() =>
    control
      .contexts()
      .flatMap((context) => context.pages())
      .find((one) => one.url().includes('/login.html')),
  );
  await page.waitForFunction(() => 'OB' in window);
  // what starts after the login window has its own work to do first
  await until(() => /\[main\] 启动路径/.test(readLogs(folder)) && /\[接收进程\] 加载完毕/.test(readLogs(folder)));
  await new Promise((resolve) => setTimeout(resolve, 1000));
  // The function is sent to the page as text and sees nothing of this module, which is why it has
  // a median of its own.
  const [rows, call] = await page.evaluate(measureInPage, `ws://127.0.0.1:${sockets.address().port}`);
  yield ['shell: batches of rows against a bare WebSocket (aim: 0.7)', rows, 'x'];
  yield ['shell: invoke against a bare WebSocket echo (aim: 1.5)', call, 'x'];
  await control.close();
  await end(terminal);
  sockets.close();
  await remove(folder);
}

/** Both ways in turn, so that a busy moment of the machine hits both. */
async function measureInPage(url) {
  const { OB } = window;
  const batches = 200;
  // 200 batches of 500 rows make 100,000 rows for each timed run.
  const rows = Array.from({ length: 500 }, (_, sno) => ({ sno, stkid: `SH:${600000 + sno}`, price: 12.34, qty: 1200 }));
  const bare = new WebSocket(url);
  await new Promise((resolve) => bare.addEventListener('open', resolve));
  const { port } = OB.startWorker('bench-source');
  // Sets the listener before it starts the batches, so none is missed, and ends with the last of
  // the 200.
  const timed = async (start, listen) => {
    const begin = performance.now();
    await new Promise((resolve) => {
      let got = 0;
      listen(() => ++got === batches && resolve());
      start({ batches, rows });
    });
    return performance.now() - begin;
  };
  // The port gets a single listener, and each run exchanges only what that calls. Adding one per
  // run would count batches several times.
  let heard = () => {};
  port.onMessage(() => heard());
  const overBus = () =>
    timed(
      (message) => port.postMessage(message),
      (listener) => (heard = listener),
    );
  // Parsing belongs to the time, because rows that come over the port are to be compared with
  // rows, not with text.
  const overBare = () =>
    timed(
      (message) => bare.send(JSON.stringify(message)),
      (listener) => (bare.onmessage = ({ data }) => JSON.parse(data) && listener()),
    );
  // Each call waits for the one before, so this is the time of 300 round trips in a row, not of
  // many at once.
  const calls = async (call) => {
    const begin = performance.now();
    for (let n = 0; n < 300; n++) await call(n);
    return performance.now() - begin;
  };
  // Takes over onmessage, which overBare sets again at its next run. The two must never overlap on
  // this socket.
  const echo = (n) =>
    new Promise((resolve) => {
      bare.onmessage = ({ data }) => resolve(JSON.parse(data));
      bare.send(JSON.stringify({ n }));
    });
  const middle = (values) => values.sort((a, b) => a - b)[values.length >> 1];
  const [bus, plain, invoked, echoed] = [[], [], [], []];
  for (let run = 0; run < 9; run++) {
    bus.push(await overBus());
    plain.push(await overBare());
    invoked.push(await calls(() => OB.ipc.invoke('trade.win.id')));
    echoed.push(await calls(echo));
  }
  // The ratios point opposite ways: the first is speed, where 0.7 means that the bus takes 1.4
  // times as long, and the second is cost, where 1.5 means half as much again.
  return [middle(plain) / middle(bus), middle(invoked) / middle(echoed)];
}

const read = (path) => {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
};

/**
 * Gives all logs as one text, and an empty one while there is no log folder, so that until can
 * simply ask again.
 */
function readLogs(folder) {
  try {
    const files = readdirSync(join(folder, 'log'), { recursive: true, encoding: 'utf8' });
    return files.map((name) => (name.endsWith('.log') ? read(join(folder, 'log', name)) : '')).join('');
  } catch {
    return '';
  }
}

/**
 * Returns the first truthy result, of a plain or an async look, and throws after 30 seconds.
 */
async function until(look) {
  for (let end = Date.now() + 30_000; Date.now() < end; ) {
    const found = await look();
    if (found) return found;
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
  throw new Error('The terminal did not start');
}

async function end(terminal) {
  // Listens before the signal is sent, so the exit can't be missed.
  const exited = new Promise((resolve) => terminal.once('exit', resolve));
  terminal.kill('SIGTERM');
  await exited;
}

async function remove(folder) {
  // Processes that are just ending may still hold or write files. After 20 tries, about two
  // seconds, the folder is left where it is without an error.
  for (let tries = 0; tries < 20; tries++) {
    try {
      return rmSync(folder, { recursive: true, force: true });
    } catch {
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
  }
}
