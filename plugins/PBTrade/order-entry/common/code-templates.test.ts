import { expect, test } from 'vitest';
import { CodeTemplates } from './code-templates';

test('lists baskets as they are now, securities as they came, and finds either by a part of code or name', () => {
  const baskets = [
    { indexid: 'B1', indexname: '甲' },
    { indexid: 'b2', indexname: '乙' },
  ];
  let etfs: { stkcode: string; market: string; name: string }[] = [];
  const templates = new CodeTemplates({
    cache: { getBasketInfo: () => baskets },
    etfs: () => etfs,
    buybacks: () => [],
  });
  const codes = (kind: 'basket' | 'etf' | 'position', text = '') =>
    templates.search(kind, text).map(({ stkcode }) => stkcode);
  expect([codes('basket'), codes('basket', 'B'), codes('basket', '甲')]).toEqual([['b2', 'B1'], ['b2', 'B1'], ['B1']]);
  baskets.pop();
  expect([codes('basket'), codes('etf'), codes('position')]).toEqual([['B1'], [], ['0']]);
  etfs = [{ stkcode: '510050', market: '1', name: '上证50ETF' }];
  expect([codes('etf'), codes('etf', '50ETF'), codes('etf', '159')]).toEqual([['510050'], ['510050'], []]);
});
