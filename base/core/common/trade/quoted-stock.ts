import { marketType } from '../vocabulary/codes';
import { AppDispatcher } from '../vocabulary/dispatcher';
import { fixMarket } from '../vocabulary/quote-sub-keys';
import { textOf } from './row';

/** A security as the quote service names it: `market` is "sh", "sz" … */
export interface QuotedStock {
  market: string;
  code: string;
  name: string;
}

export const isSameStock = (one: Omit<QuotedStock, 'name'>, other: Omit<QuotedStock, 'name'>): boolean =>
  one.market === other.market && one.code === other.code;

const { sh, sz, ggt, szgt, NT } = marketType;
const quoted = new Set<string>([sh, sz, ggt, szgt, NT]);

/** A record about a security, or the security itself. */
interface OfStock {
  readonly market?: unknown;
  readonly stkcode?: unknown;
  readonly stkname?: unknown;
  readonly name?: unknown;
}

/** None where its market has no such quotes: futures, funds over the counter. */
export function quotedStock({ market, stkcode, stkname, name }: OfStock = {}): QuotedStock | undefined {
  if (!quoted.has(textOf(market)) || !stkcode) return undefined;
  return { market: fixMarket(textOf(market)), code: textOf(stkcode), name: textOf(stkname ?? name) };
}

/** Its charts and quotes, over whatever the user is doing. */
export function openStockDetail(stock: QuotedStock | undefined): void {
  if (stock) AppDispatcher.handlePluginAction({ type: 'StockQuote:OPEN_STOCK_DETAIL_LAYER', ...stock });
}

/** Opens the security that has the focus. */
export const DETAIL_KEY = 'Alt+Q';
export const isDetailKey = ({ altKey, code }: { altKey: boolean; code: string }) => altKey && code === 'KeyQ';
