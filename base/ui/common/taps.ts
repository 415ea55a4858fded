import type { Clock } from '../../core/common/clock';
import type { Disposable } from '../../core/common/lifecycle';

/** A finger or the mouse, in the window. */
export interface TapPlace {
  x: number;
  y: number;
}

export type TapName = 'tap' | 'dbltap' | 'sgltap';

/** A tap is this short, moves less than this (squared), and a second one so soon after it makes a double tap. */
const LONGEST = 800;
const STILL = 300;
const SECOND = 400;
/** What a listener has taken isn't a click, too. */
const TAKEN = 1000;

const isNear = (one: TapPlace | undefined, other: TapPlace) =>
  one !== undefined && (one.x - other.x) ** 2 + (one.y - other.y) ** 2 < STILL;

/** Tells presses that are taps from others. `tell` answers whether a listener has taken the tap for itself. */
export class Taps {
  private pressed: { at: TapPlace; time: number } | undefined;
  private before: TapPlace | undefined;
  private lastTap = Number.NEGATIVE_INFINITY;
  private single: Disposable | undefined;
  private taken: readonly { at: TapPlace; time: number }[] = [];

  constructor(private readonly clock: Pick<Clock, 'passed' | 'after'>) {}

  start(at: TapPlace): void {
    this.before = this.pressed?.at;
    this.pressed = { at, time: this.clock.passed() };
  }

  end(at: TapPlace, tell: (name: TapName) => boolean): void {
    const { pressed, clock, before } = this;
    const now = clock.passed();
    if (!pressed || now - pressed.time >= LONGEST || !isNear(pressed.at, at)) return;
    let isTaken = tell('tap');
    if (now - this.lastTap < SECOND && isNear(before, at)) {
      this.single?.dispose();
      isTaken = tell('dbltap') || isTaken;
    } else this.single = clock.after(SECOND, () => void tell('sgltap'));
    if (isTaken) this.taken = [...this.taken.filter(({ time }) => now - time < TAKEN), { at, time: now }];
    this.lastTap = now;
  }

  /** The click that follows a tap which a listener has taken. */
  isTaken(at: TapPlace): boolean {
    const now = this.clock.passed();
    return this.taken.some((one) => now - one.time < TAKEN && isNear(one.at, at));
  }
}
