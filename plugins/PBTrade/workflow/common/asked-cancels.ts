import { type Clock, PBDicts as F, inTheEnd, READING, type RowOutcome, type TradeRow, textOf } from '@ob/trade';

/** Orders that this terminal has asked to be taken back, and that are still open. */
export interface LeavingOrders {
  /** The firm hasn't said what becomes of them. */
  readonly asked: readonly TradeRow[];
  /** It has refused that, and nobody has read it yet. */
  readonly refused: readonly TradeRow[];
}

/**
 * The keys of what this terminal has asked to be taken back, whatever list or key wanted that: instructions, and orders by
 * themselves. They are open until the firm refuses, or a push shows what became of them.
 */
export class AskedCancels {
  /** With the time of a refusal. */
  private readonly keys = new Map<string, number | undefined>();

  constructor(private readonly clock: Pick<Clock, 'passed'>) {}

  follow(rows: readonly TradeRow[], outcomes: Promise<readonly RowOutcome[]>): void {
    for (const row of rows) this.keys.set(textOf(row[F.FN_KID]), undefined);
    const hear = ({ row, state }: RowOutcome) => {
      const key = textOf(row[F.FN_KID]);
      if (state === 'kept') this.keys.delete(key);
      else if (state === 'refused') this.keys.set(key, this.clock.passed());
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
    for (const [key, refusedAt] of this.keys) {
      const orders = ordersOf(key);
      const left = orders.filter(isOpen);
      const isRead = refusedAt !== undefined && this.clock.passed() - refusedAt >= READING;
      if (isRead || (orders.length && !left.length)) this.keys.delete(key);
      else (refusedAt === undefined ? asked! : refused!).push(...left);
    }
    return { asked: asked!, refused: refused! };
  }
}
