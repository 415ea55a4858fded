// Log files are read by many and sent around. Whatever is logged passes through here first: the values of members
// named like a secret are blanked, in records, in tables of keys and rows, and in JSON texts, also nested ones.

const secret = String.raw`[\w-]*(?:pwd|passwd|password|cipher_?text|token)|(?:g_)?sessionid`;
const secretName = new RegExp(`^(?:${secret})$`, 'i');
const hint = /pwd|passw|cipher_?text|token|sessionid/i;
/** A member's name and colon. JSON inside JSON has backslashes before its quotes: they are part of the match. */
const secretMember = new RegExp(String.raw`(\\*)"(?:${secret})\1"\s*:\s*`, 'gi');
const blank = '***';

/** A copy as JSON would hold it, without the secrets. */
export function redact(value: unknown): unknown {
  return copy(value, new Map());
}

export function redactText(text: string): string {
  if (!hint.test(text)) return text;
  return redactTable(text) ?? redactMembers(text);
}

export function mayHoldSecret(text: string): boolean {
  return hint.test(text);
}

function copy(value: unknown, seen: Map<object, unknown>): unknown {
  if (typeof value === 'string') return redactText(value);
  if (typeof value !== 'object' || value === null) return value;
  if (seen.has(value)) return seen.get(value);
  if (Array.isArray(value)) {
    const list: unknown[] = [];
    seen.set(value, list);
    for (const item of value) list.push(copy(item, seen));
    return list;
  }
  if (hasOwnForm(value)) return copy(value.toJSON(), seen);
  const record: Record<string, unknown> = {};
  seen.set(value, record);
  const hidden = secretColumns(value as Record<string, unknown>);
  for (const [name, member] of Object.entries(value)) {
    if (secretName.test(name)) record[name] = hide(member);
    else if (name === 'rows' && hidden.size) record[name] = copy(hideColumns(member, hidden), seen);
    else record[name] = copy(member, seen);
  }
  return record;
}

/** Dates, exact numbers and the like say themselves how they are written. */
function hasOwnForm(value: object): value is { toJSON(): unknown } {
  return 'toJSON' in value && typeof value.toJSON === 'function';
}

/** Whether a secret was given at all may be seen. */
function hide(value: unknown): unknown {
  return value === '' || value === null || value === undefined ? value : blank;
}

function secretColumns(table: Record<string, unknown>): Set<number> {
  const keys = Array.isArray(table['keys']) && Array.isArray(table['rows']) ? table['keys'] : [];
  return new Set(keys.flatMap((key, index) => (secretName.test(String(key)) ? [index] : [])));
}

function hideColumns(rows: unknown, hidden: Set<number>): unknown {
  if (!Array.isArray(rows)) return rows;
  return rows.map((row) =>
    Array.isArray(row) ? row.map((cell, index) => (hidden.has(index) ? hide(cell) : cell)) : row,
  );
}

/** Only a table needs to be understood as a whole; any other text keeps its form, and its long numbers. */
function redactTable(text: string): string | undefined {
  if (!/^\s*[[{]/.test(text) || !text.includes('"rows"')) return undefined;
  try {
    return JSON.stringify(redact(JSON.parse(text)));
  } catch {
    return undefined;
  }
}

function redactMembers(text: string): string {
  let result = '';
  let from = 0;
  for (const found of text.matchAll(secretMember)) {
    const start = found.index + found[0].length;
    if (start < from) continue;
    const end = endOfValue(text, start, found[1] ?? '');
    if (end === start) continue;
    result += `${text.slice(from, start)}${found[1]}"${blank}${found[1]}"`;
    from = end;
  }
  return result + text.slice(from);
}

/** Where a text, number or flag ends; `start` itself for an empty text, null, a record or a list. */
function endOfValue(text: string, start: number, slashes: string): number {
  const quote = `${slashes}"`;
  if (!text.startsWith(quote, start)) {
    const plain = /[^\s,}\]"[{\\]*/y;
    plain.lastIndex = start;
    const word = plain.exec(text)?.[0] ?? '';
    return word === 'null' ? start : start + word.length;
  }
  const content = start + quote.length;
  if (text.startsWith(quote, content)) return start;
  // At each level of nesting a backslash doubles and a quote gets one more, so the run before a quote tells whose it is
  for (let at = text.indexOf('"', content); at >= 0; at = text.indexOf('"', at + 1)) {
    let run = 0;
    while (at - run > content && text[at - run - 1] === '\\') run++;
    if (run % (2 * (slashes.length + 1)) === slashes.length) return at + 1;
  }
  // cut off in the middle of a secret
  return text.length;
}
