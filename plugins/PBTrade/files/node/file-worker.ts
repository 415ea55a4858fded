/*
 * Connects a worker to a FileOrderThread: what the main side sends is routed by topic to a method
 * of the thread, and what the thread pushes goes back through the same base. The desk supplies the
 * topics, so the function isn't bound to one sort of file. The casts rest on the sender keeping to
 * the message types of each topic. init isn't called here, so that the caller can first add
 * handlers of its own to the returned base.
 */
import { type FileCodeConditionOrderEvent, type FileCodeEvent, FileModeEvent, systemClock } from '@ob/trade';
import { type WorkerBase, workerBase } from '@ob/workers';
import type { FileDesk } from '../common/file-desks';
import type { FileOrderInit, MonitorMessage, ResultMessage, ScanStart } from '../common/file-orders';
import { FileOrderThread } from './file-order-thread';

type CodeEvent = (typeof FileCodeEvent | typeof FileCodeConditionOrderEvent)['change'];

/** Runs the thread of a desk. `codeEvent` says that its result files are to be encoded in another way. */
export function serveFiles(
  desk: FileDesk,
  codeEvent: CodeEvent,
  base: WorkerBase = workerBase(`${desk.caption}线程`),
  clock = systemClock,
): { base: WorkerBase; thread: FileOrderThread } {
  const { topics } = desk;
  const thread = new FileOrderThread(
    {
      clock,
      now: () => base.getRemoteTime(),
      push: (subTopic, data) => base.pushMainMsg(subTopic, data),
    },
    desk,
  );
  base.onSend(topics.InitData, (init) => thread.begin(init as FileOrderInit));
  // Both starts take the same scan; the flag tells the thread which of the two topics brought it.
  base.onSend(topics.ReadFilesStart, (scan) => thread.start(scan as ScanStart, true));
  base.onSend(topics.ManualStart, (scan) => thread.start(scan as ScanStart, false));
  base.onSend(topics.ReadFilesStop, () => thread.stop());
  base.onSend(topics.sendMonitorMsg, (message) => thread.monitor(message as MonitorMessage));
  base.onSend(topics.WriteResult, (message) => thread.writeResult(message as ResultMessage));
  base.onSend(codeEvent, (exportFileCode) => thread.configure({ exportFileCode: String(exportFileCode) }));
  base.onSend(FileModeEvent.change, (exportFileMode) => thread.configure({ exportFileMode: String(exportFileMode) }));
  base.onSend(desk.finish, () => thread.finish());
  base.onClose(() => void thread.close());
  return { base, thread };
}
