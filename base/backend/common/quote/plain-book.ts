import type { Bases, BookBody, Level2BookSnapshot } from './level2-sources';

export interface PlainLevel {
  price: number;
  volume: number;
  /** Nothing when it isn't known. */
  change?: number;
}

/** A book in yuan and shares. What nobody told is missing. */
export interface PlainBook {
  /** The same number is the same book. */
  no?: number;
  last?: number;
  high?: number;
  low?: number;
  open?: number;
  close?: number;
  /** 0: the security has no such limit. */
  highest?: number;
  lowest?: number;
  /** Traded today, in shares and yuan. */
  volume?: number;
  amount?: number;
  /** When the exchange made it, in milliseconds since 1970. */
  time?: number;
  /** The best level first. */
  bids: PlainLevel[];
  asks: PlainLevel[];
}

/** The only place where a book's prices and quantities become plain numbers. */
export function plainBook({ body, ...bases }: Level2BookSnapshot): PlainBook {
  const price = (value?: number) => plainPrice(value, bases);
  return {
    no: body._FERecvTime?.i,
    last: body.price ?? price(body.TradePx),
    ...{ high: price(body.HighPx), low: price(body.LowPx), open: price(body.OpenPx), close: price(body.PrevClosePx) },
    ...{ highest: price(body.highLimited), lowest: price(body.lowLimited) },
    volume: plainVolume(body.TotalVolumeTrade, bases),
    amount: body.TotalValueTrade === undefined ? undefined : body.TotalValueTrade / 100,
    time: body._FETimestamp,
    bids: levels(body.bidPrice, body.bidOrderQty, body.deltaBidOrderQty, bases),
    asks: levels(body.offerPrice, body.offerOrderQty, body.deltaOfferOrderQty, bases),
  };
}

export function plainPrice(value: number | undefined, { priceBase }: Bases): number | undefined {
  return value === undefined ? undefined : value / (priceBase || 1);
}

export function plainVolume(value: number | undefined, { numBase }: Bases): number | undefined {
  return value === undefined ? undefined : value / (numBase || 1);
}

function levels(
  prices: readonly number[] = [],
  volumes: readonly number[] = [],
  changes: BookBody['deltaBidOrderQty'] = {},
  bases: Bases,
): PlainLevel[] {
  return prices.map((price, level) => ({
    price: plainPrice(price, bases) ?? 0,
    volume: plainVolume(volumes[level], bases) ?? 0,
    change: plainVolume(changes[level], bases),
  }));
}
