/*
 * Tests when sendHedge asks before it sends, and what happens when the world changes while the
 * question is open. The form, the popup and the request are fakes, but the record of unanswered
 * orders and the code that finds a doubt in it are real. The tests steer the fakes through shared
 * holders and count the calls, so they depend on running in order and on clearing those counts.
 */
import { TIMED_OUT, toDataset } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { doubtOfOrders, NEXT_DAY } from '../../confirm-popups/common/send-order';
import { UntoldInstrs } from '../../data/common/untold-instrs';
import type { HedgeOrder } from '../common/hedge-order';
import { sendHedge } from './hedge-send';

/**
 * vi.mock is lifted above the imports, so what its factories use has to be created in vi.hoisted.
 * The values sit in objects so that a test can change them after the mocks are made.
 */
const { untold, ask, order, hint, day, isAsked } = vi.hoisted(() => ({
  day: { now: '20270108' },
  isAsked: { now: false },
  untold: { now: undefined as unknown },
  ...{ ask: vi.fn(), hint: vi.fn() },
  order: vi.fn(async () => ({ errcode: 0, errmsg: '' })),
}));

vi.mock('@ob/renderer', () => ({ AppDispatcher: { handleViewAction() {} }, serverClock: { now: () => new Date(0) } }));
// The user has switched the question off unless a test sets isAsked.
vi.mock('../../confirm-popups/page/config', () => {
  const settingHandler = { getVal: () => ({ noLongerRemind: !isAsked.now }) };
  return { Config: { pageConf: { hedgeOrder: { popupKey: 'hedgeOrder', settingHandler } } } };
});
vi.mock('../../confirm-popups/page/open-confirmation', () => ({ openConfirmation: ask }));
// Reads `untold` at each call, so every test can put its own record there.
vi.mock('../../confirm-popups/page/send-order', () => ({
  doubtAbout: (rows: Parameters<typeof doubtOfOrders>[1]) => doubtOfOrders(untold.now as UntoldInstrs, rows),
  hint,
  orderHost: { day: () => day.now },
}));
vi.mock('../../data/page/trade-data', () => ({ tradeCacheStore: { asset() {} } }));
vi.mock('../../data/page/trade-requests', () => ({ tradeRequestService: {} }));
vi.mock('../../disclosures/page/disclosures', () => ({ signedForReits: async () => true }));
vi.mock('../../rules/page/order-rules', () => ({ orderRulesRegistry: {} }));
vi.mock('../common/hedge-form', () => ({ hedgeTermsOf: () => ({}) }));
vi.mock('../common/hedge-order', () => ({ CHANGED: '' }));
vi.mock('../common/hedge-request', () => ({ createHedgeOrderDataMulti: () => () => ({}) }));
vi.mock('../common/hedge-sending', () => ({ orderHedge: order }));
vi.mock('../common/hedge-texts', () => ({ getHedgeModeBasisTips: () => ({}) }));
vi.mock('./hedge-chase', () => ({ chaseFault: () => '', chaseOf() {} }));

const leg = { projectid: 1, market: 'F', stkcode: 'IF2403', bsflag: '0a' };
/**
 * The least that sendHedge reads before the mocked parts take over: no shares and one futures row,
 * which also stands for the hedge in the outcome.
 */
const legs = { stocks: { rows: [] }, futuresRows: [leg], futuresSummary: {}, stockAccount: {}, stockChoice: {} };
const form = legs as unknown as HedgeOrder;

test('who wants no question hears what it would have said', async () => {
  untold.now = new UntoldInstrs();
  await sendHedge(form, '2只成分股停牌，不下单');
  // Without a question the warning would be lost, so it has to come as a hint, and the order goes
  // out once.
  expect([hint.mock.calls, order.mock.calls.length]).toEqual([[['2只成分股停牌，不下单']], 1]);
  order.mockClear();
});

test('a hedge that is agreed to on the next morning goes out at no price of the day before', async () => {
  untold.now = new UntoldInstrs();
  order.mockClear();
  // The day turns while the question is open, and then the user agrees. sendHedge tied the order
  // to the day on which the button was pressed, so this yes comes too late.
  ask.mockImplementationOnce(({ rows, confirmed }) => {
    day.now = '20270111';
    return confirmed(rows, '');
  });
  // The question is switched on for this test alone and off again right after the call, as the
  // next test relies on that.
  isAsked.now = true;
  const outcomes = await sendHedge(form, '');
  isAsked.now = false;
  expect([outcomes, order.mock.calls.length]).toMatchObject([[{ state: 'refused', reason: NEXT_DAY }], 0]);
  // The next test counts the questions from zero.
  ask.mockClear();
});

test('who wants no question, and says no to a hedge that arrives while he reads, is asked before he sends the same', async () => {
  const sent = new UntoldInstrs();
  untold.now = sent;
  // The same fields and values as the form's leg, so that the earlier order is recognised as the
  // same one.
  const ft_instrstk = toDataset([...Object.keys(leg), 'ori_paramvalue'], [[...Object.values(leg), '{}']]);
  // An order is sent and its answer times out, which leaves open whether it arrived. That doubt
  // makes sendHedge ask, though the user wants no question.
  sent.sending('a', { ft_instrstk }, 0, () => 1);
  sent.answered('a', { errcode: TIMED_OUT }, 10_000);
  // While the question is open the order turns out to have arrived. Returning nothing means that
  // the user said no. The fake stays in place for both rounds, unlike the one-time fake above.
  ask.mockImplementation(async () => {
    sent.answered('a', { errcode: 0 }, 12_000);
    sent.release('a');
    // he reads on for so long that it is no news any more
    for (const at of [15_000, 30_000]) sent.wantsCheck(at);
  });
  // Two tries, each ending in a no: the questions count up to 1 and then 2, and nothing is sent. A
  // missing second question would mean that the same hedge could go out twice unnoticed.
  for (const times of [1, 2]) {
    await sendHedge(form, '');
    expect([ask.mock.calls.length, order.mock.calls.length]).toEqual([times, 0]);
  }
});
