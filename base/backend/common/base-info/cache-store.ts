import { Limiter, Throttler } from '../../../core/common/async';
import { type Disposable, DisposableStore, Emitter } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { isFtMarket } from '../../../core/common/trade/markets';
import { SplitOrderStore } from '../../../core/common/trade/order-split';
import { type TradeRow, textOf } from '../../../core/common/trade/row';
import { getInterfaceOrder, getMiniMode } from '../../../core/common/user-modes';
import { accountBusiFlag, marketType } from '../../../core/common/vocabulary/codes';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import { SYS_PARAMS } from '../../../core/common/vocabulary/sys-params';
import type { LoginAnswer } from '../login-answer';
import { MSG_EVENTS } from '../msg-events';
import { OTC_FUNDS_FILE } from './files';
import { Finder } from './finder';
import type { BaseInfoHost } from './host';
import { BaseQueries } from './queries';
import type { Stock } from './records';
import type { SearchOptions } from './search';
import type { Listed } from './security-map';

const SERVER_DATE = 5 * 60_000;
/** Other securities are watched each day, and users have logged in the evening before. In ms. */
const WATCHED = 10 * 60_000;
const LOOKUPS = 10;

/** Everything that a window knows of the firm besides its trades, and how it comes to know it at the login. */
export class CacheStore extends BaseQueries implements Disposable {
  readonly splitOrders = new SplitOrderStore(
    async (funcid, params) => (await this.query(funcid, params, 'failure')).data,
  );
  private readonly stocks: Finder<Stock>;
  private readonly owned = new DisposableStore();
  private readonly ended = new Emitter<void>();
  /** Also those loads have ended that the login did not wait for. `loadingList.failed` names what is missing. */
  readonly onAllEnded = this.ended.event;
  /** The firm tells of many at once, each by itself, and an older answer must not take the place of a newer one. */
  private readonly watched = new Throttler();

  constructor(host: BaseInfoHost) {
    super(host);
    this.stocks = new Finder(this.stockInfo, host.clock);
  }

  /** The user's modes, from the rows of the pre-login check. The user's private settings are loaded by then. */
  onPreLoginCallback(rows: readonly TradeRow[], uid: number | string): void {
    const [row] = rows;
    if (!row) return;
    const { data, host } = this;
    data.algoPrivilege = textOf(row['algoright']);
    data.tradeAlgoPrivilege = 'trd_algoright' in row ? textOf(row['trd_algoright']) : data.algoPrivilege;
    data.isSpeedModeAuth = textOf(row['flashpush']) === '1';
    data.isLoadBaseInfo = textOf(row['igninfoload']) === '0';
    data.isTyUser = textOf(row['tyuser']) === '1';
    data.isProcessMode = textOf(row['processmode']) === '1';
    data.userctrlstr = textOf(row['userctrlstr']);
    data.userCode = textOf(row['usercode']);

    const isSpeedMode = getMiniMode(uid, data.isSpeedModeAuth, host.readPrivate) === 1;
    processLog.info(isSpeedMode ? '【启用极速模式】' : '【启用普通模式】');
    const isExported = data.isProcessMode && isSpeedMode && isYes(getInterfaceOrder(uid, host.readPrivate));
    host.emit(MSG_EVENTS.receiveProcessMode, { isProcessMode: data.isProcessMode, userId: uid });
    data.isFileInterfaceExport = isExported;
    host.emit(MSG_EVENTS.enableFileInterfaceExport, isExported);
    this.copy((mirror) => mirror.fileTrade.enableFileInterfaceExport.mutate(isExported));
    this.copy((mirror) => mirror.recProcessMode.setRecProcessMode.mutate(data.isProcessMode));
  }

  /** What the login itself tells. Comes before `loadBaseInfo`. */
  onLogin({ markets, businessFlags }: Pick<LoginAnswer, 'markets' | 'businessFlags'>): void {
    this.data.supportMarkets = markets.map(({ market }) => market);
    this.data.supportBusiFlag = businessFlags.map(({ busiflag }) => busiflag);
    // a login that was given up may have been another user's, and what fails to load leaves what is there
    this.setAssets([]);
    this.data.fund = [];
    this.data.workflow = { nodes: [], locations: [] };
  }

  /**
   * From the accepted login until the trading screens may be shown. A load that fails is shown as failed and does not
   * hold the login up; whoever needs its data asks for it again.
   */
  async loadBaseInfo(): Promise<true> {
    const { data, host } = this;
    host.refreshMenu();
    void this.attempt(host.serverTime.query());
    this.owned.clear();
    this.owned.add(host.clock.every(SERVER_DATE, () => void this.attempt(host.serverTime.query())));
    await this.load();
    if (data.isTyUser) {
      await this.initOnReady();
      host.emit(MSG_EVENTS.loginSuccess);
      return true;
    }
    void this.initOnReady();
    host.markLogin();
    host.emit(MSG_EVENTS.loginSuccess);
    void this.loadAfterLogin();
    this.owned.add(host.clock.every(WATCHED, () => void (host.user.PB_USERINFO.uid && this.loadWatched())));
    return true;
  }

  /**
   * Tries again what the login could not load, and resolves when it is there or has failed again: then
   * `loadingList.failed` names it.
   */
  async loadAgain(): Promise<void> {
    await this.load();
    if (!this.data.isTyUser) await this.loadAfterLogin();
  }

  /** What the screens can't do without. Large sets that came whole before are not loaded again. */
  private async load(): Promise<void> {
    const { data } = this;
    if (data.isTyUser) return this.attempt(this.querySysParams({}, true));
    await Promise.all([this.attempt(this.querySysParams({}, true)), this.attempt(this.queryBaseInfoCDNConfig())]);
    void this.attempt(this.queryDefaultShowAlgo().then(() => this.queryAlgoComponentAllFromServer()));
    this.copy((mirror) => mirror.sysParam.setAllSysParam.mutate(Object.values(data.sysParam)));

    const loads: Promise<unknown>[] = [
      this.queryDictFromServer(true, this.isOn(SYS_PARAMS.QUERY_DICT_FROM_BACKEND)),
      this.queryWorkflowInfo(true),
    ];
    if (this.needsBaseInfo()) {
      loads.push(...this.securityLoads());
      if (this.isOn(SYS_PARAMS.LOGIN_QUERY_FUTURES_INFO)) loads.push(this.queryFuturesInfoAll(true));
    }
    const hasOptions = data.supportBusiFlag.includes(accountBusiFlag.derivative);
    if (hasOptions && this.isOn(SYS_PARAMS.LOGIN_QUERY_STOCK_OPTION)) {
      loads.push(this.queryStockOptionAllFromServer(true));
    }
    await Promise.all(loads.map((load) => this.attempt(load)));
    await Promise.all([this.attempt(this.queryFunds({}, true)), this.attempt(this.queryAsset({}, true))]);
  }

  /** The loads of all securities that the user may trade. */
  private securityLoads(): Promise<boolean>[] {
    const { supportMarkets, baseInfoCDNConfig: files } = this.data;
    const { CW } = marketType;
    const markets = supportMarkets.filter((market) => !isFtMarket(market) && market !== CW);
    const loads: Promise<boolean>[] = [];
    if (markets.length) {
      loads.push(this.queryStockInfoAllFromServer({ ...files[PB_LBM.QUERY_STOCK_INFO], markets, isLogging: true }));
    }
    if (supportMarkets.includes(CW) && this.isOn(SYS_PARAMS.LOGIN_QUERY_CW_STOCK_INFO)) {
      loads.push(this.queryStockInfoAllFromServer({ ...files[OTC_FUNDS_FILE], markets: [CW], isLogging: true }));
    }
    if (this.isOn(SYS_PARAMS.LOGIN_QUERY_BOND_INFO)) loads.push(this.queryBondInfoAllFromServer(true));
    return loads;
  }

  /** The screens can do without these for a while. */
  private async loadAfterLogin(): Promise<void> {
    const loads: (() => Promise<unknown>)[] = [
      () => this.qryTradeCalendar(),
      () => this.queryCalendarSubeventType(),
      this.queryStaticFileInfo,
      () => this.qryStockStopInfo(true),
      this.queryHKExchangeRate,
      this.queryMonitoredSecurityRiskList,
      () => this.loadWatched(),
      () => this.queryContinuousAuctionTime(true),
      () => this.splitOrders.initFormData(),
    ];
    await Promise.all(loads.map((load) => this.attempt(load())));
    this.ended.fire();
  }

  /** Securities of which whoever orders them is asked, or has to sign that he knows them. */
  loadWatched(): Promise<unknown> {
    const { queryReitsRiskList, queryPellmarRiskList } = this;
    return this.watched.queue(() => {
      const loads = [queryReitsRiskList(), this.queryOrderMonitoredSecurityRiskList(), queryPellmarRiskList()];
      return Promise.all(loads.map((load) => this.attempt(load)));
    });
  }

  /** Ends the loading for a logged-in user. */
  async initOnReady(): Promise<void> {
    if (!this.host.user.PB_USERINFO.uid) {
      processLog.info('[CacheStore][initOnReady] nobody is logged in');
      return;
    }
    this.isReady = true;
    await this.attempt(this.stocks.prepare());
  }

  /** Whether the login loads all securities for this user. Others get those that they see. */
  needsBaseInfo(): boolean {
    return this.data.isLoadBaseInfo && Boolean(this.host.user.PB_USERINFO.uid);
  }

  /** By code, name or initials, while the user types. */
  searchStocks(keyword: string, options?: SearchOptions<Stock>): Stock[] {
    return this.stocks.find(keyword, options);
  }

  dispose(): void {
    this.owned.dispose();
  }

  protected override async findStocks(wanted: readonly Listed[]): Promise<readonly Listed[]> {
    const requests = new Limiter(LOOKUPS);
    const found = await Promise.all(
      wanted.map(({ market, stkcode }) => requests.queue(() => this.loadStocks({ market, stkcode }))),
    );
    if (found.includes(undefined)) throw new Error('not all could be asked for');
    return found.flatMap((stocks) => stocks ?? []);
  }

  private async attempt(load: Promise<unknown>): Promise<void> {
    try {
      await load;
    } catch (error) {
      processLog.error('[CacheStore] 基础信息加载异常', error);
    }
  }
}

/** A setting that was stored as a number, a text or a flag. */
function isYes(value: unknown): boolean {
  return ['1', 'true'].includes(textOf(value));
}
