/*
 * Runs the stock rules and their helpers against a host of plain objects: the cache answers from
 * fixed accounts and holdings, and the request functions write what they are given into `sent` and
 * answer at once. The cases follow rows through grouping into requests, pricing by kind of
 * security, and sale orders cut from holdings. `sent` and `failing` are shared by the module and
 * reset before each test, so a case that wants a refusal sets `failing` just before its call.
 */
import { BusinessType, type Callback, PriceMode, PriceType, type TradeRow } from '@ob/trade';
import { beforeEach, describe, expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';

import { chaseQuantity } from './add-orders';
import { findHolding, findRelatedAccount, parseMarketCode } from './holdings';
import { instrRequests } from './instr-requests';
import type { RulesCache } from './order-form';
import type { RulesHost } from './order-rules-base';
import { createOrderRules } from './registry';

const { MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE } = PriceMode;
const accounts = [
  { projectid: 1, custid: 5, busiflag: '0', detail: { projectid: 1, combid: 0 } },
  { projectid: 2, custid: 5, busiflag: '5' },
  { projectid: 3, custid: 5, busiflag: '3' },
];
/**
 * The two differ in direction alone, so a lookup that ignored it would find 'a' where 'b' is
 * meant.
 */
const holdings = new Map([
  ['a', { projectid: 1, market: '1', stkcode: '10006001', direction: 0 }],
  ['b', { projectid: 1, market: '1', stkcode: '10006001', direction: 1 }],
]);
/**
 * Case matters here: 'C' is the convertible bond and 'c' the option. A code that isn't listed
 * becomes '0', an ordinary share.
 */
const kinds: Readonly<Record<string, string>> = { '110001': 'C', '10006001': 'c' };
const cache = {
  stock: (market: string, stkcode: string) =>
    securityOf({ market, stkcode, stktype: kinds[stkcode] ?? '0', isSTI: () => stkcode.startsWith('688') }),
  // A sale at the market's price is expected to be limited by the 9, the lowest price of the day,
  // not by the 11.
  quote: () => ({ maxrisevalue: 11, maxdownvalue: 9 }),
  asset: (id: unknown) => accounts.find(({ projectid }) => projectid === id),
  getAsset: () => accounts,
  getStkhold: () => holdings,
  ...{ getInstr: () => new Map(), placedInstrs: () => [] },
} as unknown as RulesCache;

let sent: TradeRow[];
let failing: unknown;
/** Every request is written down, and answered at once. */
const answered = (params: TradeRow, callback: Callback) => {
  // Written down before the answer is chosen, so refused requests are in `sent` too.
  sent.push(params);
  if (failing) callback({ errcode: -1, errmsg: '不行' }, null);
  else callback(null, { errno: 0 });
};
const requests = {
  additionalOrder: answered,
  batchCancelInstr: (rows: TradeRow[], _flag: string, callback: Callback) => answered({ rows }, callback),
  // Three flags come before the callback, which is why the rest is cut at three: the flags are
  // kept for comparison and the fourth is called.
  stopAutoAddOrder: (rows: TradeRow[], ...rest: [boolean, boolean, string, Callback]) =>
    answered({ rows, flags: rest.slice(0, 3) }, rest[3]),
  nextOperatorOf: (row: TradeRow) => row['projectid'],
};
/**
 * The cast hides from the compiler that the host has these three members alone. A rule that
 * reaches for another, such as `adapter`, finds undefined when the test runs.
 */
const { stock } = createOrderRules({ cache, requests, userId: () => 7 } as unknown as RulesHost);
beforeEach(() => {
  sent = [];
  failing = false;
});

const instr = (instrsno: number, over: TradeRow = {}): TradeRow => ({
  ...{
    instrsno,
    instrsnomodi: 0,
    projectid: 1,
    combid: 0,
    market: '1',
    stkcode: '600000',
    bsflag: '0B',
    instrprice: 10,
  },
  ...over,
});

describe('a chase', () => {
  // Prices for every kind of security at once, as a screen would send them. A request should carry
  // just those for the kinds among its own rows.
  const prices = {
    ...{ pricemode: MARKET_PRICE, pricetype: 'M', sz_pricetype: 'a', sh_pricetype: 'f', bj_pricetype: 'p' },
    ...{ hk_pricemode: LIMIT_PRICE, hk_pricetype: '9', bond_pricemode: FOLLOW_PRICE, bond_pricetype: 'F' },
    ...{ offsettype: '1', offset: 5 },
  };

  // What is left is the smaller of quantity and limit, less what is matched, cut to whole lots:
  // 1000 - 350 = 650 gives 600, and 800 - 350 = 450 gives 400. A limit of -1 counts as none, like
  // a missing one. With 50 left there is no lot to chase, while the option trades in ones and
  // keeps its 2.
  test.each([
    [{ instrqty: 1000, matchqty: 350, limitqty: -1 }, '0', 600],
    [{ instrqty: 1000, matchqty: 350, limitqty: 800 }, '0', 400],
    [{ instrqty: 1000, matchqty: 350 }, '0', 600],
    [{ instrqty: 1000, matchqty: 950 }, '0', 0],
    [{ instrqty: 3, matchqty: 1, bsflag: '7A' }, 'c', 2],
  ])('of %o is for whole units', (given, stktype, quantity) => {
    expect(chaseQuantity({ stock: () => securityOf({ stktype }) }, instr(1, given))).toBe(quantity);
  });

  test('asks once an instruction, each kind of security with its own prices', async () => {
    // Six rows of four instructions. The rows of instruction 1 are not next to each other, so
    // grouping has to go by number and not by neighbours.
    const datas = [
      instr(1),
      instr(2, { stkcode: '110001' }),
      instr(1, { stkcode: '600001' }),
      instr(3, { market: 'G', stkcode: '00700' }),
      // a basket of a bond and a share
      instr(4, { stkcode: '110001' }),
      instr(4),
    ];
    await stock.additionalOrder({ datas, ...prices });
    // `transferoperid` is taken out here because it is compared further down, for the first
    // request.
    const own = sent.map(({ instrstk, transferoperid: _, ...params }) => [
      (instrstk as { rows: [] }).rows.length,
      params,
    ]);
    // The offset travels with the bond prices alone, since those are the ones that follow the
    // market; 5 of type '1' goes out as the fraction 0.05.
    expect(own).toEqual([
      [2, { pricemode: '1', pricetype: 'M', sz_pricetype: 'a', sh_pricetype: 'f', bj_pricetype: 'p' }],
      // five per cent
      [1, { bond_pricemode: '3', bond_pricetype: 'F', offsettype: '1', offset: 0.05 }],
      [1, { hk_pricemode: '2', hk_pricetype: '9' }],
      [
        2,
        {
          ...{ pricemode: '1', pricetype: 'M', sz_pricetype: 'a', sh_pricetype: 'f', bj_pricetype: 'p' },
          ...{ bond_pricemode: '3', bond_pricetype: 'F', offsettype: '1', offset: 0.05 },
        },
      ],
    ]);
    // Rows are bare lists matched to `keys` by position, so a column added or moved in one must
    // move in the other. The code and market are joined into '600000SS', and `price` comes from
    // the instruction's `instrprice`.
    expect(sent[0]).toMatchObject({
      transferoperid: 1,
      instrstk: {
        keys: [
          ...['algoparam', 'instrsno', 'instrsno_modi', 'projectid', 'combid', 'stkid', 'direction', 'hedgeflag'],
          ...['bsflag', 'price', 'schemeid', 'risk_precalc', 'ori_paramvalue'],
        ],
        rows: [
          [undefined, 1, 0, 1, 0, '600000SS', undefined, undefined, '0B', 10, undefined, 1, undefined],
          expect.anything(),
        ],
      },
    });
  });

  test('of options tells what their price risks, and leaves other parameters alone', async () => {
    const datas = [
      instr(1, { stkcode: '10006001', ori_param_value_instr_stk: '{"StockOption":{"isFOK":1},"O32":{}}' }),
    ];
    await stock.additionalOrder({ datas, ...prices }, BusinessType.stockoption_trade, { isFusing: 1 });
    // The parameters are read as the last cell, which holds as long as `ori_paramvalue` stays the
    // last key.
    const [[...row]] = (sent[0]!['instrstk'] as { rows: unknown[][] }).rows as [unknown[]];
    // The risk is merged into the text that was there: `isFOK` beside it and the `O32` block must
    // both survive.
    expect(JSON.parse(String(row.at(-1)))).toEqual({
      O32: {},
      StockOption: { isFOK: 1, stockOptionPriceRisk: { isFusing: 1 } },
    });
  });

  test('of nothing asks nothing, and what is refused is told of its row', async () => {
    expect(await stock.additionalOrder({})).toEqual([]);
    // This call has a row but no `params`, the one before it has no rows at all; neither brings
    // back an outcome.
    expect(await stock.stopAddOrder({ datas: [instr(1)] })).toEqual([]);
    failing = true;
    expect(await stock.additionalOrder({ datas: [instr(1)] })).toMatchObject([{ state: 'refused', reason: '不行' }]);
  });

  test('is ended once an instruction', async () => {
    const params = { approveflag: false, cancelflag: true, autoflag: '0' };
    await stock.stopAddOrder({ datas: [instr(1), instr(2), instr(1)], params });
    // Instruction 1 goes out with both its rows although 2 stands between them, and the flags keep
    // the order approve, cancel, auto.
    expect(sent.map(({ rows, flags }) => [(rows as []).length, flags])).toEqual([
      [2, [false, true, '0']],
      [1, [false, true, '0']],
    ]);
  });
});

// Each case changes the row below, and states just the fields that matter to it; undefined means
// that no order may come out. Selling 1250 empties the holding, so the odd 50 may go along, but
// 1220 would leave some behind and is cut to 1200. A purchase of 1250 is cut to 1200 as well, and
// its 12,006 is 1200 × 10 and a fee of 6.
test.each<[string, TradeRow, object | undefined]>([
  [
    'a sale takes the odd lot whole',
    { FN_EX_SALE_STKHOLD_QTY: 1250 },
    { qty: 1250, amt: 12_500, price: 10, pricetype: 'M' },
  ],
  ['or not at all', { FN_EX_SALE_STKHOLD_QTY: 1220 }, { qty: 1200 }],
  ['no more than is there', { FN_EX_SALE_STKHOLD_QTY: 9999 }, { qty: 1250 }],
  ['a purchase whole lots, fees included', { bsflag: '0B', FN_EX_SALE_STKHOLD_QTY: 1250 }, { qty: 1200, amt: 12_006 }],
  ["the market's price is the limit", { FN_INSTR_PRICE_MODE: '1' }, { price: 9, pricetype: PriceType.SHF }],
  ["but the STAR market's own", { FN_INSTR_PRICE_MODE: '1', stkcode: '688001' }, { price: 10 }],
  ['unless it has none', { FN_INSTR_PRICE_MODE: '1', stkcode: '688001', FN_EX_SALE_STKHOLD_PRICE: 0 }, { price: 9 }],
  ['nothing to sell', { t0stkavl: 0 }, undefined],
  ['no price', { FN_EX_SALE_STKHOLD_PRICE: 0 }, undefined],
  ['a sum of others', { level: 0 }, undefined],
])('orders from holdings: %s', (_name, over, expected) => {
  // A sale of 1000 out of 1250 at a typed price of 10, before a case overrides it.
  const row = {
    ...{ projectid: 1, market: '1', stkcode: '600000', bsflag: '0S', t0stkavl: 1250, FN_EX_SALE_STKHOLD_QTY: 1000 },
    ...{
      FN_EX_SALE_STKHOLD_PRICE: 10,
      FN_INSTR_PRICE_MODE: '2',
      FN_INSTR_PRICE_TYPE: 'M',
      FN_INSTR_PRICE_TYPE_SH: 'f',
    },
    ...over,
  };
  const orders = stock.calcSaleOrderData({ datas: [row] });
  expect(orders).toEqual(expected ? [expect.objectContaining(expected)] : []);
});

test("an instruction is one account's and scheme's, and a single one one security's", () => {
  // The account's numbers sit in `fund` and the quantity under the screen's name, so the columns
  // expected below also prove the renaming.
  const row = (projectid: number, schemeid = 0) => ({
    ...{ fund: { projectid, combid: 0 }, schemeid, qty: 5, pricetype: 'M', amt: 50, secuid: 'A1', applyqty1: 0 },
  });
  const rows = [row(1), row(2), row(1), row(1, 7)];
  const build = (params: TradeRow, isMultiShareholder = false) =>
    instrRequests({ datas: rows, params, isMultiShareholder });
  // Single instructions are keyed by row index, so even the two equal rows of project 1 stay
  // apart. A scheme of 0 is left out of the request.
  expect(build({}).map(({ schemeid }) => schemeid)).toEqual([undefined, undefined, undefined, 7]);
  const baskets = build({ instrtype: '2', investstrategy: '定投' }, true);
  // Baskets are keyed by project and scheme: the keys 1_0, 2_0, 1_0 and 1_7 make groups of 2, 1
  // and 1.
  expect(baskets.map(({ instrstk }) => (instrstk as { rows: [] }).rows.length)).toEqual([2, 1, 1]);
  // `amt` is dropped, and `secuid` is there because the call said that rows name their shareholder
  // card.
  expect(baskets[0]).toMatchObject({
    ...{ instrflag: 40103, businclass: '1', instrsource: 'A', investstrategy: '定投', risk_precalc: '0' },
    instrstk: {
      keys: ['applyqty1', 'projectid', 'combid', 'instrqty', 'realpricetype', 'secuid'],
      rows: [[0, 1, 0, 5, 'M', 'A1'], expect.anything()],
    },
  });
});

test('codes, holdings and accounts that belong together', () => {
  // An ending that isn't known empties the code as well as the market, so nobody goes on with half
  // an answer.
  expect(['600000SS', '00700SG', '600000SH', '830001NT'].map(parseMarketCode)).toEqual([
    { market: '1', stkcode: '600000' },
    { market: 'G', stkcode: '00700' },
    { market: '', stkcode: '' },
    { market: '', stkcode: '' },
  ]);
  // Only the fields that are given are compared, and the text '1' has to match the number 1.
  expect(findHolding(cache, { projectid: '1', direction: '1' })).toBe(holdings.get('b'));
  expect(findHolding(cache, { market: '0' })).toBeUndefined();
  // All three accounts share a customer, but just those with `busiflag` '0' and '5' lead to each
  // other; the third has no partner.
  expect([1, 2, 3].map((id) => findRelatedAccount(cache, id)?.projectid)).toEqual([2, 1, undefined]);
});
