import { instr_status_const, ManualClock } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { DeskCancels } from './desk-cancels';

const instr = { kid: 'a', projectid: 1, market: '1', stkcode: '600000', instrstkstatus: instr_status_const.valid };

test('who takes back all hears that what is still with a dealer stays', async () => {
  const toast = vi.fn();
  const cancelAtOnce = vi.fn();
  const cancels = new DeskCancels({
    clock: new ManualClock(),
    cache: { getInstr: () => new Map([[instr.kid, instr]]), getOrder: () => new Map(), ordersOf: () => [] },
    recent: { meet() {}, of: () => [], rowOf: () => undefined },
    ticks: { focus: null, sortIndex: { index: [] }, isTicked: () => false, setAll() {} },
    trade: { cancelling() {}, isLeaving: false, reorder: { refused() {} } },
    ...{ late: new Set(), keepAwaited() {}, projectid: () => 1, isByBatch: () => false, canCancel: () => true },
    ...{ sending: () => [], hedgesOf: () => ({ ordering: [], sending: [] }), recordsNote: () => '' },
    ...{ toast, cancelAtOnce },
  } as never);
  await cancels.cancel('all');
  expect(toast).toHaveBeenCalledWith(
    expect.objectContaining({ type: 'warning', content: expect.stringMatching(/^1条指令尚未委托/) }),
  );
  expect(cancelAtOnce).not.toHaveBeenCalled();
});
