// Runs in every page of ours before the page's own scripts, and gives it what it knows and reaches of the terminal.
import { systemClock } from '../../base/core/common/clock';
import { formatDate } from '../../base/core/common/date';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { Emitter } from '../../base/core/common/lifecycle';
import { TRACE_CHANNEL } from '../../base/core/common/log/logger';
import { PageLoggers } from '../../base/core/common/log/page-logger';
import { installProcessLog } from '../../base/core/common/process-log';
import { reportException } from '../../base/core/page/crash-reporter';
import { type ConfigState, settingsKey } from '../../shared/common/config-protocol';
import { ConfigMirror } from '../../shared/common/mirror';
import { createClient } from '../../shared/common/procedure-client';
import type { UtilityProcedures } from '../../shared/common/procedures';
import type { Bridge, BridgeGlobals, PagePaths, PagePlace } from '../../shared/page/bridge';
import { answerDialogs } from '../../shell/page/dialogs';
import { hostFrames, tellPresses } from '../../shell/page/frames';
import { connectPage, type PageShell, readBoot } from '../../shell/page/page';
import { getRunEnvId } from '../common/run-env-id';
import { answerWindow, leadLinksOut } from './window';

/**
 * Paths, environment, place and settings are all taken from boot, so the lines below have them
 * without waiting for an answer.
 */
const boot = readBoot();
const shell: PageShell = connectPage(boot);
const { ipc } = shell;
const appPaths = boot['appPaths'] as PagePaths;
const env = boot['env'] as Record<string, string>;
const runEnvId = getRunEnvId(location.pathname);

// one log thread serves all pages; it lives as long as the main window's page
const logThread = {
  logPath: `${appPaths['logToday']}/${formatDate('hhmmss')}-${env['APP_START_SN']}.log`,
  logLevel: env['OB_GENERAL_DEBUG'],
};
const loggers = new PageLoggers({
  clock: systemClock,
  env,
  console,
  traces: new Emitter(),
  ipc,
  runEnvId,
  gathers: 50,
  startLogThread: runEnvId === 'main' ? () => shell.startWorker('log', logThread).port : undefined,
});
const logger = loggers.getLogger(runEnvId);
// Comes before the shell's handlers are set up, so that code which logs through processLog has
// this page's logger from then on.
installProcessLog(logger);
addEventListener('error', (event) => {
  logger.error('[error]', event.message, event.error);
  // An error event can come without an error object; then its message is reported.
  reportException(event.error ?? event.message);
});
// pagehide comes as the page is left, the last moment to hand on what the loggers still hold.
addEventListener('pagehide', () => loggers.flush());
addEventListener('unhandledrejection', (event) => logger.error('[unhandledrejection]', event.reason));

answerDialogs(ipc);
hostFrames(ipc);
tellPresses();
leadLinksOut(ipc);
const onQuit = answerWindow(ipc);

const place = boot['place'] as PagePlace;
// the trading window writes its own
if (place.viewId) logger.onTrace((trace) => ipc.send(TRACE_CHANNEL, trace));
/**
 * Starts from the state in boot, so the theme can be read in the next lines without asking over
 * ipc.
 */
const config = new ConfigMirror(ipc, boot['config'] as ConfigState);
// before anything is drawn; the login window has one look
const skin = config.get(settingsKey(null, 'Theme'));
if (typeof skin === 'string' && runEnvId !== 'login') document.documentElement.dataset['theme'] = skin;
// a page is white for as long as its styles are on their way, unless it is told
const content = skin === 'light' ? 'light' : 'dark';
document.head.append(Object.assign(document.createElement('meta'), { name: 'color-scheme', content }));

const bridge: Bridge = {
  ipc,
  place,
  appPaths,
  env,
  runEnvId,
  config,
  logger,
  is: { mainRenderer: runEnvId === 'main', obPlugin: false },
  shell: {
    // Sent one way: the page gets no answer, and a failure to open shows only in the log of the
    // receiver.
    openExternal: (url) => ipc.send('shell:open-url', url),
    openPath: (path) => ipc.send('shell:open-path', path),
  },
  clipboard: {
    // Called through navigator.clipboard, since readText loses its receiver and fails when handed
    // over as a bare function.
    readText: () => navigator.clipboard.readText(),
    writeText: (text) => navigator.clipboard.writeText(text),
  },
  getLogger: loggers.getLogger,
  async getCtxIds() {
    const { getTradeWinId, getReceiveWinId, getGatewayWinId } = IPC_EVENTS.invoke;
    // Asked for side by side; Promise.all keeps the order, so the numbers fall to the right names.
    // If one call fails, the whole promise fails.
    const ids = await Promise.all([getTradeWinId, getReceiveWinId, getGatewayWinId].map((name) => ipc.invoke(name)));
    const [mainWinContentsId, receiveWinContentsId, gatewayWinContentsId] = ids as [number, number, number];
    const { windowId: winId, viewId, menuId } = place;
    // webContentsId and contentsId are two names for one number, that of this page.
    const own = { winId, viewId, menuId, webContentsId: ipc.id, contentsId: ipc.id };
    return { ...own, mainWinContentsId, receiveWinContentsId, gatewayWinContentsId };
  },
  startWorker: shell.startWorker,
  onQuit,
};

const globals: BridgeGlobals = {
  OB: bridge,
  plugins: {},
  logger,
  client: createClient<UtilityProcedures>(ipc, IPC_EVENTS.request.port, systemClock, { db: IPC_EVENTS.request.tables }),
};
for (const [name, value] of Object.entries(globals)) {
  // A name that window already has is left alone. Defined without writable or configurable, the
  // property can be neither reassigned nor deleted by the page's scripts.
  if (!(name in window)) Object.defineProperty(window, name, { value, enumerable: true });
}
