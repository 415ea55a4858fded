import { useEffect, useRef, useState } from 'react';
import { Initials } from '../../../backend/common/base-info/initials';
import { systemClock } from '../../../core/common/clock';
import { useShortcuts } from '../../../core/page/use-shortcuts';
import { isHasPopup } from '../../../ui/page/kit/dialog-keys';
import { Floating } from '../../../ui/page/kit/floating';
import { Icon } from '../../../ui/page/kit/icons';
import { Select } from '../../../ui/page/kit/select';
import { removeExtraLayer } from './extra-layers';
import { useServices } from './services';

const initials = new Initials(systemClock);
/** From everywhere in the window to any of its pages. */
const MENU_KEY = 'Alt+0';

/** Finds a page by the name of its menu, or the first letters of its sounds. */
export function MenuSearch() {
  const { menuChange, menus, router } = useServices().host;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  const [, setLearnt] = useState(0);
  // the bar around it is drawn with every move of a drag
  const pages = (isOpen ? menus.getSysMenu(false, true) : [])
    .filter(({ menupos, menutype }) => menupos.length > 1 && menutype !== '3')
    .filter(({ menuid }) => menus.isPlugin(menus.findRealPluginId('', menuid, false)));
  const options = pages.map(({ menuid, menucaption, pid }) => ({
    value: menuid,
    label: menucaption,
    detail: menus.caption(pid),
    keys: initials.of({ name: menucaption }),
  }));
  const field = useRef<HTMLInputElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the menus are those of the moment in which it opens
  useEffect(() => {
    if (!isOpen) return;
    // what stands in a popup can't be focused before that is shown
    requestAnimationFrame(() => field.current?.focus());
    void initials.learn(pages.map(({ menucaption: name }) => ({ name, spellid: '' }))).then(setLearnt);
  }, [isOpen]);
  const close = () => setOpen(false);
  useShortcuts({
    [MENU_KEY]() {
      // a dialog is answered first, but not one that stands beside an order: the letters would go into that
      if (isHasPopup()) return;
      setOpen(true);
      // pressed again it is for another page
      field.current?.select();
    },
  });
  return (
    <>
      <button
        type="button"
        className="bare bar-search"
        title={`搜索菜单（${MENU_KEY}）`}
        ref={setAnchor}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon name="search" size={18} />
        <small>{MENU_KEY}</small>
      </button>
      {isOpen && (
        <Floating anchor={anchor} placement="right-start" className="menu-search">
          <Select
            ref={field}
            placeholder="菜单名称或拼音首字母"
            empty="没有可打开的菜单"
            options={options}
            value={undefined}
            onChange={(menuid) => {
              close();
              void menuChange.isAllowed().then((isAllowed) => {
                if (!isAllowed) return;
                // a chart would lie over it
                removeExtraLayer();
                router.navigateTo(menuid);
              });
            }}
            onKeyDown={({ key }) => key === 'Escape' && close()}
            onBlur={close}
          />
        </Floating>
      )}
    </>
  );
}
