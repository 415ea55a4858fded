import {
  type Bond,
  type Disposable,
  DisposableStore,
  type EtfBase,
  type FuturesMarginRates,
  type FuturesQuote,
  getCombKeyID,
  numberOf,
  PBDicts,
  type Quote,
  type Stock,
  type StoreEvent,
  SYS_PARAMS,
  storeEvent,
  type TradeCache,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Asset } from './account';
import type { CalcFlow } from './calc-flow';
import { RecordIndex, RecordTable } from './record-table';
import { StoreEvents } from './store-events';

/** What the terminal knows besides its trades: securities, accounts, parameters. `CacheStore` in the window. */
export interface BaseInfo {
  readonly data: { readonly asset: readonly TradeRow[]; readonly fund: readonly unknown[] };
  stock(market: string, stkcode: string): Stock | undefined;
  getStockInfo(market: string, stkcode: string): Stock | undefined;
  futures(market: string, stkcode: string): FuturesQuote | undefined;
  bond(market: string, stkcode: string): Bond | undefined;
  isContinuousAuction(market: string): boolean;
  isOn(parameter: (typeof SYS_PARAMS)['ZCZ']): boolean;
}

/** A push as the window gets it: the rows of one topic that are new, with what the push side derived of them. */
export interface PushedRows {
  topic: string;
  data: TradeRow[];
}

/** Kinds of records, each by its key. */
export type RecordKind =
  | 'instr'
  | 'order'
  | 'match'
  | 'stkhold'
  | 'advice'
  | 'contract'
  | 'privateStk'
  | 'buyback'
  | 'condition'
  | 'algoTask'
  | 'instrLog'
  | 't0Holding';

/** Where the rows of a topic go, and what is told of them, with the rows as they are kept. */
const topics: Readonly<Record<string, { kind: RecordKind; event?: StoreEvent }>> = {
  instr: { kind: 'instr', event: storeEvent.InstrChange },
  order: { kind: 'order', event: storeEvent.OrderChange },
  match: { kind: 'match', event: storeEvent.MatchChange },
  stkhold: { kind: 'stkhold', event: storeEvent.StkholdChange },
  advice: { kind: 'advice', event: storeEvent.AdviceChange },
  'credit.contract': { kind: 'contract', event: storeEvent.CreditContractChange },
  'credit.cash.private': { kind: 'privateStk', event: storeEvent.CreditPrivateStkChange },
  bbcontract: { kind: 'buyback', event: storeEvent.BuybackContractChange },
  'strategy.info': { kind: 'condition', event: storeEvent.CalcConditionOrderChange },
  algotask: { kind: 'algoTask' },
  instrlog: { kind: 'instrLog', event: storeEvent.InstrlogChange },
  multit0stkhold: { kind: 't0Holding', event: storeEvent.T0TradeCalcStkholdChange },
};

const { FN_CALCFLAG, FN_DIRECTION, FN_INSTRKID, FN_ISHEDGESTATEGY, FN_MARKET, FN_PROJECTID } = PBDicts;
const { FN_INSTRSOURCE, FN_SCHEMEID, FN_SCHEMENAME, FN_SCHEMESTATUS, FN_STKCODE } = PBDicts;
/** What the matches of a file order tell of the file, and those of its hedge. */
const ofFiles = [
  ...[FN_INSTRSOURCE, PBDicts.FN_LOCAL_GROUP_NO, PBDicts.FN_LOCAL_REPORT_NO, PBDicts.FN_LOCAL_GROUP_NAME],
  ...[PBDicts.FN_LOCAL_CANCEL_NO, PBDicts.FN_INSTR_FILENAME, PBDicts.FN_DIRECTTIME],
];
const ofHedges = [FN_ISHEDGESTATEGY, PBDicts.FN_HEDGEUUID, PBDicts.FN_HEDGEPARAMS, PBDicts.FN_CONVERTUNIT];
const SCHEME_DELETED = '9';
const NO_SCHEME = '无组合';

/**
 * What the firm has told the trading window of its user's trades: one copy that every panel, rule and service reads
 * without waiting. Pushes come in here in their order, are merged into the records that are there, and go on to the
 * calculation flow, which works out what follows from them once for a burst.
 */
export class TradeCacheStore implements TradeCache, Disposable {
  readonly events = new StoreEvents();
  readonly combs = new RecordTable((row) => textOf(row[FN_PROJECTID]));
  /** Names of schemes by number, below the key of their portfolio. */
  readonly schemeInfo = new Map<string, Map<string, string>>();
  readonly instrGroups = new Map<string, TradeRow>();
  readonly schemeGroups = new Map<string, TradeRow>();
  readonly futuresMargins = new Map<string, TradeRow>();
  /** The last quote of each security that somebody watched or asked for, by market and code joined by ":". */
  readonly quotes = new Map<string, Quote>();
  readonly etfs = new Map<string, readonly TradeRow[]>();
  /** When the day's records were asked for. */
  loginStreamStartTime = 0;
  private readonly tables: Readonly<Record<RecordKind, RecordTable>> = Object.fromEntries(
    Object.values(topics).map(({ kind }) => [kind, new RecordTable()]),
  ) as Record<RecordKind, RecordTable>;
  private readonly matchesByInstr = new RecordIndex((row) => textOf(row[FN_INSTRKID]));
  private readonly ordersByInstr = new RecordIndex((row) => textOf(row[FN_INSTRKID]));
  private readonly holdingsBySecurity = new RecordIndex(securityOf);
  private readonly instrsByNumber = new RecordIndex((row) => textOf(row[PBDicts.FN_INSTRSNO]));
  private accounts: { of?: readonly TradeRow[]; all: readonly Asset[]; byId: ReadonlyMap<string, Asset> } = {
    ...{ all: [], byId: new Map() },
  };
  private calcFlow: CalcFlow | undefined;
  private fileTradeMode = '';
  private readonly owned = new DisposableStore();

  /** `env`: NOVRA_COUNTINUOUS_AUCTION_TIME */
  constructor(
    readonly baseInfo: BaseInfo,
    private readonly env: Readonly<Record<string, string | undefined>> = {},
  ) {}

  /** The flow reads this store, and this store feeds the flow. */
  feed(calcFlow: CalcFlow): void {
    this.calcFlow = calcFlow;
  }

  on<T = unknown>(event: StoreEvent, listener: (value: T) => void): Disposable {
    return this.events.on(event, listener);
  }

  emit(event: StoreEvent, value?: unknown): void {
    this.events.emit(event, value);
  }

  /** New rows of a topic. False when this cache keeps none of the kind. */
  receive({ topic, data }: PushedRows): boolean {
    if (!Array.isArray(data) || !data.length) return topic in topics || topic === 'asset';
    if (topic === 'asset') {
      this.receiveBalances(data);
      return true;
    }
    const known = topics[topic];
    if (!known) return false;
    const { kind, event } = known;
    const rows = this.tables[kind].put(data);
    this.index(kind, rows);
    this.calculate(kind, rows);
    if (event) this.emit(event, rows);
    return true;
  }

  private index(kind: RecordKind, rows: readonly TradeRow[]): void {
    if (kind === 'instr') this.instrsByNumber.put(rows);
    else if (kind === 'order') this.ordersByInstr.put(rows);
    else if (kind === 'match') this.matchesByInstr.put(rows);
    else if (kind === 'stkhold') {
      this.holdingsBySecurity.put(rows);
      this.saveSchemeNameList(rows);
    }
  }

  private calculate(kind: RecordKind, rows: readonly TradeRow[]): void {
    const { calcFlow } = this;
    if (!calcFlow) return;
    if (kind === 'match') this.receiveMatches(rows, calcFlow);
    else if (kind === 'instr' || kind === 'order' || kind === 'stkhold') {
      for (const row of rows) calcFlow.addChangeData(kind, row);
      if (kind !== 'stkhold') calcFlow.runCalcFlow();
    }
  }

  private receiveMatches(rows: readonly TradeRow[], calcFlow: CalcFlow): void {
    for (const match of rows) {
      const instr = this.getInstr(match[FN_INSTRKID]);
      if (instr && textOf(instr[FN_INSTRSOURCE]) === FILE_ORDER) {
        const fields = textOf(instr[FN_ISHEDGESTATEGY]) === '1' ? [...ofFiles, ...ofHedges] : ofFiles;
        for (const field of fields) match[field] = instr[field];
      }
      if (numberOf(match[FN_CALCFLAG]) === 2) calcFlow.addMatch(match);
    }
    this.emit(storeEvent.CalcMatchChange, this.tables.match.rows);
  }

  private receiveBalances(data: readonly TradeRow[]): void {
    const rows = this.combs.put(data);
    this.emit(storeEvent.FundProjectCombChange, rows);
    for (const row of rows) this.calcFlow?.addAsset(row);
  }

  // Accounts

  getAsset(): readonly Asset[];
  getAsset(projectid: unknown): Asset | undefined;
  getAsset(projectid?: unknown): Asset | readonly Asset[] | undefined {
    return projectid === undefined ? this.accountList().all : this.asset(projectid);
  }

  asset(projectid: unknown): Asset | undefined {
    return this.accountList().byId.get(textOf(projectid));
  }

  /** The base information makes its list anew when an account changes. What was loaded for an account is kept. */
  private accountList() {
    const { asset: rows } = this.baseInfo.data;
    if (this.accounts.of === rows) return this.accounts;
    const all = rows.map((row) => {
      const known = this.accounts.byId.get(textOf(row[FN_PROJECTID]));
      return known ? Object.assign(known, row) : new Asset(row, this);
    });
    this.accounts = { of: rows, all, byId: new Map(all.map((asset) => [textOf(asset.projectid), asset])) };
    return this.accounts;
  }

  /** An account's balances. */
  getFundProjectComb(projectid: unknown): TradeRow | undefined {
    return this.combs.get(projectid);
  }

  setFundProjectCombs(details: Readonly<Record<string, TradeRow>>): void {
    this.combs.put(Object.entries(details).map(([projectid, detail]) => ({ [FN_PROJECTID]: projectid, ...detail })));
  }

  // Records

  /** All records of a kind, by key. */
  records(kind: RecordKind): ReadonlyMap<string, TradeRow> {
    return this.tables[kind].rows;
  }

  getInstr(): ReadonlyMap<string, TradeRow>;
  getInstr(kid: unknown): TradeRow | undefined;
  getInstr(kid?: unknown): ReadonlyMap<string, TradeRow> | TradeRow | undefined {
    return kid === undefined ? this.tables.instr.rows : this.tables.instr.get(kid);
  }

  /** The lines of an instruction. */
  instrsOf(instrsno: unknown): TradeRow[] {
    return [...this.instrsByNumber.get(textOf(instrsno))];
  }

  getOrder(): ReadonlyMap<string, TradeRow>;
  getOrder(kid: unknown): TradeRow | undefined;
  getOrder(kid?: unknown): ReadonlyMap<string, TradeRow> | TradeRow | undefined {
    return kid === undefined ? this.tables.order.rows : this.tables.order.get(kid);
  }

  ordersOf(instrkid: unknown): TradeRow[] {
    return [...this.ordersByInstr.get(textOf(instrkid))];
  }

  getMatch(): ReadonlyMap<string, TradeRow> {
    return this.tables.match.rows;
  }

  getMatchByInstrkid(instrkid: unknown): TradeRow[] {
    return [...this.matchesByInstr.get(textOf(instrkid))];
  }

  getStkhold(): ReadonlyMap<string, TradeRow> {
    return this.tables.stkhold.rows;
  }

  /** Everything that an account holds of a security: by side, hedge and scheme. */
  holdingsOf(projectid: unknown, market: string, stkcode: string): TradeRow[] {
    return [...this.holdingsBySecurity.get(`${projectid}:${market}:${stkcode}`)];
  }

  /** The long holding, outside of schemes where there is one. */
  holding(projectid: unknown, market: string, stkcode: string): TradeRow | undefined {
    const held = this.holdingsOf(projectid, market, stkcode);
    const long = held.filter((row) => textOf(row[FN_DIRECTION]) === 'B');
    return long.find((row) => !numberOf(row[FN_SCHEMEID])) ?? long[0] ?? held[0];
  }

  getInstrGroup(): Map<string, TradeRow> {
    return this.instrGroups;
  }

  getSchemeGroup(): ReadonlyMap<string, TradeRow>;
  getSchemeGroup(key: string): TradeRow | undefined;
  getSchemeGroup(key?: string): ReadonlyMap<string, TradeRow> | TradeRow | undefined {
    return key === undefined ? this.schemeGroups : this.schemeGroups.get(key);
  }

  setSchemeGroup(key: string, group: TradeRow): void {
    this.schemeGroups.set(key, group);
  }

  schemeName(row: TradeRow): string {
    return this.schemeInfo.get(getCombKeyID(row))?.get(textOf(row[FN_SCHEMEID])) ?? '';
  }

  saveSchemeNameList(rows: readonly TradeRow[]): void {
    for (const row of rows) {
      const key = getCombKeyID(row);
      const scheme = textOf(row[FN_SCHEMEID]) || '0';
      const schemes = this.schemeInfo.get(key) ?? new Map<string, string>();
      this.schemeInfo.set(key, schemes);
      if (textOf(row[FN_SCHEMESTATUS]) === SCHEME_DELETED) schemes.delete(scheme);
      else if (!schemes.has(scheme)) schemes.set(scheme, scheme === '0' ? NO_SCHEME : textOf(row[FN_SCHEMENAME]));
    }
  }

  getFileTradeMode(): string {
    return this.fileTradeMode;
  }

  setFileTradeMode(mode: string): void {
    this.fileTradeMode = mode;
  }

  // Securities

  stock(market: string, stkcode: string): Stock | undefined {
    return this.baseInfo.stock(market, stkcode);
  }

  getStockInfo(market: string, stkcode: string): Stock | undefined {
    return this.baseInfo.getStockInfo(market, stkcode);
  }

  futures(market: string, stkcode: string): FuturesQuote | undefined {
    return this.baseInfo.futures(market, stkcode);
  }

  bond(market: string, stkcode: string): Bond | undefined {
    return this.baseInfo.bond(market, stkcode);
  }

  futuresMargin(projectid: unknown, market: string, stkcode: string): FuturesMarginRates | undefined {
    return this.futuresMargins.get(`${projectid}:${market}:${stkcode}`) as FuturesMarginRates | undefined;
  }

  /** The ways in which an ETF is bought and redeemed. */
  getETFBaseInfo(market: string, stkcode: string): readonly TradeRow[] {
    return this.etfs.get(`${market}:${stkcode}`) ?? [];
  }

  etf(market: string, stkcode: string, kind?: unknown): EtfBase | undefined {
    const ways = this.getETFBaseInfo(market, stkcode) as readonly (TradeRow & EtfBase)[];
    return ways.find(({ chaneltype }) => textOf(chaneltype) === textOf(kind)) ?? ways[0];
  }

  etfIopv(_market: string, _stkcode: string): TradeRow | undefined {
    return undefined;
  }

  structuredFund(_market: string, _stkcode: string): { stkcode?: string; mststkcode?: string } | undefined {
    return undefined;
  }

  /** New fields of a quote, over those that are known. */
  updateStock(market: string, stkcode: string, quote: Quote): void {
    const key = `${market}:${stkcode}`;
    const merged = { ...this.quotes.get(key), ...quote };
    this.quotes.set(key, merged);
    this.emit(storeEvent.StockChange, merged);
  }

  quote(market: string, stkcode: string): Quote | undefined {
    return this.quotes.get(`${market}:${stkcode}`);
  }

  isContinuousAuction(market: string): boolean {
    return this.env['NOVRA_COUNTINUOUS_AUCTION_TIME'] === '1' || this.baseInfo.isContinuousAuction(market);
  }

  isRegistration(): boolean {
    return this.baseInfo.isOn(SYS_PARAMS.ZCZ);
  }

  dispose(): void {
    this.owned.dispose();
  }
}

const FILE_ORDER = 'F';

function securityOf(row: TradeRow): string {
  return `${row[FN_PROJECTID]}:${row[FN_MARKET]}:${row[FN_STKCODE]}`;
}
