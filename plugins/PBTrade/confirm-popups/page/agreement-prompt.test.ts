/*
 * Plays one user who is asked twice, before and after signing. The renderer, the popup and the
 * trade data are replaced by small fakes that share one mutable state.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { askToSignAgain } from './agreement-prompt';

/**
 * Hoisted because the mock factories run before the module's ordinary constants exist.
 */
const world = vi.hoisted(() => ({ list: [] as TradeRow[], signed: false, showAsync: vi.fn(async () => ({ idx: 1 })) }));

vi.mock('@ob/renderer', () => ({
  CacheStore: { data: { algoOpenPrivilege: [{ openAlgoId: 'A', strategyType: 'B' }] } },
  systemDict: { algo_service_providers: { raws: [{ subitem: 'A', subitemname: 'JN' }] } },
}));
vi.mock('@ob/ui', () => ({ Popup: { showAsync: world.showAsync } }));
vi.mock('../../data/page/trade-data', () => ({
  tradeCacheStore: {
    asset: () => ({ exfundacct: '66' }),
    stock: () => ({ stktype: 'e' }),
    getAgreementResignList: () => world.list,
  },
}));
vi.mock('../../data/page/trade-requests', () => ({
  async renewAgreements() {
    // The list is emptied only by a renewal, so the second answer proves that the prompt fetched
    // it anew.
    if (world.signed) world.list = [];
  },
}));

test('who has signed since the login isn’t sent to sign again', async () => {
  world.list = [{ agree_id_type: '1076', fund_account: '66', sub_type: 'JN' }];
  const selectStore = { type: 'QXAlgo', algoType: 'A' };
  const about = { businessType: 'fund_trade', algorithm: { selectType: 'QXAlgo', selectStore } } as never;
  const ask = () => askToSignAgain([{ projectid: 1, market: '1', stkcode: '510300' }], about);
  // The faked popup answers with button 1, which leads nowhere, and the result still is true.
  expect([await ask(), world.showAsync.mock.calls.length]).toEqual([true, 1]);
  world.signed = true;
  expect([await ask(), world.showAsync.mock.calls.length]).toEqual([false, 1]);
});
