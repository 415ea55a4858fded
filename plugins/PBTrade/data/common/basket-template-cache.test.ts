/*
 * Checks what deleting a basket template reports and what it leaves in the cache, by pairing an
 * answer to the deletion with an answer to the list query that follows it. A hand-made cache holds
 * template 7 at the start.
 */
import { TIMED_OUT, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { BasketTemplateCache } from './basket-template-cache';
import type { TradeCacheStore } from './trade-cache-store';

const unanswered = { errcode: TIMED_OUT, errmsg: '没有应答' };
const refused = { errcode: 7, errmsg: '没有权限' };
const done = { errcode: 0, errmsg: '' };

test.each([
  ['was deleted', done, done, [], 'done', []],
  ['was deleted, and the list does not come', done, unanswered, ['7'], 'done', []],
  ['was refused', refused, done, ['7'], 'refused', ['7']],
  ['has no answer, and the list is without it', unanswered, done, [], 'done', []],
  ['has no answer, and the list still has it', unanswered, done, ['7'], 'unknown', ['7']],
  ['has no answer, nor has the list', unanswered, unanswered, [], 'unknown', ['7']],
])('a template that %s', async (_what, answer, listed, listedIds, state, left) => {
  let templates: readonly TradeRow[] = [{ indexid: '7' }];
  const told = (ids: string[]) => ({ data: ids.map((indexid) => ({ indexid })), more: [] });
  const cache = {
    getBasketInfo: () => templates,
    setBasketInfo: (rows: readonly TradeRow[]) => (templates = rows),
    emit: () => {},
  };
  const baskets = new BasketTemplateCache({
    cache: cache as never as TradeCacheStore,
    // With an errcode other than 0 the cached list is kept and these ids count for nothing: in the
    // last case the empty list is ignored, 7 is still found, and the state stays unknown.
    ask: async () => ({ ...listed, ...told(listedIds) }),
    send: async () => ({ ...answer, ...told([]) }),
  });
  expect((await baskets.remove({ indexid: '7' })).state).toBe(state);
  expect(templates.map(({ indexid }) => indexid)).toEqual(left);
});
