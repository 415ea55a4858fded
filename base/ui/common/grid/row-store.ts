import { createAtom } from 'mobx';
import { type Clock, systemClock } from '../../../core/common/clock';
import { type Disposable, Emitter } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { checkRows, type KeyRules, keyRules } from './row-keys';
import { defaultPrimaryID, type GridRow } from './types';

// The rows of a grid by key. Producers add, merge and remove at any rate; the grid hears of it once in a while. A row
// keeps its identity for life: later values are merged into the object that came first.

export interface Change {
  action: 'add' | 'remove';
  id: string;
  /** The stored row; none for a key that isn't stored. */
  data: GridRow | undefined;
  /** New rows go to the top. */
  reverse: boolean;
}

export interface Update {
  /** All earlier rows are gone. */
  reset: boolean;
  /** The last change of each key since the last update. */
  changes: readonly Change[];
}

export interface GridDataOptions {
  primary?: string;
  /** Tells of each change at once. */
  noRenderLazy?: boolean;
  isLightMode?: boolean;
  primaryKeyVerifyOptions?: Partial<KeyRules>;
  clock?: Clock;
}

/** A row of a known key may bring only what changed. */
type Rows<Row> = Iterable<Partial<Row>> | Record<string, Partial<Row>> | null | undefined;
type Accept<Row> = (row: Row) => boolean;

const quiet = { wait: 10, longest: 100 };
const quietInLightMode = { wait: 300, longest: 1000 };

export class GridData<Row extends GridRow = GridRow> {
  private readonly rows = new Map<string, Row>();
  /** Those of them that came to the top, the newest last. */
  private readonly top = new Set<string>();
  /** `rows` as a list, the top first, until a row comes there or goes. */
  private list: Row[] | undefined = [];
  private readonly sizeAtom = createAtom('Grid.Data.size');
  private announcedSize = 0;

  /** The newest first: they are put in front of what is pending. */
  private readonly pendingFront = new Map<string, Change>();
  private readonly pending = new Map<string, Change>();
  private reset = false;
  private timer: Disposable | undefined;
  private firstChange = 0;
  private lastChange = 0;

  private readonly updates = new Emitter<Update>();
  readonly onUpdate = this.updates.event;

  private readonly primary: string;
  private readonly keyRules: KeyRules;
  private readonly clock: Clock;
  private readonly isLazy: boolean;
  private readonly quiet: typeof quiet;

  constructor(rows?: Rows<Row>, options: GridDataOptions = {}) {
    this.primary = options.primary ?? defaultPrimaryID;
    this.keyRules = { ...keyRules, ...options.primaryKeyVerifyOptions };
    this.clock = options.clock ?? systemClock;
    this.isLazy = !options.noRenderLazy;
    this.quiet = options.isLightMode && this.isLazy ? quietInLightMode : quiet;
    if (this.quiet === quietInLightMode) processLog.info('[Table][Grid] 轻量模式 refreshInterval:', this.quiet.wait);
    if (rows && listOf(rows).length) this.replace(rows);
  }

  /** How long the rows must be left alone before the grid hears of them. */
  get dataUpdateInterval(): number {
    return this.quiet.wait;
  }

  /** Observable. */
  get size(): number {
    this.sizeAtom.reportObserved();
    return this.announcedSize;
  }

  get value(): readonly Row[] {
    this.list ??= this.top.size ? this.keys.map((key) => this.rows.get(key) as Row) : [...this.rows.values()];
    return this.list;
  }

  get keys(): string[] {
    const { top } = this;
    const keys = [...this.rows.keys()];
    return top.size ? [...[...top].reverse(), ...keys.filter((key) => !top.has(key))] : keys;
  }

  /** What the next update will tell. */
  get changes(): Change[] {
    return [...[...this.pendingFront.values()].reverse(), ...this.pending.values()];
  }

  /** All rows as changes, for a grid that begins with them. */
  get everything(): Change[] {
    return this.value.map((data) => this.changeOf(String(data[this.primary])));
  }

  changeOf(id: string): Change {
    const data = this.rows.get(id);
    return { action: data ? 'add' : 'remove', id, data, reverse: this.top.has(id) };
  }

  get(key: string): Row | undefined {
    return this.rows.get(String(key));
  }

  /** Merges the rows that pass into those of the same key, and appends the others. */
  push(rows: Rows<Row>, accept?: Accept<Row>): void {
    for (const row of this.accepted(rows, accept)) this.merge(row, false);
    this.schedule();
  }

  /** Like `push`, but new rows go to the top, in the order given. */
  unshift(rows: Rows<Row>, accept?: Accept<Row>): void {
    for (const row of this.accepted(rows, accept).reverse()) this.merge(row, true);
    this.schedule();
  }

  update(row: Partial<Row>): void;
  update(key: string, row: Partial<Row>): void;
  update(key: string | Partial<Row>, row?: Partial<Row>): void {
    this.push([row ?? (key as Partial<Row>)]);
  }

  /** The row goes with the next update. */
  remove(key: string): void {
    const id = String(key);
    this.note({ action: 'remove', id, data: this.rows.get(id), reverse: false });
    this.schedule();
  }

  replace(rows: Rows<Row>, accept?: Accept<Row>): void {
    const next = this.accepted(rows, accept);
    this.rows.clear();
    this.top.clear();
    this.list = [];
    this.pending.clear();
    this.pendingFront.clear();
    this.reset = true;
    for (const row of next) this.merge(row, false);
    this.schedule();
  }

  /** `replace` that doesn't wait. */
  replaceAll(rows: Rows<Row>): void {
    this.replace(rows);
    this.announce();
  }

  // The caller may change the store while it walks over the rows.

  toArray(): Row[] {
    return [...this.value];
  }
  forEach(run: (row: Row, index: number) => void): void {
    this.toArray().forEach(run);
  }
  filter(test: (row: Row, index: number) => boolean): Row[] {
    return this.toArray().filter(test);
  }
  find(test: (row: Row, index: number) => boolean): Row | undefined {
    return this.toArray().find(test);
  }
  map<T>(make: (row: Row, index: number) => T): T[] {
    return this.toArray().map(make);
  }
  every(test: (row: Row, index: number) => boolean): boolean {
    return this.toArray().every(test);
  }
  some(test: (row: Row, index: number) => boolean): boolean {
    return this.toArray().some(test);
  }
  reduce<T>(add: (sum: T, row: Row, index: number) => T, start: T): T {
    return this.toArray().reduce(add, start);
  }

  private accepted(rows: Rows<Row>, accept: Accept<Row> | undefined): Row[] {
    const checked = checkRows(listOf(rows), this.primary, this.keyRules);
    return accept ? checked.filter((row) => accept(row)) : checked;
  }

  private merge(row: Row, reverse: boolean): void {
    const id = String(row[this.primary]);
    let stored = this.rows.get(id);
    if (stored) {
      if (stored !== row) Object.assign(stored, row);
    } else {
      stored = row;
      this.rows.set(id, row);
      if (reverse) {
        this.top.add(id);
        this.list = undefined;
      } else this.list?.push(row);
    }
    this.note({ action: 'add', id, data: stored, reverse });
  }

  private note(change: Change): void {
    // the last change of a key counts, and stands where it came
    this.pending.delete(change.id);
    this.pendingFront.delete(change.id);
    (change.reverse ? this.pendingFront : this.pending).set(change.id, change);
  }

  private schedule(): void {
    if (!this.isLazy) return this.announce();
    this.lastChange = this.clock.passed();
    if (this.timer) return;
    this.firstChange = this.lastChange;
    this.wait(this.quiet.wait);
  }

  /** One timer for a whole burst: it looks back at the last change instead of being set anew by each. */
  private wait(ms: number): void {
    this.timer = this.clock.after(ms, () => {
      const now = this.clock.passed();
      const due = Math.min(this.lastChange + this.quiet.wait, this.firstChange + this.quiet.longest);
      if (now < due) this.wait(due - now);
      else this.announce();
    });
  }

  private announce(): void {
    this.timer?.dispose();
    this.timer = undefined;
    const update = { reset: this.reset, changes: this.changes };
    this.reset = false;
    this.pending.clear();
    this.pendingFront.clear();
    for (const { action, id } of update.changes) {
      if (action !== 'remove' || !this.rows.delete(id)) continue;
      this.top.delete(id);
      this.list = undefined;
    }
    if (this.announcedSize !== this.rows.size) {
      this.announcedSize = this.rows.size;
      this.sizeAtom.reportChanged();
    }
    this.updates.fire(update);
  }
}

function listOf<Row>(rows: Rows<Row>): Row[] {
  if (!rows) return [];
  if (Array.isArray(rows)) return rows;
  return (Symbol.iterator in rows ? [...(rows as Iterable<unknown>)] : Object.values(rows)) as Row[];
}
