/*
 * Chains two checks through `runChecks` on one instruction and expects both additions merged under
 * its kid, with the second check seeing what the first one added.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { untoldOf } from './other-side';
import { type PassCheck, runChecks } from './pass-checks';

test('what somebody fills in is what he signs for next', async () => {
  const block: TradeRow = { kid: 'a', market: '1', bsflag: '1I', FN_EX_INSTRSTATUS: '03' };
  const told = { targetseat: '010001', contractno: '7' };
  const asks: PassCheck = {
    needed: (rows) => rows.filter((row) => untoldOf(row)),
    run: async (rows) => new Map(rows.map(({ kid }) => [kid, told])),
  };
  const signs = vi.fn<PassCheck['run']>(
    async (rows) => new Map(rows.map(({ kid }) => [kid, { ori_paramvalue: '{}' }])),
  );
  const checks = [asks, { needed: (rows: readonly TradeRow[]) => rows, run: signs }];
  expect([...(await runChecks(checks, [block]))]).toEqual([['a', { ...told, ori_paramvalue: '{}' }]]);
  // The nesting is calls, arguments, rows: one call with one row, of which only the told fields
  // are compared.
  expect(signs.mock.calls).toMatchObject([[[told]]]);
});
