import { type Doubt, type KeptDoubts, type LbmAnswer, outcomesIn, type TradeRow, textOf } from '@ob/trade';
import { SentAnswers } from '../../rules/common/sent-answers';
import { conditionCommands } from './condition-requests';
import type { ConditionRow } from './condition-row';

export type ConditionSubject = Pick<ConditionRow, 'projectid' | 'fx_stkid' | 'bsflag'>;

const keyOf = (...words: readonly unknown[]) => words.map(textOf).join();
export const subjectOf = ({ projectid, fx_stkid, bsflag }: ConditionSubject) => keyOf(projectid, fx_stkid, bsflag);

/** Some turned out to stand while their user was asked about them. `left`: others that didn't go out because of these. */
export function toldSince(count: number, left = 0): string {
  const rest = left ? `其余${left}条也未提交，请删除重复的后重新提交` : '请核对';
  return `${count}条此前结果未知或他人下达的条件单已提交成功，本次未再提交，${rest}`;
}

/** New condition orders of which nobody knows whether they stand: whoever places the same again may have two that fire. */
export class UnheardConditions {
  private readonly sent: SentAnswers;

  constructor(kept?: KeptDoubts) {
    this.sent = new SentAnswers(kept);
  }

  /** It leaves: from now on nobody knows, also on a page that comes next. */
  note({ cmd, strategy_info }: TradeRow, answering: Promise<LbmAnswer>): void {
    if (cmd !== conditionCommands.create) return;
    const order = strategy_info as TradeRow;
    const key = keyOf(order['projectid'], order['stkid'], order['bsflag']);
    this.sent.note(
      key,
      '',
      answering.then((answer) => outcomesIn([order], answer)[0]!),
    );
  }

  /** That some of these may be there already. */
  doubtAbout<T extends ConditionSubject>(orders: readonly T[]): Doubt<T> {
    const tell = ({ length }: readonly string[]) =>
      `${length}条与此前结果未知的条件单账户、证券、方向相同，可能重复，请先核对。`;
    return this.sent.doubtAbout(orders, subjectOf, tell);
  }
}
