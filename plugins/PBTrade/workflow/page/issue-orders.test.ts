/*
 * Runs closeShortPositions and makeUpWithConfirm with the popups, the store and the services
 * around them replaced, and looks at what is signed for and what compliance is asked. The spies
 * are hoisted because vitest lifts the vi.mock calls above the imports and their factories use
 * them. signedFor is shared and keeps its calls, so the second test sets its answer anew and
 * clears it before it counts.
 */
import { PBDicts, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import type { ConfirmationRequest } from '../../confirm-popups/page/open-confirmation';
import { closeShortPositions, makeUpWithConfirm } from './issue-orders';

const signedFor = vi.hoisted(() => vi.fn(async (_rows: readonly object[]) => false));
const ask = vi.hoisted(() => vi.fn());
/**
 * The serial number is built from the side of the row, so 'S0B' proves that it was asked about as
 * '0B' and not as the '0S' it began with.
 */
const checkCompliance = vi.hoisted(() =>
  vi.fn(async (rows: readonly object[]) => ({
    isCancelOrder: false,
    riskData: rows.map((row) => ({ ...row, serialNum: `S${Reflect.get(row, 'bsflag')}`, pellmarStatus: '2' })),
  })),
);
const none = vi.hoisted(() => () => ({}));

// The rest of the module stays real; this one answer lets every row through to makeUpWithConfirm's
// later steps.
vi.mock('@ob/trade', async (original) => ({ ...(await original<object>()), isCanIssueOrder: () => true }));
vi.mock('@ob/renderer', () => ({
  User: { PB_GPARAMS: {} },
  vaildNextFlow: async () => true,
  WorkflowStore: { hasNextProcessor: () => false, onNextChange: () => ({ dispose() {} }) },
}));
vi.mock('@ob/ui', () => ({ tellOutcomes: (_caption: string, outcomes: unknown) => outcomes }));
vi.mock('../../algorithms/page/algo-selections', () => ({ algoSelection: none }));
vi.mock('../../confirm-popups/page/agreement-prompt', () => ({ askToSignAgain: async () => false }));
// The real configuration over a storage that gives nothing, so no saved choice plays a part.
vi.mock('../../confirm-popups/page/config', async () => {
  const { createConfig } = await import('../../confirm-popups/common/popup-config');
  return { Config: createConfig({ getVal: () => undefined, save() {} }) };
});
vi.mock('../../confirm-popups/page/open-confirmation', () => ({ openConfirmation: ask }));
vi.mock('../../confirm-popups/page/row-quotes', () => ({ rowQuotes: () => ({ dispose() {} }) }));
vi.mock('../../confirm-popups/page/send-order', () => ({
  orderHost: { isSigned: async () => true, checkCompliance },
  signedForWatched: signedFor,
}));
// With no orders under it, the sale of the second test has nothing that may still match and gets
// as far as the confirmation.
vi.mock('../../data/page/trade-data', () => ({
  tradeCacheStore: {
    ...{ untold: {}, stock: none, asset: () => undefined, quote: none, placedInstrs: () => [], ordersOf: () => [] },
  },
}));
vi.mock('../../disclosures/page/algo-auth-check', () => ({
  algoAuthFault: () => '',
  mayUseAlgorithm: async () => true,
}));
vi.mock('../../rules/page/order-rules', () => ({ algorithms: {} }));
vi.mock('../common/issue-terms', () => ({
  IssueTerms: class {
    take() {}
  },
}));
vi.mock('./exchange-host', none);
vi.mock('./issue-panel', () => ({ IssueHeader: none, IssueParams: none }));

test('who buys back a watched security that he has sold short signs for it, or is asked nothing more', async () => {
  const position: TradeRow = { projectid: 1, market: '1', stkcode: '600066', [PBDicts.FN_EX_SHORT_HOLD_QTY]: 100 };
  const outcomes = await closeShortPositions([position]);
  // The position has no side of its own: '5B' shows that it was made into an order row before the
  // signature was asked for.
  expect(signedFor.mock.calls[0]?.[0]).toMatchObject([{ stkcode: '600066', bsflag: '5B' }]);
  expect([outcomes, ask.mock.calls.length]).toMatchObject([[{ state: 'kept', reason: '未签署风险揭示书' }], 0]);
});

test('who makes up a sale as a purchase signs for that, and the compliance service is asked about it', async () => {
  signedFor.mockResolvedValue(true);
  let sent: TradeRow = {};
  // Acts as the user who changes the side in the confirmation. Earlier calls are cleared so that
  // only the signature asked for by `allows` is counted.
  ask.mockImplementationOnce(async ({ rows, allows }: ConfirmationRequest) => {
    signedFor.mockClear();
    // `allows` writes the compliance numbers into the very object it is given, so `sent` can be
    // examined after the call.
    sent = { ...rows[0], bsflag: '0B' };
    expect(await allows!([sent])).toBe(true);
  });
  const sale = { kid: '7', projectid: 1, market: '1', stkcode: '600066', bsflag: '0S', instrqty: 100, instrprice: 10 };
  await makeUpWithConfirm([sale]);
  expect(signedFor.mock.calls.map(([rows]) => rows)).toMatchObject([[{ stkcode: '600066', bsflag: '0B' }]]);
  expect(sent).toMatchObject({ serialNum: 'S0B', pellmarStatus: '2' });
});
