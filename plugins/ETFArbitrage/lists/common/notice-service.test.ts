import { Emitter, type TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { NoticeService } from './notice-service';

it('keeps the messages that it has, and says so, when the trading window is silent', async () => {
  const pushed = new Emitter<unknown>();
  const asked: unknown[] = [];
  let payload: TradeRow | undefined = { a: { kid: 'a' }, b: { kid: 'b' } };
  const service = new NoticeService({
    on: (_event, listener) => pushed.event(listener),
    async pbCacheStore(func, data) {
      asked.push([func, data?.['kid']]);
      return { payload };
    },
  });
  expect(await service.getNoticeList()).toHaveLength(2);
  expect(service.note()).toBe('');
  pushed.fire([{ kid: 'c' }]);
  payload = undefined;
  expect(await service.setReadNotice('a')).toEqual([]);
  expect(await service.setReadNotice()).toEqual([]);
  expect([[...service.all()].length, service.note() !== '']).toEqual([3, true]);
  expect(asked.slice(1)).toEqual([
    ['setNoticeHaveRead', 'a'],
    ['setNoticeAllHaveRead', undefined],
  ]);
});
