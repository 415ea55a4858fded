import {
  bsFlagConst,
  type Clock,
  PBDicts as F,
  inTheEnd,
  inTurn,
  isInstrFinalState,
  numberOf,
  type RowOutcome,
  risk_precalc,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type SendOrderHost, sendRows } from '../../confirm-popups/common/send-order';
import { sidesOf } from '../../data/common/untold-instrs';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { RequestWishes } from '../../rules/common/order-request';

// An account subscribes once to each issue. What was sent counts from the moment that it goes out, whether the firm's push
// is there yet or not.

const keyOf = (row: TradeRow) => [F.FN_PROJECTID, F.FN_MARKET, F.FN_STKCODE].map((name) => textOf(row[name])).join(':');

/** Taken back or refused, it doesn't count. What has got its lots does. */
const isInForce = (instr: TradeRow) =>
  !isInstrFinalState(instr) || numberOf(instr[F.FN_MATCHQTY]) === numberOf(instr[F.FN_INSTRQTY]);

/** What the day's records have of an account and an issue. */
interface Booked {
  readonly count: number;
  readonly isInForce: boolean;
}
const none: Booked = { count: 0, isInForce: false };

/** One time that it was sent from here. */
interface Attempt {
  readonly day: string;
  state: 'sent' | 'done' | 'unknown';
  /** How many records there were before. One more tells itself what has become of it. */
  readonly records: number;
}

type Standing = { isHasError?: true; isDoubtful?: true; remark?: string };
const taken: Standing = { isHasError: true, remark: '已申购，不能重复申购' };

export interface SubscribedHost {
  instructions(): Iterable<TradeRow>;
  /** As instructions have it (`directdate`). */
  today(): string;
  /** What was sent, from here or an earlier page, and nobody knows whether the firm has it: as `sidesOf` names it. */
  unknown(): ReadonlySet<string>;
  /** What is known of it has changed, though no record has. */
  changed?(): void;
}

export class Subscribed {
  private readonly own = new Map<string, Attempt[]>();
  private booked: ReadonlyMap<string, Booked> = new Map();
  private unknown: ReadonlySet<string> = new Set();
  private day = '';

  constructor(private readonly host: SubscribedHost) {}

  /** Reads the day's records, and what is unknown. What was subscribed to on another day says nothing of this one. */
  look(): void {
    const day = this.host.today();
    this.day = day;
    const booked = new Map<string, Booked>();
    for (const row of this.host.instructions()) {
      if (textOf(row[F.FN_BSFLAG]) !== bsFlagConst.XGSG) continue;
      if ((textOf(row[F.FN_DIRECTDATE]) || day) !== day) continue;
      const key = keyOf(row);
      const before = booked.get(key) ?? none;
      booked.set(key, { count: before.count + 1, isInForce: before.isInForce || isInForce(row) });
    }
    this.booked = booked;
    this.unknown = this.host.unknown();
  }

  /** Why an order row stays behind, or what its user has to know of it. */
  stateOf(row: TradeRow): Standing {
    const key = keyOf(row);
    const { count, isInForce } = this.booked.get(key) ?? none;
    if (isInForce) return taken;
    const attempts = (this.own.get(key) ?? []).filter(({ day }) => day === this.day);
    if (attempts.some(({ state }) => state === 'sent')) {
      return { isHasError: true, remark: '已发送，正在等待结果' };
    }
    // the others were taken back since, or refused by an approver
    const unseen = attempts.filter(({ records }) => records >= count);
    if (unseen.some(({ state }) => state === 'done')) return taken;
    const isUnknown = sidesOf(row).some((side) => this.unknown.has(side));
    return isUnknown ? { isDoubtful: true, remark: '上次申购未见结果，请先核对申购指令' } : {};
  }

  /**
   * Sends rows and remembers them from the moment that they go out until it is known what became of them. Others may have
   * subscribed while the user read his question: those rows stay here.
   */
  async follow(
    rows: readonly TradeRow[],
    send: (rows: readonly TradeRow[]) => Promise<RowOutcome[]>,
  ): Promise<RowOutcome[]> {
    this.look();
    const held = rows.flatMap((row): RowOutcome[] => {
      const { isHasError, remark = '' } = this.stateOf(row);
      return isHasError ? [{ row, state: 'kept', reason: remark }] : [];
    });
    const staying = new Set(held.map(({ row }) => row));
    const going = rows.filter((row) => !staying.has(row));
    const attempts = new Map(going.map((row) => [keyOf(row), this.begin(keyOf(row))]));
    this.host.changed?.();
    const outcomes = going.length ? await send(going) : [];
    for (const outcome of outcomes) void this.hear(outcome, attempts.get(keyOf(outcome.row))!);
    return [...outcomes, ...held];
  }

  private begin(key: string): Attempt {
    const attempt: Attempt = { day: this.day, state: 'sent', records: (this.booked.get(key) ?? none).count };
    this.own.set(key, [...(this.own.get(key) ?? []), attempt]);
    return attempt;
  }

  /** An answer that is late may stay away once more, and come after all. What it says is of its own attempt alone. */
  private async hear(outcome: RowOutcome, attempt: Attempt): Promise<void> {
    const known = await inTheEnd(outcome);
    const { row, state, later } = known;
    const key = keyOf(row);
    if (state === 'done' || state === 'unknown') attempt.state = state;
    else
      this.own.set(
        key,
        (this.own.get(key) ?? []).filter((one) => one !== attempt),
      );
    this.host.changed?.();
    if (later) return this.hear(known, attempt);
  }
}

/** An account's subscription to one issue. */
export const subscriptionRequest = (row: TradeRow, { remark = '', isTrial }: RequestWishes): InstrOrderRequest => ({
  datas: [row],
  params: { investstrategy: remark, risk_precalc: isTrial ? risk_precalc : '0' },
});

/** One request for each of them, and none for what has been subscribed to meanwhile. */
export const subscribing = (
  subscribed: Subscribed,
  clock: Clock,
): Required<Pick<SendOrderHost, 'requestOf' | 'sendRows'>> => ({
  requestOf: subscriptionRequest,
  sendRows: (host, chosen, requestOf) =>
    subscribed.follow(chosen, async (going) => {
      const sent = await inTurn(clock, going, (row) => sendRows(host, [row], requestOf));
      return sent.flat();
    }),
});
