import type { KeyboardEvent, ReactNode } from 'react';
import type { MenuNode } from '../../../host/common/sys-menu';
import { Icon } from '../../../ui/page/kit/icons';
import { TabStrip } from '../../../ui/page/kit/tab-strip';
import { type BarTag, tagOf } from '../../common/main/plugin-bar';
import { useServices } from './services';

export interface MenuTab extends Pick<MenuNode, 'menuid' | 'menucaption'> {
  /** A mark behind the caption, for as long as the page is new. */
  showTag?: BarTag | undefined;
  /** Opens the page once more, in a window of its own. */
  copy?(): void;
}

export interface MenuTabsProps {
  menus: readonly MenuTab[];
  current: number;
  onChange(menuid: number): void;
  /** At the right end. */
  children?: ReactNode;
}

/** The pages of a plugin side by side, at its upper edge. */
export function MenuTabs({ menus, current, onChange, children }: MenuTabsProps) {
  const { now } = useServices();
  const tabs = menus.map(({ menuid, menucaption, showTag, copy }) => {
    const tag = tagOf({ showTag }, now().getTime());
    const label = (
      <>
        {menucaption}
        {tag && <i className="tag">{tag}</i>}
        {copy && <CopySign copy={copy} />}
      </>
    );
    return { id: menuid, name: menucaption, label };
  });
  function press(event: KeyboardEvent): void {
    if (!(event.ctrlKey && event.key === 'Enter' && (event.target as Element).role === 'tab')) return;
    event.preventDefault();
    menus.find(({ menuid }) => menuid === current)?.copy?.();
  }
  return (
    <div className="menu-tabs" onKeyDown={press}>
      <TabStrip label="菜单" tabs={tabs} value={current} onChange={onChange} />
      {children}
    </div>
  );
}

/** A tab holds no other buttons: for the keys it is the tab's own. */
function CopySign({ copy }: { copy(): void }) {
  return (
    <span
      className="copy"
      title="在新窗口中再打开一个（Ctrl+Enter）"
      onClick={(event) => {
        event.stopPropagation();
        copy();
      }}
    >
      <Icon name="copy" size={12} />
    </span>
  );
}
