import { formatDate } from '../../base/core/common/date';

/** The day and the time of day as numbers, as records have them: 20261231 and 93000. */
export function momentAt(ms: number): { date: number; time: number } {
  const now = new Date(ms);
  return { date: Number(formatDate('yyyyMMdd', now)), time: Number(formatDate('hhmmss', now)) };
}
