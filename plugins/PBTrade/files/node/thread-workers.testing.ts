/*
 * Stands in for the workers that a bridge talks to, with the file thread running in the same
 * process. Messages from the bridge are matched by topic to the thread's methods, and what the
 * thread pushes goes out through an emitter to those who listen for its topic. Data is copied in
 * both directions, so neither side can change an object that the other holds.
 */
import { Emitter, systemClock } from '@ob/trade';
import { type FileDesk, orderDesk } from '../common/file-desks';
import type { FileOrderInit, MonitorMessage, ResultMessage, ScanStart } from '../common/file-orders';
import type { BridgeHost } from '../common/worker-task-bridge';
import { type FileOrderHost, FileOrderThread } from './file-order-thread';

/**
 * By way of JSON: dates become strings and undefined properties vanish. A bare undefined is passed
 * through, since `JSON.parse` would throw on it.
 */
const copy = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)));

/** The thread that reads order files, but for its worker. */
export function threadWorkers(host: Partial<FileOrderHost> = {}, desk: FileDesk = orderDesk) {
  const { topics } = desk;
  const pushes = new Emitter<{ subTopic: string; data: unknown }>();
  const lost = new Emitter<never>();
  let thread: FileOrderThread | undefined;
  // Created by the first message and kept for the later ones. The entries of `host` come last and
  // so replace the defaults, `push` included.
  const start = () =>
    (thread ??= new FileOrderThread(
      {
        ...{ clock: systemClock, now: () => new Date() },
        push: (subTopic, data) => pushes.fire(copy({ subTopic, data })),
        ...host,
      },
      desk,
    ));
  const handle = (subTopic: string, data: unknown): unknown => {
    const running = start();
    switch (subTopic) {
      case topics.InitData:
        return running.begin(data as FileOrderInit);
      case topics.ReadFilesStart:
        return running.start(data as ScanStart, true);
      case topics.ManualStart:
        return running.start(data as ScanStart, false);
      case topics.ReadFilesStop:
        return running.stop();
      case topics.sendMonitorMsg:
        return running.monitor(data as MonitorMessage);
      case topics.WriteResult:
        return running.writeResult(data as ResultMessage);
      case desk.finish:
        return running.finish();
      default:
        throw new Error(`nobody hears ${subTopic}`);
    }
  };
  const workers: BridgeHost['workers'] = {
    // The answer is dropped here, whereas `ask` waits for it. An unknown topic throws straight at
    // the sender, but rejects in `ask`.
    send: (_name, subTopic, data) => void handle(subTopic, copy(data)),
    ask: async <T>(_name: string, subTopic: string, data: unknown) => copy(await handle(subTopic, copy(data))) as T,
    on: (subTopic, listener) => pushes.event((push) => push.subTopic === subTopic && listener(push.data as never)),
    onLost: lost.event,
    dispose() {},
  };
  return {
    workers,
    // Forgets the thread once it has closed, so the next message begins a new one, as after a
    // restart.
    async close() {
      await thread?.close();
      thread = undefined;
    },
  };
}
