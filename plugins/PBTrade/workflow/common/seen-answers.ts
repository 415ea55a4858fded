import { PBDicts as F, type RowOutcome, type TradeRow } from '@ob/trade';
import type { ExchangeHost } from './thrown-out';

/**
 * What the firm's records show of it is done, though the answer is late or lost. `isSeen`: whether a record shows it, and whether it
 * does so before the time for an answer is over: an order may be thrown out a moment after it is there. All that was sent at once
 * waits for one answer: the records end that sooner only where they show everything.
 */
export async function heardOfRecords(
  { record, onInstrs }: Pick<ExchangeHost, 'record' | 'onInstrs'>,
  rows: readonly TradeRow[],
  isSeen: (record: TradeRow, isInTime: boolean) => boolean,
  send: () => Promise<readonly RowOutcome[]>,
): Promise<readonly RowOutcome[]> {
  const shows = (row: TradeRow, isInTime: boolean) => {
    const now = record(row[F.FN_KID]);
    return now !== undefined && isSeen(now, isInTime);
  };
  // what was so before says nothing
  const before = new Set(rows.filter((row) => shows(row, false)).map(({ kid }) => kid));
  const isDone = (row: TradeRow, isInTime: boolean) => !before.has(row['kid']) && shows(row, isInTime);
  const done = (row: TradeRow): RowOutcome => ({ row, state: 'done', reason: '' });
  let end = (_outcomes: readonly RowOutcome[]) => {};
  const seen = new Promise<readonly RowOutcome[]>((resolve) => {
    end = resolve;
  });
  // thousands may be passed at once, and pushes tell of them bit by bit: none is looked at again
  const open = new Set(rows);
  const listening = onInstrs(() => {
    for (const row of open) {
      if (!isDone(row, true)) return;
      open.delete(row);
    }
    end(rows.map(done));
  });
  try {
    const outcomes = await Promise.race([send(), seen]);
    return outcomes.map((outcome) =>
      outcome.state === 'unknown' && isDone(outcome.row, false) ? done(outcome.row) : outcome,
    );
  } finally {
    listening.dispose();
  }
}
