/*
 * Puts the prices, units and terms of a hedge into Chinese words. The functions work on their
 * arguments alone and keep no state; codes are looked up in the dictionaries of the trade library.
 * A leg or terms that aren't given come out as empty text, and so does an unknown priority, so the
 * result can be shown without checking it first.
 */
import {
  Constants,
  Dict,
  hedgeBasisSymbol,
  hedgeRulesPriority,
  numberOf,
  numTypeConst,
  PriceMode,
  price_diff_type,
  right_type_val,
  type TradeRow,
} from '@ob/trade';
import type { TemplateKind } from '../../order-entry/common/code-templates';

// What is said of a hedge: in its form, its confirmation, and in the lists that watch it.

export interface StockLegTexts {
  readonly priceMode: string;
  /**
   * Not used at a market price: the two types below are named there instead, one after the other.
   */
  readonly priceType: string;
  readonly priceTypeSH: string;
  readonly priceTypeSZ: string;
  /** In yuan or per cent, and how much. `mark` is "+" where it goes the order's way. */
  readonly priceDiffType: string;
  readonly priceDiff: unknown;
  readonly mark: string;
  readonly templetType: TemplateKind;
  readonly code?: { readonly data?: TradeRow | undefined } | undefined;
}

export interface FuturesLegTexts {
  readonly priceMode: string;
  readonly priceType: string;
  readonly priceTypeCFFX: string;
}

export interface HedgeTerms {
  readonly priority: string;
  readonly stkUnit: string;
  readonly stkQty: unknown;
  readonly ftQty: unknown;
  readonly isBasis: boolean;
  readonly basis: unknown;
  readonly symbol: string;
}

const { MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE } = PriceMode;
/**
 * Looked up by plain strings, so an unknown code gives undefined, which `joined` drops together
 * with its space.
 */
const modes: Readonly<Record<string, string>> = Dict.price_mode;
const types: Readonly<Record<string, string>> = Dict.price_type;
const joined = (...parts: readonly (string | undefined)[]) => parts.filter(Boolean).join(' ');

export const hedgeMonitorTexts = {
  getStockPriceStr(leg?: StockLegTexts): string {
    if (!leg) return '';
    const { priceMode, priceType, priceTypeSH, priceTypeSZ, priceDiffType, mark } = leg;
    if (priceMode === MARKET_PRICE) return joined(modes[priceMode], types[priceTypeSH], types[priceTypeSZ]);
    // NaN or nothing becomes 0, and 0 leaves the offset out of the text altogether.
    const offset = numberOf(leg.priceDiff) || 0;
    const unit = priceDiffType === price_diff_type.Ratio ? '%' : '元';
    // Without "+" the magnitude is shown, as the words tell the way: -0.5 reads 反方向偏移0.5. With "+"
    // the number keeps its own sign.
    const way = mark === '+' ? `同方向偏移${offset}` : `反方向偏移${Math.abs(offset)}`;
    return joined(modes[priceMode], types[priceType], offset ? way + unit : '');
  },

  /** What the quantity of the stock leg counts. */
  getStockUnit({ templetType, code }: Pick<StockLegTexts, 'templetType' | 'code'>): string {
    if (templetType === 'position') return '%';
    if (templetType === 'etf') return '篮';
    // The right type counts for a basket alone. While the code has no data the unit stays empty.
    const kind = templetType === 'basket' ? code?.data?.['righttype'] : undefined;
    return kind === right_type_val.QUANTITY_MODE ? '篮' : kind === right_type_val.RIGHT_MODE ? '元' : '';
  },

  getFuturesPriceStr(leg?: FuturesLegTexts): string {
    if (!leg) return '';
    const { priceMode, priceType, priceTypeCFFX } = leg;
    if (priceMode === MARKET_PRICE) return joined(modes[priceMode], types[priceTypeCFFX]);
    if (priceMode === FOLLOW_PRICE) return joined(modes[priceMode], types[priceType]);
    // A limit price is named without a type, and any other mode left here gives empty text.
    return priceMode === LIMIT_PRICE ? (modes[priceMode] ?? '') : '';
  },

  getFuturesUnit: ({ numType }: { readonly numType: string }): string =>
    numType === numTypeConst.MONEY_TYPE ? '元' : '手',
};

export function getHedgeUnit({ stkUnit }: Pick<HedgeTerms, 'stkUnit'>): string {
  return (Constants.hedgeRulesStkUnitCn as Readonly<Record<string, string>>)[stkUnit] ?? '';
}

/** What the terms come to, in sentences. */
export function getHedgeModeBasisTips(terms: HedgeTerms | undefined, contract: string) {
  if (!terms) return { priority: '', basisTips: '', strategyTips: '' };
  const { isBasis, basis, symbol, stkQty, ftQty } = terms;
  // Whatever isn't FBG reads as ≤.
  const sign = symbol === hedgeBasisSymbol.FBG ? '≥' : '≤';
  const basisTips = isBasis ? `合约名称${contract}的期现差值${sign}${basis}时，进行期现单下单。` : '';
  // The quantity goes in unscaled: 40 with the unit % reads 40%, whereas `HedgeParams` holds such
  // a part as 0.4.
  const stocks = `${stkQty}${getHedgeUnit(terms)}`;
  const told: Readonly<Record<string, readonly [string, string]>> = {
    [hedgeRulesPriority.Meanwhile]: ['同时期现', '现货篮子指令与期货指令同时下达'],
    [hedgeRulesPriority.Stock]: ['先现后期', `当现货成交达到${stocks}时，触发期货下单${ftQty}手。`],
    [hedgeRulesPriority.Futures]: ['先期后现', `当期货成交达到${ftQty}手时，触发现货下单${stocks}。`],
  };
  const [priority, strategyTips] = told[terms.priority] ?? ['', ''];
  return { priority, basisTips, strategyTips };
}
