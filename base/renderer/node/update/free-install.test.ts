import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { zip } from '../../../core/node/archive';
import { killAfter } from '../../../core/node/dying-disk.testing';
import { finishFreeInstall, freeInstallRoot, freeInstallUtils } from './free-install';

let folder = '';
let root = '';
let packagePath = '';
const main = 'Ombrel/resources/dist/main.js';
/** A program and the part that it loads, whose name changes with it. */
const filesOf = (version: string) => ({
  [main]: `part-${version}.js`,
  [`Ombrel/resources/dist/part-${version}.js`]: '',
  'update.sh': version,
});

function write(place: string, files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(place, name)), { recursive: true });
    writeFileSync(join(place, name), text);
  }
}
const read = (name: string) => readFileSync(join(root, name), 'utf8');
const installed = () => write(root, { ...filesOf('1'), 'VELTA_Update_Info.txt': '1', 'notes.txt': 'mine' });

beforeEach(async () => {
  for (const level of ['error', 'warn', 'info'] as const) vi.spyOn(console, level).mockReturnValue();
  folder = mkdtempSync(join(tmpdir(), 'free-install-'));
  [root, packagePath] = [join(folder, 'root'), join(folder, 'new.zip')];
  write(
    join(folder, 'new'),
    Object.fromEntries(Object.entries(filesOf('2')).map(([n, t]) => [`QX-Ombrel-VELTA-UAT/${n}`, t])),
  );
  await zip(join(folder, 'new'), packagePath);
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

it('puts the new files in the place of the old ones, and leaves the others alone', async () => {
  installed();
  expect(await freeInstallUtils({ packagePath, updateVersion: '2' }, root)).toBe('');
  expect([read(main), read('update.sh'), read('VELTA_Update_Info.txt'), read('notes.txt')]).toEqual([
    ...['part-2.js', '2', '2', 'mine'],
  ]);
  expect(existsSync(join(root, 'temp'))).toBe(false);
});

it('touches no folder that holds no such installation, and nothing for a package that is none', async () => {
  write(root, { 'temp/mine': '' });
  const isNone = await freeInstallUtils({ packagePath, updateVersion: '2' }, freeInstallRoot(join(root, 'a', 'b')));
  expect([isNone, existsSync(join(root, 'temp/mine'))]).toEqual(['本机的终端不是免安装版，请手动安装', true]);
  installed();
  writeFileSync(packagePath, 'no archive');
  expect(await freeInstallUtils({ packagePath, updateVersion: '2' }, root)).toMatch(/^解压安装包失败，err:/);
  expect([read(main), read('VELTA_Update_Info.txt')]).toEqual(['part-1.js', '1']);
});

it('a kill at any moment leaves a program with its parts, and the next start is of one version', async () => {
  for (let changes = 0, isKilled = true; isKilled; changes++) {
    rmSync(root, { recursive: true, force: true });
    installed();
    isKilled = await killAfter(changes, () => freeInstallUtils({ packagePath, updateVersion: '2' }, root));
    const when = `after ${changes} changes`;
    expect(existsSync(join(root, dirname(main), read(main))), when).toBe(true);
    await finishFreeInstall(root);
    expect([read(main), read('update.sh')], when).toEqual(
      read('VELTA_Update_Info.txt') === '2' ? ['part-2.js', '2'] : ['part-1.js', '1'],
    );
    if (!isKilled) expect([changes > 8, read('VELTA_Update_Info.txt')]).toEqual([true, '2']);
  }
});
