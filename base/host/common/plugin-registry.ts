import { safeJSONParse } from '../../core/common/json';
import { isRecord } from '../../core/common/trade/row';

const fields = [
  ...(['type', 'defaults', 'defaultSize', 'desc', 'height', 'id', 'options', 'preview'] as const),
  ...(['pluginId', 'subId', 'tags', 'title', 'unionId', 'url', 'volatile', 'width'] as const),
];

/** What a plugin tells about itself, or about a part of it that others may use. */
export type PluginInfo = { [field in (typeof fields)[number]]?: unknown } & {
  type?: number;
  /** "PBTrade", or "PBTrade:L1QuoteSub" for a part. */
  id?: string;
  pluginId?: string;
  subId?: string;
  unionId?: string;
  title?: string;
  /** A web page instead of a script. */
  url?: string;
};

interface Entry {
  info: PluginInfo;
  api?: unknown;
  impl?: unknown;
}

/** A text that outlives the page. */
export interface Memo {
  read(): string | null;
  write(text: string): void;
}

export function pluginIdOf(info: PluginInfo | string): string {
  const { id = '', pluginId } = typeof info === 'string' ? { id: info } : info;
  return pluginId || (id.split(/[:/]/)[0] ?? '');
}

/** The key of an entry: the plugin's own id, or "<plugin>:<name>" for a part of it. */
export function unionIdOf({ id = '', subId, unionId, ...info }: PluginInfo): string {
  const pluginId = pluginIdOf({ id, ...info });
  const name = subId || (id.includes(':') ? id.slice(id.indexOf(':') + 1) : id === pluginId ? '' : id);
  return unionId || (name ? `${pluginId}:${name}` : pluginId);
}

/** Who offers what. The records outlive the page, what they stand for comes with the plugin's script. */
export class PluginRegistry {
  private readonly entries = new Map<string, Entry>();

  /** `placeholder` stands for everything that is known but not loaded. */
  constructor(
    private readonly memo: Memo,
    readonly placeholder: unknown,
  ) {
    const stored = safeJSONParse(memo.read() ?? '{}');
    if (!isRecord(stored)) return;
    for (const [key, info] of Object.entries(stored)) if (isRecord(info)) this.entries.set(key, { info: copy(info) });
  }

  add(unionId: string, info: PluginInfo, api?: unknown, impl?: unknown): void {
    this.entries.set(unionId, { info: copy(info), api, impl });
    this.save();
  }

  isLoaded(unionId: string): boolean {
    return this.entries.get(unionId)?.impl !== undefined;
  }

  removeAll(pluginId: string): void {
    for (const [key, { info }] of this.entries) if (pluginIdOf(info) === pluginId) this.entries.delete(key);
    this.save();
  }

  getMeta(key: string): PluginInfo | undefined {
    return this.entries.get(key)?.info;
  }

  getImpl(key: string): unknown {
    const entry = this.entries.get(key);
    return entry && (entry.impl ?? this.placeholder);
  }

  getAPI(key: string): unknown {
    return this.entries.get(key)?.api;
  }

  private save(): void {
    const infos = [...this.entries].map(([key, { info }]) => [key, info]);
    this.memo.write(JSON.stringify(Object.fromEntries(infos)));
  }
}

/** What else a plugin hands over is not kept. */
function copy(info: Record<string, unknown>): PluginInfo {
  const given = fields.filter((field) => info[field] !== undefined).map((field) => [field, info[field]]);
  return { type: 0, ...Object.fromEntries(given) };
}
