import { add, type Clock, type Disposable, PBDicts as F, numberOf, READING, sub, type TradeRow } from '@ob/trade';

// A cancel and Enter are two keys for a new order: it goes out when the old one is really taken back, once, and not at all
// when that was filled instead.

/** What an order has come to. */
export type OrderEnd = 'open' | 'cancelled' | 'filled';

export interface ReorderHost {
  readonly clock: Clock;
  /** Milliseconds in which Enter counts after a cancel; 0 for never. */
  patience(): number;
  endOf(kid: string): OrderEnd;
  /** Places the new order: these are gone. */
  order(old: OldOrders): void;
  /** Nobody wanted a new order in time, and the old ones are gone. */
  ended(old: OldOrders): void;
  tell(text: string): void;
}

/** Whoever has waited so long for a cancel does not expect an order any more. */
const LONGEST = 10_000;

/** What is being taken back. */
export interface OldOrders {
  readonly kids: readonly string[];
  /** The order in the form had gone out: Enter is for that one once more, or for none. */
  readonly isAgain: boolean;
}

interface Waiting {
  old: OldOrders;
  /** Others like it that were asked to be taken back: these have to be gone, too. */
  readonly others: readonly string[];
  /** Enter came: the order is wanted. */
  isWanted: boolean;
  /** Why none goes out: Enter tells, also when it comes after the refusal. */
  fault: string;
  timer: Disposable;
}

/**
 * What instructions were for, and how much of that wasn't matched. Their orders don't say it: what was chased was ordered
 * several times.
 */
export function restOf(
  instrs: readonly TradeRow[],
  ordersOf: (instr: TradeRow) => readonly TradeRow[],
): { instructed: number; left: number } {
  const sum = (rows: readonly TradeRow[], field: string) => add(0, ...rows.map((row) => numberOf(row[field]) || 0));
  const instructed = sum(instrs, F.FN_INSTRQTY);
  const orders = instrs.flatMap(ordersOf);
  const matched = sub(sum(orders, F.FN_ORDERQTY), sum(orders, F.FN_CANCELQTY));
  return { instructed, left: sub(instructed, matched) };
}

export class CancelReorder {
  private waiting: Waiting | undefined;
  /** Since when an order has waited for these: who has read that, and wants one all the same, has it beside them. */
  private readonly waitedFor = new Map<string, number>();

  constructor(private readonly host: ReorderHost) {}

  /**
   * A cancel key has come for these orders. From now on Enter waits for them, also before the firm has answered. None: there
   * was nothing to take back, and who doesn't see that orders twice. Who cancels all names none: Enter is for nothing then.
   */
  begin(old?: OldOrders): void {
    this.reset();
    // who asks for these once more hasn't read what becomes of that
    if (old) for (const kid of old.kids) this.waitedFor.delete(kid);
    else this.waitedFor.clear();
    if (!old || !this.isUsed) return;
    const { kids } = old;
    const { clock } = this.host;
    const end = () => {
      this.reset();
      if (this.endOf(old) === 'cancelled') this.host.ended(old);
    };
    const timer = clock.after(this.host.patience(), () => {
      const { waiting } = this;
      // the firm is slow, and may still fill them: a new order would stand beside them
      if (waiting && !waiting.fault && this.endOf(old) === 'open') waiting.timer = clock.after(LONGEST, end);
      else end();
    });
    this.waiting = { old, others: [], isWanted: false, fault: kids.length ? '' : '没有撤回委托，未再次下单', timer };
  }

  /**
   * These have been asked to be taken back, by whatever key or list, and are open until the firm says what became of them.
   * True: the order that is wanted now waits for that.
   */
  waitFor(kids: readonly string[]): boolean {
    const left = this.unread(kids);
    if (left.length) this.want({ kids: left, isAgain: false });
    return left.length > 0;
  }

  /** Without those of which he has read that an order waits for them. */
  private unread(kids: readonly string[]): readonly string[] {
    const readBy = this.host.clock.passed() - READING;
    return kids.filter((kid) => (this.waitedFor.get(kid) ?? Number.POSITIVE_INFINITY) > readBy);
  }

  /** Its user hasn't set that no order waits for a cancel. */
  get isUsed(): boolean {
    return this.host.patience() > 0;
  }

  /** Enter would be for a cancel. */
  get isWaiting(): boolean {
    return this.waiting !== undefined;
  }

  /** The cancel before has found some. */
  get hasOld(): boolean {
    return Boolean(this.waiting?.old.kids.length);
  }

  /** An order goes out as soon as the old ones are gone. */
  get isWanted(): boolean {
    return this.waiting?.isWanted === true;
  }

  get isAgain(): boolean {
    return this.waiting?.old.isAgain === true;
  }

  /** Enter is for an order of its own, whatever had gone out. */
  beginAnew(): void {
    const { waiting } = this;
    if (waiting) waiting.old = { ...waiting.old, isAgain: false };
  }

  /** The firm has refused the cancel. */
  refused(kids: readonly string[]): void {
    const { waiting } = this;
    if (!waiting || !kids.some((kid) => [...waiting.old.kids, ...waiting.others].includes(kid))) return;
    waiting.fault = '撤单未成功，未再次下单';
    this.look();
  }

  /** Who waits for an order is told that none goes out. */
  giveUp(reason: string): void {
    const { isWanted } = this;
    this.reset();
    if (isWanted) this.host.tell(reason);
  }

  /**
   * Enter was pressed. True: the order goes out as soon as the old one is gone, and nothing else does. `asked`: what else is to be
   * taken back.
   */
  enter(asked: readonly string[]): boolean {
    const { waiting } = this;
    if (!waiting) return false;
    const { old, fault, isWanted } = waiting;
    if (!isWanted) this.want(old, fault, this.unread(asked.filter((kid) => !old.kids.includes(kid))));
    return true;
  }

  private want(old: OldOrders, fault = '', others: readonly string[] = []): void {
    const { host, waitedFor } = this;
    const { clock } = host;
    this.reset();
    const timer = clock.after(LONGEST, () => this.giveUp('撤单一直未完成，未再次下单'));
    this.waiting = { old, others, isWanted: true, fault, timer };
    for (const kid of [...old.kids, ...others]) waitedFor.set(kid, waitedFor.get(kid) ?? clock.passed());
    this.look();
    if (this.isWanted) host.tell('撤单完成后自动下单；不再等待请重按买入或卖出键，再按回车');
  }

  /** The order is being changed: it is wanted when Enter comes again. True: somebody had waited for it. */
  hold(): boolean {
    const { waiting } = this;
    if (!waiting?.isWanted) return false;
    this.begin(waiting.old);
    return true;
  }

  /** Orders have changed. */
  look(): void {
    const { waiting, host } = this;
    if (!waiting?.isWanted) return;
    if (waiting.fault) return this.giveUp(waiting.fault);
    const end = this.endOf(waiting.old, waiting.others);
    if (end === 'open') return;
    this.reset();
    if (end === 'cancelled') host.order(waiting.old);
    else host.tell('原委托已成交，未再次下单');
  }

  /**
   * Together, when all have ended. The same order once more is for what was cancelled of them; whoever has made up another one
   * didn't know that any of them would be filled.
   */
  private endOf({ kids, isAgain }: OldOrders, others: readonly string[] = []): OrderEnd {
    const ends = kids.map((kid) => this.host.endOf(kid));
    const all = [...ends, ...others.map((kid) => this.host.endOf(kid))];
    if (all.includes('open')) return 'open';
    return ends.includes('cancelled') && (isAgain || !all.includes('filled')) ? 'cancelled' : 'filled';
  }

  /** The user does something else. */
  reset(): void {
    this.waiting?.timer.dispose();
    this.waiting = undefined;
  }
}
