import { ApproveResult, PBDicts as F, isAwaitTrader, isHedge, type TradeRow, textOf, type UserPosts } from '@ob/trade';
import { functionTypeOf } from '../../rules/common/function-types';
import type { ApproveHost } from './approve';
import { answerShown, answersBy } from './hands';
import { type HedgeHost, HedgeInstrApproveExec } from './hedge-orders';
import { heardOfRecords } from './seen-answers';
import { countOf, type ExchangeHost, heardOfExchange } from './thrown-out';

export interface AnswerHost {
  readonly stock: ApproveHost['rules'];
  readonly hedges: Omit<HedgeHost, 'adapter' | 'posts'>;
  readonly exchange: ExchangeHost;
  posts(): UserPosts;
  uid(): unknown;
}

/**
 * How answers to instructions go out, and what became of them: by the firm's answers, its records, and the exchange. Hedges are carried
 * out by their terms, and not ordered at once.
 */
export function answerRules({ stock, hedges: hedgeHost, exchange, posts, uid }: AnswerHost): ApproveHost['rules'] {
  /** Whoever says yes to it gives it to the exchange. */
  const isOrderedNow = (row: TradeRow) => functionTypeOf(row, posts()) === 'order';
  /** With an approver it is over: he has no list of what has failed. */
  const leftToDo = (record: TradeRow) =>
    isAwaitTrader(record, uid()) ? '指令仍在待处理，可重新执行或拒绝' : '审批已通过，可由下达人追单或撤单';
  return {
    calcApproveData: (approval) => stock.calcApproveData(approval),
    async approveOrder(approval) {
      const { datas = [], opType, again } = approval;
      const hedges = opType === ApproveResult.PASS ? datas.filter(isHedge) : [];
      const others = datas.filter((row) => !hedges.includes(row));
      const adapter = {
        orderAdapter: (rows: readonly TradeRow[]) => stock.approveOrder({ datas: rows, opType, again }),
      };
      const ordered = opType === ApproveResult.REJECT ? [] : others.filter(isOrderedNow);
      const atExchange = new Map(ordered.map((row) => [row[F.FN_KID], countOf(exchange.record(row[F.FN_KID]))]));
      const own = uid();
      const answered = new Map(others.map(({ kid }) => [kid, answersBy(own, exchange.record(kid))]));
      const isShown = answerShown(own, opType === ApproveResult.REJECT ? 'refused' : 'passed');
      const isSeen = (record: TradeRow, isInTime: boolean) => {
        const before = atExchange.get(record[F.FN_KID]);
        if (before === undefined) return isShown(record, answered.get(record['kid']) ?? 0);
        // by himself, since he has pressed
        const isOwn = textOf(record[F.FN_ORDEROPERID]) === textOf(own);
        return !isInTime && isOwn && countOf(record) > before;
      };
      const sendOthers = () =>
        heardOfRecords(exchange, others, isSeen, () => stock.approveOrder({ ...approval, datas: others }));
      const outcomes = [
        hedges.length ? HedgeInstrApproveExec({ ...hedgeHost, posts, adapter }, hedges) : [],
        others.length ? heardOfExchange(exchange, ordered, sendOthers, leftToDo) : [],
      ];
      return (await Promise.all(outcomes)).flat();
    },
  };
}
