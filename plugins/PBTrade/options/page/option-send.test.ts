/*
 * Proves that an order is bound to the day on which it was begun, even if the price question is
 * answered on a later one. Dialog, rules, settings and desk are mocked, while the shared sending
 * that compares the days is the real one. The one test orders twice, first within a day and then
 * across two.
 */
import { expect, test, vi } from 'vitest';
import { NEXT_DAY } from '../../confirm-popups/common/send-order';
import { sendOptionOrder } from './option-send';

/**
 * Hoisted, because the mock factories below run before ordinary constants exist. An object, so
 * that the test can move the day.
 */
const day = vi.hoisted(() => ({ now: '20270108' }));
/**
 * A list of promises, since the sender takes the first of the list.
 */
const send = vi.hoisted(() => vi.fn((_order: unknown) => [Promise.resolve([{ errcode: 0, errmsg: '' }])]));
const confirm = vi.hoisted(() => vi.fn(async () => true));

vi.mock('@ob/ui', () => ({ confirm }));
vi.mock('../../confirm-popups/page/config', async () => {
  const { createConfig } = await import('../../confirm-popups/common/popup-config');
  return { Config: createConfig({ getVal: () => ({ noLongerRemind: true }), save() {} }) };
});
vi.mock('../../confirm-popups/page/send-order', () => ({
  ...{ askedIn() {}, doubtAbout: () => ({ text: '', cameSince: () => [] }) },
  withoutCompliance: {
    ...{ day: () => day.now, sent() {}, trace() {} },
    checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
  },
}));
vi.mock('../../data/page/trade-data', () => ({ tradeCacheStore: { quote() {}, getStockOption() {} } }));
vi.mock('../../rules/page/order-rules', () => ({
  orderRulesRegistry: { stockOption: { trade: { doOrderForStockOptionTrade: send } } },
}));
vi.mock('../common/option-requests', () => ({
  ...{
    // Together with the risk text this makes each order ask, and that question is where the day
    // changes.
    hasOwnPrice: () => true,
    interruptionRisk: () => '可能触发熔断',
    optionRequest: (row: object) => ({ datas: [row] }),
  },
}));
vi.mock('./option-desk', () => ({ optionDesk: () => ({ split: { activeFor() {} }, recent: { add() {} } }) }));

test('who agrees on the next morning that a price may interrupt the trade orders nothing at that price', async () => {
  const order = () => sendOptionOrder({ datas: [{ projectid: 1, qty: 1, price: 0.05 }] }, {} as never);
  // Shows first that the same order goes through while the day stands still.
  expect(await order()).toMatchObject([{ state: 'done' }]);
  // The day moves from 20270108 to 20270111 while the question is open, and the user still agrees.
  confirm.mockImplementationOnce(async () => {
    day.now = '20270111';
    return true;
  });
  expect(await order()).toMatchObject([{ state: 'refused', reason: NEXT_DAY }]);
  // The one call is from the first order; the refused one didn't get as far as the rules.
  expect(send).toHaveBeenCalledTimes(1);
});
