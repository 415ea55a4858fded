import { toTick } from '../securities';
import type { Listed } from './listing';
import { dayBefore } from './raw-values';
import { noise, startOfDay } from './trading-day';

const DAY = 86_400_000;

/** Today's prices swing around the last close. Those of the past did so less, around one that has wandered. */
export function wandered({ security }: Pick<Listed, 'security'>, day: number, now: number): (price: number) => number {
  const { close, code, tick } = security;
  const phase = 6 * noise(code);
  const level = (time: number) => {
    const days = time / DAY;
    const swings = 0.14 * Math.sin(days / 23 + phase) + 0.06 * Math.sin(days / 7.3 + 2 * phase);
    return swings + 0.02 * noise(`${code}${Math.round(days)}`);
  };
  const factor = Math.exp(level(day) - level(dayBefore(startOfDay(now))));
  return (price) => toTick(factor * (close + 0.3 * (price - close)), tick);
}
