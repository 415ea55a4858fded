/*
 * Pins down the wording that condition-list gives its users: the reason why a command no longer
 * suits an order that changed while its question was open, and the phrases for price, amount and
 * trigger. The cases build their rows from one stopped order and override just the fields they are
 * about.
 */
import { CoProgressStatus as status, type TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { conditionPrice, conditionTerms, whyNotNow } from './condition-list';
import type { ConditionCache } from './condition-values';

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
  ['delete', order(), order({ strategy_status: status.done, instr_sno: 100160 }), '已触发，指令编号100160'],
  ['stop', order({ strategy_status: status.running }), order(), '状态'],
] as const)('%s, when the order of the question has become another by its answer', (command, shown, now, reason) => {
  // `includes('')` holds for every string, so the cases without a reason compare with '' exactly.
  const told = whyNotNow(command, shown, now);
  expect(reason ? told.includes(reason) : told === '').toBe(true);
});

/**
 * A cache that finds no stock, whatever it is asked for.
 */
const cache = { stock: () => undefined } as unknown as ConditionCache;
it.each([
  // not 无限制, as its type is called
  [{ price_mode: '2', price_type: '9' }, '限价 10'],
  [{ price_mode: '3', price_type: 'M', price: 0 }, '跟盘价 最新价'],
  [{ price_mode: '3', price_type: 'M', price: 0, offset: -0.005, offsettype: '1' }, '跟盘价 最新价 -0.5%'],
])('who starts an order again reads at what price it goes out: %j', (terms, told) => {
  expect(conditionPrice(cache, order(terms))).toBe(told);
});

it('who starts an order for an amount reads the amount, and when it goes out', () => {
  // The TPAMT condition is what brings the amount into the text; with another condition `amt`
  // would be left out.
  const terms = { price_mode: '2', param_value: 'TPAMT(600000SS)', qty: 0, amt: 50000 };
  expect(conditionTerms(cache, order(terms))).toBe('金额50000元 限价 10 触发条件 TPAMT(600000SS)');
});
