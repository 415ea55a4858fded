/*
 * Names the codes for trading futures and for hedging a stock position with them. Side, opening or
 * closing, and held position are separate codes, so a trade is described by several of them
 * together. Hedge strategies move through numbered states, which a second table turns into step
 * names.
 */
import { byCode } from '../by-code';

// Futures, and hedging with them.

export const marketsFt: readonly string[] = ['D', 'F', 'H', 'Z', 'I'];
export const marketFt = { DCE: 'D', CFFX: 'F', SHFE: 'H', ZCE: 'Z' } as const;

/**
 * Holds topics for four markets, while marketsFt also lists "I"; check for an entry before
 * subscribing by a market's code.
 */
export const FuturesQuoteSubTopic = {
  F: 'quote.realtime.mkt.F',
  D: 'quote.realtime.mkt.D',
  H: 'quote.realtime.mkt.H',
  Z: 'quote.realtime.mkt.Z',
} as const;

export const ftHedgeFlag = { spec: '0', hedge: '1', arbi: '2' } as const;
export const ftBuySellFlag = { Buy: '0', Sell: '1' } as const;
export const ftBuySellFlagToCn = byCode({ 0: '买入', 1: '卖出' });
/**
 * Read together with ftBuySellFlag: side "1" with direction "0" is 卖出 and 开仓, a sale that opens a
 * position.
 */
export const ftDirection = { Open: '0', Close: '1' } as const;
export const ftDirectionToCn = byCode({ 0: '开仓', 1: '平仓' });
export const ftPositionType = { Long: 'B', Short: 'S' } as const;

export const ftPriceTypeOfFollowed = {
  LastPrice: 'M',
  RaiseLimitPrice: 'K',
  DownLimitPrice: 'L',
  matchPrice1: 'A',
  ownerPrice1: 'F',
} as const;

/**
 * FIRST adds two to the plain code: today "1" becomes "3" and yesterday "0" becomes "2".
 */
export const futures_sub_type_val = {
  TODAY: '1',
  YESTER: '0',
  FIRSTTODAY: '3',
  FIRSTYESTER: '2',
  Fourkey: 'Fourkey',
  Standard: 'Standard',
} as const;

export const futures_price_click = {
  GETPRICE: 'getPrice',
  GETPRICE_CHANGE: 'getPrice_change',
  DO_ORDER: 'execute_order',
  DONT_ORDER: 'not_execute_order',
} as const;

export enum hedgeStrategyStatus {
  invalid = 0,
  valid = 1,
  monitor = 2,
  start = 3,
  executing = 4,
  end = 5,
}

/**
 * Repeats the names of hedgeStrategyStatus for codes that arrive as text, so a new state has to be
 * added to both.
 */
export const hedgeStrategyStatusStep = byCode({
  0: 'invalid',
  1: 'valid',
  2: 'monitor',
  3: 'start',
  4: 'executing',
  5: 'end',
});
export const hedgeRulesPriority = { Stock: '0', Futures: '1', Meanwhile: '2' } as const;
export const hedgeRulesStkUnit = { basket: '0', rate: '1', money: '2' } as const;
/**
 * The unit changes the size of the amount: 5 with code "2" is 5 万元, which is 50,000 yuan, and with
 * code "1" it is 5 percent.
 */
export const hedgeRulesStkUnitCn = byCode({ 0: '篮子', 1: '%', 2: '万元' });
export const hedgeMode = { LongShortOpen: '0', LongShortClose: '1' } as const;
export const hedgeModeToCn = byCode({ 0: '多空开仓', 1: '多空平仓' });
export const hedgeBasisSymbol = { FBG: '0', FLS: '1' } as const;
