import type { MoneyHost } from './secret-request';

interface Settings {
  keys(): readonly string[];
  getItem(key: string): unknown;
  setItem(key: string, value: unknown): void;
  removeItem(key: string): void;
}

const DOUBT = 'Trade::MoneyInDoubt::';

/** Money that may have moved today, in its user's settings. */
export const keptDoubts = (settings: Settings, today: () => unknown): MoneyHost['kept'] => ({
  has: (about) => settings.getItem(DOUBT + about) === today(),
  set(about, isDoubtful) {
    // nobody asks for those of other days again
    for (const key of settings.keys())
      if (key.startsWith(DOUBT) && settings.getItem(key) !== today()) settings.removeItem(key);
    if (isDoubtful) settings.setItem(DOUBT + about, today());
    else settings.removeItem(DOUBT + about);
  },
});
