import { type Clock, systemClock } from '../../core/common/clock';
import { type Disposable, DisposableStore } from '../../core/common/lifecycle';
import type { TradeRow } from '../../core/common/trade/row';
import type { GridData } from '../../ui/common/grid/row-store';
import type { ListSource, OpenSource, SourceTarget } from './list';

/** Records that are kept in the page, and merged in place when they change. */
export interface LiveRecords {
  all(): Iterable<TradeRow>;
  /** Gets the records that are new or have changed. */
  onChange(listener: (changed: Iterable<TradeRow>) => void): Disposable;
  /** What users have to know of them, or ''. */
  note?(): string;
  /** They are true as far as they go, whatever that says. */
  isTrue?(): boolean;
  /** It may have changed. True: and all records with it. */
  onNote?(listener: (isAnew: boolean) => void): Disposable;
}

/** Feeds a list from them. While nobody sees the list, what changes is only noted. */
export function liveSource(records: LiveRecords, clock: Clock = systemClock): ListSource {
  return { open: (target) => new LiveRows(records, target, clock) };
}

/** Rows that are taken in at once: the first look at a busy day's list must not hold up the window. */
const AT_ONCE = 10_000;
/** Long enough for the grid to take each lot by itself. */
const PAUSE = 20;

class LiveRows implements OpenSource {
  private readonly owned = new DisposableStore();
  private readonly missed = new Set<TradeRow>();
  private isSeen = true;
  private rest: Disposable | undefined;

  constructor(
    private readonly records: LiveRecords,
    private readonly target: SourceTarget,
    private readonly clock: Clock,
  ) {
    this.owned.add(records.onChange((changed) => this.take(changed)));
    if (records.onNote) {
      this.owned.add(records.onNote((isAnew) => (isAnew ? this.reload() : this.tell())));
    }
    this.reload();
  }

  see(isSeen: boolean): void {
    this.isSeen = isSeen;
    if (!isSeen || !this.missed.size) return;
    const missed = [...this.missed];
    this.missed.clear();
    this.take(missed);
  }

  reload(): void {
    const { target, records } = this;
    this.missed.clear();
    const all = [...records.all()];
    // the newest first: most lists begin with them
    target.rows.replace(all.splice(-AT_ONCE), target.accepts);
    this.tell();
    this.takeOlder(all);
  }

  private tell(): void {
    const { records, target } = this;
    target.tell(records.note?.() ?? '', undefined, records.isTrue?.());
  }

  private takeOlder(older: TradeRow[]): void {
    this.rest?.dispose();
    this.rest = older.length
      ? this.clock.after(PAUSE, () => {
          this.target.rows.push(older.splice(-AT_ONCE), this.target.accepts);
          this.takeOlder(older);
        })
      : undefined;
  }

  private take(changed: Iterable<TradeRow>): void {
    if (!this.isSeen) {
      for (const row of changed) this.missed.add(row);
      return;
    }
    const { rows, accepts } = this.target;
    const kept: TradeRow[] = [];
    for (const row of changed) {
      if (accepts(row)) kept.push(row);
      else removeFrom(rows, row);
    }
    if (kept.length) rows.push(kept);
  }

  dispose(): void {
    this.rest?.dispose();
    this.owned.dispose();
  }
}

function removeFrom(rows: GridData, row: TradeRow): void {
  const key = String(row['kid']);
  if (rows.get(key)) rows.remove(key);
}
