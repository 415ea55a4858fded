// The latest trades of a security, the newest first.

const MOST = 50;

interface Trade {
  /** 17 digits. */
  timevalue: string;
}
const dayOf = ({ timevalue }: Trade) => timevalue.slice(0, 8);

/** An answer and the first trade of another day take the place of what is listed; others come on top of it. */
export function joinTrades<T extends Trade>(listed: readonly T[], heard: readonly T[]): readonly T[] {
  const [first] = heard;
  const [newest] = listed;
  if (!first) return listed;
  const isAnew = heard.length > 1 || !newest || dayOf(first) > dayOf(newest);
  return (isAnew ? heard : [first, ...listed]).slice(0, MOST);
}
