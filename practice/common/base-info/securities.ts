/*
 * Turns securities into tables for terminals, one kind of table each for stocks, futures, bonds
 * and options. Each kind is a record of columns, where the key is the field's name and the
 * function works out its value from one security. `table` runs such a record over the list and
 * gives the names once, with the rows as bare arrays in the same order. The tables don't filter:
 * callers choose the securities first, for which `isStock`, `isOtcFund` and `isOption` serve.
 * `bondInfoRow` reuses the bond columns for a single row with named fields and adds what depends
 * on today.
 */
import { daysBetween, shiftDay } from '../../../base/core/common/calendar';
import type { Dataset } from '../../../base/core/common/dataset';
import { formatDate } from '../../../base/core/common/date';
import { buildStkid, isFtMarket } from '../../../base/core/common/trade/markets';
import type { TradeRow } from '../../../base/core/common/trade/row';
import {
  isBondStkType,
  isHKMarket,
  isReitsStkType,
  isStockOptionStkType,
} from '../../../base/core/common/trade/security-kinds';
import {
  HK_STKTYPE,
  limitPriceFlag,
  marketType,
  netpriceflag,
  StockOptionDirection,
  StockTradeType,
  stock_info_stopFlag,
  tradeNum,
} from '../../../base/core/common/vocabulary/codes';
import { optionColumns } from '../bonds/put-options';
import {
  exchangeRateChangeOf,
  exchangeRateOf,
  interestOf,
  isQuotedClean,
  platformMarksOf,
  ratingOf,
  settleTypeOf,
  termsOf,
  valuationOf,
  YEAR,
} from '../bonds/terms';
import { optionPeriodOf } from '../corporate-actions';
import { ISSUE_PRICE, offerOf } from '../funds';
import { allotments, optionMargin, type Security, underlyings } from '../securities';

// Securities as terminals load them. Values are texts, as the firm's data base gives them.

type Columns = Readonly<Record<string, (security: Security) => unknown>>;

/** The largest order at a limit. */
function largestOf({ market, stktype }: Security): number {
  // Hong Kong is asked first, so its limit holds there whatever the type. The split between
  // Shenzhen and the rest matters for REITs only.
  if (isHKMarket(market)) return tradeNum.hkMax;
  if (!isReitsStkType(stktype)) return tradeNum.normalMax;
  return market === marketType.sz ? tradeNum.reitsSZMax : tradeNum.reitsSHMax;
}

/**
 * The order of the entries is the order of the columns in the table. A field can be added in one
 * place, since names and values are both read from here.
 */
const stocks: Columns = {
  market: ({ market }) => market,
  stkcode: ({ code }) => code,
  stkname: ({ name }) => name,
  spellid: ({ spell }) => spell,
  stktype: ({ stktype }) => stktype,
  stkblock: ({ block }) => block,
  // `includes` compares objects, so a security must be the very one in `allotments`; a copy with
  // the same code wouldn't be found. Allotments are asked before the offer, and `fixprice` below
  // keeps the same order, so the two columns agree.
  trdid: (security) =>
    allotments.includes(security)
      ? StockTradeType.JK
      : offerOf(security).isIssued
        ? StockTradeType.ZCJY
        : StockTradeType.ETFSS,
  stopflag: ({ isSuspended }) => (isSuspended ? stock_info_stopFlag.stop : stock_info_stopFlag.normal),
  stkstatus: () => '0',
  buyunit: ({ unit }) => String(unit),
  saleunit: () => '1',
  minbuyqty: ({ minimum }) => String(minimum),
  maxqty: (security) => String(largestOf(security)),
  mktpricemaxqty: () => '500000',
  priceunit: ({ tick }) => String(tick),
  ticketprice: ({ stktype }) => (isBondStkType(stktype) ? '100' : '1'),
  closeprice: ({ close }) => String(close),
  // A `limit` of 0 counts as no limit, just as a missing one does.
  limitpriceflag: ({ limit }) => (limit ? limitPriceFlag.ZDFD : limitPriceFlag.WXZ),
  money_type: ({ market }) => (isHKMarket(market) ? '2' : '0'),
  substktype: () => '',
  hs_stktype: ({ stktype }) => stktype,
  hk_stktype: ({ market }) => (isHKMarket(market) ? HK_STKTYPE.EQTY : ''),
  chaneltype: () => '',
  tradeunit: ({ multiplier }) => String(multiplier),
  linkstkid: () => '',
  // Filled only for a security that stands for another, with that other one's code at the same
  // market.
  frzstkid: ({ market, standsFor }) => (standsFor ? buildStkid(market, standsFor) : ''),
  // The one price at which something can be subscribed to: the close for an allotment,
  // `ISSUE_PRICE` for a fund still being issued, and '' for what simply trades.
  fixprice: (security) =>
    allotments.includes(security) ? String(security.close) : offerOf(security).isIssued ? '' : String(ISSUE_PRICE),
};

/**
 * Defined by what it leaves out, futures and stock options, so bonds and Hong Kong shares pass as
 * well.
 */
export const isStock = ({ market, stktype }: Security) => !isFtMarket(market) && !isStockOptionStkType(stktype);
export const isOtcFund = ({ market }: Security) => market === marketType.CW;

export function stockTable(securities: readonly Security[]): Dataset {
  return table(securities, stocks);
}

const futures: Columns = {
  market: ({ market }) => market,
  stkcode: ({ code }) => code,
  stkid: ({ code }) => code,
  stkname: ({ name }) => name,
  spellid: ({ spell }) => spell,
  stktype: ({ stktype }) => stktype,
  // Cuts the digits at the end, the delivery month: 'IF2406' becomes 'IF'. Digits elsewhere in the
  // code would stay.
  productid: ({ code }) => code.replace(/\d+$/, ''),
  convertunit: ({ multiplier }) => String(multiplier),
  priceunit: ({ tick }) => String(tick),
  expiredate: ({ contract }) => contract?.expires,
  buyunit: () => '1',
  saleunit: () => '1',
  minbuyqty: () => '1',
  trdid: () => '0',
  stopflag: () => stock_info_stopFlag.normal,
};

export function futuresTable(securities: readonly Security[]): Dataset {
  return table(securities, futures);
}

/**
 * Used twice: as a table by `bondTable` and as named fields by `bondInfoRow`, so a column added
 * here shows up in both. The functions read constants declared further down, which works because
 * they run only after the module has loaded.
 */
const bonds: Columns = {
  market: ({ market }) => market,
  stkcode: ({ code }) => code,
  stkname: ({ name }) => name,
  stkid: ({ market, code }) => buildStkid(market, code),
  stktype: ({ stktype }) => stktype,
  // This and the next column hang on the same question, so a bond quoted clean has a fixed rate
  // and a net price, and the others a rising rate and a full price.
  bondtype: (security) => (isQuotedClean(security) ? FIXED_RATE : RISING_RATE),
  netpriceflag: (security) => (isQuotedClean(security) ? netpriceflag.netprice : netpriceflag.fullprice),
  nextbondintr: (security) => interestOf(security).toFixed(8),
  yearrate: (security) => termsOf(security).rate.toFixed(2),
  basicrate: () => '0.02',
  payinteval: () => '1',
  leftterm: (security) => String(termsOf(security).left),
  settletype: settleTypeOf,
  mixedtype: platformMarksOf,
  tradeplatform: (security) => (platformMarksOf(security).length > 2 ? '3' : '2'),
  // `??` replaces only a missing price, so a price of 0 would be kept here, while `bondInfoRow`
  // gives such a price no period.
  operationprice: (security) => optionColumns(security).put ?? '',
  changeprice: (security) => optionColumns(security).change ?? '',
  appraise: ratingOf,
  // Made of the third and fourth characters of the bond's name: '明溪发债' would give '发债评级'.
  appraiseorg: ({ name }) => `${name.slice(2, 4)}评级`,
  // Blank in the table; `bondInfoRow` puts the months in its place.
  existlimit: () => '',
  marketdate: () => LISTED,
  exchrate: (security) => exchangeRateOf(security).toFixed(4),
  lastexchrate: (security) => exchangeRateChangeOf(security).last.toFixed(4),
  changetype: (security) => exchangeRateChangeOf(security).trend,
  // The same full price as in `b_anal_fullprice_cnbd` below. All three valuation columns are ''
  // when the bond has no valuation.
  dirtyprice: (security) => valuationOf(security)?.full ?? '',
  b_anal_netprice_cnbd: (security) => valuationOf(security)?.net ?? '',
  b_anal_fullprice_cnbd: (security) => valuationOf(security)?.full ?? '',
};

/**
 * One listing day for all bonds. It is shown as `marketdate` and is also where `existlimit` starts
 * to count, so both move with it.
 */
const LISTED = '20220115';
const FIXED_RATE = '2';
const RISING_RATE = '5';

export function bondTable(securities: readonly Security[]): Dataset {
  return table(securities, bonds);
}

/** What a report tells of one: all that, and its days. */
export function bondInfoRow(security: Security, now: number): TradeRow {
  // Days from today, as YYYYMMDD; a negative distance lies in the past.
  const dayAt = (distance: number) => shiftDay(formatDate('yyyyMMdd', new Date(now)), distance);
  const { put, change } = optionColumns(security);
  const enddate = dayAt(termsOf(security).left);
  const period = optionPeriodOf(now);
  // Both rights share one period. Without a price, or with 0, begin and end are '0', which is not
  // a day.
  const during = (price: number | undefined) => (price ? [period.begindate, period.enddate] : ['0', '0']);
  const [operbegdate, operenddate] = during(put);
  const [changebegindate, changeenddate] = during(change);
  // The columns come first, since later fields replace earlier ones: moved to the end, they would
  // blank `existlimit` again. That field is the life in months, from listing to end; were `YEAR`
  // 365, 1095 days would give 36. `operationtype` is '1,3' with both rights, '3' with the change
  // alone and '' with none.
  return {
    ...Object.fromEntries(Object.entries(bonds).map(([field, value]) => [field, value(security)])),
    ...{ enddate, existlimit: Math.round((daysBetween(LISTED, enddate) * 12) / YEAR) },
    changedate: exchangeRateChangeOf(security).trend === '0' ? '0' : dayAt(-9),
    // what its holders and its issuer may do
    operationtype: [put && '1', change && '3'].filter(Boolean).join(),
    ...{ operbegdate, operenddate, changebegindate, changeenddate },
  };
}

export const isOption = ({ stktype }: Security) => isStockOptionStkType(stktype);

/**
 * These columns expect a `contract`. Without one the strike would become the text 'undefined', so
 * choose the securities with `isOption` first.
 */
const options: Columns = {
  market: ({ market }) => market,
  stkcode: ({ code }) => code,
  stkname: ({ name }) => name,
  stktype: ({ stktype }) => stktype,
  callorput: ({ contract }) => (contract?.isCall ? StockOptionDirection.call : StockOptionDirection.put),
  exerciseprice: ({ contract }) => String(contract?.strike),
  exercisedate: ({ contract }) => contract?.expires,
  multiplierunit: ({ multiplier }) => String(multiplier),
  marginunit: (security) => optionMargin(security).toFixed(2),
  // The underlying is found by market alone, so all options of one market share it. The cast hides
  // that a market not listed in `underlyings` would give `undefined`.
  securityid: ({ market }) => buildStkid(market, underlyings[market] as string),
  minqty: () => '1',
  maxqty: () => '50',
  mktpriceminqty: () => '1',
  mktpricemaxqty: () => '10',
};

export function optionTable(securities: readonly Security[]): Dataset {
  return table(securities, options);
}

/**
 * `Object.keys` and `Object.values` list a record in the same order, which is what ties a cell to
 * its name. An empty list still gives all the keys, with `rownum` 0.
 */
function table(securities: readonly Security[], columns: Columns): Dataset {
  const keys = Object.keys(columns);
  const values = Object.values(columns);
  const rows = securities.map((security) => values.map((value) => value(security)));
  return { keys, rows, colnum: keys.length, rownum: rows.length };
}
