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
