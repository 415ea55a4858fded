import {
  type Clock,
  type Disposable,
  div,
  isRecord,
  numberOf,
  PriceMode,
  type RowOutcome,
  type TradeRow,
} from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import { sendRows } from '../../confirm-popups/common/send-order';

// Large orders go out in pieces, one after another. The user says how large these are, for each way of pricing.

export interface SplitSetting {
  /** The price mode. */
  readonly type: string;
  /** It isn't offered. */
  readonly disabled: boolean;
  readonly checked: boolean;
  /** Contracts in a piece; 0 splits nothing. */
  readonly unit: number;
  /** Milliseconds from one piece to the next; 0 sends all at once. */
  readonly interval: number;
  /** What users are warned of, and may still want. */
  readonly tradeLimit: { readonly maxOrderNum: number; readonly maxInterval: number };
}

export type SplitConfig = Readonly<Record<string, SplitSetting>>;

const { MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE } = PriceMode;
const settingOf = (type: string, disabled: boolean, unit: number): SplitSetting => ({
  ...{ type, disabled, checked: false, unit, interval: 250 },
  tradeLimit: { maxOrderNum: unit, maxInterval: 10_000 },
});
const standard: SplitConfig = {
  [MARKET_PRICE]: settingOf(MARKET_PRICE, true, 10),
  [LIMIT_PRICE]: settingOf(LIMIT_PRICE, false, 50),
};
const KEY = 'config';

export interface KeptSettings {
  get(key: string): unknown;
  /** At once. */
  set(key: string, value: unknown, isSaved: boolean): unknown;
}

/** How one user has his orders split. */
export class StockOptionSplitOrderSettings {
  config: SplitConfig;
  readonly inputRange = { unit: { min: 0, max: 1_000_000 }, interval: { min: 0, max: 10_000 } } as const;

  constructor(private readonly kept: KeptSettings) {
    const stored = kept.get(KEY);
    this.config = isRecord(stored) ? (stored as SplitConfig) : standard;
    makeObservable<this, 'change'>(this, { config: observableRef, change: action });
  }

  toggleChecked(mode: string, checked: boolean): void {
    this.change(mode, { checked });
  }

  onChangeUnit(mode: string, text: string): void {
    this.change(mode, { unit: numberIn(text, this.inputRange.unit) });
  }

  onChangeInterval(mode: string, text: string): void {
    this.change(mode, { interval: numberIn(text, this.inputRange.interval) });
  }

  /** Whether orders priced like this are split by a setting of their own. */
  isOn(mode: string): boolean {
    return this.config[mode]?.checked === true;
  }

  /** How an order of so many contracts is split; nothing when it goes out whole. Followed prices are limits, too. */
  activeFor(mode: string, quantity: unknown): SplitSetting | undefined {
    const setting = this.config[mode === FOLLOW_PRICE ? LIMIT_PRICE : mode];
    if (!setting?.checked || !setting.unit) return undefined;
    return div(numberOf(quantity) || 0, setting.unit) > 1 ? setting : undefined;
  }

  private change(mode: string, change: Partial<SplitSetting>): void {
    const setting = this.config[mode];
    if (!setting) return;
    this.config = { ...this.config, [mode]: { ...setting, ...change } };
    this.kept.set(KEY, this.config, true);
  }
}

function numberIn(text: string, { min, max }: { min: number; max: number }): number {
  return Math.min(max, Math.max(min, Number(text.normalize('NFKC').replace(/\..*/s, '').replace(/\D/g, ''))));
}

export interface SplitOrder {
  /** One an account, all for the same quantity. */
  readonly rows: readonly TradeRow[];
  readonly setting: Pick<SplitSetting, 'unit' | 'interval'>;
  send(rows: readonly TradeRow[]): Promise<readonly RowOutcome[]>;
  /** All pieces have been answered, or won't go out. */
  ended(outcomes: readonly RowOutcome[]): void;
}

interface Piece {
  readonly num: number;
  readonly runTime: number;
  readonly order: SplitOrder;
  readonly done: (outcomes: readonly RowOutcome[]) => void;
}

/**
 * A terminal that stood still for so long sends nothing that was due meanwhile: the market is another one. Nor does it send
 * more of an order that the firm hasn't answered for so long: what waits for the line would go out all at once.
 */
const LATE = 5000;

/**
 * Sends the pieces of orders when they are due, each once. An account that had one refused gets no more of that order; the
 * others go on. What waits is lost with the window.
 */
export class SplitOrderRunner {
  private pieces: readonly Piece[] = [];
  private timer: Disposable | undefined;
  /** Accounts that had a piece refused, and why. */
  private readonly refusals = new WeakMap<SplitOrder, Map<unknown, string>>();
  /** When they were sent. */
  private readonly unanswered = new Map<Piece, number>();

  constructor(
    private readonly clock: Clock,
    private readonly changed = () => {},
  ) {}

  /** Pieces that are still to go out. */
  get taskSize(): number {
    return this.pieces.length;
  }

  splitByUnit(quantity: number, unit: number): number[] {
    if (!(unit > 0)) return [quantity];
    const pieces: number[] = [];
    for (let left = quantity; left > 0; left -= unit) pieces.push(Math.min(unit, left));
    return pieces;
  }

  /** Those that are due now are on their way when it returns. */
  doSplitOrder(order: SplitOrder): void {
    const [first] = order.rows;
    if (!first) return;
    const { unit, interval } = order.setting;
    const now = this.clock.passed();
    const pieces: Piece[] = [];
    const answers = this.splitByUnit(numberOf(first['qty']) || 0, unit).map(
      (num, at) =>
        new Promise<readonly RowOutcome[]>((done) => pieces.push({ num, runTime: now + at * interval, order, done })),
    );
    void Promise.all(answers).then((outcomes) => order.ended(outcomes.flat()));
    this.pieces = [...this.pieces, ...pieces];
    this.run();
  }

  /** The user leaves, or another one comes. */
  runnerEnd(reason: string): void {
    const left = this.pieces;
    this.pieces = [];
    this.timer?.dispose();
    for (const piece of left) piece.done(kept(piece, reason));
    if (left.length) this.changed();
  }

  private async send(piece: Piece): Promise<readonly RowOutcome[]> {
    const { order, num } = piece;
    const refused = this.refusals.get(order) ?? new Map<unknown, string>();
    this.refusals.set(order, refused);
    const rows = order.rows.map((row): TradeRow => ({ ...row, qty: num, inputNum: num }));
    const [stopped, open] = [true, false].map((is) => rows.filter(({ projectid }) => refused.has(projectid) === is));
    const kept = stopped!.map((row): RowOutcome => {
      return { row, state: 'kept', reason: `前一笔未成功：${refused.get(row['projectid'])}` };
    });
    if (!open!.length) return kept;
    this.unanswered.set(piece, this.clock.passed());
    const outcomes = await order.send(open!);
    this.unanswered.delete(piece);
    for (const { row, state, reason } of outcomes) if (state === 'refused') refused.set(row['projectid'], reason);
    return [...outcomes, ...kept];
  }

  private run(): void {
    this.timer?.dispose();
    const now = this.clock.passed();
    const due = this.pieces.filter(({ runTime }) => runTime <= now);
    // before anything is sent: what is on its way is in the queue no longer, whatever happens
    this.pieces = this.pieces.filter(({ runTime }) => runTime > now);
    const late = new Map<SplitOrder, string>();
    for (const [{ order }, sentAt] of this.unanswered) if (now - sentAt > LATE) late.set(order, NO_ANSWER);
    for (const { order, runTime } of due) if (now - runTime > LATE) late.set(order, TOO_LATE);
    for (const piece of due) {
      const { order, done } = piece;
      const reason = late.get(order);
      if (reason) done(kept(piece, reason));
      else void this.send(piece).then(done);
    }
    for (const piece of this.pieces) {
      const reason = late.get(piece.order);
      if (reason) piece.done(kept(piece, reason));
    }
    this.pieces = this.pieces.filter(({ order }) => !late.has(order));
    if (this.pieces.length) {
      const next = Math.min(...this.pieces.map(({ runTime }) => runTime));
      this.timer = this.clock.after(next - now, () => this.run());
    }
    this.changed();
  }
}

/** Hands the rows over to be sent piece by piece. What becomes of these is told at their end. */
export const inPieces =
  (runner: SplitOrderRunner, setting: SplitOrder['setting'], ended: SplitOrder['ended']): typeof sendRows =>
  async (host, rows, requestOf) => {
    runner.doSplitOrder({ ...{ rows, setting, ended }, send: (pieces) => sendRows(host, pieces, requestOf) });
    return rows.map((row) => ({ row, state: 'done', reason: '' }));
  };

/** Each account fares in its own way: reasons say whose they are. */
export function withAccounts(outcomes: readonly RowOutcome[], nameOf: (row: TradeRow) => string): RowOutcome[] {
  return outcomes.map(named);
  function named(outcome: RowOutcome): RowOutcome {
    const { row, state, reason, later } = outcome;
    if (state === 'done') return outcome;
    return { ...outcome, reason: [nameOf(row), reason].filter(Boolean).join('：'), later: later?.then(named) };
  }
}

const TOO_LATE = '终端曾停顿，已过发送时间';
const NO_ANSWER = '前面的委托未收到应答';

function kept({ order, num }: Piece, reason: string): RowOutcome[] {
  return order.rows.map((row) => ({ row: { ...row, qty: num }, state: 'kept', reason }));
}
