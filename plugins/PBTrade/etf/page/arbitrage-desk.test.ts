/*
 * Checks that orderBasket asks about the next step of the workflow for the basket as a whole. The
 * question is answered with false, so the order ends with no outcomes before anything is confirmed
 * or sent, and the stubs need to carry it only that far.
 */
import { ALL_BSFLAG, ALL_MARKET, type EtfBasketOrder } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { orderBasket } from './arbitrage-desk';

/**
 * Hoisted because vi.mock factories run before the module's ordinary constants exist.
 */
const vaildNextFlow = vi.hoisted(() => vi.fn(async () => false));

vi.mock('@ob/renderer', () => ({
  ...{ vaildNextFlow, User: { isFreeAccoutUser: () => false } },
  CacheStore: { getStocksAsync: async () => [] },
}));
vi.mock('@ob/ui', () => ({ tellWhile() {} }));
vi.mock('../../data/page/trade-data', () => ({
  tradeCacheStore: {
    asset: (projectid: number) => ({ projectid, fundacctstatus: '0', detail: {}, isCreditAsset: () => false }),
    stock: (_market: string, stkcode: string) => ({ stktype: '0', stkcode }),
  },
}));
// The desk destructures pageConf as it loads, so an empty object has to be there.
vi.mock('../../confirm-popups/page/config', () => ({ Config: { pageConf: {} } }));
vi.mock('../../rules/page/order-rules', () => ({ orderRulesRegistry: {} }));
vi.mock('../../confirm-popups/page/send-order', () => ({}));
vi.mock('../../data/page/trade-requests', () => ({}));
vi.mock('../../order-entry/page/fund-desk', () => ({}));
vi.mock('../../workflow/page/cancel-instructions', () => ({}));
vi.mock('../../workflow/page/chase-instructions', () => ({}));
vi.mock('../../workflow/page/issue-orders', () => ({}));

test('who buys a basket is asked about the way that baskets take, not that of its first share', async () => {
  // The first share gets market '1' and the second '0', so no single market would fit both.
  const rows = ['600000', '000001'].map((stkcode, at) => ({ market: String(1 - at), stkcode, qty: 100, price: 10 }));
  const order = { projectid: 1001, side: 'buy', kind: 'basket', count: '1', rows } as unknown as EtfBasketOrder;
  expect(await orderBasket(order, () => {})).toEqual([]);
  expect(vaildNextFlow.mock.calls).toEqual([[[{ projectid: 1001 }], ALL_BSFLAG, ALL_MARKET]]);
});
