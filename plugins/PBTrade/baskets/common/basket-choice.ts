import {
  bsFlagConst,
  Dict,
  isBondStkType,
  numTypeConst,
  opTypeConst,
  PriceMode,
  price_diff_type,
  right_type_val,
} from '@ob/trade';
import type { CodeTemplate, TemplateKind } from '../../order-entry/common/code-templates';
import type { OrderValues } from '../../order-entry/common/order-business';
import type { TemplatePrice } from '../../order-entry/common/template-prices';

// What the form of a basket says, as its preview reads it.

export interface BasketValues extends OrderValues {
  templetType: TemplateKind;
  stock: CodeTemplate | '' | undefined;
  priceTypeSH: string;
  priceTypeSZ: string;
  priceTypeNT: string;
  /** "+": who buys offers more, and who sells asks less. "-" the other way round. */
  mark: string;
  priceDiff: string;
  priceDiffType: string;
  /** What is bought opens a scheme of this name. */
  hasPlan: boolean;
  plan: string;
  /** What is sold is that of an account, or of some of its schemes. */
  fundInfoSwitch: string;
  isSpecial: boolean;
}

/** The sides that a template can be ordered on, and those on which a holding is one. */
export const templateKinds = (opType: string): readonly { readonly value: TemplateKind; readonly label: string }[] => [
  { value: 'basket', label: '篮子' },
  { value: 'etf', label: 'ETF' },
  ...(opType === opTypeConst.Sale ? [{ value: 'position', label: '持仓' } as const] : []),
];

export const holdingTemplate: CodeTemplate = {
  ...{ stkcode: '0', market: '', name: '持仓' },
  data: { righttype: right_type_val.QUANTITY_MODE },
};

const { NUM_TYPE, MONEY_TYPE, NETASSET_TYPE, AVL_MONEY_RATIO_TYPE, AVL_NUM_RATIO_TYPE, TARGET_NUM_RATIO_TYPE } =
  numTypeConst;

/** The template's own way first. */
export function numTypesOf({ templetType, stock }: Pick<BasketValues, 'templetType' | 'stock'>): readonly string[] {
  if (templetType === 'position') return [AVL_NUM_RATIO_TYPE, TARGET_NUM_RATIO_TYPE];
  const isWeighted = templetType === 'basket' && rightTypeOf(stock) === right_type_val.RIGHT_MODE;
  return isWeighted ? [AVL_MONEY_RATIO_TYPE, MONEY_TYPE, NETASSET_TYPE] : [NUM_TYPE];
}

/** How much of each security a template asks for: a quantity, a weight or an amount. */
export function rightTypeOf(stock: BasketValues['stock']): string {
  const { righttype } = (stock ? stock.data : {}) as { righttype?: unknown };
  return typeof righttype === 'string' && righttype ? righttype : right_type_val.QUANTITY_MODE;
}

export function priceOf(values: BasketValues): TemplatePrice {
  const { priceMode, priceType, priceTypeSH, priceTypeSZ, priceTypeNT, mark, priceDiff, priceDiffType } = values;
  const isMoved = priceMode !== PriceMode.MARKET_PRICE && Number(priceDiff) > 0;
  return {
    ...{ priceMode, priceType, priceTypeSH, priceTypeSZ, priceTypeNT, priceDiffType },
    priceDiff: isMoved ? `${mark === '-' ? '-' : ''}${priceDiff}` : '',
  };
}

/** The same in words. */
export function basketPriceText(values: BasketValues): string {
  const { priceMode, priceType, priceDiff, priceDiffType, ...kinds } = priceOf(values);
  const [modes, types]: readonly Readonly<Record<string, string>>[] = [Dict.price_mode, Dict.price_type];
  const mode = modes![priceMode] ?? '';
  if (priceMode === PriceMode.MARKET_PRICE) {
    const { priceTypeSH, priceTypeSZ, priceTypeNT } = kinds;
    const told = Object.entries({ 沪: priceTypeSH, 深: priceTypeSZ, 北: priceTypeNT });
    return [mode, ...told.map(([market, type = '']) => `${market}:${types![type] ?? '-'}`)].join(' ');
  }
  const size = `${priceDiff.replace('-', '')}${priceDiffType === price_diff_type.Ratio ? '%' : '元'}`;
  // an offset goes the way of the order
  const [bought, sold] = priceDiff.startsWith('-') ? [`-${size}`, `+${size}`] : [`+${size}`, `-${size}`];
  const isSale = values.opType === opTypeConst.Sale || values.opType === opTypeConst.MarginSale;
  const moved = isTransfer(values) ? `买入${bought} 卖出${sold}` : isSale ? sold : bought;
  return [mode, types![priceType ?? ''], priceDiff && moved].filter(Boolean).join(' ');
}

/** What is bought comes into an account; all else may be for some of its schemes. */
export const hasSchemes = (opType: string): boolean => opType !== opTypeConst.Buy && opType !== opTypeConst.MarginBuy;
export const isTransfer = ({ opType }: Pick<BasketValues, 'opType'>): boolean =>
  opType === opTypeConst.Transfer || opType === opTypeConst.MarginTransfer;
export const isByScheme = ({ opType, fundInfoSwitch }: Pick<BasketValues, 'opType' | 'fundInfoSwitch'>): boolean =>
  hasSchemes(opType) && fundInfoSwitch === 'scheme';

const { ZQMR, ZQMC, BONDB, BONDS, RZMR, RQMC, ZXRQMC } = bsFlagConst;

/** What the firm calls the order of one of the securities. */
export function flagOf({ opType, isSpecial }: Pick<BasketValues, 'opType' | 'isSpecial'>, stktype: string): string {
  const isBond = isBondStkType(stktype);
  if (opType === opTypeConst.MarginBuy || opType === opTypeConst.MarginTransfer) return RZMR;
  if (opType === opTypeConst.MarginSale) return isSpecial ? ZXRQMC : RQMC;
  if (opType === opTypeConst.Sale) return isBond ? BONDS : ZQMC;
  return isBond ? BONDB : ZQMR;
}
