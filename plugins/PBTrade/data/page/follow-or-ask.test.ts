import { expect, test, vi } from 'vitest';
import { followOrAsk } from './follow-or-ask';
import { quoteWatch } from './trade-data';
import { tradeRequestService } from './trade-requests';

vi.mock('./trade-data', () => ({ quoteWatch: { follow: vi.fn(() => ({ dispose() {} })) } }));
vi.mock('./trade-requests', () => ({ tradeRequestService: { queryQuote: vi.fn() } }));

test('a form without live quotes has one that the firm is asked for, and goes on telling that none come', async () => {
  const open = (stkcode = '000001') => {
    const heard: unknown[] = [];
    const hear = (told: unknown) => {
      heard.push(told);
    };
    const stock = { market: '0', stkcode };
    const following = followOrAsk(stock, hear, hear);
    const [, tell, fail] = vi.mocked(quoteWatch.follow).mock.lastCall!;
    return { tell: (lastprice: number) => tell({ ...stock, lastprice }), fail, heard, following };
  };
  const ask = vi.mocked(tradeRequestService.queryQuote);
  const [off, other, live, left] = [open(), open('000002'), open(), open()];
  ask.mockImplementation(async () => {
    off.tell(10);
    return [];
  });
  const fault = '行情订阅已关闭';
  off.fail(fault);
  other.fail(fault);
  await vi.waitFor(() => expect(off.heard).toEqual([fault, expect.objectContaining({ lastprice: 10 }), fault]));
  off.fail('行情中断');
  live.tell(9);
  live.fail('行情中断');
  const [one, two] = ['000001', '000002'].map((stkcode) => ({ market: '0', stkcode }));
  expect(ask.mock.calls).toEqual([[[one, two]]]);
  // another security stands in the form by then
  left.fail('没有行情');
  left.following.dispose();
  await Promise.resolve();
  expect(left.heard).toEqual(['没有行情']);
});
