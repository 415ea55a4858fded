import { type Clock, systemClock } from '@ob/trade';

export interface TimedOut {
  readonly status: 'rejected';
  readonly reason: '超时';
  readonly timeOut: true;
}

/** The promise's own end, or word that the time is up. `onTimeout` hears of that alone, not of a promise that has won. */
export function raceWithTimeout<T>(
  promise: Promise<T>,
  ms = 3000,
  onTimeout?: () => void,
  clock: Clock = systemClock,
): Promise<T | TimedOut> {
  return new Promise((resolve, reject) => {
    const timer = clock.after(ms, () => {
      onTimeout?.();
      resolve({ status: 'rejected', reason: '超时', timeOut: true });
    });
    promise.then(resolve, reject).finally(() => timer.dispose());
  });
}
