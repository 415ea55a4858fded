/*
 * Tests the cache with a fake client in place of the network. `served` holds the bodies by address
 * and `fetched` records each request, which shows whether an answer came from the disk or was
 * loaded again. Both start empty for each test, as does the folder of the copies.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { processLog } from '../../base/core/common/process-log';
import { md5 } from '../../base/core/node/digest';
import type { HttpAnswer } from '../../base/core/node/http-client';
import { AssetsCache, type AssetsCacheConfig } from './assets-cache';

const site = 'https://content.test/terminal';
let folder = '';
let served: Record<string, string>;
let fetched: string[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'assets-'));
  served = {};
  fetched = [];
  vi.spyOn(processLog, 'warn').mockReturnValue();
  vi.spyOn(processLog, 'info').mockReturnValue();
});

afterEach(() => {
  rmSync(folder, { recursive: true });
  vi.restoreAllMocks();
});

function open(config: Partial<AssetsCacheConfig> = {}, enabled = '1'): AssetsCache {
  const client = {
    async get(url: string) {
      fetched.push(url);
      const body = Buffer.from(served[url] ?? '');
      // An address that isn't in `served` answers 404 with an empty body.
      return { body, response: { statusCode: url in served ? 200 : 404 } } as HttpAnswer;
    },
  };
  return new AssetsCache(client, folder, config, { OB_CACHE_REMOTE_ASSETS: enabled });
}

// The extension is taken from the path, so '?v=1' doesn't matter, but its case does: '.JS' isn't
// in the list.
it.each([
  [`${site}/a.js?v=1`, true],
  [`${site}/a.JS`, false],
  [`${site}/a.html`, false],
  ['http://127.0.0.1:8000/a.js', false],
  ['https://count.test/a.js', false],
  ['ob://a.js', false],
  [undefined, false],
])('can cache %j: %j', (url, answer) => {
  expect(open({ exclude: ['count.test'] }).isCanBeCached(url)).toBe(answer);
  expect(open({}, '0').isCanBeCached(url)).toBe(false);
});

it('fetches a listed file once, and again when the copy was changed', async () => {
  const url = `${site}/js/a.js?v=1`;
  served[url] = 'run()';
  // The root ends with a slash and is cut off along with the query, so the digest is looked up as
  // 'js/a.js'.
  const cache = open({ projectsRoot: [`${site}/`], fileMd5List: { 'js/a.js': md5('run()') } });
  const path = await cache.getCacheResourcePath(url);
  // The file is named by the digest of the whole address, query included, in a folder named by its
  // first three characters.
  expect(path).toBe(join(folder, 'cache/http-assets', md5(url).slice(0, 3), md5(url)));
  expect(String(await cache.getFileBuffer(url))).toBe('run()');
  expect(fetched).toHaveLength(1);
  // The changed copy no longer has the listed digest, so it is removed and fetched again.
  writeFileSync(String(path), 'steal()');
  expect(await cache.getCacheResourcePath(url)).toBe(path);
  expect(readFileSync(String(path), 'utf8')).toBe('run()');
  expect(fetched).toHaveLength(2);
});

it('keeps nothing that is missing or not the listed file', async () => {
  // Without a matching root the digest is looked up by the address's full path, here
  // '/terminal/a.js'.
  const cache = open({ fileMd5List: { '/terminal/a.js': md5('run()') } });
  served[`${site}/a.js`] = 'steal()';
  expect(await cache.getCacheResourcePath(`${site}/a.js`)).toBe('404');
  expect(await cache.getCacheResourcePath(`${site}/missing.png`)).toBe(false);
  // The folder comes into being only when a file is written, so its absence proves that nothing
  // was kept.
  expect(existsSync(join(folder, 'cache'))).toBe(false);
});

// Over plain http only the script needs a listed digest; the image is kept without one.
it('keeps no script that came without a digest and without a certificate', async () => {
  for (const name of ['a.js', 'a.png']) served[`http://content.test/${name}`] = 'content';
  const cache = open();
  expect(await cache.getCacheResourcePath('http://content.test/a.js')).toBe(false);
  expect(await cache.getCacheResourcePath('http://content.test/a.png')).not.toBe(false);
});
