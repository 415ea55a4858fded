import { expect, it, vi } from 'vitest';
import { settle } from '../../../../shared/common/bus.testing';
import { storedRecord } from './record-fields';
import { testSide } from './side.testing';

for (const level of ['error', 'warn', 'log', 'info'] as const) vi.spyOn(console, level).mockImplementation(() => {});

async function storing() {
  const side = testSide();
  await side.tell('READY', { pbIsLoadingFinished: true });
  const push = (topic: string, mid: number, ...data: object[]) => side.push({ topic, mid, data });
  return { ...side, push };
}

it('writes what came in 50 ms at once, the last row of each record, and tells which lists are new', async () => {
  const side = await storing();
  side.push('order', 1, { kid: 'a', orderqty: 100 });
  side.push('order', 2, { kid: 'a', orderqty: 200 });
  side.push('mini.order', 1, { ordersno: 5 });
  side.push('algotask', 1, { kid: 't' });
  await side.clock.advanceAsync(49);
  expect(side.stored['order']?.size).toBe(0);
  await side.clock.advanceAsync(1);
  await settle();
  expect(side.stored['order']?.get('a')).toMatchObject({ orderqty: 200, ratio: 0 });
  expect([side.stored['miniOrder']?.size, side.stored['algotask']?.size]).toEqual([1, 1]);
  expect(side.written).toEqual([
    { topic: 'order', type: 'dbUpdate' },
    { topic: 'algotask', type: 'dbUpdate' },
  ]);
});

it('a failed write is tried once more, loses to newer rows and never blocks its topic', async () => {
  const side = await storing();
  side.store.fails = 1;
  side.push('order', 1, { kid: 'a', orderqty: 1 }, { kid: 'b', orderqty: 1 });
  await side.clock.advanceAsync(50);
  side.push('order', 2, { kid: 'a', orderqty: 2 });
  await side.clock.advanceAsync(1000);
  expect([...(side.stored['order']?.values() ?? [])]).toMatchObject([{ orderqty: 2 }, { orderqty: 1 }]);
  side.store.fails = 2;
  side.push('order', 3, { kid: 'lost' });
  await side.clock.advanceAsync(2000);
  side.push('order', 4, { kid: 'c' });
  await side.clock.advanceAsync(50);
  expect([...(side.stored['order']?.keys() ?? [])].sort()).toEqual(['a', 'b', 'c']);
});

it.each([
  ['an instruction without a quantity', 'instr', { matchqty: 5, instrqty: 0 }, { ratio: 0, FN_EX_FLOWPOINT_S: '' }],
  [
    'an instruction that its manager placed',
    'instr',
    {
      flowtype: '0',
      FN_EX_INSTRSTATUS: '5',
      FN_DIRECTOPERNAME: '张三',
      market: 'W',
      td_sellmatchqty: 0.1,
      td_buymatchqty: 0.3,
      ori_param_value_instr_stk: '{"ETF":{"etfcode":"510300"}}',
    },
    { isCW: 1, isSingleInstr: 0, exposureCount: 0.2, etfcode: '510300' },
  ],
  ['an order', 'order', { matchqty: 30, orderqty: 40, orderstatus: '8', bsflag: '0B' }, { ratio: 0.75, etfcode: null }],
  ['a transfer of money', 'order', { orderstatus: '8', bsflag: 'ZR' }, { ratio: 1 }],
  [
    'a holding',
    'stkhold',
    { stkcode: '600000', stkholdqty: 3, costprice: 1.1, stktype: 'c' },
    { cost: 3.3, isQuoteRepoType: 1 },
  ],
  ['a standard bond', 'stkhold', { stkcode: '131990', stkholdqty: 5, costprice: 9 }, { cost: 500 }],
  ['a fund over the counter', 'stkhold', { market: 'W', cost: 7, stkholdqty: 5, costprice: 9 }, { cost: 7 }],
])('works out what panels filter by: %s', (_name, topic, row, expected) => {
  expect(storedRecord(topic, row, 1)).toMatchObject(expected);
});
