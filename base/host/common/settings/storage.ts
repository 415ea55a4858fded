import { settingsKey } from '../../../../shared/common/config-protocol';
import type { ConfigMirror } from '../../../../shared/common/mirror';

export type Mirror = Pick<
  ConfigMirror,
  | ('get' | 'set' | 'setPart' | 'delete' | 'loadPrivate' | 'onChange')
  | ('getPrivate' | 'setPrivate' | 'setPartPrivate' | 'deletePrivate' | 'privateKeys')
>;

type Namespace = string | null | undefined;

/** Settings by namespace and key. Without a namespace they are the application's own. What isn't there reads as null. */
export class SettingsStorage {
  constructor(private readonly mirror: Mirror) {}

  getItem(namespace: Namespace, key: string): unknown {
    return this.mirror.get(settingsKey(namespace, key));
  }

  async getItemAsync(namespace: Namespace, key: string): Promise<unknown> {
    return this.getItem(namespace, key);
  }

  setItem(namespace: Namespace, key: string, value: unknown): void {
    this.mirror.set(settingsKey(namespace, key), value);
  }

  /** Changes what the names lead to, and leaves the rest of the record to whoever else changes it. */
  setPart(namespace: Namespace, key: string, part: readonly string[], value: unknown): void {
    this.mirror.setPart(settingsKey(namespace, key), part, value);
  }

  removeItem(namespace: Namespace, key: string): void {
    this.mirror.delete(settingsKey(namespace, key));
  }

  /** Of the logged-in user alone, as are the next two. */
  getItemPrivate(namespace: Namespace, key: string): unknown {
    return this.mirror.getPrivate(settingsKey(namespace, key));
  }

  setItemPrivate(namespace: Namespace, key: string, value: unknown): void {
    this.mirror.setPrivate(settingsKey(namespace, key), value);
  }

  removeItemPrivate(namespace: Namespace, key: string): void {
    this.mirror.deletePrivate(settingsKey(namespace, key));
  }
}
