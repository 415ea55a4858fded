/*
 * Checks that a basket is refused when the question about its sales is answered on a later day
 * than the one it was pressed on. The mocks leave the real basketHost with one line to send, a
 * settable day and a spy in place of the sender.
 */
import { expect, test, vi } from 'vitest';
import { NEXT_DAY } from '../../confirm-popups/common/send-order';
import { basketHost } from './basket-desk';

/**
 * Vitest lifts vi.mock above the imports, so what the factories use must be hoisted too. The day
 * is a property of an object, and day() reads it at each call, so the test can move it on.
 */
const day = vi.hoisted(() => ({ now: '20270108' }));
const send = vi.hoisted(() => vi.fn(async () => []));
const askAboutSales = vi.hoisted(() => vi.fn(async () => true));

vi.mock('@ob/renderer', () => ({}));
vi.mock('../../confirm-popups/page/config', () => ({ Config: { pageConf: {} } }));
vi.mock('../../confirm-popups/page/send-order', () => ({
  ...{ askedIn() {}, sendOrderBy: () => send, orderHost: { day: () => day.now } },
}));
vi.mock('../../data/page/day-lists', () => ({ onDay() {} }));
vi.mock('../../data/page/trade-data', () => ({ tradeCacheStore: {} }));
vi.mock('../../data/page/trade-requests', () => ({}));
vi.mock('../../rules/page/order-rules', () => ({ orderRulesRegistry: {} }));
vi.mock('../common/basket-preview', () => ({
  BasketPreview: class {
    pressed = { values: {}, subject: '', chosen: [] };
    settle() {}
  },
}));
vi.mock('../common/basket-request', () => ({ basketLines: () => [{ kid: '1001_0' }], sendLines() {} }));
vi.mock('../common/cash-rebalancing', () => ({ soldForCash: () => [] }));
vi.mock('./ask-about-sales', () => ({ askAboutSales }));

test('who means what a rebalancing sells on the next morning only sells nothing at the day before’s prices', async () => {
  const order = () => basketHost('minstr_trade').send!({}, {} as never);
  await order();
  expect(send).toHaveBeenCalledTimes(1);
  // The day changes while the question is open. The spy stays at the one call of the first order,
  // which shows that the second never got to the sender.
  askAboutSales.mockImplementationOnce(async () => {
    day.now = '20270111';
    return true;
  });
  expect(await order()).toMatchObject([{ state: 'refused', reason: NEXT_DAY, isUnsent: true }]);
  expect(send).toHaveBeenCalledTimes(1);
});
