/*
 * Counts the open dialogs of each view from the messages that views send, and tells whether a view
 * shown here has one.
 */
import { useEffect, useReducer, useState } from 'react';
import type { ViewManager } from '../../../host/common/view-manager';
import { baseTopics } from '../../../host/common/view-messages';

/** Whether a view on show has a dialog: it darkens its own page, and the window what lies around. */
export function useViewMask(views: ViewManager): boolean {
  // One map for the life of the component. It is changed in place, which React doesn't notice,
  // hence the calls of `draw`.
  const [dialogs] = useState(() => new Map<number, number>());
  const [, draw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const change = (viewId: number, count: number) => {
      // A hide without a show stays at 0 and not -1, so the next show still counts as 1.
      dialogs.set(viewId, Math.max(0, (dialogs.get(viewId) ?? 0) + count));
      draw();
    };
    const listening = [
      views.answer(baseTopics.maskShow, (_payload, { vmc }) => change(vmc.viewId, 1)),
      views.answer(baseTopics.maskHide, (_payload, { vmc }) => change(vmc.viewId, -1)),
      views.onPageLeft((viewId) => {
        // A page that has left can't report its dialogs closed, so its count goes with it.
        if (dialogs.delete(viewId)) draw();
      }),
      views.onChange(draw),
    ];
    return () => {
      for (const one of listening) one.dispose();
    };
  }, [views, dialogs]);
  return views.shownHere().some(([viewId]) => dialogs.get(viewId));
}
