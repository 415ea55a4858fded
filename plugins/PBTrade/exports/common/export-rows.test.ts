/*
 * Checks that `ExportRows` orders the states of a holding by their number, not by when they come.
 */
import { ManualClock } from '@ob/trade';
import { expect, it } from 'vitest';
import { ExportRows } from './export-rows';

it('never has a holding again that was sold, though its older state comes later from the tables', () => {
  const context = {
    account: () => undefined,
    marketsOf: () => [],
    originOf: () => undefined,
    newIssues: new Set<string>(),
  };
  const rows = new ExportRows('hold', false, () => ({ ...context, today: '20270104' }), new ManualClock(0));
  const holding = (baseqty: number) => ({ kid: 'a', projectid: 1001, stkcode: '600000', market: '1', baseqty });
  const count = () => rows.list(new Set(['1001'])).length;
  rows.put(holding(0), 10);
  // The end left no row but its number 10, so 5 is turned away; 11 is higher and brings the
  // holding back.
  rows.put(holding(100), 5);
  expect(count()).toBe(0);
  rows.put(holding(100), 11);
  expect(count()).toBe(1);
});
