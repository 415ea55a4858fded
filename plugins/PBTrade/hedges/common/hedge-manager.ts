import { Constants, processLog, WK_SUBTOPIC } from '@ob/trade';
import type { Due } from './hedge-pieces';
import { type HedgeProgress, isDone, piecesDue, type WatchedHedge } from './hedge-progress';
import type { HedgeParams } from './hedge-types';

const { hedgeStrategyStatus: status } = Constants;

/** What the window is asked to do. It is counted from the hedge's beginning, so that asking twice orders nothing twice. */
export interface PiecesRequest extends Due {
  readonly hedgeuuid: string;
  readonly firstKeyId: string;
}

/** How far a hedge should be told to have come. */
export interface StatusRequest extends WatchedHedge {
  readonly reason?: string;
}

/**
 * The hedges that have started: it says when the next pieces are due and when all is done. What the firm's records say
 * counts: nothing is ordered before they show that the hedge has started, and nothing after they show its end.
 */
export class HedgeManager {
  private readonly queue = new Map<string, WatchedHedge>();

  constructor(private readonly push: (subTopic: string, data: PiecesRequest | StatusRequest) => void) {}

  /** Its basis is there, or nobody waits for one. */
  addHedgeInstr(hedge: WatchedHedge): void {
    this.queue.set(hedge.hedgeuuid, hedge);
    if (Number(hedge.hedgeparams.status) < status.start) this.setStatus(hedge, status.start);
  }

  follow(changes: readonly HedgeProgress[]): void {
    for (const progress of changes) {
      const hedge = this.queue.get(progress.hedgeuuid);
      if (!hedge) continue;
      if (progress.status === status.end) this.removeHedgeInstr(progress.hedgeuuid);
      else if (progress.status >= status.start) this.goOn(hedge, progress);
    }
  }

  removeHedgeInstr(uuid: string): void {
    if (!this.queue.delete(uuid)) return;
    processLog.info(`[WKHedgeManager.removeHedgeInstr] 移除对冲监控: uuid=[${uuid}]`);
  }

  /** The window ends them itself, because it has to say which of them could not be ended. */
  clearHedgeInstr(): void {
    processLog.info('[WKHedgeManager.clearHedgeInstr] 清空对冲监控队列');
    this.queue.clear();
  }

  private goOn(hedge: WatchedHedge, progress: HedgeProgress): void {
    const { hedgeuuid, hedgeparams } = hedge;
    const { stock, futures } = progress;
    const due = piecesDue(hedgeparams, progress);
    for (const leg of ['stock', 'futures'] as const) {
      const request = { hedgeuuid, firstKeyId: hedge[leg].keyId, ...due[leg] };
      if (due[leg].pieces || due[leg].part) this.push(WK_SUBTOPIC.HedgeBatchOrder, request);
    }
    if (stock.part >= 1 && futures.part >= 1) return this.setStatus(hedge, status.end, '全部成交');
    const hasBegun = stock.part > 0 || futures.part > 0;
    if (isDone(progress))
      return this.setStatus(hedge, status.end, hasBegun ? '部分成交，其余不再下单' : '没有成交，不再下单');
    if (hasBegun && progress.status < status.executing) this.setStatus(hedge, status.executing);
  }

  private setStatus(hedge: WatchedHedge, next: number, reason?: string): void {
    const hedgeparams: HedgeParams = { ...hedge.hedgeparams, status: next };
    this.push(WK_SUBTOPIC.strategyModify, { ...hedge, hedgeparams, reason });
  }
}
