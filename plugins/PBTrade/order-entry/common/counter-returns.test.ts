import { bsFlagConst, Emitter, ManualClock, type TradeRow, toDisposable } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { CreditAccount } from '../../rules/common/credit.testing';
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
    on: (_event, listener) => orders.event(listener),
  });
  const told = async (...changed: number[]) => {
    for (const projectid of changed) orders.fire(new Map([['1', { projectid }]]));
    clock.advance(2000);
    await new Promise(setImmediate);
    return [returns.amounts.get('7'), queryOwed.mock.calls.length];
  };
  const watching = returns.watch();
  const accounts = [new CreditAccount({ projectid: 7, pathtype: 'o' })];
  returns.ask({ accounts, ...sale }, true);
  expect(await told()).toEqual([{ debt: 2000 }, 1]);
  expect(await told(8)).toEqual([{ debt: 2000 }, 1]);
  expect(await told(7, 7)).toEqual([{ debt: 500 }, 2]);
  expect(await told(7)).toEqual([{ fault: '柜台超时' }, 3]);
  watching.dispose();
  expect(await told(7)).toEqual([{ fault: '柜台超时' }, 3]);
});

test('each of several accounts is asked for its own loan', async () => {
  const clock = new ManualClock(0);
  const queries = { queryOwed: async (id: unknown) => ({ debt: Number(id) * 100 }), queryMaxOrderQty: vi.fn() };
  const returns = new CounterReturns(queries, clock, { on: () => toDisposable(() => {}) });
  const accounts = [7, 8].map((projectid) => new CreditAccount({ projectid, pathtype: 'o' }));
  returns.ask({ accounts, ...sale }, true);
  clock.advance(2000);
  await new Promise(setImmediate);
  expect([...returns.amounts]).toEqual([
    ['7', { debt: 700 }],
    ['8', { debt: 800 }],
  ]);
});
