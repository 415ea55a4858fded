import { type Asset, storeEvent } from '@ob/trade';
import { createAtom } from 'mobx';
import { tradeCacheStore } from './trade-data';

const changes = createAtom('accounts');
tradeCacheStore.on(storeEvent.AssetChange, () => changes.reportChanged());

/** For whatever MobX keeps up to date: accounts come and go while a page is open. */
export function seenAccounts(): readonly Asset[] {
  changes.reportObserved();
  return tradeCacheStore.getAsset();
}

const books = createAtom('money and holdings');
for (const event of [storeEvent.AssetChange, storeEvent.FundProjectCombChange, storeEvent.StkholdChange])
  tradeCacheStore.on(event, () => books.reportChanged());

/** What an account has and holds, for the same: others trade it while a form stands open. */
export const seenBooks = {
  account(projectid: unknown) {
    books.reportObserved();
    return tradeCacheStore.asset(projectid);
  },
  holding(projectid: unknown, market: string, stkcode: string) {
    books.reportObserved();
    return tradeCacheStore.holding(projectid, market, stkcode);
  },
};
