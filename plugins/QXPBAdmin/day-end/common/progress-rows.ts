import { FINISH_FLAG, type TradeRow, textOf, WORK_STATE } from '@ob/trade';
import type { ProgressAnswer } from './log-tree';

// Rows of a list whose work is under way: what becomes of one with each thing that happens.

export type RowEvent = 'ready' | 'start' | 'update' | 'done';

export interface RowCodes {
  readonly waiting: string;
  readonly running: string;
  /** The field that says whether it is finished, if there is one. */
  readonly flag?: string;
}

const { done, failed } = WORK_STATE;

/** One that has failed isn't changed by later answers. */
export function rowAfter(codes: RowCodes, event: RowEvent, row: TradeRow, isSuccess = true): TradeRow {
  const { waiting, running, flag } = codes;
  const flagged = (value: string) => (flag ? { [flag]: value } : {});
  if (event === 'ready') return { ...row, percent: 0, state: waiting, ...flagged(FINISH_FLAG.open) };
  if (event === 'start') return { ...row, percent: 0, state: running, ...flagged(FINISH_FLAG.open) };
  if (row['state'] === failed) return row;
  if (event === 'update') return { ...row, state: running };
  return {
    ...{ ...row, ...(isSuccess && { percent: Number(row['percent']) || 100 }) },
    ...{ state: isSuccess ? done : failed, ...flagged(isSuccess ? FINISH_FLAG.done : FINISH_FLAG.failed) },
  };
}

/** All rows, with what has become of those that are named by their keys. How far one is counts while it is under way. */
export function rowsAfter(
  codes: RowCodes,
  event: RowEvent,
  rows: readonly TradeRow[],
  changed: readonly TradeRow[],
  isSuccess = true,
): readonly TradeRow[] {
  const byKey = new Map(changed.map((row) => [row['kid'], row]));
  return rows.map((row) => {
    const now = byKey.get(row['kid']);
    return now ? rowAfter(codes, event, { ...row, percent: now['percent'] ?? row['percent'] }, isSuccess) : row;
  });
}

/**
 * How the firm says that a row stands, in the words of an answer. `before` is the row as it was when its work was sent: an end
 * that it had then already says nothing of this run, unless that has begun at a firm that tells what runs. Others say the same
 * of work under way as of work that they never got.
 */
export function standingOf(
  row: TradeRow | undefined,
  flag: string,
  before?: TradeRow,
  hasBegun = true,
): ProgressAnswer | 'none' | undefined {
  if (!row) return undefined;
  const answer = (percent: number, msg = '') => ({ errcode: 0, errmsg: '', data: [{ percent, code: '', msg }] });
  if (row['state'] === WORK_STATE.running) return answer(Math.min(99, Number(row['percent']) || 0));
  const tellsStates = row['state'] !== undefined;
  const isOfThisRun = hasBegun && tellsStates;
  if (before && !isOfThisRun && row[flag] !== FINISH_FLAG.open && row[flag] === before[flag]) return undefined;
  if (row[flag] === FINISH_FLAG.done) return answer(100, '后台已处理完成');
  if (row[flag] === FINISH_FLAG.failed)
    return { errcode: -1, errmsg: textOf(row['remark']) || '后台处理失败', data: [] };
  return tellsStates ? 'none' : undefined;
}

export interface StateCounts {
  total: number;
  done: number;
  failed: number;
  running: number;
  waiting: number;
}

export function countStates(rows: readonly TradeRow[], running: string = WORK_STATE.running): StateCounts {
  const of = (state: string) => rows.filter((row) => row['state'] === state).length;
  const counts = { total: rows.length, done: of(done), failed: of(failed), running: of(running) };
  return { ...counts, waiting: counts.total - counts.done - counts.failed - counts.running };
}
