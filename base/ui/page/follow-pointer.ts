import type { PointerEvent } from 'react';
import { zoomOf } from '../../core/page/root';

export interface Drag {
  /** How far it is from the press, in the element's own pixels. */
  move(x: number, y: number): void;
  end?(): void;
}

/** Follows the pointer from a press with the main button until it is let go, wherever it goes. */
export function followPointer(press: PointerEvent<HTMLElement>, drag: Drag): void {
  if (press.button) return;
  const { currentTarget: target, clientX, clientY, pointerId } = press;
  const zoom = zoomOf(target);
  const move = (event: globalThis.PointerEvent) =>
    drag.move((event.clientX - clientX) / zoom, (event.clientY - clientY) / zoom);
  target.setPointerCapture(pointerId);
  target.addEventListener('pointermove', move);
  target.addEventListener(
    'lostpointercapture',
    () => {
      target.removeEventListener('pointermove', move);
      drag.end?.();
    },
    { once: true },
  );
}
