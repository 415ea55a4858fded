import {
  type CachedQuote,
  type Disposable,
  DisposableStore,
  errorText,
  PBDicts as F,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { compareShallow, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { CodeTemplate, TemplateKind } from './code-templates';

// What a chosen basket, fund or holding consists of, with live quotes of all of it while somebody looks.

export interface MembersHost {
  watchQuote(
    stock: { market: string; stkcode: string },
    onQuote: (quote: CachedQuote) => void,
    onFault: (fault: string) => void,
  ): Disposable;
  /** Brings the last prices of many securities into the cache. Others follow as they are made. */
  loadQuotes(stocks: readonly { market: string; stkcode: string }[]): Promise<unknown>;
  /** What a basket or a fund consists of. Rejects with the reason when that can't be told. */
  membersOf(kind: TemplateKind, code: CodeTemplate): Promise<readonly TradeRow[]>;
  /** The firm has begun with another day, on which funds consist of something else. Who rejects is told again soon. */
  onDay?(listener: () => unknown): Disposable;
}

export interface ChosenTemplate {
  readonly kind: TemplateKind;
  readonly code: CodeTemplate | undefined;
  /** Holdings are read at once. The text says whose they are. */
  readonly held?: { readonly of: string; read(): readonly TradeRow[] } | undefined;
}

/** The part of a fund that is paid in money. */
export const CASH = '159900';

export class TemplateMembers {
  /** Of what is chosen now. Undefined while it is not known. */
  all: readonly TradeRow[] | undefined = undefined;
  /** Why it is not known. */
  fault = '';
  private asked = 0;

  constructor(
    private readonly host: MembersHost,
    private readonly chosen: () => ChosenTemplate,
    /** What else is ordered with it, and needs quotes. */
    private readonly others: () => readonly TradeRow[] = () => [],
  ) {
    makeObservable(this, { all: observableRef, fault: observableRef });
  }

  private get source(): string {
    const { kind, code, held } = this.chosen();
    if (held) return held.of;
    return code ? `${kind}:${code.market}:${code.stkcode}:${code.chaneltype ?? ''}` : '';
  }

  /**
   * For as long as somebody looks. `heard`: a price has moved, or doesn't come. `known`: the first prices of all of it have
   * come, which nobody wants to wait for any longer.
   */
  watch(heard: () => void, known: () => void): Disposable {
    const watching = new DisposableStore();
    // who chooses the same anew means it as it is now
    const follow = reaction(
      () => [this.source, this.chosen().code],
      () => void this.load(),
      { fireImmediately: true, equals: compareShallow },
    );
    watching.add(toDisposable(follow));
    const day = this.host.onDay?.(() => this.renew());
    if (day) watching.add(day);
    watching.add(this.watchQuotes(heard, known));
    return watching;
  }

  private get quoted(): readonly TradeRow[] {
    return [...(this.all ?? []), ...this.others()];
  }

  private watchQuotes(heard: () => void, known: () => void): Disposable {
    let quotes = new DisposableStore();
    const follow = () => {
      // the next ones first: what stays is watched on
      const next = new DisposableStore();
      const stocks = this.quoted.map((member) => ({
        ...{ market: textOf(member[F.FN_MARKET]), stkcode: textOf(member[F.FN_STKCODE]) },
      }));
      for (const stock of stocks) next.add(this.host.watchQuote(stock, heard, heard));
      // those that stay without a price say so
      if (stocks.length) this.host.loadQuotes(stocks).then(known, known);
      quotes.dispose();
      quotes = next;
    };
    const end = reaction(
      () => [...new Set(this.quoted.map((row) => `${textOf(row[F.FN_MARKET])}:${textOf(row[F.FN_STKCODE])}`))],
      follow,
      { fireImmediately: true, equals: compareShallow },
    );
    return toDisposable(() => {
      end();
      quotes.dispose();
    });
  }

  /** Holdings have changed. */
  reread(): void {
    const { held } = this.chosen();
    if (held?.of) this.all = held.read();
  }

  /** A computer that wakes up has no line yet: its user would have to choose the same anew. */
  private async renew(): Promise<void> {
    await this.load();
    if (this.fault) throw new Error(this.fault);
  }

  /** Asks what the choice consists of. An answer that comes after another choice is none. */
  async load(): Promise<void> {
    const question = ++this.asked;
    const { kind, code, held } = this.chosen();
    const tell = (all: readonly TradeRow[] | undefined, fault = '') =>
      runInAction(() => question === this.asked && Object.assign(this, { all, fault }));
    if (!this.source) return void tell(undefined);
    if (held) return void tell(held.read());
    tell(undefined);
    try {
      const members = await this.host.membersOf(kind, code!);
      tell(members.filter((row) => textOf(row[F.FN_STKCODE]) !== CASH));
    } catch (error) {
      tell(undefined, errorText(error));
    }
  }
}
