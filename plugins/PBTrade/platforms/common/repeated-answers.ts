import {
  askBeforeForm,
  businessProps,
  type Clock,
  DONE_SINCE,
  isInstrFinalState,
  last_order_flag_const,
  NOT_SENT,
  numberOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RowOutcome } from '../../order-entry/common/contracts';
import type { SentAnswers } from '../../rules/common/sent-answers';
import type { Quote, QuoteAnswer } from './quote-answer';

export interface RepeatHost {
  readonly sent: SentAnswers;
  readonly clock: Pick<Clock, 'passed'>;
  /** Of the day. */
  instructions(): Iterable<TradeRow>;
  /** Whether the user means it. */
  ask(question: string): Promise<unknown>;
}

/** How somebody has answered a whole declaration already: lists may show it until that is ordered. '' when nobody has. */
export function answerAmong(instrs: Iterable<TradeRow>, { stkcode, projectid, terms, sides }: Quote): string {
  const { exec_id, ordersno } = sides[0]!.terms;
  const number = (row: TradeRow, name: string) => [row[name], row['cbpconfer_id']].map(textOf).join();
  const isMeant = (row: TradeRow) =>
    exec_id
      ? number(row, 'exec_id') === number({ ...terms, exec_id }, 'exec_id') && `${row['projectid']}` === `${projectid}`
      : textOf(ordersno) !== '' && textOf(row['contractno']) === textOf(ordersno);
  for (const row of instrs) {
    if (textOf(row['stkcode']) !== stkcode || !isMeant(row)) continue;
    // what was taken back or thrown out answers nothing
    const isOver = isInstrFinalState(row) || row['lastorderflag'] === last_order_flag_const.wasteOrder;
    if (!isOver || numberOf(row['matchqty'])) return textOf(businessProps[textOf(row['bsflag'])]?.text);
  }
  return '';
}

/** For one answer to a quote, from before it is filled in. Nothing comes back when its user has answered before, and doesn't mean it again. */
export async function beginAnswer({ sent, clock, ask, instructions }: RepeatHost, quote: Quote) {
  // who refuses what he has taken answers it twice, too
  const numbers = quote.sides.map(({ terms: { bsFlag: _, ...number } }) => number);
  const key = JSON.stringify([quote.stkcode, quote.terms, numbers]);
  const tell = (before: string) => before && `已提交过对该报价的应答（${before}），请先核对指令。确定再次应答？`;
  const doubtAbout = () => {
    const doubt = sent.doubtAbout([key], String, ([before = '']) => tell(before));
    // of a part there may be more
    if (!quote.isWhole) return doubt;
    const among = () => answerAmong(instructions(), quote);
    const before = sent.about(key) || among();
    return {
      text: tell(before),
      cameSince: (keys: readonly string[]) => (!before && among() ? keys : doubt.cameSince(keys)),
      doneSince: () => (among() ? `该报价已有应答（${among()}），本次未提交，请核对指令` : DONE_SINCE),
    };
  };
  const whyNot = await askBeforeForm(doubtAbout, ask, clock);
  if (!whyNot) return undefined;
  return {
    /** The answer to the first one may come while this one is filled in. */
    async send(answer: Pick<QuoteAnswer, 'send'>, input: TradeRow) {
      const errmsg = input['risk_precalc'] ? '' : await whyNot(key);
      return errmsg ? [{ errcode: NOT_SENT, errmsg, isUnsent: true }] : answer.send(input);
    },
    note: (outcome: RowOutcome) => sent.note(key, quote.name, outcome),
  };
}
