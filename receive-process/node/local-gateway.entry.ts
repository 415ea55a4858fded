import { fork } from 'node:child_process';
import { join } from 'node:path';
import { systemClock } from '../../base/core/common/clock';
import { Emitter } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import { appPaths, childEnvironment } from '../../base/core/node/env';
import { runGatewayService, type ServiceProcess } from '../common/gateway-service';
import { startHiddenProcess } from './runtime';

const { ipc, loaded } = startHiddenProcess('localGateway');
const program = join(appPaths.appPath, 'node', 'file-interface-service.js');
runGatewayService({ ipc, clock: systemClock, dbDirPath: appPaths.records, fork: forkService });
loaded();

function forkService(): ServiceProcess {
  const [messages, errors, closes] = [new Emitter<unknown>(), new Emitter<Error>(), new Emitter<number | null>()];
  const execArgv = process.env['NOVRA_SHOW_PROCESS_WINDOW'] === '1' ? ['--inspect'] : [];
  const child = fork(program, {
    execArgv,
    env: childEnvironment(),
  });
  child.on('message', (message) => messages.fire(message));
  child.on('error', (error) => errors.fire(error));
  child.on('exit', (code) => processLog.error('[子进程] exit', code));
  child.on('close', (code) => closes.fire(code));
  return {
    send: (message) => void (child.connected && child.send(message as object)),
    onMessage: messages.event,
    onError: errors.event,
    onClose: closes.event,
  };
}
