import { fork } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { type AddressInfo, createServer, type Server } from 'node:net';
import { dirname, join } from 'node:path';
import type { Disposable } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import { PRACTICE_SIGNING_KEY, practiceAddresses, practiceSites } from '../../practice/common/addresses';

/** Each of these says where the firm is. */
const stations = [
  ...['NOVRA_PRACTICE', 'NOVRA_TRADE_HOSTS', 'NOVRA_CONTENT_SERVER', 'NOVRA_CDN_DEV_IP'],
  ...['TEST_TRADE_URL_CONFIG', 'GET_TRADE_URL'],
];

/** Windows hands on no sockets: there the servers open their own at the same ports. */
const canInherit = process.platform !== 'win32';
const firstInherited = 4;

export interface PracticeFirmHost {
  /** The built program. */
  program: string;
  folder: string;
  /** Gets NOVRA_PRACTICE, for pages and workers, for as long as the servers run. */
  env: NodeJS.ProcessEnv;
}

/**
 * Gives a terminal that knows no stations the practice servers to log in to. They end with this process. Their sockets
 * are opened here and inherited, so that their addresses are known at once: who calls before they are ready waits.
 */
export async function startPracticeFirm({ program, folder, env }: PracticeFirmHost): Promise<Disposable | undefined> {
  if (stations.some((name) => env[name])) return undefined;
  mkdirSync(folder, { recursive: true });
  const sockets = await Promise.all([0, ...practiceSites].map(openSocket));
  const ports = sockets.map((socket) => (socket.address() as AddressInfo).port);
  const addresses = practiceAddresses(ports);
  const places = ports.map((port, index) =>
    canInherit ? { fd: firstInherited + index } : { port, host: '127.0.0.1' },
  );
  const child = fork(program, [folder, JSON.stringify(places)], {
    stdio: ['ignore', 'inherit', 'inherit', 'ipc', ...(canInherit ? sockets.map(descriptor) : [])],
  });
  for (const socket of sockets) socket.close();
  env['NOVRA_PRACTICE'] = JSON.stringify(addresses);
  // its data of the second level comes by an add-on, as elsewhere
  env['NOVRA_AMA_FEED'] ??= join(dirname(program), 'ama-feed.js');
  env['SIGNING_KEY'] ??= PRACTICE_SIGNING_KEY;
  processLog.info('[practice] 未配置交易站点，使用仿真环境', addresses);
  const forget = () => delete env['NOVRA_PRACTICE'];
  child.once('error', (error) => processLog.error('[practice] the practice servers did not start', error));
  child.once('exit', (code) => {
    processLog.warn('[practice] the practice servers have ended', code);
    forget();
  });
  return {
    dispose() {
      forget();
      child.kill();
    },
  };
}

function openSocket(): Promise<Server> {
  return new Promise((resolve, reject) => {
    const socket = createServer();
    socket.once('error', reject).listen(0, '127.0.0.1', () => resolve(socket));
  });
}

function descriptor(socket: Server): number {
  return (socket as unknown as { _handle: { fd: number } })._handle.fd;
}
