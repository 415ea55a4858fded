import { CacheStore, firmToday } from '@ob/renderer';
import { createRepoCalc } from '@ob/trade';
import { tradeCacheStore } from '../../data/page/trade-data';

/** The business date. */
export const today = firmToday;

/** What agreed repos and loans come to, by the window's securities and accounts and the firm's calendar. */
export const repoCalc = createRepoCalc({
  ...{ cache: tradeCacheStore, today },
  calendar: () => CacheStore.data.tradeCalendar,
});
