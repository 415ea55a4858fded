import { observable, runInAction } from 'mobx';
import { type Clock, systemClock } from '../../../core/common/clock';
import { type GridRow, TEMPORARY_ROW } from './types';

export interface EditValue {
  data: GridRow;
  /** The row exists on the screen only. */
  isNew: boolean;
}

/** What the edit state asks of its grid. */
export interface EditedGrid {
  /** Puts rows on top; settles when they are on show. */
  addRows(rows: readonly GridRow[]): Promise<void>;
  removeRow(key: string): void;
  focus(key: string): void;
}

/** Which rows of a grid are being edited, and what was typed so far. */
export class GridEdit {
  private readonly editing = observable.map<string, boolean>([], { name: 'Grid.Edit' });
  private readonly values = new Map<string, EditValue>();
  private grid: EditedGrid | undefined;
  private lastNumber = 0;

  constructor(private readonly clock: Pick<Clock, 'now'> = systemClock) {}

  init(grid: EditedGrid): void {
    this.grid = grid;
  }

  /** Without a key: whether any row is. */
  is(key?: string): boolean {
    return key === undefined ? this.current().length > 0 : this.editing.get(key) === true;
  }

  current(): (Partial<EditValue> & { id: string })[] {
    return [...this.editing].filter(([, is]) => is).map(([id]) => ({ id, ...this.values.get(id) }));
  }

  set(key: string): void {
    runInAction(() => this.editing.set(key, true));
  }

  unset(key: string): void {
    runInAction(() => this.editing.delete(key));
  }

  clear(): void {
    runInAction(() => this.editing.clear());
    this.values.clear();
  }

  value(key: string, data?: GridRow): Partial<EditValue> {
    if (data) this.values.set(key, { data, isNew: key.startsWith(TEMPORARY_ROW) });
    return this.values.get(key) ?? {};
  }

  delete(key: string): void {
    this.values.delete(key);
    this.unset(key);
    this.grid?.removeRow(key);
  }

  /** What was typed is dropped; a row that is new goes with it. */
  cancel(key: string): void {
    if (key.startsWith(TEMPORARY_ROW)) return this.delete(key);
    this.values.delete(key);
    this.unset(key);
  }

  /** New rows on top, ready to be typed in. Answers them with their keys. */
  async unshift(rows: readonly GridRow[]): Promise<GridRow[]> {
    const time = this.clock.now();
    const added = rows.map((row) => ({ ...row, kid: `${TEMPORARY_ROW}${time}_${++this.lastNumber}` }));
    await this.grid?.addRows(added);
    for (const row of added) {
      this.grid?.focus(row.kid);
      this.set(row.kid);
      this.value(row.kid, row);
    }
    return added;
  }
}
