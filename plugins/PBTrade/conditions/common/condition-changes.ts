import { Emitter, inTheEnd, type RowOutcome, storeEvent, type TradeRow, textOf } from '@ob/trade';
import type { TradeRecords } from '../../data/common/trade-records';
import { canStart, isWaiting, whyNotNow } from './condition-list';
import { type ConditionCommand, conditionChange, type NextOperator } from './condition-requests';
import { type ConditionSender, sendConditions } from './condition-sending';

export interface ChangeHost extends ConditionSender {
  readonly nextOperator: NextOperator;
  readonly cache: Pick<TradeRecords, 'on'>;
  /** The firm's orders as they are now. */
  orders(): ReadonlyMap<string, TradeRow>;
}

/** Starts, stops and deletes the firm's condition orders. */
export class ConditionChanges {
  private readonly underWay = new Set<string>();

  /** Nobody has heard what became of their start. */
  private readonly unheard = new Set<unknown>();
  /** Of those the ones that were stopped since, and whether their records say so by now. */
  private readonly stopped = new Map<unknown, boolean>();
  private readonly restarting = new Emitter<readonly TradeRow[]>();
  /** They go on, though their user has read that they are stopped: the start before may have taken effect only now. */
  readonly onRestarted = this.restarting.event;

  constructor(private readonly host: ChangeHost) {
    host.cache.on<readonly TradeRow[]>(storeEvent.CalcConditionOrderChange, () => this.watch());
  }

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
    for (const { kid } of orders)
      if (command === 'active') this.stopped.delete(kid);
      // whenever its answer comes: the start may take effect before that
      else if (command === 'stop' && this.unheard.has(kid)) this.stopped.set(kid, false);
    const request = (order: TradeRow) => conditionChange(command, order, host.nextOperator);
    const outcomes = [...(await sendConditions(host, orders, request)), ...kept];
    for (const order of orders) underWay.delete(keyOf(order));
    for (const outcome of outcomes) void this.note(command, outcome);
    this.watch();
    return outcomes;
  }

  private async note(command: ConditionCommand, outcome: RowOutcome): Promise<void> {
    const { kid } = outcome.row;
    if (command !== 'active' || outcome.state !== 'unknown') return;
    this.unheard.add(kid);
    if ((await inTheEnd(outcome)).state !== 'unknown') this.unheard.delete(kid);
  }

  private watch(): void {
    const found: TradeRow[] = [];
    for (const [kid, isSeen] of this.stopped) {
      const order = this.host.orders().get(textOf(kid));
      if (order && canStart(order)) this.stopped.set(kid, true);
      if (!order || !isSeen || !isWaiting(order) || this.underWay.has(`stop:${textOf(kid)}`)) continue;
      this.stopped.delete(kid);
      found.push(order);
    }
    if (found.length) this.restarting.fire(found);
  }
}
