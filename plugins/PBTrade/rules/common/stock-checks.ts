import {
  isBlankValue,
  isBuyBackStkType,
  isZCZShMarkPriceStkType,
  marketType,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  PriceType,
  type Security,
  type Validator,
  ZCZ_MARKET_PRICE,
} from '@ob/trade';
import type { OrderForm, PriceSetting } from './order-form';

// Conditions that several businesses share, each with its field and its words.

export type Check = (form: OrderForm, setting: PriceSetting) => readonly Validator[];

export const isMarketPrice = ({ priceMode }: PriceSetting): boolean => priceMode === PriceMode.MARKET_PRICE;

/** Strictly between the limits of a protection price. */
export function isWithinMarketPrice(price: unknown): boolean {
  const value = numberOf(price);
  return value > ZCZ_MARKET_PRICE.MIN && value < ZCZ_MARKET_PRICE.MAX;
}

/** Market orders of Beijing, and of Shanghai's shares and funds, name the worst price that they take. */
export function hasProtectionPrice({ cache, input, security }: OrderForm): boolean {
  const market = input.market ?? '';
  return market === marketType.NT || isZCZShMarkPriceStkType(cache, market, security?.stktype ?? '');
}

/** At the market's price the order keeps a price of its own, beyond which it must not go. */
export function keepsProtectionPrice(form: OrderForm): boolean {
  return hasProtectionPrice(form) || Boolean(form.security?.isSTI() || form.security?.isCDR());
}

export const protectionPrice: Check = (form) => {
  const { input } = form;
  if (!isMarketPrice(input) || !hasProtectionPrice(form)) return [];
  const place = input.market === marketType.NT ? '北交所' : '沪市';
  return [
    {
      isError: isBlankValue(input.price),
      errorField: 'price',
      errorMsg: '市价交易需填入保护价格，请确认核实',
    },
    {
      isError: !isWithinMarketPrice(input.price),
      errorField: 'price',
      errorMsg: `${place}市价交易价格范围需为(0,10000)，请确认核实`,
    },
  ];
};

const limits = new Set<unknown>([PriceType.RAISE_LIMIT_PRICE, PriceType.DOWN_LIMIT_PRICE]);
const followsLimit = ({ priceMode, priceType }: PriceSetting) =>
  priceMode === PriceMode.FOLLOW_PRICE && limits.has(priceType);

/** In its first days a security has no limits, so no price can follow them. */
export const newListing: Check = ({ input, security }, setting) => {
  if (!security?.isInIPOFirstFiveDay()) return [];
  const board = boardOf(security);
  return [
    {
      isError: board !== '' && (followsLimit(input) || followsLimit(setting)),
      errorField: 'stkcode',
      errorMsg: `${board}前五日无涨跌停价`,
    },
    {
      isError: security.isChiNext() && (isMarketPrice(input) || isMarketPrice(setting)),
      errorField: 'stkcode',
      errorMsg: '创业板股票上市前五日不支持市价交易',
    },
  ];
};

function boardOf(security: Security): string {
  if (security.isSTI()) return '科创板上市';
  if (security.isChiNext()) return '创业板';
  return security.isCDR() ? 'CDR' : '';
}

export const OLD_QUOTE = '行情中断，价格未按最新行情校验';

/** While no quotes come, a price was held against an old one. The order may go: the user is told. */
export function oldQuote({ cache, input }: OrderForm): Validator {
  const isError = Boolean(input.stkcode && cache.quote(input.market ?? '', input.stkcode)?.isOld);
  return { isError, errorField: 'price', errorMsg: OLD_QUOTE, shouldDoOrder: true };
}

/** A purchase of so many shares comes in whole units, and reaches the smallest quantity. So do repos on either side. */
export const buyUnits: Check = ({ input, security }) => {
  const { num, numType = numTypeConst.NUM_TYPE, opType } = input;
  if (!security || numType !== numTypeConst.NUM_TYPE) return [];
  if (opType !== opTypeConst.Buy && !isBuyBackStkType(security.stktype)) return [];
  const quantity = numberOf(num) || 0;
  return [
    {
      isError: quantity < security.minbuyqty || quantity % (security.buyunit || 1) !== 0,
      errorField: 'num',
      errorMsg: '交易数量非最小数量变动单位',
    },
  ];
};
