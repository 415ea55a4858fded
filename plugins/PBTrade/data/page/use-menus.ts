import { api, host, User } from '@ob/renderer';
import { useEffect, useEffectEvent, useState } from 'react';

/**
 * Pages that share one place, by those of their menus that the user has: which are there, which is shown, and which were
 * shown before and stay as they are.
 */
export function useMenus(all: readonly number[], isShown: boolean) {
  const menus = all.filter((menuid) => menuid in User.PB_USERMENU);
  const asked = () => {
    const places = menus.map((menuid) => ({ menuid }));
    return host.menus.findByMenuId(host.router.current.paths.at(-1), places)?.menuid;
  };
  const [menu, setMenu] = useState(() => asked() ?? menus[0]);
  const [opened, setOpened] = useState<readonly number[]>([]);
  if (menu !== undefined && !opened.includes(menu)) setOpened([...opened, menu]);
  const follow = useEffectEvent(() => setMenu((shown) => asked() ?? shown));
  useEffect(() => {
    const listening = host.router.onChange(() => follow());
    return () => listening.dispose();
  }, []);
  useEffect(() => {
    if (isShown && menu) api.setCurrentMenuID(menu);
  }, [isShown, menu]);
  return { menus, menu, setMenu, opened };
}
