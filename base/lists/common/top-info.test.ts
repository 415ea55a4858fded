/*
 * Checks which labelled values come above the rows of an instruction and above an order in
 * options. `text` joins each group to one string, so label, value and their order are compared at
 * once, while colours are left out of the comparison.
 */
import { expect, test } from 'vitest';
import type { RulesCache } from '../../../plugins/PBTrade/rules/common/order-form';
import { instrTopInfo, optionTopInfo, type TopInfo } from './top-info';

const host = {
  algorithmName: (id: string) => `算法${id}`,
  algorithmParams: () => [['参与率', '30%']] as const,
};
const text = (groups: TopInfo) =>
  groups.map((items) => items.map(({ label, value }) => `${label}：${value}`).join(' '));
const instr = { instrsno: 7, instrsnomodi: 0, projectid: 1, bsflag: '0B' };
/**
 * Stringified into `algoparam` in the last case: `interval` and `num` on top, the price settings
 * one level down under `params`, where `chasedItems` looks for them.
 */
const chase = {
  ...{ interval: 60, num: 5, left: 3 },
  params: { pricemode: '3', pricetype: 'A', offsettype: '1', offset: 2 },
};

test.each([
  ['an ordinary instruction says all in its row', [instr], []],
  [
    'several have nothing in common',
    [
      { ...instr, instrsubtype: 'a', strategy_id: 9 },
      { ...instr, instrsno: 8 },
    ],
    [],
  ],
  [
    'an algorithm, with what it was told',
    [{ ...instr, instrsubtype: 'a', strategy_id: 9 }],
    ['算法类型：算法9 参与率：30%'],
  ],
  [
    'a chase',
    [{ ...instr, instrsubtype: '2', algoparam: JSON.stringify(chase) }],
    ['追单次数：5次 追单间隔：60秒 追单盘口：跟盘价 对方一档 按比例偏移2%'],
  ],
])('%s', (_name, rows, said) => {
  expect(text(instrTopInfo(host, rows))).toEqual(said);
});

test('an option’s order tells of its chase and its parts where it has them', () => {
  const cache = { getStockOption: () => ({ name: '50ETF购' }) } as unknown as RulesCache;
  // The empty `AutoOrder` counts as no chase, so the plain order yields a single group and the
  // split below stands at index 1.
  const order = { stkcode: '10006001', bsflag: '7A', price: 0.1, inputNum: 3, isFOK: true, AutoOrder: {} };
  expect(text(optionTopInfo(cache, order))).toEqual([expect.stringContaining('合约简称：50ETF购')]);
  const split = { ...order, pricemode: '2', splitOrderSetting: { unit: 10, interval: 3 } };
  expect(text(optionTopInfo(cache, split))[1]).toBe('限价拆单：是 每单：10 拆单间隔：3');
});
