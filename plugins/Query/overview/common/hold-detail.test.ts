/*
 * Checks the keys, card texts, totals and loading order of the holdings. The first three are plain
 * functions of rows. The store is run against a fake host whose holdings stay pending until the
 * test resolves them by hand, so answers can come in the wrong order.
 */
import { ManualClock, type Told } from '@ob/trade';
import { expect, test } from 'vitest';
import { cardOf, HoldDetailStore, keyOf, sumsOf } from './hold-detail';

// Without a direction the key has three parts, not an empty one in the middle.
test.each([
  [{ projectid: 1001, market: '1', stkcode: '600000' }, '1001_1_600000'],
  [{ projectid: 1001, direction: '2', market: '1', stkcode: '600000' }, '1001_2_1_600000'],
])('a holding is known by its unit, side and security %#', (row, key) => expect(keyOf(row)).toBe(key));

test('a card tells prices as they are quoted, and nothing that the firm didn’t tell', () => {
  const held = { stkcode: '00700', stkname: '腾云', lastprice: 412.2, floatprofit: -5, holdqty: 100, pricechange: 0 };
  // Precision 2 makes 412.2 into 412.20, and market 8 adds both (沪) and (HKD). `holdcost` is
  // missing and gives --, while a change of 0 was told and gives 0.00%.
  expect(cardOf({ ...held, market: '8', stktype: '0' }, { precision: 2 })).toMatchObject({
    ...{ name: '腾云 (沪)', lastPrice: '412.20(HKD)', profit: '-5.00', qty: '100', cost: '--', change: '0.00%' },
    colours: { profit: 'green', change: '' },
  });
});

test('bonds in pledge count once, not again as the standard bonds that they are worth', () => {
  const held = (stkcode: string, mktvalue: number) => ({
    market: '1',
    stkcode,
    stktype: '1',
    mktvalue,
    floatprofit: 5,
  });
  // Counting 888880 too would give 265534.5 and a profit of 10.
  expect(sumsOf([held('019508', 148_534.5), held('888880', 117_000)])).toEqual({ value: 148_534.5, profit: 5 });
});

test('what another product holds comes too late, and a failure leaves what was there', async () => {
  const answers: ((told: Partial<Told>) => void)[] = [];
  const kept = new Map<string, unknown>([['cacheAllCurFundProjectId', { 2: '22' }]]);
  const answer = (errcode: number, data: Told['data'] = []): Told => ({ errcode, errmsg: '忙', data, more: [] });
  const store = new HoldDetailStore({
    clock: new ManualClock(0),
    units: async (fundid) => answer(0, [{ projectid: `${fundid}1` }, { projectid: `${fundid}2` }]),
    holdings: () => new Promise((resolve) => answers.push((told) => resolve({ ...answer(0), ...told }))),
    settings: { get: (key) => kept.get(key), set: (key, value) => kept.set(key, value) },
  });
  // Both calls reach `holdings` before either waits, so answers[0] belongs to product 1 and
  // answers[1] to product 2.
  const [first, second] = [store.onChangeFundid(1), store.onChangeFundid(2)];
  // on two shareholder cards
  answers[1]!({ data: [0, 1].map(() => ({ projectid: 22, stkcode: 'b' })) });
  await second;
  // By now the store's turn is 2, so this answer of turn 1 is dropped.
  answers[0]!({ data: [{ projectid: 12, stkcode: 'a' }] });
  await first;
  const again = store.onChangeFundid(2);
  answers[2]!({ errcode: -1 });
  await again;
  // Unit 22 is chosen over the first one, 21, because the settings remember it for product 2.
  expect([store.curProjectId, store.shown.map(({ stkcode }) => stkcode), store.faults]).toEqual([
    ...['22', ['b', 'b']],
    ['持仓明细查询失败：忙'],
  ]);
  // Both rows have the same key parts, yet need different ids to be told apart as cards.
  expect(new Set(store.shown.map(({ kid }) => kid)).size).toBe(2);
  store.setCurAsset(2, 21);
  expect(kept.get('cacheAllCurFundProjectId')).toEqual({ 2: '21' });
});
