import { textOf } from './row';

// The names and kinds of all securities, as the trading window tells them to whoever names records. They are a hundred
// thousand, and the message goes to every place that listens: as one text it costs each a tenth of what records do.

export interface ToldSecurity {
  name?: string | undefined;
  stktype?: string | undefined;
}

const [FIELD, LINE] = ['\t', '\n'];

export function tellSecurities(
  all: Iterable<{ market: unknown; stkcode: unknown; name?: unknown; stktype?: unknown }>,
): string {
  const lines: string[] = [];
  for (const { market, stkcode, name, stktype } of all) {
    lines.push(`${market}:${stkcode}${FIELD}${textOf(stktype)}${FIELD}${textOf(name).replace(/[\t\n]/g, ' ')}`);
  }
  return lines.join(LINE);
}

/** By "market:stkcode". What was empty is missing. */
export function toldSecurities(told: unknown): ReadonlyMap<string, ToldSecurity> {
  const securities = new Map<string, ToldSecurity>();
  if (typeof told !== 'string' || !told) return securities;
  for (const line of told.split(LINE)) {
    const [key = '', stktype, name] = line.split(FIELD);
    securities.set(key, { name: name || undefined, stktype: stktype || undefined });
  }
  return securities;
}
