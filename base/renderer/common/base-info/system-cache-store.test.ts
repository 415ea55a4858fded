/*
 * Runs `SystemCacheStore` against a fake back end that notes each request, to show when a cache is
 * kept and when it is asked for again.
 */
import { expect, test, vi } from 'vitest';
import { SystemCacheStore } from './system-cache-store';

vi.mock('../../../core/common/process-log', () => ({ processLog: { info() {}, error() {} } }));

test('each cache is asked for once, again when it is to be new or could not be had', async () => {
  const asked: unknown[] = [];
  // Undefined stands for the request without a name, which fetches the list of caches.
  const failing = new Set<unknown>(['@user', undefined]);
  const store = new SystemCacheStore((async (_funcid: number, { cachename }: { cachename?: string }) => {
    asked.push(cachename);
    if (failing.has(cachename)) return { errcode: 7, errmsg: '', data: [] };
    // "other" lacks the "@" and is expected to be left out of the list.
    const entries = [{ cachename: '@fund', cachecaption: '产品' }, { cachename: 'other' }];
    return { errcode: 0, data: [cachename ? [{ of: cachename, at: asked.length }] : entries] };
  }) as never);
  expect([await store.init(), store.getAgCacheConfig()]).toEqual([false, []]);
  failing.delete(undefined);
  expect([await store.init(), await store.init(), store.getAgCacheConfig()]).toEqual([
    ...[true, true, [{ cachename: '@fund', cachecaption: '产品' }]],
  ]);
  asked.length = 0;
  for (const _again of [1, 2])
    expect(Object.keys(await store.getCacheConfigData(['@fund', '@user']))).toEqual(['@fund']);
  expect(asked).toEqual(['@fund', '@user', '@user']);
  // Forced, so it becomes the fourth request since the reset, hence `at: 4`.
  await store.getCacheConfigData(['@fund'], true);
  expect(store.getAllCacheConfigData()).toEqual({ '@fund': [{ of: '@fund', at: 4 }] });
});
