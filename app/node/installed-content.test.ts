import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { zip } from '../../base/core/node/archive';
import { md5 } from '../../base/core/node/digest';
import { killAfter } from '../../base/core/node/dying-disk.testing';
import { holdFolder, lockFile } from '../../base/core/node/file-lock';
import { type ContentHost, InstalledContent, PROGRAM } from './installed-content';

let userData = '';
const versions = { containerVersion: '1', contentVersion: '1' };
const open = (host: Partial<ContentHost> = {}) =>
  new InstalledContent({ userData, resource: process.cwd(), ...versions, ...host });

function write(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
}

/** As the updater leaves it: the record last. */
async function leave(version: string, more: object = {}, files: Record<string, string> = {}): Promise<void> {
  const made = join(userData, 'made');
  for (const [name, text] of Object.entries({ [PROGRAM]: `// ${version}`, 'pages.json': '{}', ...files })) {
    write(join(made, name), text);
  }
  const archive = join(userData, 'update', 'content.zip');
  mkdirSync(dirname(archive), { recursive: true });
  await zip(made, archive);
  rmSync(made, { recursive: true });
  const targets = { targetContainerVersion: '1', targetContentVersion: '1' };
  const record = { contentVersion: version, containerVersion: '1', md5: md5(archive, true), ...targets, ...more };
  write(join(userData, 'update', 'update.json'), JSON.stringify(record));
}

const programOf = (content: InstalledContent, which: Parameters<InstalledContent['pathOf']>[0]) =>
  readFileSync(join(content.pathOf(which), PROGRAM), 'utf8');

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'content-'));
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(userData, { recursive: true });
});

it('tries a new version out beside the old one, which goes once that has come up', async () => {
  write(join(userData, 'update', 'codelist.json'), '{}');
  await leave('2');
  expect(await open().takeOver()).toBe('');
  await open().prove();
  await leave('3');
  expect(await open().takeOver()).toBe('');
  const content = open();
  const { current, trial } = content.read();
  expect([current?.version, trial?.version]).toEqual(['2', '3']);
  expect([programOf(content, current!), programOf(content, trial!)]).toEqual(['// 2', '// 3']);
  await content.prove();
  expect(content.read()).toMatchObject({ current: { version: '3' } });
  expect(content.read().trial).toBeUndefined();
  expect(existsSync(content.pathOf(current!))).toBe(false);
  // the native package is the installation's
  const found = join(content.pathOf(trial!), 'node_modules', 'better-sqlite3');
  expect(readFileSync(join(found, 'index.cjs'), 'utf8')).toContain(JSON.stringify(process.cwd()).slice(1, -1));
  expect(readdirSync(join(userData, 'update'))).toEqual(['codelist.json']);
});

it('keeps the old version of one that is given up, and whatever a terminal still runs from', async () => {
  await leave('2');
  await open().takeOver();
  await open().prove();
  const before = open().read().current!;
  await leave('3');
  await open().takeOver();
  // what the browser has kept of its pages may be as broken as they are
  write(join(userData, 'chromium', 'Default', 'Cache', 'script'), '');
  await open().giveUp(open().read().trial!);
  expect(readdirSync(join(userData, 'chromium', 'Default'))).toEqual([]);
  expect(open().read()).toMatchObject({ current: before });
  expect(readdirSync(join(userData, 'content'))).toHaveLength(2);
  holdFolder(open().pathOf(before));
  await leave('4');
  await open().takeOver();
  await open().prove();
  expect(programOf(open(), before)).toBe('// 2');
});

it.each([
  ['a damaged package', { md5: md5('another') }, {}, '新版本 2 未能安装（升级包已损坏或无法写入），仍使用原版本'],
  ['one without a digest', { md5: '' }, {}, '新版本 2 未能安装（升级包已损坏或无法写入），仍使用原版本'],
  ['one for another installation', { targetContainerVersion: '0' }, {}, ''],
  ['one that is still on its way', { targetContentVersion: undefined }, {}, ''],
])('takes nothing of %s', async (_name, more, files, fault) => {
  await leave('2', more, files);
  expect(await open().takeOver()).toBe(fault);
  expect(open().read().trial).toBeUndefined();
});

it('clears away what a killed download has left, unless another terminal may be at it', async () => {
  const part = join(userData, 'update', 'update.zip.1-a.part');
  write(part, 'a part');
  write(join(userData, 'update', 'codelist.json'), '{}');
  const other = lockFile(join(userData, 'instance-1.lock'))!;
  await open().takeOver();
  expect(existsSync(part)).toBe(true);
  other.dispose();
  await open().takeOver();
  expect(readdirSync(join(userData, 'update'))).toEqual(['codelist.json']);
});

it('clears nothing away that another terminal is putting there', async () => {
  await leave('2');
  await open().takeOver();
  const part = join(userData, 'content', '3-a.part', 'half');
  write(part, '');
  const other = lockFile(join(userData, 'content.lock'))!;
  await open().prove();
  expect(existsSync(part)).toBe(true);
  other.dispose();
});

it('belongs to the installation that it came to', async () => {
  await leave('2');
  await open().takeOver();
  await open().prove();
  await open().dropForeign();
  expect(open().read().current?.version).toBe('2');
  const renewed = open({ containerVersion: '2' });
  expect(renewed.read().current).toBeUndefined();
  await renewed.dropForeign();
  expect(readdirSync(join(userData, 'content'))).toEqual(['state.json']);
  write(join(userData, 'content', 'state.json'), '{"installation":');
  expect(open().read().current).toBeUndefined();
});

it('a kill at any moment leaves a version that runs, and the next start goes on', async () => {
  await leave('2');
  await open().takeOver();
  await open().prove();
  await leave('3');
  const before = userData;
  try {
    for (let changes = 0, isKilled = true; isKilled; changes++) {
      userData = `${before}-${changes}`;
      cpSync(before, userData, { recursive: true });
      const when = `after ${changes} changes`;
      isKilled = await killAfter(changes, async () => {
        await open().takeOver();
        await open().prove();
      });
      const next = open();
      const { current, trial } = next.read();
      for (const one of [current!, trial].flatMap((one) => one ?? [])) {
        expect(programOf(next, one), when).toBe(`// ${one.version}`);
      }
      await next.takeOver();
      if (next.read().trial) await next.prove();
      expect(next.read(), when).toMatchObject({ current: { version: '3' } });
      if (!isKilled) expect(changes).toBeGreaterThan(10);
      rmSync(userData, { recursive: true });
    }
  } finally {
    userData = before;
  }
});
