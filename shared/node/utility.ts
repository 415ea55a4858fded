import { join } from 'node:path';
import { deleteSqliteDB } from '../../base/backend/node/sqlite/trade-record-reader';
import type { Clock } from '../../base/core/common/clock';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import type { ProcessHost } from '../../shell/node/process';
import { PortSocketServer } from '../common/procedure-server';
import { createSystemDict } from '../common/system-dict';
import { serveConfig } from './config-service';
import { ConfigStore } from './config-store';
import { utilityProcedures } from './utility-procedures';

export interface UtilityPaths {
  userData: string;
  /** The root of all logs, and the folder of this run's. */
  log: string;
  logToday: string;
}

/** The process that keeps the settings and the local databases for every page. */
export function startUtility(
  host: Pick<ProcessHost, 'ipc' | 'onPort' | 'onMessage' | 'onQuit'>,
  { userData, log, logToday }: UtilityPaths,
  clock: Clock,
): void {
  const session = new Map<string, unknown>();
  const userId = () => (session.get('userInfo') as { uid?: string | number } | undefined)?.uid ?? 0;
  const store = ConfigStore.getInstance({ folder: userData, clock, userId });
  serveConfig(host.ipc, store, clock.now());

  const server = new PortSocketServer(
    utilityProcedures({
      store,
      dict: createSystemDict(),
      session,
      databases: { sdb: { dbName: 'sdb', dbDirPath: join(userData, 'sqlite'), isRandomSuffix: false } },
      tradeRecordFolder: join(logToday, 'sqlite'),
    }),
  );
  host.onPort((port) => server.addPort(port));
  host.onQuit(() => store.dump());
  host.onMessage((message) => {
    if (message === IPC_EVENTS.pb.closeUtilityProcess) store.dump();
  });
  void deleteSqliteDB(log, clock.now());
}
