/*
 * Keeps the places that plugins register and turns an address or a request into the config that
 * the router acts on. Paths pass through fix when a route is added, removed or searched for, so
 * that both sides agree on the menu prefix. A closed menu is only a param on an entry, which may
 * exist before its plugin adds the route. A config made from an address takes its params from
 * there alone, while one made from a request is overlaid with the route's own fields.
 */
import { processLog } from '../../core/common/process-log';
import { type Params, parseAddress } from './history';
import type { SysMenuUtil } from './sys-menu';

interface Place {
  /** The module of the plugin bar, or the plugin itself. */
  moduleId?: string;
  pluginId?: string;
  pathname?: string | RegExp;
  desc?: string;
  params?: Params;
  /** Runs each time that somebody navigates here. */
  action?: (params: Params, config: RouteConfig) => void;
  [more: string]: unknown;
}

/** A place in a plugin that can be navigated to. With `canNavigate: false` in its `params` it is closed for now. */
export interface Route extends Place {
  menuid?: number;
}

export interface RouteRequest extends Place {
  menuid?: number | string;
  paths?: string[];
}

/** Where the window is, or is to go. */
export interface RouteConfig {
  moduleId: string;
  pluginId: string;
  menuid: number;
  pathname: string;
  paths: string[];
  params: Params;
  routeConfig: Route | null;
  action?: Route['action'];
  [more: string]: unknown;
}

type FixedRequest = RouteRequest & { menuid: number; pathname: string | RegExp };

/** The places that plugins have named, by their path. */
export class RouteTable {
  /**
   * Keyed by the text of the fixed pathname, a RegExp included. An entry without moduleId comes
   * from setParams and holds only params until a plugin adds a route under the same key.
   */
  private readonly routes = new Map<string, Route>();

  constructor(private readonly menus: SysMenuUtil) {}

  /** Answers the plugin, or nothing when the route is refused. */
  add(route: Route): string | undefined {
    const { moduleId, menuid, pathname } = route;
    if (!moduleId || (!menuid && !pathname)) {
      processLog.warn('[PluginRouter][add] 必须指定 pluginId 与 pathname 或 menuid 字段', route);
      return undefined;
    }
    const pluginId = route.pluginId || this.menus.findRealPluginId(moduleId);
    if (!pluginId) processLog.warn('未找到该插件的菜单配置，可能为无效或无权访问', moduleId);
    if (!this.menus.isValidPluginId(pluginId, 'addRoutes')) return undefined;
    const fixed = { ...this.fix(route), pluginId };
    const key = String(fixed.pathname);
    const old = this.routes.get(key);
    // who closed a place before its plugin was loaded meant this one
    if (old && !old.moduleId) fixed.params = { ...fixed.params, ...old.params };
    else if (old && old.moduleId !== fixed.moduleId) processLog.warn('[PluginRouter][add]pathname 字段重复', key);
    this.routes.set(key, fixed);
    return pluginId;
  }

  /**
   * The key is worked out again, so menuid and pathname must be those the route was added with.
   * Params set on the entry since then go with it, a closed state included.
   */
  remove(route: Route): void {
    this.routes.delete(String(this.fix(route).pathname));
  }

  setParams(menuid: number | string, params: Params): void {
    const key = String(menuid);
    const route = this.routes.get(key);
    // Given keys win and the others stay, so a call that leaves out canNavigate doesn't reopen a
    // closed menu.
    if (route) route.params = { ...route.params, ...params };
    else this.routes.set(key, { menuid: Number(menuid), desc: '自动新增routes', pathname: key, params });
  }

  /** Those of the menu, else those of the second-level menu above it. */
  paramsOf(menuid: number | string): Params | undefined {
    const parent = this.menus.findParentMenu(menuid, 2)?.menuid;
    return this.routes.get(String(menuid))?.params ?? this.routes.get(String(parent))?.params;
  }

  isClosed(menuid: number | string): boolean {
    return this.paramsOf(menuid)?.['canNavigate'] === false;
  }

  /** The request with the menu as a number and at the start of the path. */
  fix<T extends RouteRequest>(request: T): T & FixedRequest {
    const menuid = Number(request.menuid) || 0;
    const entry = menuid ? this.menus.findSysMenu(menuid) : undefined;
    const { pathname, params } = request;
    const fixed = { ...request, menuid, ...(entry ? { moduleId: entry.id } : {}) };
    if (pathname instanceof RegExp) return { ...fixed, pathname };
    if (!pathname) return { ...fixed, pathname: menuid ? String(menuid) : '' };
    // With menuid 1201, 'list' becomes '1201/list' while '1201/list' stays as it is. A positive
    // gotomenuid in the params forces the prefix even then; without a menu nothing is prefixed.
    const isInside = String(pathname).startsWith(String(menuid)) && !(Number(params?.['gotomenuid']) > 0);
    return { ...fixed, pathname: isInside || !menuid ? String(pathname) : `${menuid}/${pathname}` };
  }

  find(request: RouteRequest): Route | null {
    const { menuid, pathname, pluginId } = this.fix(request);
    const routes = [...this.routes.values()];
    // A menu decides by itself: its first stored route is taken and the path isn't compared. Below
    // this line menuid is 0.
    if (menuid) return routes.find((route) => route.menuid === menuid) ?? null;
    if (!pathname) return null;
    const matches = (route: Route) => typeof pathname === 'string' && isMatch(route.pathname, pathname);
    const found = this.routes.get(String(pathname)) ?? routes.find(matches);
    // A route that belongs to a menu is accepted by path only when the request names no plugin or
    // the same one.
    const isMeant = found && ((found.menuid ?? 0) === menuid || !pluginId || found.pluginId === pluginId);
    return isMeant ? found : null;
  }

  /** What an address, or a request, means. */
  configOf(request: string | RouteRequest): RouteConfig {
    const config = typeof request === 'string' ? this.ofAddress(request) : this.ofRequest(request);
    // Joining the segments drops empty ones, so 'a//b/' becomes 'a/b', and fills the pathname that
    // ofRequest leaves empty.
    config.pathname = config.paths.join('/');
    if (config.pluginId) this.menus.isValidPluginId(config.pluginId, 'getConfig');
    return config;
  }

  private ofAddress(url: string): RouteConfig {
    const { pluginId: moduleId, path, params } = parseAddress(url);
    const paths = segments(path);
    const menuid = menuIn(paths);
    const pluginId = moduleId && this.menus.findRealPluginId(moduleId, menuid);
    const routeConfig = this.find({ menuid, pathname: path, pluginId });
    const action = routeConfig?.action;
    return { moduleId, pluginId, menuid, pathname: path, paths, params: params ?? {}, routeConfig, action };
  }

  private ofRequest(request: RouteRequest): RouteConfig {
    const routeConfig = this.find(request);
    const { canNavigate: _, ...routeParams } = routeConfig?.params ?? {};
    const fixed = this.fix(request);
    const asked = fixed.pathname instanceof RegExp ? '' : fixed.pathname;
    const own = routeConfig?.pathname instanceof RegExp ? '' : routeConfig?.pathname;
    const paths = request.paths ?? segments(asked || (own ?? ''));
    const merged = { ...fixed, ...routeConfig };
    const menuid = merged.menuid || menuIn(paths);
    const pluginId = this.menus.findRealPluginId(merged.pluginId || merged.moduleId, menuid);
    // The route wins: { a: 1, b: 2 } in the request and { b: 3 } on the route give { a: 1, b: 3 }.
    const params = { ...request.params, ...routeParams };
    return {
      ...merged,
      moduleId: merged.moduleId || pluginId,
      pluginId,
      menuid,
      pathname: '',
      paths,
      params,
      routeConfig,
    };
  }
}

export function isMatch(pattern: Route['pathname'], pathname: string): boolean {
  // A global RegExp remembers where its last test ended, so a fresh copy without that flag is
  // used. Text patterns give false here because find looks them up by key.
  return pattern instanceof RegExp ? new RegExp(pattern.source, pattern.flags.replace('g', '')).test(pathname) : false;
}

function segments(path: string): string[] {
  return path.split('/').filter(Boolean);
}

/**
 * Only a first segment made wholly of digits counts: ['1201', 'list'] gives 1201, ['list', '1201']
 * gives 0.
 */
function menuIn([first = '']: string[]): number {
  return /^\d+$/.test(first) ? Number(first) : 0;
}
