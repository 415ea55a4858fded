import { askBeforeForm, businessProps, type Clock, NOT_SENT, type TradeRow, textOf } from '@ob/trade';
import type { RowOutcome } from '../../order-entry/common/contracts';
import { type AnsweredOnce, doubtOfOnce } from '../../rules/common/answered-once';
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

/** The day's instructions that answer a whole declaration: lists may show it until one is ordered. */
function answersAmong(instrs: Iterable<TradeRow>, { stkcode, projectid, terms, sides }: Quote): readonly TradeRow[] {
  const { exec_id, ordersno, bsFlag } = sides[0]!.terms;
  const nameOf = (row: TradeRow) => [row['exec_id'], row['cbpconfer_id'], row['projectid']].map(textOf).join();
  const isMeant = (row: TradeRow) =>
    exec_id
      ? nameOf(row) === nameOf({ ...terms, exec_id, projectid })
      : // who stands between two sides gives both of them one number
        textOf(ordersno) !== '' && textOf(row['contractno']) === textOf(ordersno) && row['bsflag'] === bsFlag;
  return [...instrs].filter((row) => textOf(row['stkcode']) === stkcode && isMeant(row));
}

/** For one answer to a quote, from before it is filled in. Nothing comes back when its user has answered before, and doesn't mean it again. */
export async function beginAnswer({ sent, clock, ask, instructions }: RepeatHost, quote: Quote) {
  // who refuses what he has taken answers it twice, too
  const numbers = quote.sides.map(({ opType, terms: { bsFlag: _, ...number } }) => ({ opType, ...number }));
  const key = JSON.stringify([quote.stkcode, quote.terms, numbers]);
  const question = (before: string) => before && `已提交过对该报价的应答（${before}），请先核对指令。确定再次应答？`;
  const once: AnsweredOnce = {
    ...{ key, question, found: () => answersAmong(instructions(), quote) },
    nameOf: ({ bsflag }) => textOf(businessProps[textOf(bsflag)]?.text),
    since: (name) => `该报价已有应答（${name}），本次未提交，请核对指令`,
  };
  // of a part there may be more
  const doubtAbout = () =>
    quote.isWhole ? doubtOfOnce(sent, once) : sent.doubtAbout([key], String, ([before = '']) => question(before));
  const whyNot = await askBeforeForm(key, doubtAbout, ask, clock);
  if (!whyNot) return undefined;
  return {
    /** The answer to the first one may come while this one is filled in. */
    async send(answer: Pick<QuoteAnswer, 'send'>, input: TradeRow) {
      const errmsg = input['risk_precalc'] ? '' : await whyNot();
      return errmsg ? [{ errcode: NOT_SENT, errmsg, isUnsent: true }] : answer.send(input);
    },
    note: (outcome: RowOutcome) => sent.note(key, quote.name, outcome),
  };
}
