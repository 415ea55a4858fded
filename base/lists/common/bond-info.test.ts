/*
 * Checks the texts that a bond's raw fields and a LOF's settlement flag are turned into, above all
 * for missing and zero values.
 */
import { expect, test } from 'vitest';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { bondInfoValues } from './bond-info';
import { lofInfo } from './fund-info';

/**
 * Code 9 has no name here, which shows that an unnamed code leaves its place between the commas
 * empty.
 */
const named = (item: string, code: string) => (item === '25308' && code === '9' ? '' : `${item}:${code}`);

// A zero price reads '0.000' once one of its days is set, and nothing while neither is. A price of
// 12.6 is shown even without days.
test.each([
  [F.FN_CHANGETYPE, { changetype: '3' }, '不变'],
  [F.FN_EXCHRATE, { exchrate: 0.725 }, '72.5%'],
  [F.FN_BASICRATE, { basicrate: '0.0125' }, '1.25%'],
  [F.FN_BASICRATE, {}, '0.00%'],
  [F.FN_OPERATIONTYPE, { operationtype: '1,9,3' }, '25308:1,,25308:3'],
  [F.FN_OPERATIONTYPE, {}, ''],
  [F.FN_OPERBEGDATE, { operbegdate: '0' }, ''],
  [F.FN_OPERATIONPRICE, { operbegdate: '0', operenddate: '0', operationprice: 0 }, ''],
  [F.FN_OPERATIONPRICE, { operbegdate: '20260105', operenddate: '0', operationprice: 0 }, '0.000'],
  [F.FN_CHANGEPRICE, { changebegindate: '0', changeenddate: '0', changeprice: '12.6' }, '12.600'],
])('%s of a bond with %o reads "%s"', (field, bond, text) => {
  expect(bondInfoValues(named)[field]!(bond)).toBe(text);
});

// A missing flag counts as '1', not as '0'.
test.each([
  ['0', '担保交收'],
  ['1', '非担保交收'],
  ['', '非担保交收'],
])('a LOF with the flag "%s" is settled as %s', (unassureflag, text) => {
  expect(lofInfo(named).values[F.FN_UNASSURE_FLAG_S]!({ unassureflag })).toBe(text);
});
