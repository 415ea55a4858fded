// CSV for other programs: no quotes, nothing escaped, and no value that could end its cell or its row.

const breaks = /[\n\r,]/g;

export function plainRow(values: readonly unknown[]): string {
  return values.map((value) => `${value ?? ''}`.replace(breaks, '，')).join();
}

export interface PlainCsvEnd {
  /** Between two lines. */
  readonly eol: string;
  /** The file ends with a line end. */
  readonly endLineBreak: boolean;
}

/** What a file gets at its end. `isInLine`: its last line has no end yet. */
export function plainCsvBlock(lines: readonly string[], { eol, endLineBreak }: PlainCsvEnd, isInLine = false): string {
  return (isInLine ? eol : '') + lines.join(eol) + (endLineBreak ? eol : '');
}
