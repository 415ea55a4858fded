import type { Surface } from './surface';

export interface Place {
  x: number;
  y: number;
}

/** What charts do with the mouse. Places are those on the surface. */
export interface PointerUse {
  /** The left button was let go where it was pressed. */
  click(at: Place): void;
  move(at: Place): void;
  leave(): void;
  /** The menu of what is under the pointer. */
  menu(event: MouseEvent): void;
  /** With another button than the left one. */
  drag?(from: Place, to: Place): void;
  drop?(button: number): void;
}

/** So far a hand moves that only wanted to press. */
const STILL = 3;

export function listenToPointer(surface: Surface, use: PointerUse): void {
  const { root } = surface;
  let pressed: (Place & { button: number; isDragging: boolean }) | undefined;
  const placeOf = ({ clientX: x, clientY: y }: MouseEvent) => surface.fromWindow({ x, y });
  const release = () => {
    const ended = pressed;
    pressed = undefined;
    if (ended?.isDragging) use.drop?.(ended.button);
    return ended;
  };
  root.addEventListener('pointerdown', (event) => {
    pressed = { ...placeOf(event), button: event.button, isDragging: false };
  });
  root.addEventListener('pointermove', (event) => {
    const at = placeOf(event);
    if (pressed?.button && use.drag) {
      pressed.isDragging ||= Math.abs(at.x - pressed.x) > STILL;
      if (pressed.isDragging) return use.drag(pressed, at);
    }
    use.move(at);
  });
  root.addEventListener('pointerup', (event) => {
    const ended = release();
    if (!ended || ended.isDragging) return;
    const at = placeOf(event);
    if (ended.button === 2) use.menu(event);
    else if (!ended.button && at.x === ended.x && at.y === ended.y) use.click(at);
  });
  root.addEventListener('pointerleave', () => {
    release();
    use.leave();
  });
  root.addEventListener('contextmenu', (event) => event.preventDefault());
}
