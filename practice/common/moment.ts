import { formatDate } from '../../base/core/common/date';

export interface Moment {
  readonly date: number;
  readonly time: number;
}

/** The day and the time of day as numbers, as records have them: 20261231 and 93000. */
export function momentAt(ms: number): Moment {
  const now = new Date(ms);
  return { date: Number(formatDate('yyyyMMdd', now)), time: Number(formatDate('hhmmss', now)) };
}
