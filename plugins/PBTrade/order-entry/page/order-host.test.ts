import { QXAlgoType } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { quoteWatch } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { createOrderHost } from './order-host';

vi.mock('@ob/renderer', () => ({
  CacheStore: { data: { algoOpenPrivilege: [] } },
  host: { configs: { getInstance: () => ({}) } },
}));
vi.mock('@ob/ui', () => ({}));
vi.mock('../../confirm-popups/page/send-order', () => ({}));
vi.mock('../../rules/page/order-rules', () => ({ orderRulesRegistry: {} }));
vi.mock('../../data/page/trade-requests', () => ({ tradeRequestService: { queryQuote: vi.fn() } }));
vi.mock('../../data/page/trade-data', () => ({
  quoteWatch: { follow: vi.fn(() => ({ dispose() {} })) },
  tradeCacheStore: { asset: (projectid: number) => ({ projectid, checkAlgoAuth: () => projectid === 1 }) },
}));

test('no form leaves the order of an account to an algorithm that the account may not use', async () => {
  const selectStore = { type: 'QXAlgo', algoType: QXAlgoType.KF_TWAP };
  const algorithm = { selectType: 'QXAlgo', selectStore };
  const { algorithmRefusal } = createOrderHost({} as never, vi.fn(), 'instr_trade', algorithm);
  const refusalFor = (...projectids: number[]) =>
    algorithmRefusal?.(projectids.map((projectid) => ({ projectid })) as never, algorithm);
  expect([await refusalFor(1), await refusalFor(1, 2)]).toEqual([
    undefined,
    '该算法涉及增值佣金收费，请联系客户经理进行申请',
  ]);
});

test('a form without live quotes has one that the firm is asked for, and goes on telling that none come', async () => {
  const open = () => {
    const heard: unknown[] = [];
    const hear = (told: unknown) => {
      heard.push(told);
    };
    const stock = { market: '0', stkcode: '000001', name: '' };
    const following = createOrderHost({} as never, vi.fn(), 'instr_trade').watchQuote(stock, hear, hear);
    const [, tell, fail] = vi.mocked(quoteWatch.follow).mock.lastCall!;
    return { tell: (lastprice: number) => tell({ ...stock, lastprice }), fail, heard, following };
  };
  const ask = vi.mocked(tradeRequestService.queryQuote);
  const [off, live, left] = [open(), open(), open()];
  ask.mockImplementation(async () => {
    off.tell(10);
    return [];
  });
  const fault = '行情订阅已关闭';
  off.fail(fault);
  await vi.waitFor(() => expect(off.heard).toEqual([fault, expect.objectContaining({ lastprice: 10 }), fault]));
  off.fail('行情中断');
  live.tell(9);
  live.fail('行情中断');
  expect(ask).toHaveBeenCalledTimes(1);
  // another security stands in the form by then
  left.fail('没有行情');
  left.following.dispose();
  await Promise.resolve();
  expect(left.heard).toEqual(['没有行情']);
});
