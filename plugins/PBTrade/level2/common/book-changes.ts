import type { BookBody } from '@ob/trade';

type Levels = readonly number[] | undefined;
type Changes = Readonly<Record<number, number>>;

/**
 * By how much the quantity at each level's price has changed. A change stays on its price until the quantity there changes
 * again, and follows it from level to level. A new price to buy at shows all of its quantity, one to sell at nothing.
 */
export function levelChanges(now: BookBody, before: BookBody | undefined) {
  if (!before) return { deltaOfferOrderQty: {}, deltaBidOrderQty: {} };
  return {
    deltaOfferOrderQty: changesOf(
      [now.offerPrice, now.offerOrderQty],
      [before.offerPrice, before.offerOrderQty],
      before.deltaOfferOrderQty,
      () => 0,
    ),
    deltaBidOrderQty: changesOf(
      [now.bidPrice, now.bidOrderQty],
      [before.bidPrice, before.bidOrderQty],
      before.deltaBidOrderQty,
      (volume) => volume,
    ),
  };
}

function changesOf(
  [prices = [], volumes = []]: [Levels, Levels],
  [pricesBefore = [], volumesBefore = []]: [Levels, Levels],
  changesBefore: Changes = {},
  ofNew: (volume: number) => number,
): Changes {
  const changes: Record<number, number> = {};
  for (const [level, price] of prices.entries()) {
    const volume = volumes[level] ?? 0;
    const at = pricesBefore.indexOf(price);
    const change = at < 0 ? ofNew(volume) : volume - (volumesBefore[at] ?? 0) || changesBefore[at];
    if (change) changes[level] = change;
  }
  return changes;
}
