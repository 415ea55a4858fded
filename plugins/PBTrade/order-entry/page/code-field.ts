import { useShortcuts, useTypedInto } from '@ob/renderer';
import { useEffect, useEffectEvent } from 'react';

/** Where the hands go from the page's places, as their captions say; on to the lists with `LISTS_KEY`. */
export const CODE_KEY = 'Alt+1';
export const ACCOUNTS_KEY = 'Alt+2';
export const STOCK_FIELD = '[data-field=stock] input';

/**
 * The code field has the focus where nothing else needs it: when its page or its form opens, and as soon as digits are
 * typed that no other field is meant to get. `isWaited`: not when the page opens, for Enter there would do more than go on.
 */
export function useCodeField(
  find: () => HTMLInputElement | null | undefined,
  isShown: boolean,
  isWaited?: () => boolean,
): void {
  const focus = useEffectEvent(() => {
    const field = find();
    field?.focus();
    field?.select();
  });
  const open = useEffectEvent(() => {
    // who goes along the tabs by keys is still on his way
    if (!isWaited?.() && !document.activeElement?.matches(':focus-visible')) focus();
  });
  useShortcuts(isShown ? { [CODE_KEY]: focus } : {});
  useEffect(() => {
    if (isShown) open();
  }, [isShown]);
  useTypedInto(focus, isShown);
}
