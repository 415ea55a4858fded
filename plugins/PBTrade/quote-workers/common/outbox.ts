import type { Clock, Packed, Port } from '@ob/trade';

export interface OutboxHost {
  readonly clock: Clock;
  /** Data in the form that ports carry fastest. */
  pack(messages: readonly object[]): Packed;
}

/** Makes one payload of two, when only the latest state counts. */
export type Latest = (before: object, now: object) => object;

/**
 * What is said in one go travels as one message, and never more than one for each picture that the window draws. However
 * many states of one thing arrive meanwhile, it gets the latest.
 */
export class Outbox {
  private waiting = new Map<string, { type: string; payload?: object }>();
  private sent = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly host: OutboxHost,
    private readonly ports: readonly Port[],
    private readonly delay: number,
  ) {}

  post(type: string, payload?: object, latest?: Latest): void {
    const isFirst = !this.waiting.size;
    const key = latest ? type : `${type} ${this.waiting.size}`;
    const before = this.waiting.get(key)?.payload;
    this.waiting.set(key, { type, payload: payload && before && latest ? latest(before, payload) : payload });
    if (!isFirst) return;
    const wait = this.sent + this.delay - this.host.clock.passed();
    if (wait > 0) this.host.clock.after(wait, () => this.send());
    else queueMicrotask(() => this.send());
  }

  private send(): void {
    this.sent = this.host.clock.passed();
    const messages = [...this.waiting.values()];
    // first: what can't be packed must not keep back all that follows
    this.waiting.clear();
    const packed = this.host.pack(messages);
    for (const port of this.ports) port.postMessage(packed);
  }
}

/** How long a picture stands. */
export const PICTURE = 16;
