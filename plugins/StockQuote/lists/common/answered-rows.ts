import type { Disposable } from '@ob/trade';
import type { DataProvider, RowTarget } from './data-provider';
import type { QuoteRow } from './quote-rows';

/** Asks, and goes on asking until it is disposed. Each answer has all rows. */
export type AskRows = (onAnswer: (rows: readonly QuoteRow[]) => void, onFault: (reason: string) => void) => Disposable;

/** A short list that comes whole, in its own order. */
export const answeredRows = (ask: AskRows): DataProvider => ({
  open(target: RowTarget) {
    const asking = ask(
      (rows) => {
        target.fail('');
        target.tell({ offset: 0, rows, total: rows.length });
      },
      (reason) => target.fail(reason),
    );
    return { ask() {}, dispose: () => asking.dispose() };
  },
});
