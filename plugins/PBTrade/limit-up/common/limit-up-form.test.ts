/*
 * Tests the limit-up form through its store, from typed values to the row that reaches
 * `manageConditionOrder`. The host keeps each row in `sent`, replies with `answer` and holds an
 * order back until `signing` settles. It reads these variables when it is called, so a test can
 * replace them after the store was made and before it calls `press`.
 */
import { TIMED_OUT, type TradeRow } from '@ob/trade';
import { beforeEach, expect, test, vi } from 'vitest';
import { conditionDesk } from '../../conditions/common/condition-desk.testing';
import { placedBefore } from '../../conditions/common/placed-before';
import { LimitUpTradeStore, type LimitUpValues } from './limit-up-form';

const stock = { market: '1', stkcode: '600000', name: '海天股份' };
const byMoney = { projectid: '1001', stock, amt: '50000' };

let sent: TradeRow[];
let answer: TradeRow;
let done: () => void;
let store: LimitUpTradeStore;
let signing: Promise<unknown>;

beforeEach(() => {
  [sent, answer, done] = [[], { errcode: 0, errmsg: '', data: [{ errcode: 0 }] }, vi.fn()];
  signing = Promise.resolve();
  store = new LimitUpTradeStore({
    ...{ cache: conditionDesk.cache, isAllowed: conditionDesk.isAllowed, search: () => [], done },
    nextOperator: () => '',
    manageConditionOrder: async (order) => {
      sent.push(order);
      return answer as never;
    },
    order: (one) => signing.then(() => one.doOrder()),
  });
});

async function press(values: Partial<LimitUpValues>) {
  store.formData.set(values);
  await store.formData.submit();
  return sent.map((order) => order['strategy_info'] as TradeRow);
}

// The wish is compared as a whole, so it also shows what is left out: the first case has a queue
// limit of 3 typed, but waits for the limit alone and doesn't mention it.
test.each([
  [{}, { strategy_type: 20052, param_value: 'TPAMT(600000SS)', amt: 50_000 }, { conditionType: '2', amtType: '1' }],
  [
    { conditionType: '1', lastPriceConditionValue: '8' },
    { strategy_type: 20055, param_value: 'RISE(600000SS)>=8%' },
    { conditionType: '1', amtType: '1', lastPriceConditionValue: 8 },
  ],
  [
    { conditionType: '3', limitUpConditionType: '2' },
    { strategy_type: 20054 },
    { conditionType: '3', amtType: '1', limitUpConditionType: '2', limitUpConditionValue: 3 },
  ],
  [
    { amtType: '2', avl_percent: '30' },
    { amt: 0, avl_percent: 30 },
    { conditionType: '2', amtType: '2' },
  ],
])('%o is sent as %o', async (chosen, info, wish) => {
  // Set in two steps, because a change of `limitUpConditionType` empties `limitUpConditionValue`.
  // The 3 has to come after that.
  store.formData.set({ ...byMoney, ...chosen });
  const [order] = await press({ limitUpConditionValue: '3' });
  expect(order).toMatchObject({ ...info, stkid: '600000SS', bsflag: '0B', qty: 0 });
  expect(JSON.parse(String(order!['strategy_desc']))).toEqual(wish);
  expect(done).toHaveBeenCalledOnce();
  // who wants the same once more has it among the firm's, and no other one
  const stored = { ...order, valid_period: '0', strategy_status: '4' };
  // One field is changed at a time: status, type, wish, security. Each of these is enough to make
  // it another order.
  const others = [{ strategy_status: '5' }, { strategy_type: 20001 }, { strategy_desc: '{}' }, { stkid: '600001SS' }];
  expect(placedBefore([store.order], [stored]).size).toBe(1);
  expect(
    placedBefore(
      [store.order],
      others.map((over) => ({ ...stored, ...over })),
    ).size,
  ).toBe(0);
});

// 31 and 101 are just past the upper bounds of 30 and 100. The empty amount is told as missing,
// not as one that must be above 0.
test.each([
  [{ stock: { market: '1', stkcode: '510300', name: '大盘ETF' } }, '该证券今日没有涨停价'],
  [{ amt: '' }, '请填写买入金额'],
  [{ conditionType: '1', lastPriceConditionValue: '31' }, '涨幅须大于0，不超过30%'],
  [{ amtType: '2', avl_percent: '101' }, '资金比例须大于0，不超过100%'],
])('%o is not sent: %s', async (chosen, reason) => {
  expect(await press({ ...byMoney, ...chosen })).toEqual([]);
  expect(store.formData.errorMsg).toBe(reason);
});

test('what was checked is what is sent, whatever is typed before the agreement is there', async () => {
  // Runs after `press` has put 50000 into the form, as a promise's callback waits for the current
  // code to end. The new amount is above the form's maximum of 1000000000, so sending it would
  // also get round the check.
  signing = Promise.resolve().then(() => store.formData.set({ amt: '5000000000' }));
  expect(await press(byMoney)).toMatchObject([{ amt: 50_000 }]);
  // and that stays: it is the next one's
  expect(store.formData.values.amt).toBe('5000000000');
});

// A refusal keeps the 50000 for another try. A timeout empties it, since pressing again could
// place the same strategy twice.
test.each([
  ['what was refused says why', { errcode: -1, errmsg: '资金不足' }, '资金不足', '50000'],
  ['one whose answer is lost may stand', { errcode: TIMED_OUT, errmsg: '超时' }, '结果未知，请先核对今日监控', ''],
])('%s', async (_what, lost, told, amt) => {
  answer = { ...lost, data: [] };
  await press(byMoney);
  expect([store.formData.errorMsg, store.formData.$('amt').value]).toEqual([told, amt]);
  expect(done).not.toHaveBeenCalled();
});

test('what is heard late takes the place of a doubt', async () => {
  let hear = (_answer: TradeRow) => {};
  const later = new Promise<TradeRow>((resolve) => (hear = resolve));
  answer = { errcode: TIMED_OUT, errmsg: '超时', data: [], later };
  // Returns although `later` is still open: the order doesn't wait for it, and the form shows the
  // doubt until `hear` is called.
  await press(byMoney);
  hear({ errcode: 0, errmsg: '', data: [] });
  await vi.waitFor(() => expect(done).toHaveBeenCalledOnce());
  expect(store.formData.errorMsg).toBe('');
});
