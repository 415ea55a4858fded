/** Between pages of which some are left out. */
export const GAP = -1;

/** The pages that a pager offers, at most `most` of them: always the first and the last, and those around the current. */
export function pageItems(current: number, last: number, most: number): number[] {
  if (last < 1) return [];
  const half = (most - 1) / 2;
  const hasLeft = last > most && current > most - half;
  const hasRight = last > most && current < last - half;
  const around = Math.max(0, Math.floor((most - 2) / 2) - 1);
  const from = hasLeft ? (hasRight ? current - around : last - (most - 3)) : 2;
  const to = hasRight ? (hasLeft ? current + around : most - 2) : last - 1;
  const middle = Array.from({ length: Math.max(0, to - from + 1) }, (_, index) => from + index);
  return [1, ...(hasLeft ? [GAP] : []), ...middle, ...(hasRight ? [GAP] : []), ...(last > 1 ? [last] : [])];
}
