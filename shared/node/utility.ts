/*
 * Sets up one settings store and offers it in two ways: through `serveConfig` on the IPC, and as
 * procedures on each port that the host hands over. The procedures share a session map with the
 * store, which learns the current user from it. The store is dumped on quit and on the close
 * message.
 */
import type { Clock } from '../../base/core/common/clock';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import type { AppPaths } from '../../base/core/node/env';
import type { ProcessHost } from '../../shell/node/process';
import { PortSocketServer } from '../common/procedure-server';
import { createSystemDict } from '../common/system-dict';
import { serveConfig } from './config-service';
import { ConfigStore } from './config-store';
import { OperatedAgreements } from './operated-agreements';
import { utilityProcedures } from './utility-procedures';

/** The process that keeps the settings for every page, and does for pages what takes Node. */
export function startUtility(
  host: Pick<ProcessHost, 'ipc' | 'onPort' | 'onMessage' | 'onQuit'>,
  { userData, log }: Pick<AppPaths, 'userData' | 'log'>,
  clock: Clock,
): void {
  const session = new Map<string, unknown>();
  // Looked up at each call, since a user can be bound after the store is made: 0 until then, 7
  // once `userInfo` holds { uid: 7 }.
  const userId = () => (session.get('userInfo') as { uid?: string | number } | undefined)?.uid ?? 0;
  const store = ConfigStore.getInstance({ folder: userData, clock, userId });
  serveConfig(host.ipc, store, clock.now());

  const operated = new OperatedAgreements(log);
  const server = new PortSocketServer(utilityProcedures({ store, dict: createSystemDict(), session, operated }));
  host.onPort((port) => server.addPort(port));
  host.onQuit(() => store.dump());
  host.onMessage((message) => {
    if (message === IPC_EVENTS.pb.closeUtilityProcess) store.dump();
  });
}
