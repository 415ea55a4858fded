/*
 * Checks that a search finds a futures contract once, whether it is known as a security alone or
 * in the list of futures as well. The test fills the mocked market cache before it searches.
 */
import { expect, test, vi } from 'vitest';
import { Finder } from '../../../backend/common/base-info/finder';
import { recordOf, Stock, type StockOption } from '../../../backend/common/base-info/records';
import { SecurityMap } from '../../../backend/common/base-info/security-map';
import { systemClock } from '../../../core/common/clock';
import { FuturesContractInfo } from '../../../core/common/trade/futures';
import { stockSearchOf } from './stock-input';

/**
 * Hoisted because `vi.mock` runs before the imports, and its factory needs this object by then.
 */
const cache = vi.hoisted(() => ({}) as Record<string, unknown>);
vi.mock('../../../renderer/page/market', () => ({ CacheStore: cache }));

// Once `futuresInfo` holds the contract, the search drops the one among the securities and takes
// the other, so the count stays 1.
test('contracts of futures are found once, also by a view, which knows them as securities alone', () => {
  const contract = { market: 'F', stkcode: 'IF2606', name: 'IF2606', spellid: 'IF2606', stktype: 'F' };
  const stockInfo = new SecurityMap<Stock>();
  const futuresInfo = new SecurityMap<FuturesContractInfo>();
  const stocks = new Finder(stockInfo, systemClock);
  const searchStocks = stocks.find.bind(stocks);
  Object.assign(cache, { stockInfo, futuresInfo, searchStocks, stockOption: new SecurityMap<StockOption>() });
  const found = () => stockSearchOf({ stockSetType: 'all' })('if26');
  stockInfo.put([recordOf(Stock, contract)]);
  expect(found()).toHaveLength(1);
  futuresInfo.put([new FuturesContractInfo(contract)]);
  expect(found()).toHaveLength(1);
});
