import type { Disposable } from '../../../core/common/lifecycle';

// What whoever shows books, or trades from them, needs to know of the second level's sources.

/** "plus" is the firm's own cloud, "ama" the market-data feed of the exchanges. */
export type Level2Source = 'plus' | 'ama';

export interface Level2SubRequest {
  code: string;
  /** "sz" or "sh"; the trade's letters will do, too. */
  market: string;
  /** Without "order" and "snapshot" trades come, too. Nothing counts as "all". */
  type?: 'all' | 'order' | 'snapshot' | 'tick_snapshot' | '';
  /** Levels of the book, 10 unless told, and how many trades are kept, 20 unless told. */
  orderSize?: number;
  tickSize?: number;
  /** Least milliseconds between two books, and between two lists of trades. */
  interval?: number;
  tickInterval?: number;
  /** Without one, the settings of the panels choose. */
  sourceType?: Level2Source | (string & {});
}

/** Without `subId` nothing was subscribed. `type` is the source that was chosen. */
export interface Level2SubResult {
  subId: string;
  type: string;
}

/**
 * What becomes of a subscription. With an `errno` other than 0 everything that it told before is old from now on; 0 says
 * that the next book is as it stands at the exchange.
 */
export interface Level2Status {
  errno: number;
  errmsg: string;
}

/** Prices in units of 1 / `priceBase`, quantities in units of 1 / `numBase`. Without bases they are plain. */
export interface Bases {
  priceBase?: number;
  numBase?: number;
}

/** Levels begin with the best one. A price that nobody told is missing, never 0. */
export interface BookBody {
  no?: number | string;
  exchId?: number | string;
  market?: string;
  TradePx?: number;
  HighPx?: number;
  LowPx?: number;
  OpenPx?: number;
  PrevClosePx?: number;
  /** Today's shares, and hundredths of a yuan. */
  TotalVolumeTrade?: number;
  TotalValueTrade?: number;
  /** 0: the security has no such limit. */
  highLimited?: number;
  lowLimited?: number;
  bidPrice?: readonly number[];
  bidOrderQty?: readonly number[];
  offerPrice?: readonly number[];
  offerOrderQty?: readonly number[];
  /** By how much the quantity at a level's price has changed. */
  deltaBidOrderQty?: Readonly<Record<number, number>>;
  deltaOfferOrderQty?: Readonly<Record<number, number>>;
  /** The last price in yuan. */
  price?: number;
  /** Each book has a number of its own: the same number is the same book. */
  _FERecvTime?: { readonly i: number };
  /** When the exchange made it, in milliseconds since 1970. */
  _FETimestamp?: number;
  readonly [more: string]: unknown;
}

export interface Level2BookSnapshot extends Bases {
  body: BookBody;
  _from?: string;
}

export interface Level2Trade {
  no: number | string;
  TradePrice: number;
  TradeQty: number;
  /** Who wanted it: buyer, seller, or nobody knows. */
  TradeBSFlag: 'B' | 'S' | 'N';
  /** HH:mm:ss, or '' when only `TransactTime` tells. */
  TransactTimeShort?: string;
  TransactTime?: number | string;
  _FERecvTime?: { readonly i: number };
  readonly [more: string]: unknown;
}

interface About {
  code: string;
  /** "sz" or "sh". */
  market: string;
  /** Which source it came from. */
  l2Type: string;
  /** The subscription that it is for. */
  msgID: string;
}

export type Level2Message =
  | (About & { type: 'order'; data: Level2BookSnapshot })
  /** The latest trades, oldest first. */
  | (About & Bases & { type: 'tick'; data: readonly Level2Trade[] })
  /** The source has no such security. */
  | (About & { type: 'noExist'; data: unknown });

export type OnLevel2Data = (message: Level2Message) => void;
export type OnLevel2Status = (status: Level2Status) => void;

/** The one place where the window subscribes to the second level. A subscription outlives lost lines and new logins. */
export interface Level2Hub {
  /** Waits for the login where there is none. Whoever leaves meanwhile ends the subscription when its id comes. */
  sub(request: Level2SubRequest, onData: OnLevel2Data, onStatus?: OnLevel2Status): Promise<Level2SubResult>;
  /** By its id, or the first one with this callback, also while it waits for its id. False when there was none. */
  unsub(which: string | OnLevel2Data): unknown;
  /** Without a source, of all. */
  unSubAll(source?: string): void;
}

export interface Level2Account {
  readonly userId: string;
  readonly password: string;
}

/** The login to the sources of one screen. */
export interface Level2Login {
  /** Which sources the user has, as the firm's parameters say. */
  readonly status: {
    readonly useAma: boolean;
    readonly usePlus: boolean;
    readonly useMds: boolean;
    readonly hasLoginPlus: boolean;
    readonly hasLoginAma: boolean;
  };
  /** Masked: the real ones never come this far. */
  readonly loginInfo: { readonly ama: Level2Account; readonly plus: Level2Account };
  /** The parameters that tell accounts and servers are there. */
  readonly isInit: boolean;
  readonly hasLogin: boolean;
  readonly isLoading: boolean;
  /** Why there is no login; '' for none. */
  readonly errmsg: string;
  /**
   * One attempt for all who ask meanwhile, with so many tries. True when the user is logged in then. Without a number
   * nobody has asked for it: it isn't made after a logout or a refusal.
   */
  login(tries?: number): Promise<boolean>;
  logout(): Promise<void>;
  onChange(listener: () => void): Disposable;
}
