import { Deci, type Numeric, textOf } from '@ob/trade';

// Amounts as users type them and as they are shown beside them.

/** 1,234.56: what has more decimals is rounded up. */
export function formatTransferAmount(value: unknown, n = 2, point = '.', separator = ','): string {
  const number = Number.isFinite(Number(value)) ? new Deci(value as Numeric) : new Deci(0);
  const [whole = '', decimals = ''] = (n > 0 ? number.ceil(n) : number.round()).toFixed(n).split('.');
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, separator);
  return n > 0 ? grouped + point + decimals : grouped;
}

/** What of a typed text is an amount with at most two decimals. */
export function changeAmount(text: string): string {
  return /^(0|[1-9]\d*)(\.\d{0,2})?/.exec(text.replace(/^\D/, ''))?.[0] ?? '';
}

export const digitsOf = (text: string): string => text.replace(/\D/g, '');

/** What the firm has told; nothing where it hasn't, which is no 0. */
export function toldAmount(value: unknown): number | undefined {
  const amount = textOf(value).trim() === '' ? Number.NaN : Number(value);
  return Number.isFinite(amount) ? amount : undefined;
}
