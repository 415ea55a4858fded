import { BadInput } from '../common/procedure-server';

// What procedures are given is unknown until they have looked at it.

export function text(value: unknown): string {
  if (typeof value !== 'string') throw new BadInput('A text was expected');
  return value;
}

/** Letters, digits and underscores, so that it can stand in a path. */
export function name(value: unknown): string {
  if (!/^\w+$/.test(text(value))) throw new BadInput('A name was expected');
  return text(value);
}

export function record(value: unknown): Record<string, unknown> {
  if (typeof value !== 'object' || value === null) throw new BadInput('A record was expected');
  return value as Record<string, unknown>;
}

export function list(value: unknown): unknown[] {
  if (!Array.isArray(value)) throw new BadInput('A list was expected');
  return value;
}

export function positive(value: unknown): number {
  const number = Number(value);
  if (!(number > 0 && number < Number.POSITIVE_INFINITY)) throw new BadInput('A number above 0 was expected');
  return number;
}

export function whole(value: unknown): number {
  if (!Number.isSafeInteger(value)) throw new BadInput('A whole number was expected');
  return value as number;
}
