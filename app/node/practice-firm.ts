import { fork } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { raceTimeout } from '../../base/core/common/async';
import type { Clock } from '../../base/core/common/clock';
import type { Disposable } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';

/** Each of these says where the firm is. */
const stations = [
  ...['NOVRA_PRACTICE', 'NOVRA_TRADE_HOSTS', 'NOVRA_CONTENT_SERVER', 'NOVRA_CDN_DEV_IP'],
  ...['TEST_TRADE_URL_CONFIG', 'GET_TRADE_URL'],
];
const patience = 5000;

export interface PracticeFirmHost {
  clock: Clock;
  /** The built program. */
  program: string;
  folder: string;
  /** Gets NOVRA_PRACTICE, for pages and workers, for as long as the servers run. */
  env: NodeJS.ProcessEnv;
}

export interface PracticeFirm extends Disposable {
  /** The environment tells where the servers are, or they did not start. */
  readonly ready: Promise<unknown>;
}

/** Gives a terminal that knows no stations the practice servers to log in to. They end with this process. */
export function startPracticeFirm({ clock, program, folder, env }: PracticeFirmHost): PracticeFirm | undefined {
  if (stations.some((name) => env[name])) return undefined;
  mkdirSync(folder, { recursive: true });
  const child = fork(program, [folder], { stdio: ['ignore', 'inherit', 'inherit', 'ipc'] });
  const forget = () => delete env['NOVRA_PRACTICE'];
  const ready = new Promise<void>((resolve) => {
    child.once('message', (addresses) => {
      env['NOVRA_PRACTICE'] = JSON.stringify(addresses);
      processLog.info('[practice] 未配置交易站点，使用仿真环境', addresses);
      resolve();
    });
    child.once('error', (error) => {
      processLog.error('[practice] the practice servers did not start', error);
      resolve();
    });
    child.once('exit', (code) => {
      processLog.warn('[practice] the practice servers have ended', code);
      forget();
      resolve();
    });
  });
  return {
    ready: raceTimeout(ready, patience, () => processLog.error('[practice] no answer'), clock),
    dispose() {
      forget();
      child.kill();
    },
  };
}
