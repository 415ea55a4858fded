/*
 * Gives a page one lasting object that hears, after each render, which instruction is being drawn.
 */
import { systemClock, type TradeRow } from '@ob/trade';
import { useLayoutEffect, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { HandOf } from '../common/hands';
import { InHand } from '../common/in-sight';

/** The instruction that a page is about. */
export function useInHand(handOf: HandOf, row: TradeRow | undefined): InHand {
  const [inHand] = useState(() => {
    const waits = (kid: string) => {
      const now = tradeCacheStore.getInstr(kid);
      return now !== undefined && handOf(now) === 'waiting';
    };
    return new InHand(systemClock, waits);
  });
  // Without a dependency list this runs after every commit and before the paint, so a changed row
  // is taken as soon as it is drawn.
  useLayoutEffect(() => inHand.take(row));
  return inHand;
}
