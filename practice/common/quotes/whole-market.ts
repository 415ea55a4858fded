/*
 * Answers questions about many securities at once: new shares, how many rose or fell through a
 * day, how far a sector has moved, and flows by exchange. Each answer starts from a group of the
 * listing, takes prices or figures for its members and turns them into records, counts or sums.
 * Shares are counted per half hour by count, which volatility calls for times that have passed;
 * these counts are the one result kept between calls. The rest is computed anew from the clock's
 * present time.
 */
import type { Clock } from '../../../base/core/common/clock';
import { formatDate } from '../../../base/core/common/date';
import { Exchange } from '../../../base/core/common/vocabulary/enums';
import { NewRecordType, SectorCode } from '../../../base/schema/common/quote/enums';
import type {
  ChangeBand,
  ChangeChartReq,
  ChangeChartRes,
  HitPriceLimitCount,
  MarketVolatilityRsp,
  NewStockInfo,
  NsCapFlowRes,
} from '../../../base/schema/common/quote/records';
import type { Prices } from '../prices';
import { toTick } from '../securities';
import { mapCalmly } from './calmly';
import type { Listed, Listing } from './listing';
import type { MarketData } from './market-data';
import { dayBefore, dayOf, isWeekend, percent, sum, timeText } from './raw-values';
import { noise, startOfDay } from './trading-day';

const MINUTE = 60_000;
/** Minutes of a day for which it is told how many shares rose and fell. */
const HALF_HOURS = [570, 600, 630, 660, 690, 780, 810, 840, 870, 900];
/** Changes are counted per hundredth, and all beyond ten with the tenth. */
const BAND = 100;
const BANDS = 10;
/** As many securities of each exchange are traded across the border. */
const CONNECTED = 100;

/** What can be said of many securities together. */
export class WholeMarket {
  /**
   * By the time in milliseconds. Only times that have passed are counted, so a count needn't be
   * made twice.
   */
  private readonly counts = new Map<number, HitPriceLimitCount>();

  constructor(
    private readonly clock: Clock,
    private readonly prices: Prices,
    private readonly listing: Listing,
    private readonly market: MarketData,
  ) {}

  /** Shares without price limits were listed this week. */
  newStocks(): Promise<NewStockInfo[]> {
    const days = this.market.tradingDays(this.clock.now(), 5);
    const isNew = ({ security }: Listed) => !security.limit && !security.issue;
    return mapCalmly(this.clock, this.shares.filter(isNew), (one): NewStockInfo => {
      const { security, exchange } = one;
      // Drawn from the code, so the same share gets the same value at each call. It is below 1,
      // which puts the issue price between about 1/2.2 and 1/1.2 of security.close and keeps the
      // index into days inside the array.
      const luck = noise(`${security.code}new`);
      const issued = toTick(security.close / (1.2 + luck), security.tick);
      const last = this.prices.last(security, this.clock.now());
      const { data, info } = this.market.quote(one, true);
      // A rise from 10 to 11 gives 10,000: thousandths of a per cent, where percent would give
      // hundredths.
      const rise = (from: number) => Math.round((last / from - 1) * 100_000);
      return {
        ...{ id: { exchange, code: security.code }, name: security.name, Stat: 'open', StopCnt: 0 },
        ...{ IpoPrice: Math.round(issued * 1000), Price: Math.round(last * 1000), HitRate: 20 + Math.round(60 * luck) },
        ...{ TotalRise: rise(issued), DayRise: rise(security.close), TradeRate: (data?.stock?.turnoverRate ?? 0) * 10 },
        ...{
          BoardPE: 25_000,
          PE: Math.round((data?.stock?.pe ?? 0) / 10),
          IpoShares: Math.round((info?.stock?.total ?? 0) / 10),
        },
        IpoDate: Number(dateText(days[Math.floor(luck * days.length)] as number)),
      };
    });
  }

  /** Nothing for a day that has not come. */
  volatility(date: string): MarketVolatilityRsp | undefined {
    const now = this.clock.now();
    const day = date ? dayOf(date) : startOfDay(now);
    // Put as a negation because an unreadable date becomes NaN, which fails any comparison and so
    // ends here too.
    if (!(day <= now)) return undefined;
    // Today counts even at a weekend; any other weekend day gets a record without data.
    const isTraded = day === startOfDay(now) || !isWeekend(day);
    const times = isTraded ? HALF_HOURS.map((minute) => day + minute * MINUTE).filter((time) => time <= now) : [];
    return { Date: dateText(day), data: times.map((time) => this.count(day, time)) };
  }

  changes({ type, newHigh, newLow }: ChangeChartReq): ChangeChartRes | undefined {
    const members = this.listing.sector(type);
    if (!members) return undefined;
    const now = this.clock.now();
    const changes = members.map(({ security }) => percent(this.prices.last(security, now), security.close));
    const counts = new Map<number, number>();
    for (const change of changes) {
      // Floor makes a band include its lower edge: 250 falls into band 2, and -1 into band -1. The
      // bounds then put 1,000 and above into band 9, and all below -1,000 into band -10.
      const band = Math.min(BANDS - 1, Math.max(-BANDS, Math.floor(change / BAND)));
      counts.set(band, (counts.get(band) ?? 0) + 1);
    }
    // Taken from rounded changes, so a move of less than half a hundredth of a per cent counts as
    // a draw.
    const [rise, fall] = [changes.filter((change) => change > 0).length, changes.filter((change) => change < 0).length];
    return {
      ...{ time: timeText(now), rise, fall, draw: changes.length - rise - fall },
      newHigh: members.filter((one) => this.isBeyond(one, newHigh, 1)).length,
      newLow: members.filter((one) => this.isBeyond(one, newLow, -1)).length,
      data: Array.from({ length: 2 * BANDS }, (_, at): ChangeBand => {
        const band = at - BANDS;
        return { from: band * BAND, to: (band + 1) * BAND, count: counts.get(band) ?? 0 };
      }),
    };
  }

  async borderFlows(): Promise<NsCapFlowRes> {
    const data = [];
    // One exchange after the other, each row with the time at which its own flows were ready.
    for (const exchange of [Exchange.SSE, Exchange.SZSE, Exchange.SHGT, Exchange.SZGT]) {
      const connected = this.listing.stocksOf(exchange).slice(0, CONNECTED);
      const flows = await mapCalmly(this.clock, connected, (one) => this.market.capitalFlow(one));
      const [all, out] = [sum(flows.map((flow) => flow.in)), sum(flows.map((flow) => flow.out))];
      data.push({ exchange, time: timeText(this.clock.now()), in: all, out, netin: all - out });
    }
    return { priceBase: 2, data };
  }

  private get shares(): readonly Listed[] {
    return this.listing.sector(SectorCode.SC_A) ?? [];
  }

  private count(day: number, time: number): HitPriceLimitCount {
    // The stored object itself is handed out, so whoever gets it must not change it.
    const known = this.counts.get(time);
    if (known) return known;
    const count = { time: timeText(time), up: 0, down: 0, rise: 0, fall: 0 };
    for (const one of this.shares) {
      const { security } = one;
      const before = this.market.closeBefore(one, day, this.clock.now());
      const [price, step] = [this.market.priceAt(one, time, this.clock.now()), before * security.limit];
      if (price > before) count.rise++;
      if (price < before) count.fall++;
      // A limit of 0 leaves no step, and such a share hits neither bound. With 10 as the close
      // before and a limit of 0.1, the step is 1 and the bounds are toTick of 11 and of 9.
      if (step && price >= toTick(before + step, security.tick)) count.up++;
      if (step && price <= toTick(before - step, security.tick)) count.down++;
    }
    this.counts.set(time, count);
    return count;
  }

  /** Whether the price is above (1) or below (-1) all closes of the record's days. */
  private isBeyond(one: Listed, record: number, sign: number): boolean {
    const now = this.clock.now();
    const price = this.prices.last(one.security, now);
    // The days are the digits at the end of the record's name. An unknown record, or a name
    // without digits, gives 0 and thus the answer false.
    const days = Number(/\d+$/.exec(NewRecordType[record] ?? '')?.[0] ?? 0);
    let day = startOfDay(now);
    for (let at = 0; at < days; at++) {
      // One test serves both directions: at a price of 10 and a close of 9.5 the product is 0.5
      // for sign 1 and -0.5 for sign -1. An equal close isn't beaten.
      if ((price - this.market.closeBefore(one, day, now)) * sign <= 0) return false;
      day = dayBefore(day);
    }
    return days > 0;
  }
}

function dateText(day: number): string {
  return formatDate('yyyyMMdd', new Date(day));
}
