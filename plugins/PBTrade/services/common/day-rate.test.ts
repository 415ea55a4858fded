/*
 * Plays a day and a half minute by minute against a stub of the host, whose answers stand in a
 * list and whose count shows when asking stops.
 */
import { ManualClock } from '@ob/trade';
import { expect, test } from 'vitest';
import { followDayRate } from './day-rate';

test('the rate of the Hong Kong dollar is asked for until it is the day’s own, and anew on the next day', async () => {
  const clock = new ManualClock();
  const answers = ['', '20260609', '20260610', '20260611'];
  let [today, rate, asked] = ['20260610', '', 0];
  followDayRate({
    ...{ clock, isWanted: () => true, today: () => today, rateDay: () => rate },
    async queryRate() {
      rate = answers[asked++]!;
    },
  });
  const pass = async (minutes: number) => {
    for (let minute = 0; minute < minutes; minute++) {
      clock.advance(60_000);
      // Lets the pending promise settle, as the next minute would be skipped while a request
      // counts as running.
      await new Promise((resolve) => setTimeout(resolve));
    }
  };
  await pass(10);
  // Minutes one to three get '', the day before and the day itself; the other seven ask nothing.
  expect([asked, rate]).toEqual([3, '20260610']);
  today = '20260611';
  await pass(10);
  expect([asked, rate]).toEqual([4, '20260611']);
});
