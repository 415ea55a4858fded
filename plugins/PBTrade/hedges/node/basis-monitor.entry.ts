import { storeEvent, type TradeRow, WK_SUBTOPIC } from '@ob/trade';
import { workerBase } from '@ob/workers';
import { BasisMonitor } from '../common/basis-monitor';
import type { HedgeProgress, WatchedHedge } from '../common/hedge-progress';

const { AddBasisMonitorInstr, ClearBasisMonitorInstr } = WK_SUBTOPIC.WKBasisMonitor;
const base = workerBase('期现差监控线程');
const monitor = new BasisMonitor({
  now: () => base.getRemoteTime(),
  start: (hedge) => base.pushMainMsg(WK_SUBTOPIC.WKHedgeManager.AddHedgeManagerInstr, hedge),
});
base.onSend(AddBasisMonitorInstr, (hedge) => monitor.addHedgeInstr(hedge as WatchedHedge));
base.onSend(ClearBasisMonitorInstr, () => monitor.clearHedgeInstr());
base.onSend(storeEvent.FtStockChange, (quote) => monitor.receive(quote as TradeRow));
base.onSend(storeEvent.CalcInstrGroupHedgeNoDetailChange, (changes) => monitor.follow(changes as HedgeProgress[]));
// the page's first messages follow at once
void base.init();
