/*
 * Sets up the main window's session: it starts the back end, builds `info` on top of it and starts
 * the login flow last. After that, control runs through callbacks. Messages and IPC events change
 * what the push side, the receive process and the heartbeat are told, while the login flow calls
 * back for settings, updates and subscriptions. Several callbacks read `info`, which is created
 * after the back end that they are handed to, so they can run only once that setup step is
 * through. The difference to the server's time is held in `serverClock`, which other modules of
 * the page read too.
 */
import type { ConfigMirror } from '../../../shared/common/mirror';
import type { Client } from '../../../shared/common/procedure-client';
import type { UtilityProcedures } from '../../../shared/common/procedures';
import { createSystemDict, type SystemDict } from '../../../shared/common/system-dict';
import type { Ipc } from '../../../shell/common/types';
import type { Backend } from '../../backend/common/backend';
import type { BaseInfoHost } from '../../backend/common/base-info/host';
import { createWindowInfo, type WindowInfo } from '../../backend/common/base-info/window-info';
import type { CheckConnectorSubStatus } from '../../backend/common/connector-sub';
import { WK_SUBTOPIC } from '../../backend/common/envelope';
import { readFirmSettings } from '../../backend/common/firm-settings';
import { openMainWindowChannel } from '../../backend/common/login-channel';
import { LoginFlow } from '../../backend/common/login-flow';
import { MSG_EVENTS } from '../../backend/common/msg-events';
import { ServerTime } from '../../backend/common/server-time';
import { type PageBridge, startBackend } from '../../backend/page/backend';
import { raceTimeout } from '../../core/common/async';
import { systemClock } from '../../core/common/clock';
import { IPC_EVENTS, RECEIVE_EVENTS } from '../../core/common/ipc-events';
import { type CLogger, TRACE_CHANNEL, type Trace } from '../../core/common/log/logger';
import { processLog } from '../../core/common/process-log';
import { isRecord } from '../../core/common/trade/row';
import { getMiniMode, isBackOffice } from '../../core/common/user-modes';
import { AppConstants } from '../../core/common/vocabulary/app-constants';
import { TradeSites } from '../../core/common/vocabulary/trade-sites';
import type { XCServerManager } from '../../host/common/server-switch';
import { saveStationMatch } from '../common/login/content';
import { firmProxy } from '../common/login/storage';
import { watchSession } from '../common/session-watch';
import { queryClientVersion, runningVersions } from '../common/update/client-version';
import { checkIsNeedUpdate } from '../common/update/update-check';
import { serverClock } from './server-clock';
import { userLogs } from './user-logs';

/** Nobody waits longer at his login to hear of a new version. */
const VERSIONS = 5000;

export interface SessionBridge extends PageBridge {
  readonly config: ConfigMirror;
  readonly logger: CLogger;
}

/** What the main window does for its user's session. */
export interface SessionParts {
  showMessage(title: string, text: string): void;
  /** Makes the user's own settings readable. The login waits for it. */
  loadSettings(uid: number): Promise<unknown>;
  /** The menus that the user may use are known. */
  refreshMenu(): void;
  /** For the statistics of use. */
  report?: BaseInfoHost['report'];
}

export interface Session {
  readonly backend: Backend;
  readonly info: WindowInfo;
  readonly sites: TradeSites;
  readonly dict: SystemDict;
  readonly serverSwitch: XCServerManager;
  readonly subscription: CheckConnectorSubStatus;
}

/**
 * The main window's back end, and the login that the login window asks for. Once, before anything is drawn: what the
 * parts do is first needed when a login begins.
 */
export function startSession(bridge: SessionBridge, client: Client<UtilityProcedures>, parts: SessionParts): Session {
  const { ipc, env, config, startWorker } = bridge;
  const clock = systemClock;
  const sites = new TradeSites(readFirmSettings(env).sites);
  const dict = createSystemDict();
  const backend = startBackend(bridge, client, {
    sites,
    showMessage: parts.showMessage,
    // `info` is a const declared further down. This callback and `loadSecurity` read it when they
    // are called; a call while `startBackend` is still running would throw a ReferenceError. An id
    // without a row gives undefined.
    sysParam: (id) => info.cache.data.sysParam[id]?.['paramvalue'],
    serverTime: () => serverClock.now().getTime(),
    loadSecurity: (market, code) => info.cache.getStockAsync(String(market), String(code)),
  });
  const { api, messages, pool, pushSides, user } = backend;
  const readPrivate = (key: string) => config.getPrivate(key);
  const serverTime = new ServerTime(clock, serverClock, (funcid, params) => api.callLBMAsync(funcid, params));
  // Each time the clock is told the time, the difference is also posted to the user's log files.
  serverClock.onTold(() => userLogs.post(WK_SUBTOPIC.WKBaseInfo.TimeDiff, { timeDiff: serverClock.timeDiff }));
  const info: WindowInfo = createWindowInfo(backend, {
    ...{ clock, ipc, dict, serverTime, startWorker, mirror: client, refreshMenu: parts.refreshMenu },
    readPrivate,
    report: parts.report ?? (() => {}),
    proxy: firmProxy(config, env),
    isBackOffice: isBackOffice(env),
    contentVersion: env['CONTENT_VERSION'] ?? '',
  });

  // the login itself goes by way of the side that will get the pushes
  messages.on(MSG_EVENTS.receiveProcessMode, (mode) => {
    // Anything but a record counts as empty: process mode is then off and the receiver is told an
    // undefined `userId`, which replaces the one it had.
    const { isProcessMode, userId } = isRecord(mode) ? mode : {};
    pushSides.isProcessMode = isProcessMode === true;
    tellReceiver({ userId });
  });
  messages.on(MSG_EVENTS.enableFileInterfaceExport, (isEnableInterfaceExport) => {
    tellReceiver({ isEnableInterfaceExport });
  });
  const forReceiver = {};
  // What is told adds up in `forReceiver`, and each message carries all of it. After `{ userId: 7
  // }` and then `{ isEnableInterfaceExport: true }`, the second message has both. That is why an
  // empty object is enough on a reconnect: it sends everything known so far once more.
  const tellReceiver = (data: object) => void tellReceiveProcess(ipc, Object.assign(forReceiver, data));
  ipc.on(IPC_EVENTS.pb.sendWsConnectionStatus, (_event, state) => {
    if (state === 'reconnect') tellReceiver({});
  });
  const { subscription, serverSwitch, heartbeat } = watchSession(backend, {
    ...{ clock, ipc, showMessage: parts.showMessage },
    // A project counts as the user's own when the cache has an asset for it, so the answer changes
    // as the cache is filled.
    isOwn: (projectid) => info.cache.asset(projectid) !== undefined,
  });
  // The heartbeat's duration comes from the system parameters, so it can be set only once they are
  // in the cache. It is set again whenever they are loaded anew.
  messages.on(MSG_EVENTS.sysParamsLoaded, () => heartbeat.setDuration(info.cache.businessHeartbeat));

  // One writer for two sources: traces of this window's own logger, and those that arrive over IPC
  // on the trace channel.
  const writeTrace = ({ type, text }: Trace) => api.writeOBLog(text, type);
  bridge.logger.onTrace(writeTrace);
  ipc.on(TRACE_CHANNEL, (_event, trace) => writeTrace(trace as Trace));

  const channel = openMainWindowChannel(ipc);
  // Started after the handlers above are registered, so that a login finds them in place.
  new LoginFlow({
    ...{ clock, channel, sites, pool, api, messages, baseInfo: info.cache, loadSettings: parts.loadSettings },
    appType: isBackOffice(env) ? AppConstants.APP_TYPE.MANAGER : AppConstants.APP_TYPE.INVEST,
    futuresQuotes: info.futuresQuotes,
    // A login must not fail over this. No answer within 5000 ms, an error, or a version that needs
    // no update all end in undefined; only the log tells them apart.
    async findUpdate() {
      try {
        const asked = queryClientVersion(api);
        const remoteConfig = await raceTimeout(asked, VERSIONS, () => undefined, clock);
        if (remoteConfig === undefined) processLog.warn('[login] nothing was heard of newer versions');
        return checkIsNeedUpdate(remoteConfig, runningVersions(env))[0] ? remoteConfig : undefined;
      } catch (error) {
        processLog.error('[login] nothing is known of newer versions', error);
        return undefined;
      }
    },
    saveStationMatch: (account, match) => saveStationMatch(config, account, match),
    subscribe(uid, { lightMode }) {
      // Worked out when the login subscribes, not at startup, since both the user's right to the
      // mode and his private settings depend on who has logged in.
      const miniMode = getMiniMode(uid, info.cache.data.isSpeedModeAuth, readPrivate);
      subscription.login({ miniMode, lightMode });
    },
    finish: (uid) => ipc.send('app:login-finished', uid),
    quit: () => ipc.send(IPC_EVENTS.sys.closeSystem),
  }).start();
  return { backend, info, sites, dict, serverSwitch, subscription };
}

/** Whose records it receives, and whether other programs read them. */
async function tellReceiveProcess(ipc: Ipc, data: { userId?: unknown; isEnableInterfaceExport?: unknown }) {
  // A failed lookup is treated like a missing window, so this function can be called without
  // waiting for it. Nothing is sent again at once, but the data stays in `forReceiver` and goes
  // along with the next message. The log gets the names of the fields, not their values.
  const id = await ipc.invoke(IPC_EVENTS.invoke.getReceiveWinId).catch(() => undefined);
  if (typeof id === 'number') ipc.sendTo(id, RECEIVE_EVENTS.cacheData, data);
  else processLog.error('[login] the receive process could not be told', Object.keys(data));
}
