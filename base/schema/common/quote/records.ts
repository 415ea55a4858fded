// The messages of the quote servers as records. What is no scalar may be missing.

export interface SecuId {
  exchange: number;
  code: string;
}

export interface QuoteError {
  code: number;
  text: string;
}

export interface RTReq {
  id?: SecuId;
  scene: number;
  customFlag: number;
  subscribe: boolean;
}

export interface RTBatchReq {
  ids: SecuId[];
}

export interface TSReq {
  id?: SecuId;
  scene: number;
  subscribe: boolean;
}

export interface TickReq {
  id?: SecuId;
  from: number;
  count: number;
  subscribe: boolean;
}

export interface KLineReq {
  id?: SecuId;
  type: number;
  direction: number;
  from: number;
  count: number;
  subscribe: boolean;
}

export interface CapFlowReq {
  id?: SecuId;
  type: number;
  subscribe: boolean;
}

export interface CapFlowNgReq {
  id?: SecuId;
  subscribe: boolean;
}

export interface RankReq {
  id?: SecuId;
  sort: number;
  sd: number;
  scene: number;
  from: number;
  count: number;
  pd: number;
  type: number;
  rf: number;
  subscribe: boolean;
}

export interface OptRankReq {
  fid: number;
  sort: number;
  sd: number;
  scene: number;
  from: number;
  count: number;
  pd: number;
  underlyingId?: SecuId;
  expireDate: string;
  version: string;
  subscribe: boolean;
}

export interface CodeListReq {
  Ver: number;
  markets: number[];
}

export interface CodeSearchReq {
  type: number;
  keyword: string;
  from: number;
  exchange: number[];
  secuType: number;
  count: number;
}

export interface MultipleRankReq {
  requests: RankReq[];
}

export interface ChangeChartReq {
  /** SectorCode: whose members are counted. */
  type: number;
  scene: number;
  /** NewRecordType: since when a price has to be the highest or lowest. */
  newHigh: number;
  newLow: number;
}

export interface MarketVolatilityReq {
  /** yyyyMMdd, or nothing for today. */
  Date: string;
}

export interface QuantityPriceReq {
  id?: SecuId;
  from: number;
}

export interface AuthReq {
  type: number;
  account: string;
  token: string;
  timestamp: number;
}

export interface SyncStockReq {
  group: string;
  /** What the list is based on. 0 only asks; with any other but the server's, its own list comes back unchanged. */
  version: number;
  stocks: SecuId[];
}

export interface ResortGroupReq {
  /** All of them, in their new order. */
  groups: string[];
}

export interface StockAlertReq {
  /** Without prices it is taken away. */
  alert?: StockAlert;
}

export interface StockAlert {
  id?: SecuId;
  priceBase: number;
  above: number;
  below: number;
}

export interface Sub {
  topic: string[];
}

export interface UnSub {
  topic: string[];
}

export interface RTRes {
  topic: string;
  quote?: Quote;
}

export interface RTBatchRes {
  quotes: Quote[];
}

export interface Quote {
  id?: SecuId;
  data?: QuoteData;
  info?: SecuInfo;
  priceBase: number;
}

export interface QuoteData {
  /** QuoteDataType: names the part below that this quote has. */
  type: number;
  time: string;
  tradingStatus: number;
  marketStatus: number;
  pclose: number;
  open: number;
  now: number;
  high: number;
  low: number;
  close: number;
  change: number;
  avg: number;
  accer: number;
  roc: number;
  amp: number;
  volume: number;
  volumeAfter: number;
  amount: number;
  amountAfter: number;
  index?: QuoteDetail;
  stock?: QuoteDetail;
  hkStock?: QuoteDetail;
  fund?: QuoteDetail;
  bond?: QuoteDetail;
  sector?: QuoteDetail;
  warrant?: QuoteDetail;
  opt?: QuoteDetail;
}

export interface QuoteDetail {
  position: PriceLevel[];
  in: number;
  out: number;
  bidSize: number;
  askSize: number;
  cittdiff: number;
  cittthan: number;
  turnoverRate: number;
  volumeRatio: number;
  pe: number;
  pb: number;
  totalLongPosition: number;
  auctionPrice: number;
  rise: number;
  draw: number;
  fall: number;
  leads: Quote[];
  cas?: CAS;
  vcm?: VCM;
}

/** The closing auction of a Hong Kong security: prices are held between two others. */
export interface CAS {
  refPrice: number;
  lowerPrice: number;
  upperPrice: number;
  /** TickDirection: the side on which more is wanted than offered. */
  imbDirection: number;
  imbVolume: number;
}

/** Its price moved too fast, and is held between two others for a while. */
export interface VCM {
  start: string;
  end: string;
  refPrice: number;
  lowerPrice: number;
  upperPrice: number;
}

export interface PriceLevel {
  bid: number;
  bidSize: number;
  ask: number;
  askSize: number;
}

export interface SecuInfo {
  name: string;
  type1: number;
  type2: number;
  stock?: SecuDetail;
  fund?: SecuDetail;
  bond?: SecuDetail;
  index?: SecuDetail;
  sector?: SecuDetail;
  opt?: SecuDetail;
}

export interface SecuDetail {
  total: number;
  share: number;
  bvps: number;
  eps: number;
  priceUpperLimit: number;
  priceLowLimit: number;
  credit: number;
  noProfit: number;
  weightedVotingRights: number;
  industrySectorId?: SecuId;
  industrySectorInfo?: SectorName;
  /** Of options; days are yyyyMMdd. */
  callPutFlag: number;
  exercisePrice: number;
  startDate: number;
  expireDate: number;
  exerciseDate: number;
  contractMultiplierUnit: number;
  remainingDays: number;
}

export interface SectorName {
  name: string;
}

export interface TSRes {
  topic: string;
  priceBase: number;
  /** Oldest first. */
  data: TimePoint[];
}

export interface TimePoint {
  time: string;
  pclose: number;
  price: number;
  change: number;
  roc: number;
  /** In millionths, whatever the price base is. */
  avg: number;
  volume: number;
  amount: number;
}

export interface TickRes {
  topic: string;
  priceBase: number;
  /** Newest first. */
  data: Tick[];
}

export interface Tick {
  time: string;
  price: number;
  volume: number;
  /** How many trades it stands for. */
  tick: number;
  direction: number;
}

export interface KLineRes {
  topic: string;
  priceBase: number;
  /** Newest first. */
  data: Bar[];
}

export interface Bar {
  time: string;
  pclose: number;
  open: number;
  close: number;
  high: number;
  low: number;
  avg: number;
  change: number;
  roc: number;
  volume: number;
  amount: number;
  turnoverRate: number;
}

export interface CapFlowRes {
  topic: string;
  priceBase: number;
  data?: CapFlow;
}

export interface CapFlow {
  time: string;
  hin: number;
  bin: number;
  min: number;
  sin: number;
  hout: number;
  bout: number;
  mout: number;
  sout: number;
  nethin: number;
  netbin: number;
  netmin: number;
  netsin: number;
  netin: number;
  in: number;
  out: number;
  /** Their shares in all that was traded. */
  hinprop: number;
  binprop: number;
  minprop: number;
  sinprop: number;
  houtprop: number;
  boutprop: number;
  moutprop: number;
  soutprop: number;
}

export interface CapFlowNgRes {
  topic: string;
  priceBase: number;
  /** Only a snapshot has days and segments. */
  history?: CapFlowHistory;
  capflow?: CapFlow;
}

export interface CapFlowHistory {
  daily: CapFlowDay[];
  segment: CapFlowSegment[];
}

export interface CapFlowDay {
  time: string;
  netmainforce: number;
}

export interface CapFlowSegment {
  daylength: number;
  netmainforce: number;
}

export interface RankRes {
  total: number;
  data: RankRow[];
}

export interface RankRow {
  id?: SecuId;
  quote?: QuoteData;
  info?: SecuInfo;
  priceBase: number;
  accer: number;
  netInflow: number;
  contribution: number;
}

export interface MultipleRankRes {
  data: RankRes[];
}

/** How many securities rose or fell by how much. */
export interface ChangeChartRes {
  time: string;
  rise: number;
  draw: number;
  fall: number;
  newHigh: number;
  newLow: number;
  data: ChangeBand[];
}

/** From one change to below the other, in hundredths of a per cent. */
export interface ChangeBand {
  from: number;
  to: number;
  count: number;
}

export interface NsCapFlowRes {
  priceBase: number;
  data: NsCapFlow[];
}

/** Money that crossed the border to an exchange. */
export interface NsCapFlow {
  exchange: number;
  time: string;
  in: number;
  out: number;
  netin: number;
}

export interface MarketVolatilityRsp {
  Date: string;
  /** Oldest first. */
  data: HitPriceLimitCount[];
}

export interface HitPriceLimitCount {
  time: string;
  up: number;
  down: number;
  rise: number;
  fall: number;
}

export interface MarketNewStocksRsp {
  data: NewStockInfo[];
}

/** All numbers but counts have three decimals. */
export interface NewStockInfo {
  id?: SecuId;
  name: string;
  IpoPrice: number;
  Price: number;
  /** "open", "close" or "reclose": what became of the days on which it stood at its limit. */
  Stat: string;
  StopCnt: number;
  HitRate: number;
  TotalRise: number;
  TradeRate: number;
  DayRise: number;
  BoardPE: number;
  PE: number;
  IpoShares: number;
  /** yyyyMMdd. */
  IpoDate: number;
}

export interface StockGroup {
  id: string;
  name: string;
  version: number;
  stocks: SecuId[];
}

export interface PortfolioMetaRes {
  groups: GroupMeta[];
}

export interface GroupMeta {
  id: string;
  name: string;
  version: number;
  count: number;
}

export interface UserAlertsRes {
  alerts: StockAlert[];
}

export interface CodeListRes {
  lists: MarketCodes[];
}

export interface MarketCodes {
  exchange: number;
  codes: string[];
}

export interface CodeSearchRes {
  results: CodeFound[];
}

export interface CodeFound {
  id?: SecuId;
  info?: SecuInfo;
}

export interface QuantityPriceRes {
  priceBase: number;
  data: PriceVolume[];
}

export interface PriceVolume {
  price: number;
  volume: number;
}

export interface AuthRes {
  error?: QuoteError;
}
