import { Constants, type LbmAnswer, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { PublicCache } from '../../data/common/public-cache';
import type { Callback } from '../../data/common/request-service';
import { HedgeBatchOrder, type HedgeHost, HedgeInstrApproveExec } from './hedge-orders';

const { hedgeSplitOrder, hedgeAddOrder } = Constants.publicCacheName;

function open(answer: LbmAnswer = { errno: 0 }, isAssessor = true) {
  const publicCache = new PublicCache();
  const reply = (_rows: readonly TradeRow[], callback?: Callback) =>
    answer.errno ? callback?.(answer, null) : callback?.(null, answer);
  const requests = { batchOrder: vi.fn(reply), batchInstrApprove: vi.fn(reply) };
  const orderAdapter = vi.fn(async (_rows: readonly TradeRow[]) => []);
  const host: HedgeHost = { publicCache, requests, adapter: { orderAdapter }, isAssessor: () => isAssessor };
  return { host, publicCache, requests, orderAdapter };
}

test('the parts of a long order go out as they are asked for, each once', () => {
  const { host, publicCache, requests } = open();
  const parts = [1, 2, 3, 4, 5].map((instrsno) => [{ instrsno }]);
  publicCache.setCache(hedgeSplitOrder, { h1: { leg: [...parts] } });
  const next = (num: number) => HedgeBatchOrder(host, { hedgeuuid: 'h1', firstKeyId: 'leg', num });
  next(2);
  expect(requests.batchOrder.mock.calls.map(([part]) => part)).toEqual(parts.slice(0, 2));
  expect(publicCache.getCache(hedgeSplitOrder)).toEqual({ h1: { leg: parts.slice(2) } });
  HedgeBatchOrder(host, { hedgeuuid: 'other', firstKeyId: 'leg', num: 9 });
  next(10);
  expect([requests.batchOrder.mock.calls.length, publicCache.getCache(hedgeSplitOrder)]).toEqual([5, {}]);
});

test('an assessor approves what advisers placed and carries out the rest; a refusal is forgotten', async () => {
  const legs = ['3', '4'].map((flowtype, index) => ({ flowtype, instrsno: index, hedgeuuid: 'h1' }));
  const good = open();
  await HedgeInstrApproveExec(good.host, legs);
  expect(good.requests.batchInstrApprove.mock.calls.map(([rows]) => rows)).toEqual([[legs[0]]]);
  expect(good.orderAdapter.mock.calls[0]![0]).toEqual([legs[1]]);
  expect(good.publicCache.getCache(hedgeAddOrder)).toEqual({ h1: { hedgeuuid: 'h1' } });

  const bad = open({ errno: 5, errmsg: '不行' }, false);
  const outcomes = await HedgeInstrApproveExec(bad.host, legs);
  expect(outcomes.map(({ state, reason }) => [state, reason])).toEqual([
    ['refused', '不行'],
    ['refused', '不行'],
  ]);
  expect(bad.publicCache.getCache(hedgeAddOrder)).toEqual({});
});
