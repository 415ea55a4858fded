import { type RowOutcome, type TradeRow, textOf } from '@ob/trade';
import { whyNotNow } from './condition-list';
import { type ConditionCommand, conditionChange, type NextOperator } from './condition-requests';
import { type ConditionSender, sendConditions } from './condition-sending';

export interface ChangeHost extends ConditionSender {
  readonly nextOperator: NextOperator;
  /** The firm's orders as they are now. */
  orders(): ReadonlyMap<string, TradeRow>;
}

/** Starts, stops and deletes the firm's condition orders. */
export class ConditionChanges {
  private readonly underWay = new Set<string>();

  constructor(private readonly host: ChangeHost) {}

  /** As the firm has them now: a row may be as old as the press. */
  ordersOf(rows: readonly TradeRow[]): TradeRow[] {
    const orders = this.host.orders();
    return rows.flatMap(({ kid }): TradeRow[] => {
      const order = orders.get(textOf(kid));
      return order ? [order] : [];
    });
  }

  /**
   * Each has its outcome: one that isn't any more what was `shown` is held back. The same once more, while it is on its way, would be
   * refused and look like a failure.
   */
  async send(command: ConditionCommand, shown: readonly TradeRow[]): Promise<readonly RowOutcome[]> {
    const { host, underWay } = this;
    const keyOf = ({ kid }: TradeRow) => `${command}:${textOf(kid)}`;
    const wanted = shown.filter((order) => !underWay.has(keyOf(order)));
    const kept = wanted.flatMap((row): RowOutcome[] => {
      const reason = whyNotNow(command, row, this.ordersOf([row])[0]);
      return reason ? [{ row, state: 'kept', reason }] : [];
    });
    const held = new Set(kept.map(({ row }) => row));
    const orders = this.ordersOf(wanted.filter((row) => !held.has(row)));
    for (const order of orders) underWay.add(keyOf(order));
    const request = (order: TradeRow) => conditionChange(command, order, host.nextOperator);
    const outcomes = [...(await sendConditions(host, orders, request)), ...kept];
    for (const order of orders) underWay.delete(keyOf(order));
    return outcomes;
  }
}
