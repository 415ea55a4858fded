import { systemClock } from '../../base/core/common/clock';
import { PageLoggers } from '../../base/core/common/log/page-logger';
import { installProcessLog, processLog } from '../../base/core/common/process-log';
import { processHost } from '../../shell/node/process';

/** What every hidden process begins with: its log, and errors that end no more than the task they came from. */
export function startHiddenProcess(runEnvId: string) {
  const host = processHost();
  const loggers = new PageLoggers({ ipc: host.ipc, clock: systemClock, env: process.env, console, runEnvId });
  installProcessLog(loggers.getLogger(runEnvId));
  const onError = (error: unknown) => {
    // the terminal is gone: saying so would be the next such error, and the next
    const { code } = Object(error) as { code?: unknown };
    if (!process.connected || code === 'EPIPE' || code === 'ERR_IPC_CHANNEL_CLOSED') process.exit(1);
    processLog.error('[uncaught]', error);
  };
  process.on('uncaughtException', onError);
  process.on('unhandledRejection', onError);
  return host;
}
