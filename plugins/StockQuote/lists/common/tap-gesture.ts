import type { Clock, Disposable } from '@ob/trade';

// Turns presses of the mouse and touches into taps.

export interface Place {
  readonly x: number;
  readonly y: number;
}

export type TapName = 'tap' | 'dbltap' | 'sgltap';

export interface TapHost {
  readonly clock: Pick<Clock, 'passed' | 'after'>;
  /** Tells the element under the pointer. Answers whether somebody has prevented what follows by itself. */
  tell(name: TapName, target: unknown): boolean;
}

const LONGEST = 800;
/** In squared pixels. */
const FARTHEST = 300;
const DOUBLE = 400;

const isNear = (one: Place | undefined, other: Place) =>
  one !== undefined && (one.x - other.x) ** 2 + (one.y - other.y) ** 2 < FARTHEST;

export class TapGesture {
  private pressedAt = Number.NEGATIVE_INFINITY;
  private pressed: Place | undefined;
  private before: Place | undefined;
  private tappedAt = Number.NEGATIVE_INFINITY;
  private single: Disposable | undefined;

  constructor(private readonly host: TapHost) {}

  start(place: Place): void {
    this.pressedAt = this.host.clock.passed();
    this.before = this.pressed;
    this.pressed = place;
  }

  /** Answers whether the event itself is to do nothing more. */
  end(place: Place, target: unknown): boolean {
    const { clock } = this.host;
    const now = clock.passed();
    if (now - this.pressedAt >= LONGEST || !isNear(this.pressed, place)) return false;
    let isPrevented = this.host.tell('tap', target);
    if (now - this.tappedAt < DOUBLE && isNear(this.before, place)) {
      this.single?.dispose();
      isPrevented = this.host.tell('dbltap', target) || isPrevented;
    } else this.single = clock.after(DOUBLE, () => void this.host.tell('sgltap', target));
    this.tappedAt = now;
    return isPrevented;
  }
}
