import { type Account, asset_path_type, type Clock, type Disposable, textOf } from '@ob/trade';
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

const counters = new Set<string | undefined>([asset_path_type.ATP, asset_path_type.hts]);
/** Prices are typed key by key, and followed ones move all the time. */
const PAUSE = 200;

export const isCounted = (account: Account): boolean => account.isCreditAsset() && counters.has(account.pathtype);

export class CounterReturns {
  /** By project. */
  amounts: ReadonlyMap<string, CountedReturn> = new Map();
  private asked = 0;
  private waiting: Disposable | undefined;

  constructor(
    private readonly queries: Queries,
    private readonly clock: Clock,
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
    if (question && accounts.length) this.waiting = this.clock.after(PAUSE, () => this.query(question, asked));
  }

  private query({ accounts, isBuy, ...order }: ReturnQuestion, asked: number): void {
    const tell = (projectid: unknown, told: CountedReturn | undefined) => {
      if (asked !== this.asked || !told) return;
      const key = textOf(projectid);
      runInAction(() => (this.amounts = new Map(this.amounts).set(key, { ...this.amounts.get(key), ...told })));
    };
    for (const { projectid } of accounts) {
      // of several accounts nobody is told how much each would have to sell
      if (isBuy || accounts.length === 1) {
        void this.queries.queryOwed(projectid, isBuy, order).then((told) => tell(projectid, told));
      }
      if (!isBuy) continue;
      const most = this.queries.queryMaxOrderQty({ ...order, projectid });
      void most.then((told) => tell(projectid, told && !told.fault ? { most: told.amount } : undefined));
    }
  }
}
