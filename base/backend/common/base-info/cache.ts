import type { TradeCache } from '../../../core/common/trade/cache';
import type { FuturesContractInfo } from '../../../core/common/trade/futures';
import { type TradeRow, textOf } from '../../../core/common/trade/row';
import type { SYS_PARAMS } from '../../../core/common/vocabulary/sys-params';
import { Asset, algorithmRights, Fund } from './assets';
import type { BaseInfoFiles } from './files';
import { RecordLookup } from './lookup';
import { type BondInfo, changed, recordsOf, Stock, type StockOption } from './records';
import { stockRows } from './rows';
import { type Listed, SecurityMap } from './security-map';
import { tableOfRecords } from './table';

type Rows = TradeRow[];
type ByKey<T> = Record<string, T>;

/** What is small enough to be handed to every embedded view whole. */
export interface BaseData {
  sysParam: ByKey<TradeRow>;
  fund: Fund[];
  asset: Asset[];
  /** Dates by their number, with the markets that trade; `min` and `max` are the first and the last. */
  tradeCalendar: ByKey<unknown> & { min: number; max: number };
  /** By market, kind and trade type, joined by ":". */
  stockInfoType: ByKey<TradeRow>;
  /** By stock key. */
  stockStopInfo: ByKey<string>;
  continuousAuctionTime: Rows;
  algoComp: Rows[];
  simplifyAlgoComp: Rows;
  algoOpenPrivilege: AlgorithmAccess[];
  algoTypeTipsAndOrder: AlgorithmOrder[];
  eventTypeDict: Rows;
  calendarSubevntTypeToMenuid: ByKey<unknown>;
  calendarMessageList: Rows;
  orderMonitoredStockRiskList: Rows;
  monitoredStockRiskList: Rows;
  reitsRiskList: Rows;
  pellmarRiskList: Rows;
  staticFileInfo: Rows;
  /** The users of each workflow's nodes, and where in them this user stands. `WorkflowStore` reads them. */
  workflow: { nodes: Rows; locations: Rows };
  hkExchangeRate: Rows;
  isQueryBaseInfoFromCDN: boolean;
  baseInfoCDNConfig: BaseInfoFiles;
  /** Markets and kinds of account that the user may trade, from the login. */
  supportMarkets: string[];
  supportBusiFlag: string[];
  isSpeedModeAuth: boolean;
  isLoadBaseInfo: boolean;
  /** Researches, but does not trade. */
  /** The user's records are offered to other programs of this machine. */
  isFileInterfaceExport: boolean;
  isTyUser: boolean;
  isProcessMode: boolean;
  userctrlstr: string;
  userCode: string;
  algoPrivilege: string;
  tradeAlgoPrivilege: string;
}

export interface AlgorithmAccess {
  openAlgoId: unknown;
  isShowAlgo: boolean;
  isAccessOpenAlgo: boolean;
  strategyType: unknown;
}

export interface AlgorithmOrder {
  id: unknown;
  isAlgoFee: boolean;
  order: unknown;
}

function emptyData(): BaseData {
  return {
    ...{ sysParam: {}, fund: [], asset: [], tradeCalendar: { min: 0, max: 0 }, stockInfoType: {} },
    ...{ stockStopInfo: {}, continuousAuctionTime: [], algoComp: [], simplifyAlgoComp: [], algoOpenPrivilege: [] },
    ...{ algoTypeTipsAndOrder: [], eventTypeDict: [], calendarSubevntTypeToMenuid: {}, calendarMessageList: [] },
    ...{ orderMonitoredStockRiskList: [], monitoredStockRiskList: [], reitsRiskList: [], pellmarRiskList: [] },
    ...{
      staticFileInfo: [],
      workflow: { nodes: [], locations: [] },
      hkExchangeRate: [],
      isQueryBaseInfoFromCDN: false,
      baseInfoCDNConfig: {},
    },
    ...{ supportMarkets: [], supportBusiFlag: [], isSpeedModeAuth: false, isLoadBaseInfo: false, isTyUser: false },
    isFileInterfaceExport: false,
    ...{ isProcessMode: false, userctrlstr: '', userCode: '', algoPrivilege: '', tradeAlgoPrivilege: '' },
  };
}

/**
 * What the firm told this page at the login and since: securities, products, accounts, parameters. Everything is read
 * without waiting. Each window and embedded view has one.
 */
export class BaseCache implements Pick<TradeCache, 'asset' | 'stock' | 'futures' | 'bond'> {
  readonly stockInfo = new SecurityMap<Stock>();
  readonly futuresInfo = new SecurityMap<FuturesContractInfo>();
  readonly bondInfo = new SecurityMap<BondInfo>();
  /** Of bonds that were asked for one by one. */
  readonly simpleBondInfo = new SecurityMap<BondInfo>();
  readonly stockOption = new SecurityMap<StockOption>();
  readonly data = emptyData();
  /** All is loaded that a logged-in user's screens need. */
  isReady = false;
  private assets = new Map<string, Asset>();
  protected readonly lookup = new RecordLookup((wanted) => this.findStocks(wanted));

  /** All of the data, or the members named. */
  getCache(): BaseData;
  getCache<K extends keyof BaseData>(names: readonly K[]): Pick<BaseData, K>;
  getCache(names?: readonly (keyof BaseData)[]): Partial<BaseData> {
    return names ? Object.fromEntries(names.map((name) => [name, this.data[name]])) : this.data;
  }

  /** Takes over what another page's cache held, after it travelled as JSON. */
  restore(data: Partial<BaseData>): void {
    const { fund, asset, ...others } = data;
    Object.assign(this.data, others);
    // they were read from the firm's rows before
    if (fund) this.data.fund = fund.map((row) => Object.assign(Object.create(Fund.prototype), row));
    if (asset) this.setAssets(asset);
  }

  getSysParam(id: SysParamId): TradeRow | undefined {
    return this.data.sysParam[id];
  }

  /** A file that the firm hands out, by the name that it has there. */
  getStaticFileInfoByName(name: string): TradeRow | undefined {
    return this.data.staticFileInfo.find((file) => Object.values(file).includes(name));
  }

  /** "" when the firm sent no such parameter. */
  sysParamValue(id: SysParamId): string {
    return textOf(this.getSysParam(id)?.['paramvalue']);
  }

  isOn(id: SysParamId): boolean {
    return this.sysParamValue(id).trim() === '1';
  }

  stock(market: string, stkcode: string): Stock | undefined {
    return this.stockInfo.get(market, stkcode);
  }

  /** What is known of a security now. One that isn't is asked for, and `stockInfo.onChange` tells when it comes. */
  getStockInfo(market: string, stkcode: string): Stock | undefined {
    const stock = this.stock(market, stkcode);
    if (!stock && this.isReady) void this.lookup.get(market, stkcode);
    return stock;
  }

  async getStockAsync(market: string, stkcode: string): Promise<Stock | undefined> {
    if (!this.stockInfo.has(market, stkcode)) await this.lookup.get(market, stkcode);
    return this.stock(market, stkcode);
  }

  getStocksAsync(wanted: readonly Listed[]): Promise<(Stock | undefined)[]> {
    return Promise.all(wanted.map(({ market, stkcode }) => this.getStockAsync(market, stkcode)));
  }

  /** Puts securities that this page lacks into `stockInfo`. Rejects when it can't tell of all whether they exist. */
  protected async findStocks(_wanted: readonly Listed[]): Promise<readonly Listed[]> {
    return [];
  }

  futures(market: string, stkcode: string): FuturesContractInfo | undefined {
    return this.futuresInfo.get(market, stkcode);
  }

  bond(market: string, stkcode: string): BondInfo | undefined {
    return this.bondInfo.get(market, stkcode) ?? this.simpleBondInfo.get(market, stkcode);
  }

  asset(projectId: unknown): Asset | undefined {
    return this.assets.get(textOf(projectId));
  }

  /** Resolves when the accounts can be read: in a view its window has to tell of them first. */
  async getdebounceFreeze(): Promise<void> {}

  getAllAsset(): readonly Asset[] {
    return this.data.asset;
  }

  getIsSpeedModeAuth(): boolean {
    return this.data.isSpeedModeAuth;
  }

  getAllAssetAlgoright(): { projectid: unknown; algoright: string }[] {
    return algorithmRights(this.data.asset, this.data.tradeAlgoPrivilege);
  }

  setAssets(rows: readonly object[]): void {
    this.data.asset = rows.map((row) => new Asset(row as TradeRow));
    this.assets = new Map(this.data.asset.map((asset) => [textOf(asset.projectid), asset]));
  }

  /** A change that the firm pushed: "A" adds a security, "U" changes some fields, "D" removes it. */
  updateStockCache(action: string, row: TradeRow): void {
    const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
    const known = this.stockInfo.get(market, stkcode);
    if (action === 'A' && !known) this.stockInfo.put(recordsOf(Stock, stockRows(tableOfRecords([row]))));
    if (action === 'U' && known) {
      const [fields] = recordsOf(Stock, stockRows(tableOfRecords([row])));
      this.stockInfo.put([changed(Stock, known, fields!.toJSON())]);
    }
    if (action === 'D') this.stockInfo.delete(market, stkcode);
  }
}

export type SysParamId = (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS];
