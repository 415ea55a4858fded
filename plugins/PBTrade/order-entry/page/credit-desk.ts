/*
 * Gives credit order forms the contracts they can choose from and the counter's returns. A
 * contract store is made the first time a business, kind of order and user are asked for, then
 * kept in a module-wide map and handed out again. Both the stores and the returns hook their
 * renewal into `dayLists`, so they are refreshed whenever it runs its callbacks.
 */
import { User } from '@ob/renderer';
import { opTypeConst, queryATPContracts, systemClock, textOf } from '@ob/trade';
import { dayLists } from '../../data/page/day-lists';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { createCatalog } from '../../lists/page/filter-host';
import { rowHost } from '../../lists/page/list-host';
import { counterQueries } from '../../rules/page/order-rules';
import type { CreditDesk } from '../common/contract-orders';
import { CreditContractSelectStore } from '../common/contract-selection';
import { CounterReturns } from '../common/counter-returns';

const stores = new Map<string, CreditContractSelectStore>();

/** The contracts of one business and kind of order: one store for each user of the window. */
export function getStore(businessType: string, opType: string): CreditContractSelectStore {
  // With the uid in the key, a call made under another user gets its own store instead of the
  // previous user's contracts.
  const key = `${businessType}_${opType}_${User.PB_USERINFO.uid}`;
  const known = stores.get(key);
  if (known) return known;
  const store = new CreditContractSelectStore(businessType, opType, {
    ...{ clock: systemClock, cache: tradeCacheStore, rows: rowHost },
    catalog: (name) => createCatalog({ tabIndex: name }),
    async query(account, isSecurities) {
      const rows = await queryATPContracts(ask, account, isSecurities);
      return rows.map((row) => ({
        ...row,
        stkname: tradeCacheStore.stock(textOf(row['market']), textOf(row['stkcode']))?.name,
      }));
    },
  });
  stores.set(key, store);
  // Reached only when a store has just been made, so repeated calls of `getStore` don't register
  // it twice.
  dayLists.add(() => store.renew());
  return store;
}

export function creditDesk(businessType: string): CreditDesk {
  // what another form asks meanwhile is none of its questions
  const returns = new CounterReturns(counterQueries.getMultiInstance(businessType), systemClock, tradeCacheStore);
  dayLists.add(async () => returns.renew());
  // An empty `opType` counts as `ContractBuy`.
  return { contracts: (opType) => getStore(businessType, opType || opTypeConst.ContractBuy), returns };
}
