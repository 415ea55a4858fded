import { CoProgressStatus, Emitter, ManualClock, TIMED_OUT, type TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { ConditionChanges } from './condition-changes';
import { conditionCommands } from './condition-requests';

const { stoped, started } = CoProgressStatus;

it('tells who has stopped an order that an earlier start, of which nobody had heard, has it go on', async () => {
  const order: TradeRow = { kid: '1', strategy_sno: 1, strategy_status: stoped, param_value: '{}' };
  const orders = new Map([['1', order]]);
  const changed = new Emitter<readonly TradeRow[]>();
  const become = (strategy_status: string) => {
    order['strategy_status'] = strategy_status;
    changed.fire([order]);
  };
  let isHeard = false;
  const changes = new ConditionChanges({
    ...{ clock: new ManualClock(), orders: () => orders, nextOperator: () => '' },
    cache: { on: (_name: string, hear: (rows: never) => void) => changed.event(hear as never) } as never,
    async manageConditionOrder({ cmd }) {
      if (!isHeard) return { errcode: TIMED_OUT };
      become(cmd === conditionCommands.stop ? stoped : started);
      return { errcode: 0 };
    },
  });
  const told: unknown[] = [];
  changes.onRestarted((found) => told.push(...found.map(({ kid }) => kid)));
  const press = (command: 'active' | 'stop') => changes.send(command, [{ ...order }]);

  await press('active');
  isHeard = true;
  await press('active');
  await press('stop');
  expect(told).toEqual([]);
  become(started);
  expect(told).toEqual(['1']);
  // it goes on as its user wants
  await press('stop');
  await press('active');
  expect(told).toEqual(['1']);
});
