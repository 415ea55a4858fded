/// <reference types="vite/client" />

import { settingsKey } from '../../../shared/common/config-protocol';
import { createSystemDict } from '../../../shared/common/system-dict';
import type { BridgeGlobals } from '../../../shared/page/bridge';
import { sensorsStat } from '../../../shared/page/usage-stats';
import { Api } from '../../backend/common/api';
import { ViewCache } from '../../backend/common/base-info/view-cache';
import { PUSH_CHANNELS } from '../../backend/common/envelope';
import { MSG_EVENTS } from '../../backend/common/msg-events';
import { CodeList } from '../../backend/common/quote/code-list';
import type { OnFault } from '../../backend/common/quote/futures-quote-proxy';
import { createViewQuotes, mayUseLevel2, openViewQuoteSub } from '../../backend/common/quote/open-quote-sub';
import { ResultNotices } from '../../backend/common/result-notices';
import { SessionRecord } from '../../backend/common/session-record';
import { offerBackend } from '../../backend/page/backend';
import chartStyles from '../../charts/page/charts.css?url';
import { systemClock } from '../../core/common/clock';
import { Events } from '../../core/common/vocabulary/app-constants';
import { AppDispatcher } from '../../core/common/vocabulary/dispatcher';
import { SYS_PARAMS } from '../../core/common/vocabulary/sys-params';
import { mergeBaseCacheInfo } from '../../host/common/base-cache-info';
import type { PluginManifest } from '../../host/common/manifest';
import { XCServerManager } from '../../host/common/server-switch';
import { ViewMessages } from '../../host/common/view-calls';
import { WindowEvents } from '../../host/common/view-events';
import { baseTopics } from '../../host/common/view-messages';
import { talkByWindow } from '../../host/common/view-watches';
import { keepGridColumns } from '../../host/page/grid-columns';
import { installHost } from '../../host/page/host';
import { addStyle } from '../../host/page/plugin-scripts';
import { ViewApi } from '../../host/page/view-api';
import fieldStyles from '../../ui/page/fields/fields.css?url';
import gridStyles from '../../ui/page/grid/grid.css?url';
import { confirm } from '../../ui/page/kit/confirm';
import kitStyles from '../../ui/page/kit/kit.css?url';
import { toast } from '../../ui/page/kit/toast';
import tokens from '../../ui/page/tokens.css?url';
import { offerWorkflows } from '../../workflow/page/store';
import workflowStyles from '../../workflow/page/workflow.css?url';
import baseInfoStyles from './base-info/base-info.css?url';
import { fillManifest } from './built-plugins';
import { coverWhileLocked } from './locked-view';
import lockedStyles from './locked-view.css?url';
import { LoadingPage } from './main/plugin-pages';
import { offerMarket } from './market';
import { serverClock } from './server-clock';
import { leaveWakingPresses } from './waking-presses';
import { isWatchingQuotes } from './watching-quotes';

/** The line from a view to its window. */
export interface ViewPage {
  readonly viewApi: ViewApi;
}

/**
 * Stands in for callbacks whose work a view doesn't do, such as reporting, refreshing the menu or
 * resetting connections.
 */
const nothing = () => {};

/**
 * Taken out as constants because they are used below both as names in `news` and as events to
 * listen for.
 */
const { basePbtrade, cacheAssetsUpdate, loginFinish, loginSuccess, securitiesRenewed } = MSG_EVENTS;
const { settingsRenewed, sysParamsLoaded } = MSG_EVENTS;
/** The window knows other things when these happen, and so must the view before anybody here hears of it. */
const news = new Set(
  [
    ...[basePbtrade, 'bindUserMenu', cacheAssetsUpdate, loginFinish, loginSuccess, securitiesRenewed],
    ...[settingsRenewed, sysParamsLoaded],
  ].map((event) => `messages:${event}`),
);
/** They are many, and others only then. */
const hasNewNames = (name: string) => name === `messages:${settingsRenewed}`;

/**
 * Both globals may be absent. Without a bridge or without a `viewId`, no page is created, and
 * importing this module changes nothing.
 */
const { OB: bridge, plugins } = globalThis as unknown as Partial<BridgeGlobals>;
// before any other module of the view's page runs, since panels may use what is offered here while they load
const page = bridge?.place.viewId === undefined ? undefined : createPage(bridge, plugins as PluginManifest);

/**
 * For the first script of a view's page. What `@ob/renderer` offers is there from the start, as in the trading window; it
 * is filled with what the window knows when `viewApi.ready()` resolves.
 */
export function openViewPage(): ViewPage {
  // The page was created, or not, when the module was loaded. This call only hands it out, so
  // calling it again gives the same one.
  if (!page) throw new Error('openViewPage: this page is not in a view');
  return page;
}

/**
 * Builds the view's counterpart of the main window's session. Its parts refer to each other in
 * circles, which works because the callbacks read consts declared further down only after this
 * synchronous function has returned. Calling one of them during the setup would throw a
 * ReferenceError.
 */
function createPage(own: BridgeGlobals['OB'], manifest: PluginManifest): ViewPage {
  const { ipc, place, config, env } = own;
  const clock = systemClock;
  leaveWakingPresses();
  for (const url of [
    tokens,
    kitStyles,
    fieldStyles,
    gridStyles,
    chartStyles,
    workflowStyles,
    baseInfoStyles,
    lockedStyles,
  ])
    addStyle(url);

  // Begun here without waiting, so that the setup stays synchronous; `merge` waits for it.
  const filled = fillManifest(manifest);
  const viewApi: ViewApi = new ViewApi({
    ...{ ipc, place, clock },
    // Takes over what the window knows. It may come with nobody logged in: the clock and the menu
    // id are still set, but `isReady` becomes false and everything that needs a user is left out.
    async merge(info) {
      await filled;
      mergeBaseCacheInfo(info, { user, cache, dict });
      // A missing or unreadable difference becomes 0, so that the clock never gets NaN.
      serverClock.timeDiff = Number(info.timeDiff) || 0;
      const { uid } = user.PB_USERINFO;
      cache.isReady = Boolean(uid);
      // Opened only for a known user, and after the merge above, so that whoever waits for it
      // finds the data filled in.
      if (uid) cache.told.open();
      if (place.menuId) api.setCurrentMenuID(Number(place.menuId));
      if (!uid) return;
      // The order counts: the user's private storage is set up first, then the menus are fetched,
      // and only then is the host told of the trade login.
      await host.privateStorage.init(uid);
      await host.menus.getSysMenu(true, false, true);
      host.loginInfo.tradeLoginChanged(user.PB_GPARAMS);
    },
    queryQuote: (securities) => api.queryQuote(securities),
    transfer: (request) => host.views.transfer(request),
    // Needs a merge before it, since it reads the user's id, the system parameters and his right
    // to level 2 quotes.
    begin() {
      sensorsStat.setUserId(user.PB_USERINFO.uid);
      sensorsStat.init(sensorsStat.getLocationHash());
      const levels = cache.sysParamValue(SYS_PARAMS.QUOTE_EXCHANGE_CONFIG);
      openViewQuoteSub(viewApi, levels, mayUseLevel2(user), clock, quotes);
    },
  });
  const { line } = viewApi;
  // Later differences come by this topic and overwrite the one from the merge, in the same
  // `serverClock`.
  line.onTopic(baseTopics.timeDiff, ({ payload }) => {
    serverClock.timeDiff = Number(payload) || 0;
  });
  const ask = async (topic: string, payload: unknown) => (await viewApi.request(topic, payload)).payload;
  // For a name in `news`, this returns the sync with the window; for others undefined, so there is
  // nothing to wait for. The dictionary is asked for only with `settingsRenewed`; `loginFinish`,
  // for example, gives `{ dict: false }`.
  const events = new WindowEvents(line, (name) =>
    news.has(name) ? viewApi.requestCacheSync({ dict: hasNewNames(name) }) : undefined,
  );
  // Gives each of these names a listener from the start, even if no panel listens.
  // "messages:bindUserMenu" is split into 'messages' and 'bindUserMenu'. An event name with a
  // colon of its own would yield three parts and push the handler out of its place.
  for (const name of news) events.on(...(name.split(':') as [string, string]), nothing);

  const user = new SessionRecord();
  const dict = createSystemDict();
  const agent = ipc.channel(PUSH_CHANNELS.agent);
  const messages = new ViewMessages(user, { clock, env, agent }, line, events);
  const api = new Api({
    ...{ clock, env, messages, isWindows: navigator.userAgent.includes('Windows') },
    serverTime: () => serverClock.now().getTime(),
    showMessage: (title, text) => void confirm({ title, message: text, cancelText: '', comesByItself: true }),
    loadSecurity: (market, code) => cache.getStockAsync(String(market), String(code)),
  });
  const cache: ViewCache = new ViewCache(
    {
      ...{ clock, user, report: nothing, refreshMenu: nothing, markLogin: nothing, showLoading: nothing },
      // `isQuery` stands after the spread, so it holds whatever the options say: the cache's calls
      // go out as queries.
      callLBM: (funcid, params, options) => api.callLBMAsync(funcid, params, { ...options, isQuery: true }),
      callConnector: (call) => api.callConnectorAsync(call),
      // what lies in files is asked of the back end
      fetchFile: async () => ({ hasArrived: false }),
      // What the cache announces goes out through the view's own messages, where panels listen.
      emit: (event, value) => messages.emit(event, value),
      initDict: (rows) => dict.init(rows),
      readPrivate: (key) => config.getPrivate(key),
      serverTime: { query: async () => undefined, now: () => serverClock.now() },
    },
    ask,
  );
  // `securitiesRenewed` is one of the names in `news`, so it also asks for a sync with the window,
  // besides this reload.
  events.on('messages', securitiesRenewed, () => void cache.reloadSecurities());
  offerBackend({ api, messages, user });

  const host = installHost({
    ...{ bridge: own, manifest, user, messages, placeholder: LoadingPage },
    showError: (text) => toast({ type: 'error', content: text, duration: 5000 }),
  });
  // it is the window that goes elsewhere
  host.router.navigateTo = async (menuid, options) => (await ask(baseTopics.navigate, { menuid, ...options })) === true;
  keepGridColumns(host.storage, user);
  // these are set in the window's dialog. Keys of before would do here what they don't mean any more
  config.onChange(({ key }) => {
    // Compared by the beginning, so keys that go on after this name match too. The new value is
    // not taken from the change but read again from the preferences, where anything but false
    // means watching.
    if (key.startsWith(settingsKey(null, 'isWatchQuote'))) {
      AppDispatcher.handleViewAction({ type: Events.SetWatchQuote, isWatchQuote: isWatchingQuotes() });
    }
    if (key.startsWith(settingsKey(null, 'pbtradeshortcuts'))) {
      AppDispatcher.handleViewAction({ type: Events.SetPBTradeShortcuts });
    }
  });

  // Goes into `info` and the code list, for talking about quotes by way of the window. The live
  // quotes are `quotes` below, which `begin` hands to the quote subscription.
  const quoteLine = talkByWindow(line, events);
  const quotes = createViewQuotes(line);
  const info = {
    ...{ cache, quotes: quoteLine, codeList: new CodeList(quoteLine, clock) },
    notices: new ResultNotices(messages, cache),
    futuresQuotes: {
      // Faults of futures quotes arrive as events of the window, under the topic's name. They are
      // made text before `onFault` hears of them, and dropped if nobody gave one.
      subscribe: (topic: string, onFault?: OnFault) => events.on('futures', topic, (fault) => onFault?.(String(fault))),
    },
  };
  // Switching servers here resets no connections, since the callback for it is empty.
  const serverSwitch = new XCServerManager({ user, messages, resetConnections: nothing });
  // From here on, modules that use the shared market objects get this view's cache, dictionary and
  // quotes.
  offerMarket({ info, dict, serverSwitch }, quotes.quotes, ipc);
  offerWorkflows({ api, cache, messages, user, config, host });
  coverWhileLocked(viewApi);
  return { viewApi };
}
