import { firmToday, host } from '@ob/renderer';
import { isRecord, type TradeRow } from '@ob/trade';
import type { DayStore } from '../common/kept-orders';

// What the next page has to know of this day, in its user's settings: after a logout, a reload or a crash nobody else tells it.

export const keepToday = (key: string, what: object): void =>
  host.privateStorage.setItem(key, { day: firmToday(), ...what });

/** Nothing of another day. */
export function keptToday(key: string): TradeRow | undefined {
  const kept = host.privateStorage.getItem(key);
  return isRecord(kept) && kept['day'] === firmToday() ? kept : undefined;
}

export const dayStore: DayStore = {
  keys: () => host.privateStorage.keys(),
  ...{ keep: keepToday, kept: keptToday },
  remove: (key) => host.privateStorage.removeItem(key),
};
