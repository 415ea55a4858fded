import { quoteLine } from '@ob/renderer';
import { isRecord, type QuoteRecord, textOf } from '@ob/trade';
import { useEffect, useState } from 'react';
import type { Ranking } from '../common/rankings';

export interface Ranked {
  /** None before the first answer. */
  rows?: readonly Partial<QuoteRecord>[];
  /** Why no newer ones come. */
  failure?: string;
}

/** All A-shares, as the quote service numbers its lists. */
const SHARES = { type: '903', subType: 990001 };
const MOST = 15;

/** The first shares of a ranking. The quote service asks again by itself every few seconds. */
export function useRanking({ sortKey, sortType }: Pick<Ranking, 'sortKey' | 'sortType'>): Ranked {
  const [ranked, setRanked] = useState<Ranked>({});
  useEffect(() => {
    const id = crypto.randomUUID();
    const listening = quoteLine.on(`rank-response-${id}`, (answer) => {
      if (!isRecord(answer)) return;
      const { error, data } = answer;
      if (isRecord(error)) setRanked(({ rows }) => ({ ...(rows && { rows }), failure: textOf(error['text']) }));
      else setRanked({ rows: Array.isArray(data) ? data : [] });
    });
    const paging = { offset: 0, limit: MOST, rankType: 1 };
    quoteLine.send('rank-request', JSON.stringify({ id, ...SHARES, sortKey, sortType, ...paging }));
    return () => {
      listening.dispose();
      quoteLine.send('sdk-destroy', JSON.stringify({ id }));
    };
  }, [sortKey, sortType]);
  return ranked;
}
