import { type ReactNode, useEffect, useRef } from 'react';
import type { MenuNode } from '../../../host/common/sys-menu';
import { Tabs } from '../../../ui/page/kit/tabs';

export interface MenuTabsProps {
  menus: readonly Pick<MenuNode, 'menuid' | 'menucaption'>[];
  current: number;
  onChange(menuid: number): void;
  /** At the right end. */
  children?: ReactNode;
}

/** The pages of a plugin side by side, at its upper edge. When there are too many for it, the wheel leads to the others. */
export function MenuTabs({ menus, current, onChange, children }: MenuTabsProps) {
  const tabs = menus.map(({ menuid, menucaption }) => ({ id: menuid, label: menucaption }));
  const strip = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is to be seen
  useEffect(() => {
    strip.current?.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [current]);
  return (
    <div
      className="menu-tabs"
      ref={strip}
      onWheel={({ deltaY }) => strip.current?.querySelector('[role=tablist]')?.scrollBy({ left: deltaY })}
    >
      <Tabs label="菜单" tabs={tabs} value={current} onChange={onChange} />
      {children}
    </div>
  );
}
