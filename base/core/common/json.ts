import { processLog } from './process-log';

/** An object or list met a second time, in a cycle or merely shared, is written as this. */
const REPEATED = '[Circular]';

/** JSON text of anything, also of what holds itself. */
export function safeStringify(value: unknown): string {
  const seen = new Set<unknown>();
  return JSON.stringify(value, (_key, member: unknown) => {
    if (typeof member === 'bigint') return String(member);
    if (typeof member !== 'object' || member === null) return member;
    if (seen.has(member)) return REPEATED;
    seen.add(member);
    return member;
  });
}

/** The parsed value. A broken text is logged and read as an empty object; what comes back is still to be looked at. */
export function safeJSONParse(text: string): unknown {
  try {
    return parseExactly(text);
  } catch (error) {
    processLog.error('[safeJSONParse]', error);
    return {};
  }
}

/** Digits of texts stay as they are: only where a number may begin is there something to do. */
const LONG = /(?:^|[:,[])\s*-?\d{16}/;
/** Texts in a loop of their own: files come as texts of many megabytes, for which a choice at each letter is too much. */
const PARTS = /"[^"\\]*(?:\\.[^"\\]*)*"|(?<![\d.])-?\d{16,}(?![\d.eE])/g;

/** Whole numbers that JavaScript would round come as texts: numbers of orders have 64 bits. */
export function parseExactly(text: string): unknown {
  if (!LONG.test(text)) return JSON.parse(text);
  const isRounded = (part: string) => part[0] !== '"' && !Number.isSafeInteger(Number(part));
  return JSON.parse(text.replace(PARTS, (part) => (isRounded(part) ? `"${part}"` : part)));
}
