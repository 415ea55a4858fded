import { bsFlagConst, PBDicts as F, isInstrFinalState, numberOf, risk_precalc, type TradeRow, textOf } from '@ob/trade';
import { inTheEnd, type RowOutcome } from '../../rules/common/answers';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { RequestWishes } from '../../rules/common/order-request';

// An account subscribes once to each issue. What was sent counts from the moment that it goes out, whether the firm's push
// is there yet or not.

const keyOf = (row: TradeRow) => [F.FN_PROJECTID, F.FN_MARKET, F.FN_STKCODE].map((name) => textOf(row[name])).join(':');

/** Taken back or refused, it doesn't count. What has got its lots does. */
const isInForce = (instr: TradeRow) =>
  !isInstrFinalState(instr) || numberOf(instr[F.FN_MATCHQTY]) === numberOf(instr[F.FN_INSTRQTY]);

type State = 'sent' | 'done' | 'unknown';

export class Subscribed {
  private readonly own = new Map<string, State>();
  private booked: ReadonlyMap<string, boolean> = new Map();

  constructor(private readonly instructions: () => Iterable<TradeRow>) {}

  /** Reads the day's records. */
  look(): void {
    const booked = new Map<string, boolean>();
    for (const row of this.instructions()) {
      if (textOf(row[F.FN_BSFLAG]) !== bsFlagConst.XGSG) continue;
      const key = keyOf(row);
      booked.set(key, booked.get(key) || isInForce(row));
    }
    this.booked = booked;
  }

  /** Why an order row stays behind, or what its user has to know of it. */
  stateOf(row: TradeRow): { isHasError?: true; isDoubtful?: true; remark?: string } {
    const key = keyOf(row);
    const isBooked = this.booked.get(key);
    if (isBooked) return { isHasError: true, remark: '已申购，不能重复申购' };
    const own = this.own.get(key);
    if (own === 'sent') return { isHasError: true, remark: '已发送，正在等待结果' };
    // it was taken back since, or refused by an approver
    if (isBooked === false || !own) return {};
    return own === 'done'
      ? { isHasError: true, remark: '已申购，不能重复申购' }
      : { isDoubtful: true, remark: '上次申购未见结果，请先核对申购指令' };
  }

  /** Remembers rows from the moment that they go out until it is known what became of them. */
  async follow(rows: readonly TradeRow[], send: () => Promise<RowOutcome[]>): Promise<RowOutcome[]> {
    for (const row of rows) this.own.set(keyOf(row), 'sent');
    const outcomes = await send();
    for (const outcome of outcomes) void inTheEnd(outcome).then((known) => this.answered(known));
    return outcomes;
  }

  private answered({ row, state }: RowOutcome): void {
    if (state === 'done' || state === 'unknown') this.own.set(keyOf(row), state);
    else this.own.delete(keyOf(row));
  }
}

/** An account's subscription to one issue. */
export const subscriptionRequest = (row: TradeRow, { remark = '', isTrial }: RequestWishes): InstrOrderRequest => ({
  datas: [row],
  params: { investstrategy: remark, risk_precalc: isTrial ? risk_precalc : '0' },
});
