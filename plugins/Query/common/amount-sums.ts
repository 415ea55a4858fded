import { isHKMarket, type ListDescription, PBDicts, type TradeRow, textOf } from '@ob/trade';

const isInDollars = (row: TradeRow) => isHKMarket(textOf(row[PBDicts.FN_MARKET]));
const ofHongKong = (label: string) => `港股${label}(港元)`;

/**
 * What rows come to, by caption. Hong Kong's amounts are in dollars, of which nobody knows any more what they were in yuan:
 * they have sums of their own.
 */
export function amountSums(
  amounts: Readonly<Record<string, (row: TradeRow) => number>>,
): Required<Pick<ListDescription, 'sums' | 'totals'>> {
  const labels = Object.keys(amounts);
  return {
    sums: Object.fromEntries(
      Object.entries(amounts).flatMap(([label, of]) => [
        [label, (row: TradeRow) => (isInDollars(row) ? 0 : of(row))],
        [ofHongKong(label), (row: TradeRow) => (isInDollars(row) ? of(row) : 0)],
      ]),
    ),
    totals: [
      ...labels.map((label) => ({ label, sum: label, decimals: 2 })),
      ...labels.map(ofHongKong).map((label) => ({ label, sum: label, decimals: 2, needs: label })),
    ],
  };
}
