import type { Clock } from '@ob/trade';

/** The time at a source, from how far its clock is ahead now. Who sets this computer's clock later changes nothing of it. */
export function serverTime(clock: Clock, ahead: number): () => number {
  const [time, at] = [clock.now() + ahead, clock.passed()];
  return () => time + clock.passed() - at;
}
