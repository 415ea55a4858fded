import { expect, test, vi } from 'vitest';
import { NOT_SENT, TIMED_OUT } from '../../backend/common/calls';
import { systemClock } from '../../core/common/clock';
import { READING } from '../../core/common/presses';
import { additionsOfForm } from './send-change';

const { call, confirm } = vi.hoisted(() => ({ call: vi.fn(), confirm: vi.fn() }));
vi.mock('../../backend/page/backend', () => ({ api: { callLBMAsync: call } }));
vi.mock('../../ui/page/kit/confirm', () => ({ confirm }));

test('an amount that was booked late is known, also to who has said no to sending it again', async () => {
  let hear = (_: { errcode: number }) => {};
  call.mockImplementationOnce(async (_funcid, _params, { callback }) => {
    hear = callback;
    return { errcode: TIMED_OUT, errmsg: '' };
  });
  const add = additionsOfForm();
  await add(1, { amount: 100 });
  // nothing goes out, and nothing more is heard of this one
  confirm.mockResolvedValueOnce(false);
  await add(1, { amount: 100 });
  let now = 0;
  const clock = vi.spyOn(systemClock, 'passed').mockImplementation(() => now);
  confirm.mockImplementationOnce(async () => {
    hear({ errcode: 0 });
    now += READING;
    return true;
  });
  expect(await add(1, { amount: 200 })).toMatchObject({ errcode: NOT_SENT });
  expect(call).toHaveBeenCalledTimes(1);
  clock.mockRestore();
});
