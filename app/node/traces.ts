import { type CLogger, TRACE_CHANNEL } from '../../base/core/common/log/logger';
import type { Ipc } from '../../shell/common/types';
import type { CrashStats } from './crash-stats';

export interface TraceRoad {
  ipc: Pick<Ipc, 'on'>;
  logger: CLogger;
  crashStats: Pick<CrashStats, 'report'>;
  /** To the trading window. */
  send(channel: string, ...args: unknown[]): void;
}

/**
 * At each login: hands the crashes that were noted since the last one to the trading window, which writes them into the
 * back end's log store. From the first login on, what the main process and the views have for the store takes that road.
 */
export function carryTraces({ ipc, logger, crashStats, send }: TraceRoad): void {
  if (!logger.canWriteToDB) {
    logger.onTrace((trace) => send(TRACE_CHANNEL, trace));
    ipc.on(TRACE_CHANNEL, (_event, trace) => send(TRACE_CHANNEL, trace));
  }
  crashStats.report();
}
