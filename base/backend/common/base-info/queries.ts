import type { DictRow } from '../../../../shared/common/system-dict';
import { sleep } from '../../../core/common/clock';
import { formatDataset } from '../../../core/common/dataset';
import { formatDate } from '../../../core/common/date';
import { Emitter } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { fetchAlgoComp } from '../../../core/common/trade/algo-detail';
import { isWithinAuctionTimes, marketsOfCounters } from '../../../core/common/trade/markets';
import { isRecord, type TradeRow, textOf } from '../../../core/common/trade/row';
import { QXAlgoType } from '../../../core/common/vocabulary/codes';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import { SYS_PARAMS, secretParams } from '../../../core/common/vocabulary/sys-params';
import type { LbmResult } from '../calls';
import { MSG_EVENTS } from '../msg-events';
import { Fund } from './assets';
import type { BaseData } from './cache';
import { readBaseInfoFiles } from './files';
import type { BaseInfoHost } from './host';
import type { Shown } from './progress';
import { changed, Stock } from './records';
import { isNoNews, SecurityLoads } from './security-loads';
import { stockKey } from './security-map';
import { recordsOfTable } from './table';

type Mirror = NonNullable<BaseInfoHost['mirror']>;
type RowList = 'staticFileInfo' | 'hkExchangeRate' | 'reitsRiskList' | 'monitoredStockRiskList' | 'pellmarRiskList';

const algorithmTypes: readonly string[] = Object.values(QXAlgoType);
const NOT_ACTIVATED = '1';
const FEW_ACCOUNTS = 200;
const LARGE = 120_000;
/** Orders wait for changed workflows. */
const WORKFLOWS = 10_000;
const SOON = 3000;
/** The login waits for the list of files, which only saves time. */
const FILES_LIMIT = 5000;

/** The other kinds of base information. A query that fails leaves what was there, and can be made again. */
export class BaseQueries extends SecurityLoads {
  private readonly described = new Emitter<void>();
  /** The settings of the algorithms have come. */
  readonly onAlgorithms = this.described.event;
  private readonly rated = new Emitter<void>();
  /** Another rate of the Hong Kong dollar has come: what was added up without it, or by the old one, is no longer true. */
  readonly onHongKongRate = this.rated.event;
  private workflowLoad: Promise<boolean> | undefined;
  /** Loads of accounts are numbered: how many were begun, and which of them brought those that are here. */
  private assetLoads = 0;
  private assetsFrom = 0;
  /** How many codes have one. */
  private names = 0;
  /** Kept in this window alone: what is in `data` goes to views and other processes. */
  private readonly secrets = new Map<number, string>();

  /** How often the window tells the firm that its user is there, in milliseconds; 0 when the firm doesn't say. */
  get businessHeartbeat(): number {
    return Number(this.sysParamValue(SYS_PARAMS.BUSINESS_HEARTBEAT_DURATION)) || 0;
  }

  /** A view is told of another rate with all else that its window knows. */
  override restore(data: Partial<BaseData>): void {
    const before = JSON.stringify(this.data.hkExchangeRate);
    super.restore(data);
    if (JSON.stringify(this.data.hkExchangeRate) !== before) this.rated.fire();
  }

  /** The firm has published what holds for another day than the login's. It throws when some of that didn't come. */
  async beginDay(): Promise<void> {
    await this.queryBaseInfoCDNConfig();
    const [hasBonds, { errcode }] = await Promise.all([this.reloadBonds(), this.qryTradeCalendar(undefined, false)]);
    if (!hasBonds || errcode) throw new Error('bonds, or the days of trade, are as they were the day before');
  }

  /** What else is known of securities holds for a day, too. It throws when some of it didn't come. Views hear of the rest. */
  async renewSecurities(): Promise<void> {
    const isWhole = await this.reloadSecurities();
    await this.qryStockStopInfo();
    this.host.emit(MSG_EVENTS.securitiesRenewed);
    if (!isWhole) throw new Error('some securities are as they were the day before');
  }

  /**
   * A list that changes once a day, from the content server or else the back end. Nothing when neither gives it. `isAnew`: not
   * as it was loaded before.
   */
  async queryDaysList(funcid: number, isAnew = false): Promise<TradeRow[] | undefined> {
    if (isAnew) {
      const table = await this.wholeTable(funcid);
      return table && recordsOfTable(table);
    }
    let rows: TradeRow[] | undefined;
    await this.loadWhole(funcid, false, (table) => {
      rows = recordsOfTable(table);
    });
    return rows;
  }

  async querySysParams(params: TradeRow = {}, isLogging = false): Promise<TradeRow[]> {
    const { data } = await this.query(PB_LBM.SYS_PARAM, params, isLogging);
    const told = this.takeSysParams(data);
    this.host.emit(MSG_EVENTS.sysParamsLoaded, { sysParam: this.data.sysParam });
    return told;
  }

  /** Without those that are kept secret. */
  private takeSysParams(rows: readonly TradeRow[]): TradeRow[] {
    const told: TradeRow[] = [];
    for (const row of rows) {
      const id = Number(row['paramid']);
      if (secretParams.has(id)) this.secrets.set(id, textOf(row['paramvalue']));
      else told.push(row);
    }
    for (const row of told) if (row['paramid']) this.data.sysParam[textOf(row['paramid'])] = row;
    return told;
  }

  /**
   * What administrators have set since the login: parameters that orders go by, names of codes, hours of trade. Nobody tells of
   * changes. It throws when some of it didn't come.
   */
  async renewSettings(): Promise<void> {
    const { errcode, data } = await this.query(PB_LBM.SYS_PARAM, {}, false);
    const before = JSON.stringify(this.data.sysParam);
    if (!errcode) this.takeSysParams(data);
    const { sysParam } = this.data;
    // quotes and heartbeats begin anew with them
    if (JSON.stringify(sysParam) !== before) {
      this.copy((mirror) => mirror.sysParam.setAllSysParam.mutate(Object.values(sysParam)));
      this.host.emit(MSG_EVENTS.sysParamsLoaded, { sysParam });
    }
    const hours = await this.queryContinuousAuctionTime();
    const hasNames = await this.loadDict(this.isOn(SYS_PARAMS.QUERY_DICT_FROM_BACKEND));
    this.host.emit(MSG_EVENTS.settingsRenewed);
    if (errcode || hours.errcode || !hasNames) throw new Error('some settings are as they were the day before');
  }

  /** Passwords as they are by now: administrators change them. Answers whether they came. */
  async querySecretParams(): Promise<boolean> {
    const { errcode, data } = await this.query(PB_LBM.SYS_PARAM, {}, false);
    if (errcode) return false;
    for (const { paramid, paramvalue } of data) {
      if (secretParams.has(Number(paramid))) this.secrets.set(Number(paramid), textOf(paramvalue));
    }
    return true;
  }

  /** One of the `secretParams`; "" when the firm sent none. */
  secretParam(id: number): string {
    return this.secrets.get(id) ?? '';
  }

  /** Which base information lies on the content server. */
  async queryBaseInfoCDNConfig(): Promise<void> {
    const { STATIC_RESOURCES_SYSTEM: system_id, BASE_INFO_CDN_CONFIG: interface_id } = PB_LBM;
    const call = { system_id, interface_id, timeout: FILES_LIMIT };
    const found = readBaseInfoFiles(await this.host.callConnector(call));
    if (!found) processLog.warn('[queryBaseInfoCDNConfig] 没有基础信息文件配置');
    this.data.isQueryBaseInfoFromCDN = found?.enabled ?? false;
    this.data.baseInfoCDNConfig = found?.files ?? {};
  }

  queryDictFromServer(isLogging = false, loadAllFromBackend = false): Promise<boolean> {
    const funcid = PB_LBM.QUERY_DICT;
    const load = this.whole.run(String(funcid), () => this.loadDict(loadAllFromBackend));
    return this.loadingList.during(isLogging, funcid, load, Boolean);
  }

  private async loadDict(isFromBackend: boolean): Promise<boolean> {
    const funcid = PB_LBM.QUERY_DICT;
    const file = isFromBackend ? undefined : await this.queryFromCDN(this.data.baseInfoCDNConfig[funcid]);
    const params = isFromBackend ? {} : { loadlevel: 'E' };
    const table = file ?? (await this.ask(funcid, params, { timeout: LARGE }));
    if (!table || isNoNews(table, this.names)) return false;
    const rows = recordsOfTable(table) as unknown as DictRow[];
    this.names = rows.length;
    this.host.initDict(rows);
    this.copy((mirror) => mirror.serverDict.init.mutate(rows));
    return true;
  }

  async queryFunds(params: TradeRow = {}, isLogging = false): Promise<LbmResult> {
    const result = await this.queryOwn('fund', PB_LBM.CACHE_FUND, params, isLogging);
    if (isAll(params, result)) this.data.fund = result.data.map((row) => new Fund(row));
    this.copy((mirror) => mirror.fund.setAllFund.mutate(this.data.fund));
    return result;
  }

  async queryAsset(params: TradeRow = {}, isLogging = false): Promise<LbmResult> {
    const number = ++this.assetLoads;
    const result = await this.queryOwn('asset', PB_LBM.CACHE_ASSET, params, isLogging);
    // what was asked for before may be answered after it, and is older
    if (!isAll(params, result) || number < this.assetsFrom) return result;
    this.assetsFrom = number;
    this.setAssets(result.data);
    this.copy((mirror) => mirror.asset.setAllAsset.mutate(this.data.asset));
    if (result.data.length < FEW_ACCOUNTS) {
      const idle = result.data.filter((row) => textOf(row['fundacctstatus']) === NOT_ACTIVATED);
      processLog.info(
        '[queryAsset] accounts:',
        result.data.length,
        '未激活:',
        idle.map((row) => row['projectid']),
      );
    }
    return result;
  }

  /**
   * A part of the firm that has just begun may know of none yet, and without accounts, or the switches of their products, all
   * lists empty and all that runs ends.
   */
  private async queryOwn(
    kind: 'asset' | 'fund',
    funcid: number,
    params: TradeRow,
    isLogging: boolean,
  ): Promise<Records> {
    const result = await this.query(funcid, params, isLogging);
    if (!isAll(params, result) || result.data.length || !this.data[kind].length) return result;
    processLog.warn('[queryOwn] none is left, asking once more', kind);
    await sleep(this.host.clock, SOON);
    return this.query(funcid, params, isLogging);
  }

  /**
   * Both once more. What may be done with an account, and whether something goes on by itself there, say the switches of its
   * product, and the firm tells nobody that these are others now. An error when either of them didn't come.
   */
  async queryAccounts(): Promise<LbmResult> {
    let funds = await this.queryFunds();
    let accounts = await this.queryAsset();
    const products = new Set(this.data.fund.map(({ fundid }) => textOf(fundid)));
    if (!this.data.asset.every(({ fundid }) => products.has(textOf(fundid)))) {
      // one of a new product was given to the user in between
      funds = await this.queryFunds();
      accounts = await this.queryAsset();
    }
    return funds.errcode ? funds : accounts;
  }

  async qryTradeCalendar(params: TradeRow = { market: '@' }, isLogging: Shown = 'failure'): Promise<LbmResult> {
    const result = await this.query(PB_LBM.QUERY_EXPIREDATE, params, isLogging);
    // no days at all are no news of those that there were
    if (result.errcode !== 0 || (!result.data.length && this.data.tradeCalendar.max)) return result;
    const calendar: BaseData['tradeCalendar'] = { min: 0, max: 0 };
    for (const { phydate, markets } of result.data) {
      const day = Number(phydate);
      calendar[textOf(phydate)] = markets;
      calendar.min = Math.min(calendar.min || day, day);
      calendar.max = Math.max(calendar.max, day);
    }
    this.data.tradeCalendar = calendar;
    return result;
  }

  async qryStockInfoType(isLogging = false): Promise<LbmResult> {
    const result = await this.query(PB_LBM.QUERY_STOCK_INFO_TYPE, undefined, isLogging);
    for (const row of result.data) {
      const { market, stktype, trdid } = row;
      if (market && stktype && trdid) this.data.stockInfoType[`${market}:${stktype}:${trdid}`] = row;
    }
    this.copy((mirror) => mirror.stock.setStockInfoType.mutate(this.data.stockInfoType));
    return result;
  }

  async qryStockStopInfo(isLogging = false): Promise<LbmResult> {
    const result = await this.query(PB_LBM.QUERY_STOCK_INFO_STOP_FLAG, undefined, isLogging);
    if (result.errcode !== 0) return result;
    const flags: Record<string, string> = {};
    const news: Stock[] = [];
    for (const row of result.data) {
      const [market, stkcode, stopflag] = ['market', 'stkcode', 'stopflag'].map((name) => textOf(row[name]));
      if (!market || !stkcode || !stopflag) continue;
      flags[stockKey(market, stkcode)] = stopflag;
      const stock = this.stockInfo.get(market, stkcode);
      if (stock && stock.stopflag !== stopflag) news.push(changed(Stock, stock, { stopflag }));
    }
    this.data.stockStopInfo = flags;
    // the list of all securities is made before the exchanges say what they suspend
    this.stockInfo.put(news);
    return result;
  }

  async queryContinuousAuctionTime(isLogging = false): Promise<LbmResult> {
    const params = { market: '0,1,9', timeseg: '2,4' };
    const result = await this.query(PB_LBM.CONTINUOUS_AUCTION_TIME, params, isLogging);
    const isNews = result.data.length > 0 || !this.data.continuousAuctionTime.length;
    if (result.errcode === 0 && isNews) this.data.continuousAuctionTime = result.data;
    return result;
  }

  isContinuousAuction(market: string): boolean {
    return isWithinAuctionTimes(this.data.continuousAuctionTime, market, this.host.serverTime.now());
  }

  /** The settings of the algorithms that the terminal knows, and short ones of all there are. */
  async queryAlgoComponentAllFromServer(): Promise<true> {
    const funcid = PB_LBM.QUERY_UNIVERSAL_CONFIG;
    const file = await this.queryFromCDN(this.data.baseInfoCDNConfig[funcid]);
    if (file) {
      const rows = recordsOfTable(file);
      const known = rows.filter((row) => algorithmTypes.includes(textOf(row['config_type'])));
      this.setAlgorithms(
        known.map((row) => [row]),
        rows,
      );
      return true;
    }
    const asked = [{ simplify_algo_flag: '1' }, ...algorithmTypes.map((config_type) => ({ config_type }))];
    const told: (TradeRow[] | undefined)[] = [];
    const loads = asked.map((params, at) => async () => {
      const { errcode, errmsg, data } = await this.query(funcid, params);
      if (errcode !== 0) throw new Error(errmsg);
      told[at] = data;
    });
    const take = () => {
      const [simple = [], ...all] = told;
      this.setAlgorithms(
        all.filter((rows) => rows !== undefined),
        simple,
      );
    };
    await Promise.allSettled(loads.map((load) => load()));
    take();
    // one that is missing would be offered nowhere until the next login
    const missing = loads.filter((_, at) => !told[at]);
    if (missing.length && (await this.askLater(missing)).length) take();
    return true;
  }

  /** Until they come. A firm that is busy refuses at once, and would refuse all tries in the same moment. */
  private askLater(loads: readonly (() => Promise<void>)[]): Promise<void[]> {
    return fetchAlgoComp(loads.map((load) => () => sleep(this.host.clock, SOON).then(load)));
  }

  private setAlgorithms(components: TradeRow[][], simplified: TradeRow[]): void {
    if (components.length) {
      this.data.algoComp = components;
      this.copy((mirror) => mirror.algo.setAlgoComp.mutate(components));
      this.described.fire();
    }
    if (simplified.length) {
      this.data.simplifyAlgoComp = simplified;
      this.copy((mirror) => mirror.algo.setSimplifyAlgoComp.mutate(simplified));
    }
  }

  /** Which algorithms are shown, to whom they are open, and what they cost. */
  async queryDefaultShowAlgo(): Promise<void> {
    const load = async () => {
      const { errcode, errmsg, data } = await this.query(PB_LBM.DEFAULT_SHOW_ALGO_QUERY);
      if (errcode !== 0) throw new Error(errmsg);
      if (data.length) this.takeAlgorithmAccess(data);
    };
    const again = async () => {
      // who may sign for one would be sent to his manager until the next login
      if ((await this.askLater([load])).length) this.described.fire();
    };
    await load().catch(() => void again());
  }

  private takeAlgorithmAccess(rows: readonly TradeRow[]): void {
    this.data.algoOpenPrivilege = rows.map((row) => ({
      openAlgoId: row['strategy_id'],
      isShowAlgo: textOf(row['show_flag']) === '1',
      isAccessOpenAlgo: textOf(row['right_open_flag']) === '1',
      strategyType: row['strategy_type'],
    }));
    this.data.algoTypeTipsAndOrder = rows.map((row) => ({
      id: row['strategy_id'],
      isAlgoFee: textOf(row['charge_flag']) === '1',
      order: row['show_order'],
    }));
  }

  async queryCalendarSubeventType(): Promise<void> {
    for (let tries = 0; tries < 2; tries++) {
      const { errcode, data } = await this.query(PB_LBM.INVESTMENTCALENDAR_EVENTTYPE_QUERY);
      if (errcode !== 0) continue;
      if (data.length) this.data.eventTypeDict = data;
      for (const row of data) this.data.calendarSubevntTypeToMenuid[textOf(row['subeventtype'])] = row['goto_menuid'];
      return;
    }
  }

  /** Today's messages of the investment calendar. */
  async queryCalendarMsgData(): Promise<TradeRow[]> {
    const today = formatDate('yyyyMMdd', this.host.serverTime.now());
    const { data } = await this.query(PB_LBM.INVESTMENTCALENDAR_MESSAGE_QUERY, { begindate: today, enddate: today });
    if (data.length) {
      const kinds = new Map(this.data.eventTypeDict.map((row) => [textOf(row['subeventtype']), row['subbusitype']]));
      this.data.calendarMessageList = data.map((row) => ({
        ...row,
        subbusitype: kinds.get(textOf(row['subeventtype'])) ?? '',
      }));
    }
    return this.data.calendarMessageList;
  }

  /** Securities whose orders the firm watches; nothing when the query failed. */
  async queryOrderMonitoredSecurityRiskList(): Promise<TradeRow[] | undefined> {
    const { errcode, errmsg, data } = await this.query(PB_LBM.ORDER_MONITOR_STOCK_QUERY, undefined, 'failure');
    if (errcode !== 0) {
      processLog.error('查询下单重点证券异常', errcode, errmsg);
      return undefined;
    }
    this.data.orderMonitoredStockRiskList = data.map((row) => {
      const market = marketsOfCounters.get(textOf(row['exchange_type']));
      return market ? { ...row, market } : row;
    });
    return this.data.orderMonitoredStockRiskList;
  }

  /**
   * The ways that each product's instructions take. What a newer load is made for is news to an older one, which ends with
   * it. False leaves what was there.
   */
  queryWorkflowInfo(isLogging = false, retries = 1): Promise<boolean> {
    const load: Promise<boolean> = this.loadWorkflows(retries, () =>
      this.workflowLoad === load ? undefined : this.workflowLoad,
    );
    this.workflowLoad = load;
    return this.loadingList.during(isLogging, PB_LBM.QUERY_WORK_FLOW_ONLINE, load, Boolean);
  }

  private async loadWorkflows(retries: number, newer: () => Promise<boolean> | undefined): Promise<boolean> {
    const answer = await this.host.callLBM(
      PB_LBM.QUERY_WORK_FLOW_ONLINE,
      {},
      { formatData: false, timeout: WORKFLOWS },
    );
    const later = newer();
    if (later) return later;
    const [nodes, locations = []] = answer.errcode === 0 ? formatDataset(answer.jdata, false, true) : [];
    if (Array.isArray(nodes) && Array.isArray(locations)) {
      this.data.workflow = { nodes, locations };
      return true;
    }
    if (retries <= 0) return false;
    processLog.debug('[WorkflowStore.queryWorkflowInfo][Retry]', answer.errcode, answer.errmsg);
    return this.loadWorkflows(retries - 1, newer);
  }

  queryStaticFileInfo = () => this.keep('staticFileInfo', PB_LBM.QUERY_STATIC_FILE_INFO);
  queryHKExchangeRate = async (): Promise<TradeRow[]> => {
    const before = JSON.stringify(this.data.hkExchangeRate);
    const rates = await this.keep('hkExchangeRate', PB_LBM.QUERY_HK_EXCHANGE_RATE, 'failure');
    if (JSON.stringify(rates) !== before) this.rated.fire();
    return rates;
  };
  queryReitsRiskList = () => this.keep('reitsRiskList', PB_LBM.QUERY_RISKREITS, 'failure');
  queryMonitoredSecurityRiskList = () => this.keep('monitoredStockRiskList', PB_LBM.MONITOR_STOCK_QUERY, 'failure');
  /** Board secretaries' securities. */
  queryPellmarRiskList = () => this.keep('pellmarRiskList', PB_LBM.PELLMAR_RISK_QUERY, 'failure');

  private async keep(name: RowList, funcid: number, isLogging: Shown = false): Promise<TradeRow[]> {
    const { errcode, data } = await this.query(funcid, undefined, isLogging);
    if (errcode === 0) this.data[name] = data;
    return this.data[name];
  }

  /** The answer's records are those of its first table. */
  protected async query(funcid: number, params?: TradeRow, isLogging: Shown = false): Promise<Records> {
    const call = this.host.callLBM(funcid, params);
    const result = await this.loadingList.during(isLogging, funcid, call, ({ errcode }) => errcode === 0);
    if (result.errcode !== 0) processLog.warn('[qryCache] 查询失败', funcid, result.errcode, result.errmsg);
    const rows = Array.isArray(result.data[0]) ? result.data[0] : result.data;
    return { ...result, data: result.errcode === 0 ? (rows as unknown[]).filter(isRecord) : [] };
  }

  /** Other windows get a copy. Nobody waits for it. */
  protected copy(write: (mirror: Mirror) => Promise<unknown>): void {
    if (!this.host.mirror) return;
    write(this.host.mirror).catch((error) => processLog.error('[CacheStore] the other windows were not told', error));
  }
}

type Records = Omit<LbmResult, 'data'> & { data: TradeRow[] };

/** Only a query without conditions tells of all there are. */
function isAll(params: TradeRow, { errcode }: LbmResult): boolean {
  return errcode === 0 && Object.keys(params).length === 0;
}
