import { storeEvent } from '@ob/trade';
import { useSyncExternalStore } from 'react';
import { tradeCacheStore } from './trade-data';

function subscribe(changed: () => void): () => void {
  const listening = tradeCacheStore.on(storeEvent.LoadingProgress, changed);
  return () => listening.dispose();
}

const notes = {
  complete: '',
  loading: '正在加载当日数据，所示内容可能不完整',
  failed: '当日数据加载失败，所示内容可能不完整',
} as const;

/** Why what a list shows of the day's records may be old, or only a part. Empty when it is all there. */
export function useRecordsNote(): string {
  return notes[useSyncExternalStore(subscribe, () => tradeCacheStore.recordsState)];
}
