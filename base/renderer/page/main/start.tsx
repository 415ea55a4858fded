/*
 * Sets up the main window once, from top to bottom, and then renders its frame. The session comes
 * first, the host is installed over the session's user and messages, and what follows hangs
 * listeners and offers on these two. The services object at the end is the frame's way to all of
 * it: most of its members are functions that read the state when called, and connectionChanged
 * tells when to read the connection again. Rendering waits for the manifest to be filled.
 */
import '../../../charts/page/charts.css';
import '../../../overview/page/overview.css';
import '../../../overview/page/products.css';
import '../../../ui/page/kit/kit.css';
import '../../../ui/page/fields/fields.css';
import '../../../ui/page/grid/grid.css';
import '../../../workflow/page/workflow.css';
import '../base-info/base-info.css';
import './main.css';
import { createRoot } from 'react-dom/client';
import type { BridgeGlobals } from '../../../../shared/page/bridge';
import { sensorsStat } from '../../../../shared/page/usage-stats';
import { startCalendar } from '../../../calendar/page/start';
import { systemClock } from '../../../core/common/clock';
import { HeartbeatTimer } from '../../../core/common/heartbeat-timer';
import { IPC_EVENTS } from '../../../core/common/ipc-events';
import { Emitter } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { throttle } from '../../../core/common/throttle';
import type { TradeRow } from '../../../core/common/trade/row';
import { isTradeDay } from '../../../core/common/trade/trade-days';
import { isBackOffice, needPreload } from '../../../core/common/user-modes';
import { Events } from '../../../core/common/vocabulary/app-constants';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { CenterName } from '../../../core/common/vocabulary/enums';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import { SYS_PARAMS } from '../../../core/common/vocabulary/sys-params';
import { windowRequests } from '../../../core/common/window-requests';
import { rootElement, setZoomFactor } from '../../../core/page/root';
import type { PluginManifest } from '../../../host/common/manifest';
import { PluginEntries, type PluginEntry } from '../../../host/common/plugin-entries';
import { keepGridColumns } from '../../../host/page/grid-columns';
import { installHost } from '../../../host/page/host';
import { confirm } from '../../../ui/page/kit/confirm';
import { ErrorBoundary } from '../../../ui/page/kit/error-boundary';
import { toast } from '../../../ui/page/kit/toast';
import { offerWorkflows } from '../../../workflow/page/store';
import { followDaysWithoutTrade } from '../../common/days-without-trade';
import { agCacheStore } from '../base-info/cache-manager';
import { fillManifest } from '../built-plugins';
import { helpEntry } from '../help/help-entry';
import { offerMarket } from '../market';
import { hearOfRestarts } from '../restart';
import { firmClock, firmToday, serverClock } from '../server-clock';
import { startSession } from '../session';
import { leaveWakingPresses } from '../waking-presses';
import { answerViews } from './answer-views';
import { FramelessApp } from './frame';
import { offerToLoadAgain } from './load-again';
import { tellNotices, tellUnsavedSettings } from './notices';
import { servePackages } from './page-packages';
import { fetchHomePage, loadAfterFirstPage, loadForActions } from './plugin-actions';
import { LoadingPage } from './plugin-pages';
import { createQuoteSub } from './quotes';
import { type MainServices, ServicesProvider } from './services';
import { systemEntry } from './system-entries';
import { rememberSize } from './window-memory';

// The main window's page. What is made here lives as long as the window.

const { OB: bridge, client, plugins: manifest } = window as unknown as BridgeGlobals & { plugins: PluginManifest };
const { ipc, env } = bridge;
// views of a page that was there before are no longer anybody's
ipc.send(IPC_EVENTS.pb.unLoadApp);
processLog.info(
  '当前容器：',
  env['PACKAGE_CONTAINER_VERSION'] ?? '',
  '，当前安装目录内容版本：',
  env['PACKAGE_CONTENT_VERSION'] ?? '',
);
processLog.info('启动路径：', bridge.appPaths['resource']);

leaveWakingPresses();
/**
 * Two of these callbacks use host, which is declared only below. They may therefore not run before
 * installHost has returned, or they would throw a ReferenceError.
 */
const session = startSession(bridge, client, {
  showMessage: (title, text) => void confirm({ title, message: text, cancelText: '', comesByItself: true }),
  loadSettings: (uid) => host.privateStorage.init(uid),
  refreshMenu: () => void host.menus.getSysMenu(true, false, true),
});
const { user, messages, pool, pushSides } = session.backend;
/**
 * Takes the manifest object itself, which loadForActions gets through the host and fillManifest
 * completes further down.
 */
const host = installHost({
  ...{ bridge, manifest, user, messages, placeholder: LoadingPage, isBackOffice: isBackOffice(env) },
  showError: (text) => toast({ type: 'error', content: text, duration: 5000 }),
});
host.views.init();
answerViews(host, session);
offerMarket(session, createQuoteSub(host, session), bridge.ipc);
offerWorkflows({ ...session.backend, cache: session.info.cache, config: bridge.config, host });
offerToLoadAgain(session);
const { cache } = session.info;
// The conditions are functions, so they are judged when asked and not at the start. An empty uid
// counts as not logged in, and the day looked up in the calendar is the firm's, not the machine's.
followDaysWithoutTrade({
  ...{ clock: systemClock, now: firmClock.now, onPluginLoaded: host.pluginStore.onLoaded },
  isLoggedIn: () => Boolean(user.PB_USERINFO.uid),
  isWanted: () => isTradeDay(cache.data.tradeCalendar, firmToday()),
  lists: [
    ...[() => cache.beginDay(), () => cache.renewSecurities(), () => cache.renewSettings()],
    async () => session.info.quotes.send('begin-day'),
  ],
});
// the trading plugin looks after accounts that are given or taken, and the back office hasn't got it
if (isBackOffice(env)) {
  // forms and views that are open offer them
  const tell = () => messages.emit(messages.event.cacheAssetsUpdate);
  // Throttled with 1000 ms, because both sources below may ask many times in a row. The event goes
  // out after the query has resolved, so that those who hear it find the new accounts in the
  // cache.
  const renewAccounts = throttle(() => void cache.queryAccounts().then(tell), systemClock, 1000);
  messages.on<readonly TradeRow[]>(messages.event.dataChange, (rows) => {
    // One fitting row is enough: however many of them a message has, it asks once.
    if (rows.some(({ funcid }) => funcid === PB_LBM.CACHE_ASSET)) renewAccounts();
  });
  agCacheStore.onChange((tables) => tables.some((table) => ['@asset', '@fund'].includes(table)) && renewAccounts());
}
hearOfRestarts();
servePackages();
loadForActions(host);
tellNotices(host);
tellUnsavedSettings(bridge.config);
startCalendar(pushSides.onReadyChange);
host.settingsMenu.addFirst(helpEntry(window as unknown as BridgeGlobals, session, host));
host.settingsMenu.addFirst(systemEntry);
loadAfterFirstPage(host);
keepGridColumns(host.storage, user);

// The user id is set before the statistics begin. A later login in the same window sets the id
// again but doesn't init a second time.
messages.on(messages.event.loginFinish, () => {
  sensorsStat.setUserId(user.PB_USERINFO.uid);
  if (!sensorsStat.hasInit) sensorsStat.init(sensorsStat.getLocationHash());
  // from now on the window is as large as its user wants it
  AppDispatcher.handleViewAction({ type: Events.IsStoreWindowSize });
  tellOfUpdate();
});

host.storage.setItem(null, 'pageLoad', '{}');
const own = windowRequests(ipc);
rememberSize(host.storage, own);
// The two factors multiply: 1.25 and 1.2 give a zoom of 1.5.
setZoomFactor(host.appSettings.getLayoutRatio() * host.appSettings.getBasicZoom());

/**
 * Joins five sources into one event without a payload. Who hears it reads isConnected,
 * isAnswering, isSessionOver or centreName anew.
 */
const connectionChanged = new Emitter<void>();
pool.onConnected(() => connectionChanged.fire());
pool.onReconnected(() => connectionChanged.fire());
pushSides.onReadyChange(() => connectionChanged.fire());
pushSides.onAnsweringChange(() => connectionChanged.fire());
session.subscription.onRecordsChange(() => connectionChanged.fire());

const close = () => ipc.send(IPC_EVENTS.sys.closeSystem, JSON.stringify({ closeSystem: true }));
/**
 * Closing goes through wayOut, which gets close as the step to take. The quit of the services and
 * the system's own request both use it, so neither goes around what wayOut does.
 */
const leave = () => void host.wayOut.leave({ closeSystem: true }, close);
/**
 * Gets its ways to the server, the user's menus and the main process as functions. The menu is
 * looked up in PB_USERMENU at each call, so a list that is replaced there is seen.
 */
const entries = new PluginEntries({
  ...{ clock: systemClock, callLBM: (funcid, params) => session.backend.api.callLBMAsync(funcid, params) },
  menu: (menuid) => user.PB_USERMENU[menuid],
  onMenus: (listener) => messages.on('bindUserMenu', listener),
  supplied: (menuid) => ipc.invoke(IPC_EVENTS.plugins.supplied, menuid) as Promise<PluginEntry | undefined>,
  prepare: async (info) => String(await ipc.invoke(IPC_EVENTS.plugins.prepare, info)),
});
const services: MainServices = {
  ...{ host, user, messages, window: own, now: () => serverClock.now(), onConnectionChange: connectionChanged.event },
  // Empty while the pool has no centre. Any name other than northCentre gives the second label, so
  // a third centre would need a case of its own here.
  centreName: () => (pool.centerName ? (pool.centerName === CenterName.northCentre ? '上海节点' : '深圳节点') : ''),
  isConnected: () => pushSides.isReady,
  isAnswering: () => pushSides.isAnswering,
  isSessionOver: () => session.subscription.records === 'ended',
  connections: { trade: pool, quotes: session.info.quotes, futures: session.info.futuresQuotes },
  // The parameter is read at each call. Before the system parameters are loaded the answer may
  // differ, which is why PreloadViews asks only after their event.
  needPreload: () => needPreload(session.info.cache.sysParamValue(SYS_PARAMS.PRELOAD_CONFIG), (id) => user.hasMenu(id)),
  entryOf: (menuId) => entries.getEntry(menuId),
  openExternal: bridge.shell.openExternal,
  quit: leave,
};
HeartbeatTimer.getInstance('main').start();
// the system wants to close the window
ipc.handle(IPC_EVENTS.sys.closeSystem, leave);

// The result isn't used: what is added goes into the object that the host already holds. Nothing
// is drawn until this is done, and if it rejects, the lines below don't run.
await fillManifest(manifest);
createRoot(rootElement()).render(
  <ServicesProvider value={services}>
    <ErrorBoundary name="App">
      <FramelessApp />
    </ErrorBoundary>
  </ServicesProvider>,
);
// Follows the filling because it looks up the files of the home page's plugin in the manifest.
fetchHomePage(manifest);

/**
 * Tells of an update once. The mark has to be 1, as a number or as text, and a missing one ends it
 * here.
 */
function tellOfUpdate(): void {
  if (Number(host.storage.getItem(null, 'relaunch')) !== 1) return;
  // Removed before the notice, so that the next login doesn't tell of the same update again.
  host.storage.removeItem(null, 'relaunch');
  const version = env['CONTENT_VERSION'];
  // Without a version in the environment the title ends after "已更新".
  const title = `Ombrel已更新${version ? `至版本${version}` : ''}`;
  host.msgCenter.notify({ topic: 'sys', payload: { title, type: 'info' } });
}
