import type { Security } from './cache';

/** An ordinary share of Shanghai's main board, and what a test needs otherwise. */
export function securityOf(over: Partial<Security> = {}): Security {
  return {
    ...{ market: '1', stkcode: '600000', stktype: '0', trdid: '0', buyunit: 100, saleunit: 1, minbuyqty: 100 },
    ...{ isSTI: () => false, isCDR: () => false, isChiNext: () => false, isInIPOFirstFiveDay: () => false },
    ...over,
  };
}
