import {
  type Clock,
  type Disposable,
  Emitter,
  errorText,
  type LiveRecords,
  processLog,
  type RecordsNews,
  type RecordTables,
  recordsOf,
  type TableSource,
  type TradeRow,
  textOf,
  throttle,
} from '@ob/trade';

/** Milliseconds between two looks at tables that go on being written. */
const PAUSE = 2000;

export interface TableRecordsHost {
  readonly clock: Clock;
  tables(): RecordTables;
  onWritten(listener: () => void): Disposable;
  /** Whether what is written there is all, and new. */
  readonly news?: RecordsNews;
  /** Adds what the tables don't tell. */
  complete?(rows: readonly TradeRow[]): Promise<void>;
}

/**
 * All records of a kind as the local tables have them, read again when they are written. One that has changed is the same
 * object with other values, so that whoever holds it sees them.
 */
export class TableRecords implements LiveRecords {
  private rows = new Map<string, { text: string; row: TradeRow }>();
  private readonly changes = new Emitter<Iterable<TradeRow>>();
  private readonly notes = new Emitter<boolean>();
  private fault = '读取中...';
  private isReading = false;
  private isStale = true;
  private isSeen = false;
  readonly onChange = this.changes.event;
  readonly onNote = this.notes.event;

  constructor(
    private readonly kind: TableSource['kind'],
    private readonly host: TableRecordsHost,
  ) {
    const look = throttle(() => void this.read(), host.clock, PAUSE);
    host.news?.onChange(() => this.notes.fire(false));
    host.onWritten(() => {
      this.isStale = true;
      if (this.isSeen) look();
    });
  }

  *all(): Generator<TradeRow> {
    for (const { row } of this.rows.values()) yield row;
  }

  /** While nobody looks, nothing is read. */
  see(isSeen: boolean): void {
    this.isSeen = isSeen;
    if (isSeen && this.isStale) void this.read();
  }

  note(): string {
    return this.fault || (this.host.news?.note ?? '');
  }

  async read(): Promise<void> {
    this.isStale = true;
    if (this.isReading) return;
    this.isReading = true;
    const before = this.fault;
    let hasLost = false;
    while (this.isStale) {
      this.isStale = false;
      try {
        hasLost = (await this.readOnce()) || hasLost;
        this.fault = '';
      } catch (error) {
        processLog.error('[ETF套利] local records can’t be read', this.kind, error);
        this.fault = `本地记录读取失败：${errorText(error)}`;
      }
    }
    this.isReading = false;
    if (hasLost || this.fault !== before) this.notes.fire(hasLost);
  }

  /** Whether some are gone. */
  private async readOnce(): Promise<boolean> {
    const tables = this.host.tables();
    const keys = await tables.getKeys.query({ kind: this.kind, filter: '', orders: [] });
    const rows: typeof this.rows = new Map();
    const changed: TradeRow[] = [];
    for await (const part of recordsOf(tables, this.kind, keys)) {
      for (const row of part) {
        const [kid, text] = [textOf(row['kid']), JSON.stringify(row)];
        const known = this.rows.get(kid);
        const kept = known?.text === text ? known : { text, row };
        if (kept !== known) changed.push(row);
        rows.set(kid, kept);
      }
    }
    await this.host.complete?.(changed);
    const told = changed.map((row) => {
      const kid = textOf(row['kid']);
      const known = this.rows.get(kid)?.row;
      if (!known) return row;
      for (const field of Object.keys(known)) if (!(field in row)) delete known[field];
      rows.set(kid, { text: rows.get(kid)!.text, row: Object.assign(known, row) });
      return known;
    });
    const hasLost = [...this.rows.keys()].some((kid) => !rows.has(kid));
    this.rows = rows;
    if (told.length) this.changes.fire(told);
    return hasLost;
  }
}
