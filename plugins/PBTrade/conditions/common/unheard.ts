import { type LbmAnswer, outcomesIn, type TradeRow, textOf } from '@ob/trade';
import type { KeptDoubts } from '../../rules/common/kept-doubts';
import { SentAnswers } from '../../rules/common/sent-answers';
import { conditionCommands } from './condition-requests';
import type { ConditionRow } from './condition-row';

export type ConditionSubject = Pick<ConditionRow, 'projectid' | 'fx_stkid' | 'bsflag'>;

const keyOf = (...words: readonly unknown[]) => words.map(textOf).join();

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

  /** That some of these may be there already; or ''. */
  doubtAbout(orders: readonly ConditionSubject[]): string {
    const { length } = orders.filter((one) => this.sent.doubtAbout(keyOf(one.projectid, one.fx_stkid, one.bsflag)));
    return length ? `${length}条与此前结果未知的条件单账户、证券、方向相同，可能重复，请先核对。` : '';
  }
}
