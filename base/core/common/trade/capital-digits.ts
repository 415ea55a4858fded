// An amount or quantity in the capital digits of Chinese banking, for the screens where an order is confirmed.

export interface CapitalPiece {
  text: string;
  color?: 'red';
}

export interface CapitalDigits {
  /** "" when the value can't be written, "零元" for no money. */
  text?: string;
  capitalChineseDigit?: string;
  /** One piece a character, the units marked. */
  ele?: CapitalPiece[];
}

const DIGITS = '零壹贰叁肆伍陆柒捌玖';
const PLACES = '千百拾万千百拾亿千百拾万千百拾';
const UNITS = '万亿份元张手点篮股萬';
/** Things are counted to the point; what stands behind it is read digit by digit. */
const COUNTED = ['%', '张', '股', '篮', '份', '万元'];

/** Applied in this order, each to the whole text. "_" holds the place of a digit without a name. */
const tidying: [RegExp, string][] = [
  [/零[分千拾百角]/g, '零'],
  [/零+/g, '零'],
  [/零([万亿份元张手篮股])/g, '$1'],
  [/亿万/g, '亿'],
  [/^壹拾/, '拾'],
  [/^元零?/, ''],
  [/_/g, ''],
  [/零+$/, ''],
  [/(.)零点/g, '$1点'],
  [/点$/, ''],
];

export function getCapitalChineseDigit(value: string | number, unit: string): CapitalDigits {
  const [, whole, fraction = ''] = /^(0|[1-9]\d*)(?:\.(\d+))?$/.exec(String(value).trim()) ?? [];
  if (whole === undefined) return { text: '' };
  const places = PLACES + (COUNTED.includes(unit) ? '点__' : `${unit}角分`);
  const digits = whole + fraction.slice(0, 2).padEnd(2, '0');
  if (digits.length > places.length) return { text: '' };

  const offset = places.length - digits.length;
  const read = Array.from(digits, (digit, i) => `${DIGITS[Number(digit)]}${places[offset + i]}`).join('');
  if (read === '零元零角零分') return { text: '零元' };
  const tidy = tidying.reduce((text, [pattern, by]) => text.replace(pattern, by), read);
  // 1.5 of 10,000 yuan is 壹点伍 times 萬: "壹萬伍角" would name another amount
  const text = unit === '万元' ? `${tidy || '零'}萬` : tidy;
  return { capitalChineseDigit: text, ele: Array.from(text, pieceOf) };
}

function pieceOf(character: string): CapitalPiece {
  const text = character === '萬' ? '万元' : character;
  return UNITS.includes(character) ? { text, color: 'red' } : { text };
}
