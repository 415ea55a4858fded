/*
 * Checks that the compliance result reaches both the all-in request and the trace, with the
 * services around orderAllIn replaced by mocks.
 */
import { OriParamValue, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import type { FastOrder } from '../common/fast-order';

/**
 * Answers with errcode 0, which the test expects to come out as 'done'.
 */
const [order, trace] = [vi.fn(async (_request: TradeRow) => ({ errcode: 0 })), vi.fn()];
vi.mock('@ob/renderer', () => ({ User: { PB_USERINFO: { uid: 7 } } }));
vi.mock('@ob/ui', () => ({ confirm: async () => true }));
vi.mock('../../confirm-popups/page/send-order', () => ({
  doubtAbout: () => ({ text: '', cameSince: () => [] }),
  orderHost: {
    // Gives the row back with a serial number and a status, the two values looked for in the
    // request later.
    checkCompliance: async ([row]: readonly TradeRow[]) => ({
      isCancelOrder: false,
      riskData: [{ ...row, serialNum: 'S1', pellmarStatus: '2' }],
    }),
    trace,
  },
}));
vi.mock('../../data/page/trade-data', () => ({ tradeCacheStore: { getOrder: () => new Map() } }));
vi.mock('../../data/page/trade-requests', () => ({ tradeRequestService: { t0TradeAllinInstrOrder: order } }));
vi.mock('../../disclosures/page/disclosures', () => ({ signedForReits: async () => true }));
vi.mock('./open-orders', () => ({ isOpen: () => false }));

test('what the compliance service said of an order of all that there is goes with it, and is kept there', async () => {
  // Imported here because vi.mock is hoisted: a static import would run the factories before
  // `order` and `trace` have their values.
  const { orderAllIn } = await import('./order-all-in');
  const stock = { market: '1', stkcode: '600000', name: '某银行' };
  const form = {
    at: 'Buy',
    account: { projectid: 1 },
    stock,
    value: { price: 10, opType: 'Buy' },
    bsflag: '0B',
    most: 500,
  };
  expect(await orderAllIn(form as unknown as FastOrder, false)).toMatchObject({ state: 'done' });
  // The result travels inside ori_paramvalue, so it is read back with OriParamValue under
  // 'TradePanel'.
  const { ori_paramvalue } = order.mock.calls[0]![0]['t0_allin_instr'] as TradeRow;
  expect(OriParamValue.getVal(ori_paramvalue, 'TradePanel')['pellmar']).toEqual({ status: '2', serialNum: 'S1' });
  expect(trace.mock.calls).toMatchObject([[[{ serialNum: 'S1' }]]]);
});
