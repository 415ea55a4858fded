import { PBDicts as F, type TradeRow, textOf } from '@ob/trade';
import type { RulesCache } from './order-form';

/** The seat through which an account trades in a market; '' when its shareholder card tells none. */
export function seatOf(cache: Pick<RulesCache, 'getStkholder'>, projectid: unknown, market: string): string {
  const isOwn = (card: TradeRow) =>
    textOf(card[F.FN_PROJECTID]) === textOf(projectid) && textOf(card[F.FN_MARKET]) === market;
  return textOf(cache.getStkholder?.().find(isOwn)?.['seat']);
}
