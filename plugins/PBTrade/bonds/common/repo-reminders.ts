import { type Clock, type Disposable, processLog, type TradeRow, textOf } from '@ob/trade';
import type { OrdersOfToday } from './reverse-repo-orders';

// Strategies go off at the firm: their user is asked about what they want to lend, and told what they couldn't, whenever he is there.

export interface RemindersHost {
  readonly clock: Pick<Clock, 'after'>;
  readonly orders: OrdersOfToday;
  /** Somebody is logged in who may. */
  mayLend(): boolean;
  /** The user wants to be asked nothing more today. */
  isSilent(): boolean;
  /** Another question is open. */
  isBusy(): boolean;
  ask(orders: readonly TradeRow[]): void;
  tellFailed(count: number, reasons: string): void;
}

/** While another question is open, in ms. */
const PATIENCE = 1000;
/** Until orders are asked for again that the firm didn't tell, in ms. */
const RETRY = 60_000;

export class RepoReminders {
  private waiting: Disposable | undefined;
  private retrying: Disposable | undefined;

  constructor(private readonly host: RemindersHost) {}

  /** Orders may have come, or become others. */
  readonly look = async (): Promise<void> => {
    const { clock, orders, mayLend, tellFailed } = this.host;
    if (!mayLend()) return;
    await orders.load();
    const failed = orders.takeFailures();
    const reasons = [...new Set(failed.map(({ remark }) => textOf(remark)))].filter(Boolean).join('、');
    if (failed.length) tellFailed(failed.length, reasons);
    this.offer();
    this.retrying?.dispose();
    if (!orders.fault) return;
    processLog.error('[ReverseRepo] nobody was asked about new orders, they are looked for again', orders.fault);
    this.retrying = clock.after(RETRY, () => void this.look());
  };

  private offer(): void {
    const { clock, orders, isSilent, isBusy, ask } = this.host;
    this.waiting?.dispose();
    const list = orders.news;
    if (!list.length || isSilent()) return;
    if (isBusy()) {
      this.waiting = clock.after(PATIENCE, () => this.offer());
      return;
    }
    processLog.info('[ReverseRepo] orders to be confirmed', list.length);
    ask(list);
  }
}
