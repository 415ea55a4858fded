import { PBDicts as F, type LbmAnswer, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import type { Callback } from '../../data/common/request-service';

/** What became of a request. Of one that is unknown the pushes will tell; until then it must not be sent again. */
export type RequestOutcome = 'done' | 'refused' | 'unknown';

export function outcomeOf(answer: LbmAnswer): RequestOutcome {
  if (answer.errcode === TIMED_OUT) return 'unknown';
  return Number(answer.errcode || answer.errno || 0) === 0 ? 'done' : 'refused';
}

/** The answer, whatever it says. */
export function answerTo(send: (callback: Callback) => void): Promise<LbmAnswer> {
  return new Promise((resolve) => send((error, answer) => resolve((error ?? answer)!)));
}

/** The good answer. Another one rejects, as it stands. */
export function successOf(send: (callback: Callback) => void): Promise<LbmAnswer> {
  return new Promise((resolve, reject) => send((error, answer) => (error ? reject(error) : resolve(answer!))));
}

/** Requests about instructions go out for one instruction at a time. */
export function byInstruction(rows: readonly TradeRow[]): TradeRow[][] {
  const groups = new Map<string, TradeRow[]>();
  for (const row of rows) {
    const key = textOf(row[F.FN_INSTRSNO]);
    const group = groups.get(key);
    if (group) group.push(row);
    else groups.set(key, [row]);
  }
  return [...groups.values()];
}
