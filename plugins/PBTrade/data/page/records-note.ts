import { storeEvent } from '@ob/trade';
import { useSyncExternalStore } from 'react';
import { tradeCacheStore } from './trade-data';

const notes = {
  loading: '今日记录加载中，列表尚不完整',
  complete: '',
  behind: '与交易站点的连接中断，列表可能不是最新',
  ended: '登录已失效，列表不再更新，请重新登录',
  failed: '今日记录未能全部加载，列表可能不完整',
} as const;

/** Why what a list shows of the day's records may be old, or only a part. Empty when it is all there. */
export function recordsNote(): string {
  return notes[tradeCacheStore.recordsState];
}

export function useRecordsNote(): string {
  return useSyncExternalStore(subscribe, recordsNote);
}

/** Whether holdings and money may lack something, so that what can be ordered can't be reckoned. */
export function useLacksRecords(): boolean {
  return useSyncExternalStore(subscribe, lacksRecords);
}

function lacksRecords(): boolean {
  const { recordsState } = tradeCacheStore;
  return recordsState === 'loading' || recordsState === 'failed';
}

function subscribe(changed: () => void): () => void {
  const listening = tradeCacheStore.on(storeEvent.LoadingProgress, changed);
  return () => listening.dispose();
}
