import {
  type Ask,
  concurrency,
  Emitter,
  incompleteNote,
  type KeptAccount,
  marketsOfCounters,
  pledgedBonds,
  type TradeRow,
  textOf,
} from '@ob/trade';

// What counters say of pledged bonds besides how many there are: what is on its way, and how much hangs on one issuer.

/** How many accounts are asked at a time. */
const AT_ONCE = 10;

export class PledgeFigures {
  /** By account, market and code. */
  private told: ReadonlyMap<string, TradeRow> = new Map();
  private questions = 0;
  /** Whose counters have said nothing. */
  note = '';
  private readonly changed = new Emitter<boolean>();
  /** Other figures belong to all rows now. */
  readonly onChange = this.changed.event;

  constructor(private readonly ask: Ask) {}

  get isEmpty(): boolean {
    return !this.told.size;
  }

  of({ projectid, market, stkcode }: TradeRow): TradeRow | undefined {
    return this.told.get(keyOf(projectid, market, stkcode));
  }

  /** The latest question counts. */
  async load(accounts: readonly KeptAccount[]): Promise<void> {
    const question = ++this.questions;
    const answers = await concurrency(
      accounts.map((account) => () => pledgedBonds(this.ask, account)),
      AT_ONCE,
    );
    if (question !== this.questions) return;
    this.told = new Map(
      answers.flatMap(({ rows }, at) =>
        rows.map((row) => {
          const market = marketsOfCounters.get(textOf(row['exchange_type']));
          return [keyOf(accounts[at]!.projectid, market, row['stock_code']), row] as const;
        }),
      ),
    );
    this.note = incompleteNote(
      accounts.filter((_account, at) => answers[at]!.missing),
      '质押评级和集中度',
    );
    this.changed.fire(true);
  }
}

const keyOf = (...parts: readonly unknown[]) => parts.map(textOf).join(':');
