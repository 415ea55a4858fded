/*
 * Narrows a list of classes to those that match typed text and puts them in order of their
 * numbers. findClasses trims and lowers the query once, matcherOf turns it into a test, and
 * tokensOf cuts query and names alike so that their pieces can be compared.
 */
import type { ClassRow } from '../../common/risk-base-store';

// Classes are found by parts of their names, or by their numbers.

/** Digits stay together, letters pair up, and every other character stands for itself. */
export function tokensOf(text: string): string[] {
  const tokens: string[] = [];
  let isOpen = false;
  for (const letter of text.toLowerCase()) {
    if (/\s/.test(letter)) {
      isOpen = false;
      continue;
    }
    const last = tokens.at(-1) ?? '';
    // 'abc12债券' becomes 'ab', 'c', '12', '债', '券'. A space closes the piece before it, so '1 2'
    // stays two pieces.
    const joins = /\d/.test(letter)
      ? /^\d+$/.test(last)
      : /\p{L}/u.test(letter) && isLatin(letter) && isOneLetter(last);
    if (isOpen && joins) tokens[tokens.length - 1] = last + letter;
    else tokens.push(letter);
    isOpen = true;
  }
  return tokens;
}

const isLatin = (letter: string) => /[a-z]/.test(letter);
const isOneLetter = (token: string) => token.length === 1 && isLatin(token);

/** By their numbers. */
export function findClasses<T extends Pick<ClassRow, 'class_sno' | 'class_name'>>(
  classes: readonly T[],
  query: string,
): T[] {
  const wanted = query.trim().toLowerCase();
  const isFound = matcherOf(wanted);
  return classes.filter(isFound).toSorted((a, b) => Number(a.class_sno) - Number(b.class_sno));
}

function matcherOf(wanted: string): (one: Pick<ClassRow, 'class_sno' | 'class_name'>) => boolean {
  if (!wanted) return () => true;
  // A lone 'b' would miss the piece 'ab', so one character is looked for anywhere in the name or
  // number.
  if (wanted.length === 1) {
    return ({ class_name, class_sno }) => class_name.toLowerCase().includes(wanted) || class_sno.includes(wanted);
  }
  const tokens = tokensOf(wanted);
  // Digits may lie inside a longer number: '12' finds '2012'.
  const numbers = tokens.filter((token) => /^\d+$/.test(token));
  const others = tokens.filter((token) => !/^\d+$/.test(token));
  const isNumber = /^\d+$/.test(wanted);
  return ({ class_name, class_sno }) => {
    const name = class_name.toLowerCase();
    const left = tokensOf(name);
    // each part of the name is found once
    const isNamed =
      numbers.every((number) => name.includes(number)) &&
      others.every((token) => {
        const at = left.indexOf(token);
        // A piece that was matched is used up, so '债债' needs a name with two of them.
        if (at >= 0) left.splice(at, 1);
        return at >= 0;
      });
    return isNamed || (isNumber && class_sno.includes(wanted));
  };
}
