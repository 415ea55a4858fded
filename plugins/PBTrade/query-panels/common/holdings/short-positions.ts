import {
  type Account,
  add,
  CashType,
  type Clock,
  contractType,
  type Disposable,
  Emitter,
  PBDicts as F,
  bsFlagConst as f,
  type LiveRecords,
  marketsOfCounters,
  numberOf,
  type SpecialGaps,
  type TradeRow,
  textOf,
} from '@ob/trade';

export interface ShortPositionsHost {
  /** Those that trade on credit. */
  accounts(): readonly (Account & TradeRow)[];
  contracts: LiveRecords;
  /** How much an account holds of a security, and which holdings have changed. */
  heldQty(projectid: unknown, market: string, stkcode: string): number;
  holdings: Pick<LiveRecords, 'onChange'>;
  /** By which securities are given back. */
  instrs: Pick<LiveRecords, 'onChange'>;
  clock: Pick<Clock, 'after'>;
  stockName(market: string, stkcode: string): string;
  /** What an account has to give back of securities that the firm keeps for it alone. */
  queryGaps(account: Account & TradeRow): Promise<SpecialGaps>;
  /** yyyyMMdd */
  today(): number;
}

/** All ways in which securities go back. */
const returns = new Set<unknown>([f.MQHQ, f.ZXMQHQ, f.XQHQ, f.ZXXQHQ]);
/** An instruction changes several times until it is done, and its counter knows of it a moment later. */
const SETTLE = 1000;

/**
 * What credit accounts have borrowed and sold, one row an account and security. Contracts come as records; what falls due
 * of securities that are kept for one account alone, only its counter knows.
 */
export class ShortPositions implements LiveRecords {
  /** Those too that are given back: what is sold again is the same row, which lists and prices know. */
  private readonly rows = new Map<string, TradeRow>();
  private readonly gaps = new Map<string, readonly TradeRow[]>();
  private readonly failed = new Set<string>();
  /** Accounts that have given something back: their counters are asked once more. */
  private readonly due = new Set<string>();
  private waiting: Disposable | undefined;
  private readonly changes = new Emitter<Iterable<TradeRow>>();
  private readonly notes = new Emitter<boolean>();
  readonly onChange = this.changes.event;
  readonly onNote = this.notes.event;

  constructor(private readonly host: ShortPositionsHost) {
    host.contracts.onChange(() => this.update());
    host.contracts.onNote?.((isAnew) => {
      if (isAnew) this.update();
      this.notes.fire(false);
    });
    host.holdings.onChange((changed) => {
      if (!this.rows.size) return;
      const keys = [...changed].map((row) =>
        keyOf(row[F.FN_PROJECTID], textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])),
      );
      if (keys.some((key) => this.rows.has(key))) this.update();
    });
    host.instrs.onChange((changed) => {
      const given = [...changed]
        .filter((row) => returns.has(row[F.FN_BSFLAG]))
        .map((row) => textOf(row[F.FN_PROJECTID]));
      const asked = given.filter((id) => this.gaps.has(id));
      for (const id of asked) this.due.add(id);
      if (asked.length) this.askLater();
    });
  }

  all(): Iterable<TradeRow> {
    return [...this.rows.values()].filter((row) => !row['isEnded']);
  }

  note(): string {
    const [note, names] = [this.host.contracts.note?.(), [...this.failed]];
    if (note || !names.length) return note ?? '';
    return `${names[0]}${names.length > 1 ? `等${names.length}个账户` : ''}的专项缺口未能查询，到期数量可能不完整`;
  }

  private askLater(): void {
    // what changes again and again is asked for all the same
    this.waiting ??= this.host.clock.after(SETTLE, () => {
      this.waiting = undefined;
      const due = new Set(this.due);
      this.due.clear();
      void this.refresh(({ projectid }) => due.has(textOf(projectid)));
    });
  }

  /** What falls due is another sum each day. Who has never looked needs none. It throws when no counter answers. */
  async renew(): Promise<void> {
    if (!this.gaps.size && !this.failed.size) return;
    await this.refresh();
    const { size } = this.failed;
    if (size && size >= this.host.accounts().length) throw new Error('the gaps are those of the day before');
  }

  /** Asks the counters. An account whose counter fails keeps what was known of it. */
  async refresh(isMeant: (account: Account) => boolean = () => true): Promise<void> {
    this.update();
    const asked = this.host
      .accounts()
      .filter(isMeant)
      .map(async (account) => {
        const { rows, error } = await this.host.queryGaps(account);
        const name = `${textOf(account['fundname'])}/${textOf(account['projectname'])}`;
        if (error) this.failed.add(name);
        else {
          this.failed.delete(name);
          this.gaps.set(textOf(account.projectid), rows);
        }
      });
    await Promise.all(asked);
    this.update();
    this.notes.fire(false);
  }

  private update(): void {
    const positions = new Map<string, TradeRow>();
    const today = this.host.today();
    const at = (projectid: unknown, market: string, stkcode: string) => {
      const kid = keyOf(projectid, market, stkcode);
      const known = positions.get(kid) ?? this.newRow(kid, projectid, market, stkcode);
      positions.set(kid, known);
      return known;
    };
    const count = (row: TradeRow, field: string, qty: unknown) => {
      row[field] = add(row[field] as number, numberOf(qty) || 0);
    };
    for (const contract of this.host.contracts.all()) {
      const left = numberOf(contract[F.FN_UNREPAID_CONTRACT_QTY]) || 0;
      if (textOf(contract[F.FN_CONTRACT_TYPE]) !== contractType.securities || !left) continue;
      const row = at(contract[F.FN_PROJECTID], textOf(contract[F.FN_MARKET]), textOf(contract[F.FN_STKCODE]));
      count(row, F.FN_EX_SHORT_HOLD_QTY, left);
      // of the others the gaps tell
      const isOfAll = textOf(contract[F.FN_CASH_TYPE]) !== CashType.PRIVATE_CASH;
      const end = numberOf(contract[F.FN_END_DATE]);
      if (isOfAll && end && end <= today) count(row, F.FN_EX_CONTRACT_EXPIRE_QTY, left);
    }
    for (const { projectid } of this.host.accounts()) {
      for (const gap of this.gaps.get(textOf(projectid)) ?? []) {
        const market = marketsOfCounters.get(textOf(gap['exchange_type'])) ?? '';
        const short = numberOf(gap['short_amount']) || 0;
        if (short > 0) count(at(projectid, market, textOf(gap['stock_code'])), F.FN_SHORT_AMOUNT, short);
      }
    }
    const changed: TradeRow[] = [];
    for (const [kid, row] of positions) {
      row[F.FN_EX_SHORT_EXPIRE_QTY] = add(row[F.FN_EX_CONTRACT_EXPIRE_QTY] as number, row[F.FN_SHORT_AMOUNT] as number);
      row[F.FN_STKHOLDQTY] = row[F.FN_EX_SHORT_HOLD_QTY];
      const known = this.rows.get(kid);
      if (known && compared.every((field) => known[field] === row[field])) continue;
      const kept = known ? Object.assign(known, row) : row;
      this.rows.set(kid, kept);
      changed.push(kept);
    }
    for (const [kid, row] of this.rows) {
      if (positions.has(kid) || row['isEnded']) continue;
      changed.push(Object.assign(row, { isEnded: true }));
    }
    if (changed.length) this.changes.fire(changed);
  }

  private newRow(kid: string, projectid: unknown, market: string, stkcode: string): TradeRow {
    return {
      ...{ kid, [F.FN_PROJECTID]: Number(projectid), [F.FN_MARKET]: market, [F.FN_STKCODE]: stkcode },
      ...{ [F.FN_STKNAME]: this.host.stockName(market, stkcode), [F.FN_DIRECTION]: 'S', isShortHold: '1' },
      ...{ [F.FN_EX_SHORT_HOLD_QTY]: 0, [F.FN_EX_CONTRACT_EXPIRE_QTY]: 0, [F.FN_SHORT_AMOUNT]: 0, isEnded: false },
      [F.FN_EX_STK_HOLD_QTY]: this.host.heldQty(projectid, market, stkcode),
    };
  }
}

const keyOf = (projectid: unknown, market: string, stkcode: string) => `${projectid}_${market}_${stkcode}`;

const compared = [
  ...[F.FN_EX_SHORT_HOLD_QTY, F.FN_EX_CONTRACT_EXPIRE_QTY, F.FN_SHORT_AMOUNT, F.FN_EX_STK_HOLD_QTY, 'isEnded'],
];
