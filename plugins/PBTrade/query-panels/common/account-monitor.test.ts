/*
 * Checks the row of a product: its ratio comes from fundData, 0.1234 giving 12.34%, and its
 * progress from the sums, 50 of 200 giving 25.
 */
import type { ListSource } from '@ob/trade';
import { expect, test } from 'vitest';
import { accountMonitor } from './account-monitor';

test('a product has the ratio that the firm tells of it, and the sums of its accounts', () => {
  const { groupValues } = accountMonitor({} as ListSource);
  const account = { fundname: '稳健一号', bsAssetRatio: 0.3, fundData: { bsAssetRatio: 0.1234 } };
  expect(groupValues!([account, account], { buyMatchamt: 50, buyTaskamt: 200 })).toMatchObject({
    ...{ accountname: '稳健一号', bsAssetRatio_s: '12.34%', buyMatchamt: 50, buyTaskProgress: 25 },
  });
});
