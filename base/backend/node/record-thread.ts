import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { type Log, processLog } from '../../core/common/process-log';
import { appPaths } from '../../core/node/env';
import type { Recorder, RecorderHost } from '../common/push/recorder';

/** What the thread says: a topic has new records, pushes up to these numbers are stored, or a line for the log. */
export type FromRecordThread = { written: string } | { stored: unknown } | { log: keyof Log; text: string };

/** The keeper of the local tables in `folder`, in a thread of its own. */
export function startRecordThread(folder: string, events: Pick<RecorderHost, 'onWritten' | 'onStored'>): Recorder {
  const thread = new Worker(join(appPaths.appPath, 'node', 'record-writer.js'), { workerData: { folder } });
  thread.on('message', (message: FromRecordThread) => {
    if ('written' in message) events.onWritten(message.written);
    else if ('stored' in message) events.onStored(message.stored);
    else processLog[message.log](message.text);
  });
  thread.on('error', (error) => processLog.error('[record-writer] ended, pushed records are not stored:', error));
  return {
    receive(message) {
      if (!(message.data instanceof Uint8Array)) return thread.postMessage(message);
      // a frame is part of a larger piece of memory, which must not travel with it
      const data = new Uint8Array(message.data);
      thread.postMessage({ ...message, data }, [data.buffer]);
    },
  };
}
