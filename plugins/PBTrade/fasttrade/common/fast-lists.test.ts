/*
 * Runs the lists' value, adjust and row-test functions on bare rows, with hosts cast from stubs
 * that hold only what these calls reach.
 */
import { bsFlagConst, PBDicts as F, OriParamValue } from '@ob/trade';
import { expect, test } from 'vitest';
import { accountMatches, accountOrders, type FastListHost, type FastMatchesHost, isTradedHere } from './fast-lists';

test('an order tells its batch, and the machine from which its instruction came', () => {
  const params = OriParamValue.setVal('{}', 'Base', { IPaddr: '10.0.0.1', MACaddr: '02' });
  const instruction = (kid: unknown) => (kid === '7' ? { [F.FN_ORI_PARAM_VALUE_INSTR_STK]: params } : undefined);
  // The stub can lack projectid because the account filter calls it only when a row is tested, not
  // while the list is built.
  const { columns, values } = accountOrders({ id: 'T0', instruction, uid: () => 1 } as unknown as FastListHost);
  const told = [F.T0_BATCH_SNO_S, F.FN_IP_ADDR, F.FN_MAC_ADDR];
  const of = (row: object) => told.map((field) => values[field]!(row as never));
  // The order's own batch number comes before its instruction's, and the part up to the first
  // underscore is dropped, which leaves '12'.
  expect(of({ [F.FN_INSTRKID]: '7', [F.T0_BATCH_SNO]: '20261231_12' })).toEqual(['12', '10.0.0.1', '02']);
  // Without an instruction to look up, each value falls back to empty text instead of throwing.
  expect(of({})).toEqual(['', '', '']);
  expect(columns.map(({ title }) => title)).toEqual(expect.arrayContaining(told));
});

test('a repo that was agreed on is matched at a rate, which reads in percent', () => {
  const { adjust } = accountMatches({ id: 'T0' } as unknown as FastMatchesHost);
  const match = { [F.FN_MARKET]: '1', [F.FN_BSFLAG]: bsFlagConst.XYZHG, [F.FN_MATCHPRICE_S]: 0.0235 };
  // Only the changed field comes back: 0.0235 times 100, with three decimals.
  expect(adjust!(match)).toEqual({ [F.FN_MATCHPRICE_S]: '2.350%' });
});

test.each([
  ['a purchase', bsFlagConst.ZQMR, true],
  ['a bond', bsFlagConst.BONDS, true],
  ['a short sale', bsFlagConst.RQMC, true],
  ['a block that was agreed on', bsFlagConst.DZJYS, false],
  ['an offer of one', bsFlagConst.YXB, false],
  ['a bond on the platform', bsFlagConst.GDSYMR, false],
  ['a repo that was agreed on', bsFlagConst.XYZHG, false],
  ['a quoted repo', bsFlagConst.BJHGGM, false],
])('cancel keys are for orders in the book: %s', (_what, bsflag, isIt) => {
  // Market, code and type pass the other conditions, as the true cases show, so the flag alone
  // decides.
  const order = { [F.FN_MARKET]: '1', [F.FN_STKCODE]: '600000', [F.FN_STKTYPE]: '0', [F.FN_BSFLAG]: bsflag };
  expect(isTradedHere(order)).toBe(isIt);
});
