import type { KeyboardEvent, ReactNode } from 'react';
import type { MenuNode } from '../../../host/common/sys-menu';
import { Icon, type IconName } from '../../../ui/page/kit/icons';
import { TabStrip } from '../../../ui/page/kit/tab-strip';
import { type BarTag, tagOf } from '../../common/main/plugin-bar';
import { useServices } from './services';

export interface MenuTab extends Pick<MenuNode, 'menuid' | 'menucaption'> {
  /** A mark behind the caption, for as long as the page is new. */
  showTag?: BarTag | undefined;
  /** Opens the page once more, in a window of its own. */
  copy?(): void;
  /** Loads the page from its beginning. */
  reload?(): void;
  /** Takes the tab away, for pages that were opened beside those of the menus. */
  close?(): void;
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
  const tabs = menus.map(({ menuid, menucaption, showTag, copy, reload, close }) => {
    const tag = tagOf({ showTag }, now().getTime());
    const label = (
      <>
        {menucaption}
        {tag && <i className="tag">{tag}</i>}
        {copy && <Sign icon="copy" title="在新窗口中再打开一个（Ctrl+Enter）" act={copy} />}
        {reload && menuid === current && <Sign icon="reload" title="重新加载" act={reload} />}
      </>
    );
    return { id: menuid, name: menucaption, label, closable: Boolean(close) };
  });
  function press(event: KeyboardEvent): void {
    if (!(event.ctrlKey && event.key === 'Enter' && (event.target as Element).role === 'tab')) return;
    event.preventDefault();
    menus.find(({ menuid }) => menuid === current)?.copy?.();
  }
  return (
    <div className="menu-tabs" onKeyDown={press}>
      <TabStrip
        label="菜单"
        tabs={tabs}
        value={current}
        onChange={onChange}
        onClose={(id) => menus.find(({ menuid }) => menuid === id)?.close?.()}
      />
      {children}
    </div>
  );
}

/** A tab holds no other buttons: for the keys it is the tab's own. */
function Sign({ icon, title, act }: { icon: IconName; title: string; act(): void }) {
  return (
    <span
      className="sign"
      title={title}
      onClick={(event) => {
        event.stopPropagation();
        act();
      }}
    >
      <Icon name={icon} size={12} />
    </span>
  );
}
