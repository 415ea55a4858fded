/*
 * Sends one amount twice without getting an answer, then lets a late success arrive while the
 * question about another amount is open, and checks that the other amount isn't sent.
 */
import { NOT_SENT, READING, systemClock, TIMED_OUT } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { bookingOf } from './book-once';

const { sendChange, confirm } = vi.hoisted(() => ({ sendChange: vi.fn(), confirm: vi.fn() }));
vi.mock('@ob/renderer', () => ({ sendChange }));
vi.mock('@ob/ui', () => ({ confirm }));

test('an amount that was booked late is known, also to who has said no to sending it again', async () => {
  let hear = (_: { errcode: number }) => {};
  sendChange.mockImplementationOnce(async (_funcid, _params, { callback }) => {
    hear = callback;
    return { errcode: TIMED_OUT, errmsg: '' };
  });
  // its user says no: nothing goes out, and nothing more is heard of this one
  sendChange.mockResolvedValueOnce({ errcode: TIMED_OUT, errmsg: '' });
  const book = bookingOf('资金调整', 1);
  await book({ amount: 100 });
  // The same params find the record of the first try again, so the first callback still marks the
  // one that the third try asks about.
  await book({ amount: 100 });
  let now = 0;
  const clock = vi.spyOn(systemClock, 'passed').mockImplementation(() => now);
  confirm.mockImplementationOnce(async () => {
    hear({ errcode: 0 });
    now += READING;
    return true;
  });
  // Even the user's yes doesn't send it: isMade was set while he was being asked.
  expect(await book({ amount: 200 })).toMatchObject({ errcode: NOT_SENT });
  expect(sendChange).toHaveBeenCalledTimes(2);
  clock.mockRestore();
});
