import {
  type LimitUpFormulaType as Formula,
  isRecord,
  LimitUpFormulaType,
  limitUpConditions,
  limitUpQueues,
  numberOf,
  safeJSONParse,
  type TradeRow,
  textOf,
} from '@ob/trade';

// A limit-up strategy is a condition order of a type of its own. What its user chose goes with it as `strategy_desc`.

export interface LimitUpWish {
  readonly conditionType?: unknown;
  readonly amtType?: unknown;
  /** Per cent. */
  readonly lastPriceConditionValue?: unknown;
  readonly limitUpConditionType?: unknown;
  /** Yuan, or ten thousand lots. */
  readonly limitUpConditionValue?: unknown;
}

export const isLimitUpStrategy = ({ strategy_type }: TradeRow): boolean =>
  LimitUpFormulaType[numberOf(strategy_type) as Formula] !== undefined;

export function wishOf({ strategy_desc }: TradeRow): LimitUpWish {
  const told = isRecord(strategy_desc) ? strategy_desc : textOf(strategy_desc) && safeJSONParse(textOf(strategy_desc));
  return isRecord(told) ? told : {};
}

/** What a strategy waits for, in words. */
export function conditionText(wish: LimitUpWish): string {
  const { lastPrice, limitUp, limitUpQueue } = limitUpConditions;
  const { lastPriceConditionValue, limitUpConditionType, limitUpConditionValue: value } = wish;
  const type = textOf(wish.conditionType);
  if (type === lastPrice) return `最新价大于等于${textOf(lastPriceConditionValue)}%`;
  if (type === limitUp) return '触涨停';
  if (type !== limitUpQueue) return '';
  return textOf(limitUpConditionType) === limitUpQueues.amount
    ? `触涨停且压单金额小于等于${textOf(value)}元`
    : `触涨停且压单数量小于等于${textOf(value)}万手`;
}
