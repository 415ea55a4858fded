import { observe } from 'mobx';
import type { Clock } from '../../../core/common/clock';
import { type Disposable, DisposableStore, Emitter, toDisposable } from '../../../core/common/lifecycle';
import { type PlacedColumn, placeColumns, totalWidth } from './column-layout';
import type { ColumnSettings } from './column-settings';
import { DataSource } from './data-source';
import { NamedEvents } from './events';
import { formatWithDatatype } from './format-value';
import { GridChecks } from './grid-checks';
import type { GridProps, RowRecord, SharedConfig } from './grid-config';
import { GridItems } from './grid-items';
import { GridLook } from './grid-look';
import { columnSettings, columnStyles } from './grid-settings';
import { forgetGrid, type GridState, gridState, isTemporary, temporaryName } from './registry';
import { type IndexHost, RowIndex } from './row-index';
import type { Change } from './row-store';
import type { Entry, RowTree } from './row-tree';
import type { GridSelected, SortState } from './selected';
import { firstSort, sortRules } from './sort-rules';
import { type ColumnStyles, DataType, defaultGroupID, type Frames, type GridColumn, type GridRow } from './types';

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
export class GridStore implements IndexHost, Disposable {
  readonly index: RowIndex;
  readonly checks = new GridChecks(this);
  readonly item = new GridItems(this);
  readonly look = new GridLook(this);
  name = '';
  settings!: ColumnSettings;
  /** The columns on show. */
  headers: readonly GridColumn[] = [];
  headersMap: ReadonlyMap<string, GridColumn> = new Map();
  placed: readonly PlacedColumn[] = [];

  private state!: GridState;
  private readonly source: DataSource;
  private readonly events = new NamedEvents<GridStoreEvents>();
  readonly on = this.events.on.bind(this.events);
  private readonly draws = new Emitter<'now' | 'soon'>();
  /** What is on screen may be out of date. "now" comes within a frame and is to be drawn in it. */
  readonly onDraw = this.draws.event;
  private readonly columnChanges = new Emitter<void>();
  readonly onColumns = this.columnChanges.event;

  private readonly named = new DisposableStore();
  private readonly searched = new DisposableStore();
  private styles: ColumnStyles = {};
  private searchTime: number | undefined;
  private hasRows = false;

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
    this.followName();
    this.followSearch();
    this.source.use(this.props.data, this.props);
  }

  /** The owner has new props. */
  update(before: GridProps): void {
    const { props } = this;
    const isRenamed = props.name !== before.name;
    if (isRenamed) {
      this.leaveName();
      props.edit?.clear();
      this.takeName();
      this.followName();
    } else if (props.headers !== before.headers || props.settingsStore !== before.settingsStore) {
      this.takeColumns();
    }
    if (props.search !== before.search || props.search?.lastUpdateTime !== this.searchTime) this.followSearch();
    if (isRenamed || props.flatten !== before.flatten) this.source.clear();
    this.source.use(props.data, props);
    this.draw();
  }

  dispose(): void {
    this.leaveName();
    this.searched.clear();
    this.source.clear();
    this.index.dispose();
  }

  draw(when: 'now' | 'soon' = 'soon'): void {
    this.draws.fire(when);
  }

  // What the owner handed in, by name, for the functions that make up rows.

  reflect(name: string): unknown {
    return (this.props.reflection as Record<string, unknown> | undefined)?.[name];
  }

  // Columns

  /** The columns side by side over the given width. */
  placeColumns(room: number): void {
    this.placed = placeColumns(this.headers, this.styles, room);
  }

  get columnsWidth(): number {
    return totalWidth(this.placed);
  }

  /** A width that the user chose stays, whatever room there is. */
  setColumnWidth(title: string, width: number): void {
    this.styles = { ...this.styles, [title]: { width, minWidth: width, maxWidth: width } };
    this.columnChanges.fire();
  }

  saveColumnWidths(): void {
    const own = this.config.initColsStyles?.(this) ?? {};
    const chosen = Object.entries(this.styles).filter(([title, style]) => style !== own[title]);
    columnStyles(this.name).set(Object.fromEntries(chosen));
  }

  /** Puts a column before another, or last. */
  moveColumn(title: string, before: string | undefined): void {
    const settings = this.settings.getColumnSettings();
    const moved = settings.find((setting) => setting.title === title);
    if (!moved || title === before) return;
    const others = settings.filter((setting) => setting !== moved);
    const place = before === undefined ? -1 : others.findIndex((setting) => setting.title === before);
    others.splice(place < 0 ? others.length : place, 0, moved);
    this.settings.saveSettings(this.settings.getFilterSettings(), others);
  }

  typeOf(column: GridColumn): DataType | undefined {
    return column.dataType ?? this.config.getDataType?.(column.title);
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
    group.shownRow ??= this.config.dataForGroup?.(group.data as never, group.id, this) ?? group.data;
    return group.shownRow;
  }

  viewOf(entry: Entry, position: number): GridRow {
    return entry.isGroup ? this.groupRow(entry) : this.dataForRow(entry.data, position);
  }

  recordAt(position: number): RowRecord | undefined {
    const entry = this.index.at(position);
    return entry && { id: entry.id, index: position, raw: entry.data, view: this.viewOf(entry, position) };
  }

  /** A display value as text. */
  textOf(column: GridColumn, value: unknown, view: GridRow, position: number): string {
    if (this.config.useRaw) return value === null || value === undefined ? '' : String(value);
    const dataType = this.typeOf(column);
    if (dataType === DataType.sno && (value === undefined || value === '')) return String(position + 1);
    const { dataTypeParam } = column;
    return formatWithDatatype({ dataType, dataTypeParam }, value, undefined, view);
  }

  // Groups

  isCollapse(key: string): boolean {
    return this.group.get(key) ?? this.props.autoCollapse ?? false;
  }
  get isAllCollapse(): boolean {
    const keys = [...this.index.groups.keys()];
    return keys.length > 0 && keys.every((key) => this.isCollapse(key));
  }
  setCollapse(key: string, state: boolean): void {
    this.group.set(key, state);
    this.index.schedule();
  }
  setCollapseAll(state: boolean): void {
    for (const key of this.index.groups.keys()) this.group.set(key, state);
    this.index.schedule();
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
    const rules = sortRules(sortMap, this.allColumns, this.config, onSortClick);
    return { rules, isByKey: isUseKidSort && !onSortClick };
  }

  groupData(group: Entry, tree: RowTree): GridRow {
    return this.checks.groupData(group, tree);
  }

  unannounced(): readonly Change[] {
    return this.source.store?.changes ?? noChanges;
  }

  rowsAdded(ids: readonly string[]): void {
    this.selected.addRows(ids, this.props.autoChecked ?? false);
  }

  published(removed: readonly string[]): void {
    const { selected, index, table, props } = this;
    // a grid that finds its state again doesn't know what went meanwhile
    if (!this.hasRows && index.leaves.size) selected.keepRows(index.leaves);
    else if (removed.length) selected.removeRows(removed);
    this.hasRows ||= index.leaves.size > 0;
    for (const key of removed) this.group.delete(key);

    const { focus } = selected;
    const isGone = focus !== null && !index.get(focus) && !selected.isManualFocus;
    if (isGone) selected.place(null, -1);
    else if (focus !== null) selected.place(focus, index.positionOf(focus));

    const rows = table.scrollHeight / table.itemHeight;
    table.measure(index.count);
    if (rows !== index.count) this.events.emit('change:resize', undefined);
    if (this.events.isHeard('tableUpdateFinish')) this.events.emit('tableUpdateFinish', index.index);
    props.getAfterFilterIndex?.(index.passing);
    this.draw('now');
  }

  // Name, columns and search

  private allColumns: ReadonlyMap<string, GridColumn> = new Map();

  private takeName(): void {
    this.name = this.props.name || temporaryName(this.host.clock.now());
    this.state = gridState(this.name);
    this.takeColumns();
  }

  private followName(): void {
    this.state = gridState(this.name);
    this.selected.attach(this.index);
    this.named.add(toDisposable(observe(this.group as never, () => this.index.schedule())));
    this.named.add(this.settings.onChange(() => this.takeColumns()));
  }

  private leaveName(): void {
    this.named.clear();
    this.hasRows = false;
    if (isTemporary(this.name)) forgetGrid(this.name);
  }

  private takeColumns(): void {
    const { headers, settingsStore } = this.props;
    this.settings = (settingsStore ?? columnSettings(this.name)).setColumns(headers);
    this.headers = this.settings.getColumns();
    this.headersMap = new Map(this.headers.map((column) => [column.title, column]));
    this.allColumns = new Map(headers.map((column) => [column.title, column]));
    const stored = columnStyles(this.name).get();
    this.styles = { ...this.config.initColsStyles?.(this), ...stored };
    this.columnChanges.fire();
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
