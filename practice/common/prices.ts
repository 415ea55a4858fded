import type { Clock } from '../../base/core/common/clock';
import { type Security, toTick } from './securities';

export interface Quote {
  last: number;
  /** Best prices to sell and to buy at. */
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
  constructor(private readonly clock: Pick<Clock, 'now'>) {}

  quote(security: Security): Quote {
    const { close, tick, limit } = security;
    const last = toTick(close * (1 + (limit || 0.02) * wave(phaseOf(security), this.clock.now() / 1000)), tick);
    return {
      last,
      bid: toTick(last - tick, tick),
      ask: last,
      highest: limit && toTick(close * (1 + limit), tick),
      lowest: limit && toTick(close * (1 - limit), tick),
    };
  }
}

/** A slow swing, a faster one and a shiver, together never more than half the way to a limit. */
function wave(phase: number, seconds: number): number {
  return (
    0.35 * Math.sin(seconds / 997 + phase) +
    0.1 * Math.sin(seconds / 61 + 2 * phase) +
    0.04 * Math.sin(seconds / 3.7 + 5 * phase)
  );
}

function phaseOf({ market, code }: Security): number {
  let hash = market.charCodeAt(0);
  for (let at = 0; at < code.length; at++) hash = (hash * 31 + code.charCodeAt(at)) % 6283;
  return hash / 1000;
}
