import { processLog } from '../../core/common/process-log';
import type { PluginRouter, ThirdMenu } from './router';
import type { RouteConfig } from './routes';
import type { PrivateStorage } from './settings/private-storage';
import type { SysMenuUtil } from './sys-menu';

export interface RouteHandlerHost {
  readonly menus: SysMenuUtil;
  readonly router: Pick<PluginRouter, 'updateRouter' | 'current'>;
  readonly privateStorage: Pick<PrivateStorage, 'setItem'>;
  /** The page on show goes along with every call of the back end. */
  setCurrentMenuID(menuid: number): void;
  now(): number;
}

export type RouteListener = (config: RouteConfig, menuid: number, menu?: ThirdMenu) => void;

/** Leads changes of the route to a page that shows the menus of a list, and tells the firm which one is on show. */
export function getOnRouterChange(
  host: RouteHandlerHost,
  listener: RouteListener,
  list?: readonly ThirdMenu[],
  tag = '',
) {
  return (config: RouteConfig): void => {
    const { menus, privateStorage, setCurrentMenuID, now } = host;
    processLog.info(`[router][onchange]${tag}`, config.menuid, config.pathname);
    const visit = { menuid: String(config.menuid), clickTime: now(), isPreload: Boolean(config['isPreload']) };
    privateStorage.setItem('Setting::Plugin::Sensor', visit);
    const menu = list && menus.findByMenuId(config.menuid, list);
    if (list && !menu) return;
    const menuid = Number(menu?.menuid ?? config.menuid);
    if (!menus.hasAuth(null, menuid)) return processLog.warn('[router][onchange]没有该菜单权限！', menuid);
    setCurrentMenuID(menuid);
    listener(config, menuid, menu);
  };
}
