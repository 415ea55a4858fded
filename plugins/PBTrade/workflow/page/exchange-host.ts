/*
 * Binds the host interface to the page's trade cache and system clock, looking instructions up by
 * stringified key.
 */
import { storeEvent, systemClock } from '@ob/trade';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { ExchangeHost } from '../common/thrown-out';

export const exchangeHost: ExchangeHost = {
  clock: systemClock,
  record: (kid) => tradeCacheStore.getInstr(String(kid)),
  onInstrs: (listener) => tradeCacheStore.on(storeEvent.CalcInstrChange, listener),
};
