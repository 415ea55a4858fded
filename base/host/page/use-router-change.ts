import { useEffect, useEffectEvent } from 'react';
import type { ThirdMenu } from '../common/router';
import type { RouteConfig } from '../common/routes';
import { host } from './host';

/**
 * For a page of the main window that shows the menus of a list: hears which of them is to be shown, as the business type
 * that its menu stands for.
 */
export function useRouterChange(
  listener: (config: RouteConfig, pathname: string) => void,
  thirdMenuList: readonly ThirdMenu[],
): void {
  const change = useEffectEvent((subMenuid: number) => {
    const customTabChange = (pathname: string, info: RouteConfig) => listener(info, pathname);
    void host.router.updateRouter({ subMenuid, thirdMenuList, info: host.router.current, customTabChange });
  });
  useEffect(() => {
    const listening = host.router.onChange(({ config }) => change(config.menuid));
    return () => listening.dispose();
  }, []);
}
