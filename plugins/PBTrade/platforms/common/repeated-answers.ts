import { askBeforeForm, type Clock, NOT_SENT, type TradeRow } from '@ob/trade';
import type { RowOutcome } from '../../order-entry/common/contracts';
import type { SentAnswers } from '../../rules/common/sent-answers';
import type { Quote, QuoteAnswer } from './quote-answer';

export interface RepeatHost {
  readonly sent: SentAnswers;
  readonly clock: Pick<Clock, 'passed'>;
  /** Whether the user means it. */
  ask(question: string): Promise<unknown>;
}

/** For one answer to a quote, from before it is filled in. Nothing comes back when its user has answered before, and doesn't mean it again. */
export async function beginAnswer({ sent, clock, ask }: RepeatHost, quote: Quote) {
  const key = JSON.stringify([quote.stkcode, quote.terms, quote.sides.map(({ terms }) => terms)]);
  const tell = (before: string) => before && `已提交过对该报价的应答（${before}），请先核对指令。确定再次应答？`;
  const doubtAbout = () => {
    const doubt = sent.doubtAbout([key], String, ([before = '']) => tell(before));
    // of a part there may be more; a whole one is answered once, though the list may show it until that is ordered
    return quote.isWhole ? { ...doubt, text: tell(sent.about(key)) } : doubt;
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
