import {
  DONE_SINCE,
  type Doubt,
  isInstrFinalState,
  last_order_flag_const,
  numberOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SentAnswers } from './sent-answers';

/** What is declared or answered once, by whichever window or user its instructions tell. */
export interface AnsweredOnce {
  /** Under which `SentAnswers` has it. */
  readonly key: string;
  /** The day's instructions that answer it, those too that came to nothing. */
  found(): readonly TradeRow[];
  /** What such an instruction says to it. */
  nameOf(instr: TradeRow): string;
  /** Whether it speaks against another one. */
  counts?(instr: TradeRow): boolean;
  question(before: string): string;
  /** Somebody else has answered while its user filled in his own. */
  since?(name: string): string;
}

/** Neither done, nor taken back, refused or thrown out. */
export const isUnderWay = (instr: TradeRow): boolean =>
  !isInstrFinalState(instr) && textOf(instr['lastorderflag']) !== last_order_flag_const.wasteOrder;
const isInForce = (instr: TradeRow) => isUnderWay(instr) || numberOf(instr['matchqty']) > 0;

/** Records tell of other windows, and of answers that came to nothing; `sent` of those that have no record yet. */
export function doubtOfOnce(sent: SentAnswers, once: AnsweredOnce): Doubt<string> {
  const { key, found, nameOf, counts = isInForce, question, since } = once;
  const known = () => found().filter(counts).map(nameOf)[0] ?? '';
  const { text, cameSince } = sent.doubtAbout([key], String, String);
  const before = text || known() || (found().length < sent.countDone(key) ? sent.about(key) : '');
  return {
    text: before && question(before),
    cameSince: (keys) => (!before && known() ? keys : cameSince(keys)),
    doneSince: () => (known() && since?.(known())) || DONE_SINCE,
  };
}
