import { Deci, larger, type Numeric, smaller } from '../../../core/common/decimal';

// Numbers while they are typed. A field holds the plain text ("1000.5"), so that no digit is lost on the way to an order,
// and shows it grouped ("1,000.5"). A number is never made to fit by leaving a part out: a key that doesn't fit does
// nothing, and a text from elsewhere is taken whole or not at all.

export interface NumberRules {
  /** 0 unless given: whole numbers. */
  decimals?: number;
  /** Numbers below 0 too. */
  minus?: boolean;
}

export interface StepRules extends NumberRules {
  step: Numeric;
  min?: Numeric;
  max?: Numeric;
}

/** A number can't tell more apart, and no price or quantity has them. */
const MAX_DIGITS = 15;

/** What the field holds after a key, or undefined when that key doesn't fit. */
export function typedNumber(text: string, { decimals = 0, minus }: NumberRules = {}): string | undefined {
  const written = usualSigns(text)
    .replaceAll(',', '')
    .replace(/^(-?)\./, '$10.');
  // what is typed behind a 0 that stood there; of a price it may lack its point
  const plain = decimals ? written : written.replace(/^(-?)0(?=[1-9])/, '$1');
  const [, sign, whole = '', point, fraction = ''] = /^(-?)(\d*)(\.?)(\d*)$/.exec(plain) ?? [];
  const isNumber = sign !== undefined && !/^0\d/.test(whole) && whole.length + fraction.length <= MAX_DIGITS;
  if (!isNumber || (sign && !minus) || (point && !decimals) || fraction.length > decimals) return undefined;
  return plain;
}

/**
 * What a deletion leaves, and how it is shown: whoever deletes the 1 of 10,500 types another figure in front of its zeros, and with
 * "500" in the field his 2 would make 2,500 of it.
 */
export function leftNumber(text: string, rules?: NumberRules): { value: string; shown: string } | undefined {
  const left = text.replaceAll(',', '');
  const value = typedNumber(left.replace(/^(-?)0+(?=\d)/, '$1'), rules);
  return value === undefined ? undefined : { value, shown: /^-?0\d/.test(left) ? left : value };
}

/** The number in a text from elsewhere ("1,000.50", " １００ ", "100.00" for whole shares), or why it isn't taken. */
export function pastedNumber(text: string, rules: NumberRules = {}): { value: string } | { fault: string } {
  const { decimals = 0 } = rules;
  // "1,5" may mean one and a half: commas count only where they part thousands
  const [, sign = '', digits, fraction = ''] =
    /^\+?(-?)(\d*|\d{1,3}(?:,\d{3})+)(?:\.(\d*))?$/.exec(usualSigns(text)) ?? [];
  if (digits === undefined || !(digits + fraction)) return { fault: `“${short(text)}”不是有效数字` };
  if (/[1-9]/.test(fraction.slice(decimals))) {
    return { fault: decimals ? `${short(text)} 超过${decimals}位小数` : `${short(text)} 不是整数` };
  }
  const whole = digits.replaceAll(',', '').replace(/^0+(?=\d)/, '') || '0';
  const value = typedNumber(sign + whole + (decimals && fraction ? `.${fraction.slice(0, decimals)}` : ''), rules);
  return value === undefined ? { fault: `${short(text)} ${sign ? '不能为负数' : '位数过多'}` } : { value };
}

/** 1234567.50 as 1,234,567.50 */
export function groupedNumber(plain: string): string {
  const [whole = '', ...fraction] = plain.split('.');
  return [whole.replace(/\B(?=(\d{3})+$)/g, ','), ...fraction].join('.');
}

/** The next whole multiple of the step in that direction: from 150 by hundreds up to 200, down to 100. */
export function steppedNumber(
  value: string,
  direction: 1 | -1,
  { step, min, max, decimals, minus }: StepRules,
): string {
  const lowest = min ?? (minus ? undefined : 0);
  if (max !== undefined && !smaller(value, max) && direction > 0) return written(max, decimals);
  if (lowest !== undefined && !larger(value, lowest) && direction < 0) return written(lowest, decimals);
  const steps = new Deci(value).div(step);
  const next = (direction > 0 ? steps.floor().add(1) : steps.ceil().sub(1)).mul(step);
  if (max !== undefined && next.gt(max)) return written(max, decimals);
  return written(lowest !== undefined && next.lt(lowest) ? lowest : next, decimals);
}

/** How far the text's figures reach in front of the caret, and where that is among other separators. */
export function caretAfter(text: string, figures: number): number {
  let at = 0;
  for (let left = figures; left > 0 && at < text.length; at++) if (text[at] !== ',') left--;
  return at;
}

function written(value: Numeric, decimals = 0): string {
  return new Deci(value).toFixed(decimals);
}

/** Wide characters and the full stop that a Chinese keyboard gives for the point. */
function usualSigns(text: string): string {
  return text.normalize('NFKC').replace(/\s/g, '').replaceAll('。', '.').replaceAll('−', '-');
}

function short(text: string): string {
  const line = text.trim().replace(/\s+/g, ' ');
  return line.length > 20 ? `${line.slice(0, 20)}…` : line;
}
