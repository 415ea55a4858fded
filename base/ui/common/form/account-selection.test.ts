/*
 * Checks which field values a selection of accounts or customers comes down to, and how many
 * accounts it counts, all against one small list of assets.
 */
import { expect, test } from 'vitest';
import { accountsOf, countAccounts, noAccounts } from './account-selection';

const assets = [
  { projectid: 1001, custid: 'A', fundacct: '88001' },
  { projectid: 1002, custid: 'A', fundacct: '88002' },
  { projectid: 1003, custid: 'B', fundacct: '88003' },
  { projectid: 1004, custid: '', fundacct: '88003' },
];

// Results follow the order of the assets, not of the selection. 1003 and 1004 share '88003', which
// is asked for once, and in customer mode `projectids` is ignored.
test.each([
  ['accounts by their id', { projectids: [1002, 1001] }, 'projectid', ['1001', '1002']],
  ['accounts by another field, those that are gone left out', { projectids: [1003, 1004, 9] }, 'fundacct', ['88003']],
  ['all accounts of a customer', { accountMode: 1, custids: ['A'], projectids: [1003] }, 'projectid', ['1001', '1002']],
  ['nobody', {}, 'projectid', []],
] as const)('asks for %s', (_, chosen, field, asked) => {
  expect(accountsOf({ ...noAccounts, ...chosen }, field, assets)).toEqual(asked);
});

test('customers count with their accounts, and with those that could be theirs', () => {
  // Two accounts of 'A' and the one without a `custid` make 3.
  expect(countAccounts({ accountMode: 1, custids: ['A'], projectids: [] }, assets)).toBe(3);
});
