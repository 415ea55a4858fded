/*
 * Calls `schemeWorth` twice over one map of worths, which changes in between: undefined while
 * holding b is awaited, the sums once it is priced.
 */
import type { HoldingWorth, TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { schemeWorth } from './scheme-worth';

test('a scheme is worth what its holdings are now, once each of them has its price', () => {
  const holdings = [
    { kid: 'a', schemestatus: '0', stkmktvalue: 1 },
    { kid: 'b', schemestatus: '0', stkmktvalue: 1 },
    { kid: 'gone', schemestatus: '9', stkmktvalue: 1 },
  ];
  const scheme = { stkmktvalue: 2, schemeDetail: new Map(holdings.map((row) => [row.kid, row])) };
  // There is no worth for 'gone', so counting a holding of status 9 would throw here.
  const worths = new Map([
    ['a', { isPriced: true, value: 1000.1, profit: 0.1 }],
    ['b', { isPriced: false, isAwaited: true, value: 0, profit: 0 }],
  ]);
  const worthOf = ({ kid }: TradeRow) => worths.get(String(kid)) as HoldingWorth;
  expect(schemeWorth(scheme, worthOf)).toBeUndefined();
  worths.set('b', { isPriced: true, value: 500.2, profit: 0.2 });
  // Plain addition would give 0.30000000000000004 for the profit, which `toEqual` refuses.
  expect(schemeWorth(scheme, worthOf)).toEqual({ value: 1500.3, profit: 0.3 });
});
