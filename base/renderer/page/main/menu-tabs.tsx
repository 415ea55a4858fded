import type { ReactNode } from 'react';
import type { MenuNode } from '../../../host/common/sys-menu';
import { TabStrip } from '../../../ui/page/kit/tab-strip';

export interface MenuTabsProps {
  menus: readonly Pick<MenuNode, 'menuid' | 'menucaption'>[];
  current: number;
  onChange(menuid: number): void;
  /** At the right end. */
  children?: ReactNode;
}

/** The pages of a plugin side by side, at its upper edge. */
export function MenuTabs({ menus, current, onChange, children }: MenuTabsProps) {
  const tabs = menus.map(({ menuid, menucaption }) => ({ id: menuid, label: menucaption }));
  return (
    <div className="menu-tabs">
      <TabStrip label="菜单" tabs={tabs} value={current} onChange={onChange} />
      {children}
    </div>
  );
}
