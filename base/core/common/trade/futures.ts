/*
 * Turns futures flags into side and direction, prices instructions from a quote, and works out how
 * many contracts an account can open. A price goes from the choice of the book's side through a
 * lookup in the quote to the limits of the day. A quantity takes contract and margin rate from the
 * cache and divides the money by what one lot costs. An unknown price or limit is 0 rather than an
 * error, and the code tests for it.
 */
import { add, div, mul, type Numeric, toFixed } from '../decimal';
import { processLog } from '../process-log';
import { marketType, PriceMode, PriceType } from '../vocabulary/codes';
import { Constants } from '../vocabulary/constants';
import { PBDicts } from '../vocabulary/pbdicts';
import { bsFlagConst } from '../vocabulary/trade-types';
import type { Account, FuturesMarginRates, Quote, TradeCache } from './cache';
import { calcMinUtil, DEPOSIT_RATE } from './quantities';
import { numberOf, type TradeRow, textOf } from './row';

// Futures: contracts, what their four flags mean, prices and what an account can open.

const { ftBuySellFlag, ftBuySellFlagToCn, ftDirection, ftDirectionToCn, ftHedgeFlag, ftPositionType } = Constants;

/**
 * Holds codes when it comes from getFtBuySellAndDirection, but Chinese words when it comes from
 * getBuySellAndDirection.
 */
export interface BuySellAndDirection {
  buysell: string;
  direction: string;
}

const flagMeanings: Readonly<Record<string, BuySellAndDirection>> = {
  [bsFlagConst.MRKC]: { buysell: ftBuySellFlag.Buy, direction: ftDirection.Open },
  [bsFlagConst.MCPC]: { buysell: ftBuySellFlag.Sell, direction: ftDirection.Close },
  [bsFlagConst.MCKC]: { buysell: ftBuySellFlag.Sell, direction: ftDirection.Open },
  [bsFlagConst.MRPC]: { buysell: ftBuySellFlag.Buy, direction: ftDirection.Close },
};

/** A flag that is none of futures counts as buying to open. */
export function getFtBuySellAndDirection(bsflag: string): BuySellAndDirection {
  return flagMeanings[bsflag] ?? flagMeanings[bsFlagConst.MRKC]!;
}

/** The same in words: 买入, 开仓. */
export function getBuySellAndDirection(bsflag: string): BuySellAndDirection {
  const { buysell, direction } = getFtBuySellAndDirection(bsflag);
  return { buysell: ftBuySellFlagToCn[buysell] ?? '', direction: ftDirectionToCn[direction] ?? '' };
}

// Contracts

/** How many decimals the prices of a contract have. */
export function precisionOf(priceunit: unknown): number {
  // The value becomes a number before it is matched as text, so trailing zeros don't count:
  // '0.0100' turns into 0.01 and gives 2. A whole number doesn't match and gives 0.
  const [, fraction = ''] = /^\d*\.(\d+)$/.exec(String(numberOf(priceunit))) ?? [];
  return fraction.length;
}

/**
 * Shared by all contracts, so the warning is logged once and not at every read.
 */
let warnedOfDigits = false;

export class FuturesContractInfo {
  readonly name: string;
  readonly stkid: string;
  readonly convertunit: number;
  readonly productid: string;
  readonly expiredate: string;
  readonly priceunit: number;
  readonly precision: number;
  readonly market: string;
  readonly stkcode: string;
  readonly stktype: string;
  readonly stopflag: string;
  readonly trdid: string;
  readonly spellid: string;
  /** Price limits come with quotes, not with the contract. */
  readonly maxrisevalue: number = 0;
  readonly maxdownvalue: number = 0;

  constructor(row: TradeRow) {
    this.stkcode = textOf(row['stkcode']);
    // stkcode has to be set before this, since an empty name or spellid falls back to it.
    this.name = textOf(row['name']) || this.stkcode;
    this.spellid = textOf(row['spellid']) || this.stkcode;
    this.stkid = textOf(row['stkid']);
    this.convertunit = numberOf(row['convertunit']);
    this.productid = textOf(row['productid']);
    this.expiredate = textOf(row['expiredate']);
    this.priceunit = numberOf(row['priceunit']);
    this.precision = precisionOf(row['priceunit']);
    this.market = textOf(row['market']);
    this.stktype = textOf(row['stktype']);
    this.stopflag = textOf(row['stopflag']);
    this.trdid = textOf(row['trdid']);
  }

  get stkname(): string {
    return this.name;
  }

  get digits(): number {
    if (!warnedOfDigits) processLog.warn('期货价格精度，为了命名统一，尽量使用precision');
    warnedOfDigits = true;
    return this.precision;
  }
}

export interface FuturesPositionLimit extends FuturesMarginRates {
  readonly projectid: unknown;
  readonly market: string;
  readonly stkcode: string;
  readonly upd_date: string;
}

export function futuresPositionLimitOf(row: TradeRow): FuturesPositionLimit {
  return {
    projectid: row['projectid'],
    market: textOf(row['market']),
    stkcode: textOf(row['stkcode']),
    upd_date: textOf(row['upd_date']),
    arbi_buy: numberOf(row['arbi_buy']),
    arbi_sell: numberOf(row['arbi_sell']),
    hedge_buy: numberOf(row['hedge_buy']),
    hedge_sell: numberOf(row['hedge_sell']),
    specu_buy: numberOf(row['specu_buy']),
    specu_sell: numberOf(row['specu_sell']),
  };
}

// Prices

/** The price of an instruction: "0.00" at market price, else the price that its type names, within the day's limits. */
export function calcInstrPrice(
  priceMode: string,
  priceType: string,
  quote: Quote,
  price: number | string,
  bsflag: string,
  places = 2,
): number | string {
  if (priceMode === PriceMode.MARKET_PRICE) return '0.00';
  const isNamed = priceMode === PriceMode.LIMIT_PRICE || priceMode === PriceMode.FOLLOW_PRICE;
  // A typed price goes back as it came, neither rounded nor held within the limits, so callers may
  // get a number or a string.
  if (!isNamed || priceType === PriceType.SPECIFY_PRICE) return price;
  const named = getStockPriceByType(quote, sideOfBook(priceType, bsflag), bsflag);
  if (!named) return price;
  // without a quote the limits are 0 and limit nothing
  const lowest = Math.max(named, quote.maxdownvalue ?? 0);
  return toFixed(quote.maxrisevalue ? Math.min(lowest, quote.maxrisevalue) : lowest, places);
}

/** The other side's best price is an ask to a buyer and a bid to a seller. */
function sideOfBook(priceType: string, bsflag: string): string {
  const isOther = priceType === PriceType.MATCH_PRICE_ONE;
  if (!isOther && priceType !== PriceType.OWN_PRICE_ONE) return priceType;
  // Equal values mean the ask: a buyer at the other side (true, true) or a seller at the own side
  // (false, false). The two mixed cases give the bid.
  return isOther === isBuying(bsflag) ? PriceType.PriceTypeSALE1 : PriceType.PriceTypeBUY1;
}

function isBuying(bsflag: string): boolean {
  return bsflag === bsFlagConst.MRKC || bsflag === bsFlagConst.MRPC;
}

/**
 * Returns 0 where the quote lacks the price or the type has no case here. calcInstrPrice relies on
 * this to fall back to the typed price.
 */
export function getStockPriceByType(quote: Quote, priceType: string, bsflag: string): number {
  switch (priceType) {
    case PriceType.LAST_PRICE:
      return quote.lastprice ?? 0;
    case PriceType.AVG_PRICE:
      return quote.avgprice ?? 0;
    case PriceType.RAISE_LIMIT_PRICE:
      return quote.maxrisevalue ?? 0;
    case PriceType.DOWN_LIMIT_PRICE:
      return quote.maxdownvalue ?? 0;
    case PriceType.PriceTypeBUY1:
      // A best price of 0 has to move on to the last price and then to the close, which || does
      // and ?? would not.
      return quote.buyprice1 || quote.lastprice || quote.closeprice || 0;
    case PriceType.PriceTypeSALE1:
      return quote.saleprice1 || quote.lastprice || quote.closeprice || 0;
    case PriceType.PriceTypeOther:
      // Calls itself just once, since both types it can pass have a case of their own above.
      return getStockPriceByType(quote, isBuying(bsflag) ? PriceType.PriceTypeSALE1 : PriceType.PriceTypeBUY1, bsflag);
    default:
      return 0;
  }
}

const marketPriceTypes: Readonly<Record<string, string>> = {
  [marketType.CFFX]: PriceType.FtPriceTypeCFFX1,
  [marketType.DCE]: PriceType.PriceTypeDCE,
  [marketType.ZCE]: PriceType.PriceTypeZCE,
};

/** The price type under which the back end takes a futures order. Each exchange has its own kind of market order. */
export function getPbPriceType(priceMode: string, priceType: string, market: string): string {
  // An exchange without an entry in the table yields undefined here, so the order keeps the type
  // it came with.
  return (priceMode === PriceMode.MARKET_PRICE && marketPriceTypes[market]) || priceType;
}

// Quantities

/** The contracts that money can open at a margin rate. */
export function calcBuyAvlQtyFt(money: Numeric, price: Numeric, unit: Numeric = 1, rate: Numeric = 0.1): number {
  // Keeps zero out of the divisor, and a negative amount from giving a negative count.
  if (![money, price, unit, rate].every((value) => add(value) > 0)) return 0;
  // For example, 500,000 at a price of 4000, a unit of 300 and a rate of 0.1 is 500,000 / 120,000
  // = 4.17, which is cut to 4 whole contracts.
  return calcMinUtil(div(money, mul(price, unit, rate)), 1);
}

export interface FuturesInput {
  market: string;
  stkcode: string;
  hedgeFlag?: string;
  price: Numeric;
  priceMode: string;
}

/**
 * The contracts that an account can still open, and pay the fee of. At market price the highest price of the day is
 * reckoned with.
 */
export function getAvlQty(
  cache: Pick<TradeCache, 'futures' | 'futuresMargin'>,
  input: FuturesInput | undefined,
  asset: Account | undefined,
  direction: string = ftPositionType.Long,
  rate?: number,
): number {
  if (!input || !asset?.detail) return 0;
  const { market, stkcode, hedgeFlag, price, priceMode } = input;
  const contract = cache.futures(market, stkcode);
  // A rate that is handed in wins over the cache, even a 0, which then opens nothing.
  const margin = rate ?? getFtMarginRate(cache, asset.projectid, market, stkcode, hedgeFlag, direction) ?? 0;
  if (!contract || !(margin > 0)) return 0;
  // At market price, a contract whose upper limit is 0 gives 0 contracts, as calcBuyAvlQtyFt
  // refuses a price of 0.
  const reckoned = priceMode === PriceMode.MARKET_PRICE ? contract.maxrisevalue : price;
  const money = numberOf(asset.detail[PBDicts.FN_T1INSASSETAVL]);
  // Adding the fee rate to the margin rate keeps back the fee of each lot, so money for exactly
  // one lot's margin opens none.
  return calcBuyAvlQtyFt(money, reckoned, contract.convertunit, add(margin, DEPOSIT_RATE));
}

/**
 * Gives 0 when the cache has no rates and undefined when the hedge flag is none of the three;
 * getAvlQty opens nothing in either case. A direction other than long takes the sell rate, and an
 * omitted hedge flag means speculation.
 */
export function getFtMarginRate(
  cache: Pick<TradeCache, 'futuresMargin'>,
  projectid: unknown,
  market: string,
  stkcode: string,
  hedgeFlag: string = ftHedgeFlag.spec,
  direction: string = ftPositionType.Long,
): number | undefined {
  const rates = cache.futuresMargin(projectid, market, stkcode);
  if (!rates) return 0;
  const isLong = direction === ftPositionType.Long;
  if (hedgeFlag === ftHedgeFlag.spec) return isLong ? rates.specu_buy : rates.specu_sell;
  if (hedgeFlag === ftHedgeFlag.hedge) return isLong ? rates.hedge_buy : rates.hedge_sell;
  if (hedgeFlag === ftHedgeFlag.arbi) return isLong ? rates.arbi_buy : rates.arbi_sell;
  return undefined;
}
