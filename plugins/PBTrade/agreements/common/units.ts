import { Deci, isBlankValue, isDay, marketType, toFixed, writeDay } from '@ob/trade';

// Contracts and requests hold rates and ratios as fractions, forms as percentages. Everything else stands alike in both.

export interface Road {
  /** What a form begins with. */
  toForm(held: unknown): string;
  /** Nothing stays nothing. */
  toWire(typed: unknown): number | '';
}

const percentage = (places: number): Road => ({
  toForm: (held) => (isBlankValue(held) ? '' : new Deci(String(held)).mul(100).toString()),
  toWire: (typed) => (isBlankValue(typed) ? '' : new Deci(String(typed)).div(100).round(places).toNumber()),
});

export const roads = { repoRate: percentage(12), loanRate: percentage(4), ratio: percentage(12) };

/** In per cent. Who agrees to a rate sees all of it: two places do where the third is none. */
export function rateText(held: unknown, places: 2 | 3 = 2): string {
  const text = toFixed(roads.repoRate.toForm(held), 3);
  return places === 2 && text.endsWith('0') ? text.slice(0, -1) : text;
}

const decimals: Readonly<Record<string, number>> = {
  ...{ oriMatchamt: 2, oriInterest: 2, oriSettleAmt: 2, matchamt: 2, interest: 2, settleAmt: 2 },
  ...{ instrqty: 0, denomination: 0, newDenomination: 0 },
};
const ratios = new Set(['oriRatio', 'ratio', 'newRatio']);
const rates = new Set(['oriPrice', 'price']);
const isDayField = (field: string) => /date$/i.test(field);

/** A value as a form tells it that can't be changed there. What isn't known yet is no 0. */
export function formatRepoOpValue(field: string, value: unknown, market?: string): string {
  if (isBlankValue(value)) return '-';
  const text = String(value);
  if (ratios.has(field)) return toFixed(roads.ratio.toForm(text), 2);
  if (rates.has(field)) return rateText(text, market === marketType.sh ? 3 : 2);
  if (isDayField(field) && isDay(text)) return writeDay(text);
  return field in decimals ? toFixed(text, decimals[field]) : text;
}
