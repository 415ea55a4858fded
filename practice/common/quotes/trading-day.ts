import type { Priced, Prices } from '../prices';

// A day's trade in minutes, computed from the one source of prices. The market never closes, but charts have room for a
// trading day only: what happens before, at noon and afterwards belongs to the minute next to it.

export interface Minute {
  /** When it ends. */
  time: number;
  open: number;
  close: number;
  high: number;
  low: number;
  volume: number;
  amount: number;
}

const MINUTE = 60_000;
const HALF = 120;
export const MINUTES = 2 * HALF;
const MORNING = 9.5 * 60 * MINUTE;
const AFTERNOON = 13 * 60 * MINUTE;

export function startOfDay(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0);
}

/** Where the minute begins and ends on the chart. */
function chartTime(day: number, index: number): number {
  return day + (index < HALF ? MORNING + index * MINUTE : AFTERNOON + (index - HALF) * MINUTE);
}

/** When so many minutes of a day are over. */
export function endOf(day: number, minutes: number): number {
  return chartTime(day, minutes - 1) + MINUTE;
}

/** From when on trade counts for a minute. */
function begins(day: number, index: number): number {
  if (index === 0) return day;
  return index < MINUTES ? chartTime(day, index) : startOfDay(day + 36 * 60 * MINUTE);
}

export class TradingDay {
  /** Those that are over. */
  private readonly done: Minute[] = [];
  private readonly sums = { volume: 0, amount: 0, high: 0, low: Infinity };

  constructor(
    private readonly prices: Prices,
    private readonly security: Priced,
    readonly day: number,
  ) {}

  /** All minutes until then, the last one as far as it has come. */
  minutes(until: number): Minute[] {
    this.advance(until);
    return this.done.length < MINUTES ? [...this.done, this.minute(this.done.length, until)] : [...this.done];
  }

  /** The whole day until then as one. */
  total(until: number): Minute {
    this.advance(until);
    const { volume, amount, high, low } = this.sums;
    const open = this.done[0]?.open;
    const last = this.done.length < MINUTES ? this.minute(this.done.length, until) : undefined;
    if (!last) return { ...(this.done.at(-1) as Minute), open: open as number, high, low, volume, amount };
    return {
      time: until,
      open: open ?? last.open,
      close: last.close,
      high: Math.max(high, last.high),
      low: Math.min(low, last.low),
      volume: volume + last.volume,
      amount: amount + last.amount,
    };
  }

  /** How much was traded from the day's begin until then. */
  volume(until: number): number {
    let volume = 0;
    let index = 0;
    for (; index < MINUTES - 1 && begins(this.day, index + 1) <= until; index++) {
      volume += this.done[index]?.volume ?? this.traded(index, this.seconds(index, begins(this.day, index + 1)));
    }
    return volume + this.traded(index, this.seconds(index, until));
  }

  private advance(until: number): void {
    while (this.done.length < MINUTES && begins(this.day, this.done.length + 1) <= until) {
      const index = this.done.length;
      const minute = this.minute(index, begins(this.day, index + 1));
      this.done.push(minute);
      this.sums.volume += minute.volume;
      this.sums.amount += minute.amount;
      this.sums.high = Math.max(this.sums.high, minute.high);
      this.sums.low = Math.min(this.sums.low, minute.low);
    }
  }

  private minute(index: number, until: number): Minute {
    const { security, prices } = this;
    const from = begins(this.day, index);
    const close = prices.last(security, until);
    const volume = this.traded(index, this.seconds(index, until));
    const range = prices.range(security, from, until);
    return {
      time: endOf(this.day, index + 1),
      // the minute before has ended with it
      open: this.done[index - 1]?.close ?? prices.last(security, from),
      close,
      ...range,
      volume,
      amount: volume * close,
    };
  }

  private seconds(index: number, until: number): number {
    return (until - begins(this.day, index)) / 1000;
  }

  private traded(index: number, seconds: number): number {
    const share = 0.3 + noise(`${this.security.code}${this.day / MINUTE + index}`);
    return Math.floor((share * mostIn(seconds, this.security)) / 100) * 100;
  }
}

/** What is traded of a minute: most of it at once, and always a little more. */
function mostIn(seconds: number, { close }: Priced): number {
  return (2_000_000 / close) * (1 - Math.exp(-seconds / 20) + seconds / 6000);
}

/** What is mostly traded from the day's begin until then. */
export function usualVolume(security: Priced, day: number, until: number): number {
  let minutes = 1;
  while (minutes < MINUTES && begins(day, minutes) <= until) minutes++;
  return 0.8 * minutes * mostIn(60, security);
}

/** From 0 up to 1, always the same for the same text. */
export function noise(text: string): number {
  let hash = 2166136261;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619);
  hash = Math.imul(hash ^ (hash >>> 15), 2246822507);
  return ((hash ^ (hash >>> 13)) >>> 0) / 2 ** 32;
}
