/*
 * Feeds `pledgedBondsOf` one outgoing and two incoming bonds and compares their order, label
 * prefix and property text.
 */
import { expect, test } from 'vitest';
import { pledgedBondsOf } from './pledged-bonds';

test('bonds that come in stand before those that go out, the latest first', () => {
  const rows = [
    { bsflag: '0p', stkcode: 'out' },
    { bsflag: '0n', stkcode: 'a', stock_property: '01' },
    { bsflag: '0n', stkcode: 'b' },
  ];
  // Fact 2 is the property; where a row has none, the text ends in a space.
  const told = pledgedBondsOf(rows).map(({ facts }) => `${facts[0]!.label} ${facts[0]!.value} ${facts[2]!.value}`);
  expect(told).toEqual(['入债券代码 b ', '入债券代码 a 限售流通', '出债券代码 out ']);
});
