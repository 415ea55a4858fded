import { settingsKey } from '../../../../shared/common/config-protocol';
import { type Disposable, Emitter } from '../../../core/common/lifecycle';
import { isRecord } from '../../../core/common/trade/row';
import type { SettingsStorage } from './storage';

export interface ConfigHelperHost {
  readonly storage: SettingsStorage;
  readonly isMainWindow: boolean;
  /** Of a page that belongs to a plugin process. */
  readonly projectId?: string;
}

const mainNamespace = 'PBTrade';
/** Where an earlier version kept what belongs to the main window. */
const legacyNamespace = 'ObPlugin:undefined';

/** Settings of one type, such as an order form's "PriceType", in the namespace of a plugin. */
export class ConfigHelperStore {
  private readonly configs = new Map<string, unknown>();
  private readonly saved = new Emitter<void>();

  constructor(
    private readonly host: ConfigHelperHost,
    readonly type: string,
    readonly isPrivate = false,
    readonly pluginId = host.projectId ? `ObPlugin:${host.projectId}` : mainNamespace,
  ) {}

  /** An object adds to the one that is there; anything else takes its place. */
  set(key: string, value: unknown, save = false): this {
    const current = isRecord(value) ? this.get(key) : undefined;
    this.configs.set(key, isRecord(value) && isRecord(current) ? { ...current, ...value } : value);
    if (save) this.save(key);
    return this;
  }

  /** `fromMemory` true never looks into the stored settings, false always does. */
  get(key: string, otherwise?: unknown, fromMemory?: boolean): unknown {
    const known = this.configs.get(key) ?? undefined;
    if (fromMemory) return known ?? otherwise ?? {};
    if (fromMemory === undefined && known !== undefined) return known;
    this.moveLegacy(key);
    const stored = this.read(this.pluginId, key);
    if (stored === null) return otherwise;
    this.configs.set(key, stored);
    return stored;
  }

  /** Without a key everything is written. An empty text is no setting. */
  save(key?: string): void {
    for (const one of key === undefined ? this.configs.keys() : [key]) {
      const value = this.configs.get(one);
      const isNothing = value === undefined || value === '' || Number.isNaN(value);
      if (!isNothing || key === undefined) this.write(one, value);
    }
    this.saved.fire();
  }

  addConfigListener(listener: () => void): Disposable {
    return this.saved.event(listener);
  }

  /** The stored settings are other ones now. */
  forget(): void {
    this.configs.clear();
  }

  /** Another window may have changed a stored setting: what is known of it holds no more. */
  hear(name: string): void {
    for (const [key, known] of this.configs) {
      if (settingsKey(this.pluginId, this.keyOf(key)) !== name) continue;
      if (JSON.stringify(this.read(this.pluginId, key)) !== JSON.stringify(known)) this.configs.delete(key);
    }
  }

  private get hasLegacy(): boolean {
    return this.host.isMainWindow && this.pluginId === mainNamespace;
  }

  private moveLegacy(key: string): void {
    if (!this.hasLegacy) return;
    const value = this.read(legacyNamespace, key);
    if (value === null) return;
    this.configs.set(key, value);
    this.write(key, value);
  }

  private read(namespace: string, key: string): unknown {
    const { storage } = this.host;
    return this.isPrivate
      ? storage.getItemPrivate(namespace, this.keyOf(key))
      : storage.getItem(namespace, this.keyOf(key));
  }

  private write(key: string, value: unknown): void {
    const { storage } = this.host;
    const name = this.keyOf(key);
    if (this.hasLegacy && this.read(legacyNamespace, key) !== null) {
      if (this.isPrivate) storage.removeItemPrivate(legacyNamespace, name);
      else storage.removeItem(legacyNamespace, name);
    }
    if (this.isPrivate) storage.setItemPrivate(this.pluginId, name, value);
    else storage.setItem(this.pluginId, name, value);
  }

  /** The two orders differ, and stored files depend on both. */
  private keyOf(key: string): string {
    return this.isPrivate ? `${this.type}:${key}` : `${key}:${this.type}`;
  }
}

/** The one store of each type in a window. What later callers say about an existing one changes nothing. */
export class ConfigHelperStores {
  private readonly stores = new Map<string, ConfigHelperStore>();

  constructor(private readonly host: ConfigHelperHost) {}

  getInstance(type: string, isPrivate?: boolean, pluginId?: string): ConfigHelperStore {
    const store = this.stores.get(type) ?? new ConfigHelperStore(this.host, type, isPrivate, pluginId);
    this.stores.set(type, store);
    return store;
  }

  /** `name`: under which it is stored. */
  hear(name: string, isPrivate: boolean): void {
    for (const store of this.stores.values()) if (store.isPrivate === isPrivate) store.hear(name);
  }

  /** Another user's settings are the private ones now, or none. */
  forgetPrivate(): void {
    for (const store of this.stores.values()) if (store.isPrivate) store.forget();
  }
}
