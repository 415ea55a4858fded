/*
 * Checks that an order above the base quantity is cut into fixed or random parts, and that others
 * pass whole.
 */
import { expect, test } from 'vitest';
import { splitOrder } from './order-splits';
import type { Security } from './securities';

const share = { market: '1', code: '688001', stktype: '0' } as Security;
const set = (values: object) =>
  Object.entries({
    isopen: '1',
    baseqty: '10000',
    splitmode: '1',
    fixqty: '4000',
    minqty: '200',
    maxqty: '900',
    ...values,
  }).map(([paramname, paramvalue]) => ({ subfuncname: 'StockKCB', paramname, paramvalue }));

test.each([
  ['above the base', share, 13_000, {}, [4000, 4000, 4000, 1000]],
  ['up to the base', share, 10_000, {}, [10_000]],
  ['of another board', { ...share, code: '600001' }, 13_000, {}, [13_000]],
  ['where nobody wants it', share, 13_000, { isopen: '0' }, [13_000]],
])('an order %s is split as its user has set it', (_which, security, qty, values, parts) => {
  expect(splitOrder(security, qty, set(values), () => 0)).toEqual(parts);
});

test('random parts lie in their range and add up', () => {
  let last = 0;
  // In place of chance, the source steps through 0.37, 0.74, 0.11 and so on, so each run is the
  // same. From a range of 200 to 900 these make parts of 200 + 200 = 400, 200 + 500 = 700 and 200
  // + 0 = 200.
  const parts = splitOrder(share, 12_000, set({ splitmode: '2' }), () => (last = (last + 0.37) % 1));
  expect(parts.reduce((sum, part) => sum + part)).toBe(12_000);
  expect(Math.max(...parts)).toBeLessThanOrEqual(900);
  // the last one is what is left
  expect(Math.min(...parts.slice(0, -1))).toBeGreaterThanOrEqual(200);
});
