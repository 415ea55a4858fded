import { type NumberRules, pastedNumber, typedNumber } from './form/number-text';

/** What a field holds after a change, and what the user has to be told when it isn't what was put in. */
export interface Filtered {
  value: string;
  fault?: string;
}

/** What a field of these numbers holds when its text changes from `before` to `text`. */
function filtered(text: string, before: string, rules: NumberRules): Filtered {
  // a key that doesn't fit does nothing; a text from elsewhere is taken whole or refused
  if (newLetters(text, before) <= 1 && !text.includes(','))
    return { value: text && (typedNumber(text, rules) ?? before) };
  const pasted = pastedNumber(text, rules);
  return 'value' in pasted ? pasted : { value: before, fault: pasted.fault };
}

export function filterInteger(text: string, before = ''): Filtered {
  return filtered(text, before, {});
}

export function filterDecimal(text: string, before = '', decimals = 2): Filtered {
  return filtered(text, before, { decimals });
}

/** More than all of it is all of it. */
export function filterPercent(text: string, before = '', decimals = 2): Filtered {
  const found = filtered(text, before, { decimals });
  return Number(found.value) > 100 ? { ...found, value: '100' } : found;
}

/** How many stand between what begins and what ends both texts. */
function newLetters(text: string, before: string): number {
  const least = Math.min(text.length, before.length);
  let [start, end] = [0, 0];
  while (start < least && text[start] === before[start]) start++;
  while (end < least - start && text.at(-1 - end) === before.at(-1 - end)) end++;
  return text.length - start - end;
}
