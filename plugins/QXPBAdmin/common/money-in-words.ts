import { Decimal, textOf } from '@ob/trade';

const DIGITS = '零壹贰叁肆伍陆柒捌玖';
const SMALL = ['', '拾', '佰', '仟'];
const LARGE = ['', '万', '亿', '兆'];
const PARTS = ['角', '分', '毫', '厘'];
const MOST = '999999999999999.9';

/** 12.5 is 壹拾贰元伍角. What is no number stays as it is; what is too much for these words gives none. */
export function convertNumMoneyToChinese(value: unknown): string {
  const text = textOf(value);
  if (!text) return '';
  if (!/^-?(\d+\.?\d*|\.\d+)$/.test(text)) return text;
  const amount = new Decimal(text);
  if (amount.abs().gte(MOST)) return '';
  const [whole = '', fraction = ''] = amount.abs().toFixed().split('.');
  const parts = [...fraction.slice(0, PARTS.length)].map((digit, at) =>
    digit === '0' ? '' : nameOf(digit) + PARTS[at],
  );
  const said = wholeInWords(whole) + parts.join('');
  if (!said) return '零元整';
  return (amount.isNegative() ? '负 ' : '') + said + (fraction ? '' : '整');
}

const nameOf = (digit: string): string => DIGITS[Number(digit)]!;

function wholeInWords(whole: string): string {
  if (Number(whole) === 0) return '';
  let words = '';
  let zeros = 0;
  for (const [at, digit] of [...whole].entries()) {
    const place = whole.length - 1 - at;
    if (digit === '0') zeros++;
    else {
      words += (zeros ? '零' : '') + nameOf(digit) + SMALL[place % 4];
      zeros = 0;
    }
    // four zeros have no unit of their own
    if (place % 4 === 0 && zeros < 4) words += LARGE[place / 4];
  }
  return `${words}元`;
}
