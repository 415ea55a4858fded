import { autoUpdate, flip, offset, type Placement, shift, size, useFloating } from '@floating-ui/react';
import { type ComponentProps, type ReactNode, useCallback, useLayoutEffect } from 'react';
import { classes } from './classes';

/** Where the mouse was, in the window. */
export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface FloatingProps extends ComponentProps<'div'> {
  anchor: Element | Point | null;
  placement?: Placement;
  /** At least as wide as the anchor. */
  fill?: boolean;
  children: ReactNode;
}

/**
 * Something small beside its anchor, above everything else and never cut off. It stays where it is in the document, so
 * that keys pressed in it reach the dialog or panel that it belongs to.
 */
export function Floating({
  anchor,
  placement = 'bottom-start',
  fill,
  className,
  style,
  children,
  ...rest
}: FloatingProps) {
  const element = anchor instanceof Element ? anchor : null;
  const { refs, floatingStyles } = useFloating({
    placement,
    strategy: 'fixed',
    elements: { reference: element },
    whileElementsMounted: autoUpdate,
    middleware: [
      offset(element ? 4 : 0),
      flip({ padding: 4 }),
      shift({ padding: 4 }),
      size({
        padding: 4,
        apply({ availableHeight, rects, elements: { floating } }) {
          floating.style.maxHeight = `${Math.max(60, availableHeight)}px`;
          if (fill) floating.style.minWidth = `${rects.reference.width}px`;
        },
      }),
    ],
  });
  const { setFloating, setPositionReference } = refs;
  const { x, y } = element || !anchor ? {} : (anchor as Point);
  useLayoutEffect(() => {
    if (x !== undefined) setPositionReference({ getBoundingClientRect: () => new DOMRect(x, y) });
  }, [x, y, setPositionReference]);
  const show = useCallback(
    (box: HTMLDivElement | null) => {
      // at once, so that whoever draws it can focus what is in it
      box?.showPopover();
      setFloating(box);
    },
    [setFloating],
  );
  return (
    <div
      ref={show}
      popover="manual"
      className={classes('tm-floating', className)}
      style={{ ...floatingStyles, ...style }}
      {...rest}
    >
      {children}
    </div>
  );
}
