/*
 * Checks which price modes and followed prices `createAutoOrderHandicap` gives for an operation, a
 * business and a kind of security, and which securities `isChasedAsBond` counts as bonds.
 */
import { expect, test } from 'vitest';
import { createAutoOrderHandicap, isChasedAsBond } from './chase-options';

test.each([
  ['MarginSale', 'instr_margin', false, ['跟盘价'], false, true],
  ['MarginSale', 'instr_margin', true, ['跟盘价'], false, false],
  ['MarginBuy', 'instr_margin', false, ['市价', '跟盘价'], true, true],
  ['MarginSale', 'instr_trade', false, ['市价', '跟盘价'], true, true],
  ['Buy', 'block_trade', true, ['跟盘价'], true, false],
  ['Buy', 'instr_hk', false, ['跟盘价'], true, false],
] as const)('%s in %s, bond: %s', (opType, business, isBond, modes, hasOtherSide, hasLimit) => {
  const { mode, type } = createAutoOrderHandicap({ opType }, business, isBond);
  // The labels are compared in the order of the dictionary's keys, so reordering its entries fails
  // here too.
  expect([Object.values(mode), 'A' in type, 'K' in type]).toEqual([modes, hasOtherSide, hasLimit]);
});

test('repos are chased like bonds, and shares are not', () => {
  // The last one stands for no security at all: it falls back to an empty type and counts as a
  // share.
  const kinds = [{ stktype: 'G' }, { stktype: '1' }, { stktype: '0' }, undefined];
  expect(kinds.map(isChasedAsBond)).toEqual([true, true, false, false]);
});
