import { useEffect, useEffectEvent } from 'react';
import { viewApi } from '../../page/stores';

/** Tells whether anybody can look at a tab: it is open, and the window isn't behind another page. */
export function useSeen(isOpen: boolean, see: (isSeen: boolean) => void): void {
  const tell = useEffectEvent(see);
  useEffect(() => {
    if (!isOpen) return;
    tell(true);
    const listening = [viewApi.onShow(() => tell(true)), viewApi.onHide(() => tell(false))];
    return () => {
      for (const one of listening) one.dispose();
      tell(false);
    };
  }, [isOpen]);
}
