// What frames of the quote servers are told apart by. Numbers from 253 on belong to the connection itself.

export const QuoteCommand = {
  CMD_CTRL: 255,
  CMD_PING: 254,
  CMD_PONG: 253,

  CMD_CONN_AUTH: 10,
  CMD_PUSH_SUB: 20,
  CMD_PUSH_UNSUB: 21,
  /** Its subcommand is the request whose answer it is like. */
  CMD_PUSH: 22,
  CMD_REQ_REALTIME: 30,
  CMD_REQ_REALTIME_BATCH: 31,
  CMD_REQ_TIMESERIES: 32,
  CMD_REQ_TICK: 33,
  CMD_REQ_KLINE: 34,
  CMD_REQ_CAPFLOW: 35,
  CMD_REQ_CAPFLOWNG: 36,
  CMD_REQ_RANK: 37,
  CMD_REQ_OPTION_RANK: 38,
  CMD_REQ_MULTI_RANK: 39,
  CMD_REQ_CHANGE_CHART: 40,
  CMD_REQ_CODELIST: 41,
  CMD_REQ_CODESEARCH: 42,
  CMD_REQ_QUANTITY_PRICE: 43,
  CMD_REQ_NSCAPFLOW: 44,
  /** Its subcommand tells what is asked for. */
  CMD_REQ_VOLATILITY: 45,
  CMD_REQ_SYNCSTOCK: 50,
  CMD_REQ_GET_PORTFOLIO_META: 51,
  CMD_REQ_PORTFOLIO_RESORT_GROUP: 52,
  CMD_REQ_STOCK_ALERT: 53,
  CMD_REQ_GET_USER_ALERTS: 54,
} as const;

export const ConnectStatus = {
  CLOSED: -1,
  IDLE: 0,
  CONNECT_PREPARE: 0,
  TCP_CONNECT_WAITING: 1,
  TCP_CONNECTED: 2,
  HANDSHAKE_WATTING: 3,
  CONNECTED: 4,
} as const;

export const QuoteResult = {
  RET_SUCC: 0,
  RET_TIMEOUT: 1,
  RET_SNOWERR: 2,
  RET_NETERR: 3,
  RET_SYSBUSYERR: 4,
  RET_DSTCMDERR: 5,
  RET_OPSTATUS: 6,
  RET_NOLOGIN: 7,
  RET_PARAERR: 8,
  RET_SESSIONERR: 9,
  RET_NOSESSION: 10,
  RET_AESENCERR: 11,
  RET_CTRL_LIMIT: 12,
  RET_CTRL_BLACK_WHITE: 13,
  RET_DSTSUBCMDERR: 16,
  RET_CTRL_BLACK_IP: 17,
  RET_CTRL_BLACK_MAC: 18,
  RET_ACCESS_TOO_FAST: 19,
} as const;

export const QuoteDefaults = {
  TIMEOUT: 3000,
  HEARBEAT_INTERVAL: 30000,
  LOST_HEARBEAT_COUNT: 2,
  ACCESS_PORTO_V1: 20190619,
} as const;

interface Messages {
  request: string;
  answer?: string;
}

/** The messages of each request: what is sent, and what answers it. */
export const quoteMessages: Readonly<Record<number, Messages>> = {
  [QuoteCommand.CMD_CONN_AUTH]: { request: 'AuthReq', answer: 'AuthRes' },
  [QuoteCommand.CMD_PUSH_SUB]: { request: 'Sub' },
  [QuoteCommand.CMD_PUSH_UNSUB]: { request: 'UnSub' },
  [QuoteCommand.CMD_REQ_REALTIME]: { request: 'RTReq', answer: 'RTRes' },
  [QuoteCommand.CMD_REQ_REALTIME_BATCH]: { request: 'RTBatchReq', answer: 'RTBatchRes' },
  [QuoteCommand.CMD_REQ_TIMESERIES]: { request: 'TSReq', answer: 'TSRes' },
  [QuoteCommand.CMD_REQ_TICK]: { request: 'TickReq', answer: 'TickRes' },
  [QuoteCommand.CMD_REQ_KLINE]: { request: 'KLineReq', answer: 'KLineRes' },
  [QuoteCommand.CMD_REQ_CAPFLOW]: { request: 'CapFlowReq', answer: 'CapFlowRes' },
  [QuoteCommand.CMD_REQ_CAPFLOWNG]: { request: 'CapFlowNgReq', answer: 'CapFlowNgRes' },
  [QuoteCommand.CMD_REQ_RANK]: { request: 'RankReq', answer: 'RankRes' },
  [QuoteCommand.CMD_REQ_OPTION_RANK]: { request: 'OptRankReq', answer: 'RankRes' },
  [QuoteCommand.CMD_REQ_MULTI_RANK]: { request: 'MultipleRankReq', answer: 'MultipleRankRes' },
  [QuoteCommand.CMD_REQ_CHANGE_CHART]: { request: 'ChangeChartReq', answer: 'ChangeChartRes' },
  [QuoteCommand.CMD_REQ_CODELIST]: { request: 'CodeListReq', answer: 'CodeListRes' },
  [QuoteCommand.CMD_REQ_CODESEARCH]: { request: 'CodeSearchReq', answer: 'CodeSearchRes' },
  [QuoteCommand.CMD_REQ_QUANTITY_PRICE]: { request: 'QuantityPriceReq', answer: 'QuantityPriceRes' },
  [QuoteCommand.CMD_REQ_NSCAPFLOW]: { request: 'NsCapFlowReq', answer: 'NsCapFlowRes' },
  [QuoteCommand.CMD_REQ_VOLATILITY]: { request: 'MarketVolatilityReq', answer: 'MarketVolatilityRsp' },
  [QuoteCommand.CMD_REQ_SYNCSTOCK]: { request: 'SyncStockReq', answer: 'StockGroup' },
  [QuoteCommand.CMD_REQ_GET_PORTFOLIO_META]: { request: 'PortfolioMetaReq', answer: 'PortfolioMetaRes' },
  [QuoteCommand.CMD_REQ_PORTFOLIO_RESORT_GROUP]: { request: 'ResortGroupReq', answer: 'PortfolioMetaRes' },
  [QuoteCommand.CMD_REQ_STOCK_ALERT]: { request: 'StockAlertReq', answer: 'UserAlertsRes' },
  [QuoteCommand.CMD_REQ_GET_USER_ALERTS]: { request: 'UserAlertsReq', answer: 'UserAlertsRes' },
};

/** Subcommand of `CMD_REQ_VOLATILITY`. */
export const NEW_STOCKS = 3;
const newStocks: Messages = { request: 'MarketNewStocksReq', answer: 'MarketNewStocksRsp' };

/** Of a request or its answer. */
export function messagesOf(command: number, subCommand: number): Messages | undefined {
  const isNewStocks = command === QuoteCommand.CMD_REQ_VOLATILITY && subCommand === NEW_STOCKS;
  return isNewStocks ? newStocks : quoteMessages[command];
}

/** In the access header: the body is compressed, or the answer's may be. */
export const ZIPPED = 1;

/** Between messages and bytes. Protobuf needs Node, so whoever runs elsewhere is handed one. */
export interface QuoteCodec {
  encode(message: string, record: object): Uint8Array;
  /** `flag` is that of the access header. Throws when the bytes are not this message. */
  decode(message: string, bytes: Uint8Array, flag?: number): Record<string, unknown>;
}
