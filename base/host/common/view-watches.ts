import { isLasting, type QuoteLine } from '../../backend/common/quote/quote-line';
import { safeJSONParse } from '../../core/common/json';
import { toDisposable } from '../../core/common/lifecycle';
import type { WindowEvents } from './view-events';
import type { PartAnswer } from './view-held';
import type { ViewMessenger } from './view-messages';

// What a view says to the quote worker of its window, and what it hears from it.

const SAY = 'base.quote.say';
type Talk = Pick<QuoteLine, 'send' | 'on'>;

export function talkByWindow(line: Pick<ViewMessenger, 'postMessage'>, events: WindowEvents): Talk {
  return {
    send: (type, payload) => line.postMessage({ topic: SAY, payload: { type, payload } }),
    on: (type, listener) => events.on('quotes', type, listener),
  };
}

/** The window's end. The watches of a page that is gone end too. */
export function answersToWatchers(quotes: Talk): Record<string, PartAnswer> {
  return {
    [SAY](said, held) {
      const { type, payload } = said as { type: string; payload: unknown };
      quotes.send(type, payload);
      const { id } = Object(safeJSONParse(String(payload))) as { id?: string };
      const end = () => quotes.send('sdk-destroy', JSON.stringify({ id }));
      if (id && type.endsWith('-request') && isLasting(type, payload)) held.hold(id, toDisposable(end));
      if (id && type === 'sdk-destroy') held.forget(id);
    },
  };
}
