/*
 * Drives ConditionChanges through a start that times out, a second start, a stop, and a start that
 * takes effect after the stop. The fake host changes the one shared order in place and fires the
 * cache event, which makes the class compare its records again. The three cases vary the answer's
 * code and whether the late start lands before or after the stop is answered.
 */
import { CoProgressStatus, Emitter, ManualClock, TIMED_OUT, type TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { ConditionChanges } from './condition-changes';
import { conditionCommands } from './condition-requests';

const { stoped, started } = CoProgressStatus;

it.each([
  ['', 0, false],
  [', also when nobody has heard of the stop either', TIMED_OUT, false],
  [', also before the stop is answered', 0, true],
])('tells who has stopped an order that an earlier start, unheard of, has it go on%s', async (...test) => {
  const [, errcode, isEarly] = test;
  const order: TradeRow = { kid: '1', strategy_sno: 1, strategy_status: stoped, param_value: '{}' };
  const orders = new Map([['1', order]]);
  const changed = new Emitter<readonly TradeRow[]>();
  const become = (strategy_status: string) => {
    order['strategy_status'] = strategy_status;
    changed.fire([order]);
  };
  let [isHeard, goesOn] = [false, isEarly];
  const changes = new ConditionChanges({
    ...{ clock: new ManualClock(), orders: () => orders, nextOperator: () => '' },
    cache: { on: (_name: string, hear: (rows: never) => void) => changed.event(hear as never) } as never,
    async manageConditionOrder({ cmd }) {
      if (!isHeard) return { errcode: TIMED_OUT };
      if (cmd !== conditionCommands.stop) become(started);
      else {
        become(stoped);
        // Here the stop is still under way, so `watch` passes the order over; the `watch` at the
        // end of `send` reports it.
        if (goesOn) become(started);
        goesOn = false;
      }
      return { errcode };
    },
  });
  const told: unknown[] = [];
  changes.onRestarted((found) => told.push(...found.map(({ kid }) => kid)));
  const press = (command: 'active' | 'stop') => changes.send(command, [{ ...order }]);

  // This start times out, which marks the kid as unheard; without that the later stop wouldn't be
  // followed at all.
  await press('active');
  isHeard = true;
  await press('active');
  await press('stop');
  if (!isEarly) {
    expect(told).toEqual([]);
    become(started);
  }
  expect(told).toEqual(['1']);
  // it goes on as its user wants
  await press('stop');
  // A start by the user drops the followed stop before the request goes out, so nothing more is
  // told.
  await press('active');
  expect(told).toEqual(['1']);
});
