import { expect, test, vi } from 'vitest';
import { tradedAccounts } from './traded-accounts';

const user = vi.hoisted(() => ({ PB_CANTRADEPID: ['1001'] as unknown[] }));
vi.mock('@ob/renderer', () => ({ User: user }));
vi.mock('./trade-data', () => {
  const accounts = [{ projectid: 1001 }, { projectid: 1002 }];
  return { tradeCacheStore: { getAsset: () => accounts } };
});

test('accounts that the user only looks at are none to order for, until he may', () => {
  const ids = () => tradedAccounts().map(({ projectid }) => projectid);
  expect(ids()).toEqual([1001]);
  expect(tradedAccounts()).toBe(tradedAccounts());
  user.PB_CANTRADEPID = ['1001', '1002'];
  expect(ids()).toEqual([1001, 1002]);
});
