import { useShortcuts } from '@ob/renderer';
import { isHasPopup } from '@ob/ui';

/** Keys of what shows quotes. They rest while a dialog over it, such as an order, waits for an answer. */
export function useQuoteKeys(keys: Readonly<Record<string, () => void>>): void {
  const unlessAsked = (run: () => void) => () => {
    if (!isHasPopup()) run();
  };
  useShortcuts(Object.fromEntries(Object.entries(keys).map(([key, run]) => [key, unlessAsked(run)])));
}
