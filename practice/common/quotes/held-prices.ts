import { TickDirection } from '../../../base/schema/common/quote/enums';
import type { QuoteDetail } from '../../../base/schema/common/quote/records';
import type { Prices } from '../prices';
import type { Listed } from './listing';
import { raw, timeText } from './raw-values';
import { noise, startOfDay } from './trading-day';

// When the exchange in Hong Kong lets prices move between two others only: in its closing auction from 16:00 to 16:10,
// and for five minutes after a price has moved fast. Practice prices never do, so each hour some securities are chosen.

const MINUTE = 60_000;
const CLOSING = 16 * 60 * MINUTE;
const AUCTION = 10 * MINUTE;
const HELD = 5 * MINUTE;
const HOUR = 60 * MINUTE;

export function heldPrices(one: Listed, prices: Prices, now: number): Partial<QuoteDetail> {
  const { security } = one;
  const around = (time: number, part: number) => {
    const price = prices.last(security, time);
    return {
      refPrice: raw(price, one),
      lowerPrice: raw(price * (1 - part), one),
      upperPrice: raw(price * (1 + part), one),
    };
  };
  const closing = startOfDay(now) + CLOSING;
  if (now >= closing && now < closing + AUCTION) {
    const share = noise(`${security.code}cas`);
    const imbDirection = share > 0.5 ? TickDirection.TD_BID : TickDirection.TD_ASK;
    return { cas: { ...around(closing, 0.05), imbDirection, imbVolume: Math.round(share * 500) * 100 } };
  }
  const begin = Math.floor(now / HOUR) * HOUR;
  if (now >= begin + HELD || noise(security.code + begin) < 0.9) return {};
  return { vcm: { start: timeText(begin), end: timeText(begin + HELD), ...around(begin - HELD, 0.1) } };
}
