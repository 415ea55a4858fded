/*
 * Keeps the last price of imported rows current while they are on the page. Each security is
 * watched once, however many rows have it, and a quote only marks its rows as due. A timer then
 * writes the prices and reports the rows in slices, so a burst of quotes doesn't redraw thousands
 * of rows at once. Whoever calls this has to dispose the result, which ends the timer and the
 * watches.
 */
import type { QuoteTable, QuoteWatch } from '@ob/trade';
import {
  type Clock,
  type Disposable,
  DisposableStore,
  type ImportRows,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { lastPriceOf } from './ordinary';

/** Milliseconds between two looks at what has changed, and how many rows change at once. */
const REST = 300;
const SLICE = 1000;

export interface PricesHost {
  readonly clock: Pick<Clock, 'after'>;
  readonly quotes: Pick<QuoteTable, 'get' | 'onQuote'>;
  readonly watch: Pick<QuoteWatch, 'add' | 'remove'>;
}

/** Keeps the last prices of imported rows, and with them what the rows come to. */
export function followPrices({ clock, quotes, watch }: PricesHost, rows: ImportRows): Disposable {
  // Rows by security, under the same key of market and code that quotes are looked up with.
  let watched = new Map<string, TradeRow[]>();
  const due = new Set<TradeRow>();
  let telling: Disposable | undefined;
  const end = (key: string) => watch.remove(...partsOf(key));
  const begin = () => {
    const before = watched;
    watched = new Map();
    for (const row of rows.rows) {
      if (!row['market'] || !row['stkcode']) continue;
      const key = `${textOf(row['market'])}:${textOf(row['stkcode'])}`;
      const same = watched.get(key) ?? [];
      watched.set(key, same);
      same.push(row);
    }
    // Only the differences are told to the watch: a security that stays is neither removed nor
    // added again.
    for (const key of watched.keys()) if (!before.has(key)) watch.add(...partsOf(key));
    for (const key of before.keys()) if (!watched.has(key)) end(key);
  };
  const tell = () => {
    // Cleared first, or the next quote would find a timer that has already run and start none.
    telling = undefined;
    // With 2,500 rows due, three looks take 1,000, 1,000 and 500 of them, 300 milliseconds apart.
    const changed = [...due].slice(0, SLICE);
    for (const row of changed) {
      due.delete(row);
      row['lastprice'] = lastPriceOf({ quote: (market, code) => quotes.get(market, code) }, row);
    }
    rows.shown.changed(changed);
    if (due.size) telling = clock.after(REST, tell);
  };
  const own = new DisposableStore();
  own.add(rows.onChange(begin));
  own.add(
    quotes.onQuote(({ market, stkcode }) => {
      const same = watched.get(`${market}:${stkcode}`);
      if (!same) return;
      for (const row of same) due.add(row);
      // A timer that is already running is kept, so steady quotes can't put off the next look.
      telling ??= clock.after(REST, tell);
    }),
  );
  own.add(
    toDisposable(() => {
      telling?.dispose();
      for (const key of watched.keys()) end(key);
    }),
  );
  // Rows may be there already, and onChange tells only of later changes.
  begin();
  return own;
}

const partsOf = (key: string) => key.split(':') as [market: string, stkcode: string];
