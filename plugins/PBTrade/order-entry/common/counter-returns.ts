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
import { type InstrCache, returnKey, returnsDone } from '../../rules/common/credit-calc';
import type { CountedReturn } from '../../rules/common/order-form';

// What counters say of accounts whose contracts they keep to themselves. Forms read it without waiting, and until it is
// told the amounts are unknown.

export interface ReturnQuestion extends Omit<MaxOrder, 'projectid'> {
  readonly accounts: readonly Account[];
  /** Of securities, which are bought for it. Else a loan is repaid by a sale. */
  readonly isBuy: boolean;
}

type Queries = Pick<TransmissionQuery, 'queryMaxOrderQty' | 'queryOwed'>;

interface Orders extends InstrCache {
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
  /** Counts the orders that were asked about: an answer to one is none to the next. */
  private asked = 0;
  private isAsking = false;
  /** Something has changed while the counters were asked. They are heard first: else the slow ones never were. */
  private isDue = false;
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
    if (isOther) {
      this.asked++;
      this.isAsking = false;
    }
    const accounts = question?.accounts ?? [];
    const known = isOther ? undefined : this.amounts;
    const amounts = new Map(accounts.map(({ projectid }) => [textOf(projectid), known?.get(textOf(projectid)) ?? {}]));
    runInAction(() => (this.amounts = amounts));
    this.question = accounts.length ? question : undefined;
    this.isDue = this.isAsking;
    this.waiting = this.question && !this.isAsking ? this.clock.after(PAUSE, () => void this.query()) : undefined;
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

  private async query(): Promise<void> {
    const { asked } = this;
    const { accounts, isBuy, ...order } = this.question!;
    this.isAsking = true;
    const tell = (projectid: unknown, told: (known: CountedReturn) => CountedReturn) => {
      if (asked !== this.asked) return;
      const key = textOf(projectid);
      runInAction(() => (this.amounts = new Map(this.amounts).set(key, told(this.amounts.get(key) ?? {}))));
    };
    const before = returnsDone(this.orders, isBuy);
    const askOwed = async ({ projectid }: Account) => {
      const done = before.get(isBuy ? returnKey(projectid, order.market, order.stkcode) : textOf(projectid)) ?? 0;
      const owed = await this.queries.queryOwed(projectid, isBuy, order);
      if (owed) tell(projectid, ({ most }) => ({ most, done, ...owed }));
    };
    const askMost = async ({ projectid }: Account) => {
      const told = await this.queries.queryMaxOrderQty({ ...order, projectid });
      if (told && !told.fault) tell(projectid, (known) => ({ ...known, most: told.amount }));
    };
    await Promise.allSettled([...accounts.map(askOwed), ...(isBuy ? accounts.map(askMost) : [])]);
    if (asked !== this.asked) return;
    this.isAsking = false;
    if (this.isDue && this.question) this.ask(this.question, false);
  }
}
