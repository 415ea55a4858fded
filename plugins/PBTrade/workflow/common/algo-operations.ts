import {
  algoStatusSets,
  Constants,
  PBDicts as F,
  instr_QXAlgo_status_props,
  type LbmAnswer,
  outcomesIn,
  type RowOutcome,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { observable, runInAction } from 'mobx';
import { Unsettled } from '../../rules/common/unsettled';

// What users do to algorithms that are at work, and what went wrong with it.

const failures = new Set<string>([...algoStatusSets.operateFailed, ...algoStatusSets.replaceFailed]);
const { suspendfail, restartfail } = Constants.instr_QXAlgo_status_enum;
const captions: Readonly<Record<string, { readonly text: string }>> = {
  ...instr_QXAlgo_status_props,
  [suspendfail]: { text: '算法暂停失败' },
  [restartfail]: { text: '算法重启失败' },
};

export class AlgoOperations {
  private readonly sent: Unsettled;
  /** What the firm said when it refused, by instruction. */
  private readonly refusals = observable.map<string, string>();
  /** Failures that their user has seen. */
  private readonly read = observable.set<string>();

  constructor(record: (kid: string) => TradeRow | undefined) {
    this.sent = new Unsettled(record, [F.FN_ALGO_STATUS, F.FN_ALGO_FAIL_STATUS, F.FN_PARAMVALUESTK, F.FN_INSTRPRICE]);
  }

  /** Nothing is sent for an instruction until a push or a refusal has told what became of the last time. */
  async run(rows: readonly TradeRow[], send: () => Promise<readonly LbmAnswer[]>): Promise<readonly RowOutcome[]> {
    if (rows.some((row) => this.sent.holds(row))) return [];
    this.sent.sending(rows);
    // a failure that comes from here on is another one
    this.forget(rows, false);
    const [answer] = await send();
    const outcomes = answer ? outcomesIn(rows, answer) : [];
    runInAction(() => {
      for (const { row, state, reason } of outcomes) if (state === 'refused') this.refusals.set(kidOf(row), reason);
    });
    // said twice it does no harm: who got no answer may say it again
    this.sent.answered(outcomes.map((one) => (one.state === 'unknown' ? { ...one, state: 'refused' } : one)));
    return outcomes;
  }

  /** What went wrong the last time, or "". */
  faultOf(row: TradeRow): string {
    const kid = kidOf(row);
    const refusal = this.refusals.get(kid);
    if (refusal) return refusal;
    const status = textOf(row[F.FN_ALGO_FAIL_STATUS]);
    return !this.read.has(kid) && failures.has(status) ? (captions[status]?.text ?? '算法操作失败') : '';
  }

  markRead(rows: readonly TradeRow[]): void {
    this.forget(rows, true);
  }

  private forget(rows: readonly TradeRow[], isRead: boolean): void {
    runInAction(() => {
      for (const kid of rows.map(kidOf)) {
        this.refusals.delete(kid);
        if (isRead) this.read.add(kid);
        else this.read.delete(kid);
      }
    });
  }
}

const kidOf = (row: TradeRow) => textOf(row[F.FN_KID]);
