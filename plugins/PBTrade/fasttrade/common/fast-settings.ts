import { numberOf, quoteSource, splitList, type TradeRow, textOf } from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import {
  type ActionKeys,
  dayTraderKeys,
  type KeyAction,
  type SettingField,
  type SettingGroup,
} from './settings-fields';

// What a trader has set for one of the fast trading screens. `values` is what holds now; the dialogs change it at once and
// store it.

export type SettingValues = Readonly<Record<string, string>>;

export interface SettingsHost {
  readonly groups: readonly SettingGroup[];
  /** Keys that the user can't change; without them they are among the settings. */
  readonly keys?: ActionKeys;
  /** No more codes than these; without a number they are taken as they are stored. */
  readonly mostFavourites?: number;
  /** The price source is stored by users whose machine has none of this kind any more after a start. */
  readonly forgetsLevel2?: boolean;
  stored(): TradeRow;
  store(changes: TradeRow): void;
  hasMenu(menu: number): boolean;
}

export class FastSettings {
  values: SettingValues;
  /** Fields that can't be changed for the chosen account. */
  locked: ReadonlySet<string> = new Set();

  constructor(private readonly host: SettingsHost) {
    this.values = this.read();
    makeObservable(this, { values: observableRef, locked: observableRef, apply: action, lock: action });
  }

  get groups(): readonly SettingGroup[] {
    return this.host.groups;
  }

  get mostFavourites(): number | undefined {
    return this.host.mostFavourites;
  }

  /** Those that the user has the right to. */
  get ownGroups(): readonly SettingGroup[] {
    return this.groups.filter((group) => group.id && this.owns(group));
  }

  get keys(): ActionKeys {
    const { keys } = this.host;
    if (keys) return keys;
    const names = Object.keys(dayTraderKeys) as KeyAction[];
    return Object.fromEntries(names.map((name) => [name, this.values[name] || dayTraderKeys[name]]));
  }

  isOn(field: string): boolean {
    return this.values[field] === '1';
  }

  /** 0 for what is no number. */
  number(field: string): number {
    return numberOf(this.values[field]) || 0;
  }

  list(field: string): readonly string[] {
    return (this.values[field] ?? '')
      .split(',')
      .map((part) => part.trim())
      .filter(Boolean);
  }

  /** Changes what holds, and keeps it. */
  apply(changes: SettingValues): void {
    this.values = { ...this.values, ...changes };
    this.host.store(changes);
  }

  lock(...fields: readonly string[]): void {
    this.locked = new Set(fields);
  }

  private owns({ menu }: SettingGroup): boolean {
    return menu === undefined || this.host.hasMenu(menu);
  }

  private read(): SettingValues {
    const stored = this.host.stored();
    const values: Record<string, string> = {};
    for (const group of this.host.groups) {
      const isOwned = this.owns(group);
      for (const field of group.fields) {
        for (const one of [field, ...(field.child ?? [])]) {
          const own = stored[one.field] ?? undefined;
          const without = one.noAuthDefaultValue ?? field.noAuthDefaultValue ?? one.defaultValue;
          values[one.field] = isOwned ? (own === undefined ? one.defaultValue : this.kept(one, textOf(own))) : without;
        }
      }
    }
    return values;
  }

  private kept({ field, defaultValue }: SettingField, value: string): string {
    const { mostFavourites, forgetsLevel2 } = this.host;
    if (field === 'quote_source' && forgetsLevel2 && value === quoteSource.lv2) return defaultValue;
    if (field !== 'fav_stock_list' || !mostFavourites) return value;
    return splitList(value).slice(0, mostFavourites).join();
  }
}

export interface SettingFault {
  readonly message: string;
  /** Where it can be mended. */
  readonly group: string;
  readonly fields: readonly string[];
}

const FULL_WIDTH = '，';

/** The first thing that is wrong with the settings, or nothing. */
export function settingFault(
  groups: readonly SettingGroup[],
  values: SettingValues,
  mostFavourites = 5,
): SettingFault | undefined {
  const groupOf = (name: string) => groups.find(({ fields }) => fields.some(({ field }) => field === name))?.id ?? '';
  const fault = (message: string, ...fields: string[]) => ({ message, fields, group: groupOf(fields[0]!) });
  const value = (name: string) => values[name] ?? '';

  const byKey = new Map<string, string[]>();
  const keyed = groups.flatMap(({ fields }) => fields).filter(({ type }) => type === 'shortcutKeys');
  for (const { field } of keyed) byKey.set(value(field), [...(byKey.get(value(field)) ?? []), field]);
  const doubled = [...byKey.values()].find((fields) => fields.length > 1);
  if (doubled) return fault('存在重复配置的快捷键，请重新选择。', ...doubled);
  if (Number(value('price_region')) > Number(value('price_digits'))) {
    return fault('自动选择的位数不能超过小数点后保留的位数', 'price_region');
  }
  if (value('stock_backlist').includes(FULL_WIDTH)) return fault('证券代码黑名单请用英文逗号分割', 'stock_backlist');
  if (value('fav_stock_list').includes(FULL_WIDTH)) return fault('常用代码请用英文逗号分割', 'fav_stock_list');
  if (value('fav_stock_list').split(',').length > mostFavourites) {
    return fault(`请输入不超过${mostFavourites}个常用代码`, 'fav_stock_list');
  }

  for (const { fields } of groups) {
    for (const field of fields) {
      for (const one of [field, ...(field.child ?? [])]) {
        const message = faultOf(one, value(one.field));
        if (message) return { ...fault(message, field.field), fields: [one.field] };
      }
    }
  }
  return undefined;
}

function faultOf({ text, minValue, maxValue, validate }: SettingField, value: string): string {
  if (value !== '' && minValue !== undefined && Number(value) < minValue) return `"${text}"不能小于最小值${minValue}`;
  if (value !== '' && maxValue !== undefined && Number(value) > maxValue) return `"${text}"不能超过最大值${maxValue}`;
  return validate?.(value) ? `请正确填写"${text}"` : '';
}
