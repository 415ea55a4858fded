import { type Clock, PBDicts as F, type RowOutcome, type TradeRow } from '@ob/trade';
import { ANSWERS_END } from '../../data/common/requests';
import type { UntoldInstrs } from '../../data/common/untold-instrs';

/**
 * Instructions whose make-up was sent and not refused. The firm marks them in their records; until that has come nobody makes
 * them up again. Without an answer the firm's records have to be complete once more before one is free: a push may be
 * missing just as the answer is, or the order waits there.
 */
export class MadeUp {
  /** Until when an answer may come. One that was done has no such time. */
  private readonly sent = new Map<unknown, number>();

  constructor(
    private readonly clock: Pick<Clock, 'passed'>,
    private readonly untold: Pick<UntoldInstrs, 'isSettled'>,
  ) {}

  stateOf(instr: TradeRow): 'free' | 'sent' | 'doubtful' {
    const kid = instr[F.FN_KID];
    const until = this.sent.get(kid);
    if (until === undefined) return 'free';
    if (this.clock.passed() < until) return 'sent';
    if (!this.untold.isSettled(until, instr)) return 'doubtful';
    this.sent.delete(kid);
    return 'free';
  }

  sending(rows: readonly TradeRow[]): void {
    for (const { kid } of rows) this.sent.set(kid, this.clock.passed() + ANSWERS_END);
  }

  /** What is known in the end. */
  answered({ row: { kid }, state }: RowOutcome): void {
    if (state === 'refused') this.sent.delete(kid);
    else if (state === 'done') this.sent.set(kid, Number.POSITIVE_INFINITY);
  }
}
