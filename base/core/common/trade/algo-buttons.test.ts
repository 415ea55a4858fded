/*
 * Runs getAlgoBtnStatus for the user with id 12 on small rows and compares the result as one line
 * of text. The helper algo builds a row placed by that user, each case overrides what it needs,
 * and the pairs of shown and disabled flags become words such as stop(off).
 */
import { expect, test } from 'vitest';
import { PBDicts as F } from '../vocabulary/pbdicts';
import { getAlgoBtnStatus } from './algo-buttons';
import type { TradeRow } from './row';

const algo = (status: string, more: TradeRow = {}): TradeRow => ({
  ...{ [F.FN_INSTRSUBTYPE]: 'a', [F.FN_DIRECTOPERID]: '12', [F.FN_ALGO_STATUS]: status, [F.FN_EX_INSTRSTATUS]: '08' },
  ...more,
});
/**
 * Both fields are needed to turn the stop button off; the failure code or the waiting status alone
 * leaves it working.
 */
const failedChange = { [F.FN_ALGO_FAIL_STATUS]: 'K', [F.FN_EX_INSTRSTATUS]: '04' };

test.each([
  ['one that runs can be stopped', algo('0'), 'stop edit'],
  ['one that stands can go on', algo('9'), 'restart edit'],
  ['one that is starting waits', algo('A'), 'restart(off) edit(off)'],
  ['one that has ended does nothing more', algo('2'), 'restart(off) edit'],
  ['some can never be stopped from here', algo('0', { [F.FN_STRATEGY_ID]: 8014 }), 'stop(off) edit'],
  ['while a change that failed waits for somebody, nothing is stopped', algo('0', failedChange), 'stop(off) edit'],
  [
    'a group stands when all that is open in it stands',
    algo('0', { instrDetail: [algo('9'), algo('2')] }),
    'restart edit',
  ],
  ['others have no buttons', algo('0', { [F.FN_DIRECTOPERID]: 112 }), ''],
])('%s', (_what, row, shown) => {
  const buttons = getAlgoBtnStatus(row, 12);
  // A disabled flag on a hidden button leaves no trace: for 8014 disabledRestart is set too, yet
  // the text has no restart.
  const write = (name: string, isShown: boolean, isOff: boolean) => (isShown ? [isOff ? `${name}(off)` : name] : []);
  const written = [
    ...write('restart', buttons.restart, buttons.disabledRestart),
    ...write('stop', buttons.stop, buttons.disableStop),
    ...write('edit', buttons.edit, buttons.disableEdit),
  ];
  expect(written.join(' ')).toBe(shown);
});
