/*
 * Takes back pledges of three bonds at once and checks that releaseRows counts them against one
 * shared allowance, in the order of the rows.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { testBonds } from './bond.testing';
import { releaseRows } from './pledge-orders';
import { TestAccount } from './rules.testing';

test('pledges that are taken back together leave what is borrowed on them covered', () => {
  const codes = ['019501', '019502', '019503'];
  const held = (stkcode: string, over: TradeRow): TradeRow => ({ projectid: 1, market: '1', stkcode, ...over });
  const pledged = codes.map((code) => held(code, { impawn_qty: 500, impawn_out_avl: 500 }));
  const { bond, cache } = testBonds({
    accounts: [new TestAccount({ projectid: 1 }, {})],
    securities: codes.map((stkcode) => securityOf({ stkcode, stktype: '1', buyunit: 10, ticketprice: 100 })),
    // 1350 standard bonds, of which 810 are taken by loans of 729, some of which wait for somebody who lends
    holdings: [
      ...pledged,
      held('019501', { impawn_qty: 100, schemeid: 10_011 }),
      held('888880', { bzq_rz_qty: 700, instrfrozen_qty: 20, orderfrozen_qty: 9 }),
    ],
  });
  // Same bond and account as the first pledge but another `kid`, so it is dropped and uses up
  // nothing.
  const elsewhere = { ...pledged[0], kid: 'from another card' };
  // The first bond takes 500 × 0.9 = 450 of the 540, which leaves 90, or 100 of the second bond.
  // Nothing is left for the third, so it has no offer.
  const offers = releaseRows(cache, bond.pledge, [elsewhere, ...pledged]);
  // 540 at a rate of 0.9 are 600 bonds
  expect(offers.map(({ stkcode, qty }) => [stkcode, qty])).toEqual([
    ['019501', 500],
    ['019502', 100],
  ]);
});
