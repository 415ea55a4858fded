import { createAtom } from 'mobx';
import { Emitter } from '../../../core/common/lifecycle';
import type { RowIndex } from './row-index';
import type { DataType } from './types';

export interface SortState {
  sortKey: string;
  asc: boolean;
  leafSortKey: string;
  leaftAsc: boolean;
  type: DataType | undefined;
}

const nobody = { leaves: new Map(), groups: new Map(), index: [], allIndex: [], data: [] } as const;

/**
 * Which rows are ticked, and which has the focus. It may exist before its grid does and outlives it; two grids may
 * share one. Everything here is observable as a whole: who read any of it hears of the next change.
 */
export class GridSelected {
  private readonly states = new Map<string, boolean>();
  private readonly checks = createAtom('Grid.Selected.checks');
  private readonly places = createAtom('Grid.Selected.focus');
  private readonly ticks = new Emitter<readonly string[]>();
  /** The rows whose ticks changed, for the grids that count them. */
  readonly onTicks = this.ticks.event;
  private grid: RowIndex | undefined;
  private ticked: { keys: string[]; of: string } | undefined;
  private focusKey: string | null = null;
  private focusIndex = -1;
  private isLocating = false;
  private hoverKey: string | null = null;
  private sorting: SortState[] | null = null;
  /** Counts the changes of check states. */
  version = 0;

  /**
   * The ticked rows that the filter lets through, the first ticked first. An observer that draws the grid leaves them to a component
   * beside it: each drawing hands over plain rows anew, and those of a hidden grid are put in order while they are read.
   */
  get keys(): readonly string[] {
    this.observeChecks();
    const now = `${this.version} ${this.grid?.membership}`;
    if (this.ticked?.of !== now) {
      const keys: string[] = [];
      for (const [key, state] of this.states) if (state && !this.grid?.isFiltered(key)) keys.push(key);
      this.ticked = { keys, of: now };
    }
    return this.ticked.keys;
  }

  /** The check states of the rows that the filter lets through. */
  get values(): boolean[] {
    this.observeChecks();
    return [...this.states].filter(([key]) => !this.grid?.isFiltered(key)).map(([, state]) => state);
  }

  get(key: string): boolean | undefined {
    this.checks.reportObserved();
    return this.states.get(key);
  }

  /** `get` for those that follow `onTicks`. */
  isTicked(key: string): boolean {
    return this.states.get(key) === true;
  }

  /** A row that the filter hides keeps its state. */
  set(key: string, state: boolean): void {
    if (this.grid?.isFiltered(key) || this.states.get(key) === state) return;
    this.states.set(key, state);
    this.checksChanged([key]);
  }

  setAll(keys: Iterable<string>, state: boolean): void {
    const changed = [...keys].filter((key) => this.states.get(key) !== state && !this.grid?.isFiltered(key));
    for (const key of changed) this.states.set(key, state);
    if (changed.length) this.checksChanged(changed);
  }

  unset(key: string): void {
    this.removeRows([key]);
  }

  clear(): void {
    this.removeRows([...this.states.keys()]);
  }

  /** Rows that have a state already keep it. */
  addRows(keys: Iterable<string>, state: boolean): void {
    const added = [...keys].filter((key) => !this.states.has(key));
    for (const key of added) this.states.set(key, state);
    if (added.length) this.checksChanged(state ? added : []);
  }

  removeRows(keys: Iterable<string>): void {
    const removed = [...keys].filter((key) => this.states.has(key));
    for (const key of removed) this.states.delete(key);
    if (removed.length) this.checksChanged(removed);
  }

  /** Drops the states of rows that are gone. */
  keepRows(rows: ReadonlyMap<string, unknown>): void {
    this.removeRows([...this.states.keys()].filter((key) => !rows.has(key)));
  }

  /** The focused row's key. */
  get focus(): string | null {
    this.places.reportObserved();
    return this.focusKey;
  }
  set focus(key: string | null) {
    this.place(key, this.grid && key !== null ? this.grid.positionOf(key) : -1);
  }

  /** Where the focused row stands, -1 when there is none or it isn't on show. */
  get foucsIndex(): number {
    this.places.reportObserved();
    return this.focusIndex;
  }

  /** The grid has still to scroll to the focused row. */
  get isManualFocus(): boolean {
    this.places.reportObserved();
    return this.isLocating;
  }

  get hover(): string | null {
    return this.hoverKey;
  }
  set hover(key: string | null) {
    this.hoverKey = key;
  }

  /** Focuses a row, and has the grid scroll to it as soon as it is there. */
  setFocus(key: string): void {
    this.isLocating = true;
    this.focus = key;
    this.places.reportChanged();
  }

  /** For the grid: it knows the position, and that the row has been found. */
  place(key: string | null, index: number): void {
    if (this.focusKey === key && this.focusIndex === index) return;
    this.focusKey = key;
    this.focusIndex = index;
    this.places.reportChanged();
  }

  located(): void {
    this.isLocating = false;
  }

  /** What the grid is sorted by; null before it first was. */
  get sortMap(): SortState[] | null {
    this.places.reportObserved();
    return this.sorting;
  }
  set sortMap(sorting: SortState[] | null) {
    this.sorting = sorting;
    this.places.reportChanged();
  }

  /** The rows by key; each has its `data`. */
  get map(): RowIndex['leaves'] {
    return (this.grid ?? nobody).leaves;
  }

  /** Keys in order: those on show, those of all rows, and those of the groups and the rows beside them. */
  get sortIndex(): Pick<RowIndex, 'index' | 'allIndex' | 'data'> {
    this.grid?.observe();
    return this.grid ?? nobody;
  }

  /** The grid whose rows are meant. Of several the last one that was shown. */
  attach(grid: RowIndex): void {
    if (this.grid === grid) return;
    this.grid = grid;
    this.checksChanged([]);
  }

  /** For what is made up from many ticks. */
  observeChecks(): void {
    this.checks.reportObserved();
    this.grid?.observe();
  }

  private checksChanged(keys: readonly string[]): void {
    this.version++;
    if (keys.length) this.ticks.fire(keys);
    this.checks.reportChanged();
  }
}
