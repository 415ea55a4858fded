/*
 * Connects the search filters to the live state of the trading window: the user, the server's
 * clock, accounts, dictionaries and system parameters. The host holds functions instead of values,
 * so a filter reads what is current when it asks, not what was there at loading. One host serves
 * every catalog made here; what differs between places are the stored choices passed beside it.
 */
import { CacheStore, serverClock, systemDict, User, WorkflowStore } from '@ob/renderer';
import { type CatalogPlace, filterFundsOf, hasAccountRight } from '@ob/trade';
import { storedChoices } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradedAccounts } from '../../data/page/traded-accounts';
import { type FilterHost, SearchFilterCatalog } from '../common/filters';

/** Lists that follow an advice ask for its number. */
let adviceNumber: unknown;

/**
 * All catalogs share this one number, so the last call counts for each of them; before the first
 * call it is undefined.
 */
export function setAdviceNumber(number: unknown): void {
  adviceNumber = number;
}

const filterHost: FilterHost = {
  uid: () => User.PB_USERINFO.uid,
  now: () => serverClock.now(),
  accounts: () => tradeCacheStore.getAsset(),
  ownAccounts(businessType) {
    const served = filterFundsOf(tradedAccounts(), CacheStore.data.fund, businessType);
    return served.filter(({ projectid }) => WorkflowStore.vaildIsSingleFlow(projectid));
  },
  accountsWith(businessType, right) {
    const { fund: products } = CacheStore.data;
    const own = filterFundsOf(tradeCacheStore.getAsset(), products, businessType);
    return own.filter((account) => hasAccountRight(account, products, right));
  },
  dict: (name) =>
    (systemDict.dictMap[name] ?? []).map(({ subitem, subitemname }) => ({
      value: subitem,
      label: subitemname,
    })),
  sysParam: (id) => CacheStore.getSysParam(id),
  adviceNumber: () => adviceNumber,
};

/** The filters of a place, with what its user has chosen there before. */
export const createCatalog = (place: CatalogPlace): SearchFilterCatalog =>
  new SearchFilterCatalog(filterHost, place, storedChoices(place));
