import { type Disposable, hedgeMode, type TradeRow } from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import type { HedgeOrder } from './hedge-order';

/** The hedge that the window's form shows, for the form and for all that stands around it. */
export class HedgeOrderStore implements Disposable {
  /** Opens hedges, or closes them. */
  mode: string = hedgeMode.LongShortOpen;
  private readonly forms: Readonly<Record<string, HedgeOrder>>;

  constructor(create: (mode: string) => HedgeOrder) {
    const { LongShortOpen, LongShortClose } = hedgeMode;
    this.forms = { [LongShortOpen]: create(LongShortOpen), [LongShortClose]: create(LongShortClose) };
    makeObservable(this, { mode: observableRef, setMode: action });
  }

  setMode(mode: string): void {
    this.mode = mode;
  }

  get formState(): HedgeOrder {
    return this.forms[this.mode]!;
  }

  get isLongShortOpen(): boolean {
    return this.mode === hedgeMode.LongShortOpen;
  }

  /** Of the shares, also those of which nothing is ordered. */
  get stockOrderData(): { readonly list: readonly TradeRow[] } {
    return { list: this.formState.stocks.rows };
  }

  get futuresOrderData() {
    return { list: this.formState.futuresRows, summary: this.formState.futuresSummary };
  }

  dispose(): void {
    for (const hedge of Object.values(this.forms)) hedge.dispose();
  }
}
