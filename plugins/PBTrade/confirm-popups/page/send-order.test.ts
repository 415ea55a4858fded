/*
 * Runs the ways an order takes from its form to the request, with the rules, popups and caches
 * replaced by stubs. `signature.id` decides whether the user signs for a watched security, `sent`
 * records what would go out, and `toast` what he is told. The settings say that he wants no
 * question, so no confirmation is opened, and the tests look at what still has to happen without
 * one.
 */
import { OriParamValue, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { sendOrder } from './send-order';

/**
 * Mock factories are moved above the imports, so what they share with the tests has to be hoisted
 * too.
 */
const signature = vi.hoisted(() => ({ id: '' }));
const toast = vi.hoisted(() => vi.fn());
/**
 * One mock serves ordinary instructions and the exercise of options, so its calls count both.
 */
const sent = vi.hoisted(() => vi.fn(async (_request: InstrOrderRequest) => [{ errcode: 0, errmsg: '' }]));

vi.mock('@ob/renderer', () => ({
  AppDispatcher: { handleViewAction() {} },
  api: {},
  CacheStore: { data: { pellmarRiskList: [] } },
  firmClock: { now: () => 0 },
  host: { prefs: { getPref: () => ({ checkAsset: false }) } },
  User: {},
}));
vi.mock('@ob/ui', () => ({ toast }));
vi.mock('../../data/page/trade-data', () => ({
  tradeCacheStore: { untold: { lost: [], doubtfulIn: () => [], watchDoubts: () => () => [] }, asset() {} },
}));
// The module under test makes one of these and calls `onOvertaken` as it loads, so the stub needs
// the method.
vi.mock('../common/target-orders', () => ({
  TargetOrders: class {
    onOvertaken() {}
  },
}));
vi.mock('../../rules/page/order-rules', () => ({
  orderRulesRegistry: {
    instr: { common: { instrOrderMulti: sent } },
    stockOption: { execute: { doOrderForStockOptionExecute: sent } },
  },
}));
vi.mock('../../rules/page/named-few', () => ({}));
vi.mock('../../conditions/page/unheard-conditions', () => ({
  unheardConditions: { besideOrders: () => ({ text: '', cameSince: () => [] }) },
}));
vi.mock('../../order-entry/page/accounts/trade-accounts', () => ({}));
vi.mock('../../order-entry/page/order-host', () => ({}));
vi.mock('./agreement-prompt', () => ({ askToSignAgain: async () => false }));
vi.mock('./compliance-popups', () => ({ EntrustErrorPopup() {}, ComplianceRiskPopup() {} }));
vi.mock('./open-confirmation', () => ({}));
// `createConfig` is the real one, fetched inside the factory. Each popup key gets `noLongerRemind:
// true`.
vi.mock('./config', async () => {
  const { createConfig } = await import('../common/popup-config');
  return { Config: createConfig({ getVal: () => ({ noLongerRemind: true }), save() {} }) };
});
// An empty id stands for a user who doesn't sign: the rows are marked all the same, but the answer
// is false and the order is kept.
vi.mock('../../disclosures/page/disclosures', () => ({
  signedForReits: async () => true,
  async showMonitoredStockRiskTipPopup({ orderData }: { orderData: TradeRow[] }) {
    for (const row of orderData) row['monitorStockSignStr'] = signature.id;
    return signature.id !== '';
  },
}));

/**
 * Name, expected `avlcheckflag`, and a function that fetches the sender when its test runs.
 */
const ways = [
  ['the form', '1', async () => sendOrder],
  ['simple trade', '3', async () => (await import('../../simple-trade/page/simple-desk')).sendSimple],
  [
    'an intention',
    '1',
    async () => {
      const { sendIntention } = await import('../../intentions/page/intention-send');
      return sendIntention({ selectSno: '7', getSDK: () => undefined, checkState: () => '', checkPrice: () => '' });
    },
  ],
] as const;

test.each(ways)(
  'who buys a watched security in %s signs for it first, and his order names that',
  async (_where, avlcheckflag, way) => {
    const send = await way();
    signature.id = '';
    sent.mockClear();
    // Each call builds new rows, so the empty signature of the first try can't reach the second.
    const order = () => send({ datas: [{ projectid: 1, market: '1', stkcode: '600066', qty: 100 }] }, {} as never);
    // Unsigned, the order comes back as kept and nothing was sent. The next try, with an id, is
    // therefore the first call of `sent`.
    expect([await order(), sent.mock.calls.length]).toMatchObject([[{ state: 'kept' }], 0]);
    signature.id = 'signed';
    expect(await order()).toMatchObject([{ state: 'done' }]);
    const { datas, params } = sent.mock.calls[0]![0];
    // he has turned off that the firm looks at his money
    expect(params).toMatchObject({ avlcheckflag });
    const [row] = datas!;
    expect(OriParamValue.getVal(row!['ori_paramvalue'], OriParamValue.Module.TradePanel)['zdzqSignId']).toBe('signed');
  },
);

// The user signs here, so a missing signature can't be what stops the order: the refusal has to
// carry the text that `checkState` returns.
test('an intention that its manager takes back while its user signs is not ordered, also where he wants no question', async () => {
  const { sendIntention } = await import('../../intentions/page/intention-send');
  signature.id = 'signed';
  sent.mockClear();
  const revoked = '交易意向已撤销，未下达指令';
  const intention = { selectSno: '7', getSDK: () => undefined, checkState: () => revoked, checkPrice: () => '' };
  const outcomes = await sendIntention(intention)({ datas: [{ projectid: 1, qty: 100 }] }, {} as never);
  expect([outcomes, sent.mock.calls.length]).toMatchObject([[{ state: 'refused', reason: revoked }], 0]);
});

test('who wants no question hears what it would have said, also where no compliance service has a say', async () => {
  const { sendExercise } = await import('../../options/page/exercise-send');
  await sendExercise({ datas: [{ projectid: 1, qty: 1 }] }, { tips: '行情中断' } as never);
  // The list has to match in length as well: one toast and no other.
  expect(toast.mock.calls).toMatchObject([[{ content: '行情中断' }]]);
});
