import { workerHost } from '../../../shell/node/worker';
import { systemClock } from '../../core/common/clock';
import { WkLogger } from '../../core/common/log/worker-logger';
import { installProcessLog, processLog } from '../../core/common/process-log';
import { WorkerBase } from '../common/worker-base';

let base: WorkerBase | undefined;

/** What every worker thread begins with: its log, and errors that end no more than the task they came from. */
export function startWorkerThread(onError = (error: unknown) => processLog.error('worker错误', error)) {
  const host = workerHost();
  const { ipc, name } = host;
  installProcessLog(new WkLogger(name, { ipc, clock: systemClock, env: process.env, console }));
  process.on('uncaughtException', onError);
  process.on('unhandledRejection', onError);
  return host;
}

/** The runtime of a task worker. One a thread: the first caller's name holds. */
export function workerBase(name: string): WorkerBase {
  base ??= createWorkerBase(name);
  return base;
}

function createWorkerBase(name: string): WorkerBase {
  const { port, channel } = startWorkerThread((error) => base?.reportError('[worker.error]', error));
  return new WorkerBase(name, { clock: systemClock, port, channel });
}
