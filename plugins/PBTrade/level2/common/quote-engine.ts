import type { Clock, Disposable, Level2Hub, Level2Status, QuoteEngine, SubInfo } from '@ob/trade';
import { GOOD, statusOf } from './faults';

export interface QuoteEngineHost {
  readonly clock: Pick<Clock, 'every'>;
  /** The exchange collects orders for its opening price: meanwhile the exchanges' feed tells books without prices. */
  isOpeningAuction(market: string): boolean;
}

const NO_QUOTES: Level2Status = { errno: 404, errmsg: '没有行情' };
const LOOK = 1000;

/**
 * The hub as an engine of ordinary quotes, for order forms above all: while what comes may be old, or says nothing, they get
 * nothing, and another engine takes over.
 */
export function quoteEngineOf(hub: Level2Hub, host: QuoteEngineHost): QuoteEngine & { unSubAll(): void } {
  const looking = new Map<string, Disposable>();
  const leave = (subId: string) => {
    looking.get(subId)?.dispose();
    looking.delete(subId);
  };
  return {
    async sub({ code, market, type, sourceType }: SubInfo, onData, onStatus) {
      let [source, told] = ['', 0];
      let status = GOOD;
      /** Says how it stands when that has changed. */
      const look = (next = status) => {
        status = next;
        const isEmpty = !status.errno && source === 'ama' && host.isOpeningAuction(market);
        const now = isEmpty ? statusOf('auction') : status;
        if (now.errno === told) return;
        told = now.errno;
        onStatus({ ...now });
      };
      const subscribed = await hub.sub(
        { code, market, type: type as 'order', ...(typeof sourceType === 'string' && { sourceType }) },
        (message) => {
          if (message.type === 'noExist') return look(NO_QUOTES);
          look();
          if (!told) onData({ ...message });
        },
        look,
      );
      source = subscribed.type;
      if (subscribed.subId && source === 'ama')
        looking.set(
          subscribed.subId,
          host.clock.every(LOOK, () => look()),
        );
      return { ...subscribed };
    },
    unsub(subId) {
      leave(subId);
      return hub.unsub(subId);
    },
    unSubAll() {
      for (const subId of [...looking.keys()]) leave(subId);
      hub.unSubAll();
    },
  };
}
