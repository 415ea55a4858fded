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

/** So many are seen at once, and one more when all of these stay, or somebody points at it. */
const MOST = 2;

/** What users are reminded of: a few at a time, the weightiest first, each for as long as it takes to read it. */
export class ReminderQueue<One extends Reminder> {
  private all: readonly One[] = [];
  private pointed = '';
  private readonly ends = new Map<string, Disposable>();
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;

  constructor(private readonly clock: Clock) {}

  /** In the order in which they came: what somebody is about to press keeps its place. */
  get seen(): readonly One[] {
    const sorted = [...this.all].sort((a, b) => (b.rank ?? 0) - (a.rank ?? 0));
    const [first, others] = [sorted.slice(0, MOST), sorted.slice(MOST)];
    // nothing else comes below the pointer of who is about to press one
    const held = others.find(({ id }) => id === this.pointed);
    // what nobody closes would keep the others waiting all day
    const next = held ?? (first.some(({ stays }) => stays) ? undefined : others.find(({ stays }) => stays));
    return this.all.filter((one) => first.includes(one) || one === next);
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
    if (id === this.pointed) this.pointed = '';
    this.change(this.all.filter((one) => one.id !== id));
  }

  clear(): void {
    this.pointed = '';
    this.change([]);
  }

  /** Somebody reads it, or none any more: meanwhile its time stands still. */
  point(id: string): void {
    this.pointed = id;
    this.goOn();
    this.changed.fire();
  }

  /** Only what is seen grows old. */
  private goOn(): void {
    const ageing = this.seen.filter(({ id, stays }) => stays && id !== this.pointed);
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
