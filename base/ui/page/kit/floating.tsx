import { arrow, autoUpdate, flip, offset, type Placement, shift, size, useFloating } from '@floating-ui/react';
import { type ComponentProps, type ReactNode, useCallback, useLayoutEffect, useRef } from 'react';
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
  /** How far it stands from its anchor, and how far it is moved along it. */
  gap?: number | undefined;
  shiftBy?: number | undefined;
  /** Points at its anchor. */
  hasArrow?: boolean | undefined;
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
  gap,
  shiftBy = 0,
  hasArrow,
  className,
  style,
  children,
  ...rest
}: FloatingProps) {
  const element = anchor instanceof Element ? anchor : null;
  const tip = useRef<HTMLElement>(null);
  const {
    refs,
    floatingStyles,
    middlewareData,
    placement: found,
  } = useFloating({
    placement,
    strategy: 'fixed',
    elements: { reference: element },
    whileElementsMounted: autoUpdate,
    middleware: [
      offset({ mainAxis: gap ?? (hasArrow ? 8 : element ? 4 : 0), crossAxis: shiftBy }),
      flip({ padding: 4 }),
      shift({ padding: 4 }),
      size({
        padding: 4,
        apply({ availableHeight, rects, elements: { floating } }) {
          floating.style.maxHeight = `${Math.max(60, availableHeight)}px`;
          if (fill) floating.style.minWidth = `${rects.reference.width}px`;
        },
      }),
      hasArrow && arrow({ element: tip, padding: 6 }),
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
      {hasArrow && (
        <i
          ref={tip}
          className={`arrow ${found.split('-')[0]}`}
          style={{ left: middlewareData.arrow?.x, top: middlewareData.arrow?.y }}
        />
      )}
    </div>
  );
}
