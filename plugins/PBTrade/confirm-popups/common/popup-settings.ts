import { isRecord, type PopupSwitch, pbtradepopupConfig, type TradeRow } from '@ob/trade';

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
  /** Private: of the user who is logged in, and not of everybody at this machine. The condition orders' own is. */
  getVal(popupKey: string, isPrivate?: boolean): PopupSetting | undefined;
  save(popupKey: string, field: string, value: unknown, isPrivate?: boolean): void;
}

/** Where records are kept. `setPart` changes what the path leads to and leaves the rest to whoever else writes it. */
export interface SettingStore {
  get(key: string): unknown;
  setPart(key: string, path: readonly string[], value: unknown): void;
}

const SETTINGS = 'pbtradepopup';
const SWITCHES = 'pbtradepopupConfig';
const MAIN = 'mainSwitch';
const SILENT = 'noLongerRemind';
const PRIVATE = 'conditionOrder';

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

const groups: readonly (readonly [string, Readonly<Record<string, PopupSwitch>>])[] =
  Object.entries(pbtradepopupConfig);
const namesOf = (popups: object) => Object.keys(popups).filter((name) => name !== MAIN);
const all = groups.flatMap(([, popups]) => namesOf(popups));
/** Some groups have switches of the same name, which are not the same. */
const isShared = (name: string) => all.indexOf(name) !== all.lastIndexOf(name);

/** Where the switch of a confirmation stands, by the confirmation's key. */
export const switchPlaces: ReadonlyMap<string, SwitchPlace> = new Map(
  groups.flatMap(([group, popups]) =>
    namesOf(popups).map((name) => [
      isShared(name) ? `${group}.${name}` : name,
      { group, name, caption: popups[name]!.text },
    ]),
  ),
);

export const switchGroups: readonly SwitchGroup[] = groups.map(([id, popups]) => ({
  ...{ id, caption: popups[MAIN]!.text },
  popupKeys: [...switchPlaces].flatMap(([key, { group }]) => (group === id ? [key] : [])),
}));

/** What is asked somewhere, in the order of the groups. Others are added with the screens that ask: nobody else reads them. */
export const askedPopups = [
  ...['stockDoOrder', 'stockCancelInstr', 'singleInstrQXAlgoBatchStop', 'singleInstrQXAlgoBatchRestart'],
  ...['FuturesDoOrder', 'stockCancelFutures', 'futureHoldSale'],
  ...['hedgeOrder', 'hedgeStockCancelInstr', 'hedgeFuturesCancelInstr'],
  ...['fundDoOrder', 'fundCancel', 'fundQXAlgoBatchStop', 'fundQXAlgoBatchRestart'],
  'stockMinstrAutoAddition',
  ...['stockOptionDoOrder', 'stockOptionCancelOrder', 'stockOptionExecute'],
  ...['stockOptionQXAlgoBatchStop', 'stockOptionQXAlgoBatchRestart'],
  ...['instr_approv', 'instr_reject'],
  ...['divergenceConfirmTip', 'transferFlowTip', 'offlineTip'],
  ...['multiFundDoOrder', 'multiFundCancel', 'multi_fund_tradeQXAlgoBatchStop', 'multi_fund_tradeQXAlgoBatchRestart'],
] as const;
const asked = new Set<string>(askedPopups);
/** Without a switch in the settings nobody could turn a question on again. */
export const hasSwitch = (popupKey: string): boolean => asked.has(popupKey);

/** What the settings offer. */
export const offeredGroups: readonly SwitchGroup[] = switchGroups
  .map((group) => ({ ...group, popupKeys: group.popupKeys.filter(hasSwitch) }))
  .filter(({ popupKeys }) => popupKeys.length > 0);

/** Tips that are no confirmations: who shows them looks at their switch alone. */
const tips = new Set(['divergenceConfirmTip', 'transferFlowTip', 'offlineTip', 'putBack', 'convertible']);

/** Confirmations of a whole trade that earlier versions could turn off at once. */
const wholes: Readonly<Record<string, string>> = {
  ...{ stockDoOrder: 'instr', fundDoOrder: 'instr', stockDoMinstrOrder: 'minstr', ipoAddOrder: 'ipoinstr' },
  ...{ FuturesDoOrder: 'Futures', hedgeOrder: 'hedge', intentionDoOrder: 'intention' },
};

/** All confirmations have one stored record, in which each has its own. */
export function settingHandlerOf(shared: SettingStore, own: SettingStore): SettingHandler {
  const recordIn = (parent: unknown, key: string): TradeRow | undefined => {
    const one = isRecord(parent) && Object.hasOwn(parent, key) ? parent[key] : undefined;
    return isRecord(one) ? one : undefined;
  };
  const storeOf = (isPrivate: boolean) => (isPrivate ? own : shared);
  const switchOf = ({ group, name }: SwitchPlace) => recordIn(recordIn(shared.get(SWITCHES), group), name);
  const isWholeOff = (popupKey: string) => {
    const whole = wholes[popupKey];
    if (!whole || Object(shared.get(SETTINGS))[whole] !== false) return false;
    return Boolean(Object(shared.get('pbtradesettingctrl')).can_setting_pbtrade_popup);
  };

  const handler: SettingHandler = {
    getVal(popupKey, isPrivate = popupKey === PRIVATE) {
      const place = switchPlaces.get(popupKey);
      const stored = storeOf(isPrivate).get(SETTINGS);
      // those that share a name were stored under it alone
      const setting = recordIn(stored, popupKey) ?? (place && recordIn(stored, place.name));
      if (place && tips.has(popupKey)) return { ...setting, [SILENT]: switchOf(place)?.['value'] === false };
      return isWholeOff(popupKey) ? { ...setting, [SILENT]: true } : setting;
    },
    save(popupKey, field, value, isPrivate = popupKey === PRIVATE) {
      storeOf(isPrivate).setPart(SETTINGS, [popupKey, field], value);
      const place = switchPlaces.get(popupKey);
      if (field !== SILENT || !place) return;
      const whole = wholes[popupKey];
      if (!value && whole && isWholeOff(popupKey)) shared.setPart(SETTINGS, [whole], true);
      // the switches are stored as well, for who reads these
      shared.setPart(SWITCHES, [place.group, place.name, 'value'], !value);
      const { popupKeys } = switchGroups.find(({ id }) => id === place.group)!;
      shared.setPart(SWITCHES, [place.group, MAIN, 'value'], popupKeys.every(isAsked));
    },
  };
  const isAsked = (popupKey: string) => !handler.getVal(popupKey)?.noLongerRemind;
  return handler;
}
