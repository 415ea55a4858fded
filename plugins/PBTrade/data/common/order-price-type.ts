import { isFtMarket, PriceMode, PriceType } from '@ob/trade';

/** The exchanges' own letters for kinds of market order. */
const marketOrders: Readonly<Record<string, string>> = {
  [PriceType.SZA]: 'd',
  [PriceType.SZB]: 'e',
  [PriceType.SZC]: 'c',
  [PriceType.SZD]: 'a',
  [PriceType.SZE]: 'f',
  [PriceType.SHF]: 'a',
  [PriceType.SHG]: 'b',
};
const modes: Readonly<Record<string, string>> = { [PriceMode.LIMIT_PRICE]: '0', [PriceMode.FOLLOW_PRICE]: 'A' };

/** Orders code their price otherwise than the instructions that they come from. "" where there is no code. */
export function instrToOrderPriceType(priceMode: string, priceType: string, market: string): string {
  if (priceMode !== PriceMode.MARKET_PRICE) return modes[priceMode] ?? '';
  return isFtMarket(market) ? '1' : (marketOrders[priceType] ?? '');
}
