import { Limiter } from '../../../core/common/async';
import { formatDate } from '../../../core/common/date';
import { processLog } from '../../../core/common/process-log';
import { FuturesContractInfo } from '../../../core/common/trade/futures';
import { isFtMarket } from '../../../core/common/trade/markets';
import type { TradeRow } from '../../../core/common/trade/row';
import { marketType } from '../../../core/common/vocabulary/codes';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import { SYS_PARAMS } from '../../../core/common/vocabulary/sys-params';
import type { LbmAnswer } from '../calls';
import { BaseCache } from './cache';
import { loadFile } from './file-load';
import { type BaseInfoFile, OTC_FUNDS_FILE } from './files';
import type { BaseInfoHost, CallLbmOptions } from './host';
import { OnceLoads } from './once';
import { LoadingList } from './progress';
import { BondInfo, type RowRecord, recordsOf, Stock, StockOption } from './records';
import { bondRows, futuresRows, optionRows, stockRows } from './rows';
import { type Listed, type SecurityMap, stockKey } from './security-map';
import { type Table, tableOf, tableOfRecords } from './table';

/** For one request of a whole market. */
const LARGE = 120_000;
const MARKETWISE = 60_000;
/** How many single bonds one request asks for, and how many requests run at a time. */
const BONDS = 300;
const REQUESTS = 10;

type Reload = () => Promise<boolean>;

/** What a load asks for: all securities of some markets, with the file in which they may lie. */
export interface StockLoad extends Partial<BaseInfoFile> {
  markets: readonly string[];
  isLogging?: boolean;
}

/** The loads of securities, bonds, options and futures. What fails can be asked for again. */
export class SecurityLoads extends BaseCache {
  readonly loadingList: LoadingList;
  /** Results are the markets that failed. */
  private readonly byMarkets = new OnceLoads<readonly string[]>((failed) => failed.length === 0);
  protected readonly whole = new OnceLoads<boolean>((hasLoaded) => hasLoaded);
  /** Whose securities have come all together. */
  private readonly wholeMarkets = new Set<string>();
  /** What is still to be loaded anew on a day. */
  private renewal: { day: string; loads: Reload[] } = { day: '', loads: [] };

  constructor(protected readonly host: BaseInfoHost) {
    super();
    this.loadingList = new LoadingList((report) => host.showLoading(report), host.isBackOffice);
  }

  /** The table that the content server has for a kind of data; nothing when the back end must be asked. */
  async queryFromCDN(file: Partial<BaseInfoFile> | undefined): Promise<Table | undefined> {
    const { url, md5, funcId = 0 } = file ?? {};
    if (!this.data.isQueryBaseInfoFromCDN || !url || !md5) return undefined;
    const limit = Number(this.sysParamValue(SYS_PARAMS.QUERY_BASE_INFO_FROM_CDN_TIMEOUT_DURATION)) || 0;
    const table = await loadFile(this.host, url, md5, limit);
    if (table) this.reportLoad(funcId, '0');
    else processLog.warn('[queryFromCDN] cdn文件加载失败，请求后台接口', funcId);
    return table;
  }

  async queryStockInfoAllFromServer({ markets, isLogging = false, ...file }: StockLoad): Promise<boolean> {
    const { QUERY_STOCK_INFO: funcid } = PB_LBM;
    const load = this.byMarkets.run(`${funcid}-${markets.join('')}`, () => this.loadMarkets(markets, file));
    const hasLoaded = (failed: readonly string[], market = '') => !failed.includes(market);
    return (await this.loadingList.during(isLogging, funcid, load, hasLoaded, markets)).length === 0;
  }

  /** Answers the markets that failed. */
  private async loadMarkets(markets: readonly string[], file?: Partial<BaseInfoFile>): Promise<string[]> {
    const table = await this.queryFromCDN(file);
    if (table) this.putStocks(table);
    const failed = table ? [] : await this.reloadStocks(markets);
    for (const market of markets) if (!failed.includes(market)) this.wholeMarkets.add(market);
    return failed;
  }

  private async loadMarket(market: string): Promise<boolean> {
    const { QUERY_STOCK_INFO: funcid } = PB_LBM;
    const table = await this.ask(funcid, { market }, { timeout: LARGE });
    if (!table) return false;
    this.putStocks(table);
    this.reportLoad(funcid, '1', { Ombrel_44050_MARKET: market });
    return true;
  }

  /** All of these markets anew, whatever was loaded before. Answers those that failed. */
  async reloadStocks(markets: readonly string[]): Promise<string[]> {
    const loaded = await Promise.all(markets.map((market) => this.loadMarket(market)));
    return markets.filter((_market, index) => !loaded[index]);
  }

  /** Securities by other conditions than their market, for instance a single one. */
  async queryStockInfo(params: TradeRow): Promise<Stock[]> {
    return (await this.loadStocks(params)) ?? [];
  }

  protected async loadStocks(params: TradeRow): Promise<Stock[] | undefined> {
    const table = await this.ask(PB_LBM.QUERY_STOCK_INFO, params, { ...FRESH, read: stockList });
    return table && this.putStocks(table);
  }

  queryBondInfoAllFromServer(isLogging = false): Promise<boolean> {
    return this.loadWhole(PB_LBM.QUERY_BOND_INFO, isLogging, (table) => this.putBonds(table));
  }

  async queryBondInfo(params: TradeRow): Promise<BondInfo[]> {
    const table = await this.ask(PB_LBM.QUERY_BOND_INFO, params, { ...FRESH, timeout: LARGE });
    return table ? this.putBonds(table) : [];
  }

  queryStockOptionAllFromServer(isLogging = false): Promise<boolean> {
    return this.loadWhole(PB_LBM.QUERY_STOCKOPTION_INFO, isLogging, (table) => {
      this.stockOption.put(recordsOf(StockOption, optionRows(table)));
    });
  }

  /** The options as they are now, for whoever can't do with those of the login. */
  async queryStockOption(): Promise<StockOption[]> {
    const table = await this.ask(PB_LBM.QUERY_STOCKOPTION_INFO, {});
    return table ? putInto(this.stockOption, recordsOf(StockOption, optionRows(table))) : [];
  }

  async queryFuturesInfoAll(isLogging = false, timeout?: number): Promise<boolean> {
    const markets = this.data.supportMarkets.filter((market) => isFtMarket(market));
    const load = Promise.all(markets.map((market) => this.queryFuturesInfoByMarket({ market, timeout })));
    const all = (loaded: readonly boolean[]) => loaded.every(Boolean);
    return all(await this.loadingList.during(isLogging, PB_LBM.QUERY_FUTURES_INFO, load, all));
  }

  queryFuturesInfoByMarket({ market, timeout }: { market: string; timeout?: number }): Promise<boolean> {
    return this.whole.run(`${PB_LBM.QUERY_FUTURES_INFO}-${market}`, () => this.loadFutures(market, timeout));
  }

  private async loadFutures(market: string, timeout?: number): Promise<boolean> {
    const table = await this.ask(PB_LBM.QUERY_FUTURES_INFO, { market, timeout }, { timeout: timeout || MARKETWISE });
    if (!table || isNoNews(table, this.futuresInfo.ofMarket(market).length)) {
      processLog.error('[queryFuturesInfoAll] 请求期货信息失败！', market);
      return false;
    }
    const stocks = recordsOf(Stock, futuresRows(table));
    this.stockInfo.replace(stocks, market);
    const contracts = stocks.map((stock) => new FuturesContractInfo({ ...stock.toJSON(), name: stock.name }));
    this.futuresInfo.replace(contracts, market);
    return true;
  }

  /**
   * Securities, futures and options that are here once more, as they are on another day: what an option is on, how much one
   * order may have, and whether it has limits may be another, and some contracts are new or gone. False when some didn't come:
   * asked again on that day, it loads those alone, since the large ones hold up the page while people trade.
   */
  async reloadSecurities(): Promise<boolean> {
    this.lookup.forgetUnknown();
    const day = formatDate('yyyyMMdd', this.host.serverTime.now());
    if (this.renewal.day !== day) this.renewal = { day, loads: this.reloads() };
    const { renewal } = this;
    const left = await Promise.all(
      renewal.loads.map(async (load) => ((await load().catch(() => false)) ? undefined : load)),
    );
    renewal.loads = left.filter((load) => load !== undefined);
    return !renewal.loads.length;
  }

  /** The next time all is loaded, also on the same day. */
  protected forgetRenewal(): void {
    this.renewal = { day: '', loads: [] };
  }

  private reloads(): Reload[] {
    const isOtc = (market: string) => market === marketType.CW;
    const whole = [...this.wholeMarkets];
    const futures = [...new Set(this.futuresInfo.values().map(({ market }) => market))];
    const alone = this.stockInfo.values().filter(({ market }) => !whole.includes(market) && !futures.includes(market));
    const stocks = (markets: string[], file: string | number) => async () =>
      !markets.length || !(await this.loadMarkets(markets, this.data.baseInfoCDNConfig[file])).length;
    return [
      stocks(
        whole.filter((market) => !isOtc(market)),
        PB_LBM.QUERY_STOCK_INFO,
      ),
      stocks(whole.filter(isOtc), OTC_FUNDS_FILE),
      () => this.reloadEach(alone),
      async () => !this.stockOption.size || this.reloadOptions(),
      ...futures.map((market) => () => this.loadFutures(market)),
    ];
  }

  /** Securities that were asked for one by one, but for those that have come since. */
  private async reloadEach(known: readonly Stock[]): Promise<boolean> {
    const old = known.filter((stock) => this.stockInfo.get(stock.market, stock.stkcode) === stock);
    // a record's fields don't travel to another page
    if (old.length) await this.findStocks(old.map(({ market, stkcode }) => ({ market, stkcode })));
    return true;
  }

  private async reloadOptions(): Promise<boolean> {
    const table = await this.wholeTable(PB_LBM.QUERY_STOCKOPTION_INFO);
    if (!table || isNoNews(table, this.stockOption.size)) return false;
    this.stockOption.replace(recordsOf(StockOption, optionRows(table)));
    return true;
  }

  /** One bond, or nothing, for each that is asked for. Those that are here already are not asked for again. */
  async querySimpleBondInfoBatch(wanted: readonly Listed[]): Promise<(BondInfo | undefined)[]> {
    const missing = new Map(
      wanted.flatMap(({ market, stkcode }) =>
        this.bond(market, stkcode) ? [] : [[stockKey(market, stkcode), [market, stkcode]]],
      ),
    );
    await this.loadSimpleBonds([...missing.values()]);
    return wanted.map(({ market, stkcode }) => this.bond(market, stkcode));
  }

  /** By market and code. False when some didn't come. */
  private async loadSimpleBonds(rows: readonly string[][]): Promise<boolean> {
    const requests = new Limiter(REQUESTS);
    const load = async (at: number) => {
      const batchstk = { keys: ['market', 'stkcode'], rows: rows.slice(at, at + BONDS) };
      const table = await this.ask(PB_LBM.QUERY_BONDINFO, { batchstk }, { timeout: 5000 });
      if (table) this.simpleBondInfo.put(recordsOf(BondInfo, bondRows(table)));
      return table !== undefined;
    };
    const starts = Array.from({ length: Math.ceil(rows.length / BONDS) }, (_, chunk) => chunk * BONDS);
    return (await Promise.all(starts.map((at) => requests.queue(() => load(at))))).every(Boolean);
  }

  /**
   * Those that are here once more: what a bond has earned since its last payment is another sum each day. False when some
   * didn't come.
   */
  protected async reloadBonds(): Promise<boolean> {
    const simple = this.simpleBondInfo.values().map(({ market, stkcode }) => [market, stkcode]);
    const [table, hasSimple] = await Promise.all([
      this.bondInfo.size ? this.wholeTable(PB_LBM.QUERY_BOND_INFO) : tableOfRecords([]),
      this.loadSimpleBonds(simple),
    ]);
    if (table) this.putBonds(table);
    return table !== undefined && hasSimple;
  }

  /** From the content server, or else the back end; `put` takes the rows. */
  protected loadWhole(funcid: number, isLogging: boolean, put: (table: Table) => void): Promise<boolean> {
    const load = this.whole.run(String(funcid), async () => {
      const table = await this.wholeTable(funcid);
      if (table) put(table);
      return table !== undefined;
    });
    return this.loadingList.during(isLogging, funcid, load, Boolean);
  }

  protected async wholeTable(funcid: number): Promise<Table | undefined> {
    const file = await this.queryFromCDN(this.data.baseInfoCDNConfig[funcid]);
    const table = file ?? (await this.ask(funcid, {}, { timeout: LARGE }));
    if (table && !file) this.reportLoad(funcid, '1');
    return table;
  }

  /** The answer's rows, or nothing when the call failed. */
  protected async ask(
    funcid: number,
    params: object,
    { read = tableOf, ...options }: AskOptions = {},
  ): Promise<Table | undefined> {
    const { errcode, errmsg, jdata } = await this.host.callLBM(funcid, params, { ...options, formatData: false });
    if (errcode === 0) return read(jdata);
    processLog.warn('[qryCache] 查询失败', funcid, errcode, errmsg);
    return undefined;
  }

  protected reportLoad(funcid: number, source: '0' | '1', more: Record<string, string> = {}): void {
    const properties = { Ombrel_DOWNLOAD_FUNCID: String(funcid), Ombrel_DOWNLOAD_TYPE: source, ...more };
    this.host.report('LOAD_BASE_INFO', properties);
  }

  private putStocks(table: Table): Stock[] {
    return putInto(this.stockInfo, recordsOf(Stock, stockRows(table)));
  }

  private putBonds(table: Table): BondInfo[] {
    return putInto(this.bondInfo, recordsOf(BondInfo, bondRows(table)));
  }
}

/** Contracts don't all end in one night, nor do codes lose their names: the firm doesn't have the new list yet. */
export function isNoNews({ rows }: Table, known: number): boolean {
  return !rows.length && known > 0;
}

interface AskOptions extends Pick<CallLbmOptions, 'timeout' | 'gparams'> {
  read?: (answer: LbmAnswer | null) => Table;
}

/** Not from the copy on disk. */
const FRESH: AskOptions = { gparams: { g_zipstatus: '0' } };

function stockList(answer: LbmAnswer | null): Table {
  const list = answer?.['stockinfo_list'];
  return Array.isArray(list) ? tableOfRecords(list) : tableOf(answer);
}

function putInto<T extends RowRecord & Listed>(map: SecurityMap<T>, records: T[]): T[] {
  map.put(records);
  return records;
}
