import { Decimal } from '../../core/common/decimal';

const units: readonly (readonly [string, number])[] = [
  ['千亿', 1e11],
  ['百亿', 1e10],
  ['十亿', 1e9],
  ['亿', 1e8],
  ['千万', 1e7],
  ['百万', 1e6],
  ['十万', 1e5],
  ['万', 1e4],
];

/** The largest unit that an amount reaches, as the hint above a field: 123000000 reaches "亿". */
export function unitName(amount: unknown): string {
  return units.find(([, size]) => Number(amount) >= size)?.[0] ?? '';
}

/** 123456789 as "1亿2345万6789"; with `decimal` as "1.23456789亿". What is below all units stays a number. */
export function formatAmountWithUnit(amount: number | string, thousands = false, decimal = false): string {
  let rest = new Decimal(amount);
  if (!rest.gte(thousands ? 1000 : 10_000)) return String(amount);
  const used: [string, number][] = [
    ['亿', 1e8],
    ['万', 1e4],
  ];
  if (thousands && !(decimal && rest.gt(10_000))) used.push(['千', 1e3]);
  let text = '';
  for (const [name, size] of used) {
    if (rest.lt(size)) continue;
    const count = decimal ? rest.div(size) : rest.div(size).floor();
    text += count.toFixed() + name;
    rest = rest.sub(count.mul(size));
  }
  return rest.isZero() ? text : text + rest.toFixed();
}
