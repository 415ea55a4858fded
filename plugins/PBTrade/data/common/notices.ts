import { PBDicts, storeEvent, type TradeRow } from '@ob/trade';
import { RecordTable } from './record-table';
import type { StoreEvents } from './store-events';

const { FN_EX_NOTICE_ISREAD: IS_READ } = PBDicts;

/** What the user was told, and which of it he has read. */
export class Notices {
  private readonly table = new RecordTable();
  private readonly silent = new Set<string>();
  private owner: unknown;
  unread = 0;

  constructor(private readonly events: Pick<StoreEvents, 'emit'>) {}

  get rows(): ReadonlyMap<string, TradeRow> {
    return this.table.rows;
  }

  receive(rows: readonly TradeRow[]): void {
    // one that comes again is no new one
    const known = rows.map((row) => (this.table.get(row['kid'])?.[IS_READ] ? { ...row, [IS_READ]: true } : row));
    this.tell(this.table.put(known, (row) => this.count(row)));
  }

  /** Without keys he has read them all. */
  read(kids: Iterable<string> = this.rows.keys()): void {
    const read = [...kids].map((kid) => this.table.get(kid)).filter((row) => row && !row[IS_READ]) as TradeRow[];
    for (const row of read) row[IS_READ] = true;
    this.unread -= read.length;
    if (read.length) this.tell(read);
  }

  /** He has not read them, and wants to hear no more of them. */
  silence(kids: readonly string[]): void {
    for (const kid of kids) this.silent.add(kid);
    this.tell([]);
  }

  isNews(kid: string): boolean {
    const row = this.table.get(kid);
    return row !== undefined && !row[IS_READ] && !this.silent.has(kid);
  }

  /** They are no one else's. */
  belongTo(uid: unknown): void {
    if (uid === this.owner) return;
    this.owner = uid;
    this.clear();
  }

  clear(): void {
    this.table.clear();
    this.silent.clear();
    this.unread = 0;
    this.tell([]);
  }

  private count(row: TradeRow): void {
    if (!row[IS_READ]) this.unread++;
  }

  private tell(changed: readonly TradeRow[]): void {
    this.events.emit(storeEvent.NoticeChange, changed);
    this.events.emit(storeEvent.NoticeUnreadNum, this.unread);
  }
}
