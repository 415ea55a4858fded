import { ManualClock, TIMED_OUT, toDataset } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { doubtOfOrders, NEXT_DAY } from '../../confirm-popups/common/send-order';
import { UntoldInstrs } from '../../data/common/untold-instrs';
import { orderRows, type RowOrderHost, type RowOrders } from './order-rows';

test('who wants no question, and says no to what arrives while he reads, is asked before he opens the same position once more', async () => {
  const clock = new ManualClock();
  const untold = new UntoldInstrs();
  const row = { projectid: 1, market: 'F', stkcode: 'IF2701', bsflag: '0a', qty: 1 };
  const placed = { ...row, ori_paramvalue: '{}' };
  untold.sending('a', { instrstk: toDataset(Object.keys(placed), [Object.values(placed)]) }, 0, () => 1);
  untold.answered('a', { errcode: TIMED_OUT }, 10_000);
  const send = vi.fn(async () => [{ errcode: 0 }]);
  const ask = vi.fn(async () => {
    untold.answered('a', { errcode: 0 }, 12_000);
    return undefined;
  });
  const host: RowOrderHost<RowOrders> = {
    ...{ clock, exchange: { clock, onInstrs: () => ({ dispose() {} }) }, unanswered: new Set(), ask },
    ...{ isSigned: async () => true, hint() {}, follow() {} },
    doubtAbout: (rows, isReckoned) => doubtOfOrders(untold, rows, isReckoned),
  };
  const orders: RowOrders = { rows: [row], caption: '加仓', isSilent: true, requestOf: () => ({}), send };
  for (const times of [1, 2]) {
    await orderRows(host, orders);
    expect([ask.mock.calls.length, send.mock.calls.length]).toEqual([times, 0]);
  }
});

test('what lists sell isn’t sold on the next morning by a question of the evening', async () => {
  let day = '20270108';
  const clock = new ManualClock();
  const send = vi.fn(async () => [{ errcode: 0 }]);
  const host: RowOrderHost<RowOrders> = {
    ...{ clock, exchange: { clock, onInstrs: () => ({ dispose() {} }) }, unanswered: new Set(), day: () => day },
    ...{ isSigned: async () => true, hint() {}, follow() {}, doubtAbout: () => ({ text: '', cameSince: () => [] }) },
    ask(_orders, { confirmed }) {
      day = '20270111';
      return confirmed([row], '');
    },
  };
  const row = { projectid: 1, market: '1', stkcode: '600000', bsflag: '0S', qty: 100, price: 10 };
  const outcomes = await orderRows(host, { rows: [row], caption: '减仓', requestOf: () => ({}), send });
  expect([outcomes, send.mock.calls.length]).toMatchObject([[{ state: 'refused', reason: NEXT_DAY }], 0]);
});
