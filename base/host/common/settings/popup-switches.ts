import { isRecord, type TradeRow } from '../../../core/common/trade/row';
import type { PopupSwitch } from '../../../core/common/vocabulary/popup-config';

// Whether the user wants to be asked. There is one answer to it, whoever asks: the confirmation, its own "不再提醒", or
// the settings dialog.

/** What a user chose in a confirmation. Nothing is stored before he did. */
export interface PopupSetting extends TradeRow {
  /** What it asks about is done without asking. */
  readonly noLongerRemind?: boolean;
  /** How its rows were priced last. */
  readonly priceParam?: TradeRow;
}

export interface SettingHandler {
  /** Private: of the user who is logged in, and not of everybody at this machine. */
  getVal(popupKey: string, isPrivate?: boolean): PopupSetting | undefined;
  save(popupKey: string, field: string, value: unknown, isPrivate?: boolean): void;
}

/** Where records are kept. `setPart` changes what the path leads to and leaves the rest to whoever else writes it. */
export interface SettingStore {
  get(key: string): unknown;
  setPart(key: string, path: readonly string[], value: unknown): void;
}

const SETTINGS = 'pbtradepopup';
const MAIN = 'mainSwitch';
const SILENT = 'noLongerRemind';

export interface SwitchPlace {
  readonly group: string;
  readonly name: string;
  readonly caption: string;
}

export interface SwitchGroup {
  readonly id: string;
  readonly caption: string;
  readonly popupKeys: readonly string[];
}

/** The questions of a plugin that can be turned off. */
export interface PopupSwitches {
  /** The preference that has their switches. */
  readonly stored: string;
  /** Where the switch of a question stands, by the question's key. */
  readonly places: ReadonlyMap<string, SwitchPlace>;
  readonly groups: readonly SwitchGroup[];
  /** Tips that are no confirmations: who shows them looks at their switch alone. */
  readonly tips?: ReadonlySet<string>;
  /** What earlier versions could turn off at once, by the keys of what belongs to it. */
  readonly wholes?: Readonly<Record<string, string>>;
  /** Its answer is the user's own, and not everybody's at this machine. */
  isPrivate?(popupKey: string): boolean;
}

/** From a table as the preferences have it: one group a business, `mainSwitch` its name. */
export function switchesOf(config: object): Pick<PopupSwitches, 'places' | 'groups'> {
  const groups: (readonly [string, Readonly<Record<string, PopupSwitch>>])[] = Object.entries(config);
  const namesOf = (popups: object) => Object.keys(popups).filter((name) => name !== MAIN);
  const all = groups.flatMap(([, popups]) => namesOf(popups));
  // some groups have switches of the same name, which are not the same
  const isShared = (name: string) => all.indexOf(name) !== all.lastIndexOf(name);
  const places = groups.flatMap(([group, popups]) =>
    namesOf(popups).map((name): [string, SwitchPlace] => [
      isShared(name) ? `${group}.${name}` : name,
      { group, name, caption: popups[name]!.text },
    ]),
  );
  return {
    places: new Map(places),
    groups: groups.map(([id, popups]) => ({
      ...{ id, caption: popups[MAIN]!.text },
      popupKeys: places.flatMap(([key, { group }]) => (group === id ? [key] : [])),
    })),
  };
}

/** All confirmations have one stored record, in which each has its own. */
export function settingHandlerOf(switches: PopupSwitches, shared: SettingStore, own: SettingStore): SettingHandler {
  const { stored: switchesName, places, groups, tips, wholes = {}, isPrivate: isOwn = () => false } = switches;
  const recordIn = (parent: unknown, key: string): TradeRow | undefined => {
    const one = isRecord(parent) && Object.hasOwn(parent, key) ? parent[key] : undefined;
    return isRecord(one) ? one : undefined;
  };
  const storeOf = (isPrivate: boolean) => (isPrivate ? own : shared);
  const switchOf = ({ group, name }: SwitchPlace) => recordIn(recordIn(shared.get(switchesName), group), name);
  const isWholeOff = (popupKey: string) => {
    const whole = wholes[popupKey];
    if (!whole || Object(shared.get(SETTINGS))[whole] !== false) return false;
    return Boolean(Object(shared.get('pbtradesettingctrl')).can_setting_pbtrade_popup);
  };

  const handler: SettingHandler = {
    getVal(popupKey, isPrivate = isOwn(popupKey)) {
      const place = places.get(popupKey);
      const stored = storeOf(isPrivate).get(SETTINGS);
      // those that share a name were stored under it alone
      const setting = recordIn(stored, popupKey) ?? (place && recordIn(stored, place.name));
      if (place && tips?.has(popupKey)) return { ...setting, [SILENT]: switchOf(place)?.['value'] === false };
      return isWholeOff(popupKey) ? { ...setting, [SILENT]: true } : setting;
    },
    save(popupKey, field, value, isPrivate = isOwn(popupKey)) {
      storeOf(isPrivate).setPart(SETTINGS, [popupKey, field], value);
      const place = places.get(popupKey);
      if (field !== SILENT || !place) return;
      const whole = wholes[popupKey];
      if (!value && whole && isWholeOff(popupKey)) shared.setPart(SETTINGS, [whole], true);
      // the switches are stored as well, for who reads these
      shared.setPart(switchesName, [place.group, place.name, 'value'], !value);
      const { popupKeys } = groups.find(({ id }) => id === place.group)!;
      shared.setPart(switchesName, [place.group, MAIN, 'value'], popupKeys.every(isAsked));
    },
  };
  const isAsked = (popupKey: string) => !handler.getVal(popupKey)?.noLongerRemind;
  return handler;
}
