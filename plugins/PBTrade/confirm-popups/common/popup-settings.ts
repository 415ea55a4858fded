import { isRecord, type TradeRow } from '@ob/trade';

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

const RECORD = 'pbtradepopup';

/** All confirmations have one stored record, in which each has its own. */
export function settingHandlerOf(shared: SettingStore, own: SettingStore): SettingHandler {
  const storeOf = (isPrivate = false) => (isPrivate ? own : shared);
  return {
    getVal(popupKey, isPrivate) {
      const all = storeOf(isPrivate).get(RECORD);
      const one = isRecord(all) && Object.hasOwn(all, popupKey) ? all[popupKey] : undefined;
      return isRecord(one) ? one : undefined;
    },
    save: (popupKey, field, value, isPrivate) => storeOf(isPrivate).setPart(RECORD, [popupKey, field], value),
  };
}
