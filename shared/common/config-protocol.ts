import type { ContentsId } from '../../shell/common/types';

/** The broadcast channel on which settings travel between the store and everyone's mirror of it. */
export const configChannel = 'config';

/** Whose setting it is: "" is everybody's, else a user's id. */
export type Owner = string;

export interface ConfigState {
  /** How many changes the store had seen; it only ever grows, also when the store's process is started again. */
  rev: number;
  data: Record<string, unknown>;
}

/** A setting's new value; without one it was removed. */
export interface ConfigChange {
  owner: Owner;
  key: string;
  value?: unknown;
}

/** The names that lead to a part of a setting. What others write beside it stays. */
export type Part = readonly string[];

/** From a mirror to the store. `from` names the mirror, `n` rises with each of its writes. */
export type ToStore =
  | ({ type: 'write'; from: string; n: number; part?: Part } & ConfigChange)
  | { type: 'clear'; what: 'private' | 'all' }
  /** The answer goes to `place` alone, on an ipc channel of the same name: `State`. */
  | { type: 'ask'; place: ContentsId; owner: Owner; rev: number };

/** From the store to the mirrors. */
export type ToMirrors =
  | ({ type: 'change'; rev: number; from?: string; n?: number; part?: Part } & ConfigChange)
  /** What changed up to here is on disk. */
  | { type: 'saved'; rev: number }
  /** What changed since isn't: the disk may be full. It is tried again, and told by `saved`. */
  | { type: 'unsaved' }
  | { type: 'cleared'; rev: number; what: 'private' | 'all' }
  /** The store's process runs, for the first time or again. */
  | { type: 'ready' };

/** Without data: nothing changed since the `rev` that was asked with. */
export interface State {
  owner: Owner;
  rev: number;
  data?: Record<string, unknown>;
}

/** The setting with another part in it. Records on the way that aren't there are made. */
export function withPart(setting: unknown, [name, ...rest]: Part, value: unknown): unknown {
  if (name === undefined) return value;
  const isRecord = typeof setting === 'object' && setting !== null && !Array.isArray(setting);
  const record = isRecord ? (setting as Readonly<Record<string, unknown>>) : {};
  const own = Object.hasOwn(record, name) ? record[name] : undefined;
  return { ...record, [name]: withPart(own, rest, value) };
}

/** The key under which a setting of a plugin is stored. Without a namespace it is the application's own. */
export function settingsKey(namespace: string | null | undefined, key: string): string {
  return `Settings:${namespace ?? ''}:${key}`;
}
