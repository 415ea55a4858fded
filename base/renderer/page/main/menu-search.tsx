import { useEffect, useRef, useState } from 'react';
import { Popup } from '../../../ui/page/kit/popup';
import { Select } from '../../../ui/page/kit/select';
import { Icon } from './icons';
import { useServices } from './services';

/** Finds a page by the name of its menu. */
export function MenuSearch() {
  const { menus, router } = useServices().host;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  const pages = menus.getSysMenu(false, true).filter(({ menupos, menutype }) => menupos.length > 1 && menutype !== '3');
  const options = pages.map(({ menuid, menucaption, pid }) => ({
    value: menuid,
    label: menucaption,
    detail: menus.caption(pid),
  }));
  const field = useRef<HTMLInputElement>(null);
  // what stands in a popup can't be focused before that is shown
  useEffect(() => {
    if (isOpen) requestAnimationFrame(() => field.current?.focus());
  }, [isOpen]);
  const close = () => setOpen(false);
  return (
    <>
      <button
        type="button"
        className="bare bar-search"
        title="搜索菜单"
        ref={setAnchor}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon name="search" />
      </button>
      {isOpen && (
        <Popup anchor={anchor} placement="right-start" className="menu-search">
          <Select
            ref={field}
            placeholder="菜单名称"
            empty="没有可用的菜单"
            options={options}
            value={undefined}
            onChange={(menuid) => {
              close();
              void router.navigateTo(menuid);
            }}
            onKeyDown={({ key }) => key === 'Escape' && close()}
            onBlur={close}
          />
        </Popup>
      )}
    </>
  );
}
