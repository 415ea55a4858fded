import { CacheStore } from '@ob/renderer';
import type { OrderBusiness } from '../../order-entry/common/order-business';

const LISTED = 50;

/** Letters begin the codes of contracts, as well as the initials of their names: codes come first. */
export function searchFutures(text: string, filter: OrderBusiness['admits']) {
  const found = [false, true].flatMap((isAutoPinyin) =>
    CacheStore.searchStocks(text, { limit: LISTED, filter, isAutoPinyin }),
  );
  return [...new Set(found)].slice(0, LISTED);
}
