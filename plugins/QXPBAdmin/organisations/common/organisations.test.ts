import { expect, test } from 'vitest';
import { dictionariesOf } from './dictionary-tree';
import { faultsOf, functionTreeOf } from './function-times';

test('a function has the windows that follow it, until one comes again', () => {
  const head = (funcid: string) => ({ funcid, parentnode: '0' });
  const window = (funcid: string, timesno: number) => ({ funcid, timesno, parentnode: funcid });
  const rows = [head('A'), window('A', 1), window('A', 2), head('B'), head('C'), window('C', 1), window('C', 1)];
  expect(functionTreeOf(rows).map(({ key, children }) => [key, children.length])).toEqual([
    ['0-A', 2],
    ['3-B', 0],
    ['4-C', 1],
  ]);
});

test.each([
  ['090000', '170000', ''],
  ['170000', '090000', '结束时间应晚于开始时间'],
  ['', '170000', '请填写起止时间'],
])('a window from %s to %s', (begintime, endtime, fault) => {
  expect(faultsOf([{ time_direct: '0', begintime, endtime }])).toEqual([fault]);
});

test('a dictionary without entries is there, and those of other groups aren’t', () => {
  const row = (dictitem: string, dictgroupid: string, subitem: string) => ({
    dictitem,
    dictgroupid,
    subitem,
    itemname: '名',
  });
  const rows = [row('7', '1', ' '), row('3', '2', ' '), row('3', '2', 'a'), row('3', '2', '')];
  const shown = (group: unknown) => dictionariesOf(rows, group).map(({ title, entries }) => [title, entries.length]);
  expect(shown(0)).toEqual([
    ['名(7)', 0],
    ['名(3)', 2],
  ]);
  expect(shown('2')).toEqual([['名(3)', 2]]);
  expect(shown('5')).toEqual([]);
});
