import { Emitter } from '../../../core/common/lifecycle';
import { type PlacedColumn, placeColumns, totalWidth } from './column-layout';
import type { ColumnSettings } from './column-settings';
import { type SeenColumn, type SidewaysView, seenColumns, stillColumns } from './column-view';
import { columnSettings, columnStyles } from './grid-settings';
import type { GridStore } from './grid-store';
import type { ColumnStyles, DataType, GridColumn } from './types';

/** The columns of a grid: which the user wants to see, where they stand and how wide they are. */
export class GridColumns {
  settings!: ColumnSettings;
  /** In the user's order. */
  shown: readonly GridColumn[] = [];
  /** By their field, hidden ones too. */
  all: ReadonlyMap<string, GridColumn> = new Map();
  /** Where `place` put them. */
  placed: readonly PlacedColumn[] = [];
  /** How many of them stay when the others are scrolled. */
  still = 0;
  /** Where their cells are drawn. */
  seen: readonly SeenColumn[] = [];
  private standard: ColumnStyles = {};
  /** Widths that the user chose. */
  private chosen: ColumnStyles = {};
  private readonly changes = new Emitter<void>();
  readonly onChange = this.changes.event;

  constructor(private readonly grid: GridStore) {}

  /** Reads them anew from the grid's props and settings. */
  take(): void {
    const { props, config, name } = this.grid;
    this.settings = (props.settingsStore ?? columnSettings(name)).setColumns(props.headers);
    this.shown = this.settings.getColumns();
    this.all = new Map(props.headers.map((column) => [column.title, column]));
    this.standard = config.initColsStyles?.(this.grid) ?? {};
    this.chosen = columnStyles(name).get();
    this.changes.fire();
  }

  /** Side by side over the given width. */
  place(room: number): void {
    this.placed = placeColumns(this.shown, { ...this.standard, ...this.chosen }, room);
    this.still = this.width > room ? stillColumns(this.placed, room) : 0;
  }

  see(view: SidewaysView): void {
    this.seen = seenColumns(this.placed, this.still, view);
  }

  get width(): number {
    return totalWidth(this.placed);
  }

  /** It stays, whatever room there is. */
  setWidth(title: string, width: number): void {
    this.chosen = { ...this.chosen, [title]: { width, minWidth: width, maxWidth: width } };
    this.changes.fire();
  }

  saveWidths(): void {
    columnStyles(this.grid.name).set(this.chosen);
  }

  /** Puts a column before another, or last. */
  move(title: string, before: string | undefined): void {
    const settings = this.settings.getColumnSettings();
    const moved = settings.find((setting) => setting.title === title);
    if (!moved || title === before) return;
    const others = settings.filter((setting) => setting !== moved);
    const place = others.findIndex((setting) => setting.title === before);
    others.splice(place < 0 ? others.length : place, 0, moved);
    this.settings.saveSettings(this.settings.getFilterSettings(), others);
  }

  /** Whether new groups begin closed. */
  get startsCollapsed(): boolean {
    const { autoCollapse } = this.grid.props;
    return autoCollapse ?? this.shown.some(({ isAllExpand }) => isAllExpand === false || isAllExpand === 0);
  }

  typeOf(column: GridColumn): DataType | undefined {
    return column.dataType ?? this.grid.config.getDataType?.(column.title);
  }
}
