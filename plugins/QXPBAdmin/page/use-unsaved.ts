import { AppDispatcher, Events, host } from '@ob/renderer';
import { confirm } from '@ob/ui';
import { useEffect, useEffectEvent } from 'react';

export interface Unsaved {
  /** The user sees the page. */
  readonly isShown: boolean;
  readonly title: string;
  readonly message: string;
  isChanged(): boolean;
  /** He has agreed to lose what he has typed. */
  discard(): void;
}

/** The page whose hook the plugin bar has. */
let asking: object | undefined;

/** Whichever way the user leaves a page with changes that aren't saved, he is asked first. */
export function useUnsaved({ isShown, title, message, isChanged, discard }: Unsaved): void {
  const beforeLeave = useEffectEvent(async () => {
    if (!isChanged()) return true;
    const isLeaving = await confirm({ title, message });
    if (isLeaving) discard();
    return isLeaving;
  });
  useEffect(() => {
    if (!isShown) return;
    const page = {};
    asking = page;
    setHook(() => beforeLeave());
    return () => {
      if (asking === page) setHook(() => true);
    };
  }, [isShown]);
  useEffect(() => {
    const guard = host.wayOut.guard(({ isAgreed }) => isAgreed || beforeLeave());
    return () => guard.dispose();
  }, []);
}

const setHook = (hooks: () => unknown) =>
  AppDispatcher.handlePluginAction({ type: Events.SetBeforeMenuChangeHooks, hooks });
