import { add, type HoldingWorth, isSumKnown, type TradeRow } from '@ob/trade';
import { heldIn } from '../../rules/common/schemes';

/** What a scheme holds is worth now, and has earned. Nothing while a part isn't known: what the firm pushed is as old as its last trade. */
export function schemeWorth(
  scheme: TradeRow,
  worthOf: (holding: TradeRow) => HoldingWorth,
): { value: number; profit: number } | undefined {
  const worths = heldIn(scheme).map(worthOf);
  const counted = (is: (worth: HoldingWorth) => boolean | undefined) => worths.filter(is).length;
  if (!isSumKnown({ priced: counted(({ isPriced }) => isPriced), awaited: counted(({ isAwaited }) => isAwaited) }))
    return undefined;
  return { value: add(0, ...worths.map(({ value }) => value)), profit: add(0, ...worths.map(({ profit }) => profit)) };
}
