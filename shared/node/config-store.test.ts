import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { ConfigStore, configFiles, readConfig } from './config-store';

let folder = '';
let user: string | number = 0;
let store: ConfigStore;
const clock = new ManualClock();

const open = () => {
  store = ConfigStore.getInstance({ folder, clock, userId: () => user });
  return store;
};
const reopen = () => {
  store.close();
  return open();
};
const file = (name: string) => JSON.parse(readFileSync(join(folder, name), 'utf8'));
const write = (name: string, data: unknown) => writeFileSync(join(folder, name), JSON.stringify(data));

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'config-'));
  user = 0;
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});
afterEach(() => {
  store.close();
  rmSync(folder, { recursive: true, force: true });
});

test('what was changed wins over the base file, which is never written', () => {
  write('main.config-5.0', { a: 1, b: 1, c: 1 });
  write('main.config-5.1', { b: 2 });
  open();
  expect(store.getAll()).toEqual({ a: 1, b: 2, c: 1 });
  store.set('a', 3);
  store.del('c');
  expect([store.get('a'), store.get('c'), store.get('none')]).toEqual([3, null, null]);
  reopen();
  expect([store.get('a'), store.get('b'), store.get('c')]).toEqual([3, 2, null]);
  expect(file('main.config-5.0')).toEqual({ a: 1, b: 1, c: 1 });
  expect(readConfig(folder)['a']).toBe(3);
  expect(() => new ConfigStore({ folder, clock, userId: () => 0 })).toThrow('仅允许创建为单例模式');
});

test('changes are saved soon, together, and again when it failed', () => {
  const saves = vi.fn();
  open().onSave(saves);
  mkdirSync(configFiles(folder)[0]!);
  store.set('a', 1);
  store.set('b', 2);
  clock.advance(100);
  expect(readdirSync(folder)).toEqual(['main.config-5.1', 'settings.lock']);
  rmSync(configFiles(folder)[0]!, { recursive: true });
  clock.advance(5000);
  expect(file('main.config-5.1')).toEqual({ a: 1, b: 2 });
  expect(saves).toHaveBeenCalledTimes(1);
});

test('a broken file reads as empty and is kept', () => {
  writeFileSync(join(folder, 'main.config-5.1'), '{"a": 1, "b"');
  open().set('c', 3);
  reopen();
  expect(store.getAll()).toEqual({ c: 3 });
  expect(readFileSync(join(folder, 'main.config-5.1.broken'), 'utf8')).toBe('{"a": 1, "b"');
});

test('each user has settings of their own', () => {
  write('main.config-5.0-8', { theme: 'dark', old: 1 });
  open().setForPrivate('theme', 'before login');
  user = 7;
  expect(store.getForPrivate('theme')).toBe(null);
  store.setForPrivate('theme', 'light');
  user = 8;
  expect(store.getAllPrivate()).toEqual({ theme: 'dark', old: 1 });
  expect(file('main.config-5.1-7')).toEqual({ theme: 'light' });
  store.delPrivateItem('old');
  reopen();
  expect(store.getForPrivate('old')).toBe(null);
  user = '../8';
  expect(() => store.setForPrivate('a', 1)).toThrow('No file');
  store.clear();
  user = 7;
  expect(store.getForPrivate('theme')).toBe(null);
  expect(readdirSync(folder)).not.toContain('main.config-5.1-7');
});

test('two terminals of one user keep what the other has saved', () => {
  open().set('mine', 1);
  store.set('both', 1);
  write('main.config-5.1', { theirs: 2, both: 2 });
  store.dump();
  expect(file('main.config-5.1')).toEqual({ theirs: 2, both: 1, mine: 1 });
});

test('two terminals of one user that change different parts of one setting keep both', () => {
  write('main.config-5.1', { questions: { buy: true, sell: true, of: { etf: true } } });
  open().write({ owner: '', key: 'questions', value: false }, ['of', 'etf']);
  store.write({ owner: '', key: 'questions', value: 1 }, ['more']);
  write('main.config-5.1', { questions: { buy: false, sell: true, of: { etf: true, fund: false } } });
  store.dump();
  const both = { buy: false, sell: true, of: { etf: false, fund: false }, more: 1 };
  expect(file('main.config-5.1')).toEqual({ questions: both });
  store.set('questions', {});
  store.dump();
  expect(file('main.config-5.1')).toEqual({ questions: {} });
});

test('a file that broke while the terminal ran is made anew from what is known', () => {
  open().set('a', 1);
  store.dump();
  writeFileSync(join(folder, 'main.config-5.1'), '');
  store.set('b', 2);
  store.dump();
  expect(file('main.config-5.1')).toEqual({ a: 1, b: 2 });
});

test('terminals that save at the same moment lose nothing, also when one is killed meanwhile', async () => {
  const bundle = join(folder, 'save.mjs');
  await build({
    stdin: {
      contents: `
        import { changeSettings } from './base/core/node/file-lock';
        import { ConfigStore } from './shared/node/config-store';
        const [folder, name] = process.argv.slice(2);
        if (name === 'killed') changeSettings(folder, () => process.kill(process.pid, 'SIGKILL'));
        const store = new ConfigStore({ folder, clock: { after: () => ({ dispose() {} }) }, userId: () => 0 });
        for (let n = 0; n < 30; n++) {
          store.set(name + n, n);
          store.dump();
        }`,
      resolveDir: join(import.meta.dirname, '../..'),
      loader: 'ts',
    },
    ...{ outfile: bundle, bundle: true, platform: 'node', format: 'esm', logLevel: 'error' },
    packages: 'external',
  });
  // packages are found from where a program lies
  symlinkSync(join(import.meta.dirname, '../../node_modules'), join(folder, 'node_modules'));
  const run = (name: string) =>
    new Promise((resolve) => spawn(process.execPath, [bundle, folder, name]).on('exit', resolve));
  await Promise.all(['a', 'b', 'killed', 'c'].map(run));
  expect(Object.keys(file('main.config-5.1'))).toHaveLength(90);
  open();
});
