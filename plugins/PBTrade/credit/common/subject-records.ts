import { type Disposable, DisposableStore, type Event, type LiveRecords, type TradeRow, textOf } from '@ob/trade';
import { lentAnew, type SubjectAccount, type SubjectHost, type SubjectKind, subjectKinds } from './subjects';

export interface SubjectNews {
  /** An account has got another list of what it may trade. */
  readonly lists: Event<SubjectAccount>;
  /** More can be lent of a security now, or less. */
  readonly pools: Event<readonly TradeRow[]>;
  readonly reserved: Event<readonly TradeRow[]>;
}

/** The lists of all accounts as one. What an account gets anew takes the place of its old rows alone. */
export class SubjectRecords implements LiveRecords {
  private readonly keys = new Map<string, ReadonlySet<string>>();

  constructor(
    private readonly kind: SubjectKind,
    private readonly host: SubjectHost,
    private readonly news: SubjectNews,
  ) {}

  *all(): Iterable<TradeRow> {
    if (this.kind === 'special') yield* this.host.reserved();
    else for (const account of this.host.subjects()) yield* this.rowsOf(account);
  }

  onChange(listener: (changed: Iterable<TradeRow>) => void): Disposable {
    if (this.kind === 'special') return this.news.reserved(listener);
    const listening = new DisposableStore();
    listening.add(this.news.lists((account) => listener(this.changesOf(account))));
    if (this.kind === 'securities') {
      listening.add(this.news.pools((pools) => listener(lentAnew(this.host, pools))));
    }
    return listening;
  }

  private rowsOf(account: SubjectAccount): TradeRow[] {
    const rows = [...subjectKinds[this.kind].rows({ ...this.host, subjects: () => [account] })];
    this.keys.set(textOf(account.projectid), new Set(rows.map(({ kid }) => textOf(kid))));
    return rows;
  }

  /** A row that isn't there any more comes once more, and says so. */
  private changesOf(account: SubjectAccount): TradeRow[] {
    const before = this.keys.get(textOf(account.projectid)) ?? new Set();
    const rows = this.rowsOf(account);
    const now = this.keys.get(textOf(account.projectid))!;
    return [...rows, ...[...before].filter((kid) => !now.has(kid)).map((kid) => ({ kid, isGone: true }))];
  }
}
