/*
 * Checks the step tables and the wording of hedges against fixed results. The helpers `terms` and
 * `leg` spread a case's changes over a plain base, so a row names just what matters to it. The
 * step cases hand the rule from `calcSplitRules` on to `displaySplitRules`; the others compare
 * finished sentences.
 */
import { expect, test } from 'vitest';
import { calcSplitRules, displaySplitRules } from './hedge-split';
import { getHedgeModeBasisTips, type HedgeTerms, hedgeMonitorTexts, type StockLegTexts } from './hedge-texts';

const terms = (change: Partial<HedgeTerms>): HedgeTerms => ({
  ...{ priority: '0', stkUnit: '1', stkQty: '40', ftQty: '2', isBasis: false, basis: '', symbol: '0' },
  ...change,
});
/**
 * With `later` the futures go first, so its steps are counted in what the shares are told in, not
 * in lots.
 */
const [first, later, together] = ['0', '1', '2'];
const [basket, rate, money] = ['0', '1', '2'];

// In the first row 40% a step needs three steps to reach 100%; the first two bring 2 lots each and
// the last takes the 6 left of 10. With futures first, 4 lots at 2 a step leave room for two
// steps, so the second takes 70%.
test.each<[string, Partial<HedgeTerms>, lots: number, stockNum: number, number[]]>([
  ['lots for each part of the shares', { stkUnit: rate, stkQty: 40 }, 10, 0, [2, 2, 6]],
  ['lots for each sum of shares', { stkUnit: money, stkQty: 5 }, 9, 0, [2, 2, 2, 2, 1]],
  ['parts of the shares for each lots', { priority: later, stkQty: 30 }, 10, 0, [30, 30, 30, 10]],
  ['few lots: the last step takes the rest', { priority: later, stkQty: 30 }, 4, 0, [30, 70]],
  ['baskets for each lots', { priority: later, stkUnit: basket, stkQty: 3 }, 10, 10, [3, 3, 3, 1]],
  ['no steps where both go out together', { priority: together }, 10, 10, []],
  ['no steps of nothing', { ftQty: '' }, 10, 10, []],
])('%s', (_name, change, lots, stockNum, expected) => {
  const rule = calcSplitRules({ terms: terms({ priority: first, ...change }), stockNum, lots });
  expect(rule.map(([, quantity]) => quantity)).toEqual(expected);
  const table = displaySplitRules(rule, '手');
  // The first row of the table is its heading, and steps count from 1.
  expect(table.slice(1)).toEqual(expected.map((quantity, index) => [`${index + 1}`, `${quantity}手`]));
});

const leg = (change: Partial<StockLegTexts>): StockLegTexts => ({
  ...{ priceMode: '3', priceType: 'M', priceTypeSH: 'f', priceTypeSZ: 'a', priceDiffType: '0', priceDiff: 0 },
  ...{ mark: '+', templetType: 'basket', ...change },
});

// -0.5 reads as 0.5 because the words already tell the way; a market price shows no offset even
// when one is given.
test.each([
  [leg({ priceDiff: -0.5, priceDiffType: '1', mark: '-' }), /^跟盘价 最新价 反方向偏移0\.5%$/],
  [leg({ priceDiff: 0.02 }), /^跟盘价 最新价 同方向偏移0\.02元$/],
  [leg({ priceMode: '1', priceDiff: 0.5 }), /^市价 [^偏]+$/],
])('prices in words', (given, text) => {
  expect(hedgeMonitorTexts.getStockPriceStr(given)).toMatch(text);
});

test('the terms in sentences', () => {
  const told = getHedgeModeBasisTips(terms({ priority: later, isBasis: true, basis: '-3.5', symbol: '1' }), 'IF2601');
  expect(told).toEqual({
    priority: '先期后现',
    basisTips: '合约名称IF2601的期现差值≤-3.5时，进行期现单下单。',
    strategyTips: '当期货成交达到2手时，触发现货下单40%。',
  });
});
