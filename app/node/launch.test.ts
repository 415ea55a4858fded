import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, it } from 'vitest';

// The whole program, with versions of one line each.

let folder = '';
const write = (path: string, text: string) => {
  mkdirSync(dirname(join(folder, path)), { recursive: true });
  writeFileSync(join(folder, path), text);
};

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'launch-'));
  write('package.json', '{"version":"1","type":"module"}');
  const host =
    "{ userData: 'user', resource: '.', containerVersion: '1', contentVersion: '1', longestStart: Number(process.env.LONGEST), runOwn }";
  await bundle(
    'start.js',
    `import { launch } from './app/node/launch';
    import { takeInstance } from './shell/node/instance';
    const runOwn = async () => console.log(takeInstance('user') > 1 ? 'beside another' : 'own', process.env.OB_UPDATE_FAULT ?? '');
    await launch(${host});`,
  );
  write('node_modules/better-sqlite3/package.json', '{"main":"index.cjs"}');
  write(
    'node_modules/better-sqlite3/index.cjs',
    `module.exports = require(${JSON.stringify(join(process.cwd(), 'node_modules/better-sqlite3'))})`,
  );
});
async function bundle(path: string, contents: string): Promise<void> {
  await build({
    stdin: { contents, resolveDir: process.cwd(), loader: 'ts' },
    ...{
      outfile: join(folder, path),
      bundle: true,
      platform: 'node',
      format: 'esm',
      external: ['better-sqlite3', './start.entry'],
    },
    banner: {
      js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
    },
    logLevel: 'error',
  });
}
afterAll(() => rmSync(folder, { recursive: true }));

/** There is a new version that runs this. */
function bring(program: string, as: 'trial' | 'current' = 'trial'): void {
  rmSync(join(folder, 'user'), { recursive: true, force: true });
  write('user/content/new/node/terminal.js', program);
  write('user/content/new/package.json', '{"type":"module"}');
  write('user/content/state.json', JSON.stringify({ installation: '. 1 1 ', [as]: { folder: 'new', version: '2' } }));
}

/** What a start says. */
async function start(longest = 20_000, env = {}): Promise<string[]> {
  const child = spawn(process.execPath, ['start.js'], {
    ...{ cwd: folder, stdio: ['ignore', 'pipe', 'ignore'] },
    env: { ...process.env, ...env, LONGEST: String(longest) },
  });
  let said = '';
  child.stdout.on('data', (text) => (said += text));
  await new Promise((resolve) => child.once('close', resolve));
  return said.trim().split('\n');
}
const state = () => JSON.parse(readFileSync(join(folder, 'user/content/state.json'), 'utf8'));
const givenUp = 'own 新版本 2 未能启动，已恢复为原版本';

it.each([
  ['breaks', "throw new Error('broken')", [givenUp], undefined],
  ['ends', 'process.exit(3)', [givenUp], undefined],
  [
    'hangs, and ends politely when it is told to',
    "process.on('SIGTERM', () => process.exit(0)); setInterval(() => {}, 1000);",
    [givenUp],
    undefined,
    700,
  ],
  ['comes up', "console.log('new'); process.send('came-up', () => process.disconnect());", ['new'], '2'],
])('a new version that %s', async (_name, program, said, current, longest?: number) => {
  bring(program);
  expect(await start(longest)).toEqual(said);
  expect([state().current?.version, state().trial]).toEqual([current, undefined]);
});

it('one that is closed before it has come up is tried out again, but not for ever', async () => {
  bring("console.log('new')");
  for (let times = 0; times < 3; times++) expect(await start()).toEqual(['new']);
  expect(state().trial.version).toBe('2');
  expect(await start()).toEqual([givenUp]);
  expect(state().trial).toBeUndefined();
});

const lost = 'own 版本 2 的文件已损坏，已恢复为安装时的版本';

it('a version that has come up once, and does no more, makes room for the one of the installation', async () => {
  // as a power failure leaves a file
  bring('', 'current');
  expect(await start()).toEqual(['']);
  const starts = join(folder, 'user/content/new/begun');
  writeFileSync(starts, readFileSync(starts, 'utf8').repeat(3));
  expect(await start()).toEqual([lost]);
  // the same version may be fetched again
  expect(state().current).toBeUndefined();
  bring("import './missing.js'", 'current');
  expect([await start(), await start()]).toEqual([[lost], ['own']]);
});

it('one that has lost the larger part of its program is out of the way of what runs instead', async () => {
  bring('', 'current');
  await bundle('user/content/new/node/terminal.js', "import './app/node/terminal.entry';");
  // without a display there is no browser to wait for
  const env = { NOVRA_USER_DATA: join(folder, 'user'), NOVRA_HEADLESS: '', DISPLAY: '', WAYLAND_DISPLAY: '' };
  expect(await start(20_000, env)).toEqual([lost]);
});
