/*
 * Checks what constituentRow makes of one constituent and what panelDataOf adds up over several. A
 * table of cases changes a common base of constituent, settings and knowledge, one or two things
 * at a time, and compares just the fields that the case is about. The last test puts four such
 * rows together, each counting towards other figures.
 */
import type { CachedQuote, Stock, TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { type ConstituentKnowledge, constituentRow, type PanelSettings, panelDataOf } from './constituents';

/**
 * Two units of a constituent with 300 shares each make 600 needed. Way A takes the first price of
 * the other side: 10.01 to buy, 9.99 to sell.
 */
const settings: PanelSettings = {
  ...{ count: '2', isSellByAvailableCount: false, isNoBuyOnLimitDown: false, isNoSellOnLimitUp: true },
  ...{ isUseInventory: false, isUsePriceLimit: true, priceRange: '2', buyType: 'A', buyFloat: '0' },
  ...{ sellType: 'A', sellFloat: '0' },
};
/**
 * The second selling price, 10.5, lies beyond 2 percent above the last price, 10.2, yet within the
 * day's limit of 10.78. So way B shows which of the bounds is at work.
 */
const quote = {
  ...{ market: '1', stkcode: '600000', lastprice: 10, closeprice: 9.8, maxrisevalue: 10.78, maxdownvalue: 8.82 },
  ...{ saleprice1: 10.01, buyprice1: 9.99, saleprice2: 10.5 },
} as CachedQuote;
const stock = { buyunit: 100, minbuyqty: 100, precision: 2, isSTI: () => false } as Stock;

/**
 * Bought share by share, but at least 200: 75 shares for each of two units are 150, and 200 are
 * bought.
 */
const star = { ...stock, buyunit: 1, minbuyqty: 200, isSTI: () => true } as Stock;
const sellable = (enable_sell: number) => ({ stock: star, held: { enable_amount: 0, enable_sell } });

/**
 * What a case doesn't name stays as in the base, where nothing is held and nothing is set for the
 * constituent itself.
 */
const rowOf = (
  constituent: TradeRow = {},
  own: Partial<PanelSettings> = {},
  known: Partial<ConstituentKnowledge> = {},
) =>
  constituentRow(
    { market: '1', stkcode: '600000', stkname: '浦江', amount: '300', replaceflag: '1', ...constituent },
    { ...settings, ...own },
    { stock, quote, held: undefined, setting: {}, rate: 1, ...known },
  );
const quoted = (change: object) => ({ quote: { ...quote, ...change } as CachedQuote });
/**
 * With these, 600 less 250 leaves 350 to buy, which is rounded up to four lots, 400. A sale bound
 * by what is there stops at 180, not rounded to lots.
 */
const held = { enable_amount: 250, enable_sell: 180 };

// Each case has its name, the arguments of rowOf and the fields to compare.
it.each<[string, Parameters<typeof rowOf>, TradeRow]>([
  ['so many units, at the first price of the other side', [], { buyPrice: 10.01, buyAmount: 600, buyMoney: 6006 }],
  ['no further from the last price than the user allows', [{}, { buyType: 'B' }], { buyPrice: 10.2 }],
  ['unless he sets no limit', [{}, { buyType: 'B', isUsePriceLimit: false }], { buyPrice: 10.5 }],
  ['the limits of the day hold always', [{}, { buyFloat: '5', isUsePriceLimit: false }], { buyPrice: 10.78 }],
  ['a constituent has a price way of its own', [{}, {}, { setting: { sellType: 'M' } }], { sellPrice: 10 }],
  [
    'a locked one is left out on that side',
    [{}, {}, { setting: { lockBuy: true } }],
    { buyAmount: 0, sellAmount: 600 },
  ],
  ['what is there isn’t bought, in whole lots', [{}, { isUseInventory: true }, { held }], { buyAmount: 400 }],
  ['no more is sold than can be', [{}, { isSellByAvailableCount: true }, { held }], { sellAmount: 180 }],
  ['as few as are there go out, of the STAR market too', [{ amount: '75' }, {}, sellable(150)], { sellAmount: 150 }],
  ['but no fewer than the exchange takes', [{ amount: '75' }, {}, sellable(1000)], { buyAmount: 200, sellAmount: 200 }],
  ['at the upper limit nothing is sold', [{}, {}, quoted({ lastprice: 10.78 })], { state: '涨停', sellAmount: 0 }],
  [
    'at the lower limit nothing is bought where the user wants it so',
    [{}, { isNoBuyOnLimitDown: true }, quoted({ lastprice: 8.82 })],
    { state: '跌停', buyAmount: 0, sellAmount: 600 },
  ],
  ['a suspended one isn’t traded', [{}, {}, quoted({ stop: 1 })], { state: '停牌', buyAmount: 0, sellAmount: 0 }],
  [
    'what must be paid in money isn’t bought',
    [{ replaceflag: '2', applyreplaceamt: '1500.5' }],
    { buyAmount: 0, sellAmount: 0, mustReplaceAmount: 3001 },
  ],
  [
    'without a price it is still wanted',
    [{}, {}, { quote: undefined }],
    { state: '无行情', buyPrice: 0, buyAmount: 600 },
  ],
  ['money is yuan, whatever the price is in', [{}, {}, { rate: 0.9 }], { buyPrice: 10.01, buyMoney: 5405.4 }],
])('%s', (_what, given, expected) => {
  expect(rowOf(...given)).toMatchObject(expected);
});

it('adds up what is bought and sold, and what can’t be', () => {
  // The first two are bought, the first alone is sold: the second is at its upper limit, the third
  // suspended, the fourth paid in money.
  const rows = [
    rowOf(),
    rowOf({}, {}, quoted({ lastprice: 10.78 })),
    rowOf({}, {}, quoted({ stop: 1 })),
    rowOf({ replaceflag: '2', applyreplaceamt: '100' }),
  ];
  // Bought are 2 × 6006, sold 600 × 9.99. The limit and suspension figures use the last price: 600
  // × 10.78 is 6468, 600 × 10 is 6000. The money instead of shares is 100 for each of two units.
  expect(panelDataOf(rows)).toEqual({
    ...{ buyMoney: 12012, buyCount: 2, sellMoney: 5994, sellCount: 1 },
    ...{ limitUpMarketValue: 6468, limitDownMarketValue: 0, stopMarketValue: 6000, replaceMarketValue: 200 },
  });
  expect(Object.values(panelDataOf([])).every((figure) => figure === 0)).toBe(true);
});
