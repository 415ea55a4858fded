/*
 * Checks how the tables of an answer become records, and how a failed answer is told from a good
 * one. A few small answers made once are shared by the tests, which only read them: several
 * tables, one of them empty, and one whose records were made on the way. The same answers go
 * through the readers for a whole table, a row and a value, so that their ideas of what is there
 * can be compared.
 */
import { describe, expect, test, vi } from 'vitest';
import { errorOf, formatDataset, getDatasetValue, getKeyValue, getRowValue, hasDataSet } from './dataset';

vi.mock('./process-log', () => ({ processLog: { error: () => {} } }));

/**
 * Only the first row counts: null is no list of values, and the third row lies beyond `rownum`,
 * which is 2.
 */
const stocks = { keys: ['stkcode', 'qty'], colnum: 2, rownum: 2, rows: [['600000', 100], null, ['beyond', 1]] };
const users = { keys: ['uid'], colnum: 1, rownum: 1, rows: [[7]] };
const empty = { keys: ['uid'], colnum: 1, rownum: 0, rows: [] };
const answer = { data: [stocks, empty, users] };
/**
 * The empty `data` shows that `results` is what gets read once `isHasConvert` is set.
 */
const converted = { isHasConvert: true, results: [[{ uid: 7 }], []], data: [] };

describe('getDatasetValue', () => {
  test.each([
    ['one table of several', answer, 0, [{ stkcode: '600000', qty: 100 }]],
    ['an empty table', answer, 1, []],
    ['a table that is not there', answer, 5, []],
    ['the only table, whatever the index', { data: users }, 3, [{ uid: 7 }]],
    ['records that were made on the way', converted, 0, [{ uid: 7 }]],
    ['the JSON of another system', { data: { data: '{"code":0}' } }, undefined, [{ code: 0 }]],
    ['its own body', { data: { code: 0 } }, undefined, [{ code: 0 }]],
    ['JSON that is cut off', { data: { data: '{"code":' } }, undefined, [{}]],
    ['no answer', null, 0, []],
  ])('%s', (_name, from, index, rows) => expect(getDatasetValue(from, index)).toEqual(rows));
});

test('single rows and values', () => {
  expect(getRowValue(answer, 2, 0)).toEqual({ uid: 7 });
  // Row 1 lies just past a table whose `rownum` is 1.
  expect([getRowValue(answer, 2, 1), getRowValue(null, 0, 0), getRowValue(converted, 1, 0)]).toEqual([{}, {}, {}]);
  expect([getKeyValue(answer, 0, 0, 'qty'), getKeyValue(answer, 0, 0, 'name')]).toEqual([100, '']);
  // A converted table without records still counts as there, since an empty list is truthy.
  expect([hasDataSet(answer, 2), hasDataSet(answer, 3), hasDataSet(null, 0), hasDataSet(converted, 1)]).toEqual([
    true,
    false,
    false,
    true,
  ]);
});

test('an only table comes by itself, several keep their places when asked to', () => {
  const [a, b] = [[{ stkcode: '600000', qty: 100 }], [{ uid: 7 }]];
  expect(formatDataset({ data: [users] })).toEqual(b);
  expect(formatDataset({ data: [users] }, false)).toEqual([b]);
  expect(formatDataset({ data: users })).toEqual(b);
  expect(formatDataset({ data: [stocks, { note: 'no rows' }, users] })).toEqual([a, b]);
  expect(formatDataset({ data: [stocks, { note: 'no rows' }, users] }, true, true)).toEqual([a, [], b]);
  expect(formatDataset({ isHasConvert: true, results: [b] })).toEqual(b);
  expect(formatDataset(undefined)).toEqual([]);
});

test.each([
  [{ errno: '0' }, undefined],
  [{ errcode: 0, errno: 0, errmsg: '成功' }, undefined],
  [
    { errno: -1, err: '名称重复' },
    { errcode: -1, errmsg: '名称重复' },
  ],
  [
    { errcode: -109999, errmsg: '数据查询超时' },
    { errcode: -109999, errmsg: '数据查询超时' },
  ],
  [
    { errcode: 'E17', errmsg: '拒绝' },
    { errcode: -1, errmsg: '拒绝' },
  ],
])('%o failed with %o', (reply, error) => expect(errorOf(reply)).toEqual(error));
