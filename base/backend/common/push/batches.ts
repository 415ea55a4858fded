import type { Clock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import type { FromPushSide } from '../envelope';

// Messages travel to the window in batches: a page that is told of every row by itself does nothing else.

export interface PushItem extends FromPushSide {
  payload: { topic?: unknown; data?: unknown; [field: string]: unknown };
}

export type Urgency = 'front' | 'first' | 'second';

interface BatchOptions {
  /** Shortest time between two batches. */
  every: number;
  /** Before urgent items go. */
  prepare?: (items: PushItem[]) => PushItem[];
  /** Whether the others go with the urgent ones instead of waiting. */
  isFair?: () => boolean;
}

const SECOND_MS = 50;
const SECOND_COUNT = 5;
const SECOND_LATEST_MS = 150;
/** A whole day's records in one message would stop both sides for seconds. */
const ROWS_A_POST = 5000;

/**
 * What is urgent goes at once, then at most one batch in a while. The rest follows 50 ms after the last batch when there
 * is enough of it, and never waits longer than 150 ms, however many urgent batches come between.
 */
export class Batches {
  private first: PushItem[] = [];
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
    if (urgency === 'front') this.first.unshift(item);
    else this[urgency].push(item);
    this.request();
  }

  private request(): void {
    if (this.planned) return;
    const wait = this.next - this.clock.now();
    if (wait <= 0) this.flush();
    else this.planned = this.clock.after(Math.min(wait, this.options.every), () => this.flush());
  }

  private flush(): void {
    this.planned = undefined;
    this.next = this.clock.now() + this.options.every;
    const items = this.first;
    this.first = [];
    if (items.length) this.send(this.options.prepare?.(items) ?? items);
    if (this.options.isFair?.()) return this.flushSecond();
    if (!this.second.length) return;
    this.latest ??= this.clock.after(SECOND_LATEST_MS, () => this.flushSecond());
    this.wait?.dispose();
    this.wait = this.clock.after(SECOND_MS, () => {
      if (this.second.length >= SECOND_COUNT) this.flushSecond();
    });
  }

  private flushSecond(): void {
    this.wait?.dispose();
    this.latest?.dispose();
    this.latest = undefined;
    const items = this.second;
    this.second = [];
    if (items.length) this.send(items);
  }

  private send(items: PushItem[]): void {
    let buffer: PushItem[] = [];
    let rows = 0;
    for (const item of items) {
      buffer.push(item);
      rows += Array.isArray(item.payload.data) ? item.payload.data.length : 1;
      if (rows < ROWS_A_POST) continue;
      this.post({ buffer });
      buffer = [];
      rows = 0;
    }
    if (buffer.length) this.post({ buffer });
    processLog.debug('[dataHandler] post buffer, l:', items.length);
  }
}
