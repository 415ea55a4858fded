/*
 * Checks the placement rules on one account with a holding of 50. What it may buy is the smaller
 * of what its money pays for and what it holds, and a form filled in by money must come to the
 * same quantity as the offer, with an empty remark.
 */
import { numTypeConst, PriceMode } from '@ob/trade';
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { TestAccount, testRules } from './rules.testing';

const { NUM_TYPE, MONEY_TYPE } = numTypeConst;

// At a price of 100, 9000 would pay for 90, so the holding caps the first row at 50; 3000 pays for
// exactly 30 because no fee comes off.
test.each([
  ['what it may have, whatever money it has', 9000, 50, 5000],
  ['what it has the money for, to the last yuan', 3000, 30, 3000],
])('an account is offered %s, and gets as much for that amount', (_what, t1insassetavl, qty, money) => {
  const asset = new TestAccount({ projectid: 1 }, { t1insassetavl });
  const { place } = testRules({
    securities: [securityOf({ stkcode: '764010', stktype: 'Z', buyunit: 10, minbuyqty: 10 })],
    accounts: [asset],
    holdings: [{ projectid: 1, market: '1', stkcode: '764010', t0stkavl: 50, stkholdqty: 50 }],
    cache: { bond: () => undefined },
  }).rules.instr;
  const order = { market: '1', stkcode: '764010', price: 100, opType: 'Buy', bsflag: '0J', funds: [{ asset }] };
  const wish = (numType: string) => ({ ...order, numType, priceMode: PriceMode.LIMIT_PRICE });
  const offered = [NUM_TYPE, MONEY_TYPE].map((numType) => place.calcNumMoneyAvail(wish(numType)).numAvail);
  const [row] = place.calcOrderData({ ...wish(MONEY_TYPE), num: money });
  expect([offered, row!.qty, row!.money, row!.remark]).toEqual([[qty, money], qty, money, '']);
});
