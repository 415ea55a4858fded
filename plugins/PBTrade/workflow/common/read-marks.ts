/*
 * Keeps a set of ids for the current day in memory and writes it to a store under one key. Both
 * public methods go through `today`, which reuses the set while the date is unchanged; otherwise
 * it loads the stored one, or starts empty if that is of another day or malformed.
 */
import { type Clock, formatDate, isRecord } from '@ob/trade';

const KEY = 'readKids';

interface Marks {
  readonly date: string;
  readonly data: readonly unknown[];
}

/** Which of today's instructions the user has looked at. The day is the one on which it is asked. */
export class ReadMarks {
  private known: { date: string; kids: Set<unknown> } | undefined;

  constructor(
    private readonly clock: Pick<Clock, 'now'>,
    private readonly store: { get(key: string): unknown; set(key: string, value: Marks): unknown },
  ) {}

  isRead(kid: unknown): boolean {
    return this.today().has(kid);
  }

  /** False: it was read before. */
  read(kid: unknown): boolean {
    const kids = this.today();
    if (kids.has(kid)) return false;
    kids.add(kid);
    // The whole set goes out with its date, as an array, and replaces what an earlier day left.
    this.store.set(KEY, { date: this.day(), data: [...kids] });
    return true;
  }

  private today(): Set<unknown> {
    const date = this.day();
    if (this.known?.date === date) return this.known.kids;
    const stored = this.store.get(KEY);
    const isOfToday = isRecord(stored) && stored['date'] === date && Array.isArray(stored['data']);
    const kids = new Set<unknown>(isOfToday ? (stored['data'] as unknown[]) : []);
    this.known = { date, kids };
    return kids;
  }

  private day(): string {
    return formatDate('yyyyMMdd', new Date(this.clock.now()));
  }
}
