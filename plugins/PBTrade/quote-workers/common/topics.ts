import type { SecuId } from '@ob/quotes';
import { QuoteExchange, textOf } from '@ob/trade';

// Windows name exchanges, periods and sort keys by number, by numeric text or by name in any letters.

/** An enumeration as TypeScript makes it: names lead to numbers, and numbers to names. */
export type Names = Readonly<Record<string, string | number>>;

export function buildTopic(...parts: readonly unknown[]): string {
  return parts.join('.');
}

/** The member's number; `otherwise` for what is no member. */
export function memberOf(names: Names, value: unknown, otherwise = 0): number {
  const key = typeof value === 'string' ? value.trim().toUpperCase() : String(value);
  const found = names[key];
  return typeof found === 'number' ? found : found === undefined ? otherwise : Number(key);
}

export function exchangeToNum(exchange: unknown): number {
  return memberOf(QuoteExchange, exchange);
}

export function exchangeToStr(exchange: number): string {
  return String(QuoteExchange[exchange] ?? exchange);
}

export function secuIdOf({ exchange, code }: Readonly<Record<string, unknown>>): SecuId {
  return { exchange: exchangeToNum(exchange), code: textOf(code) };
}

export function numberOf(value: unknown, otherwise = 0): number {
  return Number(value ?? otherwise) || 0;
}

const LAST_SEQ = 0xffffffff;

/** Numbers for requests: they begin at 2 and go on from 1 after the last one. */
export function clientSeqs(last = 1): () => number {
  let current = last;
  return () => {
    current = current >= LAST_SEQ ? 1 : current + 1;
    return current;
  };
}
