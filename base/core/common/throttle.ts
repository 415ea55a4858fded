import type { Clock } from './clock';
import type { Disposable } from './lifecycle';

/** Runs at most once in `ms`: at once when it can, else at the end of that time with the latest arguments. */
export function throttle<Args extends unknown[]>(
  run: (...args: Args) => void,
  clock: Clock,
  ms = 100,
): (...args: Args) => void {
  let next = Number.NEGATIVE_INFINITY;
  let planned: Disposable | undefined;
  return (...args) => {
    planned?.dispose();
    const runNow = () => {
      next = clock.passed() + ms;
      run(...args);
    };
    const wait = next - clock.passed();
    if (wait <= 0) runNow();
    else planned = clock.after(wait, runNow);
  };
}

/** Runs at once, unless the last call was less than `ms` ago: who presses twice means it once. */
export function leading<Args extends unknown[]>(
  run: (...args: Args) => void,
  clock: Pick<Clock, 'passed'>,
  ms: number,
): (...args: Args) => void {
  let last = Number.NEGATIVE_INFINITY;
  return (...args) => {
    const isFirst = clock.passed() - last >= ms;
    last = clock.passed();
    if (isFirst) run(...args);
  };
}
