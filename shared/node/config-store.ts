import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Clock } from '../../base/core/common/clock';
import { type Disposable, Emitter } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import { changeSettings } from '../../base/core/node/file-lock';
import { writeWholeFile } from '../../base/core/node/files';
import { type ConfigChange, type Owner, type Part, withPart } from '../common/config-protocol';

/** Read, never written. */
const baseFile = 'main.config-5.0';
/** What was changed since; also the stem of the users' own files, "<name>-<user id>". */
const currentFile = 'main.config-5.1';
/** The user's id before the login. */
const nobody = '0';
const saveDelay = 100;
const retryDelay = 5000;

/** The files with everybody's settings, the one that wins first. */
export function configFiles(folder: string): string[] {
  return [join(folder, currentFile), join(folder, baseFile)];
}

/** For who needs a setting before the store runs. */
export function readConfig(folder: string): Record<string, unknown> {
  return Object.fromEntries(new LayeredFile(folder).data);
}

export interface ConfigStoreOptions {
  folder: string;
  clock: Clock;
  /** The id of the logged-in user: the private settings are that user's. */
  userId: () => string | number;
}

/**
 * The settings of the terminal and of each user, in memory and on disk. Changes are written together soon after they
 * were made; `dump` writes at once and throws when it can't. One a process, and one process a terminal.
 */
export class ConfigStore {
  private static instance: ConfigStore | undefined;

  static getInstance(options: ConfigStoreOptions): ConfigStore {
    return ConfigStore.instance ?? new ConfigStore(options);
  }

  private readonly changed = new Emitter<ConfigChange>();
  private readonly saved = new Emitter<void>();
  private readonly failed = new Emitter<void>();
  private readonly cleared = new Emitter<'private' | 'all'>();
  private readonly files = new Map<Owner, LayeredFile>();
  private timer: Disposable | undefined;
  private user: Owner = nobody;

  constructor(private readonly options: ConfigStoreOptions) {
    if (ConfigStore.instance) throw new Error('仅允许创建为单例模式');
    ConfigStore.instance = this;
    this.files.set('', new LayeredFile(options.folder));
  }

  readonly onChange = this.changed.event;
  readonly onSave = this.saved.event;
  /** The disk didn't take them. It is tried again. */
  readonly onFailure = this.failed.event;
  readonly onClear = this.cleared.event;

  /** The value, or null. */
  get(key: string): unknown {
    return this.read('', key);
  }

  getAll(): Record<string, unknown> {
    return this.readAll('');
  }

  set(key: string, value: unknown): void {
    this.write({ owner: '', key, value });
  }

  del(key: string): void {
    this.write({ owner: '', key });
  }

  getForPrivate(key: string): unknown {
    return this.read(this.currentUser(), key);
  }

  getAllPrivate(): Record<string, unknown> {
    return this.readAll(this.currentUser());
  }

  setForPrivate(key: string, value: unknown): void {
    this.write({ owner: this.currentUser(), key, value });
  }

  delPrivateItem(key: string): void {
    this.write({ owner: this.currentUser(), key });
  }

  read(owner: Owner, key: string): unknown {
    return this.file(owner).data.get(key) ?? null;
  }

  readAll(owner: Owner): Record<string, unknown> {
    return Object.fromEntries(this.file(owner).data);
  }

  /** Without a value the setting is removed. With a part that alone is written, and what else the setting says stays. */
  write({ owner, key, value: given }: ConfigChange, part: Part = []): void {
    const file = this.file(owner);
    const value = part.length ? withPart(file.data.get(key), part, given) : given;
    const change = { owner, key, value };
    file.write(key, value, { part, value: given });
    this.saveSoon();
    this.changed.fire(change);
  }

  clear(): void {
    this.file('').clear();
    this.saveSoon();
    this.removePrivate();
    this.cleared.fire('all');
  }

  /** Forgets the private settings of every user. */
  clearForPrivate(): void {
    this.removePrivate();
    this.cleared.fire('private');
  }

  dump(): void {
    this.timer?.dispose();
    this.timer = undefined;
    for (const file of this.files.values()) file.save();
    this.saved.fire();
  }

  /** Writes what is left to write; another store may follow. */
  close(): void {
    ConfigStore.instance = undefined;
    this.dump();
  }

  private saveSoon(delay = saveDelay): void {
    this.timer ??= this.options.clock.after(delay, () => this.trySave());
  }

  private trySave(): void {
    try {
      this.dump();
    } catch (error) {
      processLog.error('[ConfigStore] settings were not saved, will try again:', error);
      this.failed.fire();
      this.saveSoon(retryDelay);
    }
  }

  /** Another login: the last user's settings go to disk first, and what was kept for nobody is forgotten. */
  private currentUser(): Owner {
    const user = String(this.options.userId() || nobody);
    if (user !== this.user) {
      this.user = user;
      this.files.delete(nobody);
      if (this.timer) this.trySave();
    }
    return user;
  }

  private file(owner: Owner): LayeredFile {
    const file = this.files.get(owner) ?? new LayeredFile(this.options.folder, owner);
    this.files.set(owner, file);
    return file;
  }

  private removePrivate(): void {
    for (const [owner, file] of this.files) {
      if (!owner) continue;
      file.clear();
      if (file.data.size) this.saveSoon();
      else this.files.delete(owner);
    }
    const { folder } = this.options;
    const drop = (path: string) => {
      try {
        rmSync(path, { recursive: true });
      } catch (error) {
        processLog.error('[storage][delfile][err]', path, error);
      }
    };
    const names = () => readdirSync(folder).filter((name) => name.includes(`${currentFile}-`));
    try {
      changeSettings(folder, () => names().forEach((name) => void drop(join(folder, name))));
    } catch (error) {
      processLog.error('[storage][delfile][err]', folder, error);
    }
  }
}

interface PartChange {
  /** No names for the whole setting. */
  readonly part: Part;
  readonly value: unknown;
}

/** A base file that stays as it is, and over it a file of the same form with everything that holds now. */
class LayeredFile {
  readonly data: Map<string, unknown>;
  private readonly base: Map<string, unknown>;
  private readonly path: string;
  /** What of each setting was changed since it was saved, in its order. */
  private readonly changed = new Map<string, readonly PartChange[]>();

  constructor(
    private readonly folder: string,
    private readonly owner: Owner = '',
  ) {
    if (/[\\/\0]/.test(owner)) throw new Error(`No file can be named after the user ${JSON.stringify(owner)}`);
    const ending = owner && `-${owner}`;
    this.path = join(folder, currentFile + ending);
    this.base = readAtStart(join(folder, baseFile + ending));
    this.data = new Map([...this.base, ...readAtStart(this.path)]);
  }

  /** `change` is what of it is new; without one all of it. */
  write(key: string, value: unknown, change: PartChange = { part: [], value }): void {
    this.changed.set(key, change.part.length ? [...(this.changed.get(key) ?? []), change] : [change]);
    if (value !== undefined) this.data.set(key, value);
    // null reads as "not there"; it keeps the base file's value from coming back at the next start
    else if (this.base.has(key)) this.data.set(key, null);
    else this.data.delete(key);
  }

  clear(): void {
    for (const key of [...this.data.keys()]) this.write(key, undefined);
  }

  /** Another terminal of the same user may have saved since: only what was changed here is changed in the file. */
  save(): void {
    // before the login there is no user, and nothing to keep for one
    if (!this.changed.size || this.owner === nobody) return;
    changeSettings(this.folder, () => {
      // one that broke since is made anew from all that is known
      const saved = readMap(this.path) ?? new Map(this.data);
      for (const [key, changes] of this.changed) {
        const isWhole = !changes[0]?.part.length || !saved.has(key);
        const changed = (setting: unknown, { part, value }: PartChange) => withPart(setting, part, value);
        if (!isWhole) saved.set(key, changes.reduce(changed, saved.get(key)));
        else if (this.data.has(key)) saved.set(key, this.data.get(key));
        else saved.delete(key);
      }
      writeWholeFile(this.path, JSON.stringify(Object.fromEntries(saved)));
    });
    this.changed.clear();
  }
}

/** A file that can't be read now may be readable when it is saved, so the start goes on without it. */
function readAtStart(path: string): Map<string, unknown> {
  try {
    return readMap(path) ?? new Map();
  } catch (error) {
    processLog.error('[ConfigStore]', path, error);
    return new Map();
  }
}

/** A missing file has no settings. A broken one is kept under another name, to be looked at, and answers undefined. */
function readMap(path: string): Map<string, unknown> | undefined {
  let text: string;
  try {
    text = readFileSync(path, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    return new Map();
  }
  try {
    const data: unknown = JSON.parse(text);
    if (typeof data === 'object' && data !== null && !Array.isArray(data)) return new Map(Object.entries(data));
    throw new Error('no settings in it');
  } catch (error) {
    processLog.error('[ConfigStore] unreadable, kept as .broken:', path, error);
    writeWholeFile(`${path}.broken`, text);
    return undefined;
  }
}
