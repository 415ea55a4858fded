/*
 * Turns the simulated prices of a security into what a client can ask for: quotes, charts, ticks,
 * an order book and flows of money. Public methods read the clock, gather minutes or totals, and
 * scale prices to whole numbers only at the end, through `raw` and `common`. Today's minutes come
 * straight from a `TradingDay`; those of earlier days also pass through `wandered` and are made to
 * end at the close the next day starts from. What prices don't tell, such as sizes and shares of
 * flow, comes from `noise` of a text key, so the accounts agree without being stored. The maps
 * only save work.
 */
import type { Clock } from '../../../base/core/common/clock';
import { KLineType, MarketStatus, QuoteDataType, TickDirection } from '../../../base/schema/common/quote/enums';
import type {
  Bar,
  CapFlow,
  CapFlowHistory,
  PriceLevel,
  PriceVolume,
  Quote,
  QuoteData,
  QuoteDetail,
  SecuDetail,
  SecuInfo,
  Tick,
  TimePoint,
} from '../../../base/schema/common/quote/records';
import type { Prices } from '../prices';
import { toTick } from '../securities';
import { heldPrices } from './held-prices';
import { industryOf, type Listed, type Listing } from './listing';
import { wandered } from './past-prices';
import { dayAfter, dayBefore, dayOf, percent, raw, sum, timeText } from './raw-values';
import { endOf, MINUTES, type Minute, noise, startOfDay, TradingDay, usualVolume } from './trading-day';

const DAY = 86_400_000;
const LEVELS = 5;
/** How far back anything was traded. */
const OLDEST = 750;
/**
 * Ticks and the counting of members both lie on this grid of three seconds, counted from the epoch
 * and not from the moment of asking. That is why a tick told once is told the same later.
 */
const TICK = 3000;
const SIZE_MS = 1500;
const LEADERS = 3;
/**
 * Must be at least the longest of `FLOW_SPANS`: a longer span would be summed over these days
 * only, without any error.
 */
const FLOW_DAYS = 20;
const FLOW_SPANS = [3, 5, 10, 20];

/**
 * The order matters: `pastMinutes` maps a list of four and takes it apart by position.
 */
type Prices4 = [open: number, close: number, high: number, low: number];

/** A day's or a minute's trade, with what was paid last before. */
type Traded = Minute & { pclose: number };

/** How much of a security others want, or offer, at a price. */
export const sizeOf = ({ code, unit = 100 }: { code: string; unit?: number | undefined }, price: number): number =>
  unit * (1 + Math.floor(400 * noise(code + price)));

/** Everything that can be said of a security's trade. All comes from the prices at which orders are matched. */
export class MarketData {
  /**
   * One for each security, replaced when another day is asked for. Past days are built apart from
   * it in `pastMinutes`, so that a chart doesn't push today's out.
   */
  private readonly days = new Map<string, TradingDay>();
  /**
   * Minutes of past days with their prices already wandered, by exchange, code and day. The lists
   * are handed out as they are, so callers must not change them.
   */
  private readonly past = new Map<string, Minute[]>();
  /**
   * One record for each past day, for charts too long to keep all their minutes.
   */
  private readonly totals = new Map<string, Minute>();
  /**
   * Found by the `Listed` object itself, so an equal copy would be counted anew.
   */
  private readonly counted = new Map<Listed, { time: number; detail: Partial<QuoteDetail> }>();

  constructor(
    private readonly clock: Pick<Clock, 'now'>,
    private readonly prices: Prices,
    private readonly listing: Pick<Listing, 'membersOf'>,
  ) {}

  /** Pushes need no static information: the answer before them had it. */
  quote(one: Listed, hasInfo: boolean): Quote {
    const { exchange, priceBase, security } = one;
    return {
      id: { exchange, code: security.code },
      data: this.data(one),
      info: hasInfo ? this.info(one) : undefined,
      priceBase,
    };
  }

  info(one: Listed): SecuInfo {
    const { security, type1, type2, part } = one;
    const { highest, lowest } = this.prices.quote(security);
    // A price that isn't there, such as a missing limit, is told as 0.
    const price = (value = 0) => raw(value, one);
    // `turnover` repeats this formula with 8e7, which is 1e8 times the 0.8 of `share` below.
    // Change one and the other has to follow.
    const total = Math.round(1e8 * (1 + 40 * noise(security.code)));
    const { contract } = security;
    const industry = industryOf(one);
    // Spreading an absent industry or contract adds nothing, so only options get the contract's
    // fields. Dates are numbers like 20240328, and taking 10,000 from one gives the same day a
    // year before, 20230328. Remaining days are rounded up, so half a day counts as 1, and a
    // contract past its date has 0.
    const detail: Partial<SecuDetail> = {
      ...{ total, share: Math.round(total * 0.8), credit: noise(`${security.code}credit`) > 0.6 ? 1 : 0 },
      ...{ bvps: price(security.close * 0.6), eps: price(security.close * 0.05) },
      ...{ priceUpperLimit: price(highest), priceLowLimit: price(lowest) },
      ...(industry && {
        industrySectorId: { exchange: industry.exchange, code: industry.security.code },
        industrySectorInfo: { name: industry.security.name },
      }),
      ...(contract && {
        callPutFlag: contract.isCall ? 1 : 2,
        exercisePrice: price(contract.strike),
        expireDate: Number(contract.expires),
        exerciseDate: Number(contract.expires),
        startDate: Number(contract.expires) - 10_000,
        contractMultiplierUnit: security.multiplier,
        remainingDays: Math.max(0, Math.ceil((dayOf(contract.expires) - this.clock.now()) / DAY)),
      }),
    };
    // `part` names the field in which this kind of security has its details.
    return { name: security.name, type1, type2, [part]: detail };
  }

  /** Oldest first. The second form has the last five days. */
  points(one: Listed, isFiveDays = false): TimePoint[] {
    const now = this.clock.now();
    return this.tradingDays(now, isFiveDays ? 5 : 1).flatMap((day) => {
      const pclose = this.closeBefore(one, day, now);
      // Both sums start anew each day, so the average is that of the day so far, even in the chart
      // of five days.
      let [volume, amount] = [0, 0];
      return this.minutes(one, day, now).map((minute) => {
        volume += minute.volume;
        amount += minute.amount;
        // Always in millionths, whatever the security's `priceBase`: an amount of 1,050 for 100
        // shares is 10.5, told as 10,500,000. Before anything is traded the close stands in, as
        // there is nothing to divide by.
        const avg = Math.round((volume ? amount / volume : minute.close) * 1e6);
        return { ...common(one, { ...minute, pclose }), price: raw(minute.close, one), avg, volume: minute.volume };
      });
    });
  }

  /** Newest first. A bar has the time at which it ends, also while it grows. */
  bars(one: Listed, type: number, from: number, count: number): Bar[] {
    const now = this.clock.now();
    const step = minuteSteps[type];
    // Both builders count from the newest bar, so the skipped ones have to be built too. A type
    // without a step in minutes goes to `dayBars`, which takes an unknown one for days.
    const all = step ? this.minuteBars(one, step, from + count, now) : this.dayBars(one, type, from + count, now);
    return all.slice(from, from + count).map((bar) => {
      const { open, high, low, close, volume, amount } = bar;
      return {
        ...common(one, bar),
        ...{ open: raw(open, one), close: raw(close, one), high: raw(high, one), low: raw(low, one) },
        ...{ avg: raw(volume ? amount / volume : close, one), volume, turnoverRate: 0 },
      };
    });
  }

  /** Newest first. */
  ticks(one: Listed, from: number, count: number, until = this.clock.now()): Tick[] {
    const { security } = one;
    const ticks: Tick[] = [];
    // Rounded down to the grid: at 12:30:04 the newest tick is that of 12:30:03.
    const newest = Math.floor(until / TICK) * TICK;
    const day = this.day(one, startOfDay(until));
    // Stops at the start of the day, so early in the day fewer ticks than asked for come back.
    for (let time = newest; time > day.day && ticks.length < from + count; time -= TICK) {
      // `volume` counts from the start of the day; the difference is what changed hands in these
      // three seconds. Without any there is no tick, and the search goes on further back.
      const volume = day.volume(time) - day.volume(time - TICK);
      if (!volume) continue;
      const [price, before] = [this.prices.last(security, time), this.prices.last(security, time - TICK)];
      const direction =
        price > before ? TickDirection.TD_BID : price < before ? TickDirection.TD_ASK : TickDirection.TD_BOTH;
      ticks.push({
        time: timeText(time),
        price: raw(price, one),
        volume,
        tick: 1 + Math.floor(volume / 5000),
        direction,
      });
    }
    return ticks.slice(from);
  }

  /** What was traded at which price, the highest first. */
  volumesByPrice(one: Listed): PriceVolume[] {
    const now = this.clock.now();
    // All of a minute's volume is put at its close. Closes of 10.50, 10.51 and 10.50 with 300, 200
    // and 100 shares give 200 at 10.51 and 400 at 10.50. The keys are whole numbers, so equal
    // prices do meet.
    const volumes = new Map<number, number>();
    for (const { close, volume } of this.minutes(one, startOfDay(now), now)) {
      const price = raw(close, one);
      volumes.set(price, (volumes.get(price) ?? 0) + volume);
    }
    return [...volumes].sort(([some], [other]) => other - some).map(([price, volume]) => ({ price, volume }));
  }

  /** Today's. */
  capitalFlow(one: Listed, { amount } = this.total(one)): CapFlow {
    // A caller that already has a total passes it in, which saves adding up the minutes again.
    const now = this.clock.now();
    return this.flow(one, startOfDay(now), amount, now);
  }

  /** What the largest and large orders brought in: on each of the last days, newest first, and together in some. */
  capitalHistory(one: Listed, flow: CapFlow): CapFlowHistory {
    const now = this.clock.now();
    // Reversed, today comes first and the rest are days that are over. Today's flow is the
    // caller's; only the others are worked out here.
    const [today = now, ...days] = this.tradingDays(now, FLOW_DAYS).reverse();
    const main = ({ nethin, netbin }: CapFlow) => nethin + netbin;
    const past = days.map((day) => {
      const { amount } = joined(this.minutes(one, day, now));
      return { time: timeText(day), netmainforce: main(this.flow(one, day, amount, day)) };
    });
    const daily = [{ time: timeText(today), netmainforce: main(flow) }, ...past];
    // Each span starts with today: the one of 3 is today and the two trading days before it.
    const segment = FLOW_SPANS.map((daylength) => ({
      daylength,
      netmainforce: sum(daily.slice(0, daylength).map(({ netmainforce }) => netmainforce)),
    }));
    return { daily, segment };
  }

  /** How much stands in the book at each price. It changes every second or two, but not at a limit, where all wait. */
  sizesOf({ security }: Listed): (price: number) => number {
    const { code, unit = 100 } = security;
    const { highest, lowest } = this.prices.quote(security);
    // The limits are read once, but the clock at each call, so a function that is kept goes on
    // changing its answers.
    return (price) => {
      const size = sizeOf({ code, unit }, price);
      if (price === highest || price === lowest) return size;
      // The noise added to the time shifts the moment of change for each price, so that the levels
      // of a book don't all change at once. A size of 500 with a part of 0.85 is 425, which the
      // next line rounds up to 500: whole units, and never down to nothing.
      const part = 0.7 + 0.3 * noise(`${code}${price}${Math.floor(this.clock.now() / SIZE_MS + noise(code + price))}`);
      return Math.ceil((size * part) / unit) * unit;
    };
  }

  /** All of today's trade until now. */
  total(one: Listed): Minute {
    const now = this.clock.now();
    return this.day(one, startOfDay(now)).total(now);
  }

  /** About the same, and known at once: adding up the minutes of thousands takes seconds. */
  roughTotal({ security }: Pick<Listed, 'security'>): Minute {
    const now = this.clock.now();
    const day = startOfDay(now);
    // The open is the price at the start of the day, and all of the volume is valued at the latest
    // price. Good enough for an order among thousands, but not for showing.
    const [open, close] = [this.prices.last(security, day), this.prices.last(security, now)];
    const volume = usualVolume(security, day, now);
    return { time: now, open, close, ...this.prices.range(security, day, now), volume, amount: volume * close };
  }

  /** The part of its shares that changed hands, in hundredths of a per cent. */
  turnover({ security }: Listed, { volume }: Pick<Minute, 'volume'>): number {
    // Divides by the `share` that `info` tells. If that is 80,000,000, a volume of 800,000 is one
    // per cent, told as 100.
    return Math.round((volume / (8e7 * (1 + 40 * noise(security.code)))) * 10_000);
  }

  private flow(one: Listed, day: number, traded: number, time: number): CapFlow {
    const amount = raw(traded, one);
    // What came in is about half of each size's money. The key has the day but not the time, so
    // the split stays the same while the amount grows.
    const part = (name: string, size: number) =>
      Math.round(amount * size * (0.4 + 0.2 * noise(`${one.security.code}${name}${day / 1000}`)));
    const [hin, bin, min, sin] = [part('h', 0.2), part('b', 0.3), part('m', 0.3), part('s', 0.2)];
    // What went out is the rest. Of 1,000,000 the largest orders have 200,000; with a noise of
    // 0.75 the factor is 0.55, so 110,000 came in, 90,000 went out and `nethin` is 20,000. These
    // sizes must match those above in value and order.
    const [hout, bout, mout, sout] = [0.2, 0.3, 0.3, 0.2].map((size, at) =>
      Math.round(amount * size - ([hin, bin, min, sin][at] as number)),
    ) as [number, number, number, number];
    const [all, out] = [hin + bin + min + sin, hout + bout + mout + sout];
    // In ten-thousandths of the whole amount: 110,000 of 1,000,000 is 1,100. A day without trade
    // has 0 and not a division by zero.
    const share = (money: number) => (amount ? Math.round((money / amount) * 10_000) : 0);
    return {
      ...{ time: timeText(time), hin, bin, min, sin, hout, bout, mout, sout, in: all, out, netin: all - out },
      ...{ nethin: hin - hout, netbin: bin - bout, netmin: min - mout, netsin: sin - sout },
      ...{ hinprop: share(hin), binprop: share(bin), minprop: share(min), sinprop: share(sin) },
      ...{ houtprop: share(hout), boutprop: share(bout), moutprop: share(mout), soutprop: share(sout) },
    };
  }

  private data(one: Listed): QuoteData {
    const now = this.clock.now();
    const { security, data: type } = one;
    const day = this.day(one, startOfDay(now)).total(now);
    const { bid, ask } = this.prices.quote(security);
    const fiveMinutesAgo = this.prices.last(security, now - 300_000);
    // The total is given the present time and the last close, from which change and `roc` are
    // counted.
    const { time, pclose, change, roc, amount } = common(one, { ...day, time: now, pclose: security.close });
    const detail = one.members ? this.breadth(one) : this.book(one, bid, ask, day.volume);
    // The number of a numeric enum leads back to its name, and that name is the field that holds
    // the details, such as `index` or `hkStock`. Names in the enum and fields in the record must
    // therefore be the same.
    const known = QuoteDataType[type] as keyof typeof QuoteDataType;
    // `percent` compares two prices, so the day's span is added to the last close to get the
    // amplitude: with a close of 10, a high of 10.4 and a low of 9.9 it compares 10.5 with 10.
    return {
      ...{ type, time, pclose, change, roc, amount, tradingStatus: security.isSuspended ? 1 : 0 },
      ...{ marketStatus: MarketStatus.MS_TRADING, open: raw(day.open, one), now: raw(day.close, one) },
      ...{ high: raw(day.high, one), low: raw(day.low, one), close: 0, volume: day.volume },
      ...{ avg: raw(day.volume ? day.amount / day.volume : day.close, one), volumeAfter: 0, amountAfter: 0 },
      ...{
        accer: percent(day.close, fiveMinutesAgo),
        amp: percent(security.close + day.high - day.low, security.close),
      },
      [known]: detail as QuoteDetail,
    };
  }

  /** How the members of an index or sector fare. They are counted every few seconds only. */
  private breadth(one: Listed): Partial<QuoteDetail> {
    const time = Math.floor(this.clock.now() / TICK) * TICK;
    const known = this.counted.get(one);
    if (known?.time === time) return known.detail;
    // Prices are those at the start of the three seconds, not of this moment, so all who ask
    // within them get the same counts.
    const changes = this.listing.membersOf(one).map((member) => {
      const { security } = member;
      return { member, change: this.prices.last(security, time) / security.close - 1 };
    });
    // Whoever is in neither list is unchanged, so the three counts always add up to the members.
    // Of ten with six up and three down, one is a draw.
    const [rise, fall] = [changes.filter(({ change }) => change > 0), changes.filter(({ change }) => change < 0)];
    const leads = [...rise].sort((some, other) => other.change - some.change).slice(0, LEADERS);
    // Leaders are taken from the risers only, so there can be fewer than three, or none. `quote`
    // is called for members that have none of their own, which keeps it from descending through
    // whole sectors.
    const detail = {
      ...{ rise: rise.length, fall: fall.length, draw: changes.length - rise.length - fall.length },
      // those of a list of sectors are sectors, which have members of their own
      leads: leads.flatMap(({ member }) => (member.members ? [] : this.quote(member, true))),
    };
    this.counted.set(one, { time, detail });
    return detail;
  }

  /** Offers beside the prices at which the exchange matches. */
  private book(one: Listed, bid: number, ask: number, volume: number): Partial<QuoteDetail> {
    const { tick, code } = one.security;
    const sizeAt = this.sizesOf(one);
    // A bid or ask of 0 means that side is empty, and its prices and sizes stay 0 at all levels.
    // `toTick` puts each step back on the grid: three ticks of 0.01 below 12.30 is 12.27.
    const position = Array.from({ length: LEVELS }, (_, level): PriceLevel => {
      const [buy, sell] = [bid && toTick(bid - level * tick, tick), ask && toTick(ask + level * tick, tick)];
      return { bid: raw(buy, one), bidSize: buy && sizeAt(buy), ask: raw(sell, one), askSize: sell && sizeAt(sell) };
    });
    const [bidSize, askSize] = [sum(position.map((at) => at.bidSize)), sum(position.map((at) => at.askSize))];
    const out = Math.floor(volume * (0.4 + 0.2 * noise(`${code}out`)));
    // `in` is what `out` leaves, so the two always make up the volume. `cittthan` is the surplus
    // of bids in ten-thousandths: 3,000 against 1,000 gives 5,000. `pe` and `pb` follow from
    // `info`: earnings of 0.05 of the close make 20 at that price, told as 200,000, and a book
    // value of 0.6 makes 1.6667. Without a bid the ask serves as the price.
    return {
      ...{ position, bidSize, askSize, in: volume - out, out, cittdiff: bidSize - askSize },
      cittthan: Math.round(((bidSize - askSize) / (bidSize + askSize)) * 10_000),
      ...{ turnoverRate: this.turnover(one, { volume }), volumeRatio: 10_000 },
      // as its price to what it earns (`info`)
      ...{
        pe: Math.round((200_000 * (bid || ask)) / one.security.close),
        pb: 16_667,
        totalLongPosition: one.data === QuoteDataType.opt ? 5000 : 0,
      },
      ...(one.data === QuoteDataType.hkStock && heldPrices(one, this.prices, this.clock.now())),
    };
  }

  /** Weekdays, the oldest first. The last one is today, which is always traded. */
  tradingDays(now: number, count: number): number[] {
    const days = [startOfDay(now)];
    while (days.length < count) days.push(dayBefore(days.at(-1) as number));
    return days.reverse();
  }

  private minutes(one: Listed, day: number, now: number): Minute[] {
    // Today's minutes still grow, so they are never put in `past`.
    if (day === startOfDay(now)) return this.day(one, day).minutes(now);
    const key = `${one.exchange}:${one.security.code}:${day}`;
    const known = this.past.get(key);
    if (known) return known;
    const minutes = this.pastMinutes(one, day, now);
    // Everything is dropped at once when there is too much. The lists can be worked out again, and
    // whoever holds one keeps it.
    if (this.past.size > 5000) this.past.clear();
    this.past.set(key, minutes);
    return minutes;
  }

  private pastMinutes(one: Listed, day: number, now: number): Minute[] {
    const then = wandered(one, day, now);
    // The amount is worked out anew, because the old one was reckoned at prices before they
    // wandered.
    const minutes = new TradingDay(this.prices, one.security, day).minutes(dayAfter(day)).map((minute) => {
      const [open, close, high, low] = [minute.open, minute.close, minute.high, minute.low].map(then) as Prices4;
      return { ...minute, open, close, high, low, amount: minute.volume * close };
    });
    const last = minutes.at(-1) as Minute;
    const close = this.closeOf(one, day, now);
    // The last minute must end at exactly the close that the next day starts from, or a bar's
    // `pclose` would differ from the close of the bar before. High and low are widened so that the
    // new close lies between them.
    Object.assign(last, { close, high: Math.max(last.high, close), low: Math.min(last.low, close) });
    return minutes;
  }

  /** A whole day as one. Charts of years need no minutes of it. */
  private dayTotal(one: Listed, day: number, now: number): Minute {
    if (day === startOfDay(now)) return joined(this.minutes(one, day, now));
    const key = `${one.exchange}:${one.security.code}:${day}`;
    // Goes to `pastMinutes` and not to `minutes`, so that a chart of years doesn't fill `past`
    // with lists nobody asked for.
    const total = this.totals.get(key) ?? joined(this.pastMinutes(one, day, now));
    this.totals.set(key, total);
    return total;
  }

  /** At any moment of the past. */
  priceAt(one: Listed, time: number, now: number): number {
    // Prices of today are taken as they are; those of an earlier day wander just as its minutes
    // do.
    const [day, price] = [startOfDay(time), this.prices.last(one.security, time)];
    return day === startOfDay(now) ? price : wandered(one, day, now)(price);
  }

  closeBefore(one: Listed, day: number, now: number): number {
    return this.closeOf(one, dayBefore(day), now);
  }

  /** Of a day that is over. The firm's records have that of the last one. */
  private closeOf(one: Listed, day: number, now: number): number {
    const { security } = one;
    // Taken as recorded and not worked out, so that yesterday's bar and today's change start from
    // the same number.
    if (day === dayBefore(startOfDay(now))) return security.close;
    return wandered(one, day, now)(this.prices.last(security, dayAfter(day)));
  }

  private minuteBars(one: Listed, step: number, count: number, now: number): Traded[] {
    // One day more than the bars would fill, because today may have only begun.
    const days = this.tradingDays(now, Math.min(OLDEST, 1 + Math.ceil((count * step) / MINUTES)));
    const bars = days.flatMap((day) => {
      const minutes = this.minutes(one, day, now);
      // The first bar of a day follows the close of the day before, and each later one the bar
      // before it.
      let pclose = this.closeBefore(one, day, now);
      return Array.from({ length: Math.ceil(minutes.length / step) }, (_, index) => {
        // The end of the whole step, even if it isn't reached yet: after 7 minutes, bars of five
        // end at minutes 5 and 10, and the second holds two minutes. A step that doesn't divide
        // the day is cut off at its last minute.
        const end = Math.min((index + 1) * step, MINUTES);
        const bar = { ...joined(minutes.slice(index * step, end)), pclose, time: endOf(day, end) };
        pclose = bar.close;
        return bar;
      });
    });
    return bars.reverse().slice(0, count);
  }

  private dayBars(one: Listed, type: number, count: number, now: number): Traded[] {
    const period = periods[type] ?? (periods[KLineType.KT_DAY] as Period);
    // Enough days for the bars wanted, but never more than `OLDEST`, so a chart of years can have
    // fewer bars than asked for.
    const days = this.tradingDays(now, Math.min(OLDEST, count * period.days));
    const groups = new Map<string, number[]>();
    // A map keeps the order in which names were added, so the groups, and the days in each, stay
    // oldest first. The first day then gives `pclose` and the last one the time.
    for (const day of days) groups.set(period.name(day), [...(groups.get(period.name(day)) ?? []), day]);
    const bars = [...groups.values()].map((group) => {
      const totals = group.map((day) => this.dayTotal(one, day, now));
      const time = endOf(group.at(-1) as number, MINUTES);
      return { ...joined(totals), time, pclose: this.closeBefore(one, group[0] as number, now) };
    });
    return bars.reverse().slice(0, count);
  }

  private day(one: Listed, day: number): TradingDay {
    const key = `${one.exchange}:${one.security.code}`;
    const known = this.days.get(key);
    // Kept as long as the day is the same; the first question on a new day begins another.
    if (known?.day === day) return known;
    const begun = new TradingDay(this.prices, one.security, day);
    this.days.set(key, begun);
    return begun;
  }
}

/**
 * Minutes in a bar. A type that isn't here is taken for one of days or longer.
 */
const minuteSteps: Readonly<Record<number, number>> = {
  [KLineType.KT_MIN1]: 1,
  [KLineType.KT_MIN5]: 5,
  [KLineType.KT_MIN10]: 10,
  [KLineType.KT_MIN15]: 15,
  [KLineType.KT_MIN30]: 30,
  [KLineType.KT_MIN60]: 60,
  [KLineType.KT_MIN120]: 120,
};

interface Period {
  /**
   * Trading days to read for each bar. It only decides how far back to go; which days belong
   * together is up to `name`.
   */
  days: number;
  name(day: number): string;
}

/**
 * Months count from 0, so by threes November is 10 and gives 3, the last quarter. By twelves the
 * result is always 0, which leaves the year alone.
 */
const monthName = (months: number) => (day: number) => {
  const date = new Date(day);
  return `${date.getFullYear()}-${Math.floor(date.getMonth() / months)}`;
};

/**
 * A week's name rests on day 4 after the epoch, a Monday. 8 and 9 January 2024 are days 19,726 and
 * 19,731 less 4 for the second, so both fall in week 2,818, while Sunday the 7th is still in
 * 2,817. Rounding first removes the hours by which local midnight differs from that of UTC.
 */
const periods: Readonly<Record<number, Period>> = {
  [KLineType.KT_DAY]: { days: 1, name: String },
  // days since a Monday
  [KLineType.KT_WEEK]: { days: 5, name: (day) => String(Math.floor((Math.round(day / DAY) - 4) / 7)) },
  [KLineType.KT_MONTH]: { days: 22, name: monthName(1) },
  [KLineType.KT_MNT3]: { days: 66, name: monthName(3) },
  [KLineType.KT_MNT6]: { days: 130, name: monthName(6) },
  [KLineType.KT_MNT12]: { days: 260, name: monthName(12) },
};

function joined(parts: readonly Minute[]): Minute {
  // There must be at least one part, and the oldest must come first: the open is taken from the
  // first, the close and the time from the last.
  const [first, last] = [parts[0] as Minute, parts.at(-1) as Minute];
  return {
    ...{ time: last.time, open: first.open, close: last.close },
    ...{ high: Math.max(...parts.map(({ high }) => high)), low: Math.min(...parts.map(({ low }) => low)) },
    ...{ volume: sum(parts.map(({ volume }) => volume)), amount: sum(parts.map(({ amount }) => amount)) },
  };
}

/** What all descriptions of some trade have. */
function common(one: Listed, { time, close, pclose, amount }: Pick<Traded, 'time' | 'close' | 'pclose' | 'amount'>) {
  // The change is the difference of two prices already rounded, so it always agrees with the
  // prices shown beside it.
  return {
    ...{ time: timeText(time), pclose: raw(pclose, one), change: raw(close, one) - raw(pclose, one) },
    ...{ roc: percent(close, pclose), amount: raw(amount, one) },
  };
}
