import { expect, test } from 'vitest';
import { signedAmount } from './statistics';

test.each([
  ['0S', 12.5, -12.5],
  ['0S', 0.5, -0.5],
  ['0S', 0, 0],
  ['0B', 0.5, 0.5],
])('what was traded as %s for %s counts as %s', (bsflag_ret, matchamt, amount) => {
  expect(signedAmount('matchamt')({ bsflag_ret, matchamt })).toBe(amount);
});
