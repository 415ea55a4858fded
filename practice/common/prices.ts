import type { Clock } from '../../base/core/common/clock';
import { marketType } from '../../base/core/common/vocabulary/codes';
import { type Security, toTick } from './securities';

export interface Quote {
  last: number;
  /** Best prices to sell and to buy at; 0 where nobody buys or sells. */
  bid: number;
  ask: number;
  /** Of today; 0 for none. */
  highest: number;
  lowest: number;
}

/**
 * The one source of prices. A price is a function of the security and the time, so whoever asks at the same moment gets
 * the same, and nothing has to run for it.
 */
export class Prices {
  constructor(
    private readonly clock: Pick<Clock, 'now'>,
    /** At which of its limits a security stands. Prices never come there by themselves. */
    private readonly limitOf: (code: string) => 'rise' | 'fall' | undefined = () => undefined,
  ) {}

  quote(security: Priced, time = this.clock.now()): Quote {
    const { close, tick, limit } = security;
    const last = this.last(security, time);
    const at = this.limitOf(security.code);
    return {
      last,
      bid: at === 'fall' ? 0 : at ? last : toTick(last - tick, tick),
      ask: at === 'rise' ? 0 : last,
      highest: limit && toTick(close * (1 + limit), tick),
      lowest: limit && toTick(close * (1 - limit), tick),
    };
  }

  last(security: Priced, time = this.clock.now()): number {
    const at = this.limitOf(security.code);
    if (at) return toTick(security.close * (1 + (at === 'rise' ? security.limit : -security.limit)), security.tick);
    return priceAt(security, wave(phaseOf(security), time / 1000));
  }

  /** Between what prices it stayed from one moment to another. */
  range(security: Priced, from: number, to: number): { low: number; high: number } {
    const [low, high] = waveRange(phaseOf(security), from / 1000, to / 1000);
    const passed = [priceAt(security, low), priceAt(security, high), this.last(security, to)];
    return { low: Math.min(...passed), high: Math.max(...passed) };
  }
}

export type Priced = Pick<Security, 'market' | 'code' | 'close' | 'tick' | 'limit'>;

function priceAt({ market, close, tick, limit }: Priced, height: number): number {
  // what is bought over the counter has one price a day
  if (market === marketType.CW) return close;
  return toTick(close * (1 + (limit || 0.02) * height), tick);
}

/** A slow swing, a faster one and a shiver, together never more than half the way to a limit. */
const swings = [
  { size: 0.35, seconds: 997, turn: 1 },
  { size: 0.1, seconds: 61, turn: 2 },
  { size: 0.04, seconds: 3.7, turn: 5 },
];

function wave(phase: number, time: number): number {
  let height = 0;
  for (const { size, seconds, turn } of swings) height += size * Math.sin(time / seconds + turn * phase);
  return height;
}

/** The wave is never outside of this, and comes close to both ends. */
function waveRange(phase: number, from: number, to: number): [low: number, high: number] {
  let [low, high] = [0, 0];
  for (const { size, seconds, turn } of swings) {
    const [lowest, highest] = sineRange(from / seconds + turn * phase, to / seconds + turn * phase);
    low += size * lowest;
    high += size * highest;
  }
  return [low, high];
}

const TURN = 2 * Math.PI;

function sineRange(from: number, to: number): [low: number, high: number] {
  if (to - from >= TURN) return [-1, 1];
  const [begin, end] = [Math.sin(from), Math.sin(to)];
  const passes = (angle: number) => angle + TURN * Math.ceil((from - angle) / TURN) <= to;
  return [passes(-TURN / 4) ? -1 : Math.min(begin, end), passes(TURN / 4) ? 1 : Math.max(begin, end)];
}

function phaseOf({ market, code }: Priced): number {
  let hash = market.charCodeAt(0);
  for (let at = 0; at < code.length; at++) hash = (hash * 31 + code.charCodeAt(at)) % 6283;
  return hash / 1000;
}
