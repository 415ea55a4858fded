import { PBDicts as F, MainFlag, type TradeRow, textOf } from '@ob/trade';
import type { RulesCache } from './order-form';

/** The shareholder card that an account trades on in a market unless an order names another one. */
export function mainCardOf(
  cache: Pick<RulesCache, 'getStkholder'>,
  projectid: unknown,
  market: string,
): TradeRow | undefined {
  const isOwn = (card: TradeRow) =>
    textOf(card[F.FN_PROJECTID]) === textOf(projectid) && textOf(card[F.FN_MARKET]) === market;
  const own = (cache.getStkholder?.() ?? []).filter(isOwn);
  return own.find((card) => textOf(card[F.FN_EX_MAINFLAG]) === MainFlag.main) ?? own[0];
}

/** The seat through which an account trades in a market; '' when its shareholder card tells none. */
export function seatOf(cache: Pick<RulesCache, 'getStkholder'>, projectid: unknown, market: string): string {
  return textOf(mainCardOf(cache, projectid, market)?.['seat']);
}
