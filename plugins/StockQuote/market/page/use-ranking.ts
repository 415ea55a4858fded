import type { QuoteRecord } from '@ob/trade';
import { useEffect, useState } from 'react';
import { askRanking } from '../../lists/page/quote-sources';
import type { Ranking } from '../common/rankings';

export interface Ranked {
  /** None before the first answer. */
  rows?: readonly Partial<QuoteRecord>[];
  /** Why no newer ones come. */
  failure?: string;
}

/** All A-shares, as the quote service numbers its lists. */
const SHARES = 990_001;
const MOST = 15;

/** The first shares of a ranking. The quote service asks again by itself every few seconds. */
export function useRanking({ sortKey, sortType }: Pick<Ranking, 'sortKey' | 'sortType'>): Ranked {
  const [ranked, setRanked] = useState<Ranked>({});
  useEffect(() => {
    const query = { subType: SHARES, sortKey, sortType, offset: 0, limit: MOST };
    const asking = askRanking(
      query,
      ({ rows }) => setRanked({ rows: rows as readonly Partial<QuoteRecord>[] }),
      (failure) => setRanked(({ rows }) => ({ ...(rows && { rows }), failure })),
    );
    return () => asking.dispose();
  }, [sortKey, sortType]);
  return ranked;
}
