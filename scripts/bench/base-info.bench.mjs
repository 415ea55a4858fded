// Securities from the content server's socket until they can be searched, against JSON.parse of the same bytes, once
// they are unpacked; what a keystroke costs then; and the memory of the main window's page after a login.
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { gzipSync } from 'node:zlib';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';

const ROUNDS = 15;
const modules = [
  'base/backend/common/base-info/files',
  'base/backend/common/base-info/finder',
  'base/backend/common/base-info/records',
  'base/backend/common/base-info/rows',
  'base/backend/common/base-info/securities.testing',
  'base/backend/common/base-info/security-map',
  'base/backend/node/base-info/file-thread',
  'base/core/common/clock',
  // looks for the terminal two folders above itself
  'tests/e2e/terminal',
];

export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const folder = mkdtempSync(join(root, '.run', 'base-info-'));
  let server;
  try {
    const outfile = join(folder, 'base-info.mjs');
    await build({
      stdin: {
        contents: modules.map((path) => `export * from './${path}';`).join('\n'),
        resolveDir: root,
      },
      outfile,
      bundle: true,
      packages: 'external',
      platform: 'node',
      format: 'esm',
      logLevel: 'error',
    });
    const ours = await import(pathToFileURL(outfile).href);
    const text = JSON.stringify({ data: [ours.securitiesTable()] });
    const unpacked = new TextEncoder().encode(text);
    const packed = gzipSync(text);
    const md5 = createHash('md5').update(packed).digest('hex');
    server = createServer((_request, response) => {
      response.writeHead(200, { 'content-type': 'application/gzip' }).end(packed);
    });
    await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve));
    const url = `http://127.0.0.1:${server.address().port}/44050.gz`;

    const load = async () => {
      const { bytes } = await ours.fetchFile(url, md5);
      const table = ours.readFileTable(new TextDecoder().decode(bytes));
      const map = new ours.SecurityMap();
      map.put(ours.recordsOf(ours.Stock, ours.stockRows(table)));
      const finder = new ours.Finder(map, ours.systemClock);
      if (finder.find('600').length !== 8) throw new Error('the securities were not found');
      return { map, finder };
    };

    const times = { load: [], parse: [] };
    for (let round = 0; round < ROUNDS; round++) {
      times.parse.push(await timed(() => JSON.parse(new TextDecoder().decode(unpacked))));
      times.load.push(await timed(load));
    }
    yield ['base info: 30000 securities, from socket to searchable', median(times.load), 'ms'];
    yield ['base info: against JSON.parse (aim: 4)', median(times.load) / median(times.parse), 'x'];

    setFlagsFromString('--expose-gc');
    const collect = runInNewContext('gc');
    collect();
    const before = process.memoryUsage().heapUsed;
    const { map, finder } = await load();
    collect();
    yield [
      'base info: memory for all securities and their index',
      (process.memoryUsage().heapUsed - before) / 2 ** 20,
      'MB',
    ];

    const learning = await timed(() => finder.prepare());
    yield ['base info: initials that the firm left out, beside the login', learning, 'ms'];
    const keystrokes = [];
    for (const { stkcode, name, spellid } of map.values()) {
      for (const word of [stkcode, name, spellid]) {
        if (keystrokes.length >= 200_000) break;
        for (let length = 1; length <= word.length; length++) keystrokes.push(word.slice(0, length));
      }
    }
    const strokes = keystrokes.map((typed) => {
      const begin = performance.now();
      finder.find(typed);
      return performance.now() - begin;
    });
    yield [`base info: search for a keystroke, median of ${strokes.length} (aim: 2)`, median(strokes), 'ms'];
    yield [
      'base info: search for a keystroke, 99 of 100',
      strokes.sort((a, b) => a - b)[Math.floor(strokes.length * 0.99)],
      'ms',
    ];
    yield* pageMemory(ours);
  } finally {
    server?.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** With all securities and accounts of the practice firm. */
async function* pageMemory({ startTerminal, until }) {
  const terminal = await startTerminal();
  try {
    const [login, main] = await Promise.all(['login', 'main'].map((name) => terminal.page(name)));
    const control = await main.context().newCDPSession(main);
    const used = async () => {
      await control.send('HeapProfiler.collectGarbage');
      return (await control.send('Runtime.getHeapUsage')).usedSize / 2 ** 20;
    };
    const before = await used();
    await login.getByLabel('账户').fill('100001');
    await login.getByLabel('密码').fill('practice');
    await login.getByLabel('已阅读并同意').check();
    await login.getByLabel('密码').press('Enter');
    await until('the end of the login', () => login.isClosed());
    // what is loaded beside the login, and what it leaves behind
    await main.waitForTimeout(3000);
    const after = await used();
    yield ['base info: memory of the main window’s page after a login', after, 'MB'];
    yield ['base info: of this, what the login has added', after - before, 'MB'];
  } finally {
    await terminal.stop();
  }
}

async function timed(run) {
  const begin = performance.now();
  await run();
  return performance.now() - begin;
}

function median(values) {
  return [...values].sort((a, b) => a - b)[values.length >> 1];
}
