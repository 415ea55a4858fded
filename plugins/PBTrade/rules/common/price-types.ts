import { Dict, marketType, PriceType } from '@ob/trade';

// The kinds of market order that each exchange takes.

export interface PriceTypeChoice {
  readonly label: string;
  readonly value: string;
}

/** What a price can follow: the last one, the limits, either side of the order book, yesterday's and today's first. */
export const followedPrices: readonly PriceTypeChoice[] = [...'MKLABCDEFGHIJPO'].map((value) => ({
  value,
  label: Dict.price_type[value] ?? value,
}));

/** A row has two places; the last may be empty. */
export interface PriceTypeGroup {
  readonly name: 'priceTypeSH' | 'priceTypeSZ';
  readonly title: string;
  readonly rows: readonly (readonly PriceTypeChoice[])[];
}

const choice = (label: string, value: string): PriceTypeChoice => ({ label, value });

/** `hasOwnPrices`: Shanghai takes the best price of either side, as it does on the STAR market and since registration. */
export function marketPriceTypes(hasOwnPrices: boolean): readonly PriceTypeGroup[] {
  const best = [choice('本方最优价格', PriceType.SHJ), choice('对手方最优价格', PriceType.SHI)];
  return [
    {
      name: 'priceTypeSH',
      title: '沪市：',
      rows: [[choice('五档即成剩撤', PriceType.SHF), choice('五档即成剩转', PriceType.SHG)], hasOwnPrices ? best : []],
    },
    {
      name: 'priceTypeSZ',
      title: '深市：',
      rows: [
        [choice('对手最优价格', PriceType.SZA), choice('本方最优价格', PriceType.SZB)],
        [choice('即时成交剩撤', PriceType.SZC), choice('五档即成剩撤', PriceType.SZD)],
        [choice('全部成交或撤销', PriceType.SZE)],
      ],
    },
  ];
}

const ofBeijing = [PriceType.NT_P, PriceType.NT_Q, PriceType.NT_R, PriceType.NT_S];

/** The kinds of market order of one exchange. */
export function marketPriceTypesOf(market: string, hasOwnPrices: boolean): readonly PriceTypeChoice[] {
  if (market === marketType.NT) return ofBeijing.map((value) => choice(Dict.price_type[value] ?? value, value));
  const name = market === marketType.sz ? 'priceTypeSZ' : 'priceTypeSH';
  return marketPriceTypes(hasOwnPrices)
    .find((group) => group.name === name)!
    .rows.flat();
}
