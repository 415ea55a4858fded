import { PBDicts, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { closeShortPositions } from './issue-orders';

const signedFor = vi.hoisted(() => vi.fn(async (_rows: readonly object[]) => false));
const ask = vi.hoisted(() => vi.fn());
const none = vi.hoisted(() => () => ({}));

vi.mock('@ob/renderer', () => ({
  User: {},
  WorkflowStore: { hasNextProcessor: () => false, onNextChange: () => ({ dispose() {} }) },
}));
vi.mock('@ob/ui', () => ({ tellOutcomes: (_caption: string, outcomes: unknown) => outcomes }));
vi.mock('../../algorithms/page/algo-selections', () => ({ algoSelection: none }));
vi.mock('../../confirm-popups/page/agreement-prompt', none);
vi.mock('../../confirm-popups/page/config', async () => {
  const { createConfig } = await import('../../confirm-popups/common/popup-config');
  return { Config: createConfig({ getVal: () => undefined, save() {} }) };
});
vi.mock('../../confirm-popups/page/open-confirmation', () => ({ openConfirmation: ask }));
vi.mock('../../confirm-popups/page/row-quotes', () => ({ rowQuotes: () => ({ dispose() {} }) }));
vi.mock('../../confirm-popups/page/send-order', () => ({ orderHost: {}, signedForWatched: signedFor }));
vi.mock('../../data/page/trade-data', () => ({
  tradeCacheStore: { untold: {}, stock: none, asset: () => undefined, quote: none, placedInstrs: () => [] },
}));
vi.mock('../../disclosures/page/algo-auth-check', () => ({ algoAuthFault: () => '' }));
vi.mock('../../rules/page/order-rules', () => ({ algorithms: {} }));
vi.mock('../common/issue-terms', () => ({
  IssueTerms: class {
    take() {}
  },
}));
vi.mock('./exchange-host', none);
vi.mock('./issue-panel', none);

test('who buys back a watched security that he has sold short signs for it, or is asked nothing more', async () => {
  const position: TradeRow = { projectid: 1, market: '1', stkcode: '600066', [PBDicts.FN_EX_SHORT_HOLD_QTY]: 100 };
  const outcomes = await closeShortPositions([position]);
  expect(signedFor.mock.calls[0]?.[0]).toMatchObject([{ stkcode: '600066', bsflag: '5B' }]);
  expect([outcomes, ask.mock.calls.length]).toMatchObject([[{ state: 'kept', reason: '未签署风险揭示书' }], 0]);
});
