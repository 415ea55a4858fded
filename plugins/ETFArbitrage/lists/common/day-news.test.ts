import { Emitter, toDisposable } from '@ob/trade';
import { expect, it } from 'vitest';
import { DayNews, type NewsLine } from './day-news';

it('says why the records may be old or a part, from the beginning, and what was told since holds', async () => {
  let tell = (_state: unknown) => {};
  const disk = new Emitter<boolean>();
  const line: NewsLine = {
    pbCacheStore: async () => ({ payload: 'loading' }),
    on(_event, listener) {
      tell = listener;
      return toDisposable(() => {});
    },
  };
  const open = () => new DayNews(line, { onRefusal: disk.event });
  const news = open();
  const notes: string[] = [];
  news.onChange(() => notes.push(news.note));
  await news.ask();
  tell('complete');
  tell('behind');
  expect(notes.splice(0)).toEqual(['今日记录加载中，列表尚不完整', '', '与交易站点的连接中断或延迟，列表可能不是最新']);
  tell('complete');
  for (const isRefused of [true, false]) disk.fire(isRefused);
  expect(notes).toEqual(['', expect.stringContaining('磁盘'), '']);
  const other = open();
  const asked = other.ask();
  tell('complete');
  await asked;
  expect(other.note).toBe('');
});
