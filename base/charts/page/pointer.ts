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

/** What lies over the chart has the first word. */
export interface PointerTaker {
  /** The left button goes down. Answers whether the mouse is its own until it is let go. */
  press(at: Place): boolean;
  move(at: Place): void;
  release(): void;
  /** It has something in its hand: the chart gets nothing of what the pointer does. */
  readonly isDrawing: boolean;
  /** "" where there is nothing to take hold of. */
  cursorAt(at: Place): string;
}

/** So far a hand moves that only wanted to press. */
const STILL = 3;

export function listenToPointer(surface: Surface, use: PointerUse, taker?: PointerTaker): void {
  const { root } = surface;
  let isTaken = false;
  let pressed: (Place & { button: number; isDragging: boolean }) | undefined;
  const placeOf = ({ clientX: x, clientY: y }: MouseEvent) => surface.fromWindow({ x, y });
  const release = () => {
    const ended = pressed;
    pressed = undefined;
    if (ended?.isDragging) use.drop?.(ended.button);
    return ended;
  };
  root.addEventListener('pointerdown', (event) => {
    if (!event.button && taker?.press(placeOf(event))) {
      isTaken = true;
      // it goes on beside the chart
      root.setPointerCapture(event.pointerId);
      return;
    }
    pressed = { ...placeOf(event), button: event.button, isDragging: false };
  });
  root.addEventListener('pointermove', (event) => {
    const at = placeOf(event);
    if (!pressed && taker) {
      taker.move(at);
      if (!isTaken) root.style.cursor = taker.cursorAt(at);
      if (isTaken || taker.isDrawing) return;
    }
    if (pressed?.button && use.drag) {
      pressed.isDragging ||= Math.abs(at.x - pressed.x) > STILL;
      if (pressed.isDragging) return use.drag(pressed, at);
    }
    use.move(at);
  });
  const letGo = () => {
    if (!isTaken) return false;
    isTaken = false;
    taker?.release();
    return true;
  };
  root.addEventListener('pointercancel', letGo);
  root.addEventListener('pointerup', (event) => {
    if (letGo()) return;
    const ended = release();
    if (!ended || ended.isDragging) return;
    const at = placeOf(event);
    if (ended.button === 2) use.menu(event);
    else if (!ended.button && at.x === ended.x && at.y === ended.y) use.click(at);
  });
  root.addEventListener('pointerleave', () => {
    release();
    if (!taker?.isDrawing) use.leave();
  });
  root.addEventListener('contextmenu', (event) => event.preventDefault());
}
