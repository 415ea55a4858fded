/*
 * Checks the filling of places in a text, and which addresses and sizes are accepted.
 */
import { expect, test } from 'vitest';
import { format, isEmail, isSpecificSize } from './text';

// '{1}' arrives with the first argument and is filled by the second, whose '$&' stays as it is
// because a function supplies the replacement.
test('places are filled in order, and an argument is never read as a pattern', () => {
  expect(format('{0}-{1}-{0}', 'a', 'b')).toBe('a-b-a');
  expect(format('{0} {2}', '{1}', '$&')).toBe('$& {2}');
  expect(format('{0}')).toBe('{0}');
});

// An empty list passes, since no member of it fails.
test.each([
  ['li.wei@mail.example.com', true],
  ['"li wei"@example.com', true],
  ['li@[10.0.0.1]', true],
  [['a@b.cn', 'c@d.cn'], true],
  [[], true],
  [['a@b.cn', 'c'], false],
  ['li@example.c', false],
  ['li@example.c0m', false],
  ['li..wei@example.com', false],
  ['li wei@example.com', false],
  ['li@example.com\n', false],
])('%s is an e-mail address: %s', (value, expected) => expect(isEmail(value)).toBe(expected));

test('a size is whole pixels', () => {
  expect([12, '12px', '12 px', 'px', 1.5, ''].map(isSpecificSize)).toEqual([true, true, false, false, false, false]);
});
