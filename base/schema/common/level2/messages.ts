// The words of the servers for books of the second level.

export const CSCmd = {
  ORDER_REQ: 1,
  ORDER_PUDH: 2,
  UNSUBSCRIBE: 3,
  SUBSCRIBE: 4,
  TICK_PUDH: 5,
  AUTH: 101,
} as const;
export const SceneType = { Full: 1, Simple: 2 } as const;
export const SubType = { ST_ORDER: 1, ST_TICK: 2 } as const;

/** What a book's prices and quantities are multiplied with, so that they travel as whole numbers. */
export const level2Bases = { priceBase: 1_000_000, numBase: 100 } as const;

/** Codes of `AuthRsp`. The second one is a login that worked, and tells something besides. */
export const AuthCode = { OK: 0, OK_WITH_NOTICE: 202, WRONG_TIME: 205, REFUSED: 401 } as const;
/** The code of an answer about a security that there isn't. */
export const NO_SUCH_SECURITY = 404;

export interface PkgHeader {
  cmd: number;
  /** An answer has that of its request. */
  seq: number;
}

export interface InstrumentId {
  exchange: number;
  code: string;
}

export interface Level2Error {
  code: number;
  desc: string;
}

export interface Level2AuthReq {
  ver: number;
  account: string;
  mac: string;
  /** Nanoseconds since 1970. */
  timestamp: string;
  sha256: string;
}

export interface AuthRsp {
  error?: Level2Error;
  /** The server's time: 17 digits of a date, or milliseconds since 1970. */
  timestamp: string;
}

export interface SubReq {
  id?: InstrumentId;
  st: number;
  scenc: number;
}

export interface OrderReq extends SubReq {
  size: number;
}

export interface OrderEle {
  price: number;
  /** 0 in an update: nobody stands there any more. */
  volume: number;
}

export interface OrderData {
  /** The best price first. In an update: the levels that have changed, in no order. */
  askOrders: OrderEle[];
  bidOrders: OrderEle[];
  last: number;
  high: number;
  low: number;
  open: number;
  close: number;
  upperLimit: number;
  lowerLimit: number;
  /** Traded today: shares as in the levels, and hundredths of a yuan. */
  volume: number;
  amount: number;
  /** When the book became what it is, in milliseconds since 1970. */
  time: number;
}

/** A whole book, or what has changed in it since the one numbered before. */
export interface OrderPush {
  id?: InstrumentId;
  no: number;
  isUpdate: boolean;
  data?: OrderData;
  error?: Level2Error;
}

export interface TickData {
  no: number;
  time: number;
  price: number;
  volume: number;
  /** A `TickDirection`. */
  direction: number;
}

export interface TickPush {
  id?: InstrumentId;
  /** The oldest first. */
  ticks: TickData[];
}

/** By command: what a terminal sends, and what it gets. */
export const level2Messages: Readonly<Record<number, { request?: string; answer?: string }>> = {
  [CSCmd.AUTH]: { request: 'AuthReq', answer: 'AuthRsp' },
  [CSCmd.ORDER_REQ]: { request: 'OrderReq', answer: 'OrderPush' },
  [CSCmd.ORDER_PUDH]: { answer: 'OrderPush' },
  [CSCmd.TICK_PUDH]: { answer: 'TickPush' },
  [CSCmd.SUBSCRIBE]: { request: 'SubReq', answer: 'SubReq' },
  [CSCmd.UNSUBSCRIBE]: { request: 'SubReq', answer: 'SubReq' },
};

/** What a login signs, with the password in it: it is never sent and never written down. */
export function signedText({ ver, account, mac, timestamp }: Omit<Level2AuthReq, 'sha256'>, password: string): string {
  return `ver:${ver}+account:${account}+mac:${mac}+timestamp:${timestamp}+password:${password}`;
}
