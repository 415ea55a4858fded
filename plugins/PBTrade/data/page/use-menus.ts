import { api, host, User, useRouterChange } from '@ob/renderer';
import { useEffect, useState } from 'react';

/**
 * Pages that share one place, by those of their menus that the user has: which are there, which is shown, and which were
 * shown before and stay as they are.
 */
export function useMenus(all: readonly number[], isShown: boolean) {
  const menus = all.filter((menuid) => menuid in User.PB_USERMENU);
  const asked = menus.find((menuid) => String(menuid) === host.router.current.paths[1]);
  const [menu, setMenu] = useState(asked ?? menus[0]);
  const [opened, setOpened] = useState<readonly number[]>([]);
  if (menu !== undefined && !opened.includes(menu)) setOpened([...opened, menu]);
  useRouterChange(
    (_config, value) => setMenu(menus.find((menuid) => String(menuid) === value)),
    menus.map((menuid) => ({ menuid, value: String(menuid) })),
  );
  useEffect(() => {
    if (isShown && menu) api.setCurrentMenuID(menu);
  }, [isShown, menu]);
  return { menus, menu, setMenu, opened };
}
