/*
 * Runs resolveAsset and formatAppUrl on a real folder tree with an application, a user folder and
 * a neighbour of the application. Real files and links are needed, since an asset's path is
 * followed on the disk before it is compared with its root. The tree is built once and the cases
 * only read it.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { processLog } from '../../base/core/common/process-log';
import { formatAppUrl, resolveAsset } from './app-urls';

let folder = '';
/**
 * A function, because `folder` stays empty until beforeAll has run.
 */
const folders = () => ({ appPath: join(folder, 'app'), userData: join(folder, 'user') });

beforeAll(() => {
  // The temporary folder can itself be a link, and resolveAsset answers with real paths, so the
  // expected ones must start from a real path too.
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'urls-')));
  const files = {
    'app/pages.json': '{"login":"app/page/login.html"}',
    'app/pages/app/page/login.html': '',
    'app/pages/plugins/arbitrage/index.html': '',
    'app/base/images/标志 1.png': '',
    'user/ob-plugins/notes/main.js': '',
    'user/settings': 'secret',
    'app-other/file.js': '',
  };
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content);
  }
  // Both links lie in a folder that is served but lead out of it, to the settings.
  symlinkSync(join(folder, 'user/settings'), join(folder, 'user/ob-plugins/notes/link.js'));
  symlinkSync(join(folder, 'user'), join(folder, 'app/user'));
  vi.spyOn(processLog, 'error').mockReturnValue();
  vi.spyOn(processLog, 'warn').mockReturnValue();
});

afterAll(() => {
  rmSync(folder, { recursive: true });
  vi.restoreAllMocks();
});

it.each([
  ['images/%E6%A0%87%E5%BF%97%201.png?v=1', 'app/base/images/标志 1.png'],
  ['notes/main.js', 'user/ob-plugins/notes/main.js'],
])('finds %j in the application or among the plugins', (path, file) => {
  expect(resolveAsset(path, folders())).toBe(join(folder, file));
});

// The doubly encoded dots are decoded once and then name a folder '%2e%2e' that doesn't exist. The
// encoded zero byte makes the file lookup throw, which counts as not found.
it.each([
  ['a missing file', 'notes/none.js'],
  ['a folder', 'notes'],
  ['upwards', '../user/settings'],
  ['upwards, encoded', '%2e%2e/%2E%2E%2fuser/settings'],
  ['upwards, encoded twice', '%252e%252e/user/settings'],
  ['upwards behind the images', 'images/../../../user/settings'],
  ['a neighbour whose name begins the same', '../app-other/file.js'],
  ['an absolute path', '/etc/hostname'],
  ['a linked file', 'notes/link.js'],
  ['a linked folder', 'user/settings'],
  ['an end in the middle', 'notes/main.js%00.png'],
  ['a broken code', 'notes/%'],
])('finds nothing for %s', (_what, path) => {
  expect(resolveAsset(path, folders())).toBeUndefined();
});

// 'login' is found in pages.json after trimming. Parameters go before the fragment, and a missing
// page still gets its address, with a warning.
it.each([
  [' login ', { mode: 'light' }, '/pages/app/page/login.html?mode=light'],
  ['plugins/arbitrage', undefined, '/pages/plugins/arbitrage/index.html'],
  ['plugins/arbitrage/index.html#/a/b', { id: 1 }, '/pages/plugins/arbitrage/index.html?id=1#/a/b'],
  ['missing', undefined, '/pages/missing/index.html'],
  ['ob://notes/index.html', { id: 1 }, '/ob/notes/index.html?id=1'],
  ['https://site.test/a?b=1', { id: 1 }, 'https://site.test/a?b=1&id=1'],
  ['', { id: 1 }, ''],
])('leads %j with %j to %j', (address, params, url) => {
  expect(formatAppUrl(address, params, folders())).toBe(url);
});
