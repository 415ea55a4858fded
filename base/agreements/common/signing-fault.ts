import { type TradeRow, textOf } from '../../core/common/trade/row';
import { agree_stat } from '../../core/common/vocabulary/codes/client';

export interface SignAnswer {
  errcode: number;
  errmsg: string;
  /** The agreements, in the first list. */
  results: TradeRow[][];
}

/** Why an agreement isn't signed, or ''. The firm may take a signature and still not count it; where it says nothing more, it does. */
export function signingFault(answer: SignAnswer | undefined): string {
  if (answer?.errcode !== 0) return answer?.errmsg || '没有应答';
  const state = textOf(answer.results[0]?.[0]?.['agree_stat']);
  return state && state !== agree_stat.sign ? '协议未生效' : '';
}
