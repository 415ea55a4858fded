import { Emitter } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import type { ColumnStyles, GridColumn } from './types';

// Which columns and filter tags of a grid type a user sees, in which order, and how wide the columns are. What the
// program no longer offers disappears from the settings, what is new appears at the end.

/** Where settings are kept: one namespace of the configuration, private or shared. */
export interface SettingsFace {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
}

export interface ColumnSetting {
  title: string;
  label: string;
  hide: boolean;
  brief: boolean;
  isEmptyColumn: boolean;
}
type Item = Pick<GridColumn, 'title' | 'label' | 'hide' | 'brief' | 'isEmptyColumn'>;

/** The trading plugin's shared settings know their columns by the caption alone, and store no titles. */
export type SettingIdentity = 'title' | 'label';

export class ColumnSettings {
  private filters: readonly Item[] = [];
  private columns: readonly GridColumn[] = [];
  private readonly changes = new Emitter<void>();
  readonly onChange = this.changes.event;

  constructor(
    readonly gridType: string,
    private readonly face: SettingsFace,
    private readonly identity: SettingIdentity = 'title',
  ) {}

  setFilters(filters: readonly Item[]): this {
    this.filters = filters;
    return this;
  }

  setColumns(columns: readonly GridColumn[]): this {
    if (new Set(columns.map(({ title }) => title)).size < columns.length) {
      processLog.warn('[Table][columns]列 title 取值必须唯一，请检查相关配置', columns);
    }
    this.columns = columns;
    return this;
  }

  getFilterSettings(): ColumnSetting[] {
    return this.merged(this.face.get(`Filters:${this.gridType}`), this.filters);
  }

  getColumnSettings(): ColumnSetting[] {
    return this.merged(this.face.get(`Columns:${this.gridType}`), this.columns);
  }

  getFilterDefaults(): ColumnSetting[] {
    return this.filters.map(settingOf);
  }

  getColumnDefaults(): ColumnSetting[] {
    return this.columns.map(settingOf);
  }

  /** The columns to show, in the user's order. */
  getColumns(): GridColumn[] {
    const byIdentity = new Map([...this.columns].reverse().map((column) => [this.idOf(column), column]));
    return this.getColumnSettings().flatMap((setting) => {
      const column = setting.hide ? undefined : byIdentity.get(this.idOf(setting));
      return column ? [column] : [];
    });
  }

  saveSettings(filters: readonly ColumnSetting[], columns: readonly ColumnSetting[]): void {
    this.face.set(
      `Filters:${this.gridType}`,
      filters.map((setting) => this.stored(setting)),
    );
    this.face.set(
      `Columns:${this.gridType}`,
      columns.map((setting) => this.stored(setting)),
    );
    this.changes.fire();
  }

  private merged(stored: unknown, defaults: readonly Item[]): ColumnSetting[] {
    const left = new Map(defaults.map((item) => [this.idOf(item), item]));
    const kept = (Array.isArray(stored) ? stored : []).flatMap((entry: unknown) => {
      const setting = Object(entry) as Partial<ColumnSetting>;
      const item = left.get(this.idOf(setting));
      if (!item) return [];
      left.delete(this.idOf(setting));
      return [settingOf({ ...setting, title: item.title, label: item.label })];
    });
    return [...kept, ...[...left.values()].map(settingOf)];
  }

  private idOf({ label, title }: Partial<Item>): string {
    return this.identity === 'label' ? `${label}` : `${label}${title}`;
  }

  private stored({ title, label, hide, brief, isEmptyColumn }: ColumnSetting): Partial<ColumnSetting> {
    return this.identity === 'label' ? { label, hide, brief } : { title, label, hide, brief, isEmptyColumn };
  }
}

/** The widths that a user gave to the columns of one grid. */
export class ColumnStyleSettings {
  private readonly key: string;

  constructor(
    gridId: string,
    userId: string,
    private readonly face: SettingsFace,
  ) {
    this.key = `TableColStyleSettingStore:${gridId}_${userId}:styles`;
  }

  get(): ColumnStyles {
    const styles = this.face.get(this.key);
    return typeof styles === 'object' && styles !== null ? (styles as ColumnStyles) : {};
  }

  /** A width counts together with its limits only. */
  set(styles: ColumnStyles): void {
    const whole = Object.entries(styles).filter(([, style]) => style.width && style.minWidth && style.maxWidth);
    this.face.set(this.key, Object.fromEntries(whole));
  }
}

function settingOf({ title, label, hide, brief, isEmptyColumn }: Item): ColumnSetting {
  return { title, label, hide: Boolean(hide), brief: Boolean(brief), isEmptyColumn: Boolean(isEmptyColumn) };
}
