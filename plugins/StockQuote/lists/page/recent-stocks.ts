/*
 * Keeps the stocks looked at in the plugin's private storage, newest first and without duplicates.
 */
import { host } from '@ob/renderer';
import { isSameStock, type QuotedStock, recordsIn, textOf } from '@ob/trade';

// The securities that the user has looked at, the last one first.

const STORED = 'StockQuote:recentStocks';
const MOST = 50;

export function recentStocks(): readonly QuotedStock[] {
  const stored = host.privateStorage.getItem(STORED);
  return recordsIn(stored).map(({ market, code, name }) => {
    return { market: textOf(market), code: textOf(code), name: textOf(name) };
  });
}

export function lookedAt(stock: QuotedStock): void {
  // An earlier entry is dropped before the stock goes in front: A, B, C becomes C, A, B after C.
  const others = recentStocks().filter((one) => !isSameStock(one, stock));
  host.privateStorage.setItem(STORED, [stock, ...others].slice(0, MOST));
}
