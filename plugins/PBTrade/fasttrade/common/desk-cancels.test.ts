/*
 * Presses cancel-all on a desk that has one instruction in force and no orders, and checks the one
 * warning its user gets. The host is a set of stubs, and the hedge key decides which warning is
 * due.
 */
import { instr_status_const, ManualClock } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { DeskCancels } from './desk-cancels';

const instr = { kid: 'a', projectid: 1, market: '1', stkcode: '600000', instrstkstatus: instr_status_const.valid };

test.each([
  ['what is still with a dealer stays', '', /^1条指令尚未委托/],
  ['a hedge goes on, and not of its instructions besides', 'h', /^期现单1条未随全撤终止/],
])('who takes back all hears that %s', async (_name, hedgeuuid, text) => {
  const toast = vi.fn();
  const cancelAtOnce = vi.fn();
  const cancels = new DeskCancels({
    clock: new ManualClock(),
    cache: {
      getInstr: () => new Map([[instr.kid, { ...instr, hedgeuuid }]]),
      getOrder: () => new Map(),
      ordersOf: () => [],
    },
    recent: { meet() {}, of: () => [], rowOf: () => undefined },
    ticks: { focus: null, sortIndex: { index: [] }, isTicked: () => false, setAll() {} },
    trade: { cancelling() {}, isLeaving: false, reorder: { refused() {} } },
    ...{ late: new Set(), keepAwaited() {}, projectid: () => 1, isByBatch: () => false, canCancel: () => true },
    ...{
      sending: () => [],
      // An empty key leaves no hedge running, so the instruction counts as idle; with h it belongs
      // to a running hedge and isn't reported a second time.
      hedgesOf: () => ({ ordering: [hedgeuuid].filter(Boolean), sending: [] }),
      recordsNote: () => '',
    },
    ...{ toast, cancelAtOnce },
  } as never);
  await cancels.cancel('all');
  expect(toast).toHaveBeenCalledWith(
    expect.objectContaining({ type: 'warning', content: expect.stringMatching(text) }),
  );
  // An info toast that nothing can be cancelled comes too, so only warnings are counted.
  const warnings = toast.mock.calls.filter(([{ type }]) => type === 'warning');
  expect(warnings).toHaveLength(1);
  expect(cancelAtOnce).not.toHaveBeenCalled();
});
