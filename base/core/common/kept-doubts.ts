interface Settings {
  keys(): readonly string[];
  getItem(key: string): unknown;
  setItem(key: string, value: unknown): void;
  removeItem(key: string): void;
}

/** What may have been done today though nobody has answered, for the next page: who logs in again to see it has heard of it nowhere else. */
export interface KeptDoubts {
  has(about: string): boolean;
  set(about: string, isDoubtful: boolean): void;
}

/** In its user's settings. `business`: those of others are theirs. `mayBeToday`: which day it is may not be known yet. */
export function keptDoubts(
  settings: Settings,
  today: () => unknown,
  business: string,
  mayBeToday = (day: unknown) => day === today(),
): KeptDoubts {
  const prefix = `Trade::${business}InDoubt::`;
  let cleared: unknown;
  return {
    has: (about) => mayBeToday(settings.getItem(prefix + about)),
    set(about, isDoubtful) {
      const day = today();
      // nobody asks for those of other days again; of a sheet that has no answer thousands are told at once
      if (cleared !== day)
        for (const key of settings.keys())
          if (key.startsWith(prefix) && !mayBeToday(settings.getItem(key))) settings.removeItem(key);
      cleared = day;
      if (isDoubtful) settings.setItem(prefix + about, day);
      else settings.removeItem(prefix + about);
    },
  };
}
