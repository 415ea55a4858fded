import { recordsNotes, storeEvent } from '@ob/trade';
import { useSyncExternalStore } from 'react';
import { lackingNames } from '../common/missing-records';
import { tradeCacheStore } from './trade-data';

/** One that isn't activated has nothing yet. */
const allAccounts = (): readonly unknown[] =>
  tradeCacheStore.getAsset().flatMap((account) => (account.isUnavailable() ? [] : account.projectid));

/** Why what is shown or decided by the day's records of these accounts may be old, or only a part. Empty when it is all there. */
export function recordsNote(accounts = allAccounts()): string {
  const told = recordsNotes[tradeCacheStore.recordsState];
  const names = told ? undefined : lackingNames(tradeCacheStore, accounts);
  return names === undefined ? told : `${names || '账户'}的今日记录尚未到齐`;
}

export function useRecordsNote(accounts?: readonly unknown[]): string {
  return useSyncExternalStore(subscribe, () => recordsNote(accounts));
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
