import { recordsNotes, storeEvent } from '@ob/trade';
import { useSyncExternalStore } from 'react';
import { tradeCacheStore } from './trade-data';

/** Why what a list shows of the day's records may be old, or only a part. Empty when it is all there. */
export function recordsNote(): string {
  return recordsNotes[tradeCacheStore.recordsState];
}

export function useRecordsNote(): string {
  return useSyncExternalStore(subscribe, recordsNote);
}

/** Whether holdings and money may lack something, so that what can be ordered can't be reckoned. */
export function useLacksRecords(): boolean {
  return useSyncExternalStore(subscribe, lacksRecords);
}

function lacksRecords(): boolean {
  return tradeCacheStore.lacksRecords;
}

function subscribe(changed: () => void): () => void {
  const listening = tradeCacheStore.on(storeEvent.LoadingProgress, changed);
  return () => listening.dispose();
}
