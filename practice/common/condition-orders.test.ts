/*
 * Drives ConditionOrders with a clock that moves only when told and a host made of plain
 * variables. The host's functions read these variables when they are called, so a test changes
 * price, refusal or basket between two moves of the clock and sees what the next look makes of it.
 * What was placed is collected in a list. Clock, variables and orders are set anew before each
 * test.
 */
import { beforeEach, expect, test } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import type { TradeRow } from '../../base/core/common/trade/row';
import { ConditionOrders } from './condition-orders';
import type { InstrLine } from './exchange/rows';
import { Securities } from './securities';

/**
 * Ten in the morning, local time, so times in the records read 100000 and on.
 */
const START = new Date(2024, 0, 5, 10, 0, 0).getTime();
const HOUR = 3_600_000;
const securities = new Securities(START);
const user = { uid: 1, name: '测试' };

let clock: ManualClock;
let price: number;
/** Where it has been since it was looked at last. */
let peak: number;
/**
 * While it isn't empty, the host refuses whatever it is asked to place, with this as the reason.
 */
let refusal: string;
let placed: InstrLine[];
let orders: ConditionOrders;
/** Of the only basket. */
let members: TradeRow[] | undefined;

// The orders need a new clock as well: their timer hangs on it, so those of an earlier test no
// longer run.
beforeEach(() => {
  clock = new ManualClock(START);
  [price, peak, refusal, placed, members] = [10, 0, '', [], undefined];
  orders = new ConditionOrders({
    ...{ clock, securities, membersOf: () => members, available: () => 10_000 },
    prices: {
      // Ignores the span it is asked for. A peak is cleared once read, so it counts for a single
      // look.
      range() {
        const passed = { low: price, high: Math.max(price, peak) };
        peak = 0;
        return passed;
      },
      // The limits stay at 11 and 9 whatever the price is; the test for the upper limit relies on
      // 11.
      quote: () => ({ last: price, bid: price, ask: price, highest: 11, lowest: 9 }),
    },
    // One outcome for the whole batch, numbered by how many lines were placed so far: the first
    // single order gets 100001.
    place(lines) {
      if (refusal) return [{ errmsg: refusal }];
      if (!lines.length) return [];
      placed.push(...lines);
      return [{ instrsno: 100_000 + placed.length, errmsg: '' }];
    },
  });
});

/**
 * Watches 600000SS but orders 600001SS, so a mix-up of the two would show. Zero for both times
 * means at any time of day.
 */
const order = {
  ...{ param_value: 'LAST(600000SS)>=10.5', instr_type: '1', stkid: '600001SS', bsflag: '0B', price_mode: '2' },
  ...{ price: 10.6, qty: 100, amt: 0, projectid: 1001, valid_period: '0', begin_time: 0, end_time: 0 },
};
/**
 * For orders that are accepted. A refused one has no number, so tests of refusals call
 * `orders.create` themselves.
 */
const create = (over: TradeRow = {}) => orders.create({ ...order, ...over }, user).strategy_sno!;
const stateOf = (sno: number) => orders.get(sno)?.strategy_status;
/**
 * The price is set first, and a second covers two looks of 500 ms, so both see it.
 */
const reach = (last: number) => {
  price = last;
  clock.advance(1000);
};

// The first second passes at 10.4. At 10.5 the next look, half a second later, fires the order,
// hence 100001 as its time. The later 10.6 meets the condition again but places nothing.
test('an order goes out once, however often its price comes back', () => {
  const sno = create();
  reach(10.4);
  expect([placed.length, stateOf(sno)]).toEqual([0, '4']);
  for (const last of [10.5, 10.4, 10.6]) reach(last);
  expect(placed).toMatchObject([{ stkcode: '600001', market: '1', qty: 100, price: 10.6 }]);
  expect(orders.get(sno)).toMatchObject({ strategy_status: '8', instr_sno: 100_001, last_trigger_time: 100_001 });
});

// The last price of 10.1 doesn't meet 10.5; only the high of the range, 10.7, does.
test('a price that was there for a moment only has met the condition, too', () => {
  create();
  peak = 10.7;
  reach(10.1);
  expect(placed).toHaveLength(1);
});

// Both wait for the same price, so the only difference is that one was stopped before it came.
test('who stops it first has it stopped; who is late is told what it became', () => {
  const [stopped, fired] = [create(), create()];
  expect(orders.stop(stopped)).toBe('');
  reach(10.5);
  expect([placed.length, stateOf(stopped), stateOf(fired)]).toEqual([1, '5', '8']);
  expect([orders.stop(fired), orders.delete(fired)]).toEqual([
    '条件单已触发，指令编号100001，不能停止',
    '条件单已触发，指令编号100001，不能删除',
  ]);
  reach(10);
  // what prices did while it rested counts for nothing
  expect([orders.start(stopped), placed.length]).toEqual(['', 1]);
  // Still below 10.5, so the order started again stays unfired and can be deleted.
  reach(10.1);
  expect(placed).toHaveLength(1);
  expect([orders.delete(stopped), orders.start(stopped)]).toEqual(['', '条件单不存在']);
});

// The window is from 11:00 to 12:00, while the clock starts at 10:00; '3' is waiting for the time,
// '4' for the price.
test('prices count within its time alone; one for a day ends with it, another waits for the next', () => {
  const times = { begin_time: 110_000, end_time: 120_000 };
  const [once, long] = [create(times), create({ ...times, valid_period: '1' })];
  reach(10.6);
  expect([stateOf(once), placed.length]).toEqual(['3', 0]);
  reach(10);
  // 12:01, just after the window: the one for a day expires, and a new one with the same times is
  // refused.
  clock.setNow(START + 2 * HOUR + 60_000);
  reach(10);
  expect([stateOf(once), stateOf(long)]).toEqual(['6', '3']);
  expect(orders.create({ ...order, ...times }, user).errmsg).toBe('今日生效时间段已过');
  // 11:00 of the next day, when the window opens again for the one that lasts.
  clock.setNow(START + 25 * HOUR);
  reach(10.6);
  expect([stateOf(long), placed.length]).toEqual(['8', 1]);
});

test('one for a day is over at midnight, also for who starts it again; one for longer goes on', () => {
  const [once, stopped, long] = [create(), create(), create({ valid_period: '1' })];
  orders.stop(stopped);
  // 300 ms before midnight, so the next look falls into the new day. Expiry is checked before the
  // price there.
  clock.setNow(START + 14 * HOUR - 300);
  // the price comes in the same moment
  reach(10.6);
  expect([stateOf(once), stateOf(long), placed.length]).toEqual(['6', '8', 1]);
  // Starting it is accepted, but it keeps the day of its creation, so the next look ends it before
  // the price counts.
  orders.start(stopped);
  reach(10.7);
  expect([stateOf(stopped), placed.length]).toEqual(['6', 1]);
});

// The refusal is lifted before the price comes again, so only its status can keep the order back.
test('one that can not be placed says why, and does not try again', () => {
  const sno = create();
  refusal = '可用资金不足';
  reach(10.5);
  refusal = '';
  reach(10.6);
  expect(placed).toEqual([]);
  expect(orders.get(sno)).toMatchObject({ strategy_status: 'c', remark: '可用资金不足', instr_sno: 0 });
  expect(orders.stop(sno)).toBe('条件单已触发，指令未下达（可用资金不足），不能停止');
});

// The basket must exist at creation, or the order would be refused at once; it is gone only when
// the price comes.
test('one for a basket that was deleted meanwhile says so', () => {
  members = [{ market: '1', stkcode: '600001', qty: 100 }];
  const sno = create({ instr_type: '2', stkid: 'X', qty: 1 });
  members = undefined;
  reach(10.5);
  expect(orders.get(sno)).toMatchObject({ strategy_status: 'c', remark: '篮子不存在或没有成分证券' });
});

// Each changes one thing in a good order and names part of the answer. In the first, the 15th
// character is the lone `>`, which isn't accepted here.
test.each([
  [{ param_value: 'LAST(600000SS)>10' }, '触发条件第15个字符'],
  [{ param_value: 'LAST(999999SS)>=10' }, '触发条件中的证券不存在：999999SS'],
  [{ stkid: '999999SS' }, '证券代码不存在'],
  [{ qty: 50 }, '数量须不少于100，且为100的整数倍'],
  [{ instr_type: '2', stkid: 'X' }, '篮子不存在或没有成分证券'],
])('%o is refused at once', (over, errmsg) => {
  expect(orders.create({ ...order, ...over }, user).errmsg).toContain(errmsg);
});

// Half of the 10,000 available gives an amount of 5000 with no quantity. At the limit of 11 both
// conditions are met, but what waits there exceeds a bound of 1 and not one of 1e9. An empty
// description is refused.
test('one for the upper limit waits until few enough are before it there, and spends its part of the money', () => {
  const strategy = (limitUpConditionValue: number) => ({
    ...{ strategy_type: 20052, param_value: 'TPAMT(600000SS)', stkid: '600000SS', price_mode: '3', price_type: 'A' },
    ...{ qty: 0, avl_percent: 50 },
    strategy_desc: JSON.stringify({
      ...{ conditionType: '3', amtType: '2', limitUpConditionType: '1', limitUpConditionValue },
    }),
  });
  const [patient, hasty] = [create(strategy(1)), create(strategy(1e9))];
  reach(11);
  expect([stateOf(patient), stateOf(hasty)]).toEqual(['4', '8']);
  expect(placed).toMatchObject([{ stkcode: '600000', qty: 0, amount: 5000 }]);
  expect(orders.create({ ...order, ...strategy(1), strategy_desc: '{}' }, user)).toEqual({ errmsg: '策略参数不正确' });
});
