/*
 * Runs the template search against a hand-made host whose lists change between calls. The first
 * test is about freshness and order: baskets are read anew each time, while ETFs are remembered
 * until their list is another one. The second is about how one ETF becomes several templates.
 */
import { expect, test } from 'vitest';
import { CodeTemplates } from './code-templates';

test('lists baskets as they are now, securities as they came, and finds either by a part of code or name', () => {
  const baskets = [
    { indexid: 'B1', indexname: '甲' },
    { indexid: 'b2', indexname: '乙' },
  ];
  // Read through a closure, so a later assignment reaches the templates that exist already.
  let etfs: { stkcode: string; market: string; name: string }[] = [];
  const templates = new CodeTemplates({
    cache: { getBasketInfo: () => baskets, getETFBaseInfo: () => [{ chaneltype: '0', tradingday: '20270101' }] },
    ...{ today: () => new Date(2027, 0, 1), nameOfWay: () => '' },
    etfs: () => etfs,
    buybacks: () => [],
  });
  const codes = (kind: 'basket' | 'etf' | 'position', text = '') =>
    templates.search(kind, text).map(({ stkcode }) => stkcode);
  // Baskets come in descending order of name, so 乙 stands before 甲. Codes match in either case:
  // 'B' finds 'b2' too.
  expect([codes('basket'), codes('basket', 'B'), codes('basket', '甲')]).toEqual([['b2', 'B1'], ['b2', 'B1'], ['B1']]);
  // By name alone 甲21 would come before 甲2; the exact match has to overrule that.
  baskets.push({ indexid: 'B12', indexname: '甲2' }, { indexid: 'B21', indexname: '甲21' });
  // Enter takes the first
  expect([codes('basket', 'b1')[0], codes('basket', '甲')[0], codes('basket', '甲2')[0]]).toEqual(['B1', 'B1', 'B12']);
  baskets.splice(1);
  expect([codes('basket'), codes('etf'), codes('position')]).toEqual([['B1'], [], ['0']]);
  // The empty answer above must not have been remembered, or this ETF would stay hidden.
  etfs = [{ stkcode: '510050', market: '1', name: '上证50ETF' }];
  expect([codes('etf'), codes('etf', '50ETF'), codes('etf', '159')]).toEqual([['510050'], ['510050'], []]);
  // one that trades since today
  etfs = [...etfs, { stkcode: '159001', market: '0', name: '新ETF' }];
  // Found because the array is a new one; adding to the old one would go unnoticed.
  expect(codes('etf', '159')).toEqual(['159001']);
});

test('each way of an ETF is offered apart, unless its list is of an earlier day or of another fund', () => {
  const way = {
    market: '1',
    stkcode: '510010',
    ofcode: '510010',
    ofname: '红利ETF',
    etftype: '1',
    tradingday: '20270104',
  };
  // Two of five remain: the second '1' is a duplicate, the list of 20270101 is three days old
  // where two are allowed, and the last belongs to another fund.
  const ways = [
    { ...way, chaneltype: '0' },
    { ...way, chaneltype: '1' },
    { ...way, chaneltype: '1' },
    { ...way, chaneltype: '2', tradingday: '20270101' },
    { ...way, chaneltype: '3', etftype: '7', ofcode: '510011' },
  ];
  const etfs = Array.from({ length: 12 }, (_, at) => ({ stkcode: String(510010 + at), market: '1', name: '红利' }));
  const templates = new CodeTemplates({
    cache: {
      getBasketInfo: () => [],
      // The other ETFs have a single way, so no name of a way is added to theirs.
      getETFBaseInfo: (_market, stkcode) => (stkcode === '510010' ? ways : [{ ...way, chaneltype: '0' }]),
    },
    ...{ etfs: () => etfs, buybacks: () => [], today: () => new Date(2027, 0, 4, 9) },
    nameOfWay: (chaneltype) => ['默认', '现金申赎'][Number(chaneltype)] ?? '',
  });
  const found = templates.search('etf', '5100');
  expect(found.slice(0, 3).map(({ stkcode, name, chaneltype }) => [stkcode, name, chaneltype])).toEqual([
    ['510010', '红利ETF（默认）', '0'],
    ['510010', '红利ETF（现金申赎）', '1'],
    ['510011', '红利ETF', '0'],
  ]);
  // All twelve codes contain '5100', but ten ETFs are offered. The limit counts ETFs before they
  // are split into ways, so `found` itself holds eleven.
  expect(new Set(found.map(({ stkcode }) => stkcode)).size).toBe(10);
});
