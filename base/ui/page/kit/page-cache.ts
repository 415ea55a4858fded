import { useState } from 'react';

const kept = new Map<string, unknown>();

/** State that a component finds again under its key when it comes back, for as long as the page lives. */
export function usePageCache<T>(key: string, start: T): [T, (value: T) => void] {
  const [, draw] = useState<unknown>();
  const value = kept.has(key) ? (kept.get(key) as T) : start;
  return [
    value,
    (next) => {
      kept.set(key, next);
      draw({});
    },
  ];
}
