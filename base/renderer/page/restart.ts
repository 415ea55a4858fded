import { IPC_EVENTS } from '../../core/common/ipc-events';
import { processLog } from '../../core/common/process-log';
import { AppDispatcher } from '../../core/common/vocabulary/dispatcher';
import { host } from '../../host/page/host';
import { pageContext } from './page-context';

const RESTART = 'PBTrade:restart';

/**
 * Logs the user out by starting the terminal again, unless something in the window has to be ended first and the user would
 * rather stay. Mostly it is his answer to a question: then he isn't asked the same again.
 */
export async function mainRestart(isAgreed = true): Promise<boolean> {
  let isLeaving = false;
  await host.wayOut.leave({ closeSystem: false, isAgreed }, () => {
    isLeaving = true;
    pageContext().ipc.send(IPC_EVENTS.pb.restartApp);
  });
  return isLeaving;
}

/** Plugins ask for it by an action, and the main process for who wants it in another window. */
export function hearOfRestarts(): void {
  pageContext().ipc.handle(IPC_EVENTS.pb.restartApp, () => mainRestart());
  AppDispatcher.register(({ action }) => {
    if (action.type !== RESTART) return;
    processLog.info(`[SystemListenerBase] dispatch '${RESTART}'`);
    void mainRestart(false);
  });
}
