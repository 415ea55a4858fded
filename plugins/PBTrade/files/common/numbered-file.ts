import { type TradeRow, textOf } from '@ob/trade';
import { nameByLine, type RowFault } from './instr-file';
import type { CheckRow, RowContext } from './row-context';

export interface RowNumber {
  /** The column that has it. */
  readonly column: string;
  readonly caption: string;
}

/** The rows of a file in which each has a number of its own, as they come. They are handed on as they were read. */
export class NumberedFile {
  private readonly linesByNo = new Map<string, number>();
  readonly data: TradeRow[] = [];

  constructor(
    private readonly context: RowContext,
    private readonly number: RowNumber,
    private readonly check: CheckRow,
  ) {}

  get effective(): number {
    return this.data.length;
  }

  take(row: TradeRow, line: number): readonly RowFault[] {
    const { column, caption } = this.number;
    const number = textOf(row[column]);
    const first = this.linesByNo.get(number);
    if (number && !first) this.linesByNo.set(number, line);
    const repeated = first ? `第${line}行：${caption}“${number}”与第${first}行重复` : '';
    const message = this.check(row, line, this.context) || repeated;
    if (message) return [{ line, row, no: number && !first ? number : nameByLine(number, line), message }];
    this.data.push({ ...row, dataLine: line });
    return [];
  }
}
