/*
 * Checks that `quoteOfBook` scales a snapshot's raw numbers by its bases, and leaves out an
 * average that can't be a price.
 */
import { expect, it } from 'vitest';
import { quoteOfBook } from './book-quote';

it('makes a quote in yuan and shares, with the figures that follow from its price', () => {
  const body = {
    ...{ TradePx: 10_500_000, PrevClosePx: 10_000_000, TotalVolumeTrade: 20_000, TotalValueTrade: 206_000 },
    ...{ bidPrice: [10_490_000], bidOrderQty: [30_000], offerPrice: [] },
  };
  // 206,000 hundredths are 2060 yuan, and 2060 / 200 shares give 10.3. Levels that the book lacks
  // read 0.
  expect(quoteOfBook('0', '000001', { priceBase: 1_000_000, numBase: 100, body })).toMatchObject({
    ...{ lastprice: 10.5, closeprice: 10, roc: '5.00%', volume: 200, amount: 2060, avgprice: 10.3 },
    ...{ buyprice1: 10.49, buyvolume1: 300, buyprice2: 0, saleprice1: 0 },
  });
});

it('takes no money for ten bonds for the price of one', () => {
  const body = { TradePx: 1_234_000, TotalVolumeTrade: 20, TotalValueTrade: 2_460_000 };
  const quote = quoteOfBook('1', '113050', { priceBase: 10_000, numBase: 1, body });
  expect(quote).toMatchObject({ lastprice: 123.4, volume: 20, amount: 24_600 });
  // 24,600 / 20 is 1230, more than five times 123.4, so no average is given.
  expect(quote).not.toHaveProperty('avgprice');
});
