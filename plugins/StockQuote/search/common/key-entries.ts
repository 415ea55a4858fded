import { isRecord, LangUtil, type QuotedStock, recordsIn, textOf } from '@ob/trade';

// What the search box finds: securities by their codes, names and initials, and indicators by what they are called.

export interface KeyEntry extends QuotedStock {
  /** What it is. */
  market_zh: string;
  /** "STOCK", or the kind of an indicator. */
  type: string | number;
}

/** As the quote service tells them. */
interface FoundStock extends QuotedStock {
  readonly type1?: unknown;
  readonly type2?: unknown;
}

interface Indicator {
  readonly type: number;
  readonly label: string;
  readonly name: string;
}

export const INDICATOR = 'ZB';
const STOCK = 'STOCK';
const EXPERT = 2;
const MOST = 9;
const MOST_KEPT = 8;
const { Lang } = LangUtil;

const kinds: Readonly<Record<string, string>> = { 9: 'Sector', 11: 'Fund', 12: 'Bond', 13: 'Index' };
const shares: Readonly<Record<string, string>> = {
  ...{ '1001sh': 'ShAStock_JC', '1001sz': 'SzAStock_JC', '1002sh': 'ShBStock_JC', '1002sz': 'SzBStock_JC' },
};
const connected: Readonly<Record<string, string>> = { ggt: 'SC_SHGT', szgt: 'SC_SZGT' };

function kindOf({ market, type1, type2 }: FoundStock): string {
  const share = textOf(type1) === '10' ? shares[`${textOf(type2)}${market}`] : undefined;
  const key = connected[market] ?? share ?? kinds[textOf(type1)];
  return key ? Lang(key) : '';
}

export const stockEntry = (stock: FoundStock): KeyEntry => {
  const { market, code, name } = stock;
  return { market, code, name, market_zh: kindOf(stock), type: STOCK };
};

export const isStock = ({ market }: KeyEntry) => market !== INDICATOR;

/** Indicators that begin so come first. */
export function entriesFor(text: string, stocks: readonly FoundStock[], indicators: readonly Indicator[]): KeyEntry[] {
  const known = indicators
    .filter(({ label }) => text && label.startsWith(text))
    .map(({ type, label, name }): KeyEntry => {
      return { market: INDICATOR, code: label, name, market_zh: Lang(type === EXPERT ? 'EXPZB' : INDICATOR), type };
    });
  // without a market there are no quotes
  const quoted = stocks.filter(({ market }) => market);
  return [...known, ...quoted.slice(0, MOST).map(stockEntry)].slice(0, MOST);
}

/** The last securities that were opened, the latest first. */
export function withEntry(history: readonly KeyEntry[], entry: KeyEntry): KeyEntry[] {
  const others = history.filter(({ market, code }) => market !== entry.market || code !== entry.code);
  return [entry, ...others].slice(0, MOST_KEPT);
}

export function historyOf(stored: unknown): KeyEntry[] {
  const list = isRecord(stored) ? recordsIn(stored['list']) : [];
  return list.map(({ market, code, name, market_zh }) => ({
    ...{ market: textOf(market), code: textOf(code), name: textOf(name), market_zh: textOf(market_zh), type: STOCK },
  }));
}
