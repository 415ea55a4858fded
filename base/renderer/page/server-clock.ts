import { type Clock, systemClock } from '../../core/common/clock';
import { formatDate } from '../../core/common/date';
import { ServerClock } from '../../core/common/server-clock';

/** What the status bar shows, and what decides whether something of the firm's is still new. */
export const serverClock = new ServerClock(systemClock);

/** For rules about days and times of trading: its times of day are the firm's. */
export const firmClock: Clock = { ...systemClock, now: () => serverClock.now().getTime() };

/** The firm's day, as its records have it: 20260610. */
export const firmToday = (): string => formatDate('yyyyMMdd', serverClock.now());
