/*
 * Connects the lists to the quote service, by a live quote for a single stock or by a request that
 * is answered on a channel of its own. Answers and faults go to separate callbacks, and whoever
 * asks gets something to dispose of when the list no longer needs it.
 */
import { quoteLine, StockRealtime } from '@ob/renderer';
import { type Disposable, isRecord, recordsIn, textOf } from '@ob/trade';
import type { WatchQuote } from '../common/followed-quotes';
import type { QuoteRow } from '../common/quote-rows';
import type { AskRanking } from '../common/ranked-rows';

// What lists ask the quote service for.

export const watchQuote: WatchQuote = (stock, onQuote, onFault) => {
  const live = new StockRealtime();
  live.onUpdate((quote) => !Array.isArray(quote) && onQuote(quote));
  live.onFailure((error) => error && onFault(error.text));
  live.set(stock.market, stock.code);
  return live;
};

/** Rankings are asked for again by the worker of quotes, as long as somebody follows them. */
export const askRanking: AskRanking = (query, onAnswer, onFault) =>
  follow('rank', { type: '903', rankType: 1, ...query }, onFault, ({ data, total }) => {
    // A total that is missing or no number counts as 0, while "120" becomes 120.
    onAnswer({ rows: recordsIn(data), total: Number(total) || 0 });
  });

/** The shares that were listed last. */
export const askNewStocks = (onAnswer: (rows: readonly QuoteRow[]) => void, onFault: (reason: string) => void) =>
  follow('risefall', { subcmd: 3, subscribe: true }, onFault, ({ data }) => onAnswer(recordsIn(data)));

function follow(
  kind: string,
  query: object,
  onFault: (reason: string) => void,
  onAnswer: (answer: Readonly<Record<string, unknown>>) => void,
): Disposable {
  // The id is part of the response channel's name, so two requests of the same kind don't get each
  // other's answers.
  const id = crypto.randomUUID();
  const listening = quoteLine.on(`${kind}-response-${id}`, (answer) => {
    if (!isRecord(answer)) return;
    const { error } = answer;
    if (isRecord(error)) onFault(textOf(error['text']));
    else onAnswer(answer);
  });
  // Sent only after the listener is in place, so that no answer can come before it.
  quoteLine.send(`${kind}-request`, JSON.stringify({ id, ...query }));
  return {
    dispose() {
      listening.dispose();
      quoteLine.send('sdk-destroy', JSON.stringify({ id }));
    },
  };
}
