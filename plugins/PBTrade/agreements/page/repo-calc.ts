import { CacheStore, firmClock } from '@ob/renderer';
import { createRepoCalc, formatDate } from '@ob/trade';
import { tradeCacheStore } from '../../data/page/trade-data';

/** The business date. */
export const today = () => formatDate('yyyyMMdd', new Date(firmClock.now()));

/** What agreed repos and loans come to, by the window's securities and accounts and the firm's calendar. */
export const repoCalc = createRepoCalc({
  ...{ cache: tradeCacheStore, today },
  calendar: () => CacheStore.data.tradeCalendar,
});
