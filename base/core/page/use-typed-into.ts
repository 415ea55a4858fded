import { useEffect, useEffectEvent } from 'react';
import { isTextField } from './shortcuts';

/** One for all: another one would have it listened for anew with every drawing. */
const FIGURES = /^\d$/;

/** A figure that no field is meant to get goes into one: `focus` gives it the focus, and the key follows. `keys`: others too. */
export function useTypedInto(focus: () => void, isHeard: boolean, keys = FIGURES): void {
  const go = useEffectEvent(focus);
  useEffect(() => {
    if (!isHeard) return;
    const typed = (event: KeyboardEvent) => {
      const { key, ctrlKey, altKey, metaKey, isComposing, defaultPrevented, target } = event;
      if (!keys.test(key) || ctrlKey || altKey || metaKey || isComposing || defaultPrevented) return;
      if (!isTextField(target) && !(target as Element).closest('dialog, select')) go();
    };
    addEventListener('keydown', typed);
    return () => removeEventListener('keydown', typed);
  }, [isHeard, keys]);
}
