import { FileCodeEvent, FileModeEvent, systemClock, WK_SUBTOPIC } from '@ob/trade';
import { workerBase } from '@ob/workers';
import type { FileOrderInit, MonitorMessage, ResultMessage, ScanStart } from '../common/file-orders';
import { FileOrderThread } from './file-order-thread';

const { finishWriteToFileMonitor, WKFileOrder } = WK_SUBTOPIC;
const base = workerBase('文件单线程');
const thread = new FileOrderThread({
  clock: systemClock,
  now: () => base.getRemoteTime(),
  push: (subTopic, data) => base.pushMainMsg(subTopic, data),
});
base.onSend(WKFileOrder.InitData, (init) => thread.begin(init as FileOrderInit));
base.onSend(WKFileOrder.ReadFilesStart, (scan) => thread.start(scan as ScanStart, true));
base.onSend(WKFileOrder.ManualStart, (scan) => thread.start(scan as ScanStart, false));
base.onSend(WKFileOrder.ReadFilesStop, () => thread.stop());
base.onSend(WKFileOrder.sendMonitorMsg, (message) => thread.monitor(message as MonitorMessage));
base.onSend(WKFileOrder.WriteResult, (message) => thread.writeResult(message as ResultMessage));
base.onSend(WKFileOrder.EndLineBreak, (isOn) => {
  thread.endLineBreak = isOn === true;
});
base.onSend(FileCodeEvent.change, (exportFileCode) => thread.configure({ exportFileCode: String(exportFileCode) }));
base.onSend(FileModeEvent.change, (exportFileMode) => thread.configure({ exportFileMode: String(exportFileMode) }));
base.onSend(finishWriteToFileMonitor, () => thread.finish());
base.onClose(() => void thread.close());
// the page's first messages follow at once
void base.init();
