import type { CachedQuote } from '@ob/trade';
import { type Disposable, type TradeRow, toDisposable } from '@ob/trade';
import { riseOf } from './futures-book';

interface Listed {
  readonly market: string;
  readonly stkcode: string;
}

type Follow = (contract: Listed, onQuote: (quote: CachedQuote) => void, onFault: (fault: string) => void) => Disposable;

/** The live prices of the contracts of a list, for as long as somebody looks at it. */
export class ContractPrices {
  private readonly followed = new Map<string, { end: Disposable; fault: string; told: Promise<void> }>();
  private tell: ((quote: TradeRow) => void) | undefined;

  constructor(private readonly follow: Follow) {}

  readonly onQuote = (listener: (quote: TradeRow) => void): Disposable => {
    this.tell = listener;
    return toDisposable(() => {
      this.tell = undefined;
      for (const { end } of this.followed.values()) end.dispose();
      this.followed.clear();
    });
  };

  /**
   * Their prices come by themselves from now on. Answers when each has one, or it is known that none comes: nothing while
   * some contract has none.
   */
  readonly look = async (contracts: readonly Listed[]): Promise<readonly TradeRow[] | undefined> => {
    for (const contract of contracts) {
      const key = `${contract.market}:${contract.stkcode}`;
      if (!this.tell || this.followed.has(key)) continue;
      const entry = { end: toDisposable(() => {}), fault: '', told: Promise.resolve() };
      this.followed.set(key, entry);
      entry.told = new Promise((resolve) => {
        const onQuote = (quote: CachedQuote) => {
          entry.fault = '';
          resolve();
          this.tell?.({ ...quote, roc: riseOf(quote) });
        };
        entry.end = this.follow(contract, onQuote, (fault) => {
          entry.fault = fault;
          resolve();
        });
      });
    }
    await Promise.all([...this.followed.values()].map(({ told }) => told));
    return [...this.followed.values()].some(({ fault }) => fault) ? undefined : [];
  };
}
