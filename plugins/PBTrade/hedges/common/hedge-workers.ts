/*
 * Wires the two hedge monitors to the messages of a worker. Hedges, quotes and progress come in
 * through `onSend`, and results go out through `pushMainMsg`. What the basis monitor starts is
 * pushed under the very subtopic by which the hedge manager takes in new hedges. The handlers have
 * to be registered before `init`, or the first messages would find nobody.
 */
import { processLog, storeEvent, type TradeRow, WK_SUBTOPIC } from '@ob/trade';
import { BasisMonitor } from './basis-monitor';
import { HedgeManager } from './hedge-manager';
import type { HedgeProgress, WatchedHedge } from './hedge-progress';

// What the workers of hedges hear, and tell the window that carries hedges out.

export interface HedgeWorkerBase {
  getRemoteTime(): Date;
  onSend(subTopic: string, handler: (data: unknown) => void): unknown;
  pushMainMsg(subTopic: string, data: unknown): void;
  init(): Promise<unknown>;
}

const { WKBasisMonitor, WKHedgeManager } = WK_SUBTOPIC;

export function runBasisMonitor(base: HedgeWorkerBase): void {
  const monitor = new BasisMonitor({
    // Asked anew at each call, so that the monitor doesn't go on with the time at which it was
    // made.
    now: () => base.getRemoteTime(),
    start: (hedge) => base.pushMainMsg(WKHedgeManager.AddHedgeManagerInstr, hedge),
  });
  // The data is cast, not checked: the sender has to keep to the type.
  base.onSend(WKBasisMonitor.AddBasisMonitorInstr, (hedge) => monitor.addHedgeInstr(hedge as WatchedHedge));
  base.onSend(WKBasisMonitor.ClearBasisMonitorInstr, () => monitor.clearHedgeInstr());
  base.onSend(storeEvent.FtStockChange, (quote) => monitor.receive(quote as TradeRow));
  base.onSend(storeEvent.CalcInstrGroupHedgeNoDetailChange, (changes) => monitor.follow(changes as HedgeProgress[]));
  // the page's first messages follow at once
  void base.init();
}

export function runHedgeManager(base: HedgeWorkerBase): void {
  const manager = new HedgeManager((subTopic, data) => base.pushMainMsg(subTopic, data));
  base.onSend(WKHedgeManager.AddHedgeManagerInstr, (hedge) => manager.addHedgeInstr(hedge as WatchedHedge));
  base.onSend(WKHedgeManager.ClearHedgeManagerInstr, () => manager.clearHedgeInstr());
  base.onSend(storeEvent.CalcInstrGroupHedgeNoDetailChange, (changes) => manager.follow(changes as HedgeProgress[]));
  processLog.debug('[WKHedgeManager.runWatch] 启动对冲监控线程');
  // the page's first messages follow at once
  void base.init();
}
