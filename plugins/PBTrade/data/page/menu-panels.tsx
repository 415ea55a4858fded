/*
 * Shows several pages in one place and lets the user switch between them by tabs, which appear
 * only when there is more than one menu. A page is first built when its menu is among the opened
 * ones, and from then on it is hidden rather than removed, so it keeps its state while another tab
 * is in front.
 */
import { Panel } from '@ob/renderer';
import { Empty, TabStrip } from '@ob/ui';
import type { ComponentType } from 'react';
import type { useMenus } from './use-menus';
import { menuCaption } from './user';
import './menu-panels.css';

export interface MenuPanelsProps {
  label: string;
  /** What `useMenus` says of them. */
  chosen: ReturnType<typeof useMenus>;
  pages: readonly (readonly [menuid: number, Page: ComponentType<{ isShown: boolean }>])[];
  /**
   * Whether the whole place is visible; a page is told it is shown only if its own menu is chosen
   * too.
   */
  isShown: boolean;
}

/** Pages that share one place, each in a tab with the name of its menu. */
export function MenuPanels({ label, chosen, pages, isShown }: MenuPanelsProps) {
  const { menus, menu, setMenu, opened } = chosen;
  if (menu === undefined) return <Empty title="您无此菜单权限" />;
  return (
    <>
      {menus.length > 1 && (
        <TabStrip
          className="order-tabs"
          label={label}
          tabs={menus.map((id) => ({ id, label: menuCaption(id) }))}
          value={menu}
          onChange={setMenu}
        />
      )}
      {pages
        .filter(([menuid]) => opened.includes(menuid))
        .map(([menuid, Page]) => (
          <Panel key={menuid} className="menu-panel" hidden={menuid !== menu}>
            <Page isShown={isShown && menuid === menu} />
          </Panel>
        ))}
    </>
  );
}
