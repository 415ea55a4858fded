/*
 * Checks how news rows are sorted and joined, then drives one store through loads and ratings
 * against a faked firm. The ask mock copies the shared data array, so a row pushed there arrives
 * with the next load. The steps of the second test build on each other, since list, unread count
 * and open state carry over.
 */
import type { Told, TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { convertToSmartObjByRow, SmartInfoStore } from './smart-info';

const item = (infoid: string, sync_date: string, sync_time: number | string) => ({ infoid, sync_date, sync_time });

test('this morning’s news stand above yesterday afternoon’s, though the firm writes no leading zeros', () => {
  // Times are padded before they are compared: 530 becomes 000530000, 93000 becomes 093000000 and
  // 93000500 becomes 093000500, which puts exact just above morning.
  const items = [
    item('yesterday', '20261231', 153000),
    item('night', '20270101', 530),
    item('morning', '20270101', 93000),
    item('noon', '20270101', '120000'),
    item('exact', '20270101', 93000500),
  ];
  const list = convertToSmartObjByRow([items, [{ infoid: 'noon', stkcode: '600000' }], []]);
  expect(list.map(({ infoid }) => infoid)).toEqual(['noon', 'exact', 'morning', 'night', 'yesterday']);
  expect(list[0]).toMatchObject({ stkids: [{ stkcode: '600000' }], relationStk: [] });
  expect(convertToSmartObjByRow([[], [{ infoid: 'noon' }]])).toEqual([]);
});

test('only what has come since is announced, and a rating that the firm refuses is none', async () => {
  const data: TradeRow[] = [item('a', '20270101', 93000)];
  const ask = vi.fn(async (): Promise<Told> => ({ errcode: 0, errmsg: '', data: [...data], more: [] }));
  const send = vi.fn(async () => ({ errcode: 1, errmsg: '已评价' }));
  const [announce, tellFault] = [vi.fn(), vi.fn()];
  const store = new SmartInfoStore({ ask, send, announce, tellFault });
  // what is pushed before anything was loaded is new all the same
  await Promise.all([store.load(), store.load(true)]);
  data.push(item('b', '20270101', 94000));
  await store.load();
  await store.load();
  // Of the two loads at once the later one counts and announces a; b then raises the unread count
  // to 2, and the load after it finds nothing fresh.
  expect(announce.mock.calls.map(([info, count]) => [info.infoid, count])).toEqual([
    ['a', 1],
    ['b', 2],
  ]);
  // who is there sees them come
  store.toggleAppBarShowSmartInfoNum(true);
  data.push(item('c', '20270101', 95000));
  await store.load();
  expect([announce.mock.calls.length, store.unread]).toEqual([2, 0]);
  // The second call returns before it sends, as the first rating of a is still under way.
  await Promise.all([store.onEvaluate('T', 'a', '有用'), store.onEvaluate('F', 'a', '没用')]);
  expect([send.mock.calls.length, tellFault.mock.calls]).toEqual([1, [['评价“有用”未提交：已评价']]]);
  // its answer was lost, the rating wasn't
  data[0] = { ...data[0], evaluate: 'T' };
  // The firm refuses again, but the reloaded row has a rating by now, so no second fault is told.
  await store.onEvaluate('T', 'a', '有用');
  expect([tellFault.mock.calls.length, store.SmartInfoList?.[2]?.['evaluate']]).toEqual([1, 'T']);
});
