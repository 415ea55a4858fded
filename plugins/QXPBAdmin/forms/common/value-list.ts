import { processLog, textOf } from '@ob/trade';
import { type CtrlStyles, sameStyles } from './ctrl-styles';

// What choosing something in one field means for others, in the firm's own words:
//
//     <D>projectid&>:0|FilterText=fundid={*fundid}#?|FilterText=^<A>paramvalue&1|10012#2|10013
//
// Sections end with "^". Each names the fields that it is about, and what holds for them in which case. Of the cases the first
// counts that fits, and "?" when none does. A and C give another dictionary, B and D other styles, G another table with the
// columns to show, I what holds in any case. Which letter of a pair is written makes no difference here.

export interface LinkCase {
  /** "=", "<>", ">", ">=", "<", "<=", or "[]": one of a list. */
  readonly operator: string;
  /** "?" for all that no other case fits. */
  readonly value: string;
  readonly change: LinkChange;
}

/** What becomes of a field. */
export interface LinkChange {
  readonly ctrlstyles: CtrlStyles;
  readonly dictitem?: string;
  /** Columns of that table: what is chosen, and what is read. */
  readonly keyfield?: string;
  readonly valuefield?: string;
  readonly value?: string;
}

export interface LinkRule {
  readonly kind: string;
  readonly fields: readonly string[];
  readonly cases: readonly LinkCase[];
}

/** A text that holds "true" or "false" is that. */
export function tryTransformToBoolean(value: unknown): unknown {
  const text = textOf(value).toLowerCase();
  return /true|false/.test(text) ? text === 'true' : value;
}

export function formatLbminValuelist(text: unknown): LinkRule[] {
  return textOf(text)
    .split('^')
    .flatMap((section) => {
      const [, letter = '', rest = ''] = /^<(\w)>(.*)$/s.exec(section.trim()) ?? [];
      const kind = letter.toUpperCase();
      if (!kind) return [];
      if (kind === 'I') return namedCases(rest);
      if (!'ABCDG'.includes(kind)) {
        processLog.warn('[QXPBAdmin][valuelist] not acted on:', section);
        return [];
      }
      const [names = '', ...cases] = rest.split('&');
      const fields = names
        .split(',')
        .map((name) => name.trim())
        .filter(Boolean);
      return [{ kind, fields, cases: splitList(cases.join('&'), '#').map((one) => caseOf(kind, one)) }];
    });
}

/** "name|attributes#name|attributes": in any case. */
const namedCases = (text: string): LinkRule[] =>
  splitList(text, '#').map((part) => {
    const [name, attributes] = cut(part, '|');
    return { kind: 'I', fields: [name], cases: [{ operator: '=', value: '?', change: styled(attributes) }] };
  });

function caseOf(kind: string, text: string): LinkCase {
  const [condition, said] = cut(text, '|');
  const [, operator = '=', value = ''] = /^(?:([^:]+):)?(.*)$/s.exec(condition) ?? [];
  return {
    operator: operator.toLowerCase() === 'in' ? '[]' : operator,
    value: value.trim(),
    change: changeOf(kind, said),
  };
}

function changeOf(kind: string, said: string): LinkChange {
  if ('BD'.includes(kind)) return styled(said);
  if (kind !== 'G') return { ctrlstyles: {}, dictitem: said.trim() };
  const [dictitem = '', ...columns] = said.split(';').map((part) => part.trim());
  const column = (name: string) =>
    columns
      .find((part) => part.toLowerCase().startsWith(`${name}=`))
      ?.slice(name.length + 1)
      .toLowerCase();
  const [keyfield, valuefield] = [column('keyfield'), column('valuefield')];
  return { ctrlstyles: {}, dictitem, ...(keyfield && { keyfield }), ...(valuefield && { valuefield }) };
}

function styled(attributes: string): LinkChange {
  const { value, ...ctrlstyles } = Object.fromEntries(
    splitList(attributes, ';').map((part) => {
      const [name, text] = cut(part, '=');
      return [name.toLowerCase(), tryTransformToBoolean(text)];
    }),
  );
  return { ctrlstyles: sameStyles(ctrlstyles), ...(value !== undefined && { value: textOf(value) }) };
}

/**
 * What a choice means for the other fields. Of several chosen things one is enough, but for "<>", which none may meet. Nothing
 * chosen is neither greater nor less than anything.
 */
export function getLinkCtrlsByLbminValueList(
  rules: readonly LinkRule[],
  chosen: unknown,
  names: ReadonlySet<string>,
): Map<string, LinkChange> {
  const values = chosenValues(chosen);
  const changes = new Map<string, LinkChange>();
  for (const { fields, cases } of rules) {
    const found = cases.find((one) => one.value !== '?' && fits(one, values)) ?? cases.find((one) => one.value === '?');
    if (!found) continue;
    for (const name of fields) {
      if (!names.has(name)) {
        processLog.warn('未找到关联组件：', found.change, name);
        continue;
      }
      const before = changes.get(name);
      const ctrlstyles = { ...before?.ctrlstyles, ...found.change.ctrlstyles };
      changes.set(name, { ...before, ...found.change, ctrlstyles });
    }
  }
  return changes;
}

/** As they are sent: a list, or a text with commas. */
export const chosenValues = (value: unknown): string[] =>
  (Array.isArray(value) ? value.map(textOf) : textOf(value).split(',')).map((one) => one.trim()).filter(Boolean);

const byNumber: Readonly<Record<string, (one: number, limit: number) => boolean>> = {
  '>': (one, limit) => one > limit,
  '>=': (one, limit) => one >= limit,
  '<': (one, limit) => one < limit,
  '<=': (one, limit) => one <= limit,
};

function fits({ operator, value }: LinkCase, values: readonly string[]): boolean {
  const compare = byNumber[operator];
  if (compare) return values.some((one) => compare(Number(one), Number(value)));
  if (operator === '[]') return chosenValues(value).some((one) => values.includes(one));
  const isEqual = values.length ? values.includes(value) : value === '';
  return operator === '<>' || operator === '!=' ? !isEqual : isEqual;
}

function cut(text: string, sign: string): [string, string] {
  const at = text.indexOf(sign);
  return at < 0 ? [text.trim(), ''] : [text.slice(0, at).trim(), text.slice(at + 1).trim()];
}

const splitList = (text: string, sign: string): string[] => text.split(sign).filter((part) => part.trim());
