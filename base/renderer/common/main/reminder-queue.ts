import type { Clock } from '../../../core/common/clock';
import { type Disposable, Emitter } from '../../../core/common/lifecycle';

export interface Reminder {
  /** A new one takes the place of the one that has it. */
  readonly id: string;
  /**
   * What failed (4) goes before what is urgent (3), that before what waits for the user (2) and what he wants to be
   * reminded of (1), and these before what he only wants to hear.
   */
  readonly rank?: 1 | 2 | 3 | 4;
  /** In ms. Without it the reminder stays until somebody closes it. */
  readonly stays?: number;
}

/** So many are seen at once, and one more when all of these stay. */
const MOST = 2;
/** A pointer that rests for longer was left there: nobody is about to press. In ms. */
const RESTING = 10_000;

/** What users are reminded of: a few at a time, the weightiest first, each for as long as it takes to read it. */
export class ReminderQueue<One extends Reminder> {
  private all: readonly One[] = [];
  /** What was on screen when somebody pointed at one of them. Until he leaves it nothing of that goes. */
  private held: readonly string[] = [];
  private pointed = '';
  private resting: Disposable | undefined;
  private readonly ends = new Map<string, Disposable>();
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;

  constructor(private readonly clock: Clock) {}

  /**
   * From left to right, in the order in which they came. They stand at the right edge: what comes while somebody is about to
   * press one has to stand before those that are there, or these would move, and it would come below his pointer.
   */
  get seen(): readonly One[] {
    const sorted = [...this.all].sort((a, b) => (b.rank ?? 0) - (a.rank ?? 0));
    const [first, others] = [sorted.slice(0, MOST), sorted.slice(MOST)];
    const held = this.held.flatMap((id) => this.all.find((one) => one.id === id) ?? []);
    // what nobody closes would keep the others waiting all day
    const isFull = held.length > 0 || first.some(({ stays }) => stays);
    const next =
      others.find(({ id }) => id === this.pointed) ?? (isFull ? undefined : others.find(({ stays }) => stays));
    const isNew = (one: One) => !held.includes(one) && (first.includes(one) || one === next);
    return [...this.all.filter(isNew), ...held];
  }

  /** Somebody may be about to press one. */
  get isHeld(): boolean {
    return this.resting !== undefined;
  }

  get waiting(): number {
    return this.all.length - this.seen.length;
  }

  has(id: string): boolean {
    return this.all.some((one) => one.id === id);
  }

  show(one: One): void {
    this.stop(one.id);
    this.change(this.has(one.id) ? this.all.map((other) => (other.id === one.id ? one : other)) : [...this.all, one]);
  }

  close(id: string): void {
    // the pointer doesn't leave what is gone
    if (id === this.pointed) this.leave();
    this.change(this.all.filter((one) => one.id !== id));
  }

  clear(): void {
    this.leave();
    this.change([]);
  }

  /** Somebody reads it, or none any more: meanwhile time stands still for it, and first for all that is `drawn`. */
  point(id: string, drawn: readonly Reminder[] = this.seen): void {
    this.leave();
    if (id) {
      this.pointed = id;
      this.held = drawn.map((one) => one.id);
      this.resting = this.clock.after(RESTING, () => {
        this.resting = undefined;
        this.held = [];
        this.change(this.all);
      });
    }
    this.change(this.all);
  }

  private leave(): void {
    this.resting?.dispose();
    this.resting = undefined;
    this.pointed = '';
    this.held = [];
  }

  /** Only what is seen grows old. */
  private goOn(): void {
    const ageing = this.seen.filter(({ id, stays }) => stays && id !== this.pointed && !this.held.includes(id));
    for (const id of [...this.ends.keys()]) if (!ageing.some((one) => one.id === id)) this.stop(id);
    for (const { id, stays = 0 } of ageing) {
      if (this.ends.has(id)) continue;
      const end = this.clock.after(stays, () => this.close(id));
      this.ends.set(id, end);
    }
  }

  private stop(id: string): void {
    this.ends.get(id)?.dispose();
    this.ends.delete(id);
  }

  private change(all: readonly One[]): void {
    this.all = all;
    this.goOn();
    this.changed.fire();
  }
}
