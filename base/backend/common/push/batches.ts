import type { Clock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import { type FromPushSide, RECORDS_COMPLETE } from '../envelope';

// Messages travel to the window in batches: a page that is told of every row by itself does nothing else.

export interface PushItem extends FromPushSide {
  /** When the receive process sent it, in milliseconds since 1970. */
  recvToTradeSendTime?: number;
  payload: { topic?: unknown; data?: unknown; [field: string]: unknown };
}

export type Urgency = 'front' | 'first' | 'second';

interface BatchOptions {
  /** Shortest time between two batches. */
  every: number;
  /** What is left of the urgent items of that time. */
  reduce?: (items: PushItem[]) => PushItem[];
  /** Whether the others go with the urgent ones instead of waiting. */
  isFair?: () => boolean;
}

const SECOND_MS = 50;
const SECOND_COUNT = 5;
const SECOND_LATEST_MS = 150;
/** A message of about this many rows is full and goes at once: rows that are kept for long cost V8 several times as much. */
const FULL = 50;

/**
 * What is urgent goes at once, then in one batch at a time, with a pause between. The rest follows 50 ms after the last
 * batch when there is enough of it, and never waits longer than 150 ms, however many urgent batches come between.
 */
export class Batches {
  private first: PushItem[] = [];
  private rows = 0;
  private second: PushItem[] = [];
  private next = Number.NEGATIVE_INFINITY;
  private planned: Disposable | undefined;
  private wait: Disposable | undefined;
  private latest: Disposable | undefined;

  constructor(
    private readonly clock: Clock,
    private readonly post: (batch: { buffer: PushItem[] }) => void,
    private readonly options: BatchOptions,
  ) {}

  add(item: PushItem, urgency: Urgency): void {
    if (urgency === 'second') this.second.push(item);
    else {
      if (urgency === 'front') this.first.unshift(item);
      else this.first.push(item);
      this.rows += rowsOf(item);
      if (this.rows >= FULL && !this.options.reduce) this.sendFirst();
    }
    this.request();
  }

  sendAll(): void {
    this.sendFirst();
    this.sendSecond();
  }

  private request(): void {
    if (this.planned) return;
    const wait = this.next - this.clock.passed();
    if (wait <= 0) this.flush();
    else this.planned = this.clock.after(Math.min(wait, this.options.every), () => this.flush());
  }

  private flush(): void {
    this.planned = undefined;
    this.next = this.clock.passed() + this.options.every;
    this.sendFirst();
    if (this.options.isFair?.()) return this.sendSecond();
    if (!this.second.length) return;
    this.latest ??= this.clock.after(SECOND_LATEST_MS, () => this.sendSecond());
    this.wait?.dispose();
    this.wait = this.clock.after(SECOND_MS, () => {
      if (this.second.length >= SECOND_COUNT) this.sendSecond();
    });
  }

  private sendFirst(): void {
    const items = this.first;
    this.first = [];
    this.rows = 0;
    this.send(this.options.reduce?.(items) ?? items);
  }

  private sendSecond(): void {
    this.wait?.dispose();
    this.latest?.dispose();
    this.latest = undefined;
    const items = this.second;
    // the window has all records when it hears so
    if (items.some(({ payload }) => payload.topic === RECORDS_COMPLETE)) this.sendFirst();
    this.second = [];
    this.send(items);
  }

  private send(items: readonly PushItem[]): void {
    let buffer: PushItem[] = [];
    let rows = 0;
    for (const item of items) {
      buffer.push(item);
      rows += rowsOf(item);
      if (rows < FULL) continue;
      this.post({ buffer });
      buffer = [];
      rows = 0;
    }
    if (buffer.length) this.post({ buffer });
  }
}

function rowsOf({ payload }: PushItem): number {
  return Array.isArray(payload.data) ? payload.data.length : 1;
}
