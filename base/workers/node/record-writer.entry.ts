import { parentPort, workerData } from 'node:worker_threads';
import { createRecorder } from '../../backend/common/push/recorder';
import { FirmWire } from '../../backend/node/firm-wire';
import type { FromRecordThread, ToRecordThread } from '../../backend/node/record-thread';
import { DbWriteTradeRecord } from '../../backend/node/sqlite/trade-record-writer';
import { systemClock } from '../../core/common/clock';
import { textOf } from '../../core/common/log/line';
import { installProcessLog, type Log, processLog } from '../../core/common/process-log';

const tell = (message: FromRecordThread) => parentPort?.postMessage(message);
const line =
  (log: keyof Log) =>
  (...args: unknown[]) =>
    tell({ log, text: ['[record-writer]', ...args.map(textOf)].join(' ') });
installProcessLog({
  error: line('error'),
  warn: line('warn'),
  silent: line('silent'),
  info: line('info'),
  log: line('log'),
  debug: () => {},
});
process.on('uncaughtException', (error) => processLog.error(error));

const { folder } = workerData as { folder: string };
const recorder = createRecorder({
  clock: systemClock,
  store: new DbWriteTradeRecord(folder),
  readFrame: new FirmWire(folder, systemClock).readFrame,
  onWritten: (written) => tell({ written }),
  onRefused: (refused) => tell({ refused }),
  onStored: (stored) => tell({ stored }),
  onIncomplete: () => tell({ incomplete: true }),
  onMarked: (marked) => tell({ marked }),
});
parentPort?.on('message', (message: ToRecordThread) => {
  if (!('frames' in message)) return recorder.receive(message);
  let begin = 0;
  for (const end of message.ends) {
    recorder.receive({ type: 'push', data: message.frames.subarray(begin, end) });
    begin = end;
  }
  parentPort?.postMessage({ read: message.frames } satisfies FromRecordThread, [message.frames.buffer as ArrayBuffer]);
});
