import { autoUpdate, flip, offset, type Placement, shift, size, useFloating } from '@floating-ui/react';
import { type ComponentProps, type ReactNode, useLayoutEffect } from 'react';
import { classes } from './classes';

export interface PopupProps extends ComponentProps<'div'> {
  anchor: Element | null;
  placement?: Placement;
  /** At least as wide as the anchor. */
  fill?: boolean;
  children: ReactNode;
}

/**
 * Something small beside its anchor, above everything else and never cut off. It stays where it is in the document, so
 * that keys pressed in it reach the dialog or panel that it belongs to.
 */
export function Popup({ anchor, placement = 'bottom-start', fill, className, style, children, ...rest }: PopupProps) {
  const { refs, elements, floatingStyles } = useFloating({
    placement,
    strategy: 'fixed',
    elements: { reference: anchor },
    whileElementsMounted: autoUpdate,
    middleware: [
      offset(4),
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
  useLayoutEffect(() => elements.floating?.showPopover(), [elements.floating]);
  return (
    <div
      ref={refs.setFloating}
      popover="manual"
      className={classes('tm-popup', className)}
      style={{ ...floatingStyles, ...style }}
      {...rest}
    >
      {children}
    </div>
  );
}
