/*
 * Holds the indices for the market board, whose panels take their default from the order and their
 * key from the code.
 */
import type { QuotedStock } from '@ob/trade';

export const shanghai: QuotedStock = { market: 'sh', code: '000001', name: '上证指数' };
export const shenzhen: QuotedStock = { market: 'sz', code: '399001', name: '深证成指' };

/** What traders take for the market. */
export const indices: readonly QuotedStock[] = [
  shanghai,
  shenzhen,
  { market: 'sz', code: '399006', name: '创业板指' },
  { market: 'sh', code: '000300', name: '沪深300' },
];
