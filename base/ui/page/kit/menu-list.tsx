/*
 * Draws a menu in which the focused line is the marked one, so that keys and pointer share the
 * browser's focus instead of an index. A line with children renders the same component again
 * inside the menu's own element. That nesting lets focus move into a submenu without closing its
 * parent. A choice at any depth goes straight to the caller's onPick, while closing a submenu only
 * clears the state of the menu above it.
 */
import type { Placement } from '@floating-ui/react';
import { type CSSProperties, Fragment, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { classes } from './classes';
import { Floating, type Point } from './floating';
import { Icon } from './icons';

export interface MenuOption {
  title: string;
  /** The key that does the same, or what else is to be known of it. */
  detail?: string;
  checked?: boolean;
  disabled?: boolean;
  style?: CSSProperties;
  /**
   * Typed as this, so that options with fields of their own keep them at every depth.
   */
  children?: readonly MenuEntry<this>[];
}

export const menuSeparator = '__seperator__';
export type MenuEntry<T = MenuOption> = T | typeof menuSeparator;

export interface MenuListProps<T extends MenuOption> {
  anchor: Element | Point;
  placement?: Placement;
  label: string;
  className?: string | undefined;
  options: readonly MenuEntry<T>[];
  /**
   * A choice doesn't call onClose, so the owner takes the menu away here too.
   */
  onPick(option: T): void;
  /** It was left without a choice. */
  onClose(): void;
}

/** Choices beside their anchor for as long as it is rendered. It has the keyboard to itself and gives it back. */
export function MenuList<T extends MenuOption>(props: MenuListProps<T>) {
  const { anchor, placement, label, className, options, onPick, onClose } = props;
  const box = useRef<HTMLDivElement>(null);
  // Compared by identity: if the owner passes newly made option objects while a submenu is open,
  // the submenu goes.
  const [open, setOpen] = useState<{ option: T; line: Element }>();

  useLayoutEffect(() => {
    const before = document.activeElement as HTMLElement | null;
    const list = box.current;
    linesOf(list)[0]?.focus({ preventScroll: true });
    return () => {
      // Only while the focus is still inside; a click elsewhere has already moved it, and it must
      // stay there.
      if (list?.contains(document.activeElement)) before?.focus();
    };
  }, []);

  const choose = (option: T, line: Element) => {
    // Disabled lines are only aria-disabled, so they still take focus and clicks.
    if (option.disabled) return;
    if (option.children?.length) setOpen({ option, line });
    else onPick(option);
  };

  function press(event: KeyboardEvent): void {
    // Or the menu above a submenu would act on the same key.
    event.stopPropagation();
    const lines = linesOf(box.current);
    const at = lines.indexOf(document.activeElement as HTMLElement);
    const keys: Record<string, () => void> = {
      // Both arrows go round: of 3 lines, down from 2 gives 3 % 3 = 0, and up from 0 gives at(-1),
      // the last.
      ArrowDown: () => lines[(at + 1) % lines.length]?.focus(),
      ArrowUp: () => lines.at(at - 1)?.focus(),
      Home: () => lines[0]?.focus(),
      End: () => lines.at(-1)?.focus(),
      ArrowRight: () => lines[at]?.ariaHasPopup && lines[at].click(),
      ArrowLeft: () => placement?.startsWith('right') && onClose(),
      Escape: onClose,
      Tab: onClose,
    };
    // An Enter still held from opening the menu would otherwise click its first line. A fresh
    // Enter isn't in keys and keeps the button's own click.
    const isHeld = event.key === 'Enter' && event.repeat;
    if (!isHeld && !Object.hasOwn(keys, event.key)) return;
    event.preventDefault();
    if (!isHeld) keys[event.key]?.();
  }

  return (
    <Floating anchor={anchor} placement={placement} className={classes('tm-menu', className)} onKeyDown={press}>
      <div
        ref={box}
        role="menu"
        aria-label={label}
        onBlur={({ currentTarget, relatedTarget }) => !currentTarget.contains(relatedTarget) && onClose()}
      >
        {options.map((option, index) =>
          option === menuSeparator ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: lines have no names and don't move
            <hr key={index} />
          ) : (
            <Fragment key={option.title}>
              <button
                type="button"
                role="menuitem"
                tabIndex={-1}
                aria-disabled={option.disabled}
                aria-haspopup={option.children?.length ? 'menu' : undefined}
                aria-expanded={option.children?.length ? open?.option === option : undefined}
                style={option.style}
                onPointerMove={({ currentTarget }) => {
                  // The line of the open submenu is left out, or crossing it would pull the focus
                  // out of that submenu.
                  if (document.activeElement !== currentTarget && open?.option !== option) currentTarget.focus();
                  if (open && open.option !== option) setOpen(undefined);
                }}
                onClick={({ currentTarget }) => choose(option, currentTarget)}
              >
                <span className="mark">{option.checked && <Icon name="check" size={12} />}</span>
                <span className="label">{option.title}</span>
                {option.detail && <span className="detail">{option.detail}</span>}
                {option.children?.length && <span className="detail">▸</span>}
              </button>
              {open?.option === option && (
                <MenuList
                  anchor={open.line}
                  placement="right-start"
                  label={option.title}
                  options={(option.children ?? []) as MenuEntry<T>[]}
                  onPick={onPick}
                  onClose={() => setOpen(undefined)}
                />
              )}
            </Fragment>
          ),
        )}
      </div>
    </Floating>
  );
}

/** Not those of a menu that is open in it. */
function linesOf(list: HTMLElement | null): HTMLElement[] {
  return [...(list?.querySelectorAll<HTMLElement>(':scope > [role=menuitem]') ?? [])];
}
