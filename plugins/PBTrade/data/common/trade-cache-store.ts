import type { CachedQuote } from '@ob/trade';
import {
  type Bond,
  type Disposable,
  DisposableStore,
  div,
  type EtfBase,
  type ExchangeRate,
  type FuturesMarginRates,
  type FuturesQuote,
  type HoldingPart,
  hongKongRateOf,
  isFtMarket,
  MainFlag,
  marketType,
  netpriceflag,
  numberOf,
  type OptionContract,
  PBDicts,
  type Quote,
  QuoteTable,
  type Stock,
  SYS_PARAMS,
  storeEvent,
  type TradeCache,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Asset } from './account';
import { FundLists } from './fund-lists';
import { futuresWithLimits } from './futures';
import { type Quotas, quotasOf } from './quotas';
import { dealtHolding } from './record-helpers';
import { TradeRecords } from './trade-records';

/** What the terminal knows besides its trades: securities, accounts, parameters. `CacheStore` in the window. */
export interface BaseInfo {
  readonly data: {
    readonly asset: readonly TradeRow[];
    readonly fund: readonly unknown[];
    readonly hkExchangeRate?: readonly TradeRow[];
  };
  readonly stockInfo?: { values(): Iterable<Stock> };
  readonly stockOption?: { get(market: string, stkcode: string): OptionContract | undefined };
  stock(market: string, stkcode: string): Stock | undefined;
  getStockInfo(market: string, stkcode: string): Stock | undefined;
  futures(market: string, stkcode: string): FuturesQuote | undefined;
  bond(market: string, stkcode: string): Bond | undefined;
  getAllAssetAlgoright?(): readonly { projectid: unknown; algoright: string }[];
  isContinuousAuction(market: string): boolean;
  isOn(parameter: (typeof SYS_PARAMS)['ZCZ']): boolean;
  sysParamValue?(parameter: (typeof SYS_PARAMS)['HK_QUOTE_TIMEOUT' | 'GG_QQ_MA']): string;
}

const { FN_EX_MAINFLAG, FN_MARKET, FN_PROJECTID, FN_SECUID } = PBDicts;
const HONG_KONG_TIMEOUT = 30;
const OPTION_MARGIN = 125;

/**
 * What the firm has told the trading window of its user's trades: one copy that every panel, rule and service reads
 * without waiting. Here is what is read; others load it.
 */
export class TradeCacheStore extends TradeRecords implements TradeCache, Disposable {
  /** Rates by project, market and code joined by ":". */
  readonly futuresMargins = new Map<string, TradeRow>();
  readonly quotes = new QuoteTable({
    onChange: (quote) => {
      this.emit(storeEvent.StockChange, quote);
      if (isFtMarket(quote.market)) this.emit(storeEvent.FtStockChange, quote);
    },
    hongKongTimeout: () => Number(this.baseInfo.sysParamValue?.(SYS_PARAMS.HK_QUOTE_TIMEOUT)) || HONG_KONG_TIMEOUT,
  });
  readonly funds: FundLists;
  private accounts: { of?: readonly TradeRow[]; all: readonly Asset[]; byId: ReadonlyMap<string, Asset> } = {
    ...{ all: [], byId: new Map() },
  };
  private readonly creditCash = new Map<string, TradeRow>();
  /** Some account has more than one at an exchange. */
  hasSeveralCards = false;
  private mainCards: ReadonlySet<string> = new Set();
  private stkholder: readonly TradeRow[] = [];
  /** Those beside an account's main one. */
  private otherCards: ReadonlySet<string> = new Set();
  private basketInfo: readonly TradeRow[] = [];
  private businessParameters: readonly TradeRow[] = [];
  private businessErrors: ReadonlyMap<string, TradeRow> = new Map();
  private newIssues: readonly TradeRow[] = [];
  private allotments: readonly TradeRow[] = [];
  private quotas: ReadonlyMap<string, Quotas> = new Map();
  private agreements: readonly TradeRow[] = [];
  private readonly clientSettings = new Map<string, unknown>();
  private fileTradeMode = '';
  private readonly owned = new DisposableStore();

  /** `env`: NOVRA_COUNTINUOUS_AUCTION_TIME. `today`: the firm's day, as its records have it. */
  constructor(
    readonly baseInfo: BaseInfo,
    private readonly env: Readonly<Record<string, string | undefined>> = {},
    readonly today = () => '',
  ) {
    super();
    this.funds = new FundLists(baseInfo);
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

  algorithmsOf(projectid: unknown): readonly string[] {
    const rights = this.baseInfo.getAllAssetAlgoright?.() ?? [];
    return rights.find((right) => textOf(right.projectid) === textOf(projectid))?.algoright.split(',') ?? [];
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

  /** The accounts' cards at the exchanges. */
  getStkholder(): readonly TradeRow[] {
    return this.stkholder;
  }

  isMainCard(market: string, secuid: string): boolean {
    return this.mainCards.has(`${market}:${secuid}`);
  }

  setStkholder(rows: readonly TradeRow[]): void {
    this.stkholder = rows;
    this.otherCards = otherCardsOf(rows);
    this.mainCards = new Set(rows.filter(isMain).map(({ market, secuid }) => `${market}:${secuid}`));
    this.hasSeveralCards = new Set(rows.map(({ projectid, market }) => `${projectid}:${market}`)).size < rows.length;
    this.quotas = quotasOf(rows);
    const balances = [...this.combs.rows.values()];
    for (const balance of balances) this.calcFlow?.calcQuotas(balance);
    this.emit(storeEvent.StkholderChange, rows);
    if (balances.length) this.emit(storeEvent.FundProjectCombChange, balances);
  }

  /** How much of new issues an account may ask for at an exchange. Nothing until the firm has told it. */
  getNewStkLimitQty(projectid: unknown, market: string): number | undefined {
    return this.quotas.get(textOf(projectid))?.[market === marketType.sz ? 'sz' : 'sh'];
  }

  /** The same for the STAR market. */
  getNewStiLimitQty(projectid: unknown): number | undefined {
    return this.quotas.get(textOf(projectid))?.sti;
  }

  holding(projectid: unknown, market: string, stkcode: string, part?: HoldingPart): TradeRow | undefined {
    const held = this.holdingsOf(projectid, market, stkcode);
    return dealtHolding(held, part, (row) => this.otherCards.has(cardKeyOf(row)));
  }

  /** What can be borrowed from everybody's pool of a counter. */
  getCreditCashPublicByMarketCode(pathtype: string, market: string, stkcode: string): TradeRow | undefined {
    return this.creditCash.get(`${pathtype}:${market}:${stkcode}`);
  }

  setCreditCashPublic(pathtype: string, market: string, stkcode: string, record: TradeRow): void {
    const key = `${pathtype}:${market}:${stkcode}`;
    this.creditCash.set(key, { ...this.creditCash.get(key), ...record });
  }

  futuresMargin(projectid: unknown, market: string, stkcode: string): FuturesMarginRates | undefined {
    return this.futuresMargins.get(`${projectid}:${market}:${stkcode}`) as FuturesMarginRates | undefined;
  }

  // Lists

  getBasketInfo(): readonly TradeRow[] {
    return this.basketInfo;
  }

  setBasketInfo(rows: readonly TradeRow[]): void {
    this.basketInfo = rows;
  }

  /** Today's new issues. */
  getIPOToday(): readonly TradeRow[] {
    return this.newIssues;
  }

  setIPOToday(rows: readonly TradeRow[]): void {
    this.newIssues = rows;
    this.emit(storeEvent.IPOStockInfoChange, rows);
  }

  /** What the accounts have won of new issues. */
  getIpoMateHit(): readonly TradeRow[] {
    return this.allotments;
  }

  setIpoMateHit(rows: readonly TradeRow[]): void {
    this.allotments = rows;
    this.emit(storeEvent.IPOMateHitChange, rows);
  }

  /** Agreements that customers have to sign again. */
  getAgreementResignList(): readonly TradeRow[] {
    return this.agreements;
  }

  setAgreementResignList(rows: readonly TradeRow[]): void {
    this.agreements = rows;
  }

  /** What the user has set, as the firm keeps it for all of his machines. Saved when he leaves. */
  getClientSetting(name: string): unknown {
    return this.clientSettings.get(name);
  }

  setClientSetting(settings: TradeRow): void {
    for (const [name, value] of Object.entries(settings)) this.clientSettings.set(name, value);
  }

  /** Those whose names begin with "web" are not the terminal's. */
  savedClientSettings(): { paramname: string; paramvalue: string }[] {
    const own = [...this.clientSettings].filter(([name]) => !name.startsWith('web'));
    return own.map(([paramname, value]) => ({ paramname, paramvalue: JSON.stringify(value) }));
  }

  /** What the firm calls an error (`errname`), by the number that its answers tell. */
  getBusinessErrorInfo(errno: unknown): TradeRow | undefined {
    return this.businessErrors.get(textOf(errno));
  }

  setBusinessErrorInfo(rows: readonly TradeRow[]): void {
    this.businessErrors = new Map(rows.map((row) => [textOf(row['errno']), row]));
    this.emit(storeEvent.BusinessErrorCodeChange, rows);
  }

  getSysBusParam(): readonly TradeRow[] {
    return this.businessParameters;
  }

  setSysBusParam(rows: readonly TradeRow[]): void {
    this.businessParameters = rows;
    this.emit(storeEvent.SysBusParamChange, rows);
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

  /** With the day's limits of its quote. */
  futures(market: string, stkcode: string): FuturesQuote | undefined {
    const contract = this.baseInfo.futures(market, stkcode);
    return contract && futuresWithLimits(contract, () => this.quote(market, stkcode));
  }

  bond(market: string, stkcode: string): Bond | undefined {
    return this.baseInfo.bond(market, stkcode);
  }

  /** For screens that show a bond's fields whatever is known: of others they are empty, and `isnotbond` says so. */
  getBondInfo(market: string, stkcode: string): Bond & TradeRow {
    return (this.bond(market, stkcode) as (Bond & TradeRow) | undefined) ?? { ...noBond, market, stkcode };
  }

  getStockOption(market: string, stkcode: string): OptionContract | undefined {
    return this.baseInfo.stockOption?.get(market, stkcode);
  }

  /** By how much the margin of options that are sold is raised: 125 per cent, unless the firm says otherwise. */
  getOptionMarginRate(): number {
    const percent = numberOf(this.baseInfo.sysParamValue?.(SYS_PARAMS.GG_QQ_MA));
    return div(percent || OPTION_MARGIN, 100);
  }

  getHKExchangeRate(market?: string): ExchangeRate {
    return hongKongRateOf(this.baseInfo.data.hkExchangeRate ?? [], market);
  }

  getETFBaseInfo(market: string, stkcode: string): readonly TradeRow[] {
    return this.funds.getETFBaseInfo(market, stkcode);
  }

  getETF(): readonly Stock[] {
    return this.funds.getETF();
  }

  etf(market: string, stkcode: string, kind?: unknown): EtfBase | undefined {
    return this.funds.etf(market, stkcode, kind);
  }

  etfIopv(market: string, stkcode: string): TradeRow | undefined {
    return this.funds.iopv(market, stkcode);
  }

  setETFIopvs(rows: readonly TradeRow[]): void {
    this.funds.setIopvs(rows);
    this.emit(storeEvent.ETFIOPVChange, rows);
  }

  structuredFund(market: string, stkcode: string): { stkcode?: string; mststkcode?: string } | undefined {
    return this.funds.structuredFund(market, stkcode);
  }

  getRptModeConfig(market: string, stkcode: string, kind: string): string {
    return this.funds.getRptModeConfig(market, stkcode, kind);
  }

  // Quotes

  getStock(): ReadonlyMap<string, CachedQuote>;
  getStock(market: string, stkcode: string): CachedQuote | undefined;
  getStock(market?: string, stkcode?: string): ReadonlyMap<string, CachedQuote> | CachedQuote | undefined {
    return market === undefined ? this.quotes.rows : this.quotes.get(market, stkcode ?? '');
  }

  quote(market: string, stkcode: string): Quote | undefined {
    return this.quotes.get(market, stkcode);
  }

  setStock(market: string, stkcode: string, quote: TradeRow, isPushed = false): void {
    this.quotes.set(market, stkcode, { market, stkcode, ...quote }, isPushed);
  }

  /** New fields of a quote, over those that are known. */
  updateStock(market: string, stkcode: string, quote: object): void {
    this.quotes.update(market, stkcode, quote as TradeRow);
  }

  isContinuousAuction(market: string): boolean {
    return this.env['NOVRA_COUNTINUOUS_AUCTION_TIME'] === '1' || this.baseInfo.isContinuousAuction(market);
  }

  isRegistration(): boolean {
    return this.baseInfo.isOn(SYS_PARAMS.ZCZ);
  }

  /** How many of its records each kind has, for the log. */
  get statistics(): Record<string, number> {
    const { instr, order, match, stkhold } = {
      ...{ instr: this.getInstr(), order: this.getOrder(), match: this.getMatch(), stkhold: this.getStkhold() },
    };
    const sizes = { instr: instr.size, order: order.size, match: match.size, stkhold: stkhold.size };
    return { ...sizes, asset: numberOf(this.combs.rows.size) };
  }

  dispose(): void {
    this.owned.dispose();
  }
}

const cardKeyOf = (row: TradeRow) => `${row[FN_PROJECTID]}:${row[FN_MARKET]}:${row[FN_SECUID]}`;

const isMain = (card: TradeRow) => textOf(card[FN_EX_MAINFLAG]) === MainFlag.main;

function otherCardsOf(cards: readonly TradeRow[]): Set<string> {
  const placeOf = (card: TradeRow) => `${card[FN_PROJECTID]}:${card[FN_MARKET]}`;
  // where the firm names none as the main one, all are the same
  const withMain = new Set(cards.filter(isMain).map(placeOf));
  return new Set(cards.filter((card) => !isMain(card) && withMain.has(placeOf(card))).map(cardKeyOf));
}

const emptyTexts = [
  ...['name', 'yearrate', 'existlimit', 'appraise', 'enddate', 'leftterm', 'basicrate', 'payinteval', 'bondtype'],
  ...['marketdate', 'appraiseorg', 'operationtype', 'operbegdate', 'operenddate', 'changeprice'],
];
const noBond = {
  ...Object.fromEntries(emptyTexts.map((field) => [field, ''])),
  ...{ netpriceflag: netpriceflag.netprice, nextbondintr: '0', operationprice: undefined, isnotbond: true },
};
