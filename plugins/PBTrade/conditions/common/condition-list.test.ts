import { CoProgressStatus as status, type TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { whyNotNow } from './condition-list';

const order = (over: TradeRow = {}): TradeRow => ({
  ...{ kid: '7', strategy_status: status.stoped, param_value: 'LAST(600000SS)>=10.5', price: 10, qty: 100, ...over },
});

it.each([
  ['active', order(), order(), ''],
  ['active', order(), undefined, '不存在'],
  ['active', order(), order({ strategy_status: status.running }), '状态'],
  ['active', order(), order({ price: 9 }), '已变更'],
  ['active', order(), order({ remark: '分红送股' }), '已变更'],
  ['delete', order(), order({ price: 9 }), ''],
  ['delete', order(), order({ strategy_status: status.done }), '状态'],
  ['stop', order({ strategy_status: status.running }), order(), '状态'],
] as const)('%s, when the order of the question has become another by its answer', (command, shown, now, reason) => {
  const told = whyNotNow(command, shown, now);
  expect(reason ? told.includes(reason) : told === '').toBe(true);
});
