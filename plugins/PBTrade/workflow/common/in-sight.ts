import type { Clock, TradeRow } from '@ob/trade';
import { PBDicts as F, getInstrKeyID, isHedge, READING, textOf } from '@ob/trade';
import { askedOf, isStillAsked } from './what-is-asked';

// Instructions come, change and go by themselves while somebody's finger is on its way to a key. What he does is meant for
// what stood there when he decided, and nobody reads and decides faster than `READING`.

type Watch = Pick<Clock, 'counted'>;

/** Since when each instruction has stood before the user as it is now. */
export class InSight {
  private readonly known = new Map<string, { readonly shown: TradeRow; readonly since: number }>();

  constructor(private readonly clock: Watch) {}

  see(row: TradeRow): void {
    const kid = textOf(row[F.FN_KID]);
    const before = this.known.get(kid);
    const isKnown = before && isStillAsked(before.shown, row);
    // a part may have been ordered since
    this.known.set(kid, { shown: askedOf(row), since: isKnown ? before.since : this.clock.counted() });
  }

  lose(kid: string): void {
    this.known.delete(kid);
  }

  isSeen(row: TradeRow): boolean {
    const one = this.known.get(textOf(row[F.FN_KID]));
    return one !== undefined && this.clock.counted() - one.since >= READING && isStillAsked(one.shown, row);
  }
}

interface Sight {
  /** He has had the time to read it as it is now. */
  isSeen(row: TradeRow): boolean;
  /** It has come, or changed, a moment ago. */
  isNew(row: TradeRow): boolean;
}

const wholeOf = (row: TradeRow) => (isHedge(row) ? textOf(row[F.FN_HEDGEUUID]) : getInstrKeyID(row));

/**
 * What of the ticked rows a press is for. Where more come all the time, who wants no question isn't asked at each press: what
 * is new waits for the next one, with all of its instruction. What stands where he hasn't looked is asked about, and so are
 * new ones when there is nothing else. A question names only some, so what he doesn't know comes first.
 */
export function meantBy(
  rows: readonly TradeRow[],
  isAsked: boolean,
  { isSeen, isNew }: Sight,
): { readonly rows: readonly TradeRow[]; readonly isAsked: boolean } {
  const fresh = new Set(rows.filter(isNew).map(wholeOf));
  const old = rows.filter((row) => !fresh.has(wholeOf(row)));
  if (!isAsked && old.length && old.every(isSeen)) return { rows: old, isAsked };
  const seen = new Set(rows.filter(isSeen));
  return { rows: [...rows.filter((row) => !seen.has(row)), ...seen], isAsked: isAsked || seen.size < rows.length };
}

/** The one instruction that a page's buttons are about. When somebody else takes it, the next one takes its place. */
export class InHand {
  private shown: TradeRow | undefined;
  private isEmpty = true;
  private changed = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly clock: Watch,
    /** It can still be answered, as the firm has it now. */
    private readonly waits: (kid: string) => boolean,
  ) {}

  /**
   * It is drawn, or none is. Which one that is, is the user's choice as long as the one before still waits. Where there was none, it
   * has come by itself.
   */
  take(row: TradeRow | undefined): void {
    const { shown, isEmpty } = this;
    this.isEmpty = !row;
    const [kid, before] = [textOf(row?.[F.FN_KID]), textOf(shown?.[F.FN_KID])];
    const isSame = kid === before;
    // also where it leaves an empty place: the next one may come a moment later
    if (shown && (row && isSame ? !isStillAsked(shown, row) : !this.waits(before))) this.changed = this.clock.counted();
    else if (isSame) {
      // a part may have been ordered since
      if (shown) this.shown = { ...row };
      return;
    } else if (row && isEmpty) this.changed = this.clock.counted();
    this.shown = row && this.waits(kid) ? { ...row } : undefined;
  }

  /** `at`: when a button was pressed, as events have it. It may have been meant for what stood there before. */
  isNew(at: number): boolean {
    return at - this.changed < READING;
  }
}
