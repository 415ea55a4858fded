/*
 * Builds the trading window's single set of record stores, loaders and calculators, and wires them
 * to each other, to the pushes and to the login. Loading the module only constructs them;
 * `startTradeData` registers the handlers, and `begin` runs after each login to set the user's
 * modes and start the loads. Pushed records go through `takeRecords` into `tradeCacheStore`, other
 * topics through `takeOthers`, and changes then spread as store events. Several callbacks name
 * constants declared further down, so they must stay functions that are called later.
 */
import { env } from '@ob/common';
import {
  AppDispatcher,
  agentChannel,
  api,
  CacheStore,
  Events,
  firmClock,
  firmToday,
  host,
  localGateway,
  MsgManager,
  QuoteSub,
  recordLoads,
  StockRealtime,
  sensorsStat,
  User,
} from '@ob/renderer';
import {
  ANSWER_LIMIT,
  ETFIopv,
  fileModeType,
  getMiniMode,
  isFtMarket,
  isRecord,
  numberOf,
  PB_LBM,
  PBDicts,
  PublicCreditCash,
  processLog,
  QuoteWatch,
  raceTimeout,
  SensorsCustomEvent,
  StrategyInfoDIVNotice,
  StrategyTimerInfo,
  SYS_PARAMS,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  toldOf,
  WsErrMsg,
} from '@ob/trade';
import { toast } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { scanConfig } from '../../files/page/file-settings';
import { AccountLoads } from '../common/account-loads';
import { AgentLine } from '../common/agent-line';
import { AssetPushCheck } from '../common/asset-push-check';
import { allTemplates, BasketTemplateCache } from '../common/basket-template-cache';
import { CacheReadyMonitor } from '../common/cache-ready-monitor';
import { CalcFlow } from '../common/calc-flow';
import { ConditionLoads } from '../common/condition-loads';
import { ContractTeller } from '../common/contract-teller';
import { ExchangeRates } from '../common/exchange-rates';
import { FundRights } from '../common/fund-rights';
import { FuturesMarkets } from '../common/futures-markets';
import { type GatewayAddress, GatewayOrders, gatewayOrder, standardAddress } from '../common/gateway-order';
import { HKPriceSteps } from '../common/hk-price-steps';
import { LoginStream } from '../common/login-stream';
import { NewIssues } from '../common/new-issues';
import { OwnAccounts } from '../common/own-accounts';
import { PidDataReloader } from '../common/pid-data-reloader';
import { PriceUnits } from '../common/price-units';
import { TradeCacheStore } from '../common/trade-cache-store';
import { withMembers } from '../common/trade-queries';
import type { PushedRows, RecordsState } from '../common/trade-records';
import { mustRestart } from './must-restart';
import { tellTrouble } from './tell-trouble';

// The trading window's records and what is worked out of them: one of each, for as long as the page lives.

const clock = systemClock;
export const tradeCacheStore = new TradeCacheStore(CacheStore, env, firmToday);

export const calcFlow = new CalcFlow({
  ...{ clock, cache: tradeCacheStore, mustRestart },
  instructionProjects: User.VELTA_INSTR_PROJECT_ID_MAP,
});
// The two need each other: `calcFlow` takes the store when it is built, so the store can get
// `calcFlow` only afterwards.
tradeCacheStore.feed(calcFlow);

/**
 * Queries the firm and adds the message id to the answer. It is handed to most loaders here as
 * their way to ask, and `isQuery` marks each call as a query, so orders to change something should
 * not go through it.
 */
export const ask = async (funcid: number, params: object = {}, timeout?: number) => {
  const result = await api.callLBMAsync(funcid, params, { isQuery: true, timeout });
  return { ...toldOf(result), msgid: result.req?.msgID };
};

/** Hears of a topic until it is disposed of. Its records come with all others. */
export const subscribeTopic = (topic: string) => {
  // The caller owns the feed that is returned and has to dispose of it, or the topic stays
  // subscribed.
  const feed = new StockRealtime();
  feed.subTopic(topic);
  return feed;
};

/**
 * Shared by two sides: `quoteWatch` uses it to watch futures, and `takeOthers` hands it the
 * futures quotes that arrive.
 */
const futuresMarkets = new FuturesMarkets({
  clock,
  subscribe(market, onFault) {
    const feed = new StockRealtime();
    // The failure listener is set before the subscription, so a failure at once is heard as well.
    // A failure without a text is passed on as an empty one.
    feed.onFailure((failure) => onFault(failure?.text ?? ''));
    feed.subFuturesQuote(market);
    return feed;
  },
});

export const quoteWatch = new QuoteWatch({
  ...{ clock, quotes: tradeCacheStore.quotes, live: QuoteSub, futures: futuresMarkets },
  queryQuote: (securities) => api.queryQuote(securities),
  // A parameter that is absent or not a number becomes 0, since NaN is falsy.
  unsubscribeDelay: () => Number(CacheStore.sysParamValue(SYS_PARAMS.QUOTE_UNSUB_DELAY_TIME)) || 0,
  isPolling: () => CacheStore.isOn(SYS_PARAMS.BACKEND_QUOTE_QUERY_INTERVAL_ENABLE),
});

export const exchangeRates = new ExchangeRates((isAnew) => CacheStore.queryDaysList(PB_LBM.QUERY_EXCHRATE, isAnew));
/**
 * Funds, parameters and menus depend on who is logged in, so they are passed as functions and read
 * at the time of use, not when the module loads.
 */
export const fundRights = new FundRights({
  funds: () => CacheStore.data.fund,
  sysParam: (id) => CacheStore.sysParamValue(id),
  hasMenu: (menuid) => User.hasMenu(menuid),
  isLoggedIn: () => Boolean(host.loginInfo.getTradeLoginId()),
  autoApproveSwitch: env['NOVRA_AUTO_APPROVE_SWITCH'],
});
export const priceUnits = new PriceUnits(ask);
export const hkPriceSteps = new HKPriceSteps(ask, tradeCacheStore);

/**
 * `line` and `ownAccounts` are declared below. Calling one of these functions while the module is
 * still being evaluated would throw a ReferenceError.
 */
export const accountLoads = new AccountLoads({
  ...{ clock, cache: tradeCacheStore, ask, subscribeTopic },
  refreshAccounts: () => CacheStore.queryAccounts(),
  checkPushes: () => line.checkNumbers(),
  addAccounts: (accounts) => ownAccounts.addAccounts(accounts),
  loseAccounts: (accounts) => ownAccounts.loseAccounts(accounts),
  barAccounts: (accounts) => ownAccounts.barAccounts(accounts),
});

export const conditionLoads = new ConditionLoads({ clock, cache: tradeCacheStore, ask });

export const newIssues = new NewIssues({
  ...{ ask, clock: firmClock, cache: tradeCacheStore, testStocks: env['NOVRA_IPO_TEST_STOCKS'] },
  loadShareholders: () => accountLoads.loadShareholders(),
});

export const cacheReadyMonitor = new CacheReadyMonitor({
  ask,
  emit: (event) => tradeCacheStore.emit(event),
  writeError: (text) => api.writeOBLog(text),
});

export const basketTemplateCache = new BasketTemplateCache({
  ...{ cache: tradeCacheStore, ask },
  // Unlike `ask`, this sends without the query mark and with an explicit time limit, because
  // templates are changed through it and not only read.
  send: async (funcid, params) => toldOf(await api.callLBMAsync(funcid, params, { timeout: ANSWER_LIMIT })),
});

const contracts = new ContractTeller(tradeCacheStore, clock);

/**
 * Loads the records of these accounts and then takes them off the reload list. If the load
 * rejects, the entries stay, so the accounts still count as waiting.
 */
async function loadProjects(projects: readonly string[]): Promise<void> {
  await ownAccounts.load(projects);
  // what they miss from now on is asked for by its number
  for (const projectid of projects) delete User.VELTA_PID_DATA_RELOAD[projectid];
}

/** Those whose records the firm doesn't send by itself. */
export const pidDataReloader = new PidDataReloader({
  clock,
  hasCome: (projectid) => tradeCacheStore.hasCome(projectid),
  load: loadProjects,
  // Only a real `true` in the settings switches this on; a text such as "true" doesn't.
  isAutoReload: () => scanConfig().isAutoReload === true,
  emit: (event, projects) => tradeCacheStore.emit(event, projects),
});

/** Views have copies of the accounts, and of which of them may be traded. */
const tellViews = () => MsgManager.emit(MsgManager.event.cacheAssetsUpdate);

const ownAccounts = new OwnAccounts({
  ...{ cache: tradeCacheStore, reloader: pidDataReloader, tellTrouble, tellViews },
  loads: {
    // `recordLoads` can be undefined. The assertion relies on `startTradeData` starting
    // `ownAccounts` only after it has checked that there is one.
    onUnheard: (listener) => recordLoads!.onUnheard(listener),
    // Without `recordLoads` the result is false, the same as for a load that didn't succeed.
    loadProjects: async (projects) => (await recordLoads?.loadProjects(projects)) === true,
  },
  traded: () => User.PB_CANTRADEPID,
  setTraded(projects) {
    MsgManager.bindCanTradePid(projects.map((pid) => ({ pid })));
    // that takes an empty list for one that wasn't told
    if (!projects.length) User.PB_CANTRADEPID = [];
    // Comes last, so views that copy the list on this event get the new one.
    tellViews();
  },
});

/**
 * Watches whether accounts' pushes keep coming. It holds the `VELTA_PID_DATA_RELOAD` object
 * itself, so entries must be added to and deleted from that object; putting a new one in its place
 * would leave this check with the old.
 */
const assetCheck = new AssetPushCheck({
  clock,
  accounts: () => tradeCacheStore.getAsset(),
  hasCome: (projectid) => tradeCacheStore.hasCome(projectid),
  reloading: User.VELTA_PID_DATA_RELOAD,
  load(projects) {
    // The ids are noted as reloading before the load begins, and the load isn't waited for.
    User.VELTA_RELOADING_PROJECT.push(...projects);
    void loadProjects(projects);
  },
  emit: (event, projects) => tradeCacheStore.emit(event, projects),
  giveUp: (projects) => pidDataReloader.miss(projects),
});

/**
 * Follows the record parts that arrive during a login. When it finishes, the time taken is logged
 * and reported, and only then do the periodic calculation and the asset check start, as both work
 * on records that have to be there first.
 */
const loginStream = new LoginStream({
  ...{ clock, cache: tradeCacheStore },
  startedAt: () => recordLoads?.askedAt ?? 0,
  showProgress: (payload) => CacheStore.loadingList.customize(payload),
  onPart: (part) => MsgManager.emit(MsgManager.event.loadLoginData, part),
  onFinished(seconds) {
    const isFirst = MsgManager.todayFirstLogin ? '1' : '0';
    const Ombrel_apptype = User.PB_GPARAMS.g_apptype;
    const more = {
      Ombrel_apptype,
      Ombrel_todayFirstLogin: isFirst,
      Ombrel_preloadT0: CacheStore.sysParamValue(SYS_PARAMS.PRELOAD_CONFIG) === '1' ? '1' : '0',
    };
    processLog.info('[LOGINSTREAMTAKETIME]', seconds, more);
    sensorsStat.customEvent(SensorsCustomEvent.LOGINSTREAMTAKETIME, { Ombrel_time: seconds, ...more });
    calcFlow.runInstrCalcInterval();
    if (env['GET_DISABLE_CHECK_ASSET'] !== '1') assetCheck.start();
  },
});

/**
 * Worked out anew at each call, because it depends on the user id, which another login changes.
 */
const miniMode = () =>
  getMiniMode(User.PB_USERINFO.uid, CacheStore.getIsSpeedModeAuth(), (key) => host.privateStorage.getItem(key));

/**
 * The link to the agent that delivers the pushes. `session` is a function so that the login, the
 * account count and the loading state are current whenever they are read; `login` is null while
 * nobody is logged in for trading.
 */
const line = new AgentLine({
  channel: agentChannel,
  session: () => ({
    startTime: env['APP_START_SN'],
    // pushes go on while the user has locked the window
    login: host.loginInfo.getTradeLoginId() ? User.PB_GPARAMS : null,
    isT0User: User.isT0User(),
    isSimpleTradeUser: User.isSimpleTradeUser(),
    assetCount: User.PB_CANTRADEPID.length,
    isLoaded: tradeCacheStore.recordsState === 'complete',
    checkInterval: Number(CacheStore.sysParamValue(SYS_PARAMS.CHECK_MSG_INTERVAL)) || 0,
    longestSilence: Number(CacheStore.sysParamValue(SYS_PARAMS.MAX_CHECK_MSG_RECVTIME)) || 0,
  }),
  securities: () => CacheStore.stockInfo.values(),
  reloading: () => User.VELTA_PID_DATA_RELOAD,
  // Asks again for records by their report number, in the mode the user has now.
  loadMissing: (reportsno) => void recordLoads?.loadMissing({ reportsno, miniMode: miniMode() }),
  validInterval: (interval) => calcFlow.validInterval(interval),
  report: (info) => sensorsStat.customEvent(SensorsCustomEvent.FILE_EXPORT_DATA_ABNORMAL_REPORT, Object(info)),
});

/** From the gateway. */
const GATEWAY_FAILED = '2';
const INCOMPLETE = '股东账户、篮子或业务参数加载失败，部分功能不可用，请重新启动终端后再试';
/**
 * The longest that `begin` holds back `line.ready()` for basket templates and new issues.
 */
const NAMES_LIMIT = 2000;
const MEMORY_CHECK = 60_000;
const DAY_CHECK = 60_000;
/**
 * How often `startTradeData` looks whether records the firm has not yet told of call for a check
 * of the numbers.
 */
const UNTOLD_CHECK = 5000;
/** In units of 1048576 bytes. */
const MUCH_MEMORY = 3000;

/**
 * The name contains the user id, so each user has settings of his own and the instance has to be
 * fetched at each use.
 */
const exportSettings = () => host.configs.getInstance(`ExportSetting_${User.PB_USERINFO.uid}`);
/** Where the user's other programs look for the local gateway. */
export const gatewayAddress = (): GatewayAddress => ({
  ...standardAddress,
  ...Object(exportSettings().get('IPSetting')),
});
/** Why other programs are not served; '' when they are, and nothing until the gateway has said so. */
export const gatewayFault = observable.box<string | undefined>(undefined);

/**
 * The order is put together when it is needed, from the funds, accounts and shareholders of that
 * moment. When no address is given, the default reads the user's own setting at that time.
 */
const gatewayOrders = new GatewayOrders(
  (address = gatewayAddress()) =>
    gatewayOrder({
      ...{ address, fileTradeMode: tradeCacheStore.getFileTradeMode(), funds: CacheStore.data.fund },
      ...{ ipos: tradeCacheStore.getIPOToday(), accounts: tradeCacheStore.getAsset() },
      shareholders: tradeCacheStore.getStkholder(),
    }),
  (order) => void localGateway.send(order),
);

/** Lets the local gateway serve other programs of this machine, at the address that is given or else the user's own. */
export const sendCacheToGateway = (address?: GatewayAddress): void => gatewayOrders.tell(address);

/** From now on, and after each login. */
export function moveGateway(address: GatewayAddress): void {
  exportSettings().set('IPSetting', address, true);
  // Back to undefined, since an earlier verdict says nothing about the new address until the
  // gateway reports again.
  runInAction(() => gatewayFault.set(undefined));
  sendCacheToGateway(address);
}

/**
 * Does nothing unless file export is switched on. Runs once the shareholders are loaded and
 * whenever the gateway restarts.
 */
function serveOthers(): void {
  if (CacheStore.data.isFileInterfaceExport) sendCacheToGateway();
}

function hearGateway(status: unknown): void {
  // `Object` turns null or undefined into an empty object, so the destructuring can't throw.
  const { status: state, code, errno, errmsg } = Object(status) as TradeRow;
  const known = WsErrMsg as Readonly<Record<string, string>>;
  // A known text for `code` wins over one for `errno`, and the gateway's own message is the last
  // resort. Any other state gives '', which also clears an earlier fault.
  const fault = state === GATEWAY_FAILED ? (known[textOf(code)] ?? known[textOf(errno)] ?? textOf(errmsg)) : '';
  runInAction(() => gatewayFault.set(fault));
  if (fault) toast({ type: 'error', content: fault });
}

function logMemory(): void {
  // `performance.memory` is not standard. Where it is absent the figure is 0, and nothing is
  // reported.
  const { memory } = performance as unknown as { memory?: { usedJSHeapSize: number } };
  const heapUsed = Math.round((memory?.usedJSHeapSize ?? 0) / 1048576);
  const figures = { heapUsed, fileTradeMode: tradeCacheStore.getFileTradeMode(), ...tradeCacheStore.statistics };
  // With 3221225472 bytes in use the figure is 3072, which is reported; 2000 is not, and exactly
  // 3000 is.
  if (heapUsed < MUCH_MEMORY) return;
  processLog.warn('[Benchmark][reportResourceDetail]', figures);
  const told = Object.entries(figures).map(([name, value]) => [`Ombrel_${name}`, value]);
  sensorsStat.customEvent(SensorsCustomEvent.RESOURCE_MONITOR, Object.fromEntries(told));
}

/** Begins to take pushes. Once, when the plugin is loaded. */
export function startTradeData(): void {
  // Whatever is added here belongs to the plugin's store, so a new listener or timer should be
  // added to it as well.
  const owned = host.pluginStore.ownedBy('PBTrade');
  const { dataType, event } = MsgManager;
  for (const part of [calcFlow, line, quoteWatch, assetCheck, pidDataReloader, loginStream]) owned.add(part);
  owned.add(MsgManager.addDataHandler(dataType.FINAL, takeRecords));
  owned.add(MsgManager.addDataHandler(dataType.MSG_PUB, takeOthers));
  owned.add(MsgManager.on<TradeRow[]>(event.dataChange, changed));
  owned.add(MsgManager.on(event.loginFinish, begin));
  // records are named by what the push side was told, and ETFs are of the day
  owned.add(
    MsgManager.on(event.securitiesRenewed, () => {
      line.ready();
      tradeCacheStore.funds.load(ask, clock);
    }),
  );
  const loads = recordLoads;
  if (loads) {
    const { untold } = tradeCacheStore;
    owned.add(ownAccounts.start());
    owned.add(loads.onRecordsChange(followRecords));
    owned.add(
      loads.onTold((at) =>
        untold.completeUntil(at, loads.isWhole, (projectid) => tradeCacheStore.lacksRecords(projectid)),
      ),
    );
  }
  // Numbers are checked only when `untold` wants it, so most ticks can pass without a request.
  owned.add(clock.every(UNTOLD_CHECK, () => tradeCacheStore.untold.wantsCheck(clock.passed()) && line.checkNumbers()));
  owned.add(AppDispatcher.register(({ action }) => obey(action)));
  owned.add(contracts.start());
  owned.add(conditionLoads);
  owned.add(
    host.loginInfo.onTradeLoginChange(() => {
      // At logout the condition loads stop; `begin` starts the same object again at the next
      // login, so it must bear being disposed of and restarted.
      if (!host.loginInfo.getTradeLoginId()) conditionLoads.dispose();
    }),
  );
  owned.add(clock.every(MEMORY_CHECK, logMemory));
  owned.add(clock.every(DAY_CHECK, () => host.loginInfo.getTradeLoginId() && newIssues.followDay()));
  owned.add(localGateway.onStatus(hearGateway));
  owned.add(localGateway.onRestart(serveOthers));
  // they read the accounts that the user has now, and no others
  owned.add(
    tradeCacheStore.on(
      storeEvent.AssetChange,
      () => CacheStore.data.isFileInterfaceExport && gatewayOrders.accountsChanged(),
    ),
  );
  const { BaseCacheLoadFailed, BasketInfoChange, BasketInfoChangeNoneDetail, IPOStockInfoChange } = storeEvent;
  owned.add(tradeCacheStore.on(BaseCacheLoadFailed, () => toast({ type: 'error', content: INCOMPLETE })));
  // The rows reach the push side under the other event name, `BasketInfoChangeNoneDetail`.
  owned.add(
    tradeCacheStore.on<TradeRow[]>(BasketInfoChange, (rows) => line.tellNames(BasketInfoChangeNoneDetail, rows)),
  );
  owned.add(tradeCacheStore.on<TradeRow[]>(IPOStockInfoChange, (rows) => line.tellNames(IPOStockInfoChange, rows)));
  // The login may have finished before the plugin was loaded, and its event would then be missed.
  // This stands last so that all handlers are in place when the loads begin.
  if (host.loginInfo.getTradeLoginId()) begin();
}

function followRecords(state: RecordsState): void {
  tradeCacheStore.setRecordsState(state);
  // Condition orders are loaded only once the day's records are complete.
  if (state === 'complete') void conditionLoads.load();
}

/** A user is logged in, and what the firm tells at the login is there. */
function begin(): void {
  // The user's notices, roles and file mode are set before any load starts, so that the answers
  // are handled for the right user and the order to the gateway carries the right mode.
  tradeCacheStore.notices.belongTo(User.PB_USERINFO.uid);
  calcFlow.setIsT0User(User.isT0User());
  calcFlow.setIsT0TraderUser(User.isT0TradeUser());
  calcFlow.setIsSimpleTradeUser(User.isSimpleTradeUser());
  tradeCacheStore.setFileTradeMode(miniMode() ? fileModeType.speedMode : fileModeType.normalMode);
  // the push side gave the records to a page part that is not there any more
  if (recordLoads?.records === 'complete') void recordLoads.load();
  const ready = cacheReadyMonitor;
  const names = [
    ready.load(PB_LBM.CACHE_INDEX_INFO, allTemplates, (rows) => basketTemplateCache.saveBasketToCache(rows)),
    newIssues.begin(),
  ];
  // the records that wait get their names on the way here
  void raceTimeout(Promise.all(names), NAMES_LIMIT, undefined, clock).then(() => line.ready());
  const cards = ready.load(PB_LBM.CACHE_STKHOLDER, {}, (rows) => tradeCacheStore.setStkholder(rows));
  // The gateway's order contains the shareholders, so it waits for them.
  void cards.then(serveOthers);
  void ready.load(PB_LBM.SYS_BUS_PARAM, {}, (groups, [members = []]) =>
    tradeCacheStore.setSysBusParam(withMembers(groups, members)),
  );
  void contracts.setCalcCreditContractChangeHandlerInterval(ask, User.PB_USERINFO.uid);
  tradeCacheStore.funds.load(ask, clock);
  void accountLoads.setUp();
  conditionLoads.start();
}

function takeRecords(message: unknown): void {
  if (!isRecord(message)) return;
  const { topic, data } = message;
  // An array is a batch of records for the store. A single object counts only under
  // `LoadingFinished`, where its inner `data` tells how far the login has come.
  if (Array.isArray(data)) tradeCacheStore.receive(message as unknown as PushedRows);
  else if (topic === Events.LoadingFinished && isRecord(data)) loginStream.receive(rowsOf(data['data']));
}

/** Pushes that come as the firm sent them. */
function takeOthers(message: unknown): void {
  if (!isRecord(message)) return;
  // One record or a list of them is handled alike from here on.
  const rows = rowsOf(message['data']);
  if (message['topic'] === ETFIopv) tradeCacheStore.setETFIopvs(rows);
  else if (message['topic'] === 'etf.arbitrage') tradeCacheStore.emit(storeEvent.ETFArbitrageProfitChange, rows);
  else if (message['topic'] === 'InvestFundMsg') tradeCacheStore.emit(storeEvent.InvestFundMsg, message['data']);
  else if (message['topic'] === StrategyTimerInfo) tradeCacheStore.emit(storeEvent.ReverseRepoOrderChange, rows);
  else if (message['topic'] === 'quote.realtime' || message['topic'] === 'quote.basis') {
    for (const row of rows) {
      // Some quotes name the security `stkcode` and others `code`; the first is preferred. Futures
      // then go to `futuresMarkets` and the rest to the store.
      const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'] ?? row['code'])];
      if (isFtMarket(market)) futuresMarkets.receive(market, stkcode, row);
      else tradeCacheStore.updateStock(market, stkcode, row);
    }
  } else if (message['topic'] === StrategyInfoDIVNotice) tradeCacheStore.emit(storeEvent.ConditionOrderInstrChange);
  else if (message['topic'] === PublicCreditCash) {
    for (const row of rows) {
      const [pathtype, market, stkcode] = [PBDicts.FN_PATHTYPE, 'market', 'stkcode'].map((name) => textOf(row[name]));
      tradeCacheStore.setCreditCashPublic(pathtype!, market!, stkcode!, row);
    }
    // Sent once after all rows are stored, so listeners don't see half of the batch.
    tradeCacheStore.emit(storeEvent.PublicCreditStkEnableQtyChange, rows);
  }
}

/**
 * Each row names a function and an account whose data changed at the firm; `accountLoads` decides
 * what to fetch, and the rows don't wait for each other.
 */
function changed(rows: TradeRow[]): void {
  for (const { funcid, projectid, event_name } of rows) {
    processLog.info('[PBMsgManager][data_change_event]', event_name, funcid, projectid);
    void accountLoads.changed(numberOf(funcid), projectid);
  }
}

function obey({ type, isWatchQuote }: Readonly<TradeRow>): void {
  if (type === Events.SetWatchQuote) isWatchQuote ? quoteWatch.restore() : quoteWatch.destroy();
  else if (type === Events.ClearPBCache) {
    // Cleared before the new load is asked for; the other way round could wipe records that had
    // just arrived.
    tradeCacheStore.clearRecords();
    // who is still there needs them
    if (host.loginInfo.getTradeLoginId()) void recordLoads?.load();
  }
}

/**
 * A list loses whatever isn't a record, a single record becomes a list of one, and anything else
 * gives an empty list: [a, null] becomes [a], and a alone becomes [a] too.
 */
function rowsOf(data: unknown): TradeRow[] {
  return Array.isArray(data) ? data.filter(isRecord) : isRecord(data) ? [data] : [];
}
