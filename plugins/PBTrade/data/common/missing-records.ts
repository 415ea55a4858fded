import { accountNameOf, type TradeCache } from '@ob/trade';

interface Records extends Pick<TradeCache, 'asset'> {
  lacksRecords?(projectid: unknown): boolean;
}

/** Of which of these accounts the day's records may be missing, as users know them: '' when of all, nothing when of none. */
export function lackingNames(cache: Records, accounts: readonly unknown[]): string | undefined {
  const all = new Set(accounts);
  const missing = [...all].filter((projectid) => cache.lacksRecords?.(projectid));
  if (!missing.length) return undefined;
  // the others can go on without these
  const others = missing.length > 1 ? `等${missing.length}个账户` : '';
  return missing.length < all.size ? `${accountNameOf(cache.asset(missing[0]))}${others}` : '';
}
