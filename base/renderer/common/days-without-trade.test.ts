/*
 * Drives followDaysWithoutTrade over several days on a manual clock and counts how often its one
 * list is read. A step of the clock carries it past a morning, and the count then tells whether
 * the lists were read or that day was left to the plugin or to a login.
 */
import { expect, test } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { Emitter } from '../../core/common/lifecycle';
import { followDaysWithoutTrade } from './days-without-trade';

const HOUR = 3_600_000;
const always = () => true;

test('a morning is followed until the trading plugin does it, which begins with the day after it was loaded', async () => {
  // Twelve hours lead to 8:00:30 on the 11th with nothing read; the thirteenth takes in the start
  // of the day.
  const clock = new ManualClock(new Date(2026, 5, 10, 20, 0, 30).getTime());
  const plugins = new Emitter<string>();
  let reads = 0;
  const lists = [async () => reads++];
  const host = { clock, now: () => clock.now(), isWanted: always, isLoggedIn: always, onPluginLoaded: plugins.event };
  followDaysWithoutTrade({ ...host, lists });
  await clock.advanceAsync(12 * HOUR);
  expect(reads).toBe(0);
  await clock.advanceAsync(HOUR);
  expect(reads).toBe(1);
  // 8:45:10: the next morning has begun, and nobody has seen it yet
  await clock.advanceAsync(24 * HOUR - 920_000);
  plugins.fire('PBTrade');
  expect(reads).toBe(1);
  // The plugin came on this same day, so tradeSince isn't before it yet and the list is still
  // read. On the two days after, it is.
  await clock.advanceAsync(HOUR);
  expect(reads).toBe(2);
  await clock.advanceAsync(48 * HOUR);
  expect(reads).toBe(2);
});

test('who logs in after the day has begun has it by his login, and the next one is followed', async () => {
  const clock = new ManualClock(new Date(2026, 5, 10, 8, 30).getTime());
  let [isLoggedIn, reads] = [false, 0];
  followDaysWithoutTrade({
    ...{ clock, now: () => clock.now(), isWanted: always, isLoggedIn: () => isLoggedIn },
    ...{ onPluginLoaded: new Emitter<string>().event, lists: [async () => reads++] },
  });
  await clock.advanceAsync(HOUR);
  // By 9:30 the start of the day was met without a login and the lists were passed over. Logging
  // in now doesn't bring them back.
  isLoggedIn = true;
  await clock.advanceAsync(HOUR);
  expect(reads).toBe(0);
  await clock.advanceAsync(24 * HOUR);
  expect(reads).toBe(1);
});
