/*
 * Checks the rules for users that need no page: how passwords are made and refused, which
 * operations are barred, which organisations are visible and how grades are named. The source of
 * random bytes is passed in, so the test of randomness is repeatable.
 */
import { expect, test } from 'vitest';
import { passwordFault, randomPassword } from './passwords';
import { gradeName } from './user-fields';
import { operationFault, visibleOrganisations } from './user-operations';

test('no byte makes one character of a random password likelier than another', () => {
  // Counts down through all byte values and wraps from 0 to 255. Taking a plain remainder by 62
  // would show here, since 256 is 4 × 62 + 8 and eight characters would come up more often.
  let next = 255;
  const count = new Map<string, number>();
  const bytes = (into: Uint8Array) => into.map(() => next-- & 255);
  for (let at = 0; at < 31 * 8; at++)
    for (const one of randomPassword(bytes)) count.set(one, (count.get(one) ?? 0) + 1);
  expect(count.size).toBe(62);
  expect(new Set(count.values()).size).toBe(1);
});

test.each([
  ['1', '', '', true, '系统未设置默认密码，请选择其他密码方式'],
  ['2', 'one', 'two', true, '两次密码不一致！'],
  ['2', 'one', '', false, '两次密码不一致！'],
  ['2', '', '', false, ''],
  ['0', 'same', 'same', true, ''],
])('a password of kind %s, %j and %j', (kind, password, confirmed, isAdding, fault) => {
  expect(passwordFault(kind, password, confirmed, isAdding)).toBe(fault);
});

test('only the state and the password of the system manager are nobody else’s', () => {
  // Given as a number on purpose of the comparison: operationFault has to turn it into text before
  // it can equal "8888".
  const manager = { userid: 8888 };
  expect(operationFault('status', manager)).toBe('不能对8888账户【设置用户状态】');
  expect(operationFault('modify', manager)).toBe('');
  expect(operationFault('right', undefined)).toBe('请先选中一条数据!');
  expect(operationFault('add', undefined)).toBe('');
});

test('organisations are those that are named, or all others', () => {
  expect(visibleOrganisations({ orgid_direct: '1', orgid_many: '2' }, ['1', '2', '3'])).toEqual(['1', '3']);
  expect(visibleOrganisations({ orgid_direct: '0', orgid_many: '2' }, ['1', '2', '3'])).toEqual(['2']);
  expect([gradeName([], '0'), gradeName([{ value: '1', label: '一级' }], 1), gradeName([], '7')]).toEqual([
    ...['空', '一级', '7'],
  ]);
});
