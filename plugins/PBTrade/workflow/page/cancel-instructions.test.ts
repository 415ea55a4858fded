/*
 * Checks the order of two calls for both ways of cancelling: the cancel goes out before the
 * running strategies are counted. The modules around `cancel-instructions` are replaced by stubs,
 * and two of these write a word into one shared list that the test compares.
 */
import { instrSource } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { cancelAtOnce, cancelWithConfirm } from './cancel-instructions';

/**
 * Mock factories are lifted above ordinary statements, so the list they write to has to be hoisted
 * as well.
 */
const asked = vi.hoisted((): string[] => []);

vi.mock('@ob/ui', () => ({ followOutcomes() {}, tellOutcomes() {}, toast() {} }));
// With `noLongerRemind` set, `cancelWithConfirm` counts as silent, so the confirmation itself can
// be an empty stub.
vi.mock('../../confirm-popups/page/config', () => {
  const settingHandler = { getVal: () => ({ noLongerRemind: true }) };
  return { Config: { pageConf: { stockCancelInstr: { settingHandler } } } };
});
vi.mock('../../confirm-popups/page/open-confirmation', () => ({}));
vi.mock('../../confirm-popups/page/top-info', () => ({}));
vi.mock('../../data/page/trade-data', () => ({
  tradeCacheStore: {
    ...{ getInstr() {}, getOrder() {}, getMatchByInstrkid: () => [] },
    on: () => ({ dispose() {} }),
  },
}));
vi.mock('../../options/page/option-desk', () => ({ splitRunner: { taskSize: 0 } }));
vi.mock('../../strategies/page/desk', () => ({ runningInstances: async () => void asked.push('strategies') }));
vi.mock('./divergence', () => ({ checkNextPersons: async () => true }));
vi.mock('../../rules/page/order-rules', () => ({
  orderRulesRegistry: {
    instr: {
      common: {
        ...{ filterStopAddOrderData: () => ({ filterData: [] }), stopAddOrder: async () => [] },
        calcCancelData: ({ datas }: { datas: unknown[] }) => ({ filterData: datas }),
        async cancelOrder({ datas }: { datas: object[] }) {
          asked.push('cancel');
          return datas.map((row) => ({ row, state: 'done', reason: '' }));
        },
      },
    },
  },
}));

test.each([
  ['of a page that has asked', cancelAtOnce],
  ['without a question', cancelWithConfirm],
])(
  'a cancel %s leaves before anybody is asked what goes on: the firm answers one after the other',
  async (_name, cancel) => {
    // Both cases share the list.
    asked.length = 0;
    await cancel([{ kid: 'a', instrsno: 1, instrsource: instrSource.strategy }]);
    // The count starts from a timer, so it may come after the cancel has resolved.
    await vi.waitFor(() => expect(asked).toEqual(['cancel', 'strategies']));
  },
);
