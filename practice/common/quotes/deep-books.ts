import type { Clock } from '../../../base/core/common/clock';
import { parseDate } from '../../../base/core/common/date';
import { level2Bases, type OrderData, type OrderEle, type TickData } from '../../../base/schema/common/level2/messages';
import type { Prices } from '../prices';
import { toTick } from '../securities';
import type { Listed } from './listing';
import type { MarketData } from './market-data';
import { startOfDay } from './trading-day';

const { priceBase, numBase } = level2Bases;
const LEVELS = 10;
/** How often something may have been traded, as for the ordinary quotes. */
const TICK = 3000;

/** A book and its number, which counts the changes of this security's book. */
export interface NumberedBook {
  no: number;
  data: OrderData;
  /** What has changed since the number before; nothing for the first one. */
  update?: OrderData;
}

/** Books of ten levels. Their first five are those of the ordinary quotes, at the prices at which orders are matched. */
export class DeepBooks {
  private readonly books = new Map<Listed, NumberedBook>();

  constructor(
    private readonly clock: Pick<Clock, 'now'>,
    private readonly market: MarketData,
    private readonly prices: Prices,
  ) {}

  /** As it was when somebody looked last. */
  get(one: Listed): NumberedBook {
    return this.books.get(one) ?? this.look(one);
  }

  /** As it is now. It has another number when anything has changed. */
  look(one: Listed): NumberedBook {
    const before = this.books.get(one);
    const data = this.make(one);
    let book: NumberedBook = { no: 1, data };
    if (before) {
      const changed = {
        askOrders: changesOf(before.data.askOrders, data.askOrders),
        bidOrders: changesOf(before.data.bidOrders, data.bidOrders),
      };
      if (!changed.askOrders.length && !changed.bidOrders.length && before.data.last === data.last) return before;
      book = { no: before.no + 1, data, update: { ...data, ...changed } };
    }
    this.books.set(one, book);
    return book;
  }

  /** The latest trades, the oldest first. A trade has the same number for everybody. */
  trades(one: Listed, count: number): TickData[] {
    const factor = priceBase / 10 ** one.priceBase;
    return this.market
      .ticks(one, 0, count)
      .map(({ time, price, volume, direction }) => {
        const moment = parseDate(time)?.getTime() ?? 0;
        const no = Math.round((moment - startOfDay(moment)) / TICK);
        return { no, time: moment, price: price * factor, volume: volume * numBase, direction };
      })
      .reverse();
  }

  private make(one: Listed): OrderData {
    const { security } = one;
    const { bid, ask, last, highest, lowest } = this.prices.quote(security);
    const now = this.clock.now();
    const day = this.market.total(one);
    const sizeAt = this.market.sizesOf(one);
    const levels = (best: number, step: number): OrderEle[] =>
      Array.from({ length: best ? LEVELS : 0 }, (_, level) => toTick(best + level * step, security.tick))
        .filter((price) => price > 0)
        .map((price) => ({ price: raw(price), volume: sizeAt(price) * numBase }));
    return {
      askOrders: levels(ask, security.tick),
      bidOrders: levels(bid, -security.tick),
      ...{ last: raw(last), high: raw(day.high), low: raw(day.low), open: raw(day.open), close: raw(security.close) },
      ...{ upperLimit: raw(highest), lowerLimit: raw(lowest), time: now },
      ...{ volume: day.volume * numBase, amount: Math.round(day.amount * 100) },
    };
  }
}

function raw(price: number): number {
  return Math.round(price * priceBase);
}

/** What stands at another quantity than before, or at none. */
function changesOf(before: readonly OrderEle[], now: readonly OrderEle[]): OrderEle[] {
  const known = new Map(before.map(({ price, volume }) => [price, volume]));
  const changed = now.filter(({ price, volume }) => known.get(price) !== volume);
  const left = new Set(now.map(({ price }) => price));
  return [...changed, ...before.filter(({ price }) => !left.has(price)).map(({ price }) => ({ price, volume: 0 }))];
}
