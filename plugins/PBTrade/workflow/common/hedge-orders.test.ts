/*
 * Checks how an approval of hedges is split: what is only left to be ordered goes to
 * `batchInstrApprove`, the rest to `orderAdapter`. `open` builds a fresh host for each scenario,
 * and its `sent` reads the same `publicCache` that the approval writes to, so it shows what
 * success or refusal leaves behind. `withBothLegs` is checked by itself on plain rows.
 */
import { type Callback, type LbmAnswer, type TradeRow, userPostsOf } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { PublicCache } from '../../data/common/public-cache';

import { sentHedges } from '../../hedges/common/hedge-types';
import { type HedgeHost, HedgeInstrApproveExec, withBothLegs } from './hedge-orders';

function open(answer: LbmAnswer = { errno: 0 }) {
  const publicCache = new PublicCache();
  // Answers at once: a non-zero `errno` goes in as the callback's error, anything else as its
  // answer.
  const reply = (_rows: readonly TradeRow[], callback?: Callback) =>
    answer.errno ? callback?.(answer, null) : callback?.(null, answer);
  const requests = { batchInstrApprove: vi.fn(reply) };
  const orderAdapter = vi.fn(async (_rows: readonly TradeRow[]) => []);
  const host: HedgeHost = { publicCache, requests, adapter: { orderAdapter }, posts: () => userPostsOf('assessor') };
  return { host, sent: sentHedges(publicCache), requests, orderAdapter };
}

/** The first waits for nobody else, the others for one more step and for a cancel. */
const last = { flowtype: '1', instrsno: 1, hedgeuuid: 'h1', FN_EX_CURRENT_INSTROPERTYPE: '1' };

test('a hedge that is passed is left to be ordered by its terms; a step on its way goes on as any other', async () => {
  const onItsWay = { ...last, flowtype: '6', transfer_location: 1, instrsno: 2, hedgeuuid: 'h2' };
  const good = open();
  await HedgeInstrApproveExec(good.host, [last, onItsWay]);
  expect(good.requests.batchInstrApprove.mock.calls.map(([rows]) => rows)).toEqual([[last]]);
  expect(good.orderAdapter.mock.calls[0]![0]).toEqual([onItsWay]);
  expect([Object.keys(good.sent.toOrder), Object.keys(good.sent.invalid)]).toEqual([['h1'], ['h1']]);

  const bad = open({ errno: 5, errmsg: '不行' });
  const outcomes = await HedgeInstrApproveExec(bad.host, [last]);
  expect(outcomes.map(({ state, reason }) => [state, reason])).toEqual([['refused', '不行']]);
  // Both entries are set before the request goes out. As 'h1' wasn't known before and its only leg
  // is refused, they are taken out again.
  expect([bad.sent.toOrder, bad.sent.invalid]).toEqual([{}, {}]);
});

test('who answers one leg of a hedge is asked about both, and about no other hedge', () => {
  const row = (kid: string, hedgeuuid: string) => ({
    ...{ kid, hedgeuuid, ishedgestategy: hedgeuuid ? '1' : '0' },
    market: kid === 'futures' ? 'F' : '1',
  });
  const all = [row('shares', 'h1'), row('futures', 'h1'), row('other', 'h2'), row('single', '')];
  const asked = (...kids: string[]) => {
    const chosen = all.filter(({ kid }) => kids.includes(kid));
    return withBothLegs(chosen, all).map(({ kid }) => kid);
  };
  // 'futures' wasn't chosen: it is added from `all` by its `hedgeuuid` and put in front. 'single'
  // is no hedge, so it follows the legs.
  expect(asked('shares', 'single')).toEqual(['futures', 'shares', 'single']);
  expect(asked('single')).toEqual(['single']);
});
