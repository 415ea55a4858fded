import { type Clock, PBDicts as F, inTheEnd, READING, type RowOutcome, type TradeRow, textOf } from '@ob/trade';
import type { Unsettled } from '../../rules/common/unsettled';

/** Orders that this terminal has asked to be taken back, and that are still open. */
export interface LeavingOrders {
  /** The firm hasn't said what becomes of them. */
  readonly asked: readonly TradeRow[];
  /** It has refused that, and nobody has read it yet. */
  readonly refused: readonly TradeRow[];
}

interface Asked {
  /** How often an exchange had refused that before. */
  readonly failures: number;
  refusedAt?: number;
}

/**
 * The keys of what this terminal has asked to be taken back, whatever list or key wanted that: instructions, and orders by
 * themselves. They are open until the firm or an exchange refuses, or a push shows what became of them.
 */
export class AskedCancels {
  private readonly keys = new Map<string, Asked>();

  /** `failuresOf`: how often its exchange has refused to take something back, after the firm had said yes. */
  constructor(
    private readonly clock: Pick<Clock, 'passed'>,
    private readonly failuresOf: (key: string) => number,
    private readonly unanswered?: Pick<Unsettled, 'sending' | 'answered'>,
  ) {}

  follow(rows: readonly TradeRow[], outcomes: Promise<readonly RowOutcome[]>): void {
    const followed = new Map<string, Asked>();
    const sending = this.unanswered?.sending(rows);
    for (const row of rows) {
      const key = textOf(row[F.FN_KID]);
      const one: Asked = { failures: this.failuresOf(key) };
      followed.set(key, one);
      this.keys.set(key, one);
    }
    const hear = (outcome: RowOutcome) => {
      const { row, state } = outcome;
      const key = textOf(row[F.FN_KID]);
      // who has heard of it needs no word on the next page
      this.unanswered?.answered([state === 'kept' ? { ...outcome, state: 'refused' } : outcome], sending);
      const one = followed.get(key);
      // it was asked once more since: a late answer to the first time says nothing of that
      if (!one || this.keys.get(key) !== one) return;
      if (state === 'kept') this.keys.delete(key);
      else if (state === 'refused') one.refusedAt = this.clock.passed();
    };
    outcomes.then(
      (all) => {
        for (const outcome of all) void inTheEnd(outcome).then(hear);
      },
      // whoever sent them tells that
      () => {},
    );
  }

  /** What has ended, or was refused a while ago, is forgotten. */
  open(ordersOf: (key: string) => readonly TradeRow[], isOpen: (order: TradeRow) => boolean): LeavingOrders {
    const [asked, refused]: TradeRow[][] = [[], []];
    for (const [key, one] of this.keys) {
      const orders = ordersOf(key);
      const left = orders.filter(isOpen);
      if (left.length && this.failuresOf(key) - one.failures >= left.length) one.refusedAt ??= this.clock.passed();
      const { refusedAt } = one;
      const isRead = refusedAt !== undefined && this.clock.passed() - refusedAt >= READING;
      if (isRead || (orders.length && !left.length)) this.keys.delete(key);
      else (refusedAt === undefined ? asked! : refused!).push(...left);
    }
    return { asked: asked!, refused: refused! };
  }
}
