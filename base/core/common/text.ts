// Texts with places to fill in, and what settings forms accept.

/**
 * Fills "{0}", "{1}" … with the arguments, one position after the other: a place that an earlier argument brings in is
 * filled by a later one. Places without an argument stay.
 */
export function format(text: string, ...args: unknown[]): string {
  return args.reduce<string>((filled, arg, position) => filled.replaceAll(`{${position}}`, () => String(arg)), text);
}

/** What was thrown, in its own words. */
export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error ?? ''));

/** The same for users, who are told something whatever was thrown. */
export const reasonOf = (error: unknown): string => errorText(error) || '原因未知';

const run = '[^\\s(),.:;<>@[\\]\\\\"]+';
const email = new RegExp(
  `^(?:${run}(?:\\.${run})*|".+")@(?:\\[\\d{1,3}(?:\\.\\d{1,3}){3}\\]|(?:[A-Za-z\\d-]+\\.)+[A-Za-z]{2,})$`,
);

/** A list passes when each of its members does. */
export function isEmail(value: string | readonly string[]): boolean {
  return typeof value === 'string' ? email.test(value) : value.every((member) => email.test(member));
}

/** 12 or 12px */
export function isSpecificSize(value: unknown): boolean {
  return /^\d+(px)?$/.test(String(value));
}

/** The code point of the first character, undefined for an empty text. */
export function formatCharToASCII(text: string): number | undefined {
  return text.codePointAt(0);
}

/** Each item with a key of its own, "prefix:index". */
export function keysOfList(items: readonly string[], prefix: string): Record<string, string> {
  return Object.fromEntries(items.map((item, index) => [item, `${prefix}:${index}`]));
}

/** Each of the object's keys as "prefix:key", or as itself without a prefix. */
export function keysOfObject<K extends string>(object: Readonly<Record<K, unknown>>, prefix = ''): Record<K, string> {
  const keys = Object.keys(object).map((key) => [key, prefix ? `${prefix}:${key}` : key]);
  return Object.fromEntries(keys) as Record<K, string>;
}
