// The latest trades of a security, the newest first.

const MOST = 50;

interface Trade {
  /** 17 digits. */
  timevalue: string;
}
const dayOf = ({ timevalue }: Trade) => timevalue.slice(0, 8);

/** The answer may have had the trade that is pushed next. */
export const isTold = (trade: Trade, newest: Trade | undefined) =>
  trade.timevalue === newest?.timevalue && JSON.stringify(trade) === JSON.stringify(newest);

/** An answer and the first trade of another day take the place of what is listed; others come on top of it. */
export function joinTrades<T extends Trade>(listed: readonly T[], heard: readonly T[]): readonly T[] {
  const [first] = heard;
  const [newest] = listed;
  if (!first || (heard.length === 1 && isTold(first, newest))) return listed;
  const isAnew = heard.length > 1 || !newest || dayOf(first) > dayOf(newest);
  return (isAnew ? heard : [first, ...listed]).slice(0, MOST);
}

/** Trades of one moment at the end of the list: the next page begins with them, as only a whole moment can be found again. */
export function lastMoment(held: readonly Trade[]): number {
  const last = held.at(-1)?.timevalue;
  return held.length - held.findIndex(({ timevalue }) => timevalue === last);
}

/**
 * The list with an older page behind it. The page was asked for by its distance from the newest trade, and new ones have
 * pushed it back since: it begins with trades that are held.
 */
export function withOlder<T extends Trade>(held: readonly T[], page: readonly T[]): readonly T[] {
  const last = held.at(-1);
  if (!last) return page;
  return [...held, ...page.filter(({ timevalue }) => timevalue <= last.timevalue).slice(lastMoment(held))];
}

/** What an older page is asked for: so many, `again` of which are held. */
interface PageWish {
  count: number;
  again: number;
}

/**
 * What is known once that page has come. After a long outage more trades are new than anybody has counted: a whole page of
 * what is held says so, and the next one is looked for further back.
 */
export function takeOlder<T extends Trade>(
  { held, fresh }: { held: readonly T[]; fresh: number },
  page: readonly T[],
  { count, again }: PageWish,
): { held: readonly T[]; fresh: number; isWhole: boolean } {
  const next = withOlder(held, page);
  const isWhole = page.length < count;
  return { held: next, isWhole, fresh: fresh + (isWhole || next.length > held.length ? 0 : count - again) };
}

/** How many of those that came are newer than what is known: a list that is told again has older ones too. */
export function countNewer(heard: readonly Trade[], newest: Trade | undefined): number {
  const [first] = heard;
  if (first && heard.length === 1) return isTold(first, newest) ? 0 : 1;
  return newest ? heard.filter(({ timevalue }) => timevalue > newest.timevalue).length : 0;
}
