/*
 * Feeds a list from the local tables in two steps: it asks for the keys of all matching records,
 * in order, and then reads the records for as many keys as the list has reached. `ask` starts
 * anew, `more` reads the next page and `reload` brings up to date what is shown. All three go
 * through `read`, which numbers the readings so that one that is overtaken stops changing the
 * list. Writes to the tables lead to throttled reloads, put off while the list is out of sight.
 */
import type { OrderBy } from '../../backend/common/sqlite/filter';
import type { RecordKind } from '../../backend/common/sqlite/trade-record-schema';
import type { Clock } from '../../core/common/clock';
import { toldAt } from '../../core/common/date';
import { type Disposable, DisposableStore } from '../../core/common/lifecycle';
import { errorText } from '../../core/common/text';
import { throttle } from '../../core/common/throttle';
import type { TradeRow } from '../../core/common/trade/row';
import type { ListSource, OpenSource, Question, SourceTarget } from './list';
import type { Condition } from './list-filter';
import { hasColumn, type RecordTables, recordsOf, withDefaults } from './record-loader';
import type { RecordsNews } from './records-news';
import { joined } from './search-conditions';

export interface TableSource {
  readonly kind: RecordKind;
  readonly tables: () => RecordTables;
  readonly clock: Clock;
  /** Holds whatever the user asks. */
  readonly condition?: Condition;
  /** Follows what the user sorts by. */
  readonly defaultOrderBy?: readonly OrderBy[];
  /** All records at once, instead of more with each look at the end of the list. */
  readonly isWhole?: boolean;
  readonly pageSize?: number;
  /** Whether what is written there is all, and new. */
  readonly news?: RecordsNews;
  /** Tells that records of the kind have been written. */
  onWritten?(listener: () => void): Disposable;
}

/** Feeds a list from the local tables: as far as it is looked at, in the order and under the condition that users choose. */
export function tableSource(source: TableSource): ListSource {
  return { open: (target) => new TableRows(source, target) };
}

const PAGE = 500;
/** Milliseconds between two looks at tables that go on being written. */
const PAUSE = 2000;

class TableRows implements OpenSource {
  private readonly owned = new DisposableStore();
  private question: Question = { condition: { text: '', params: [] }, sort: [] };
  /** Of all records, in order. */
  private keys: readonly unknown[] = [];
  /**
   * How many of `keys` the list reaches for; infinite for a whole list.
   */
  private wanted: number;
  /** The latest reading counts, whichever ends last. */
  private reading = 0;
  isReading = false;
  /**
   * 0 until a first reading has succeeded. Until then a failure has no age of the records to tell.
   */
  private loadedAt = 0;
  private isSeen = true;
  /**
   * Set by a write that comes while the list is unseen or being read, and cleared when a load
   * starts.
   */
  private isStale = false;
  private readonly look: () => void;
  private fault = '';

  constructor(
    private readonly source: TableSource,
    private readonly target: SourceTarget,
  ) {
    this.wanted = this.page;
    this.look = throttle(() => this.refresh(), source.clock, PAUSE);
    if (source.onWritten) this.owned.add(source.onWritten(this.look));
    if (source.news) this.owned.add(source.news.onChange(() => !this.fault && this.loadedAt && this.tell()));
  }

  private get page(): number {
    return this.source.isWhole ? Number.POSITIVE_INFINITY : (this.source.pageSize ?? PAGE);
  }

  ask(question: Question): void {
    this.question = question;
    this.wanted = this.page;
    void this.load(true);
  }

  reload(): void {
    void this.load(false);
  }

  see(isSeen: boolean): void {
    this.isSeen = isSeen;
    if (isSeen && this.isStale) this.reload();
  }

  /** What comes fits into the order that the user has chosen. */
  more(): false {
    // With 1200 keys and pages of 500, `wanted` goes from 500 to 1000 and 1500, and then there is
    // nothing left to fetch.
    if (this.isReading || this.wanted >= this.keys.length) return false;
    const begin = this.wanted;
    this.wanted += this.page;
    void this.read(async (isLatest) => {
      await this.take(this.keys.slice(begin, this.wanted), isLatest);
    });
    return false;
  }

  async first(condition: Condition, orders: readonly OrderBy[]): Promise<TradeRow | undefined> {
    const { kind, tables } = this.source;
    const filter = joined([this.condition, condition], ' AND ');
    for await (const part of recordsOf(
      tables(),
      kind,
      await tables().getKeys.query({ kind, filter, orders: [...orders] }),
    )) {
      const found = part.find((row) => this.target.accepts(row));
      if (found) return found;
    }
    return undefined;
  }

  /** Every record that is asked for, also those that the list hasn't read. */
  async *all(): AsyncGenerator<TradeRow[]> {
    const keys = await this.findKeys();
    for await (const part of recordsOf(this.source.tables(), this.source.kind, keys)) {
      yield part.filter(this.target.accepts);
    }
  }

  dispose(): void {
    // Makes a reading still under way an old one, so that it puts no more parts into the list.
    this.reading++;
    this.isSeen = false;
    this.owned.dispose();
  }

  private refresh(): void {
    if (this.isSeen && !this.isReading) this.reload();
    else this.isStale = true;
  }

  private findKeys(): Promise<unknown[]> {
    const { kind, tables, defaultOrderBy = [] } = this.source;
    // A list may be sorted by a column that the table doesn't have, and SQLite can't order by
    // that.
    const sorted = this.question.sort.filter(({ column }) => hasColumn(kind, column));
    const own = sorted.map(({ column, asc }): OrderBy => ({ columnName: column, order: asc ? 'ASC' : 'DESC' }));
    return tables().getKeys.query({ kind, filter: this.condition, orders: withDefaults(own, defaultOrderBy) });
  }

  private get condition(): Condition {
    const { condition } = this.source;
    return joined([...(condition ? [condition] : []), this.question.condition], ' AND ');
  }

  private load(isAnew: boolean): Promise<void> {
    this.isStale = false;
    return this.read(async (isLatest) => {
      const keys = await this.findKeys();
      // Something else may have been asked in the meantime, and these keys would then overwrite
      // the newer ones.
      if (!isLatest()) return;
      this.keys = keys;
      const { rows, total } = this.target;
      total?.(keys.length);
      const shown = keys.slice(0, this.wanted);
      // Without keys `take` gets no part to replace the old rows with, so the list is emptied
      // here.
      if (!shown.length) rows.replace([]);
      else if (!isAnew) {
        // The keys of `rows` are compared as text. Numbers in this set would match none of them,
        // and all rows would be removed.
        const kept = new Set(shown.map(String));
        for (const key of rows.keys) if (!kept.has(key)) rows.remove(key);
      }
      await this.take(shown, isLatest, isAnew);
    });
  }

  private async take(keys: readonly unknown[], isLatest: () => boolean, isAnew = false): Promise<void> {
    const { rows, accepts } = this.target;
    // After a new question the first part replaces the old rows, which stay until it arrives;
    // later parts are added to it.
    let isFirst = isAnew;
    for await (const part of recordsOf(this.source.tables(), this.source.kind, keys)) {
      if (!isLatest()) return;
      if (isFirst) rows.replace(part, accepts);
      else rows.push(part, accepts);
      isFirst = false;
    }
  }

  private tell(): void {
    this.target.tell(this.fault || (this.source.news?.note ?? ''));
  }

  private async read(work: (isLatest: () => boolean) => Promise<void>): Promise<void> {
    const { target, source } = this;
    const reading = ++this.reading;
    const isLatest = () => reading === this.reading;
    this.isReading = true;
    if (!this.loadedAt) target.tell('查询中...');
    try {
      await work(isLatest);
      if (!isLatest()) return;
      this.loadedAt = source.clock.now();
      this.fault = '';
      this.tell();
    } catch (error) {
      if (!isLatest()) return;
      // Rows of an earlier reading may still be in the list, so the message says from when they
      // are.
      const since = this.loadedAt && `，为${toldAt(this.loadedAt, source.clock.now())}的记录`;
      this.fault = `本地记录读取失败：${errorText(error)}${since || ''}`;
      this.tell();
    } finally {
      // An overtaken reading must not report that reading is over while its successor still runs.
      if (isLatest()) {
        this.isReading = false;
        // what was written while a long day was read
        if (this.isStale && this.isSeen) this.look();
      }
    }
  }
}
