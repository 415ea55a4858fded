import type { TradeRow } from '@ob/trade';

// Order files are CSV of their own kind: a value that holds commas stands between tabs, and a double quote is a character
// like any other.

export interface CsvLine {
  /** As the file counts its lines: the heading is 1. */
  readonly line: number;
  readonly text: string;
  readonly row: TradeRow;
  /** Values without a column: with a comma in a number all that stand behind it are another column's. */
  readonly hasMore: boolean;
}

export interface CsvTable {
  readonly keys: readonly string[];
  readonly lines: readonly CsvLine[];
  /** The last line, where its writer has not finished it. No order may be made of it. */
  readonly cutOff: CsvLine | undefined;
}

export function parseOrderCsv(text: string): CsvTable {
  const [heading = '', ...rest] = text.split(/\r\n|\n|\r/);
  // sheets have another name for it
  const keys = splitLine(heading).map((key) => key.trim().replace(/^project_id$/, 'projectid'));
  const lines = rest.flatMap((text, index) => {
    if (!text.trim()) return [];
    const values = splitLine(text);
    const row = Object.fromEntries(keys.map((key, column) => [key, values[column] ?? '']));
    const hasMore = values.slice(keys.length).some((value) => value.trim()) || splitsNumber(values, keys);
    return [{ line: index + 2, text, row, hasMore }];
  });
  return { keys, lines, cutOff: isCutOff(heading, rest) ? lines.at(-1) : undefined };
}

/**
 * Where the last columns are empty nothing stands beyond them: 1,000 has become a 1, and a 000 that is nobody's, or stands where
 * a number has no such zeros.
 */
function splitsNumber(values: readonly string[], keys: readonly string[]): boolean {
  return values.some((value, at) => {
    const isRest = /^\d{3}(\.\d+)?$/.test(value) && /^\d{1,3}$/.test(values[at - 1] ?? '');
    return isRest && (!keys[at] || (values.length > keys.length && value.startsWith('0')));
  });
}

/**
 * Nobody knows which of two quantities is meant. Columns that users have for themselves may be called alike, or look so in
 * another encoding.
 */
export const hasTwins = (keys: readonly string[]): boolean =>
  keys.some((key, at) => /^\w+$/.test(key) && keys.indexOf(key) !== at);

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

const NEW_LINE = 10;
/** Most programs write through a buffer of this size, or of several. */
const BUFFER = 4096;

/**
 * What the end of a text says of its writer: nothing is missing ("whole"); its last line has no end, which many programs
 * leave out ("open"); or there must be more to come ("cut"), as a row that lacks columns, or no row at all.
 */
export function endOf(bytes: Uint8Array): 'whole' | 'open' | 'cut' {
  const heading = bytes.indexOf(NEW_LINE);
  if (heading < 0 || heading === bytes.length - 1) return 'cut';
  if (bytes.at(-1) === NEW_LINE) return 'whole';
  if (bytes.length % BUFFER === 0) return 'cut';
  // no character of the encodings that files have holds a comma
  const cells = (from: number, to?: number) => countCells(new TextDecoder('latin1').decode(bytes.subarray(from, to)));
  return cells(bytes.lastIndexOf(NEW_LINE) + 1) < cells(0, heading) ? 'cut' : 'open';
}

const countCells = (line: string) => splitLine(line).length;

/**
 * Whether the last row is a part of one: it has no end, and fewer columns than the others. What is missing may be its
 * algorithm.
 */
function isCutOff(heading: string, rows: readonly string[]): boolean {
  const last = rows.at(-1);
  if (!last?.trim()) return false;
  const others = rows.slice(0, -1).filter((row) => row.trim());
  const least = [heading, ...others].reduce((count, row) => Math.min(count, countCells(row)), Number.POSITIVE_INFINITY);
  return countCells(last) < least;
}
