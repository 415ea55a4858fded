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

/** In its user's settings. `business`: those of others are theirs. */
export function keptDoubts(settings: Settings, today: () => unknown, business: string): KeptDoubts {
  const prefix = `Trade::${business}InDoubt::`;
  return {
    has: (about) => settings.getItem(prefix + about) === today(),
    set(about, isDoubtful) {
      // nobody asks for those of other days again
      for (const key of settings.keys())
        if (key.startsWith(prefix) && settings.getItem(key) !== today()) settings.removeItem(key);
      if (isDoubtful) settings.setItem(prefix + about, today());
      else settings.removeItem(prefix + about);
    },
  };
}
