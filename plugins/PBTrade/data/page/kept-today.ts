import { host, serverClock } from '@ob/renderer';
import { isRecord, type TradeRow } from '@ob/trade';
import type { DayStore } from '../common/kept-orders';

// What the next page has to know of this day, in its user's settings: after a logout, a reload or a crash nobody else tells it.

export const keepToday = (key: string, what: object): void =>
  host.privateStorage.setItem(key, { day: serverClock.dayToKeep, ...what });

/** Nothing of another day. What is forgotten before the firm has told which one it has would be ordered once more. */
export function keptToday(key: string): TradeRow | undefined {
  const kept = host.privateStorage.getItem(key);
  return isRecord(kept) && serverClock.mayBeToday(kept['day']) ? kept : undefined;
}

export const dayStore: DayStore = {
  keys: () => host.privateStorage.keys(),
  ...{ keep: keepToday, kept: keptToday },
  remove: (key) => host.privateStorage.removeItem(key),
};
