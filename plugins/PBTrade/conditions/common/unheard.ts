import {
  buildStkid,
  type Doubt,
  type KeptDoubts,
  type LbmAnswer,
  outcomeIn,
  parseStkid,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { doubtOfOrders } from '../../confirm-popups/common/send-order';
import { singlesOf, type UntoldInstrs } from '../../data/common/untold-instrs';
import { SentAnswers } from '../../rules/common/sent-answers';
import { conditionCommands } from './condition-requests';
import type { ConditionRow } from './condition-row';

export type ConditionSubject = Pick<ConditionRow, 'projectid' | 'fx_stkid' | 'bsflag'>;

const keyOf = (...words: readonly unknown[]) => words.map(textOf).join();
export const subjectOf = ({ projectid, fx_stkid, bsflag }: ConditionSubject) => keyOf(projectid, fx_stkid, bsflag);

/** An order for the same; one for a basket is for all that this has. */
const subjectsOf = (order: TradeRow): string[] =>
  singlesOf(order).map(({ projectid, market, stkcode, bsflag }) =>
    keyOf(projectid, buildStkid(textOf(market), textOf(stkcode)), bsflag),
  );

const tell = ({ length }: readonly unknown[]) =>
  `${length}条与此前结果未知的条件单账户、证券、方向相同，可能重复，请先核对`;

const orderOf = ({ projectid, fx_stkid, bsflag }: ConditionSubject): TradeRow => ({
  ...parseStkid(fx_stkid),
  projectid,
  bsflag,
});

/** That condition orders may repeat orders that went out at once, as nobody knows what became of those. */
export function besideUnknownOrders<T extends ConditionSubject>(untold: UntoldInstrs, wanted: readonly T[]): Doubt<T> {
  const { text, cameSince } = doubtOfOrders(untold, wanted.map(orderOf));
  return {
    text,
    cameSince(agreed) {
      // a sheet has thousands
      const conditions = new Map(agreed.map((one) => [orderOf(one), one]));
      return cameSince([...conditions.keys()]).map((order) => conditions.get(order)!);
    },
  };
}

/** One leaves whose user was asked about such orders: with the next one he isn't asked again about those that have come. */
export function leavesBesideOrders(untold: UntoldInstrs, { cmd, strategy_info }: TradeRow): void {
  if (cmd !== conditionCommands.create) return;
  const { stkid, ...order } = strategy_info as ConditionSubject & { stkid: string };
  untold.repeated([orderOf({ ...order, fx_stkid: stkid })]);
}

/** Some turned out to stand while their user was asked about them. `left`: others that didn't go out because of these. */
export function toldSince(count: number, left = 0): string {
  const rest = left ? `其余${left}条也未提交，请删除重复的后重新提交` : '请核对';
  return `${count}条此前结果未知或他人下达的提交已成功，本次未再提交，${rest}`;
}

/** New condition orders of which nobody knows whether they stand: whoever places the same again may have two that fire. */
export class UnheardConditions {
  private readonly sent: SentAnswers;
  /** What their user was told of them when he was asked about an order for the same. */
  private readonly told = new Map<string, string>();
  /** What he has ordered beside: he isn't asked about that with each order. */
  private readonly accepted = new Map<string, string>();

  constructor(kept?: KeptDoubts) {
    this.sent = new SentAnswers(kept);
  }

  /** It leaves: from now on nobody knows, also on a page that comes next. */
  note({ cmd, strategy_info }: TradeRow, answering: Promise<LbmAnswer>): void {
    if (cmd !== conditionCommands.create) return;
    const order = strategy_info as TradeRow;
    const key = keyOf(order['projectid'], order['stkid'], order['bsflag']);
    this.told.delete(key);
    this.accepted.delete(key);
    this.sent.note(
      key,
      '',
      answering.then((answer) => outcomeIn(order, answer)),
    );
  }

  /** That some of these may be there already. */
  doubtAbout<T extends ConditionSubject>(orders: readonly T[]): Doubt<T> {
    return this.sent.doubtAbout(orders, subjectOf, tell);
  }

  /** That orders which go out at once may repeat some of these. */
  besideOrders(orders: readonly TradeRow[]): Doubt<TradeRow> {
    const isOpen = (key: string) => this.accepted.get(key) !== this.sent.about(key);
    const open = orders.flatMap(subjectsOf).filter(isOpen);
    for (const key of open) this.told.set(key, this.sent.about(key));
    const { text, cameSince } = this.sent.doubtBeside(open, String, tell);
    return { text, cameSince: (agreed) => agreed.filter((one) => cameSince(subjectsOf(one)).length) };
  }

  /** Such orders leave. Those of files ask nobody. */
  ordered(orders: readonly TradeRow[]): void {
    for (const key of orders.flatMap(subjectsOf)) {
      const known = this.told.get(key);
      if (known !== undefined) this.accepted.set(key, known);
    }
  }
}
