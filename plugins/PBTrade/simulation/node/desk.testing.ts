import { formatDate, isRecord, storeEvent, type TradeRow, textOf } from '@ob/trade';
import { type DayStore, KeptOrders } from '../../data/common/kept-orders';
import { TraceStage } from '../../data/common/trace-marks';
import type { World } from './world.testing';

/** What the firm calls the day. */
const dayOf = (world: World) => formatDate('yyyyMMdd', new Date(world.clock.now()));

/** What a user's pages leave for the next one, on a disk that keeps it. */
export function userStore(world: World): DayStore {
  const kept = new Map<string, string>();
  return {
    keys: () => [...kept.keys()],
    keep: (key, what) => void kept.set(key, JSON.stringify({ day: dayOf(world), ...what })),
    kept(key) {
      const what: unknown = JSON.parse(kept.get(key) ?? 'null');
      return isRecord(what) && what['day'] === dayOf(world) ? what : undefined;
    },
    remove: (key) => void kept.delete(key),
  };
}

export type Desk = Awaited<ReturnType<typeof openDesk>>;

/** The trading page of a user who has just logged in, with what every page of his has. */
export async function openDesk(
  world: World,
  store: DayStore,
  account = '100001',
  post?: string,
  next: { person?: number } = {},
) {
  const window = await world.firm.open(account, post, next);
  const { cache, requests } = window;
  const told: string[] = [];
  const tellTrouble = (text: string) => {
    told.push(text);
    world.tell(`told: ${text}`);
  };
  cache.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) => {
    for (const row of rows) requests.trace.mark(TraceStage.pushed, row);
  });
  for (const row of cache.getInstr().values()) requests.trace.mark(TraceStage.pushed, row);
  const kept = new KeptOrders({ clock: world.clock, cache, store, recent: requests.recent, tellTrouble });
  const keeping = kept.start();
  kept.takeOver();
  return {
    ...window,
    ...{ kept, told, tellTrouble },
    /** What the notice centre says of trades. */
    notices: () => window.notices.map(({ message }) => textOf(message['msgcontent'])),
    /** `isSudden`: the page dies, and can keep nothing any more. */
    close(isSudden = false) {
      if (!isSudden) kept.keep(true);
      keeping.dispose();
      window.line.close();
    },
  };
}
