import { isRecord, numberOf, numTypeConst, opTypeConst, type TradeRow, textOf } from '@ob/trade';
import type { QuickOrder } from './order-model';

// Four keys that fill an order form from the quote and send it. What each does is the user's: one record of settings.

export interface QuickKey {
  /** Its name among the shortcuts. */
  readonly action: string;
  /** Until the user takes another one. */
  readonly key: string;
  readonly title: string;
  readonly opType: string;
  /** Its fields in the settings: which price, so many per cent up or down, what kind of number, and the number. */
  readonly bets: string;
  readonly rate: string;
  readonly numType: string;
  readonly num: string;
}

export const quickKeys: readonly QuickKey[] = (['One', 'Two'] as const).flatMap((which, index) => {
  const number = index + 1;
  return [
    {
      ...{ action: `KeyWordBuy${which}`, key: `ctrl+${number}`, title: `买入${number}`, opType: opTypeConst.Buy },
      ...{ bets: `BuyBets${which}`, rate: `BuyBets${which}UP` },
      ...{ numType: `buyCountType${which}`, num: `buyCountType${which}Val` },
    },
    {
      ...{ action: `KeyWordSell${which}`, key: `ctrl+${number + 2}`, title: `卖出${number}`, opType: opTypeConst.Sale },
      ...{ bets: `SellBets${which}`, rate: `SellBets${which}Down` },
      ...{ numType: `sellCountType${which}`, num: `sellCountType${which}Val` },
    },
  ];
});

/** The key below which the settings are kept. */
export const QUICK_ORDER = 'INSTR_QUICK_ORDER';

export const quickDefaults: TradeRow = {
  KeyChangeRate: 0,
  ...Object.fromEntries(
    quickKeys.flatMap(({ opType, action, bets, rate, numType, num }) => {
      const price = `${opType}${action.endsWith('One') ? 'One' : 'Two'}`;
      return Object.entries({ [bets]: price, [rate]: 0, [numType]: numTypeConst.NUM_TYPE, [num]: 0 });
    }),
  ),
};

/** Other forms have stored kinds of numbers as numbers. */
export function quickSettingsOf(stored: unknown): TradeRow {
  return { ...quickDefaults, ...(isRecord(stored) ? stored : {}) };
}

export function quickOrderOf(settings: TradeRow, { opType, bets, rate, numType, num }: QuickKey): QuickOrder {
  const percent = numberOf(settings[rate]) || 0;
  return {
    betsValue: textOf(settings[bets]),
    floatRateValue: opType === opTypeConst.Buy ? percent : -percent,
    ...{ opType, numType: textOf(settings[numType]), num: settings[num] },
  };
}

const levels = ['一', '二', '三', '四', '五'];
const words = ['One', 'Two', 'Three', 'Four', 'Five'];

export const quickPrices = [
  ...words.map((word, index) => ({ value: `Buy${word}`, label: `买${levels[index]}价` })),
  ...words.map((word, index) => ({ value: `Sale${word}`, label: `卖${levels[index]}价` })),
  { value: 'NewPrice', label: '最新价' },
  { value: 'AvgPrice', label: '均价' },
  { value: 'HighPrice', label: '涨停价' },
  { value: 'LowPrice', label: '跌停价' },
];
