/*
 * Checks that AskedCancels passes what it follows on to Unsettled, so that of five cancels just
 * the one with an unknown outcome and the one without an answer stay unanswered.
 */
import { ManualClock, type RowOutcome } from '@ob/trade';
import { expect, test } from 'vitest';
import { Unsettled } from '../../rules/common/unsettled';
import { AskedCancels } from './asked-cancels';

test('the next page knows of cancels that nobody has answered, and of no others', async () => {
  const unanswered = new Unsettled((kid) => ({ kid, status: '1' }), ['status']);
  const cancels = new AskedCancels(new ManualClock(), () => 0, unanswered);
  for (const state of ['unknown', 'done', 'refused', 'kept'] as const) {
    const outcome: RowOutcome = { row: { kid: state }, state, reason: '' };
    cancels.follow([outcome.row], Promise.resolve([outcome]));
  }
  cancels.follow([{ kid: 'on its way' }], new Promise(() => {}));
  // Lets the promise callbacks run in which outcomes are heard.
  await new Promise(setImmediate);
  expect(unanswered.unanswered().map(([kid]) => kid)).toEqual(['unknown', 'on its way']);
});
