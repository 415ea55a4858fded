import {
  CSCmd,
  type InstrumentId,
  type Level2Error,
  type OrderData,
  type OrderEle,
  type OrderPush,
  SceneType,
  SubType,
} from '@ob/quotes';
import { type Clock, processLog } from '@ob/trade';
import { type Fault, LATE } from '../faults';

/** How long a missing number may be on its way before the whole book is asked for. */
const LOSS_TIMEOUT = 5000;
/** And how long before whoever looks at the book is told. */
const TOLERANCE = 500;
/** A book that says nothing for so long is asked whether that is right. */
const QUIET = 5000;
/** Sooner when the last answer had changes that nobody had told. */
const UNTOLD = 1000;
/** An answer that isn't there by then means that the book is old, and mostly that the line is dead. */
const ANSWER = 2000;
const LAST_ANSWER = 10_000;
const LEVELS = 10;

export interface MachineHost {
  readonly clock: Clock;
  /** Gives the request's number, or nothing when the line takes none. */
  send(cmd: number, message: object): number | undefined;
  /** The time at the servers, in milliseconds since 1970. */
  serverNow(): number;
  /** When the line brought anything last, by the stopwatch. */
  lastHeard(): number;
  /** The line is of no use any more. */
  reconnect(why: string): void;
}

export interface OrderMachineEvents {
  onBook(data: OrderData, no: number): void;
  /** Nothing: the book is right again. */
  onFault(fault: Fault | undefined): void;
  /** The server tells nothing of this security. It isn't asked again on this line. */
  onRefused(error: Level2Error): void;
}

interface Asked {
  seq: number;
  at: number;
  /** The number that the book had then. */
  last: number | undefined;
  why: 'first' | 'gap' | 'quiet';
}

/**
 * The book of one security. The server tells it whole once and then what has changed, each change numbered. A number that
 * is repeated says nothing; one that is missing is waited for, and then the whole book is asked for again. `look` has to be
 * called a few times a second.
 */
export class Level2PlusOrderMachine {
  private last: number | undefined;
  private data: OrderData | undefined;
  /** Changes that came before the one that they follow. */
  private readonly ahead = new Map<number, OrderData>();
  private gapSince: number | undefined;
  private asked: Asked | undefined;
  private heard = 0;
  private patience = QUIET;
  private isOnline = false;
  private isLate = false;
  private isRefused = false;
  private fault: Fault | undefined;

  constructor(
    readonly id: InstrumentId,
    private readonly host: MachineHost,
    private readonly events: OrderMachineEvents,
  ) {}

  /** With each new line: its numbers have nothing to do with those of the last one. */
  begin(): void {
    this.last = this.data = this.gapSince = this.asked = undefined;
    this.ahead.clear();
    this.isOnline = true;
    this.isLate = this.isRefused = false;
    this.subscribe();
    this.ask('first');
  }

  /** The line is lost. */
  pause(): void {
    this.asked = this.gapSince = undefined;
    this.isOnline = false;
    this.tellFault();
  }

  end(): void {
    this.host.send(CSCmd.UNSUBSCRIBE, { id: this.id, st: SubType.ST_ORDER, scenc: SceneType.Simple });
  }

  receive(push: OrderPush, seq: number): void {
    const { host } = this;
    const answered = this.asked?.seq === seq ? this.asked : undefined;
    if (push.error) {
      if (!answered) return;
      processLog.warn('[lv2plus][sdk]', 'error:', push.error, 'code:', this.id.code);
      this.asked = undefined;
      this.isRefused = true;
      return this.events.onRefused(push.error);
    }
    if (!push.data) return;
    this.heard = host.clock.passed();
    const { no, data, isUpdate } = push;
    if (isUpdate) {
      if (this.last !== undefined && no <= this.last) {
        // no repetition, but later than what is shown: the server counts from the beginning again, as on another day
        if (data.time > (this.data?.time ?? 0) && !this.asked) this.ask('gap');
        return;
      }
      this.patience = QUIET;
      this.ahead.set(no, data);
      this.isLate = host.serverNow() - data.time > LATE;
      if (this.takeNext()) this.tell();
    } else if (answered) {
      this.asked = undefined;
      this.isLate = this.heard - answered.at > LATE;
      // changes that nobody told: the server has forgotten who follows the book
      const isUntold = answered.why === 'quiet' && no > (answered.last ?? no) && this.last === answered.last;
      this.patience = isUntold ? UNTOLD : QUIET;
      if (isUntold) this.subscribe();
      this.takeWhole(no, data);
    } else if (no > (this.last ?? 0)) this.takeWhole(no, data);
    this.tellFault();
  }

  /** Whether something is due that didn't come. */
  look(): void {
    if (!this.isOnline || this.isRefused) return;
    const { asked, gapSince, heard, host } = this;
    const now = host.clock.passed();
    if (asked) {
      const wait = now - asked.at;
      const isDead = asked.why === 'gap' || host.lastHeard() <= asked.at;
      if (this.isOverdue(now) && (wait >= LAST_ANSWER || (isDead && asked.why !== 'first'))) {
        return host.reconnect(`${this.id.code} 没有应答`);
      }
      // it was lost, but the book goes on
      if (wait >= ANSWER && this.last !== asked.last) this.asked = undefined;
    } else if (gapSince !== undefined && now - gapSince >= LOSS_TIMEOUT) {
      const waitingNos = [...this.ahead.keys()];
      processLog.warn(
        '[lv2plus][sdk]',
        '可能丢包了，重新订阅',
        'preNO:',
        this.last,
        'waitingNos:',
        waitingNos,
        this.id,
      );
      this.subscribe();
      this.ask('gap');
    } else if (now - heard >= this.patience) this.ask('quiet');
    this.tellFault();
  }

  /** Finds out whether the line still lives. */
  probe(): void {
    if (this.isOnline && !this.isRefused && !this.asked) this.ask('quiet');
  }

  private isOverdue(now: number): boolean {
    return this.asked !== undefined && now - this.asked.at >= ANSWER && this.last === this.asked.last;
  }

  private tellFault(): void {
    const fault = this.currentFault();
    if (fault === this.fault) return;
    this.fault = fault;
    this.events.onFault(fault);
  }

  private currentFault(): Fault | undefined {
    const now = this.host.clock.passed();
    if (!this.isOnline) return 'offline';
    // what was wrong before is so until the whole book is there
    if (this.last === undefined) return this.fault;
    if (this.isOverdue(now)) return 'silent';
    if (this.gapSince !== undefined && now - this.gapSince >= TOLERANCE) return 'incomplete';
    return this.isLate ? 'late' : undefined;
  }

  private subscribe(): void {
    this.host.send(CSCmd.SUBSCRIBE, { id: this.id, st: SubType.ST_ORDER, scenc: SceneType.Simple });
  }

  private ask(why: Asked['why']): void {
    const request = { id: this.id, st: SubType.ST_ORDER, scenc: SceneType.Simple, size: LEVELS };
    const seq = this.host.send(CSCmd.ORDER_REQ, request);
    if (seq !== undefined) this.asked = { seq, at: this.host.clock.passed(), last: this.last, why };
  }

  private takeWhole(no: number, data: OrderData): void {
    const isNews = no !== this.last || this.fault !== undefined;
    if (no < (this.last ?? 0)) this.ahead.clear();
    this.last = no;
    this.data = data;
    for (const known of this.ahead.keys()) if (known <= no) this.ahead.delete(known);
    this.takeNext();
    if (isNews) this.tell();
  }

  /** Changes in their order, as far as there are any. */
  private takeNext(): boolean {
    let hasChanged = false;
    while (this.last !== undefined && this.data) {
      const next = this.ahead.get(this.last + 1);
      if (!next) break;
      this.ahead.delete(++this.last);
      this.data = {
        ...next,
        askOrders: merged(this.data.askOrders, next.askOrders, (some, other) => some.price - other.price),
        bidOrders: merged(this.data.bidOrders, next.bidOrders, (some, other) => other.price - some.price),
      };
      hasChanged = true;
    }
    // before the first whole book nothing is missing
    if (!this.ahead.size || this.last === undefined) this.gapSince = undefined;
    else this.gapSince ??= this.host.clock.passed();
    return hasChanged;
  }

  /** First that it is right again, then the book. */
  private tell(): void {
    this.tellFault();
    if (this.data && this.last !== undefined) this.events.onBook(this.data, this.last);
  }
}

function merged(
  levels: readonly OrderEle[],
  changes: readonly OrderEle[],
  order: (some: OrderEle, other: OrderEle) => number,
): OrderEle[] {
  if (!changes.length) return [...levels];
  const changed = new Set(changes.map(({ price }) => price));
  const kept = levels.filter(({ price }) => !changed.has(price));
  return [...kept, ...changes.filter(({ volume }) => volume > 0)].sort(order);
}
