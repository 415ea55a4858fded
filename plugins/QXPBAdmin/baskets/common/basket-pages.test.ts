/*
 * Checks the basket pages from input to request, with a fake call in place of the firm. The first
 * test takes constituentParams alone; the others run the pages through UniversalQueryStore, which
 * finds the rows, gives them their kid and builds what is sent.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { UniversalQueryStore } from '../../forms/common/universal-query';
import { basketPage, constituentPage, constituentParams } from './basket-pages';

test.each([
  ['1', { stkid: '600000ss', qty: '100' }, { stkid: '600000SS', market: '1', stkcode: '600000', oristkid: '600000SS' }],
  ['1', { stkid: '600000SS', qty: '0' }, '数量不能为零！'],
  ['2', { stkid: '600000SS', qty: '100' }, '权重不能为零！'],
  ['1', { stkid: '600000', qty: '100' }, '请输入正确的证券代码，如 600000SS'],
])('a constituent of a basket of kind %s is sent by its figure', (righttype, typed, sent) => {
  // Without a row this is an addition, so oristkid equals the new stkid. In the third case the
  // basket goes by weight and none is typed, so a quantity of 100 doesn't help.
  const params = constituentParams({ righttype }, typed, undefined);
  if (typeof sent === 'string') expect(params).toBe(sent);
  else expect(params).toMatchObject(sent);
});

test('all that is asked and sent of a list is about the record that it belongs to', async () => {
  const sent: object[] = [];
  const call = async (_funcid: number, params: object) => {
    sent.push(params);
    return { errcode: 0, errmsg: '', data: [[{ stkid: '600000SS' }]] };
  };
  const store = new UniversalQueryStore(constituentPage({ indexid: '7', righttype: '1' }), {
    clock: { now: () => 0 },
    call,
  });
  store.belongTo({ indexid: '7' });
  // Relies on the query being the first action of the page and the addition the second.
  const [query, add] = store.config.formaction;
  await store.doFormAction(query!);
  await store.doFormAction(add!, { stkid: '600004SS', action: 'A' });
  // An array must match in length too, so this also proves that the addition caused no second
  // query.
  expect(sent).toMatchObject([
    { indexid: '7', current_page: 1 },
    { indexid: '7', action: 'A' },
  ]);
  expect(store.rows).toHaveLength(1);
  // Rows of basket 7 must not be shown under basket 8, even before a new query.
  store.belongTo({ indexid: '8' });
  expect(store.rows).toHaveLength(0);
});

test('a record that is chosen stays the same one when others before it have gone', async () => {
  let baskets: object[] = [];
  const call = async () => ({ errcode: 0, errmsg: '', data: [baskets as { indexid: string }[]] });
  const store = new UniversalQueryStore(basketPage(80012), { clock: { now: () => 0 }, call });
  // Searches with the given baskets as the answer, checks that no two rows share a kid, and
  // returns the kid of the basket asked for.
  const kidOf = async (indexid: string, ...found: object[]) => {
    baskets = found;
    await store.doFormAction(store.searchAction!);
    expect(new Set(store.rows.map(({ kid }) => kid)).size).toBe(found.length);
    return store.rows.find((row) => row['indexid'] === indexid)?.['kid'];
  };
  const [one, two, three] = ['1', '2', '3'].map((indexid) => ({ indexid, righttype: '1' }));
  const chosen = await kidOf('2', one!, two!, three!);
  // Basket 2 has moved from second place to first and its righttype has changed, yet its kid
  // stays.
  expect(await kidOf('2', { ...two, righttype: '2' }, three!)).toBe(chosen);
  expect(await kidOf('3', three!)).not.toBe(chosen);
  // Two rows with the same indexid still need a kid each, or the check in kidOf fails.
  expect(await kidOf('2', two!, two!)).not.toBe(chosen);
});

test('a basket and what is in it are saved with all that the firm has of them', () => {
  const host = { clock: { now: () => 0 }, call: async () => ({ errcode: 0, errmsg: '', data: [] }) };
  const sentOf = (page: ReturnType<typeof basketPage>, caption: string, row: TradeRow) => {
    const action = page.formaction.find(({ actionname }) => actionname === caption)!;
    // A kid is added here as the store would have it on a row; the exact comparisons below fail if
    // it is sent along.
    const asked = new UniversalQueryStore(page, host).getFormactionReParams(action, { ...row, kid: 'row-1' });
    const params = 'params' in asked ? asked.params : {};
    return action.prepare?.(params, row) ?? params;
  };
  const basket = { indexid: '7', righttype: '1', caltype: '2', opendate: '20260105' };
  // The basket's own caltype '2' and opendate win over the defaults '0' and ''; lastdate, which it
  // lacks, is filled with ''.
  expect(sentOf(basketPage(1), '修改', basket)).toEqual({ indextype: '1', lastdate: '', ...basket, action: 'U' });
  expect(sentOf(basketPage(1), '删除', basket)).toEqual({ ...basket, action: 'D' });
  const share = { stkid: '600000SS', qty: '100', opendate: '20260105' };
  expect(sentOf(constituentPage(basket), '修改', share)).toMatchObject({ ...share, lastdate: '', action: 'U' });
});
