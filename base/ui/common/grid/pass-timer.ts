import type { Clock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import type { Frames } from './types';

/** After a pass the page is left alone for this many times what it took: passes get a fifth of the time at most. */
const REST = 4;
/** Milliseconds. A list is never older than this because of its own cost. */
const LONGEST_REST = 1000;
/** A frame that is later than this doesn't come: the page isn't painted. */
const LATE = 200;

/** When the next pass runs. */
export class PassTimer implements Disposable {
  private frame: Disposable | undefined;
  private rest: Disposable | undefined;
  private asked = 0;
  private cost = 0;
  private restUntil = 0;

  constructor(
    private readonly run: () => void,
    private readonly frames: Frames,
    private readonly clock: Clock,
  ) {}

  get isSet(): boolean {
    return this.frame !== undefined || this.rest !== undefined;
  }

  /** The page was to be painted long ago. Nobody sees it. */
  get isLate(): boolean {
    return this.frame !== undefined && this.clock.passed() - this.asked > LATE;
  }

  /** For what the user did: with the next frame. */
  now(): void {
    this.rest?.dispose();
    this.rest = undefined;
    if (this.frame) return;
    this.asked = this.clock.passed();
    this.frame = this.frames.next(() => {
      this.frame = undefined;
      this.run();
    });
  }

  /** For what came by itself: when the last pass allows. */
  soon(): void {
    if (this.isSet) return;
    const wait = Math.min(this.restUntil - this.clock.passed(), LONGEST_REST);
    if (wait <= 0) this.now();
    else this.rest = this.clock.after(wait, () => this.now());
  }

  /** Counts what a part of a pass takes. */
  measure(part: () => void): void {
    const start = this.clock.passed();
    try {
      part();
    } finally {
      this.cost += Math.max(0, this.clock.passed() - start);
    }
  }

  passed(): void {
    this.restUntil = this.clock.passed() + Math.min(this.cost * REST, LONGEST_REST);
    this.cost = 0;
  }

  dispose(): void {
    this.frame?.dispose();
    this.rest?.dispose();
    this.frame = this.rest = undefined;
  }
}
