import { PBDicts as F, formatTimeOfDay, type TradeRow, textOf } from '@ob/trade';
import { markOf, type ReadMarks } from '../common/intention-list';

const marks = { new: '新', change: '改' } as const;

/** The time of an intention, behind what its user has not seen of it yet. */
export function markedTime(row: TradeRow, read: ReadMarks): object | undefined {
  const mark = markOf(row, read);
  if (!mark) return undefined;
  return (
    <span className="intention-time">
      <i className={mark}>{marks[mark]}</i>
      {formatTimeOfDay(textOf(row[F.FN_UPDATETIME]))}
    </span>
  );
}
