import { Emitter, systemClock, WK_SUBTOPIC } from '@ob/trade';
import type { FileOrderInit, MonitorMessage, ResultMessage, ScanStart } from '../common/file-orders';
import type { BridgeHost } from '../common/worker-task-bridge';
import { type FileOrderHost, FileOrderThread } from './file-order-thread';

const { WKFileOrder, finishWriteToFileMonitor } = WK_SUBTOPIC;
const copy = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)));

/** The thread that reads order files, but for its worker. */
export function threadWorkers(host: Partial<FileOrderHost> = {}) {
  const pushes = new Emitter<{ subTopic: string; data: unknown }>();
  const lost = new Emitter<never>();
  let thread: FileOrderThread | undefined;
  const start = () =>
    (thread ??= new FileOrderThread({
      ...{ clock: systemClock, now: () => new Date() },
      push: (subTopic, data) => pushes.fire(copy({ subTopic, data })),
      ...host,
    }));
  const handle = (subTopic: string, data: unknown): unknown => {
    const running = start();
    switch (subTopic) {
      case WKFileOrder.InitData:
        return running.begin(data as FileOrderInit);
      case WKFileOrder.ReadFilesStart:
        return running.start(data as ScanStart, true);
      case WKFileOrder.ManualStart:
        return running.start(data as ScanStart, false);
      case WKFileOrder.ReadFilesStop:
        return running.stop();
      case WKFileOrder.sendMonitorMsg:
        return running.monitor(data as MonitorMessage);
      case WKFileOrder.WriteResult:
        return running.writeResult(data as ResultMessage);
      case finishWriteToFileMonitor:
        return running.finish();
      default:
        throw new Error(`nobody hears ${subTopic}`);
    }
  };
  const workers: BridgeHost['workers'] = {
    send: (_name, subTopic, data) => void handle(subTopic, copy(data)),
    ask: async <T>(_name: string, subTopic: string, data: unknown) => copy(await handle(subTopic, copy(data))) as T,
    on: (subTopic, listener) => pushes.event((push) => push.subTopic === subTopic && listener(push.data as never)),
    onLost: lost.event,
    dispose() {},
  };
  return {
    workers,
    async close() {
      await thread?.close();
      thread = undefined;
    },
  };
}
