import { type ReactNode, useLayoutEffect, useReducer } from 'react';
import type { Event } from '../../../core/common/lifecycle';

/** A part of a component that is drawn again by itself, without its owner taking it for new props. */
export function Live({ on, children }: { on: Event<void>; children: () => ReactNode }): ReactNode {
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  useLayoutEffect(() => {
    const listening = on(drawAgain);
    return () => listening.dispose();
  }, [on]);
  return children();
}
