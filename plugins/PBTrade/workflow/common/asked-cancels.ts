import { PBDicts as F, inTheEnd, type RowOutcome, type TradeRow, textOf } from '@ob/trade';

/**
 * The keys of what this terminal has asked to be taken back, whatever list or key wanted that: instructions, and orders by
 * themselves. They are open until the firm refuses, or a push shows what became of them.
 */
export class AskedCancels {
  private readonly keys = new Set<string>();

  follow(rows: readonly TradeRow[], outcomes: Promise<readonly RowOutcome[]>): void {
    for (const row of rows) this.keys.add(textOf(row[F.FN_KID]));
    const release = ({ row, state }: RowOutcome) => {
      if (state === 'refused' || state === 'kept') this.keys.delete(textOf(row[F.FN_KID]));
    };
    outcomes.then(
      (all) => {
        for (const outcome of all) void inTheEnd(outcome).then(release);
      },
      // whoever sent them tells that
      () => {},
    );
  }

  /** Their orders that are still open. What has ended is forgotten. */
  open(ordersOf: (key: string) => readonly TradeRow[], isOpen: (order: TradeRow) => boolean): readonly TradeRow[] {
    return [...this.keys].flatMap((key) => {
      const orders = ordersOf(key);
      const left = orders.filter(isOpen);
      if (orders.length && !left.length) this.keys.delete(key);
      return left;
    });
  }
}
