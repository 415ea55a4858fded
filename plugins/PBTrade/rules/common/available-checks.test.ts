/*
 * Pins which flag `checksOf` returns as a user switches off checks of money, holdings or both.
 */
import { bsFlagConst } from '@ob/trade';
import { expect, test } from 'vitest';
import { checksOf } from './available-checks';

const { ZQMR, ZQMC, RZMR, BONDB } = bsFlagConst;

// The last three rows switch off only checks belonging to another kind of account, so the firm is
// told nothing.
test.each([
  ['1', ZQMR, false, { checkAsset: false }],
  ['2', ZQMC, false, { checkHold: false }],
  ['3', ZQMC, false, { checkAsset: false, checkHold: false }],
  ['2', ZQMC, true, { checkAssureHold: false }],
  ['1', RZMR, true, { checkCrdtAsset: false }],
  [undefined, BONDB, true, { checkCrdtAsset: false, checkCrdtHold: false }],
  [undefined, RZMR, true, { checkAsset: false, checkAssureAsset: false }],
  [undefined, ZQMR, false, { checkAsset: true, checkCrdtAsset: false }],
])(
  'the firm is told %s for %s on an account with credit: %s, where its user has %j',
  (told, bsflag, isCredit, choices) => {
    expect(checksOf({ bsflag }, isCredit, choices)).toBe(told);
  },
);
