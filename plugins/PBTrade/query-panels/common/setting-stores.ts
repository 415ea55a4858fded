/*
 * Keeps users' choices under text keys and puts in a default when one is read and nothing is
 * stored. `PluginSettingsStore` collects values in memory and hands them to its host on `save`.
 * The two other stores put typed accessors over a `Settings` object and leave pending values and
 * saving to it, so their callers have to call `save` after setting. `typeOf` gives the name that
 * separates the settings of one panel and user from those of another.
 */
import {
  type Disposable,
  ftHedgeFlag,
  futures_sub_type_val,
  isRecord,
  PriceMode,
  PriceType,
  price_amend_val,
  textOf,
} from '@ob/trade';
import { makeAutoObservable } from 'mobx';

// The small choices that users make in trading windows. Nothing is kept before `save`.

/** Settings of one type, as `host.configs` has them. */
export interface Settings {
  get(key: string, otherwise?: unknown): unknown;
  set(key: string, value: unknown): unknown;
  save(): void;
  addConfigListener(listener: () => void): Disposable;
}

export interface PrivateSettings {
  /** The logged-in user, 0 or '' before the login. */
  userId(): unknown;
  init(userId: string | number): unknown;
  getItem(key: string): unknown;
  setItem(key: string, value: unknown): void;
}

/** Choices of the logged-in user. What was `set` is read back after `save`, or by asking for what is pending. */
export class PluginSettingsStore {
  /**
   * Read once, when the store is made. `isValid` asks the host again each time, so a store made
   * before the login takes values after it.
   */
  readonly userId: unknown;
  /**
   * Pending values by their bare key. `save` doesn't empty this, so later records are merged onto
   * earlier ones and each `save` writes all of them again.
   */
  configs: Record<string, unknown> = {};

  constructor(
    private readonly host: PrivateSettings,
    readonly type: string,
  ) {
    this.userId = host.userId();
    void host.init(this.userId as string | number);
  }

  set(key: string, value: unknown): void {
    if (!this.isValid) return;
    const pending = this.configs[key];
    // Records are merged one level deep into a new object: `{ a: 1 }` and then `{ b: 2 }` leave `{
    // a: 1, b: 2 }`. Anything else replaces what was pending, so an empty list does clear a full
    // one.
    this.configs[key] = isRecord(value) ? { ...(isRecord(pending) ? pending : {}), ...value } : value;
  }

  get(key: string, otherwise?: unknown, isPending = false): unknown {
    if (!this.isValid) return otherwise;
    // Here a key that was never set gives an empty record, not `otherwise`.
    if (isPending) return this.configs[key] ?? {};
    return this.host.getItem(this.keyOf(key)) ?? otherwise;
  }

  save(): void {
    if (!this.isValid) return;
    for (const [key, value] of Object.entries(this.configs)) this.host.setItem(this.keyOf(key), value);
  }

  /**
   * Through `textOf` the number 0 and the text '0' count alike as nobody being logged in. Every
   * access passes this check, so nothing is filed without a user.
   */
  private get isValid(): boolean {
    const id = textOf(this.host.userId());
    return id !== '' && id !== '0';
  }

  /**
   * With type `conditionImport_fileOrder`, the key `folders` becomes
   * `Settings:PBTrade:folders:conditionImport_fileOrder`. Another form of it would leave earlier
   * choices unread.
   */
  private keyOf(key: string): string {
    return `Settings:PBTrade:${key}:${this.type}`;
  }
}

export interface PriceDefaults {
  /** Of the system parameters, when the firm sends them. */
  interval: unknown;
  num: unknown;
}

/**
 * The keys double as the keys in the settings and as the list of fields that `get` collects, so
 * renaming one loses sight of what was stored under it. The casts widen the types, which would
 * otherwise admit less than users can choose.
 */
const priceFields = {
  autoAddOrder: false as boolean,
  interval: 60 as number,
  num: 5 as number,
  priceMode: PriceMode.FOLLOW_PRICE as string,
  priceType: PriceType.LAST_PRICE as string,
  priceTypeSH: PriceType.SHF as string,
  priceTypeSZ: PriceType.SZA as string,
  priceTypeNT: PriceType.NT_P as string,
  offsetType: price_amend_val.ABS_PRICE_CTRL as string,
  mark: '+' as string,
  offset: 0 as number,
};
export type PriceSettings = typeof priceFields;
type PriceField = keyof PriceSettings;
/** Codes of price types; the first one is the default. */
type Allowed = Readonly<Record<string, unknown>>;

/** How an order panel prices and chases, for one user. */
export class PriceTypeSettingStore {
  /**
   * `defaults` is a function so that parameters of the firm that come after the store was made
   * still count.
   */
  constructor(
    private readonly settings: Settings,
    private readonly defaults: () => PriceDefaults,
  ) {}

  static typeOf(panelType: string, userId: unknown): string {
    return `PriceTypeSettingStore_${panelType}_${userId}`;
  }

  /**
   * `||` passes over 0 as well as NaN: '30' gives 30, while '' turns into 0 and so gives 60.
   */
  getDefaultInterval = () => Number(this.defaults().interval) || priceFields.interval;
  getDefaultNum = () => Number(this.defaults().num) || priceFields.num;

  isAutoAddOrder = () => this.read('autoAddOrder');
  setAutoAddOrder = (value: boolean) => this.set({ autoAddOrder: value });
  getInterval = () => this.read('interval', this.getDefaultInterval());
  setInterval = (value: number) => this.set({ interval: value });
  getNum = () => this.read('num', this.getDefaultNum());
  setNum = (value: number) => this.set({ num: value });
  getPriceMode = () => this.read('priceMode');
  setPriceMode = (value: string) => this.set({ priceMode: value });
  getPriceType = () => this.read('priceType');
  setPriceType = (value: string) => this.set({ priceType: value });
  /**
   * `allowed` only supplies the default when nothing is stored; the stored choice isn't compared
   * with it. The same goes for the two other getters that take it.
   */
  getPriceTypeSH = (allowed?: Allowed) => this.read('priceTypeSH', firstOf(allowed));
  setPriceTypeSH = (value: string) => this.set({ priceTypeSH: value });
  getPriceTypeSZ = (allowed?: Allowed) => this.read('priceTypeSZ', firstOf(allowed));
  setPriceTypeSZ = (value: string) => this.set({ priceTypeSZ: value });
  getPriceTypeNT = (allowed?: Allowed) => this.read('priceTypeNT', firstOf(allowed));
  setPriceTypeNT = (value: string) => this.set({ priceTypeNT: value });
  getOffsetType = () => this.read('offsetType');
  setOffsetType = (value: string) => this.set({ offsetType: value });
  getMark = () => this.read('mark');
  setMark = (value: string) => this.set({ mark: value });
  getOffset = () => this.read('offset');
  setOffset = (value: number) => this.set({ offset: value });

  set(values: Partial<PriceSettings>): this {
    // Only the fields that are handed in are touched, and they wait in `settings` until `save`.
    for (const [key, value] of Object.entries(values)) this.settings.set(key, value);
    return this;
  }

  get(): PriceSettings {
    const fields = Object.keys(priceFields) as PriceField[];
    const values = Object.fromEntries(fields.map((field) => [field, this.read(field)])) as unknown as PriceSettings;
    // These two are read again because their defaults come from the firm first, which the plain
    // `read` above knows nothing of.
    return { ...values, interval: this.getInterval(), num: this.getNum() };
  }

  save(): void {
    this.settings.save();
  }

  private read<Field extends PriceField>(field: Field, otherwise?: PriceSettings[Field]): PriceSettings[Field] {
    // Without an `otherwise`, as when `firstOf` had no codes to choose from, the built-in value is
    // the default.
    return this.settings.get(field, otherwise ?? priceFields[field]) as PriceSettings[Field];
  }
}

/**
 * The first key in the object's own order: `{ b: …, a: … }` gives 'b'. Keys that are whole numbers
 * come first and ascending in JavaScript, wherever they were written.
 */
function firstOf(allowed: Allowed | undefined): string | undefined {
  return allowed && Object.keys(allowed)[0];
}

/** The choices of the futures order form. `stock` is observable: the form's quantities follow from it. */
export class FuturesOrderSettingStore {
  stock: string;

  constructor(private readonly settings: Settings) {
    // Has to come before `makeAutoObservable`, so that the field is there with its stored value
    // when it is made observable.
    this.stock = this.getStock();
    makeAutoObservable<this, 'settings'>(this, { settings: false }, { autoBind: true });
  }

  static typeOf(panelType: string, userId: unknown): string {
    return `FuturesOrderSettingStore_${panelType}_${userId}`;
  }

  /** Which holding an order of the Shanghai Futures Exchange closes: today's or the earlier one. */
  getStock(): string {
    return textOf(this.settings.get('FuturesStock', futures_sub_type_val.TODAY));
  }

  setStock(value: string): void {
    // Written twice on purpose: `settings` is what `save` keeps, and the field is what observers
    // of the form react to.
    this.settings.set('FuturesStock', value);
    this.stock = value;
  }

  getPageType(): string {
    return textOf(this.settings.get('FuturesPageType', futures_sub_type_val.Standard));
  }

  setPageType(value: string): void {
    this.settings.set('FuturesPageType', value);
  }

  getHedgeflag(): string {
    return textOf(this.settings.get('FuturesHedgeflag', ftHedgeFlag.spec));
  }

  setHedgeflag(value: string): void {
    this.settings.set('FuturesHedgeflag', value);
  }

  save(): void {
    this.settings.save();
  }

  /** After every save. */
  onChange(listener: () => void): Disposable {
    return this.settings.addConfigListener(listener);
  }
}
