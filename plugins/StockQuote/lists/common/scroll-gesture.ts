/*
 * Turns the touches of a finger into scrolling on two axes and carries the motion on after release
 * with falling speed. The calls go start, move, end; move scrolls at once and collects speeds, and
 * end hands their mean to glide, which runs frame by frame until both axes stand still. Then stop
 * waits a while before the end is announced, so touches in quick succession count as one gesture
 * with one start and one end event.
 */
import { type Clock, type Disposable, Emitter } from '@ob/trade';
import type { Place } from './tap-gesture';

// Scrolls a list with a finger, and lets it glide on when the finger leaves.

export interface ScrollGestureHost {
  readonly clock: Pick<Clock, 'passed' | 'after'>;
  /** Before the next picture is drawn. */
  nextFrame(run: () => void): Disposable;
  /** By so many pixels. Each answers whether the list can't go further that way. */
  scrollBy(distance: number): boolean;
  scrollHorizontalBy(distance: number): boolean;
}

type Axis = 'y' | 'x';
const axes: readonly Axis[] = ['y', 'x'];
const SAMPLES = 3;
/** What a glide loses of its speed, in pixels per millisecond, in one millisecond. */
const BRAKE = 1 / 100;
/** So long after it a new touch still belongs to the same gesture. */
const END = 500;

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / (values.length || 1);

export class ScrollGesture implements Disposable {
  private last: (Place & { time: number }) | undefined;
  private speeds: Record<Axis, number[]> = { x: [], y: [] };
  private isDragging = false;
  /**
   * Outlives the single touch: start leaves it alone, and it falls back only when the end is
   * announced.
   */
  private hasBegun = false;
  private gliding: Disposable | undefined;
  private ending: Disposable | undefined;
  private readonly begins = new Emitter<void>();
  private readonly ends = new Emitter<void>();
  readonly onScrollStart = this.begins.event;
  readonly onScrollEnd = this.ends.event;

  constructor(private readonly host: ScrollGestureHost) {}

  start({ x, y }: Place): void {
    // Cancels both the waiting end and the running glide, so a touch catches a moving list without
    // a second start event.
    this.ending?.dispose();
    this.gliding?.dispose();
    this.last = { x, y, time: this.host.clock.passed() };
    this.speeds = { x: [], y: [] };
    this.isDragging = true;
  }

  move({ x, y }: Place): void {
    const { last } = this;
    if (!last || !this.isDragging) return;
    if (!this.hasBegun) {
      this.hasBegun = true;
      this.begins.fire();
    }
    const time = this.host.clock.passed();
    // Last minus current, so a finger going up from 300 to 290 scrolls by 10.
    const distance = { x: last.x - x, y: last.y - y };
    this.last = { x, y, time };
    for (const axis of axes) {
      this.scroll(axis, distance[axis]);
      const speed = distance[axis] / (time - last.time);
      // Two moves in the same millisecond would divide by zero, so they scroll but leave no speed
      // behind.
      if (time > last.time && speed) this.speeds[axis] = [...this.speeds[axis], speed].slice(-SAMPLES);
    }
  }

  end(): void {
    this.isDragging = false;
    this.glide({ x: mean(this.speeds.x), y: mean(this.speeds.y) }, this.host.clock.passed());
  }

  dispose(): void {
    this.gliding?.dispose();
    this.ending?.dispose();
    this.begins.dispose();
    this.ends.dispose();
  }

  private glide(speed: Record<Axis, number>, since: number): void {
    // A tap without a move arrives here with no speed, and stop then announces nothing.
    if (!speed.x && !speed.y) return this.stop();
    this.gliding = this.host.nextFrame(() => {
      const now = this.host.clock.passed();
      const passed = now - since;
      const next = { ...speed };
      for (const axis of axes) {
        const isAtEnd = this.scroll(axis, passed * speed[axis]);
        const loss = passed * BRAKE;
        // At 1 pixel per millisecond, a frame of 16 ms scrolls 16 pixels and leaves 0.84. A speed
        // below the loss becomes 0 rather than changing its sign, and an axis at its end stops
        // while the other may go on.
        next[axis] = isAtEnd || Math.abs(speed[axis]) < loss ? 0 : speed[axis] - Math.sign(speed[axis]) * loss;
      }
      this.glide(next, now);
    });
  }

  private scroll(axis: Axis, distance: number): boolean {
    if (!distance) return false;
    return axis === 'y' ? this.host.scrollBy(distance) : this.host.scrollHorizontalBy(distance);
  }

  private stop(): void {
    if (!this.hasBegun) return;
    this.ending = this.host.clock.after(END, () => {
      this.hasBegun = false;
      this.ends.fire();
    });
  }
}
