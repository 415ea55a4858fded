/*
 * Checks through createOrderHost that an algorithm is refused as soon as one of the accounts may
 * not use it. The modules around the host are mocked, which leaves the accounts' own permission
 * check to tell the cases apart.
 */
import { QXAlgoType } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { createOrderHost } from './order-host';

vi.mock('@ob/renderer', () => ({
  CacheStore: { data: { algoOpenPrivilege: [] } },
  host: { configs: { getInstance: () => ({}) } },
}));
vi.mock('@ob/ui', () => ({}));
vi.mock('../../confirm-popups/page/send-order', () => ({}));
vi.mock('../../rules/page/order-rules', () => ({ orderRulesRegistry: {} }));
vi.mock('../../data/page/follow-or-ask', () => ({ followOrAsk: vi.fn() }));
// Only account 1 may use the algorithm; any other id is refused.
vi.mock('../../data/page/trade-data', () => ({
  tradeCacheStore: { asset: (projectid: number) => ({ projectid, checkAlgoAuth: () => projectid === 1 }) },
}));

test('no form leaves the order of an account to an algorithm that the account may not use', async () => {
  const selectStore = { type: 'QXAlgo', algoType: QXAlgoType.KF_TWAP };
  const algorithm = { selectType: 'QXAlgo', selectStore };
  const { algorithmRefusal } = createOrderHost({} as never, vi.fn(), 'instr_trade', algorithm);
  const refusalFor = (...projectids: number[]) =>
    algorithmRefusal?.(projectids.map((projectid) => ({ projectid })) as never, algorithm);
  // Account 1 alone passes with undefined. Together with account 2 the whole order is refused, so
  // one permitted account doesn't cover the others.
  expect([await refusalFor(1), await refusalFor(1, 2)]).toEqual([
    undefined,
    '该算法涉及增值佣金收费，请联系客户经理进行申请',
  ]);
});
