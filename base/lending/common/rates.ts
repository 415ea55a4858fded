import { div, mul, round } from '../../core/common/decimal';
import { textOf } from '../../core/common/trade/row';
import { isBlankValue } from '../../core/common/trade/validation';

// The lender's rates are fractions, what users read and type are percentages. Nothing else multiplies or divides by a
// hundred.

const DECIMALS = 3;

/** 0.085 as "8.5". '' for a rate that nobody has told. */
export function percentOf(fraction: unknown): string {
  const text = textOf(fraction).trim();
  return isBlankValue(text) || !Number.isFinite(Number(text)) ? '' : String(round(mul(text, 100), DECIMALS));
}

/** "8.5" as 0.085. */
export const fractionOf = (percent: unknown): number => div(textOf(percent), 100);

export const withPercentSign = (fraction: unknown): string => {
  const percent = percentOf(fraction);
  return percent && `${percent}%`;
};

/** What the lender joins by commas, of one thing or of several. Where one is missing the others keep their places. */
export function listOf(text: unknown): string[] {
  const list = textOf(text).replace(/[\s%]/g, '');
  return list ? list.split(',') : [];
}

/** Two rates of which one was typed: 8.125% is 0.08125. */
export const isSameRate = (one: unknown, other: unknown): boolean =>
  round(Number(one) || 0, DECIMALS + 2) === round(Number(other) || 0, DECIMALS + 2);
