/*
 * Runs one LiveExportThread inside a worker. Backend messages, settings and queried rows go in
 * through the handlers; its pushes leave through base.pushMainMsg, and its time comes from
 * base.getRemoteTime. The handlers are all set before constructorInited and then init are called.
 */
import { systemClock, WK_SUBTOPIC } from '@ob/trade';
import { appPaths, DbReadTradeRecord, workerBase } from '@ob/workers';
import type { LiveExportInit, QueriedData } from '../common/live-exports';
import { LiveExportThread } from './live-export-thread';

const { WKExportCommon, WKExportCVS } = WK_SUBTOPIC;
const base = workerBase('文件导出线程');
const thread = new LiveExportThread({
  clock: systemClock,
  now: () => base.getRemoteTime(),
  push: (subTopic, data) => base.pushMainMsg(subTopic, data),
  readTable: (table) => DbReadTradeRecord.getInstance(appPaths.records).eachPage(table),
});
base.on('BACKEND', (message) => thread.hear(message));
base.onSend(WKExportCVS.Init, (init) => thread.begin(init as LiveExportInit));
base.onSend(WKExportCommon.ExportApiQuery, (queried) => thread.writeQueried(queried as QueriedData));
base.onClose(() => void thread.close());
base.constructorInited();
void base.init();
