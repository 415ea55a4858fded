import { SequencerByKey } from '../../core/common/async';
import type { Clock } from '../../core/common/clock';
import { type Disposable, DisposableStore, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { BASE_PLUGINS_ID } from '../../core/common/vocabulary/menus';
import { filesOf, type PluginManifest } from './manifest';
import { type PluginInfo, type PluginRegistry, pluginIdOf, unionIdOf } from './plugin-registry';
import type { SysMenuEntry } from './sys-menu';

export interface PluginStoreHost {
  readonly clock: Pick<Clock, 'passed'>;
  readonly manifest: PluginManifest;
  readonly registry: PluginRegistry;
  /** The bar's entries: they name plugins, and what must be loaded with them. */
  readonly sysMenu: readonly SysMenuEntry[];
  /** Runs a plugin's script; rejects when it can't be had or fails. A new attempt loads it anew. */
  runScript(url: string, attempt: number): Promise<void>;
  /** Once for each address. */
  addStyle(url: string): void;
  /** Shows plugins that are web pages. */
  readonly externalPage: unknown;
}

export interface LoadResult {
  code: number;
  errmsg?: string;
}

export class PluginLoadError extends Error {
  constructor(readonly result: LoadResult) {
    super(result.errmsg);
  }
}

/** Loads plugins into the page, once each, and knows what they offer to others. */
export class PluginStore {
  lang = 'zh-cn';
  readonly loaded = new Set<string>();
  readonly loading = new Map<string, 'loading' | 'loaded'>();
  private readonly sequencer = new SequencerByKey<string>();
  private readonly scripts = new Map<string, Promise<LoadResult>>();
  private readonly attempts = new Map<string, number>();
  private readonly owned = new Map<string, DisposableStore>();
  private readonly nowLoaded = new Emitter<string>();
  /** With the plugin's id, after its script has run. */
  readonly onLoaded = this.nowLoaded.event;
  private readonly changed = new Emitter<void>();
  /** Something was registered or taken away. */
  readonly onChange: (listener: () => void) => Disposable = this.changed.event;

  constructor(private readonly host: PluginStoreHost) {}

  /** Without an implementation it only makes the plugin known. */
  register(info: (PluginInfo & { api?: unknown }) | null | undefined, impl?: unknown): void {
    if (!info) return processLog.warn('[pluginStore][register] empty!', info, impl);
    const { registry } = this.host;
    const pluginId = pluginIdOf(info);
    const unionId = unionIdOf(info);
    if (impl === undefined) {
      if (registry.isLoaded(unionId)) return;
      registry.add(unionId, info);
    } else {
      registry.add(unionId, { ...info, id: pluginId }, info.api, impl);
      if (this.loading.get(pluginId) === 'loaded') this.loaded.add(pluginId);
    }
    this.changed.fire();
  }

  /** What a plugin listens to and keeps running. It ends when the plugin is taken away or loaded anew. */
  ownedBy(id: string): DisposableStore {
    const known = this.owned.get(id) ?? new DisposableStore();
    this.owned.set(id, known);
    return known;
  }

  unregister(info: PluginInfo): void {
    this.end(info.id ?? '');
    this.loading.delete(info.id ?? '');
    this.host.registry.removeAll(info.id ?? '');
    this.changed.fire();
  }

  /** The plugin's script runs again when it is next asked for. */
  clearPlugin(given: PluginInfo | string): void {
    const id = typeof given === 'string' ? given : given.pluginId || given.id || '';
    this.end(id);
    const url = filesOf(this.host.manifest, id)?.js;
    if (url && this.loaded.has(id)) this.loadAnew(url);
    this.loading.delete(id);
    this.loaded.delete(id);
    this.host.registry.removeAll(id);
    this.changed.fire();
  }

  /** Resolves with the plugin's id, rejects with a `PluginLoadError`. Plugins that it needs are loaded after it. */
  async loadPlugin(given: PluginInfo | string): Promise<string> {
    const info = typeof given === 'string' ? this.find(given) : given;
    if (!info) throw new PluginLoadError({ code: -1, errmsg: `No plugin info can be located.[id=${given}]` });
    const pluginId = pluginIdOf(info);
    await this.sequencer.queue(pluginId, () => this.load(info, pluginId));
    const deps = this.host.sysMenu.find(({ id }) => id === info.id)?.deps ?? [];
    for (const dep of deps) if (!this.loaded.has(dep)) await this.loadPlugin(dep);
    return pluginId;
  }

  setLang(lang: string): void {
    this.lang = lang;
  }

  getMeta(id: string): PluginInfo | undefined {
    return this.host.registry.getMeta(id);
  }

  /** By "<plugin>:<name>"; a placeholder for what is known but not loaded. */
  getImpl(key: string): unknown {
    return this.host.registry.getImpl(key);
  }

  getAPI(key: string): unknown {
    return this.host.registry.getAPI(key);
  }

  private end(id: string): void {
    this.owned.get(id)?.dispose();
    this.owned.delete(id);
  }

  private find(id: string): PluginInfo | undefined {
    const { registry, sysMenu, manifest } = this.host;
    const isPlugin = filesOf(manifest, id) || (BASE_PLUGINS_ID as ReadonlySet<string>).has(id);
    return registry.getMeta(id) ?? sysMenu.find((entry) => entry.id === id) ?? (isPlugin ? { id } : undefined);
  }

  private async load(info: PluginInfo, id: string): Promise<void> {
    if (info.url) {
      this.register({ preview: './images/PluginIcon.svg', ...info }, this.host.externalPage);
      return;
    }
    if (this.loaded.has(id)) return;
    this.loading.set(id, 'loading');
    const result = await this.loadScript(id);
    if (result.code !== 0) {
      this.loading.delete(id);
      processLog.warn(`Error loading plugin:${id}`, result);
      throw new PluginLoadError(result);
    }
    this.loading.set(id, 'loaded');
    this.loaded.add(id);
    this.nowLoaded.fire(id);
  }

  private async loadScript(id: string): Promise<LoadResult> {
    const { manifest, clock } = this.host;
    const files = filesOf(manifest, id);
    if (!files && (BASE_PLUGINS_ID as ReadonlySet<string>).has(id)) return { code: 0 };
    if (!files) return { code: -1, errmsg: `[${id}] 插件未定义` };
    const started = clock.passed();
    const styles = (files.chunkFiles ?? []).filter((url) => url.endsWith('.css'));
    const main = files.css ?? filesOf(manifest, 'PBTrade')?.css;
    for (const url of new Set(main ? [main, ...styles] : styles)) this.host.addStyle(url);
    const result = await this.runOnce(id, files.js);
    if (result.code === 0) processLog.info(id, '插件加载完成', '耗时: ', clock.passed() - started, 'ms');
    return result;
  }

  /** Two plugins may share a script. One that failed is fetched again when it is next needed. */
  private runOnce(id: string, url: string): Promise<LoadResult> {
    const running = this.scripts.get(url);
    if (running) return running;
    const attempt = this.attempts.get(url) ?? 0;
    const script = this.host.runScript(url, attempt).then(
      (): LoadResult => ({ code: 0 }),
      (error): LoadResult => {
        processLog.error(`[pluginStore] ${url} did not run`, error);
        this.loadAnew(url);
        return { code: -1, errmsg: `[${id}] 插件加载失败` };
      },
    );
    this.scripts.set(url, script);
    void script.finally(() => this.scripts.delete(url));
    return script;
  }

  private loadAnew(url: string): void {
    this.attempts.set(url, (this.attempts.get(url) ?? 0) + 1);
  }
}
