import { formatMoneyDefault, formatNumber, textOf } from '@ob/trade';

// Amounts as users type them and as they are shown beside them.

/** 1,234.56: what has more decimals is rounded up. */
export const formatTransferAmount = formatNumber;

/** What the firm has told, as panels show it. */
export const shownAmount = (amount: number | undefined): string =>
  amount === undefined ? '--' : formatMoneyDefault(amount);

/**
 * What of a typed text is an amount with at most two decimals. Of one from elsewhere no part is taken for the whole:
 * neither "1.000.000" nor "100万" is 1 or 100 yuan.
 */
export function changeAmount(text: string): string {
  const plain = text.normalize('NFKC').replace(/\s/g, '').replace(/^\./, '0.').replace(/^\D/, '');
  const digits = /^\d{1,3}(,\d{3})+(\.\d*)?$/.test(plain) ? plain.replaceAll(',', '') : plain;
  const amount = /^(0|[1-9]\d*)(\.\d{0,2})?/.exec(digits)?.[0] ?? '';
  return /[^\d.].*\d|\.\d|[百千万亿]/.test(digits.slice(amount.length)) ? '' : amount;
}

export const digitsOf = (text: string): string => text.replace(/\D/g, '');

/** What the firm has told; nothing where it hasn't, which is no 0. */
export function toldAmount(value: unknown): number | undefined {
  const amount = textOf(value).trim() === '' ? Number.NaN : Number(value);
  return Number.isFinite(amount) ? amount : undefined;
}
