import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { zip } from '../../../core/node/archive';
import { md5 } from '../../../core/node/digest';
import { HttpClient } from '../../../core/node/http-client';
import type { UpdateInfo } from '../../common/update/update-check';
import { Updates } from './updates';

let server: Server;
let folder = '';
let installer = '';
const asked: string[] = [];
let file = Buffer.alloc(0);

const env = { PACKAGE_CONTAINER_VERSION: '1', PACKAGE_CONTENT_VERSION: '1', IS_ZQAR_EXEC: '0' };
const open = () => {
  const paths = {
    userData: join(folder, 'user'),
    downloads: join(folder, 'downloads'),
    resource: folder,
    logToday: folder,
  };
  return new Updates({ env, paths, http: new HttpClient(), installer: () => installer });
};
const address = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`;
const offer = (more: Partial<UpdateInfo> = {}): UpdateInfo => ({
  ...{ type: 'content', way: '', version: '2', oldVersion: '1', updateUrl: [address('a')], text: '', size: 0 },
  ...{ md5: md5(file), forceUpdate: false, site: '', containerVersionTag: '', version_text: '' },
  ...more,
});
/** What the next start would find. */
const left = () => {
  const update = join(folder, 'user', 'update');
  return existsSync(update) ? readdirSync(update).filter((name) => name !== 'codelist.json') : [];
};

async function pack(record: object = {}, more: Record<string, string> = {}): Promise<void> {
  const made = join(folder, 'made');
  mkdirSync(made);
  const files = {
    'content.zip': 'the pages',
    'update.json': JSON.stringify({ contentVersion: '2', containerVersion: '1', md5: md5('the pages'), ...record }),
    ...more,
  };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(made, name), text);
  await zip(made, join(folder, 'made.zip'));
  file = readFileSync(join(folder, 'made.zip'));
}

beforeAll(async () => {
  server = createServer(({ url = '' }, response) => {
    asked.push(url);
    response.writeHead(200, { 'content-length': file.length });
    response.write(file.subarray(0, file.length - 10));
    if (url === '/breaks') setTimeout(() => response.destroy(), 20);
    else if (url !== '/hangs') response.end(file.subarray(-10));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});
beforeEach(() => {
  for (const level of ['error', 'warn', 'info'] as const) vi.spyOn(console, level).mockReturnValue();
  folder = mkdtempSync(join(tmpdir(), 'updates-'));
  mkdirSync(join(folder, 'user', 'update'), { recursive: true });
  writeFileSync(join(folder, 'user', 'update', 'codelist.json'), '{}');
  asked.length = 0;
  installer = '';
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

it('leaves checked content for the next start, and tells how far it is', async () => {
  await pack();
  const told: number[] = [];
  await open().load(offer({ size: file.length }), { onProgress: (loaded, total) => told.push(loaded / total) });
  expect(told.at(-1)).toBe(1);
  expect(left()).toEqual(['content.zip', 'update.json']);
  const record = JSON.parse(readFileSync(join(folder, 'user/update/update.json'), 'utf8'));
  expect(record).toMatchObject({ contentVersion: '2', targetContainerVersion: '1', targetContentVersion: '1' });
  expect(existsSync(join(folder, 'user/update/codelist.json'))).toBe(true);
});

it.each([
  ['whose digest is another', {}, {}, { md5: md5('another') }, /digest/],
  ['without a digest', {}, {}, { md5: '' }, /缺少校验信息/],
  ['of another size', {}, {}, { size: 1e6 }, /大小不符/],
  ['with another version', { contentVersion: '3' }, {}, {}, '升级包版本不匹配[API:2, UPDATE: 3]'],
  [
    'for another container',
    { containerVersion: '0' },
    {},
    {},
    '升级包的容器版本与客户端容器版本不匹配[UPDATE:0, LOCAL: 1]',
  ],
  ['that is encrypted', { md5: md5('z') }, { 'update.zqar': 'z' }, {}, '升级包与客户端版本不匹配[NOT SUPPORT ZQAR]'],
  ['without an address', {}, {}, { updateUrl: [] }, /没有可用的下载地址/],
])('leaves nothing of a package %s', async (_name, record, more, info, fault) => {
  await pack(record, more);
  await expect(open().load(offer(info), {})).rejects.toThrow(fault);
  expect(left()).toEqual([]);
});

it('leaves nothing when it is interrupted, and begins anew with the next address', async () => {
  await pack();
  const updates = open();
  const info = offer({ updateUrl: ['breaks', 'hangs', 'good'].map(address) });
  await expect(updates.load(info, {})).rejects.toThrow();
  expect(left()).toEqual([]);
  const user = new AbortController();
  const ended = updates.load(info, { signal: user.signal, onProgress: () => user.abort() });
  // a run that was killed has left a part
  writeFileSync(join(folder, 'user/update/update.zip.1-a.part'), 'a part');
  // the user is quicker than what clears up behind the one that he has ended
  const next = updates.load(info, {});
  await expect(ended).rejects.toThrow();
  await next;
  expect([left(), asked]).toEqual([
    ['content.zip', 'update.json'],
    ['/breaks', '/hangs', '/good'],
  ]);
  await expect(updates.load({ ...info, updateUrl: [address('hangs')] }, { longestSilence: 50 })).rejects.toThrow();
  expect(left()).toEqual([]);
});

it('waits for no end of what is longer than announced', async () => {
  await pack();
  await expect(open().load(offer({ size: 9, updateUrl: [address('hangs')] }), {})).rejects.toThrow(/longer than 9/);
  expect(left()).toEqual([]);
});

it('keeps nothing for the next start that the user has ended at the last moment', async () => {
  await pack();
  const user = new AbortController();
  const onProgress = (loaded: number, total: number) => loaded === total && setTimeout(() => user.abort());
  await expect(open().load(offer(), { signal: user.signal, onProgress })).rejects.toThrow();
  expect(left()).toEqual([]);
});

it("leaves the user's own files alone", async () => {
  file = Buffer.from('a new container');
  const info = offer({ type: 'app', updateUrl: [address('plan.run')] });
  const own = join(folder, 'downloads', 'plan.run');
  mkdirSync(join(folder, 'downloads'));
  writeFileSync(own, 'mine');
  const other = join(folder, 'downloads', 'plan (1).run');
  expect([await open().load(info, {}), await open().load(info, {})]).toEqual([other, other]);
  expect(readFileSync(own, 'utf8')).toBe('mine');
});

it('starts an installer only with the digest that was announced', async () => {
  const seen = join(folder, 'seen');
  installer = join(folder, 'installer.sh');
  // what writes to a pipe ends with the terminal at its other end
  writeFileSync(installer, `#!/bin/sh\n[ -p /dev/stdout ] && exit 3\necho "$1" > ${seen}\necho begun\nsleep 1\n`);
  chmodSync(installer, 0o755);
  file = Buffer.from('a new container');
  const updates = open();
  const info = offer({ type: 'app', updateUrl: [address('files/New%20One%2F..%2Fsetup.run?key=1')] });
  const path = await updates.load(info, {});
  expect(path).toBe(join(folder, 'downloads', 'setup.run'));
  expect(await updates.install({ ...info, md5: '' }, path)).toMatchObject({ kind: 'shown' });
  expect(existsSync(seen)).toBe(false);
  expect(await updates.install(info, path)).toEqual({ kind: 'installing', fault: '' });
  await vi.waitFor(() => expect(readFileSync(seen, 'utf8').trim()).toBe(path));
  rmSync(seen);
  writeFileSync(path, 'changed since');
  expect(await updates.install(info, path)).toMatchObject({ kind: 'shown' });
  installer = join(folder, 'missing');
  expect(await updates.install({ ...info, md5: md5(path, true) }, path)).toMatchObject({ kind: 'shown' });
  expect(existsSync(seen)).toBe(false);
});
