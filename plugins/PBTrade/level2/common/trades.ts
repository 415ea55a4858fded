import type { Bases, Level2Trade } from '@ob/trade';
import { plainPrice, plainVolume, textOf } from '@ob/trade';

export interface PlainTrade {
  readonly no: number | string;
  /** HH:mm:ss, or '' */
  readonly time: string;
  readonly price: number;
  readonly volume: number;
  /** Who wanted it: buyer, seller, or nobody knows. */
  readonly side: Level2Trade['TradeBSFlag'];
}

/** The latest ones in yuan and shares, the oldest first. */
export function plainTrades({ data, ...bases }: Bases & { data: readonly Level2Trade[] }): PlainTrade[] {
  return data.map((trade) => ({
    no: trade.no,
    time: trade.TransactTimeShort || timeOf(textOf(trade.TransactTime)),
    price: plainPrice(trade.TradePrice, bases) ?? 0,
    volume: plainVolume(trade.TradeQty, bases) ?? 0,
    side: trade.TradeBSFlag,
  }));
}

/** Of a date with its time, or of a time of day with or without milliseconds: 93000 and 93000000 are half past nine. */
function timeOf(digits: string): string {
  if (!/^\d+$/.test(digits)) return '';
  const clock = digits.length >= 14 ? digits.slice(8, 14) : digits.padStart(digits.length > 6 ? 9 : 6, '0').slice(0, 6);
  return clock.replace(/(..)(..)(..)/, '$1:$2:$3');
}
