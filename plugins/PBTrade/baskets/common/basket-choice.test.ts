/*
 * Checks the words in which basketPriceText tells how a basket is priced. The cases are laid over
 * the same kinds of market order and name only what differs: an offset in money or percent, its
 * direction by side, and the market's price.
 */
import { opTypeConst, PriceMode, PriceType, price_diff_type } from '@ob/trade';
import { expect, test } from 'vitest';
import { type BasketValues, basketPriceText } from './basket-choice';

/**
 * The empty priceTypeNT is why the case at the market's price ends in 北:-.
 */
const kinds = { priceTypeSH: PriceType.SHF, priceTypeSZ: PriceType.SZA, priceTypeNT: '' };
const followed = { priceMode: PriceMode.FOLLOW_PRICE, priceType: PriceType.LAST_PRICE, priceDiff: '', mark: '+' };
const moved = { ...followed, priceDiff: '0.02', priceDiffType: price_diff_type.Price };

test.each([
  [followed, '跟盘价 最新价'],
  [{ ...followed, priceDiff: '0.5', mark: '-', priceDiffType: price_diff_type.Ratio }, '跟盘价 最新价 -0.5%'],
  [moved, '跟盘价 最新价 +0.02元'],
  // who buys offers more, and who sells asks less
  [{ ...moved, opType: opTypeConst.Sale }, '跟盘价 最新价 -0.02元'],
  [{ ...moved, opType: opTypeConst.MarginSale, mark: '-' }, '跟盘价 最新价 +0.02元'],
  [{ ...moved, opType: opTypeConst.Transfer }, '跟盘价 最新价 买入+0.02元 卖出-0.02元'],
  // an offset that was typed before says nothing of it
  [
    { ...followed, priceMode: PriceMode.MARKET_PRICE, priceDiff: '0.02' },
    '市价 沪:五档即成剩撤 深:对手方最优价格 北:-',
  ],
])('who orders a basket reads how its securities are priced: %#', (values, told) => {
  expect(basketPriceText({ ...kinds, ...values } as BasketValues)).toBe(told);
});
