import { AppDispatcher, useActions } from '@ob/renderer';
import { ActionTypes, isRecord, PB_LBM, storeEvent, systemClock, type TradeRow, textOf, throttle } from '@ob/trade';
import { classes, Empty, Icon } from '@ob/ui';
import { useEffect, useState } from 'react';
import { ask, tradeCacheStore } from '../../data/page/trade-data';

// The story of a hedge as the firm's log has it: what was done with it, when, and why.

const MOST = 200;
const REFRESH = 1000;
const FADING = 300;

export interface HedgeTraceProps {
  /** It is on its way out. */
  isClosing: boolean;
  onClose(): void;
}

/** Shows the hedge that the list of hedges names. */
export function HedgeTrace({ isClosing, onClose }: HedgeTraceProps) {
  const [asked, setAsked] = useState<TradeRow>();
  const [told, setTold] = useState<{ rows: readonly TradeRow[]; fault: string }>();
  useActions((action) => {
    if (action.type !== ActionTypes.HEDGE_MANAGER_QUERY_PARAMS || !isRecord(action['data'])) return;
    if (action['data']['id'] !== asked?.['id']) setTold(undefined);
    setAsked(action['data']);
  });
  useEffect(() => {
    AppDispatcher.handleViewAction({ type: ActionTypes.HEDGE_DEFAULT_TRACE_DATA });
  }, []);
  useEffect(() => {
    if (!asked) return;
    let isWanted = true;
    const load = async () => {
      const question = { ...asked, querynum: MOST, querystring: '' };
      const { errcode, errmsg, data } = await ask(PB_LBM.OB_LOGDETAIL_QUERY, question);
      if (!isWanted) return;
      setTold((before) => ({ rows: errcode ? (before?.rows ?? []) : data, fault: errcode ? errmsg : '' }));
    };
    void load();
    // what is written down follows what happens to the instructions
    const later = throttle(() => void load(), systemClock, REFRESH);
    const changes = tradeCacheStore.on(storeEvent.PageSnapInstrChangeCache, later);
    return () => {
      isWanted = false;
      changes.dispose();
    };
  }, [asked]);
  const rows = [...(told?.rows ?? [])].sort((one, other) => textOf(one['sno']).localeCompare(textOf(other['sno'])));
  const [name] = textOf(rows[0]?.['info']).split('【');
  return (
    <aside className={classes('tm-section hedge-trace', isClosing && 'close')} aria-label="期现单轨迹">
      <header>
        <b>期现单轨迹</b>
        <i />
        <button type="button" className="tm-icon-button" title="关闭" onClick={onClose}>
          <Icon name="close" size={14} />
        </button>
      </header>
      {name && <p className="name">{name}</p>}
      {told?.fault && <p className="fault">轨迹可能不是最新：{told.fault}</p>}
      {!rows.length && (!asked || told) && <Empty title="没有轨迹" hint="选中一条期现单后，这里显示它的执行过程。" />}
      <ol>
        {rows.map((row) => (
          <li key={textOf(row['sno'])}>
            <time>{timeOf(row)}</time>
            {/【(.*)】/.exec(textOf(row['info']))?.[1] ?? textOf(row['info'])}
          </li>
        ))}
      </ol>
    </aside>
  );
}

/** Its number begins with the time: yyyyMMddhhmmss. */
function timeOf({ sno }: TradeRow): string {
  return textOf(sno)
    .slice(8, 14)
    .replace(/(..)(..)(..)/, '$1:$2:$3');
}

/** Open, on its way out for a moment, or closed. */
export function useTrace() {
  const [state, setState] = useState<'open' | 'closing' | 'closed'>('closed');
  useEffect(() => {
    if (state !== 'closing') return;
    const fading = systemClock.after(FADING, () => setState('closed'));
    return () => fading.dispose();
  }, [state]);
  return {
    isOpen: state !== 'closed',
    isClosing: state === 'closing',
    open: () => setState('open'),
    close: (isAnimated = true) => setState((now) => (now === 'open' && isAnimated ? 'closing' : 'closed')),
  };
}
