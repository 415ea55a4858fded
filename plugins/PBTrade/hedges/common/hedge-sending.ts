import { answerTo, type LbmAnswer, outcomeOf, processLog, type TradeRow, textOf } from '@ob/trade';
import type { PublicCache } from '../../data/common/public-cache';
import type { TradeRequestService } from '../../data/common/request-service';
import { sentHedges } from './hedge-types';

export interface HedgeSendingHost {
  readonly publicCache: Pick<PublicCache, 'getCache' | 'setCache'>;
  readonly requests: Pick<TradeRequestService, 'instrOrderMulti'>;
}

/** Its monitor knows it before its instructions can come back. `isDirect`: nobody else has to say yes to it. */
export async function orderHedge(
  { publicCache, requests }: HedgeSendingHost,
  request: TradeRow,
  isDirect: boolean,
): Promise<LbmAnswer> {
  const hedgeuuid = textOf(request['hedgeuuid']);
  const { invalid, toOrder } = sentHedges(publicCache);
  invalid[hedgeuuid] = { hedgeuuid };
  if (isDirect) toOrder[hedgeuuid] = { hedgeuuid };
  // one that is refused after its fate was told as unknown doesn't run either
  const hear = (answer: LbmAnswer) => {
    void answer.later?.then(hear);
    if (outcomeOf(answer) !== 'refused') return;
    processLog.error('[HedgeOrder]', '[instrOrderMulti]', answer);
    delete invalid[hedgeuuid];
    delete toOrder[hedgeuuid];
  };
  const answer = await answerTo((callback) => requests.instrOrderMulti(request, callback));
  hear(answer);
  return answer;
}
