import type { Clock, Disposable } from '@ob/trade';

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
  order(kids: readonly string[]): void;
  /** Nobody wanted a new order in time, and the old ones are gone. */
  ended(kids: readonly string[]): void;
  tell(text: string): void;
}

/** Whoever has waited so long for a cancel does not expect an order any more. */
const LONGEST = 10_000;

interface Waiting {
  readonly kids: readonly string[];
  /** Enter came: the order is wanted. */
  isWanted: boolean;
  /** Why none goes out: Enter tells, also when it comes after the refusal. */
  fault: string;
  timer: Disposable;
}

export class CancelReorder {
  private waiting: Waiting | undefined;

  constructor(private readonly host: ReorderHost) {}

  /**
   * These orders are being cancelled. From now on Enter waits for them, also before the firm has answered. None: there was
   * nothing to take back, and who doesn't see that orders twice.
   */
  begin(kids: readonly string[]): void {
    this.reset();
    const patience = this.host.patience();
    if (!patience) return;
    const { clock } = this.host;
    const end = () => {
      this.reset();
      if (this.endOf(kids) === 'cancelled') this.host.ended(kids);
    };
    const timer = clock.after(patience, () => {
      const { waiting } = this;
      // the firm is slow, and may still fill them: a new order would stand beside them
      if (waiting && !waiting.fault && this.endOf(kids) === 'open') waiting.timer = clock.after(LONGEST, end);
      else end();
    });
    this.waiting = { kids, isWanted: false, fault: kids.length ? '' : '没有撤回委托，未再次下单', timer };
  }

  /** Enter would be for a cancel. */
  get isWaiting(): boolean {
    return this.waiting !== undefined;
  }

  /** The firm has refused the cancel. */
  refused(kids: readonly string[]): void {
    const { waiting } = this;
    if (!waiting || !kids.some((kid) => waiting.kids.includes(kid))) return;
    waiting.fault = '撤单未成功，未再次下单';
    this.look();
  }

  /** Who waits for an order is told that none goes out. */
  giveUp(reason: string): void {
    const isWanted = this.waiting?.isWanted;
    this.reset();
    if (isWanted) this.host.tell(reason);
  }

  /** Enter was pressed. True: the order goes out as soon as the old one is gone, and nothing else does. */
  enter(): boolean {
    const { waiting } = this;
    if (!waiting) return false;
    if (waiting.isWanted) return true;
    waiting.isWanted = true;
    waiting.timer.dispose();
    waiting.timer = this.host.clock.after(LONGEST, () => this.giveUp('撤单一直未完成，未再次下单'));
    this.look();
    return true;
  }

  /** The order is being changed: it is wanted when Enter comes again. True: somebody had waited for it. */
  hold(): boolean {
    const { waiting } = this;
    if (!waiting?.isWanted) return false;
    this.begin(waiting.kids);
    return true;
  }

  /** Orders have changed. */
  look(): void {
    const { waiting, host } = this;
    if (!waiting?.isWanted) return;
    if (waiting.fault) return this.giveUp(waiting.fault);
    const end = this.endOf(waiting.kids);
    if (end === 'open') return;
    this.reset();
    if (end === 'cancelled') host.order(waiting.kids);
    else host.tell('原委托已成交，未再次下单');
  }

  /** Together: cancelled where any of them was, and the others have ended too. */
  private endOf(kids: readonly string[]): OrderEnd {
    const ends = kids.map((kid) => this.host.endOf(kid));
    return ends.includes('open') ? 'open' : ends.includes('cancelled') ? 'cancelled' : 'filled';
  }

  /** The user does something else. */
  reset(): void {
    this.waiting?.timer.dispose();
    this.waiting = undefined;
  }
}
