import { processLog, storeEvent, WK_SUBTOPIC } from '@ob/trade';
import { workerBase } from '@ob/workers';
import { HedgeManager } from '../common/hedge-manager';
import type { HedgeProgress, WatchedHedge } from '../common/hedge-progress';

const { AddHedgeManagerInstr, ClearHedgeManagerInstr } = WK_SUBTOPIC.WKHedgeManager;
const base = workerBase('期现对冲对冲监控线程');
const manager = new HedgeManager((subTopic, data) => base.pushMainMsg(subTopic, data));
base.onSend(AddHedgeManagerInstr, (hedge) => manager.addHedgeInstr(hedge as WatchedHedge));
base.onSend(ClearHedgeManagerInstr, () => manager.clearHedgeInstr());
base.onSend(storeEvent.CalcInstrGroupHedgeNoDetailChange, (changes) => manager.follow(changes as HedgeProgress[]));
processLog.debug('[WKHedgeManager.runWatch] 启动对冲监控线程');
// the page's first messages follow at once
void base.init();
