/*
 * Checks which rules and which business name getSDK picks for an order, one order per row of the
 * table. Both accounts sit in one cache, and a row reaches its account through `projectid`.
 */
import { expect, test } from 'vitest';
import { type AnyOrder, getSDK } from './order-sdk';
import { TestAccount, testRules } from './rules.testing';

/**
 * Account 2 is the credit one, so an order that names it goes to 'crdt' unless it is a repo.
 */
const accounts = [new TestAccount({ projectid: 1 }), new TestAccount({ projectid: 2, busiflag: '3' })];
const { rules, cache } = testRules({ accounts });

test.each<[string, AnyOrder, string | undefined]>([
  ['a repo, whatever the account', { bsflag: '0R', stktype: 'G', projectid: 2 }, 'bond_buyback'],
  ['a short sale', { bsflag: '4S', stktype: '0', market: '1' }, 'crdt'],
  ['a plain purchase of a credit account', { bsflag: '0B', stktype: '0', market: '1', projectid: 2 }, 'crdt'],
  ['a share of the STAR market', { stktype: '0', market: '1', stkBlock: '1', projectid: 1 }, 'stib'],
  ['a share of Hong Kong', { stktype: '0', market: '8' }, 'hk'],
  ['any other share', { stktype: '0', market: '0' }, 'instrCommon'],
  ['a fund', { stktype: 'E', market: '1' }, 'fundtrade'],
  ['a bond', { stktype: '1', market: '1' }, 'bond_trade'],
  ['an option', { stktype: 'u', market: '1' }, undefined],
])('%s', (_what, order, type) => {
  // Only `type` is compared, so the bond rules can be empty objects.
  expect(getSDK({ ...rules, bond: { repo: {}, trade: {} } as never }, cache, order)?.type).toBe(type);
});
