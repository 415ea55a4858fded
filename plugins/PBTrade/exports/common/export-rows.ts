import { type Clock, PBDicts as F, formatDate, plainRow, type TradeRow, textOf } from '@ob/trade';
import { cellsOf } from './export-columns';
import { kindPlans, type LiveKind } from './export-kinds';
import { type RecordContext, recordRows } from './record-rows';

/** The last state of a record, as it stands in a file. */
export interface ExportRow {
  readonly kid: string;
  readonly projectid: string;
  readonly line: string;
  readonly place: string | number;
  /** YYYYMMDD; "" where it counts for every day. */
  readonly day: string;
  /** Of two states the one with the higher number is newer. */
  mid: number;
  /** When it came, by the stopwatch. */
  readonly came: number;
}

/** All rows that there are of one kind. */
export class ExportRows {
  private readonly rows = new Map<string, ExportRow>();
  /** The numbers of those holdings that ended: an older state may still come from the tables. */
  private readonly ended = new Map<string, number>();
  private readonly cells: (row: TradeRow) => unknown[];

  constructor(
    private readonly kind: LiveKind,
    private readonly isCompact: boolean,
    private readonly context: () => RecordContext,
    private readonly clock: Pick<Clock, 'passed'>,
  ) {
    this.cells = cellsOf(kind, isCompact);
  }

  /**
   * Nothing where the files would have the same line again: the firm sends records anew, and changes what isn't exported. Nor
   * for a state that comes by one road when a newer one has come by the other.
   */
  put(record: TradeRow, mid: number): ExportRow | undefined {
    const kid = textOf(record[F.FN_KID]);
    const known = this.rows.get(kid);
    // the terminal's own messages have no number, and are as new as can be
    if (mid > 0 && mid < (known?.mid ?? this.ended.get(kid) ?? 0)) return undefined;
    const row = this.rowOf(kid, record, mid, known);
    if (this.kind === 'hold') this.ended.set(kid, row ? 0 : mid);
    if (!row) {
      this.rows.delete(kid);
      // what no longer counts is left out of files that are written whole
      return known;
    }
    this.rows.set(kid, row);
    const isSame = known?.line === row.line && known.day === row.day;
    // what becomes of yesterday's orders at night is none of today's
    return isSame || !this.counts(row) ? undefined : row;
  }

  /** All records come anew, perhaps from a server that counts from 1. */
  renew(): void {
    for (const row of this.rows.values()) row.mid = 0;
    this.ended.clear();
  }

  /** What counts today, of these accounts, in the order of files. */
  list(accounts: ReadonlySet<string>): ExportRow[] {
    const { today } = this.context();
    const isListed = (row: ExportRow) => accounts.has(row.projectid) && this.counts(row, today);
    return inOrder([...this.rows.values()].filter(isListed));
  }

  private counts({ day }: ExportRow, today?: string): boolean {
    return !day || day >= (today ?? this.context().today);
  }

  private rowOf(kid: string, record: TradeRow, mid: number, known: ExportRow | undefined): ExportRow | undefined {
    // parts of a holding belong to schemes, and the whole has a row of its own
    if (this.kind === 'hold' && Number(record[F.FN_SCHEMEID])) return undefined;
    const row = this.isCompact ? record : recordRows[this.kind](record, this.context());
    if (!row) return undefined;
    const { sortedBy, day } = kindPlans[this.kind];
    const key = textOf(record[sortedBy]);
    const place = this.kind === 'hold' ? key : -Number(key.replace(/\D/g, ''));
    const line = plainRow(this.cells(row));
    // sent again or changed after midnight, a compact row is still that of its day
    const isKnown = this.isCompact && known && (known.line === line || (this.kind !== 'algo' && known.place === place));
    return {
      kid,
      projectid: textOf(record[F.FN_PROJECTID]),
      line,
      place,
      day: isKnown ? known.day : this.dayOf(record, day),
      mid,
      came: this.clock.passed(),
    };
  }

  /** Compact rows don't name theirs: it is the one on which they came. */
  private dayOf(record: TradeRow, field: string | undefined): string {
    if (!field) return '';
    const came = Number(record['pRecTs']);
    return this.isCompact ? (came ? formatDate('yyyyMMdd', came) : '') : textOf(record[field]);
  }
}

export function inOrder(rows: ExportRow[]): ExportRow[] {
  return rows.sort((a, b) => (a.place < b.place ? -1 : a.place > b.place ? 1 : 0));
}
