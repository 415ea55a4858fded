import {
  type Account,
  asset_path_type,
  type Clock,
  type Disposable,
  storeEvent,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import type { MaxOrder, TransmissionQuery } from '../../rules/common/counter-queries';
import type { CountedReturn } from '../../rules/common/order-form';

// What counters say of accounts whose contracts they keep to themselves. Forms read it without waiting, and until it is
// told the amounts are unknown.

export interface ReturnQuestion extends Omit<MaxOrder, 'projectid'> {
  readonly accounts: readonly Account[];
  /** Of securities, which are bought for it. Else a loan is repaid by a sale. */
  readonly isBuy: boolean;
}

type Queries = Pick<TransmissionQuery, 'queryMaxOrderQty' | 'queryOwed'>;

interface Orders {
  on(event: typeof storeEvent.CalcOrderChange, listener: (changed: Map<string, TradeRow>) => void): Disposable;
}

const counters = new Set<string | undefined>([asset_path_type.ATP, asset_path_type.hts]);
/** Prices are typed key by key, and followed ones move all the time. */
const PAUSE = 200;
/** Orders of an account change many times a second while an algorithm works. */
const SETTLE = 1000;

export const isCounted = (account: Account): boolean => account.isCreditAsset() && counters.has(account.pathtype);

export class CounterReturns {
  /** By project. */
  amounts: ReadonlyMap<string, CountedReturn> = new Map();
  private asked = 0;
  private waiting: Disposable | undefined;
  private question: ReturnQuestion | undefined;

  constructor(
    private readonly queries: Queries,
    private readonly clock: Clock,
    private readonly orders: Orders,
  ) {
    makeObservable(this, { amounts: observableRef });
  }

  /** What was told before stays until there is an answer, unless it was of another order. */
  ask(question: ReturnQuestion | undefined, isOther: boolean): void {
    this.waiting?.dispose();
    const asked = ++this.asked;
    const accounts = question?.accounts ?? [];
    const known = isOther ? undefined : this.amounts;
    const amounts = new Map(accounts.map(({ projectid }) => [textOf(projectid), known?.get(textOf(projectid)) ?? {}]));
    runInAction(() => (this.amounts = amounts));
    this.question = accounts.length ? question : undefined;
    this.waiting = this.question && this.clock.after(PAUSE, () => this.query(this.question!, asked));
  }

  /** Interest of another day is owed. */
  renew(): void {
    if (this.question) this.ask(this.question, false);
  }

  /** Less is owed once an order of the account has brought something. Nobody pushes that: it is asked for again. */
  watch(): Disposable {
    let waiting: Disposable | undefined;
    const again = () => {
      waiting = undefined;
      this.renew();
    };
    const following = this.orders.on(storeEvent.CalcOrderChange, (changed) => {
      if (waiting || !this.question) return;
      const asked = new Set(this.question.accounts.map(({ projectid }) => textOf(projectid)));
      const isOwn = [...changed.values()].some((order) => asked.has(textOf(order['projectid'])));
      if (isOwn) waiting = this.clock.after(SETTLE, again);
    });
    return toDisposable(() => {
      following.dispose();
      waiting?.dispose();
    });
  }

  private query({ accounts, isBuy, ...order }: ReturnQuestion, asked: number): void {
    const tell = (projectid: unknown, told: (known: CountedReturn) => CountedReturn) => {
      if (asked !== this.asked) return;
      const key = textOf(projectid);
      runInAction(() => (this.amounts = new Map(this.amounts).set(key, told(this.amounts.get(key) ?? {}))));
    };
    for (const { projectid } of accounts) {
      void this.queries.queryOwed(projectid, isBuy, order).then((owed) => {
        if (owed) tell(projectid, ({ most }) => ({ most, ...owed }));
      });
      if (!isBuy) continue;
      const most = this.queries.queryMaxOrderQty({ ...order, projectid });
      void most.then((told) => {
        if (told && !told.fault) tell(projectid, (known) => ({ ...known, most: told.amount }));
      });
    }
  }
}
