import type { QuoteEngine, SubInfo } from '@ob/trade';
import type { Level2Hub } from './types';

const NO_QUOTES = { errno: 404, errmsg: '没有行情' };

/**
 * The hub as an engine of ordinary quotes, for order forms above all: while what comes may be old they get nothing, and
 * another engine takes over.
 */
export function quoteEngineOf(hub: Level2Hub): QuoteEngine & { unSubAll(): void } {
  return {
    async sub({ code, market, type, sourceType }: SubInfo, onData, onStatus) {
      let isOld = false;
      const subscribed = await hub.sub(
        { code, market, type: type as 'order', ...(typeof sourceType === 'string' && { sourceType }) },
        (message) => {
          if (message.type === 'noExist') onStatus(NO_QUOTES);
          else if (!isOld) onData({ ...message });
        },
        (status) => {
          isOld = status.errno !== 0;
          onStatus({ ...status });
        },
      );
      return { ...subscribed };
    },
    unsub: (subId) => hub.unsub(subId),
    unSubAll: () => hub.unSubAll(),
  };
}
