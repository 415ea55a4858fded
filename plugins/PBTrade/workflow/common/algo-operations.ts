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

// What users do to algorithms that are at work, and what went wrong with it.

const failures = new Set<string>([...algoStatusSets.operateFailed, ...algoStatusSets.replaceFailed]);
const { suspendfail, restartfail } = Constants.instr_QXAlgo_status_enum;
const captions: Readonly<Record<string, { readonly text: string }>> = {
  ...instr_QXAlgo_status_props,
  [suspendfail]: { text: '算法暂停失败' },
  [restartfail]: { text: '算法重启失败' },
};

export class AlgoOperations {
  /** What is on its way, by operation and instruction. */
  private readonly sent = new Set<string>();
  /** What the firm said when it refused, by instruction. */
  private readonly refusals = observable.map<string, string>();
  /** Failures that their user has seen. */
  private readonly read = observable.set<string>();

  /**
   * Nothing is said twice while its answer is awaited. It waits for nothing else, no push either: there may have been nothing
   * to change, or another terminal may have undone it since, and an algorithm that can't be paused trades on.
   */
  async run(
    operation: string,
    rows: readonly TradeRow[],
    send: () => Promise<readonly LbmAnswer[]>,
  ): Promise<readonly RowOutcome[]> {
    const keys = rows.map((row) => `${operation}:${kidOf(row)}`);
    if (keys.some((key) => this.sent.has(key))) {
      return rows.map((row) => ({ row, state: 'kept', reason: '已发送，尚未收到应答' }));
    }
    for (const key of keys) this.sent.add(key);
    // a failure that comes from here on is another one
    this.forget(rows, false);
    const [answer] = await send().finally(() => {
      for (const key of keys) this.sent.delete(key);
    });
    const outcomes = answer ? outcomesIn(rows, answer) : [];
    runInAction(() => {
      for (const { row, state, reason } of outcomes) if (state === 'refused') this.refusals.set(kidOf(row), reason);
    });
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
