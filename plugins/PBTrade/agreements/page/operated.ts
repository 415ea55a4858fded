/*
 * Ties an `OperatedContracts` to the bridge on `globalThis.client`, through which marks on
 * contracts are read, written and heard. Reads and writes carry the day, the user and the business
 * type from `listOf`, worked out anew for the call; what the subscription brings is filtered by
 * user before the listener hears of it.
 */
import { User } from '@ob/renderer';
import { processLog, textOf } from '@ob/trade';
import type { AgreementType } from '../common/contracts';
import { type MarkKeeper, OperatedContracts } from '../common/operated';
import { today } from './repo-calc';

// The marks of this day, which the utility process keeps for all windows.

interface List {
  readonly day: string;
  readonly uid: string;
  readonly businessType: string;
}
type Mark = Parameters<MarkKeeper['mark']>[1];

/** What every page gets before its scripts. */
const { client } = globalThis as unknown as {
  client: {
    operated: {
      all: { query(list: List): Promise<readonly Mark[]> };
      mark: { mutate(mark: List & Mark): Promise<void> };
      onMark: { subscribe(input: undefined, handlers: { onData(mark: List & Mark): void }): unknown };
    };
  };
};

const listOf = (businessType: string): List => ({
  ...{ day: today(), uid: textOf(User.PB_USERINFO.uid), businessType },
});

/**
 * Logs the error and answers an empty list: a failed read counts as no marks, and a failed write
 * doesn't reject for whoever awaits `mark`.
 */
const failed = (what: string) => (error: unknown) => {
  processLog.error(`[operated contracts] ${what}`, error);
  return [];
};

export const operatedContracts = new OperatedContracts({
  // With an empty type this reads `day:uid:`, so it differs on another day or for another user.
  scope: () => Object.values(listOf('')).join(':'),
  load: (type) => client.operated.all.query(listOf(type)).catch(failed('the marks of today were not read')),
  async mark(type, mark) {
    await client.operated.mark.mutate({ ...listOf(type), ...mark }).catch(failed('a mark was not kept'));
  },
  onMark(listener) {
    client.operated.onMark.subscribe(undefined, {
      onData({ uid, businessType, projectId, contractSno }) {
        if (uid === textOf(User.PB_USERINFO.uid)) listener(businessType as AgreementType, { projectId, contractSno });
      },
    });
  },
});
