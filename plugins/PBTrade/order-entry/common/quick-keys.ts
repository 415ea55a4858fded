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

const words = ['One', 'Two', 'Three', 'Four', 'Five'];

function quickKey(side: 'Buy' | 'Sell', index: number): QuickKey {
  const [isBuy, which] = [side === 'Buy', words[index]!];
  const numType = `${side.toLowerCase()}CountType${which}`;
  return {
    ...{ action: `KeyWord${side}${which}`, key: `ctrl+${index + (isBuy ? 1 : 3)}` },
    ...{ title: `${isBuy ? '买入' : '卖出'}${index + 1}`, opType: isBuy ? opTypeConst.Buy : opTypeConst.Sale },
    ...{ bets: `${side}Bets${which}`, rate: `${side}Bets${which}${isBuy ? 'UP' : 'Down'}` },
    ...{ numType, num: `${numType}Val` },
  };
}

export const quickKeys = [quickKey('Buy', 0), quickKey('Buy', 1), quickKey('Sell', 0), quickKey('Sell', 1)];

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
export const quickPrices = [
  ...words.map((word, index) => ({ value: `Buy${word}`, label: `买${levels[index]}价` })),
  ...words.map((word, index) => ({ value: `Sale${word}`, label: `卖${levels[index]}价` })),
  { value: 'NewPrice', label: '最新价' },
  { value: 'AvgPrice', label: '均价' },
  { value: 'HighPrice', label: '涨停价' },
  { value: 'LowPrice', label: '跌停价' },
];
