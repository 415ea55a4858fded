import { textOf, yyyyMMddFormat } from '@ob/trade';

/** The parts of a text of digits, as `yyyyMMddFormat` reads them. Nothing is no date. */
export function parseDigitDate(value: unknown) {
  const digits = textOf(value);
  const { text, date, ...parts } = yyyyMMddFormat(digits);
  const str = digits && text;
  return { ...parts, str, date: digits ? date : new Date(Number.NaN), dateStr: () => str };
}

/** Of a date with its time; 0 for a time of day alone. */
export function dayIn(time: unknown): number {
  const digits = textOf(time);
  return digits.length < 14 ? 0 : Number(digits.slice(0, 8));
}
