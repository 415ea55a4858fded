import { useEffect, useEffectEvent } from 'react';
import { type Action, AppDispatcher } from '../common/vocabulary/dispatcher';

/** Hears the application's actions while the component is shown, each after the store that sent it has finished. */
export function useActions(handle: (action: Action) => void): void {
  const hear = useEffectEvent(handle);
  useEffect(() => {
    let shown = true;
    const registration = AppDispatcher.register(({ action }) => {
      setTimeout(() => {
        if (shown) hear(action);
      });
    });
    return () => {
      shown = false;
      registration.dispose();
    };
  }, []);
}
