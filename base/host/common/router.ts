import { Barrier, raceTimeout } from '../../core/common/async';
import { type Clock, sleep } from '../../core/common/clock';
import { Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { throttle } from '../../core/common/throttle';
import { PB_MENU } from '../../core/common/vocabulary/menus';
import { BusinessType } from '../../core/common/vocabulary/trade-types';
import type { PageHistory, Params } from './history';
import type { PluginStore } from './plugin-store';
import { isMatch, type Route, type RouteConfig, type RouteRequest, RouteTable } from './routes';
import type { SysMenuUtil } from './sys-menu';

export interface RouterHost {
  readonly clock: Clock;
  readonly history: PageHistory;
  readonly plugins: Pick<PluginStore, 'loadPlugin' | 'onLoaded'>;
  readonly menus: SysMenuUtil;
  readonly isMainWindow: boolean;
  showError(text: string): void;
}

/** "" when the place is shown, false when the user was told why not, else a text that says why not. */
export type RouteResult = string | false;

export interface RouteChange {
  config: RouteConfig;
  /** False when only the address changed. */
  isNavigation: boolean;
}

export interface NavigateConfig {
  forceNavigate: boolean;
  menuid: number;
  pathname: string;
  params?: Params;
}

/** A menu whose own pages are switched by the path behind it. */
export interface ThirdMenu {
  menuid: number | string;
  value: string;
}

const loadLimit = 8000;
const readyLimit = 10_000;
/** So long after its script a plugin counts as ready by itself. */
const readyAfterLoad = 5000;
const noNavigation: NavigateConfig = { forceNavigate: false, menuid: 0, pathname: '' };

/** These are opened only by users who hold the menu of security information as well. */
const securityInfoMenus: ReadonlySet<number> = new Set([
  PB_MENU.DATAQUERY_SECURITYINFO_BONDINFO,
  PB_MENU.DATAQUERY_SECURITYINFO_NEWSTOCK,
  PB_MENU.DATAQUERY_SECURITYINFO_NEWBOND,
  PB_MENU.DATAQUERY_SECURITYINFO_BONDPUTBACK,
  PB_MENU.DATAQUERY_SECURITYINFO_BONDCONVERTTOSTOCK,
  PB_MENU.DATAQUERY_SECURITYINFO_STOCKALLOTMENT,
  PB_MENU.DATAQUERY_SECURITYINFO_BONDALLOTMENT,
  PB_MENU.DATAQUERY_SECURITYINFO_STOCKALLOTMENTPAYMENT,
  PB_MENU.DATAQUERY_SECURITYINFO_BONDALLOTMENTPAYMENT,
  PB_MENU.DATAQUERY_SECURITYINFO_CONVERTIBLEBONDFORCEREDEMPTION,
  PB_MENU.DATAQUERY_SECURITYINFO_BONDDEFAULT,
  PB_MENU.DATAQUERY_SECURITYINFO_WINNEWSTOCKORBOND,
]);

/**
 * Leads the main window to a place in a plugin: loads the plugin when needed, waits until it is ready, and says that
 * the place has changed. The address always tells where the window is.
 */
export class PluginRouter {
  current: RouteConfig;
  private readonly table: RouteTable;
  private readonly barriers = new Map<string, Barrier>();
  private readonly changed = new Emitter<RouteChange>();
  readonly onChange = this.changed.event;
  private navigation = noNavigation;
  private turn = 0;
  /** The frame for web pages says whether and which page it shows; there when that frame has set them. */
  webIframeVisibilityChange?: (isVisible: boolean) => void;
  webIframeSrcChange?: (url: string) => void;
  private readonly act: (config: RouteConfig) => void;

  constructor(private readonly host: RouterHost) {
    const { menus, history, plugins, clock } = host;
    this.table = new RouteTable(menus);
    this.current = this.getConfig();
    this.act = throttle((config) => config.action?.(config.params, config), clock, 50);
    history.watch(() => this.follow());
    plugins.onLoaded((id) => void clock.after(readyAfterLoad, () => this.setReady(id, 'plugin_loaded_timeout')));
    processLog.info('[PluginRouter]created!');
  }

  addRoutes(routes: readonly Route[]): this {
    for (const route of routes) {
      const pluginId = this.table.add(route);
      if (pluginId && !this.barriers.has(pluginId)) this.barriers.set(pluginId, new Barrier());
    }
    return this;
  }

  removeRoutes(routes: readonly Route[]): void {
    for (const route of routes) this.table.remove(route);
  }

  /** `{ canNavigate: false }` closes a menu. */
  setRoutersParams(menuid: number | string, params: Params): void {
    this.table.setParams(menuid, params);
  }

  findRoutesParams(menuid: number | string): Params | undefined {
    return this.table.paramsOf(menuid);
  }

  findConfig(request: RouteRequest): Route | null {
    return this.table.find(request);
  }

  fixRouteInfo(request: RouteRequest): RouteRequest {
    return this.table.fix(request);
  }

  /** Of the address, when nothing is given. */
  getConfig(request: string | RouteRequest = this.host.history.getAddress()): RouteConfig {
    return this.table.configOf(request);
  }

  isCurrent(config: RouteConfig): boolean {
    const { current } = this;
    return (
      current.pluginId === config.pluginId &&
      current.moduleId === config.moduleId &&
      (!config.menuid || current.menuid === config.menuid) &&
      (current.pathname === config.pathname || isMatch(config.routeConfig?.pathname, current.pathname)) &&
      isSame(current.params, config.params)
    );
  }

  async set(request: string | RouteRequest, runAction = false, mergeParams = false): Promise<RouteResult> {
    const { menus, history } = this.host;
    if (!this.host.isMainWindow) {
      processLog.warn('[PluginRouter][set][disabled]仅支持主窗口');
      return '';
    }
    const config = this.getConfig(request);
    if (this.isCurrent(config)) return '';
    const { moduleId, pluginId, menuid } = config;
    const name = menus.caption(menuid) || config.routeConfig?.desc || moduleId;
    const previous = new Set([this.current.menuid, this.current.pathname, this.current.moduleId]);
    processLog.info('[PluginRouter][set]', `${menuid}-${config.pathname}-${name}`, `prev:${[...previous].join('-')}`);
    if (menuid && this.table.isClosed(menuid)) return this.refuse(menuid);
    if (!pluginId || !menus.hasAuth(moduleId, menuid)) {
      const text = `模块不存在或没有该模块的权限[moduleId=${moduleId}][pluginId=${pluginId}]`;
      processLog.warn('[PluginRouter][navigate]', text);
      return text;
    }
    const turn = ++this.turn;
    const failure = this.isReady(pluginId) ? '' : await this.load(pluginId);
    if (failure) return failure;
    // the last place that was asked for wins, however long another plugin took to load
    if (turn !== this.turn) return '';
    if (mergeParams) config.params = { ...history.getParams(), ...config.params };
    this.current = config;
    history.push(moduleId, config.pathname, config.params, true);
    await this.waitReady(pluginId, readyLimit);
    if (this.current !== config) return '';
    if (runAction) this.act(config);
    this.changed.fire({ config, isNavigation: true });
    return '';
  }

  /** Goes where the address says, now that the user's menus are known. */
  async resume(): Promise<RouteResult> {
    const address = this.host.history.getAddress();
    this.current = this.getConfig('');
    return this.getConfig(address).moduleId ? this.set(address) : '';
  }

  navigate(request: string | RouteRequest, mergeParams = false): Promise<RouteResult> {
    if (typeof request !== 'string') {
      const { forceNavigate = false, menuid = 0, pathname = '', params } = request;
      this.setNavigateConfig({
        forceNavigate: Boolean(forceNavigate),
        menuid: Number(menuid),
        pathname: String(pathname),
        params,
      });
    }
    return this.set(request, true, mergeParams);
  }

  /** Opens a menu; true when the user may. Whatever keeps it from being shown is told to the user. */
  async navigateTo(
    menuid: number | string | undefined,
    options: { pathname?: string; params?: Params; [param: string]: unknown } = {},
    mergeParams = false,
  ): Promise<boolean> {
    const { menus } = this.host;
    const id = Number(menuid);
    if (!id) return false;
    if (!this.mayOpen(id)) return this.refuse(id);
    const params = options.params ?? options;
    const own = { menuid: id, pathname: options.pathname ?? '', params, forceNavigate: true };
    const menu = menus.find(id);
    const parent = menu && menu.menutype !== '1' && menu.menupos.length > 2 ? menus.findParentMenu(id, 2) : null;
    let request: RouteRequest = own;
    if (id === PB_MENU.INVESTMENT_CALENDAR) request = { ...own, moduleId: 'Query' };
    else if (id === PB_MENU.HOMEPAGE) request = { ...own, moduleId: 'Home', pluginId: 'ExternalMenu' };
    else if (parent) request = { menuid: parent.menuid, pathname: String(id), params, forceNavigate: true };
    const failure = await this.navigate(request, mergeParams);
    if (failure) this.host.showError(failure);
    return true;
  }

  /** Resolves when the plugin takes part in navigation, or `timeout` later all the same. */
  async waitReady(pluginId: string, timeout = 60_000): Promise<void> {
    const { clock } = this.host;
    if (!this.barriers.has(pluginId)) {
      await sleep(clock, readyAfterLoad);
      if (!this.barriers.has(pluginId)) {
        processLog.warn('[PluginRouter][waitReady]该插件未注册路由：', pluginId);
        this.barriers.set(pluginId, new Barrier());
      }
    }
    const barrier = this.barriers.get(pluginId);
    if (!barrier || barrier.isOpen()) return;
    const timer = clock.after(timeout, () => barrier.open());
    await sleep(clock, 100);
    await barrier.wait();
    timer.dispose();
  }

  setReady(id: string, tag = ''): boolean {
    const pluginId = this.host.menus.findRealPluginId(id);
    const barrier = this.barriers.get(pluginId);
    if (!pluginId) processLog.warn('[PluginRouter][setReady]未找到该插件:', id, tag);
    else if (!barrier) {
      processLog.warn('[PluginRouter][setReady]该插件未注册路由：', pluginId, tag);
      this.barriers.set(pluginId, new Barrier());
    }
    if (!pluginId || !barrier) return false;
    barrier.open();
    return true;
  }

  isReady(pluginId: string): boolean {
    return this.barriers.get(pluginId)?.isOpen() ?? false;
  }

  /** The plugin's script runs again before anything in it is shown, at once when it is on show. */
  reload(pluginId: string): void {
    this.barriers.set(pluginId, new Barrier());
    if (this.current.pluginId === pluginId) void this.resume();
  }

  setIframeVisiblityChangeListener(listener: (isVisible: boolean) => void): void {
    this.webIframeVisibilityChange = listener;
  }

  setIframeSrcChangeListener(listener: (url: string) => void): void {
    this.webIframeSrcChange = listener;
  }

  /** Where somebody was just sent to; asking takes it away. */
  getNavigateConfig(): NavigateConfig {
    const config = { ...this.navigation };
    this.resetNavigateConfig();
    return config;
  }

  setNavigateConfig(config: NavigateConfig): void {
    this.navigation = config;
  }

  resetNavigateConfig(): void {
    this.navigation = noNavigation;
  }

  /** Switches among the pages of a menu, when that menu is the one in `info`. */
  async updateRouter(change: {
    subMenuid: number | string;
    info: RouteConfig;
    thirdMenuList: readonly ThirdMenu[];
    customTabChange?: (pathname: string, info: RouteConfig) => void;
  }): Promise<RouteResult> {
    const { subMenuid, info, thirdMenuList, customTabChange } = change;
    if (Number(info.menuid) !== Number(subMenuid)) return '';
    const asked = thirdMenuList.find((menu) => String(menu.menuid) === info.paths[1]);
    const pathname = asked && (BusinessType as Readonly<Record<string, string>>)[asked.value];
    if (!pathname) return '';
    customTabChange?.(pathname, info);
    const { paths: _, ...request } = info;
    return this.set({ ...request, menuid: subMenuid, pathname });
  }

  private mayOpen(menuid: number): boolean {
    const { menus } = this.host;
    if (!menus.hasAuth(null, menuid) || this.table.isClosed(menuid)) return false;
    return !securityInfoMenus.has(menuid) || menus.hasAuth(null, PB_MENU.DATAQUERY_SECURITYINFO);
  }

  private refuse(menuid: number): false {
    const name = this.host.menus.caption(menuid) || menuid;
    this.host.showError(`您暂无【${name}】菜单的权限，请联系您的客户经理`);
    return false;
  }

  private async load(pluginId: string): Promise<string> {
    const { plugins, clock } = this.host;
    const loading = plugins.loadPlugin(pluginId).then(
      () => '',
      (error: Error) => error.message,
    );
    const timedOut = () => {
      processLog.warn('[PluginRouter][navigate]timeout', pluginId);
      return `插件加载超时[${pluginId}]`;
    };
    return raceTimeout(loading, loadLimit, timedOut, clock);
  }

  /** The address changed by itself: the user went back, or edited it. */
  private follow(): void {
    const config = this.getConfig();
    if (this.isCurrent(config)) return;
    this.current = config;
    this.act(config);
    this.changed.fire({ config, isNavigation: false });
  }
}

function isSame(one: unknown, other: unknown): boolean {
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return one === other;
  const [a, b] = [one as Params, other as Params];
  const keys = Object.keys(a);
  return keys.length === Object.keys(b).length && keys.every((key) => Object.hasOwn(b, key) && isSame(a[key], b[key]));
}
