/*
 * Checks the text that heldText makes of stubbed holdings: quantities of one side are added up,
 * different sides stay apart, and rows of a scheme are left out, so 1200 + 300 shares read 1,500
 * without the 300 of scheme 7.
 */
import type { TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { heldText } from './holdings';

it.each([
  ['shares on two cards', '1', [{ stkholdqty: 1200 }, { stkholdqty: 300 }, { stkholdqty: 300, schemeid: 7 }], '1,500'],
  [
    'futures bought and sold',
    'F',
    [
      { stkholdqty: 3, direction: 'B' },
      { stkholdqty: 2, direction: 'S' },
    ],
    '多头 3 / 空头 2',
  ],
  [
    'options that are owned and owed',
    '1',
    [
      { stkholdqty: 5, direction: '0', stktype: 'c' },
      { stkholdqty: 4, direction: '1', stktype: 'c' },
    ],
    '权利方 5 / 义务方 4',
  ],
  ['nothing', '1', [{ stkholdqty: 0 }], '0'],
])('tells what an account has of %s', (_what, market, rows: TradeRow[], told) => {
  expect(heldText({ holdingsOf: () => rows }, { projectid: 1, market, stkcode: '1' })).toBe(told);
});
