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

/** Whether what one of these accounts holds, or its money, may be missing, so that what can be ordered can't be reckoned. */
export function useLacksRecords(accounts: readonly unknown[]): boolean {
  return useSyncExternalStore(subscribe, () =>
    [undefined, ...accounts].some((projectid) => tradeCacheStore.lacksRecords(projectid)),
  );
}

function subscribe(changed: () => void): () => void {
  const listening = [tradeCacheStore.on(storeEvent.LoadingProgress, changed), tradeCacheStore.onOwnRecords(changed)];
  return () => {
    for (const one of listening) one.dispose();
  };
}
