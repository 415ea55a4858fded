import { host } from '../../host/page/host';

const WATCH = 'isWatchQuote';

/** Users who don't want any have their screens without live quotes. */
export const isWatchingQuotes = (): boolean => host.prefs.getPref(WATCH)[WATCH] !== false;
