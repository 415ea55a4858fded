import { showLayer } from '../kit/layers';
import { type MenuEntry, MenuList, type MenuOption } from '../kit/menu-list';

/** What is read of the event that asks for the menu. */
type MenuEvent = Pick<MouseEvent, 'clientX' | 'clientY' | 'preventDefault'> & { readonly target: EventTarget | null };

export interface MenuSettings<T extends MenuOption> {
  className?: string;
  options: readonly MenuEntry<T>[];
}

let hide: (() => void) | undefined;

/** The context menu: one at a time, where the mouse is, or at the element when a key asked for it. */
export const Menu = {
  show<T extends MenuOption>(
    event: MenuEvent,
    { className, options }: MenuSettings<T>,
    onPick: (option: T) => void,
  ): void {
    event.preventDefault();
    Menu.hide();
    const { clientX: x, clientY: y, target } = event;
    const isByKey = !x && !y && target instanceof Element;
    hide = showLayer(
      <MenuList
        anchor={isByKey ? target : { x, y }}
        label="菜单"
        className={className}
        options={options}
        onClose={Menu.hide}
        onPick={(option) => {
          Menu.hide();
          onPick(option);
        }}
      />,
    );
  },
  hide(): void {
    hide?.();
    hide = undefined;
  },
};
