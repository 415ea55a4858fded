import type { TradeRow } from './row';

// What the rules of the trade read from a cache. A function names the readers it needs (`Pick<TradeCache, 'stock'>`), so
// the trading window hands in its cache, a worker its own, and a test an object of one line.

export interface TradeCache {
  asset(projectId: unknown): Account | undefined;
  stock(market: string, stkcode: string): Security | undefined;
  futures(market: string, stkcode: string): FuturesQuote | undefined;
  bond(market: string, stkcode: string): Bond | undefined;
  /**
   * What an order deals with: the holding on the account's main shareholder card, or on the one that is named. Without a
   * scheme it is the whole, of which schemes have parts.
   */
  holding(projectId: unknown, market: string, stkcode: string, part?: HoldingPart): TradeRow | undefined;
  /** An account's margin rates of a futures contract. */
  futuresMargin(projectId: unknown, market: string, stkcode: string): FuturesMarginRates | undefined;
  etf(market: string, stkcode: string, kind?: unknown): EtfBase | undefined;
  /** The last pushed value of an ETF. */
  etfIopv(market: string, stkcode: string): TradeRow | undefined;
  structuredFund(market: string, stkcode: string): { stkcode?: string; mststkcode?: string } | undefined;
  /** The last prices, and the limits of the day. */
  quote(market: string, stkcode: string): Quote | undefined;
  /** Orders meet one another in this market now, not in an auction. */
  isContinuousAuction(market: string): boolean;
  /** The main boards trade as the registration system has it. */
  isRegistration(): boolean;
}

export interface HoldingPart {
  readonly secuid?: string | undefined;
  readonly schemeid?: unknown;
  /** Without: what was bought, where there is any. */
  readonly direction?: string;
}

export interface Account {
  readonly projectid?: unknown;
  readonly fundid?: unknown;
  readonly busiflag?: string;
  /** The counter that keeps it. */
  readonly pathtype?: string;
  /** The account's pushed balances. */
  readonly detail?: TradeRow;
  readonly isFreeze?: unknown;
  /** What the user may do with it. */
  readonly traderight?: unknown;
  isCreditAsset(): boolean;
  /** Not activated yet. */
  isUnavailable?(): boolean;
  /** Who trades for the account on the bond platforms. */
  getTraderInfo?(): TradeRow;
  /** How a credit account's securities count as collateral, and which it may buy or sell on credit. */
  getCollateral?(market: string, stkcode: string): TradeRow | undefined;
  getTargetStock?(market: string, stkcode: string): TradeRow | undefined;
  /** These lists haven't come yet, or not both of them. */
  readonly lacksCreditLists?: boolean;
}

export interface Security {
  readonly market: string;
  readonly stkcode: string;
  readonly stkid?: string;
  /** What is held, where this is only the code that it is ordered under. */
  readonly frzstkid?: string;
  readonly stktype: string;
  readonly trdid?: string;
  readonly buyunit: number;
  readonly saleunit: number;
  readonly minbuyqty: number;
  /** Face value of one unit. */
  readonly ticketprice?: number;
  /** The smallest step of its price, and how many decimals that has. */
  readonly priceunit?: number;
  readonly precision?: number;
  /** The largest quantities of one order, at a limit and at the market's price. */
  readonly maxqty?: unknown;
  readonly mktpricemaxqty?: unknown;
  /** Whether its price has limits. */
  readonly limitpriceflag?: unknown;
  /** A security of the STAR market. */
  isSTI(): boolean;
  isCDR(): boolean;
  isChiNext(): boolean;
  /** In its first five days of trading, which have no price limits. */
  isInIPOFirstFiveDay(): boolean;
}

export interface Bond {
  readonly settletype?: string;
  readonly nextbondintr?: number | string;
  /** Quoted without the interest that has accrued, or with it. */
  readonly netpriceflag?: unknown;
  /** Days that are left of it. */
  readonly leftterm?: unknown;
  /** At which it is put back, and at which it becomes shares. */
  readonly operationprice?: unknown;
  readonly changeprice?: unknown;
  /** What an office values it at, with its interest. */
  readonly dirtyprice?: unknown;
}

/** An option on a fund or a share. */
export interface OptionContract {
  /** "C" or "P" */
  readonly callorput: string;
  /** How many units of the underlying it is for. */
  readonly multiplierunit: number;
  readonly exerciseprice: number;
  /** yyyyMMdd */
  readonly exercisedate?: unknown;
  /** The firm's margin for one that was sold. */
  readonly marginunit?: unknown;
  /** The underlying, as 510050SS. */
  readonly securityid?: unknown;
}

/** Yuan for one unit of another currency. */
export interface ExchangeRate {
  /** Who sells securities gets it, */
  readonly buy: number;
  /** and who buys pays this. */
  readonly sale: number;
  readonly mid: number;
}

export interface FuturesQuote {
  readonly convertunit: number;
  readonly maxrisevalue: number;
  readonly precision?: number;
}

/** Rates of speculation, hedging and arbitrage, for either side. */
export interface FuturesMarginRates {
  readonly specu_buy: number;
  readonly specu_sell: number;
  readonly hedge_buy: number;
  readonly hedge_sell: number;
  readonly arbi_buy: number;
  readonly arbi_sell: number;
}

export interface EtfBase {
  readonly iopv?: number | string;
  readonly tradeunit?: number | string;
}

export interface Quote {
  readonly lastprice?: number;
  readonly avgprice?: number;
  readonly closeprice?: number;
  readonly maxrisevalue?: number;
  readonly maxdownvalue?: number;
  readonly buyprice1?: number;
  readonly saleprice1?: number;
  /** Suspended. */
  readonly stop?: unknown;
  /** No prices come at the moment: this one may be old, and whoever shows it or checks by it says so. */
  readonly isOld?: boolean;
}
