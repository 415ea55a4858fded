/*
 * Runs `TwinConditions` on a clock moved by hand and a plain map of orders, and gathers what
 * `onFound` tells. Each record goes into the map before its change is fired, because the search
 * reads the map while the event only marks when an order was first seen and starts the wait.
 */
import { Emitter, ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { conditionCommands } from './condition-requests';
import { TwinConditions } from './twins';

test('who has placed what somebody else had just placed hears of it also while orders of others go on changing', async () => {
  const clock = new ManualClock();
  const orders = new Map<unknown, TradeRow>();
  const changes = new Emitter<readonly TradeRow[]>();
  const on = (_name: string, hear: (rows: readonly TradeRow[]) => void) => changes.event(hear);
  const cache = { on, getConditionOrder: () => orders };
  const twins = new TwinConditions({ clock, cache: cache as never });
  const found: unknown[] = [];
  twins.onFound((rows) => found.push(...rows.map(({ kid }) => kid)));
  const show = (kid: number, strategy_name = '') => {
    const order = { kid, strategy_sno: kid, strategy_name, strategy_status: '4', param_value: '{}' };
    orders.set(kid, order);
    changes.fire([order]);
  };
  const sending = twins.note(
    { cmd: conditionCommands.create },
    Promise.resolve({ errcode: 0, reqmsgid: 'own' } as never),
  );
  show(1);
  show(2, 'own');
  await sending;
  // Changes come every 500, less than the quiet time of 1000, so a wait begun anew by each of them
  // would never end. Over 5000 several searches run, yet order 2 is told once.
  for (let count = 0; count < 10; count++) {
    clock.advance(500);
    show(1);
  }
  expect(found).toEqual([2]);
});

test('of two alike in one sheet none is taken for somebody else’s, though the answer to the first comes long after its record', async () => {
  const clock = new ManualClock();
  const orders = new Map<unknown, TradeRow>();
  const changes = new Emitter<readonly TradeRow[]>();
  const on = (_name: string, hear: (rows: readonly TradeRow[]) => void) => changes.event(hear);
  const twins = new TwinConditions({ clock, cache: { on, getConditionOrder: () => orders } as never });
  const found: unknown[] = [];
  twins.onFound((rows) => found.push(...rows));
  const answers = ['first', 'second'].map((reqmsgid, at) => {
    let answer = () => {};
    const answering = new Promise((resolve) => (answer = () => resolve({ errcode: 0, reqmsgid })));
    const noted = twins.note({ cmd: conditionCommands.create }, answering as never);
    const order = { kid: at, strategy_sno: at + 1, strategy_name: reqmsgid, strategy_status: '4', param_value: '{}' };
    orders.set(at, order);
    changes.fire([order]);
    return () => {
      answer();
      return noted;
    };
  });
  // The second is answered first. While the first is still under way its record can't be known as
  // own, and a search then would take it for somebody else's; hence the search has to wait.
  for (const answer of answers.reverse()) {
    await answer();
    clock.advance(3000);
  }
  expect(found).toEqual([]);
});
