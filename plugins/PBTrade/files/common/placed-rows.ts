import type { TradeRow } from '@ob/trade';
import { fileOf } from '../../data/common/instr-index';
import type { CancelRow } from './file-requests';
import { type FileRow, isDone, type RowResult } from './row-results';

interface Placed {
  /** When the file was read that used the number last. */
  readonly start: string;
  /** Requests under this number that have no result yet. */
  open: number;
  /** How many of that file's rows the firm has taken. */
  taken: number;
}

/**
 * What this window has placed under which numbers, for cancels that follow at once: a number may be used again, and the
 * records show its newest instruction a moment later than the answer to it.
 */
export class PlacedRows {
  /** Also what nothing has come of: a cancel of that doesn't mean an earlier use of its number. */
  private readonly placed = new Map<string, Placed>();

  begin(start: string, rows: readonly FileRow[]): void {
    for (const key of keysOf(rows)) {
      const known = this.placed.get(key);
      const taken = known?.start === start ? known.taken : 0;
      this.placed.set(key, { start, open: (known?.open ?? 0) + 1, taken });
    }
  }

  end(start: string, results: readonly RowResult[]): void {
    for (const { row } of results.filter(isDone)) {
      for (const key of keysOf([row])) {
        const known = this.placed.get(key);
        if (known?.start === start) known.taken++;
      }
    }
    for (const key of keysOf(results.map(({ row }) => row))) {
      const known = this.placed.get(key);
      if (known) known.open--;
    }
  }

  /** Whether what a cancel means has been written, whatever became of it. */
  has(row: CancelRow): boolean {
    return this.placed.has(keyOf(row));
  }

  /** Whether it can't be told yet what a cancel means. */
  isAwaited(row: CancelRow): boolean {
    return (this.placed.get(keyOf(row))?.open ?? 0) > 0;
  }

  /** Whether the records show what a cancel means, and not an earlier use of its number. */
  isNewest(row: CancelRow, [first]: readonly TradeRow[]): boolean {
    return first !== undefined && fileOf(first).startTime >= (this.placed.get(keyOf(row))?.start ?? '');
  }

  /** How many instructions a cancel means at least: those of a group may come one after the other. */
  count(row: CancelRow): number {
    return this.placed.get(keyOf(row))?.taken ?? 0;
  }
}

/** Whether a cancel means an instruction among these rows. */
export function isAmong(rows: readonly FileRow[]): (row: CancelRow) => boolean {
  const keys = keysOf(rows);
  return (row) => keys.has(keyOf(row));
}

const rowKey = (projectid: string, no: string) => `${projectid}:${no}`;
const groupKey = (projectid: string, no: string) => `${projectid}#${no}`;
const keyOf = ({ projectid, local_no, isGroup }: CancelRow) => (isGroup ? groupKey : rowKey)(projectid, local_no);
const keysOf = (rows: readonly FileRow[]) =>
  new Set(
    rows.flatMap(({ projectid, no, local_group_no }) => [
      rowKey(projectid, no),
      ...(local_group_no ? [groupKey(projectid, local_group_no)] : []),
    ]),
  );
