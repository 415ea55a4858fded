/*
 * Shows the story of one hedge in a side panel, and keeps the state by which that panel opens and
 * fades out. The hedge comes from a dispatched action, not from props, and its id is the key of
 * HedgeStory, so another hedge starts with a fresh story.
 */
import { AppDispatcher, useActions } from '@ob/renderer';
import { ActionTypes, isRecord, systemClock, type TradeRow, textOf } from '@ob/trade';
import { classes, Empty, Icon } from '@ob/ui';
import { useEffect, useState } from 'react';
import { HedgeStory } from './hedge-story';

const FADING = 300;

export interface HedgeTraceProps {
  /** It is on its way out. */
  isClosing: boolean;
  onClose(): void;
}

/** Shows the hedge that the list of hedges names. */
export function HedgeTrace({ isClosing, onClose }: HedgeTraceProps) {
  const [asked, setAsked] = useState<TradeRow>();
  useActions((action) => {
    // An action whose data is no record is passed over, and the hedge shown before stays.
    if (action.type !== ActionTypes.HEDGE_MANAGER_QUERY_PARAMS || !isRecord(action['data'])) return;
    setAsked(action['data']);
  });
  useEffect(() => {
    AppDispatcher.handleViewAction({ type: ActionTypes.HEDGE_DEFAULT_TRACE_DATA });
  }, []);
  return (
    <aside className={classes('tm-section hedge-trace', isClosing && 'close')} aria-label="期现单轨迹">
      <header>
        <b>期现单轨迹</b>
        <i />
        <button type="button" className="tm-icon-button" title="关闭" onClick={onClose}>
          <Icon name="close" size={14} />
        </button>
      </header>
      {asked ? (
        <HedgeStory key={textOf(asked['id'])} uuid={textOf(asked['id'])} projectid={asked['projectid']} />
      ) : (
        <Empty title="没有轨迹" hint="选中一条期现单后，这里显示它的执行过程。" />
      )}
    </aside>
  );
}

/** Open, on its way out for a moment, or closed. */
export function useTrace() {
  const [state, setState] = useState<'open' | 'closing' | 'closed'>('closed');
  useEffect(() => {
    if (state !== 'closing') return;
    const fading = systemClock.after(FADING, () => setState('closed'));
    // Opening again within the 300 ms changes the state and so drops the timer, which would
    // otherwise close the reopened panel.
    return () => fading.dispose();
  }, [state]);
  return {
    isOpen: state !== 'closed',
    isClosing: state === 'closing',
    open: () => setState('open'),
    // Only an open panel fades: a second close while it is fading closes it at once, and a closed
    // one stays closed.
    close: (isAnimated = true) => setState((now) => (now === 'open' && isAnimated ? 'closing' : 'closed')),
  };
}
