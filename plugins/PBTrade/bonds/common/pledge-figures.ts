import {
  type Ask,
  accountNameOf,
  concurrency,
  Emitter,
  PBDicts as F,
  type KeptAccount,
  marketsOfCounters,
  numberOf,
  pledgedBonds,
  type TradeRow,
  textOf,
} from '@ob/trade';

// What counters say of pledged bonds besides how many there are: what is on its way, and how much hangs on one issuer.

/** How many accounts are asked at a time. */
const AT_ONCE = 10;

interface Told {
  /** By market and code. */
  readonly bonds: ReadonlyMap<string, TradeRow>;
  /** Why there may be more. */
  readonly missing: string;
}

export class PledgeFigures {
  private readonly told = new Map<unknown, Told>();
  /** The latest question about an account counts. */
  private readonly questions = new Map<unknown, number>();
  /** Pledges whose figures didn't fit them, each as it was then: nobody is asked twice for the same. */
  private readonly doubted = new Set<string>();
  private readonly waiting = new Map<unknown, KeptAccount>();
  private readonly changed = new Emitter<boolean>();
  /** Other figures belong to all rows now. */
  readonly onChange = this.changed.event;

  constructor(
    private readonly ask: Ask,
    private readonly account: (projectid: unknown) => KeptAccount | undefined,
  ) {}

  /** Whose counters have said nothing, and why. */
  get note(): string {
    const silent = [...this.told].filter(([, { missing }]) => missing);
    const [first] = silent;
    if (!first) return '';
    const others = silent.length > 1 ? `等${silent.length}个账户` : '';
    return `${accountNameOf(this.account(first[0]))}${others}的质押评级和集中度未能查询：${first[1].missing}`;
  }

  /** Of a pledge that is new or has changed, the counter is asked again. */
  of(pledge: TradeRow): TradeRow | undefined {
    const { projectid, market, stkcode } = pledge;
    const told = this.told.get(projectid);
    const figures = told?.bonds.get(keyOf(market, stkcode));
    const amount = numberOf(pledge[F.FN_IMPAWN_QTY]);
    const isAwaited = told ? told.missing : this.questions.has(projectid);
    if (!isAwaited && numberOf(figures?.['store_amount']) !== amount) {
      this.doubt(projectid, keyOf(projectid, market, stkcode, amount));
    }
    return figures;
  }

  async load(accounts: readonly KeptAccount[]): Promise<void> {
    const begin = (account: KeptAccount) => {
      const question = (this.questions.get(account.projectid) ?? 0) + 1;
      this.questions.set(account.projectid, question);
      return () => read(account, question);
    };
    const read = async (account: KeptAccount, question: number) => {
      const { projectid } = account;
      const { rows, missing } = await pledgedBonds(this.ask, account);
      if (question !== this.questions.get(projectid)) return;
      const bonds = rows.map((row) => {
        const market = marketsOfCounters.get(textOf(row[F.FN_EXCHANGE_TYPE]));
        return [keyOf(market, row[F.FN_REPUR_STOCK_CODE]), row] as const;
      });
      this.told.set(projectid, { bonds: new Map(bonds), missing });
    };
    await concurrency(accounts.map(begin), AT_ONCE);
    if (accounts.length) this.changed.fire(true);
  }

  private doubt(projectid: unknown, pledge: string): void {
    const account = this.account(projectid);
    if (!account || this.doubted.has(pledge)) return;
    this.doubted.add(pledge);
    // all that are drawn together are asked about together
    if (!this.waiting.size) {
      queueMicrotask(() => {
        const accounts = [...this.waiting.values()];
        this.waiting.clear();
        void this.load(accounts);
      });
    }
    this.waiting.set(projectid, account);
  }
}

const keyOf = (...parts: readonly unknown[]) => parts.map(textOf).join(':');
