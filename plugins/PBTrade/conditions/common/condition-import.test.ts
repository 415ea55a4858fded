/*
 * Checks the reason given to rows that are held back, with a host that has nothing but `chosen`.
 * That is enough, because no row is left for which a request would be built.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { type ConditionImportHost, conditionImport } from './condition-import';

test('rows of a sheet that all turn out to be at the firm aren’t told as cancelled', async () => {
  const rows: readonly TradeRow[] = [{ projectid: '7' }, { projectid: '8' }];
  const reasons = async (chosen: ReadonlySet<TradeRow> | undefined) => {
    const host: Partial<ConditionImportHost> = { chosen: async () => chosen };
    const outcomes = await conditionImport(host as ConditionImportHost).send(rows);
    return outcomes.map(({ state, reason }) => `${state} ${reason}`);
  };
  // An empty set is still an answer; only undefined means cancelled.
  expect(await reasons(new Set())).toEqual(['kept 可能已有相同的条件单', 'kept 可能已有相同的条件单']);
  expect(await reasons(undefined)).toEqual(['kept 已取消', 'kept 已取消']);
});
