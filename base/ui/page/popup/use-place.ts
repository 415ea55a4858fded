import { type CSSProperties, type PointerEvent, type RefObject, useEffect, useState } from 'react';
import { zoomOf } from '../../../core/page/root';
import { followPointer } from '../follow-pointer';

export interface PlaceOptions {
  /** By its title, unless this is false. */
  draggable?: boolean;
  resizable?: { defaultSize?: { width?: number; height?: number }; minWidth?: number; minHeight?: number };
  /** How far from the middle it opens. */
  offsetX?: number;
  offsetY?: number;
  /** Instead of the middle: where its corner stands to begin with, in the window's pixels. */
  at?: { readonly x: number; readonly y: number };
}

/** Where a dialog stands and how large it is: it begins in the middle, and never leaves the window. */
export function usePlace(dialog: RefObject<HTMLElement | null>, options: PlaceOptions) {
  const { draggable = true, resizable, offsetX = 0, offsetY = 0, at } = options;
  const [shift, setShift] = useState(() => {
    const zoom = zoomOf(document.documentElement);
    return at ? { x: at.x / zoom, y: at.y / zoom } : { x: offsetX, y: offsetY };
  });
  const [size, setSize] = useState<{ width?: number; height?: number }>(resizable?.defaultSize ?? {});

  useEffect(() => {
    const stayInside = () => {
      const move = moving(dialog.current);
      setShift(({ x, y }) => move(x, y, 0, 0));
    };
    stayInside();
    addEventListener('resize', stayInside);
    return () => removeEventListener('resize', stayInside);
  }, [dialog]);

  function drag(press: PointerEvent<HTMLElement>): void {
    // what stands in the title is used, not dragged
    if ((press.target as Element).closest('button, input, select, a, label')) return;
    const move = moving(dialog.current);
    followPointer(press, { move: (x, y) => setShift(move(shift.x, shift.y, x, y)) });
  }

  function resize(press: PointerEvent<HTMLElement>): void {
    const { left, top, width, height, roomX, roomY } = boxOf(dialog.current);
    const { minWidth = 240, minHeight = 120 } = resizable ?? {};
    followPointer(press, {
      move(x, y) {
        const next = {
          width: between(minWidth, width + x, roomX - left),
          height: between(minHeight, height + y, roomY - top),
        };
        setSize(next);
        // it grows from its middle: so the corner stays under the pointer
        if (!at) setShift({ x: shift.x + (next.width - width) / 2, y: shift.y + (next.height - height) / 2 });
      },
    });
  }

  // not "translate": what lies over the whole window may be drawn inside the dialog, and would then lie over that alone
  const { x, y } = shift;
  const inset = at ? `${y}px auto auto ${x}px` : `${y}px ${-x}px ${-y}px ${x}px`;
  const style: CSSProperties = { ...size, inset, ...(at && { margin: 0 }) };
  return { style, isDraggable: draggable, drag: draggable ? drag : undefined, resize };
}

function moving(dialog: HTMLElement | null) {
  const { left, top, width, height, roomX, roomY } = boxOf(dialog);
  return (x: number, y: number, byX: number, byY: number) => ({
    x: x + between(-left, byX, roomX - left - width),
    y: y + between(-top, byY, roomY - top - height),
  });
}

/** In the dialog's own pixels, like the window around it. */
function boxOf(dialog: HTMLElement | null) {
  const zoom = dialog ? zoomOf(dialog) : 1;
  const { left, top, width, height } = dialog?.getBoundingClientRect() ?? new DOMRect();
  return {
    left: left / zoom,
    top: top / zoom,
    width: width / zoom,
    height: height / zoom,
    roomX: innerWidth / zoom,
    roomY: innerHeight / zoom,
  };
}

/** The lowest wins when there is no room. */
function between(lowest: number, value: number, highest: number): number {
  return Math.max(lowest, Math.min(value, highest));
}
