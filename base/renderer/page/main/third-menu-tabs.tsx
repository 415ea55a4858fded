import { useEffect } from 'react';
import { sensorsStat } from '../../../../shared/page/usage-stats';
import { api, User } from '../../../backend/page/backend';
import { TabStrip } from '../../../ui/page/kit/tab-strip';

export interface ThirdMenuTabsProps {
  list: readonly { value: number; menuid: number }[];
  /** The `value` of the one that is open. */
  selectedIndex?: number;
  onSelect(value: number): void;
  className?: string;
}

/** The parts of a page that are menus of their own: those that the user may open. Every call says in which it was made. */
export function ThirdMenuTabs({ list, selectedIndex = 0, onSelect, className }: ThirdMenuTabsProps) {
  const allowed = list.flatMap(({ value, menuid }) => {
    const menu = User.PB_USERMENU[menuid];
    return menu ? [{ id: value, menuid, label: String(menu['menucaption']) }] : [];
  });
  const menuid = allowed.find(({ id }) => id === selectedIndex)?.menuid ?? 0;
  useEffect(() => {
    api.setCurrentMenuID(menuid);
    return () => api.setCurrentMenuID(0);
  }, [menuid]);
  function select(value: number): void {
    onSelect(value);
    const chosen = allowed.find(({ id }) => id === value);
    if (chosen) sensorsStat.trackMenuClick(chosen.menuid);
  }
  return <TabStrip className={className} label="子菜单" tabs={allowed} value={selectedIndex} onChange={select} />;
}
