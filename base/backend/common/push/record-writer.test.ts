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

it('nothing is missing after a disk was full for a while, and the newest row of each record counts', async () => {
  const side = await storing();
  side.store.fails = 10;
  side.push('order', 1, { kid: 'a', orderqty: 1 }, { kid: 'b', orderqty: 1 });
  await side.clock.advanceAsync(5000);
  side.push('order', 2, { kid: 'a', orderqty: 2 }, { kid: 'c', orderqty: 1 });
  await side.clock.advanceAsync(5000);
  expect(side.stored['order']?.size).toBe(0);
  expect(new Set(side.written.map((one) => Object(one).type))).toEqual(new Set(['dbRefused']));
  side.store.fails = 0;
  await side.clock.advanceAsync(8000);
  expect(side.written.at(-1)).toEqual({ topic: 'order', type: 'dbUpdate' });
  const rows = [...(side.stored['order'] ?? [])].map(([kid, row]) => [kid, row['orderqty']]);
  expect(rows).toEqual([
    ['a', 2],
    ['b', 1],
    ['c', 1],
  ]);
});

it('asks for everything anew when more rows were waiting than there is room for', async () => {
  const side = await storing();
  const asked = () => side.told.filter(({ type }) => type === 'LOAD_AGAIN').length;
  const orders = Array.from({ length: 20_500 }, (_, n) => ({ kid: `o${n}` }));
  const pushAll = () => side.push('order', 1, ...orders.map((order) => ({ ...order })));
  side.store.fails = Number.POSITIVE_INFINITY;
  pushAll();
  await side.clock.advanceAsync(20_000);
  expect(asked()).toBe(0);
  side.store.fails = 0;
  await side.clock.advanceAsync(8000);
  await settle();
  expect(asked()).toBe(1);
  // the firm sends what it has sent before
  pushAll();
  await vi.waitFor(() => expect(side.stored['order']?.size).toBe(orders.length), 20_000);
  expect(asked()).toBe(1);
}, 30_000);

it('tables get their indexes once the records of a login are in them, also when the disk takes none at first', async () => {
  const side = await storing();
  const { store, clock } = side;
  const finish = () => side.push('loading.finished', 1, { remark: 'loading.finished' });
  side.push('order', 1, { kid: 'a' });
  await clock.advanceAsync(60);
  expect([side.stored['order']?.size, store.indexed.size]).toEqual([1, 0]);
  store.fails = 20;
  finish();
  await clock.advanceAsync(200);
  expect(store.indexed.size).toBe(0);
  store.fails = 0;
  await clock.advanceAsync(2000);
  expect([store.indexed.has('order'), store.indexed.has('match')]).toEqual([true, true]);

  await side.connect();
  side.sockets.last().hear('{"topic":"qxpb.json","data":{"data":{"reqmsgid":"1","funcid":922001,"errno":0}}}');
  side.push('order', 1, { kid: 'b' });
  await clock.advanceAsync(200);
  expect([side.stored['order']?.size, store.indexed.size]).toEqual([1, 0]);
  finish();
  await clock.advanceAsync(200);
  expect(store.indexed.has('order')).toBe(true);
});

it('a row that cannot be stored keeps no other from it', async () => {
  const side = await storing();
  const rows = Array.from({ length: 9 }, (_, n) => ({ kid: `o${n}`, orderqty: n === 4 ? 'bad' : n }));
  side.push('order', 1, ...rows);
  await side.clock.advanceAsync(50);
  expect([...(side.stored['order']?.keys() ?? [])].join()).toBe('o0,o1,o2,o3,o5,o6,o7,o8');
});

it('another login finds none of the records of the one before', async () => {
  const side = await storing();
  await side.connect();
  side.push('order', 1, { kid: 'a' });
  await side.clock.advanceAsync(50);
  side.store.fails = 1;
  side.push('match', 1, { kid: 'waits for the disk' });
  await side.clock.advanceAsync(50);
  side.sockets.last().hear('{"topic":"qxpb.json","data":{"data":{"reqmsgid":"1","funcid":922001,"errno":0}}}');
  side.push('order', 1, { kid: 'b' });
  await side.clock.advanceAsync(5000);
  expect(['order', 'match'].map((kind) => [...side.stored[kind]!.keys()])).toEqual([['b'], []]);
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
