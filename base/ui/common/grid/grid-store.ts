import { isObservableMap, observe, runInAction } from 'mobx';
import type { Clock } from '../../../core/common/clock';
import { type Disposable, DisposableStore, Emitter, toDisposable } from '../../../core/common/lifecycle';
import { DataSource } from './data-source';
import type { EditedGrid } from './edit';
import { NamedEvents } from './events';
import { formatWithDatatype } from './format-value';
import { GridChecks } from './grid-checks';
import { GridColumns } from './grid-columns';
import type { GridProps, GroupData, RowRecord, SharedConfig } from './grid-config';
import { GridItems } from './grid-items';
import { GridLook } from './grid-look';
import { forgetGrid, type GridState, gridState, isTemporary, temporaryName } from './registry';
import { type IndexHost, RowIndex } from './row-index';
import type { Change } from './row-store';
import type { Sums } from './row-tally';
import type { Entry, RowTree } from './row-tree';
import type { GridSelected, SortState } from './selected';
import { firstSort, sortRules } from './sort-rules';
import { DataType, defaultGroupID, type Frames, type GridColumn, type GridRow } from './types';

export interface GridStoreEvents {
  /** The number of rows on show, or the columns, changed. */
  'change:resize': undefined;
  /** The keys on show, in order. */
  tableUpdateFinish: readonly string[];
}

export interface GridHost {
  readonly frames: Frames;
  readonly clock: Clock;
}

const noChanges: readonly Change[] = [];

/** One grid: its columns, its rows in order, and what is known about each. It draws nothing. */
export class GridStore implements IndexHost, EditedGrid, Disposable {
  readonly index: RowIndex;
  readonly columns = new GridColumns(this);
  readonly checks = new GridChecks(this);
  readonly item = new GridItems(this);
  readonly look = new GridLook(this);
  name = '';

  private state!: GridState;
  private readonly source: DataSource;
  private readonly events = new NamedEvents<GridStoreEvents>();
  readonly on = this.events.on.bind(this.events);
  private readonly draws = new Emitter<'now' | 'soon'>();
  /** What is on screen may be out of date. "now" comes within a frame and is to be drawn in it. */
  readonly onDraw = this.draws.event;
  private readonly named = new DisposableStore();
  private readonly searched = new DisposableStore();
  private readonly ticked = new DisposableStore();
  private searchTime: number | undefined;
  private hasRows = false;
  private passing: readonly string[] = [];
  private readonly waiting: (() => void)[] = [];

  constructor(
    readonly config: SharedConfig,
    public props: GridProps,
    private readonly host: GridHost,
  ) {
    this.index = new RowIndex(this, host.frames, host.clock);
    this.source = new DataSource(this.index, host.clock);
    this.takeName();
  }

  get selected(): GridSelected {
    return this.props.map?.selected ?? this.state.selected;
  }
  get group(): Map<string, boolean> {
    return this.props.map?.group ?? this.state.group;
  }
  get table(): GridState['table'] {
    return this.state.table;
  }
  /** Rows on show, groups counting. */
  get itemsCount(): number {
    return this.index.count;
  }

  /** From here on the grid follows its data; `dispose` ends that, and it may start again. */
  start(): void {
    this.props.edit?.init(this);
    this.followName();
    this.followSearch();
    this.source.use(this.props.data, this.props);
    // it was there before: its old rows must not be seen again
    if (this.index.version) this.index.settle();
  }

  /** The owner has new props. */
  update(before: GridProps): void {
    const { props } = this;
    const isRenamed = props.name !== before.name;
    if (props.edit !== before.edit) props.edit?.init(this);
    if (props.map?.selected !== before.map?.selected) {
      this.followTicks();
      this.rowsAdded([...this.index.leaves.keys()]);
    }
    if (isRenamed) {
      this.leaveName();
      props.edit?.clear();
      this.takeName();
      this.followName();
    } else if (props.headers !== before.headers || props.settingsStore !== before.settingsStore) {
      this.takeColumns();
    }
    if (props.search !== before.search || props.search?.lastUpdateTime !== this.searchTime) this.followSearch();
    if (isRenamed || props.flatten !== before.flatten) {
      this.source.clear();
      this.index.load([], { reset: true });
    }
    const { store } = this.source;
    this.source.use(props.data, props);
    if (isRenamed || store !== this.source.store) props.search?.event?.emit?.('update', undefined);
    this.draw();
  }

  dispose(): void {
    this.leaveName();
    this.searched.clear();
    this.source.clear();
    this.index.dispose();
  }

  /** Whether anybody can see it. Others may share its ticks: they mean what is on screen. */
  see(isSeen: boolean): void {
    this.index.see(isSeen);
    if (isSeen) this.selected.attach(this.index);
  }

  draw(when: 'now' | 'soon' = 'soon'): void {
    this.draws.fire(when);
  }

  // What the owner handed in, by name, for the functions that make up rows.

  reflect(name: string): unknown {
    return (this.props.reflection as Record<string, unknown> | undefined)?.[name];
  }

  // Columns

  get headers(): readonly GridColumn[] {
    return this.columns.shown;
  }
  /** The columns on show by their field. */
  get headersMap(): ReadonlyMap<string, GridColumn> {
    return new Map(this.headers.map((column) => [column.title, column]));
  }

  // Rows

  getIdxByKey(key: string): number {
    return this.index.positionOf(key);
  }
  getKidByIdx(position: number): string | undefined {
    return this.index.at(position)?.id;
  }
  getKeyByIdx(position: number): string | undefined {
    return this.getKidByIdx(position);
  }
  getItemByKey(key: string): GridRow | undefined {
    return this.index.get(key)?.data;
  }
  isGroup(key: string): boolean {
    return this.index.groups.has(key);
  }
  isEdit(key: string): boolean {
    return this.props.edit?.is(key) ?? false;
  }

  dataForRow(row: GridRow, position: number): GridRow {
    return this.config.dataForRow?.(row, position, this) ?? row;
  }

  /** A group's display values, until one of its members changes. */
  groupRow(group: Entry): GridRow {
    if (!group.shownRow) {
      const make = () => this.config.dataForGroup?.(group.data as GroupData, group.id, this) ?? group.data;
      group.shownRow = this.attempt(group, make, {});
    }
    return group.shownRow;
  }

  /** The display values. A row for which there are none has its stored ones. */
  viewOf(entry: Entry, position: number): GridRow {
    if (entry.isGroup) return this.groupRow(entry);
    return this.attempt(entry, () => this.dataForRow(entry.data, position), entry.data);
  }

  /** Where the owner's function fails, the row says so. */
  private attempt<T>(entry: Entry, make: () => T, otherwise: T): T {
    try {
      const made = make();
      this.index.faults.judge(entry, '显示');
      return made;
    } catch (error) {
      this.index.faults.judge(entry, '显示', error);
      return otherwise;
    }
  }

  recordAt(position: number): RowRecord | undefined {
    const entry = this.index.at(position);
    return entry && { id: entry.id, index: position, raw: entry.data, view: this.viewOf(entry, position) };
  }

  /** Where a row stands now that was drawn at this place: a grid that is behind is put in order first. -1 when it isn't on show. */
  placeOf(key: string, drawnAt: number): number {
    return this.getKidByIdx(drawnAt) === key ? drawnAt : this.getIdxByKey(key);
  }
  get focusedPosition(): number {
    const { focus, foucsIndex } = this.selected;
    return focus === null ? -1 : this.placeOf(focus, foucsIndex);
  }

  /** A display value as text. */
  textOf(column: GridColumn, value: unknown, view: GridRow, position: number): string {
    if (this.config.useRaw) return value === null || value === undefined ? '' : String(value);
    const dataType = this.columns.typeOf(column);
    if (dataType === DataType.sno && (value === undefined || value === '')) return String(position + 1);
    const { dataTypeParam, leastDecimals } = column;
    return formatWithDatatype({ dataType, dataTypeParam, leastDecimals }, value, undefined, view);
  }

  // Rows that are typed in and belong to no data yet

  addRows(rows: readonly GridRow[]): Promise<void> {
    this.index.load(rows.map((data) => ({ action: 'add', id: String(data['kid']), data, reverse: true })));
    this.index.schedule();
    return new Promise((resolve) => {
      this.waiting.push(resolve);
    });
  }
  removeRow(id: string): void {
    this.index.load([{ action: 'remove', id, data: undefined, reverse: false }]);
    this.index.schedule();
  }
  focus(key: string): void {
    this.selected.setFocus(key);
  }

  // Groups

  isCollapse(key: string): boolean {
    return this.group.get(key) ?? this.columns.startsCollapsed;
  }
  get isAllCollapse(): boolean {
    const keys = [...this.index.groups.keys()];
    return keys.length > 0 && keys.every((key) => this.isCollapse(key));
  }
  setCollapse(key: string, state: boolean): void {
    this.collapse([key], state);
  }
  setCollapseAll(state: boolean): void {
    this.collapse(this.index.groups.keys(), state);
  }

  // Ticks

  getCheckedState(key: string): boolean {
    return this.checks.get(key);
  }
  setCheckedState(key: string, state: boolean): void {
    this.checks.set(key, state);
  }
  getIsChildPartChecked(key: string): boolean {
    return this.checks.isPart(key);
  }
  get isAllChecked(): boolean {
    return this.checks.isAll;
  }
  get isHeaderPartChecked(): boolean {
    return this.checks.isPartOfAll;
  }
  get selectedCount(): number {
    return this.checks.ticked;
  }
  /** What the grid adds up: of all rows, of those that the filter lets through, and of the ticked ones. Observable. */
  get sums(): { readonly all: Sums; readonly shown: Sums; readonly ticked: Sums } {
    // the ticks, and its own rows: those of who shares them are no matter here
    this.selected.get('');
    this.index.observe();
    const { all, shown, ticked } = this.index.tally;
    return { all: all.sums, shown: shown.sums, ticked: ticked.sums };
  }

  // Sorting

  get sortMap(): readonly SortState[] {
    const { selected } = this;
    selected.sortMap ??= firstSort(this.props.sort);
    return selected.sortMap;
  }

  /** The other direction when it is sorted by this column already. */
  sortBy(column: GridColumn): void {
    const [now] = this.sortMap;
    const asc = now?.sortKey === column.title ? !now.asc : true;
    this.selected.sortMap = firstSort({ sortKey: column.title, asc });
    this.reSort();
    this.props.onTableSort?.(this.sortMap);
  }

  /** As the rows came. */
  unsort(): void {
    this.selected.sortMap = [];
    this.reSort();
  }

  /** Sorts again by what `sortMap` says now. */
  reSort(): void {
    this.index.resort();
  }

  // What the index asks

  get flatten(): boolean {
    return this.props.flatten ?? false;
  }

  groupOf(row: GridRow): string | undefined {
    const { group } = this.props;
    if (group) {
      const its = group(row);
      return its?.group ? String(its.id) : undefined;
    }
    const id = row[defaultGroupID];
    return id === undefined || id === null || id === '' ? undefined : String(id);
  }

  filter(): ((row: GridRow) => boolean) | undefined {
    const { search } = this.props;
    return search?.onFilter && ((row) => Boolean(search.onFilter!(row)));
  }

  sort() {
    const { onSortClick, isUseKidSort = true, sort } = this.props;
    const { sortMap } = this;
    const isAsItCame = this.flatten && this.source.store !== undefined && !sort;
    if (!sortMap.length && (isAsItCame || onSortClick || !isUseKidSort)) return undefined;
    const isByKey = isUseKidSort && !onSortClick;
    try {
      return { rules: sortRules(sortMap, this.columns.all, this.config, onSortClick), isByKey };
    } catch (error) {
      this.index.faults.tell('排序', String(error), error);
      return { rules: sortRules(sortMap, this.columns.all, {}, undefined), isByKey };
    }
  }

  groupData(group: Entry, tree: RowTree): GridRow {
    return this.checks.groupData(group, tree);
  }

  get measures(): SharedConfig['sums'] {
    return this.config.sums;
  }

  isTicked(id: string): boolean {
    return this.selected.isTicked(id);
  }

  get hasStore(): boolean {
    return this.source.store !== undefined;
  }
  everything(): readonly Change[] {
    return this.source.store?.everything ?? noChanges;
  }
  changeOf(id: string): Change {
    return this.source.store?.changeOf(id) ?? { action: 'remove', id, data: undefined, reverse: false };
  }

  unannounced(): readonly Change[] {
    return this.source.store?.changes ?? noChanges;
  }

  rowsAdded(ids: readonly string[]): void {
    this.selected.addRows(ids, this.props.autoChecked ?? false);
  }

  rowsGone(ids: readonly string[]): void {
    this.selected.removeRows(ids);
  }

  published(removed: readonly string[]): void {
    const { selected, index, table } = this;
    // a grid that finds its state again doesn't know what went meanwhile
    if (!this.hasRows && index.leaves.size) selected.keepRows(index.leaves);
    else if (removed.length) selected.removeRows(removed);
    this.hasRows ||= index.leaves.size > 0;
    runInAction(() => {
      for (const key of removed) this.group.delete(key);
    });

    const { focus, foucsIndex: place } = selected;
    const position = focus === null ? -1 : index.positionOf(focus);
    const isGone = focus !== null && !index.get(focus) && !selected.isManualFocus;
    if (this.props.hasCurrent && position < 0 && index.count && !selected.isManualFocus) {
      const next = Math.min(Math.max(place, 0), index.count - 1);
      selected.place(index.at(next)!.id, next);
    } else if (isGone) selected.place(null, -1);
    else if (focus !== null) selected.place(focus, position);

    const rows = table.scrollHeight / table.itemHeight;
    table.measure(index.count);
    if (rows !== index.count) this.events.emit('change:resize', undefined);
    if (this.events.isHeard('tableUpdateFinish')) this.events.emit('tableUpdateFinish', index.index);
    this.reportPassing();
    for (const resolve of this.waiting.splice(0)) resolve();
    this.draw(index.isInFrame ? 'now' : 'soon');
  }

  /** Plain rows are loaded with every render, and the report may be what makes their owner render. */
  private reportPassing(): void {
    const { getAfterFilterIndex } = this.props;
    if (!getAfterFilterIndex) return;
    const { passing } = this.index;
    const isSame = passing.length === this.passing.length && passing.every((key, at) => key === this.passing[at]);
    this.passing = passing;
    if (!this.source.store && isSame) return;
    try {
      getAfterFilterIndex(passing);
    } catch (error) {
      this.index.faults.tell('筛选', String(error), error);
    }
  }

  private collapse(groups: Iterable<string>, state: boolean): void {
    runInAction(() => {
      for (const key of groups) this.group.set(key, state);
    });
    this.index.schedule();
  }

  // Name, columns and search

  private takeName(): void {
    this.name = this.props.name || temporaryName(this.host.clock.now());
    this.state = gridState(this.name);
    this.takeColumns();
  }

  private followName(): void {
    this.state = gridState(this.name);
    this.followTicks();
    const { group } = this;
    if (isObservableMap(group)) this.named.add(toDisposable(observe(group, () => this.index.schedule())));
    this.named.add(this.columns.settings.onChange(() => this.takeColumns()));
  }

  private followTicks(): void {
    this.ticked.clear();
    this.selected.attach(this.index);
    this.ticked.add(this.selected.onTicks((keys) => this.index.ticked(keys)));
    this.index.tickedAnew();
  }

  private leaveName(): void {
    this.named.clear();
    this.ticked.clear();
    this.hasRows = false;
    if (isTemporary(this.name)) forgetGrid(this.name);
  }

  private takeColumns(): void {
    this.columns.take();
    this.events.emit('change:resize', undefined);
  }

  private followSearch(): void {
    const { search } = this.props;
    this.searched.clear();
    this.searchTime = search?.lastUpdateTime;
    if (search?.event) this.searched.add(search.event.on('update', () => this.index.refilter()));
    this.index.refilter();
  }
}
