import type { TradeRow } from '@ob/trade';

// Order files are CSV of their own kind: a value that holds commas stands between tabs, and a double quote is a character
// like any other.

export interface CsvLine {
  /** As the file counts its lines: the heading is 1. */
  readonly line: number;
  readonly text: string;
  readonly row: TradeRow;
}

export interface CsvTable {
  readonly keys: readonly string[];
  readonly lines: readonly CsvLine[];
}

export function parseOrderCsv(text: string): CsvTable {
  const [heading = '', ...rest] = text.split(/\r\n|\n|\r/);
  const keys = splitLine(heading).map((key) => key.trim());
  const lines = rest.flatMap((text, index) => {
    if (!text.trim()) return [];
    const values = splitLine(text);
    const row = Object.fromEntries(keys.map((key, column) => [key, values[column] ?? '']));
    return [{ line: index + 2, text, row }];
  });
  return { keys, lines };
}

/** A tab that nothing closes is no quote: it must not join what stands behind it. */
const VALUE = /\t([^\t]*)\t(?=,|$)|([^,]*)/y;

function splitLine(line: string): string[] {
  const values: string[] = [];
  for (VALUE.lastIndex = 0; VALUE.lastIndex <= line.length; VALUE.lastIndex++) {
    const found = VALUE.exec(line);
    values.push(found?.[1] ?? found?.[2] ?? '');
    if (VALUE.lastIndex >= line.length) break;
  }
  return values;
}

/**
 * Whether nothing shows that its writer isn't done yet: there are rows, and the last line has its end. Otherwise it may be
 * half a line, and a quantity without its last digits.
 */
export function isWholeText(bytes: Uint8Array): boolean {
  return bytes.at(-1) === NEW_LINE && bytes.indexOf(NEW_LINE) < bytes.length - 1;
}

const NEW_LINE = 10;
