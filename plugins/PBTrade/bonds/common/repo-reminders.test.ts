/*
 * Drives RepoReminders on a hand-moved clock against a firm that rejects each query, and counts
 * the queries to see when it is asked again.
 */
import { ManualClock } from '@ob/trade';
import { expect, test } from 'vitest';
import { RepoReminders } from './repo-reminders';
import { OrdersOfToday } from './reverse-repo-orders';

test('orders that the firm didn’t tell are asked for again until their user has logged out', async () => {
  const clock = new ManualClock();
  let [asked, isThere] = [0, true];
  const query = async () => {
    asked++;
    throw new Error('繁忙');
  };
  const reminders = new RepoReminders({
    ...{ clock, orders: new OrdersOfToday({ today: () => '20270105', query }), mayLend: () => isThere },
    ...{ isSilent: () => false, isBusy: () => false, ask() {}, tellFailed() {} },
  });
  await reminders.look();
  await clock.advanceAsync(60_000);
  expect(asked).toBe(2);
  // The pending retry still fires, but look() returns before load(), so it neither asks nor sets
  // another timer.
  isThere = false;
  await clock.advanceAsync(120_000);
  expect(asked).toBe(2);
});
