import {
  businessProps,
  Dict,
  PBDicts as F,
  numberOf,
  PriceMode,
  priceDecimals,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RulesCache } from '../../rules/common/order-form';
import { marketPriceType } from '../../rules/common/order-rows';
import { keepsProtectionPrice } from '../../rules/common/stock-checks';

// What the rows of all confirmations say alike.

const NO_SCHEME = '无组合';

/** The product and its unit. Nothing of an account that isn't there. */
export function accountNames(
  cache: Pick<RulesCache, 'asset'>,
  projectid: unknown,
): { fundname: string; projectname: string } {
  const asset = cache.asset(projectid) as TradeRow | undefined;
  return { fundname: textOf(asset?.[F.FN_FUNDNAME]), projectname: textOf(asset?.[F.FN_PROJECTNAME]) };
}

export function stockName(cache: RulesCache, row: TradeRow): string {
  const security = cache.stock(textOf(row['market']), textOf(row['stkcode'])) as TradeRow | undefined;
  return textOf(security?.['stkname']) || textOf(row['stkName']);
}

export function sideText(bsflag: unknown): string {
  return businessProps[textOf(bsflag)]?.text ?? '';
}

export function schemeName({ schemename }: TradeRow): string {
  return textOf(schemename) || NO_SCHEME;
}

/** How the row is priced: the kind of market order of its exchange, the price that it follows, or the mode itself. */
export function priceTypeText(row: TradeRow): string {
  const mode = textOf(row['pricemode']);
  const types: Readonly<Record<string, string>> = Dict.price_type;
  if (mode === PriceMode.FOLLOW_PRICE) return types[textOf(row['pricetype'])] ?? '';
  if (mode !== PriceMode.MARKET_PRICE) return (Dict.priceTypeToCn as Readonly<Record<string, string>>)[mode] ?? '';
  const [ofShenzhen, ofShanghai, ofBeijing] = ['pricetypesz', 'pricetypesh', 'pricetypeNT'].map((name) =>
    textOf(row[name]),
  );
  return types[marketPriceType(row['market'], ofShenzhen, ofShanghai, ofBeijing)] ?? '';
}

/** At the market's price there is none to show, but for orders that keep one beyond which they must not go. */
export function shownPrice(cache: RulesCache, row: TradeRow): number {
  const mode = textOf(row['pricemode']);
  if (mode === PriceMode.ANY_PRICE) return 0;
  if (mode !== PriceMode.MARKET_PRICE) return numberOf(row['price']);
  const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
  const security = cache.stock(market, stkcode);
  return keepsProtectionPrice({ cache, input: { market }, security }) ? numberOf(row['price']) : 0;
}

/** Decimals of the security's price. */
export function priceDigits(cache: RulesCache, row: TradeRow): number {
  return priceDecimals(cache, textOf(row['market']), textOf(row['stkcode'])) ?? 2;
}

const data = new Set<string>([F.FN_INSTRPRICE, F.FN_INSTRQTY, F.FN_INSTRAMT, F.FN_INSTR_CONTRACT_NUM]);

/** The colours that all confirmations share. */
export function cellClass(field: string, view: TradeRow): string {
  if (field === F.FN_BSFLAG_S) return `${businessProps[textOf(view['bsflag'])]?.color || 'white'} text-left`;
  if (field === F.FN_STKNAME) return 'yellow1 text-left';
  if (field === F.FN_REMARK) return 'red text-left';
  if (field === F.FN_RISE) return `${numberOf(view[field]) >= 0 ? 'red' : 'green'} text-left`;
  return data.has(field) ? 'data' : 'gray text-left';
}
