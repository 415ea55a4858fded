/*
 * Runs `CacheUpdate` with hand-made caches and a clock moved by hand, through success, part
 * failure, full failure and nothing ticked.
 */
import { expect, test, vi } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { CacheUpdate } from './cache-update';

vi.mock('../../../core/common/process-log', () => ({ processLog: { info() {}, error() {} } }));

const entries = ['@fund', '@org', '@user'].map((cachename) => ({ cachename, cachecaption: cachename.slice(1) }));

test('ticked caches are loaded anew, one update at a time, and what came of it is told for a while', async () => {
  const clock = new ManualClock(0);
  const asked: (readonly string[])[] = [];
  // Resolves the promise last handed out, so the test can look at the loading state before the
  // answer comes.
  let answer: (loaded: object) => void = () => {};
  const getCacheConfigData = (names: readonly string[]) => {
    asked.push(names);
    return new Promise<never>((resolve) => (answer = resolve as never));
  };
  const caches = { init() {}, getAgCacheConfig: () => entries, getCacheConfigData };
  const update = new CacheUpdate(caches, clock, { checked: ['@user', '@gone'] });

  const run = async (loaded: object) => {
    // The second call returns at once because the first is loading; `asked` therefore grows by one
    // for each run.
    const running = [update.updateCache(), update.updateCache()];
    expect(update).toMatchObject({ isLoading: true, tipStr: '更新中...' });
    answer(loaded);
    await Promise.all(running);
    return update.tipStr;
  };
  expect(await run({ '@user': [] })).toBe('更新完成');
  update.check(true);
  expect(await run({ '@user': [], '@fund': [] })).toBe('部分更新失败：org');
  expect(await run({})).toBe('更新失败');
  expect(asked).toEqual([['@user'], ['@fund', '@org', '@user'], ['@fund', '@org', '@user']]);

  update.check(false);
  await update.updateCache();
  expect([update.tipStr, asked.length]).toEqual(['请先选择记录', 3]);
  // The clock has stood at 0, so the timers of the earlier runs fall due at 4000 too; they leave
  // the tip alone, as it is no longer theirs.
  clock.advance(3999);
  expect(update.tipStr).not.toBe('');
  clock.advance(1);
  expect(update.tipStr).toBe('');
});
