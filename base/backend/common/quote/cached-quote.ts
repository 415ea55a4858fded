import type { Quote } from '../../../core/common/trade/cache';
import { numberOf, type TradeRow, textOf } from '../../../core/common/trade/row';
import type { QuoteRecord } from './quote-record';

/**
 * The last quote of a security as the trade reads it: plain numbers under the names of the firm's own quotes. Live quotes
 * come with a text for each number, and are turned into this by `cachedQuoteOf`, nowhere else.
 */
export interface CachedQuote extends Quote {
  market: string;
  stkcode: string;
  /** The same as `stkcode`. */
  code?: string;
  /** yyyyMMddHHmmss and milliseconds. */
  time?: number;
  openprice?: number;
  highprice?: number;
  lowprice?: number;
  avg?: number;
  volume?: number;
  amount?: number;
  roc?: string;
  /** Of an option's last auction: far from it, trading is interrupted for another one. */
  opt_auctionPrice?: number;
  /** Also prices and volumes of five levels: `buyprice1`, `buyvolume1`, `saleprice1`, `salevolume1` and so on. */
  [field: string]: unknown;
}

const LEVELS = 5;

/** `market` is the trade's letter: Hong Kong shares have two of them, and a live quote tells neither. */
export function cachedQuoteOf(market: string, live: QuoteRecord): CachedQuote {
  const quote: CachedQuote = {
    ...{ market, stkcode: live.code, code: live.code, time: Number(live.time) || undefined },
    ...{ lastprice: live.now.value, openprice: live.openprice.value, closeprice: live.closeprice.value },
    ...{ highprice: live.high.value, lowprice: live.low.value, avgprice: live.avg.value, avg: live.avg.value },
    ...{ volume: live.volume.value, amount: live.amount.value, roc: live.risepercent.display },
    // of the whole book, of which five levels are told
    ...(live.bidsize && live.asksize && { bidsize: live.bidsize.value, asksize: live.asksize.value }),
    ...{ ...factsOf(live), isOld: false },
    ...(live.opt_auctionPrice?.value && { opt_auctionPrice: live.opt_auctionPrice.value }),
  };
  for (let index = 0; index < LEVELS; index++) {
    const level = live.buysales[index];
    quote[`buyprice${index + 1}`] = level?.bid.value ?? 0;
    quote[`buyvolume${index + 1}`] = level?.bidSize.value ?? 0;
    quote[`saleprice${index + 1}`] = level?.ask.value ?? 0;
    quote[`salevolume${index + 1}`] = level?.askSize.value ?? 0;
  }
  return quote;
}

/** What an ordinary quote tells besides its prices. Books of the second level know little or nothing of it. */
export function factsOf(live: QuoteRecord) {
  const { stop, marketstatus, noprofit, weightedVotingRights, maxrisevalue, maxdownvalue } = live;
  return {
    ...{ stop, marketstatus, noprofit, weightedVotingRights },
    // not every quote brings the day's limits
    ...(maxrisevalue && { maxrisevalue }),
    ...(maxdownvalue && { maxdownvalue }),
  };
}

/** The firm's own quotes tell the day and the time of the day by themselves. */
export function withTime<Row extends TradeRow>(quote: Row): Row {
  if (quote['time']) return quote;
  const time = Number(`${textOf(quote['busidate'])}${textOf(quote['updatetime']).padStart(6, '0')}000`);
  return Object.assign(quote, { time });
}

/** A quote's time in milliseconds since 1970, to tell how far two are apart. */
export function momentOf(time: unknown): number {
  const [, year, month, day, hour, minute, second, ms] =
    /^(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)(\d\d)(\d{3})$/.exec(String(numberOf(time))) ?? [];
  return year ? Date.UTC(+year, +month! - 1, +day!, +hour!, +minute!, +second!, +ms!) : 0;
}
