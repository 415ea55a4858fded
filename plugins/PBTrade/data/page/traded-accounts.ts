import { User } from '@ob/renderer';
import { textOf } from '@ob/trade';
import type { Asset } from '../common/account';
import { tradeCacheStore } from './trade-data';

let known: { readonly all: unknown; readonly traded: unknown; readonly accounts: readonly Asset[] } | undefined;

/** Those that the user may order for, and not only look at. The same list until something has changed. */
export function tradedAccounts(): readonly Asset[] {
  const [all, traded] = [tradeCacheStore.getAsset(), User.PB_CANTRADEPID];
  if (known?.all !== all || known.traded !== traded) {
    const may = new Set(traded.map(textOf));
    known = { all, traded, accounts: all.filter(({ projectid }) => may.has(textOf(projectid))) };
  }
  return known.accounts;
}
