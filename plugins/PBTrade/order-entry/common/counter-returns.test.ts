/*
 * Checks how CounterReturns fills `amounts` from stubbed counters, with a hand-moved clock
 * deciding when questions go out. A question passes from ask through a 200 ms pause to the
 * queries, and its answers are stored by project. Once watch is called, fired orders of an asked
 * account lead to a repeat after 1000 ms more. Answers arrive through promises, so those have to
 * run before amounts are read.
 */
import { bsFlagConst, Emitter, ManualClock, type TradeRow, toDisposable } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { CreditAccount, creditCache } from '../../rules/common/credit.testing';
import type { CountedReturn } from '../../rules/common/order-form';
import { CounterReturns } from './counter-returns';

const sale = {
  ...{ isBuy: false, market: '1', stkcode: '600000' },
  ...{ price: 0, bsflag: bsFlagConst.MQHK, pricemode: '2', realpricetype: '9' },
};

test('what is owed is asked for again when orders of the account change, and a refusal leaves no old debt', async () => {
  const clock = new ManualClock(0);
  const orders = new Emitter<Map<string, TradeRow>>();
  const answers: CountedReturn[] = [{ debt: 2000 }, { debt: 500 }, { debt: undefined, fault: '柜台超时' }];
  const queryOwed = vi.fn(async () => answers.shift());
  const returns = new CounterReturns({ queryOwed, queryMaxOrderQty: vi.fn() }, clock, {
    ...creditCache({}),
    on: (_event, listener) => orders.event(listener),
  });
  const told = async (...changed: number[]) => {
    // Two fires for one account make one question, since a repeat is already waiting. It goes out
    // after 1000 + 200 ms, within the 2000 below.
    for (const projectid of changed) orders.fire(new Map([['1', { projectid }]]));
    clock.advance(2000);
    await new Promise(setImmediate);
    return [returns.amounts.get('7'), queryOwed.mock.calls.length];
  };
  const watching = returns.watch();
  const accounts = [new CreditAccount({ projectid: 7, pathtype: 'o' })];
  returns.ask({ accounts, ...sale }, true);
  expect(await told()).toEqual([{ debt: 2000, done: 0 }, 1]);
  expect(await told(8)).toEqual([{ debt: 2000, done: 0 }, 1]);
  expect(await told(7, 7)).toEqual([{ debt: 500, done: 0 }, 2]);
  // The answer's own undefined debt overwrites the 500 told before, so a form can't go on using
  // it.
  expect(await told(7)).toEqual([{ fault: '柜台超时', done: 0 }, 3]);
  watching.dispose();
  expect(await told(7)).toEqual([{ fault: '柜台超时', done: 0 }, 3]);
});

test('each of several accounts is asked for its own loan', async () => {
  const clock = new ManualClock(0);
  const queries = { queryOwed: async (id: unknown) => ({ debt: Number(id) * 100 }), queryMaxOrderQty: vi.fn() };
  const returns = new CounterReturns(queries, clock, { ...creditCache({}), on: () => toDisposable(() => {}) });
  const accounts = [7, 8].map((projectid) => new CreditAccount({ projectid, pathtype: 'o' }));
  returns.ask({ accounts, ...sale }, true);
  clock.advance(2000);
  await new Promise(setImmediate);
  expect([...returns.amounts]).toEqual([
    ['7', { debt: 700, done: 0 }],
    ['8', { debt: 800, done: 0 }],
  ]);
});

test('a counter that takes its time is heard, though its account trades all the while and a price is followed', async () => {
  const clock = new ManualClock(0);
  const orders = new Emitter<Map<string, TradeRow>>();
  const asked: unknown[] = [];
  // 2500 ms is longer than both the pause and the settling time, so changes pile up while a
  // question is open.
  const queryOwed = (_id: unknown, _isBuy: boolean, { price }: { price?: unknown }) => {
    asked.push(price);
    return new Promise<CountedReturn>((resolve) => clock.after(2500, () => resolve({ owed: 300 })));
  };
  const queryMaxOrderQty = async () => ({ amount: 900, fault: '' });
  const returns = new CounterReturns({ queryOwed: queryOwed as never, queryMaxOrderQty }, clock, {
    ...creditCache({}),
    on: (_event, listener) => orders.event(listener),
  });
  const watching = returns.watch();
  const accounts = [new CreditAccount({ projectid: 7, pathtype: 'o' })];
  const follow = (price: number, isOther = false) => returns.ask({ accounts, ...sale, isBuy: true, price }, isOther);
  follow(10, true);
  // Price 10 is asked at 200 ms and answered at 2700, when 12 is current; 12 is asked at 2900 and
  // answered at 5400, when 14 is. So 11 and 13 are skipped.
  for (let price = 11; price < 15; price++) {
    orders.fire(new Map([['1', { projectid: 7 }]]));
    await clock.advanceAsync(1000);
    follow(price);
  }
  // At 4000 ms the form is at 14, yet the answer for 10 still stands: a moved price keeps known
  // amounts.
  expect(returns.amounts.get('7')).toMatchObject({ owed: 300, most: 900 });
  await clock.advanceAsync(10_000);
  // the last price is asked about, and nothing more than once
  expect(asked).toEqual([10, 12, 14]);
  // another order's answer is none to this one
  follow(20);
  // Past the 200 ms pause, so the question for 20 is out before the order changes.
  await clock.advanceAsync(300);
  follow(5, true);
  // The answer for 20 arrives at the end of this step and is dropped, as the count of orders has
  // moved on. The one for 5 needs 300 ms more.
  await clock.advanceAsync(2400);
  expect(returns.amounts.get('7')).toEqual({ most: 900 });
  await clock.advanceAsync(1000);
  expect([returns.amounts.get('7'), asked.slice(3)]).toMatchObject([{ owed: 300, most: 900 }, [20, 5]]);
  watching.dispose();
});
