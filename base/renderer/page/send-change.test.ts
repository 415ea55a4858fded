/*
 * Checks that after a silence the user is asked before something goes out that could double what
 * he sent. The backend and the confirm dialog are mocks, so each test scripts the firm's answers
 * and the user's choices and then counts what was sent. The settings map and the mocks outlive a
 * single test.
 */
import { expect, test, vi } from 'vitest';
import { NOT_SENT, TIMED_OUT } from '../../backend/common/calls';
import { systemClock } from '../../core/common/clock';
import { READING } from '../../core/common/presses';
import { additionsOfForm, additionsOfFormTo } from './send-change';

/** On the disk. */
const settings = new Map<string, unknown>();
const config = {
  get: (key: string) => settings.get(key) ?? null,
  set: (key: string, value: unknown) => void settings.set(key, value),
  delete: (key: string) => void settings.delete(key),
  state: () => ({ rev: 0, data: Object.fromEntries(settings) }),
};
// Imports run before this line. That is early enough, as send-change looks up OB anew each time it
// needs the config.
Object.assign(globalThis, { OB: { config } });

/**
 * vi.mock is lifted above the imports, so the functions that its factories use have to be hoisted,
 * too.
 */
const { call, connect, confirm } = vi.hoisted(() => ({ call: vi.fn(), connect: vi.fn(), confirm: vi.fn() }));
vi.mock('../../backend/page/backend', () => ({ api: { callLBMAsync: call, callConnectorAsync: connect } }));
vi.mock('../../ui/page/kit/confirm', () => ({ confirm }));

test('an amount that was booked late is known, also to who has said no to sending it again', async () => {
  let hear = (_: { errcode: number }) => {};
  call.mockImplementationOnce(async (_funcid, _params, { callback }) => {
    // Kept so that the answer can arrive later, while a question is open.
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
    // The first amount turns out to be booked before the user says yes. His yes is then out of
    // date, so 200 is held back and call stays at one.
    hear({ errcode: 0 });
    now += READING;
    return true;
  });
  expect(await add(1, { amount: 200 })).toMatchObject({ errcode: NOT_SENT });
  expect(call).toHaveBeenCalledTimes(1);
  clock.mockRestore();
});

test('what a form adds elsewhere after a silence, with something else in it, is asked about', async () => {
  // Without an answer the default TIMED_OUT stands; an errcode in the answer overrides it, as
  // NOT_SENT does for a change that was held back.
  const read = (answer: unknown) => ({ errcode: TIMED_OUT, errmsg: '', ...Object(answer) });
  const add = additionsOfFormTo();
  const send = (name: string) => add({ interface_id: 2, system_id: 1, params: { name } }, read);
  await send('one');
  confirm.mockResolvedValueOnce(false);
  expect(await send('another')).toMatchObject({ errcode: NOT_SENT, errmsg: '未提交' });
  expect(connect).toHaveBeenCalledTimes(1);
});

test('who hears nothing of an amount, ends the program and begins anew, is asked before it is booked again', async () => {
  const start = async () => {
    // The fresh module has lost what it held in memory, as after a restart, while the settings map
    // stays as a disk would.
    vi.resetModules();
    return (await import('./send-change')).sendChange;
  };
  // The totals at the end include earlier calls, so those of the tests above have to be cleared.
  for (const mock of [call, confirm]) mock.mockReset();
  call.mockResolvedValue({ errcode: TIMED_OUT, errmsg: '' });
  await (await start())(3, { amount: 100 });
  confirm.mockResolvedValueOnce(false);
  await (await start())(3, { amount: 100 });
  expect([confirm.mock.calls.length, call.mock.calls.length]).toEqual([1, 1]);
});
