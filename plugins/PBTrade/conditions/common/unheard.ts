import { type LbmAnswer, outcomesIn, type TradeRow, textOf } from '@ob/trade';
import type { KeptDoubts } from '../../rules/common/kept-doubts';
import { SentAnswers } from '../../rules/common/sent-answers';
import { conditionCommands } from './condition-requests';
import type { ConditionRow } from './condition-row';

export type ConditionSubject = Pick<ConditionRow, 'projectid' | 'fx_stkid' | 'bsflag'>;

const keyOf = (...words: readonly unknown[]) => words.map(textOf).join();
const subjectOf = ({ projectid, fx_stkid, bsflag }: ConditionSubject) => keyOf(projectid, fx_stkid, bsflag);

/** Some turned out to stand while their user was asked about them. `left`: others that didn't go out because of these. */
export function toldSince(count: number, left = 0): string {
  const rest = left ? `其余${left}条也未提交，请删除重复的后重新提交` : '请核对';
  return `${count}条此前结果未知的条件单已提交成功，本次未再提交，${rest}`;
}

/** New condition orders of which nobody knows whether they stand: whoever places the same again may have two that fire. */
export class UnheardConditions {
  private readonly sent: SentAnswers;

  constructor(kept?: KeptDoubts) {
    this.sent = new SentAnswers(kept);
  }

  note({ cmd, strategy_info }: TradeRow, answer: LbmAnswer): void {
    if (cmd !== conditionCommands.create) return;
    const order = strategy_info as TradeRow;
    this.sent.note(keyOf(order['projectid'], order['stkid'], order['bsflag']), '', outcomesIn([order], answer)[0]!);
  }

  /** Called with the question about them. Its answer tells which of them turn out to stand while it is read. */
  watch<T extends ConditionSubject>(orders: readonly T[]): () => T[] {
    const watched = orders.map((order) => ({ order, isDone: this.sent.watch(subjectOf(order)) }));
    return () => watched.flatMap(({ order, isDone }) => (isDone() ? order : []));
  }

  /** That some of these may be there already; or ''. */
  doubtAbout(orders: readonly ConditionSubject[]): string {
    const { length } = orders.filter((one) => this.sent.doubtAbout(subjectOf(one)));
    return length ? `${length}条与此前结果未知的条件单账户、证券、方向相同，可能重复，请先核对。` : '';
  }
}
