// What may stand in a box for numbers: each change is cleaned at once.

export type CodeKind = 'Integer' | 'IntegerMinus' | 'Float' | 'FloatMinus';

/**
 * Without a kind the text passes untouched. A minus counts only as the first character and only
 * for the Minus kinds: "-1a2" gives "-12" as IntegerMinus but "12" as Integer.
 */
export function cleanCode(text: string, kind: CodeKind | undefined, precision = 2): string {
  if (!kind) return text;
  const isNegative = kind.endsWith('Minus') && text.startsWith('-');
  const amount = isNegative ? text.slice(1) : text;
  return (isNegative ? '-' : '') + (kind.startsWith('Float') ? cleanFloat(amount, precision) : cleanInteger(amount));
}

/**
 * The lookahead spares the last digit: "007" becomes "7" and "00" becomes "0".
 */
function cleanInteger(text: string): string {
  return text.replace(/\D/g, '').replace(/^0+(?=\d)/, '');
}

/**
 * Digits after further points are joined and then cut, not rounded: "1.2.39" becomes "1.23" at
 * precision 2. A bare ".5" gets its zero, and at precision 0 "1.5" becomes "1".
 */
function cleanFloat(text: string, precision: number): string {
  const [whole = '', ...fractions] = text.replace(/[^\d.]/g, '').split('.');
  const fraction = fractions.join('').slice(0, precision);
  const isPointed = fractions.length > 0 && precision > 0;
  return `${whole.replace(/^0+(?=\d)/, '') || (isPointed ? '0' : '')}${isPointed ? `.${fraction}` : ''}`;
}
