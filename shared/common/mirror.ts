import { type Disposable, DisposableStore, Emitter, type Event } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import type { Channel, Ipc } from '../../shell/common/types';
import {
  type ConfigChange,
  type ConfigState,
  configChannel,
  type Owner,
  type Part,
  type State,
  type ToMirrors,
  type ToStore,
  withPart,
} from './config-protocol';

/** A write of this mirror that is not on disk yet. `rev` is known once the store has taken it. */
interface Write extends ConfigChange {
  n: number;
  part?: Part;
  rev?: number;
}

/**
 * All settings, in the memory of a page or process, to be read and written without waiting. A write counts here at
 * once and goes to the store as a change of that one key; the store, the only one who writes the files, tells everyone.
 * The store's order decides between two who change the same key. A write is repeated when the store's process dies
 * before it was saved.
 */
export class ConfigMirror implements Disposable {
  private readonly channel: Channel;
  private readonly listening = new DisposableStore();
  private readonly changed = new Emitter<ConfigChange>();
  private readonly cleared = new Emitter<'private' | 'all'>();
  private readonly saved = new Emitter<void>();
  private readonly kept = new Emitter<boolean>();
  private readonly maps = new Map<Owner, Map<string, unknown>>();
  /** In the order in which they were made. */
  private readonly unsaved = new Set<Write>();
  private readonly waiting = new Map<Owner, (() => void)[]>();
  private readonly name = Math.random().toString(36).slice(2);
  private rev: number;
  private writes = 0;
  private user: Owner = '';

  /** `state` is what the page was given when it loaded. */
  constructor(
    private readonly ipc: Ipc,
    state: ConfigState,
  ) {
    this.rev = state.rev;
    this.maps.set('', new Map(Object.entries(state.data)));
    this.channel = ipc.channel(configChannel);
    this.listening.add(this.channel.onMessage((message) => this.hear(message as ToMirrors)));
    this.listening.add(ipc.on(configChannel, (_event, state) => this.take(state as State)));
    this.ask('');
  }

  /** Also for what this mirror itself changed. */
  readonly onChange: Event<ConfigChange> = this.changed.event;
  readonly onClear: Event<'private' | 'all'> = this.cleared.event;
  /** False: the disk doesn't take what was changed, by whomever. True with all that it has taken. */
  readonly onKept: Event<boolean> = this.kept.event;

  /** The caller's own copy, or null. */
  get(key: string): unknown {
    return this.read('', key);
  }

  set(key: string, value: unknown): void {
    this.write('', key, value);
  }

  /** Changes a part of a record. Two windows that change different parts of one don't undo each other's. */
  setPart(key: string, part: Part, value: unknown): void {
    this.write('', key, value, part);
  }

  delete(key: string): void {
    this.write('', key, undefined);
  }

  /** Resolves when all that was written here until now is on disk. While that fails it is tried again and again. */
  async whenSaved(): Promise<void> {
    const written = new Set([...this.unsaved].map(({ owner, key }) => `${owner} ${key}`));
    const isLeft = () => [...this.unsaved].some(({ owner, key }) => written.has(`${owner} ${key}`));
    while (isLeft()) {
      await new Promise<void>((resolve) => {
        const listening = this.saved.event(() => {
          listening.dispose();
          resolve();
        });
      });
    }
  }

  /** What a page is given when it loads. */
  state(): ConfigState {
    return { rev: this.rev, data: Object.fromEntries(this.maps.get('') ?? []) };
  }

  /** Makes the user's own settings the private ones. Resolves when they are here, with all of them. */
  async loadPrivate(userId: string | number): Promise<Record<string, unknown>> {
    const owner = String(userId);
    this.user = owner;
    if (owner && !this.maps.has(owner)) {
      await new Promise<void>((resolve) => {
        this.waiting.set(owner, [...(this.waiting.get(owner) ?? []), resolve]);
        this.ask(owner);
      });
    }
    return copy(Object.fromEntries(this.maps.get(owner) ?? [])) as Record<string, unknown>;
  }

  /** Null also while the user's settings are not loaded. */
  getPrivate(key: string): unknown {
    return this.user ? this.read(this.user, key) : null;
  }

  /** Another owner than the user's id is one that the user's settings are asked for by another name, as the account. */
  setPrivate(key: string, value: unknown, owner: string | number = this.user): void {
    if (owner) this.write(String(owner), key, value);
    else processLog.warn('[config] not kept, as no user’s settings were loaded here:', key);
  }

  setPartPrivate(key: string, part: Part, value: unknown): void {
    if (this.user) this.write(this.user, key, value, part);
    else processLog.warn('[config] not kept, as no user’s settings were loaded here:', key);
  }

  privateKeys(): readonly string[] {
    return [...(this.maps.get(this.user)?.keys() ?? [])];
  }

  deletePrivate(key: string): void {
    if (this.user) this.write(this.user, key, undefined);
  }

  /** Forgets every user's settings, or all settings there are. */
  clear(what: 'private' | 'all'): void {
    this.post({ type: 'clear', what });
  }

  dispose(): void {
    this.listening.dispose();
    this.channel.close();
    this.changed.dispose();
  }

  private read(owner: Owner, key: string): unknown {
    return copy(this.maps.get(owner)?.get(key) ?? null);
  }

  private write(owner: Owner, key: string, given: unknown, part?: Part): void {
    const write: Write = { owner, key, value: copy(given), n: ++this.writes, ...(part && { part }) };
    this.forget(write);
    this.unsaved.add(write);
    this.post({ type: 'write', from: this.name, ...write });
    this.apply({ owner, key, value: withPart(this.maps.get(owner)?.get(key), part ?? [], write.value) });
  }

  /** Drops the writes that a change leaves nothing of. */
  private forget({ owner, key, part = [] }: Omit<Write, 'n'>, isGone = (_write: Write): boolean => true): void {
    for (const write of this.unsaved) {
      const isCovered = part.every((name, at) => write.part?.[at] === name);
      if (write.owner === owner && write.key === key && isCovered && isGone(write)) this.unsaved.delete(write);
    }
  }

  private apply({ owner, key, value }: ConfigChange): void {
    const map = this.maps.get(owner);
    if (value === undefined) map?.delete(key);
    else map?.set(key, value);
    this.changed.fire({ owner, key, value });
  }

  private hear(message: ToMirrors): void {
    switch (message.type) {
      case 'change': {
        const { owner, key, value, rev } = message;
        const missed = rev > this.rev + 1;
        this.rev = rev;
        if (message.from === this.name) {
          for (const write of this.unsaved) if (write.n === message.n) write.rev = rev;
        } else {
          this.forget(message, (write) => write.rev !== undefined);
          // a write of this mirror that the store has not taken yet will come after this one
          const late = this.lateWrites(owner, key);
          if (late.every(({ part }) => part)) this.apply({ owner, key, value: late.reduce(changed, value) });
        }
        if (missed) this.askAll();
        break;
      }
      case 'saved':
        for (const write of this.unsaved) if (write.rev && write.rev <= message.rev) this.unsaved.delete(write);
        this.saved.fire();
        this.kept.fire(true);
        break;
      case 'unsaved':
        this.kept.fire(false);
        break;
      case 'cleared':
        this.rev = message.rev;
        for (const owner of this.maps.keys()) {
          if (owner || message.what === 'all') this.maps.set(owner, this.withLateWrites(owner, {}));
        }
        this.cleared.fire(message.what);
        break;
      case 'ready':
        for (const write of this.unsaved) {
          write.rev = undefined;
          this.post({ type: 'write', from: this.name, ...write });
        }
        this.askAll();
        break;
    }
  }

  private take({ owner, rev, data }: State): void {
    this.rev = rev;
    if (data) {
      const old = this.maps.get(owner) ?? new Map<string, unknown>();
      const next = this.withLateWrites(owner, data);
      this.maps.set(owner, next);
      for (const key of new Set([...old.keys(), ...next.keys()])) {
        const value = next.get(key);
        if (JSON.stringify(old.get(key)) !== JSON.stringify(value)) this.changed.fire({ owner, key, value });
      }
    }
    for (const resolve of this.waiting.get(owner) ?? []) resolve();
    this.waiting.delete(owner);
  }

  /** What the store says, and on top of it the writes that it has not taken yet. */
  private withLateWrites(owner: Owner, data: Record<string, unknown>): Map<string, unknown> {
    const map = new Map(Object.entries(data));
    for (const write of this.lateWrites(owner)) {
      const value = changed(map.get(write.key), write);
      if (value === undefined) map.delete(write.key);
      else map.set(write.key, value);
    }
    return map;
  }

  private lateWrites(owner: Owner, key?: string): Write[] {
    return [...this.unsaved].filter(
      (write) => write.owner === owner && (key ?? write.key) === write.key && write.rev === undefined,
    );
  }

  private askAll(): void {
    for (const owner of new Set([...this.maps.keys(), ...this.waiting.keys()])) this.ask(owner, -1);
  }

  private ask(owner: Owner, rev = owner ? -1 : this.rev): void {
    this.post({ type: 'ask', place: this.ipc.id, owner, rev });
  }

  private post(message: ToStore): void {
    this.channel.postMessage(message);
  }
}

function changed(setting: unknown, { part = [], value }: Write): unknown {
  return withPart(setting, part, value);
}

/** Settings are JSON data. Nobody can change one by changing an object that was read or written. */
function copy(value: unknown): unknown {
  return typeof value === 'object' && value !== null ? JSON.parse(JSON.stringify(value)) : value;
}
