import { add, larger, mul, smaller } from '@ob/trade';

// What fields of panels keep of a typed text.

/** By the name of what the field takes: "int", "posInt", "string", or "float:" with the number of decimals. */
export function cleanInput(inputType: string, text: string): string {
  const digits = text.replace(/\D/g, '');
  if (inputType === 'string') return text;
  if (inputType === 'int') return digits === '0' ? digits : digits.replace(/^0+/, '');
  if (inputType === 'posInt') return /[1-9]/.test(digits) ? digits : '';
  const [, decimals] = /^float:(\d+)$/.exec(inputType) ?? [];
  if (decimals === undefined) return '';
  const number = withoutSeparators(text)
    .replace(/^\D/, '')
    .replace(/^0+(?=\d)/, '');
  return new RegExp(`^\\d*(?:\\.\\d{0,${decimals}})?`).exec(number)?.[0] ?? '';
}

export function positiveWhole(text: string): string {
  return text.replace(/\D/g, '').replace(/^0+/, '');
}

/** A number on its way: "0." may become 0.5. */
export function numberWhileTyping(typed: string): string {
  const text = withoutSeparators(typed);
  return /^(?:0|[1-9]\d*)?(?:\.\d*)?$/.test(text) ? text : text.slice(0, -1).replace(/[^\d.]/g, '');
}

/** "1,000" from elsewhere is a thousand, and neither 1 nor 100. */
function withoutSeparators(text: string): string {
  return text.replace(/[,，\s]/g, '');
}

export function withinPercent<T extends string | number>(value: T): T | 100 | -100 {
  if (larger(value, 100)) return 100;
  return smaller(value, -100) ? -100 : value;
}

export function twoDigits(parts: readonly unknown[]): string[] {
  return parts.map((part) => String(part ?? '').padStart(2, '0'));
}

/** The parts as digits of a number to the base 100, the highest first. */
export function joinByHundreds(parts: readonly (string | number)[]): number {
  return parts.reduce<number>((sum, part, at) => add(sum, mul(part, 100 ** (parts.length - at))), 0);
}
