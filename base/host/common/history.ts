import { type Disposable, Emitter } from '../../core/common/lifecycle';

// What the main window shows stands behind "#" in its address: "#<pluginId>/<path>?<key>=<value>&…". The first part of
// the path is a menu number when it is all digits.

export type Params = Record<string, unknown>;

export interface Address {
  url: string;
  pluginId: string;
  path: string;
  /** Plugin and path. */
  fullPath: string;
  params: Params | null;
  /** The text has no meaning: everything else reads as empty. */
  error: boolean;
}

export function parseAddress(url: string): Address {
  const text = url.slice(url.indexOf('#') + 1);
  const [fullPath = '', query, ...rest] = text.split('?');
  if (rest.length) return { url, pluginId: '', path: '', fullPath: '', params: null, error: true };
  const [pluginId = '', ...path] = fullPath.split('/');
  return { url, pluginId, path: path.join('/'), fullPath, params: query ? parseQuery(query) : null, error: false };
}

/** Texts stand as they are, except for the signs that the form itself needs. */
export function formatAddress(pluginId: string, path = '', params?: Params | null): string {
  const pairs = Object.entries(params ?? {}).filter(([, value]) => value !== undefined);
  const query = pairs.map(([key, value]) => {
    const text = encode(typeof value === 'string' ? value : JSON.stringify(value));
    return text ? `${encode(key)}=${text}` : encode(key);
  });
  return `#${pluginId}${path && `/${path}`}${query.length ? `?${query.join('&')}` : ''}`;
}

/** The window's address as the page sees it. */
export interface AddressBar {
  read(): string;
  /** Adds a page to go back to, or takes the place of the current one. */
  write(hash: string, replaces: boolean): void;
  onChange(listener: () => void): Disposable;
}

export type HistoryWatcher = (pluginId: string, path: string, params: Params | null) => void;

export class PageHistory {
  private readonly changed = new Emitter<Address>();
  private muted: string | undefined;

  /** Only the main window follows its address. */
  constructor(
    private readonly bar: AddressBar,
    isMainWindow: boolean,
  ) {
    if (isMainWindow) bar.onChange(() => this.hear());
  }

  watch(watcher: HistoryWatcher): Disposable {
    return this.changed.event(({ pluginId, path, params }) => watcher(pluginId, path, params));
  }

  parse(url: string): Address {
    return parseAddress(url);
  }

  /** All of it, from the "#" on. */
  getAddress(): string {
    return this.bar.read();
  }

  getPluginId(): string {
    return this.current().pluginId;
  }

  getFullPath(): string {
    return this.current().fullPath;
  }

  getPath(): string {
    return this.current().path;
  }

  getParams(): Params | null {
    return this.current().params;
  }

  /** A mute change is not told to the watchers. */
  push(pluginId: string, path?: string, params?: Params | null, mute = false): void {
    this.write(formatAddress(pluginId, path, params), false, mute);
  }

  replace(pluginId: string, path?: string, params?: Params | null, mute = false): void {
    this.write(formatAddress(pluginId, path, params), true, mute);
  }

  private current(): Address {
    return parseAddress(this.bar.read());
  }

  private write(hash: string, replaces: boolean, mute: boolean): void {
    const before = this.bar.read();
    this.bar.write(hash, replaces);
    // an address that stays the same changes nothing, and must not silence the next change
    const after = this.bar.read();
    this.muted = mute && after !== before ? after : undefined;
  }

  private hear(): void {
    const isMuted = this.muted === this.bar.read();
    this.muted = undefined;
    if (!isMuted) this.changed.fire(this.current());
  }
}

function parseQuery(query: string): Params {
  const pairs = query.split('&').filter(Boolean);
  return Object.fromEntries(
    pairs.map((pair) => {
      const end = pair.indexOf('=');
      return end < 0 ? [decode(pair), ''] : [decode(pair.slice(0, end)), parseValue(decode(pair.slice(end + 1)))];
    }),
  );
}

function parseValue(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

function encode(text: string): string {
  return text.replace(/[%&?#]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`);
}
