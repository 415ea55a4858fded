import { ManualClock } from '@ob/trade';
import { expect, test } from 'vitest';
import { followDayLists, followDayRate } from './day-rate';

async function pass(clock: ManualClock, minutes: number): Promise<void> {
  for (let minute = 0; minute < minutes; minute++) {
    clock.advance(60_000);
    await new Promise((resolve) => setTimeout(resolve));
  }
}

test('lists of a day are read anew once they are published; one that fails is asked for again, without the others', async () => {
  const clock = new ManualClock(new Date(2026, 5, 10, 8, 40).getTime());
  const asked: string[] = [];
  const bonds = async () => {
    if (asked.push('bonds') === 1) throw new Error('not yet');
  };
  const rates = async () => void asked.push('rates');
  followDayLists({ ...{ clock, now: () => clock.now(), isWanted: () => true }, lists: [bonds, rates] });
  await pass(clock, 4);
  expect(asked).toEqual([]);
  await pass(clock, 30);
  expect(asked).toEqual(['bonds', 'rates', 'bonds']);
  clock.advance(24 * 3_600_000);
  await pass(clock, 1);
  expect(asked.slice(3)).toEqual(['bonds', 'rates']);
});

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
  await pass(clock, 10);
  expect([asked, rate]).toEqual([3, '20260610']);
  today = '20260611';
  await pass(clock, 10);
  expect([asked, rate]).toEqual([4, '20260611']);
});
