import { isRecord, PriceType, safeJSONParse, type TradeRow, textOf } from '@ob/trade';

/** How a price is taken from the book. */
export interface PriceWay {
  readonly value: string;
  readonly label: string;
}

/** What users have set for all panels, as the firm keeps it. */
export interface TradeSetting extends TradeRow {
  /** By how many percent a price may differ from the last one. */
  readonly range_default: string;
  readonly buy_default: PriceWay;
  readonly sale_default: PriceWay;
  /** Quantities that panels offer, in creation units. */
  readonly etf_constance: readonly string[];
  readonly buy_bound_flag: boolean;
  readonly sale_bound_flag: boolean;
  readonly repeal_flag: boolean;
}

/** Under which the firm keeps it. */
export const SETTING_KEY = 'etfArbitrageTradeSetting';

const ordinals = ['一', '二', '三', '四', '五'];
const others: readonly PriceWay[] = [
  { value: PriceType.LAST_PRICE, label: '最新价' },
  { value: PriceType.RAISE_LIMIT_PRICE, label: '涨停价' },
  { value: PriceType.DOWN_LIMIT_PRICE, label: '跌停价' },
];
const waysOf = (other: string, own: string): readonly PriceWay[] => [
  ...ordinals.map((word, at) => ({ value: 'ABCDE'.charAt(at), label: other + word })),
  ...ordinals.map((word, at) => ({ value: 'FGHIJ'.charAt(at), label: own + word })),
  ...others,
];
/** Buyers take what others ask, sellers what others bid. */
export const priceWays = { buy: waysOf('卖', '买'), sell: waysOf('买', '卖') } as const;

export const defaultSetting: TradeSetting = {
  range_default: '2',
  ...{ buy_default: priceWays.buy[0]!, sale_default: priceWays.sell[0]! },
  etf_constance: ['1', '2', '3', '5', '10'],
  ...{ buy_bound_flag: false, sale_bound_flag: false, repeal_flag: false },
};

/** What is missing, or can't be read, is as it is at first. */
export function settingOf(text: unknown): TradeSetting {
  const stored = textOf(text) && safeJSONParse(textOf(text));
  const known = isRecord(stored) ? stored : {};
  const way = (field: string, ways: readonly PriceWay[]) => {
    const value = textOf(Object(known[field])['value'] ?? known[field]);
    return ways.find((one) => one.value === value) ?? ways[0]!;
  };
  return {
    ...{ ...defaultSetting, ...known },
    ...{ buy_default: way('buy_default', priceWays.buy), sale_default: way('sale_default', priceWays.sell) },
    range_default: textOf(known['range_default'] ?? defaultSetting.range_default),
    etf_constance: Array.isArray(known['etf_constance'])
      ? known['etf_constance'].map(textOf)
      : defaultSetting.etf_constance,
  };
}

/** What all panels take over, and how users call it. */
export const defaultFields = {
  range_default: '波动值',
  buy_default: '买入取价方式',
  sale_default: '卖出取价方式',
} as const;
export type DefaultField = keyof typeof defaultFields;

export function changedFields(before: TradeSetting, now: TradeSetting): DefaultField[] {
  const names = Object.keys(defaultFields) as DefaultField[];
  const choice = (of: TradeSetting, name: DefaultField) => textOf(Object(of[name])['value'] ?? of[name]);
  return names.filter((name) => choice(before, name) !== choice(now, name));
}

const isQuantity = (text: string) => /^[1-9]\d{0,5}$/.test(text);

/** Why it can't be saved: ''. */
export function settingFault({ range_default, etf_constance }: TradeSetting): string {
  const range = Number(range_default);
  const rules: readonly (readonly [boolean, string])[] = [
    [range_default.trim() === '' || !Number.isFinite(range), '请输入波动值'],
    [range < 0 || range > 100, '波动值应在0到100之间'],
    [etf_constance.some((count) => count && !isQuantity(count)), '常用数量应为正整数'],
    [!etf_constance.some(Boolean), '请至少输入一个常用数量'],
  ];
  return rules.find(([isError]) => isError)?.[1] ?? '';
}
