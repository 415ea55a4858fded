/*
 * Checks that subscribe repeats a failed request after a pause, and tells the user once three
 * tries have failed.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import type { LbmResult } from './calls';
import { subscribe } from './login-subscription';

const counts = { keys: ['pidCounts'], rows: [['2']], colnum: 1, rownum: 1 };

// In the second case the fourth code, a success, is never taken, as subscribe stops after three
// tries.
it.each([
  ['asks again when the first call fails', [5, 0], ['counts 2']],
  ['tells the user when the records do not come', [5, 5, 5, 0], ['told']],
])('%s', async (_what, errcodes, expected) => {
  const heard: string[] = [];
  const clock = new ManualClock();
  const callLBMAsync = async () =>
    ({ errcode: errcodes.shift(), errmsg: '', jdata: { data: [{}, counts] } }) as unknown as LbmResult;
  const messages = {
    bindPidCounts: (given?: { pidcounts?: unknown }) => void heard.push(`counts ${given?.pidcounts}`),
    bindFixUserFilter: () => {},
  };
  const showMessage = () => void heard.push('told');
  const done = subscribe({ clock, api: { callLBMAsync }, messages, showMessage }, { miniMode: 0, lightMode: 0 });
  for (let step = 0; step < 3; step++) {
    // The failed call must settle and start its pause before the clock moves, or the advance would
    // miss it.
    await new Promise(setImmediate);
    clock.advance(5000);
  }
  await done;
  expect(heard).toEqual(expected);
});
