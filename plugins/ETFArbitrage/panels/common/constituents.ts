import {
  add,
  type CachedQuote,
  Deci,
  div,
  floatedPrice,
  followedPrice,
  type HoldCache,
  isHKMarket,
  isSuspended,
  lastPrice,
  leastSale,
  mul,
  numberOf,
  replaceflagConst,
  type Stock,
  sub,
  type TradeRow,
  textOf,
  toFixed,
  withinLimits,
} from '@ob/trade';

// What one constituent of an ETF means for its panel: at what price and how much of it is bought or sold for the basket, and
// what is paid in money instead.

/** What the user has set in a panel. Numbers are texts, as they were typed. */
export interface PanelSettings {
  /** In creation units. */
  readonly count: string;
  readonly isSellByAvailableCount: boolean;
  readonly isNoBuyOnLimitDown: boolean;
  readonly isNoSellOnLimitUp: boolean;
  /** What the account has isn't bought. */
  readonly isUseInventory: boolean;
  readonly isUsePriceLimit: boolean;
  /** By how many percent a price may differ from the last one. */
  readonly priceRange: string;
  readonly buyType: string;
  /** In the security's own currency. */
  readonly buyFloat: string;
  readonly sellType: string;
  readonly sellFloat: string;
}

/** Of one constituent, besides those of its panel. */
export interface ConstituentSetting {
  readonly lockBuy?: boolean;
  readonly lockSell?: boolean;
  readonly buyType?: string;
  readonly sellType?: string;
}

export interface Held {
  /** Can be given for the ETF. */
  readonly enable_amount: number;
  readonly enable_sell: number;
}

export interface ConstituentKnowledge {
  readonly stock: Stock | undefined;
  readonly quote: CachedQuote | undefined;
  readonly held: Held | undefined;
  readonly setting: ConstituentSetting;
  /** Yuan for one unit of its currency; 0 while nobody knows. */
  readonly rate: number;
}

export type ConstituentState = '涨停' | '跌停' | '停牌' | '无行情' | '';

export interface ConstituentRow extends TradeRow {
  /** Market and code joined by ":". */
  readonly kid: string;
  readonly market: string;
  readonly stkcode: string;
  readonly stkname: string;
  readonly replaceflag: string;
  readonly state: ConstituentState;
  readonly lastprice: number;
  /** Of the day, as a fraction. */
  readonly range: number;
  readonly buyType: string;
  readonly sellType: string;
  readonly lockBuy: boolean;
  readonly lockSell: boolean;
  /** 0 while there is none. */
  readonly buyPrice: number;
  readonly sellPrice: number;
  readonly buyAmount: number;
  readonly sellAmount: number;
  /** In yuan. */
  readonly buyMoney: number;
  readonly sellMoney: number;
  /** What all of it is worth that the ETF asks for. */
  readonly sampleMarketValue: number;
  readonly mustReplaceAmount: number;
  readonly replaceAmount: number;
  /** What the account has of it. */
  readonly reservedAmount: number;
}

const { BanCashRepl, AllowCashRepl } = replaceflagConst;
const delivered = new Set<string>([BanCashRepl, AllowCashRepl]);
const UNIT = 100;
const DECIMALS = 2;

export function constituentRow(
  constituent: TradeRow,
  settings: PanelSettings,
  { stock, quote, held, setting, rate }: ConstituentKnowledge,
): ConstituentRow {
  const [market, stkcode] = [textOf(constituent['market']), textOf(constituent['stkcode'])];
  const replaceflag = textOf(constituent['replaceflag']);
  const count = Math.max(0, numberOf(settings.count) || 0);
  const needed = mul(numberOf(constituent['amount']) || 0, count);
  const isPaid = !delivered.has(replaceflag);
  const last = quote ? lastPrice(quote) : 0;
  const state = stateOf(quote, last);
  const isTraded = !isPaid && state !== '停牌' && needed > 0;
  const [buyType, sellType] = [setting.buyType ?? settings.buyType, setting.sellType ?? settings.sellType];
  const priceOf = (type: string, float: string, isBuy: boolean) =>
    quote && last ? pricedAt(quote, { type, float, isBuy, last, decimals: stock?.precision ?? DECIMALS }, settings) : 0;
  const [buyPrice, sellPrice] = [
    priceOf(buyType, settings.buyFloat, true),
    priceOf(sellType, settings.sellFloat, false),
  ];

  const isBought = isTraded && !setting.lockBuy && !(settings.isNoBuyOnLimitDown && state === '跌停');
  const isSold = isTraded && !setting.lockSell && !(settings.isNoSellOnLimitUp && state === '涨停');
  const missing = settings.isUseInventory ? Math.max(0, sub(needed, held?.enable_amount ?? 0)) : needed;
  const buyAmount = isBought ? wholeLots(missing, stock) : 0;
  const sellable = held?.enable_sell ?? 0;
  const wanted = settings.isSellByAvailableCount ? Math.min(needed, sellable) : needed;
  const sellAmount = isSold ? enoughToSell(wanted, sellable, stock) : 0;
  const yuan = (price: number, qty: number) => new Deci(mul(price, qty, rate)).round(2).toNumber();
  const replaced = isPaid ? paidFor(constituent, last, rate, count) : 0;
  return {
    ...{ kid: `${market}:${stkcode}`, market, stkcode, replaceflag, state, lastprice: last },
    stkname: textOf(constituent['stkname'] || stock?.stkname),
    range: last && quote?.closeprice && state !== '停牌' ? div(sub(last, quote.closeprice), quote.closeprice) : 0,
    ...{ buyType, sellType, lockBuy: setting.lockBuy ?? false, lockSell: setting.lockSell ?? false },
    ...{ buyPrice, sellPrice, buyAmount, sellAmount },
    ...{ buyMoney: yuan(buyPrice, buyAmount), sellMoney: yuan(sellPrice, sellAmount) },
    sampleMarketValue: yuan(last, needed),
    ...{ mustReplaceAmount: replaced, replaceAmount: replaced },
    reservedAmount: held?.enable_amount ?? 0,
  };
}

function stateOf(quote: CachedQuote | undefined, last: number): ConstituentState {
  if (isSuspended(quote)) return '停牌';
  if (!quote || !last) return '无行情';
  const [highest, lowest] = [numberOf(quote.maxrisevalue) || 0, numberOf(quote.maxdownvalue) || 0];
  return highest && last >= highest ? '涨停' : lowest && last <= lowest ? '跌停' : '';
}

interface Wanted {
  readonly type: string;
  readonly float: string;
  readonly isBuy: boolean;
  readonly last: number;
  readonly decimals: number;
}

/** In whole ticks. Within the day's limits, and not further from the last price than the user allows. */
function pricedAt(quote: CachedQuote, wanted: Wanted, { isUsePriceLimit, priceRange }: PanelSettings): number {
  const { type, float, isBuy, last, decimals } = wanted;
  const asked = add(followedPrice(quote, type, isBuy), numberOf(float) || 0);
  const furthest = Number(floatedPrice(quote, last, isBuy ? priceRange : -(numberOf(priceRange) || 0), decimals));
  const kept = !isUsePriceLimit ? asked : isBuy ? Math.min(asked, furthest) : Math.max(asked, furthest);
  return Math.max(0, Number(toFixed(withinLimits(quote, kept), decimals)));
}

/** Exchanges sell whole lots only: what is over stays in the account. */
function wholeLots(qty: number, stock: Stock | undefined): number {
  if (qty <= 0) return 0;
  const unit = stock?.isSTI() ? 1 : numberOf(stock?.buyunit) || UNIT;
  return Math.max(stock?.minbuyqty ?? 0, Math.ceil(div(qty, unit)) * unit);
}

/** No less than the exchange takes: what had to be bought beyond the basket is sold with it. */
function enoughToSell(qty: number, sellable: number, stock: Stock | undefined): number {
  return qty > 0 && qty < sellable ? Math.max(qty, Math.min(sellable, leastSale(stock))) : qty;
}

/** The issuer says how much, or by what part more than the price. */
function paidFor(constituent: TradeRow, last: number, rate: number, count: number): number {
  const told = mul(numberOf(constituent['applyreplaceamt']) || 0, count);
  if (told) return told;
  const premium = add(1, numberOf(constituent['overpricerate']) || 0);
  return new Deci(mul(last, numberOf(constituent['amount']) || 0, count, rate, premium)).round(2).toNumber();
}

export interface PanelData {
  readonly buyMoney: number;
  readonly buyCount: number;
  readonly sellMoney: number;
  readonly sellCount: number;
  readonly limitUpMarketValue: number;
  readonly limitDownMarketValue: number;
  readonly stopMarketValue: number;
  readonly replaceMarketValue: number;
}

/** The figures of a whole basket. */
export function panelDataOf(rows: readonly ConstituentRow[]): PanelData {
  const total = (of: 'buyMoney' | 'sellMoney' | 'sampleMarketValue' | 'mustReplaceAmount', some = rows) =>
    some.length ? add(0, ...some.map((row) => row[of])) : 0;
  const [bought, sold] = [
    rows.filter(({ buyAmount }) => buyAmount > 0),
    rows.filter(({ sellAmount }) => sellAmount > 0),
  ];
  const worth = (state: ConstituentState) =>
    total(
      'sampleMarketValue',
      rows.filter((row) => row.state === state),
    );
  return {
    ...{ buyMoney: total('buyMoney', bought), buyCount: bought.length },
    ...{ sellMoney: total('sellMoney', sold), sellCount: sold.length },
    ...{ limitUpMarketValue: worth('涨停'), limitDownMarketValue: worth('跌停'), stopMarketValue: worth('停牌') },
    replaceMarketValue: total(
      'mustReplaceAmount',
      rows.filter(({ mustReplaceAmount }) => mustReplaceAmount > 0),
    ),
  };
}

export const rateOf = (cache: Pick<HoldCache, 'getHKExchangeRate'>, market: string): number =>
  isHKMarket(market) ? cache.getHKExchangeRate(market).mid : 1;
