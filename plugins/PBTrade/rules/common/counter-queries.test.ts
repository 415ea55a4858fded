/*
 * Checks TransmissionQuery against a fake counter that records questions and answers them when a
 * test says so. A test starts its questions without awaiting them, answers them through the
 * recorded list in whatever order it needs, and then awaits the promises. The order shows which
 * answers get dropped, and the recorded parameters show how a question differs between accounts.
 */
import type { Callback, LbmAnswer, TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';

import { TransmissionQuery } from './counter-queries';
import { TestAccount } from './rules.testing';

/**
 * Accounts 1 and 2 are at ATP, 4 is at HTS, and 2 and 4 are on credit; 3 is at neither counter. A
 * new set for each call keeps question counts from leaking from one test into the next.
 */
function counter() {
  const accounts = [
    new TestAccount({ projectid: 1, pathtype: 'a' }),
    new TestAccount({ projectid: 2, pathtype: 'a', busiflag: '3' }),
    new TestAccount({ projectid: 3, pathtype: '1' }),
    new TestAccount({ projectid: 4, pathtype: 'o', busiflag: '3' }),
  ];
  // In the order of asking, so that `asked[0]` is the first question sent.
  const asked: { funcid: number; params: TradeRow; answer: (answer: LbmAnswer) => void }[] = [];
  const queries = new TransmissionQuery({
    cache: {
      asset: (id) => accounts.find(({ projectid }) => projectid === id),
      // The one card belongs to account 1. The others have none, and their `account_id` goes out
      // empty.
      getStkholder: () => [{ projectid: 1, market: '1', secuid: 'A1' }],
    },
    commonRquest: (funcid) => (params, callback: Callback) =>
      void asked.push({ funcid, params, answer: (answer) => callback(null, answer) }),
  });
  const told = (qty: unknown): LbmAnswer => ({
    errcode: 0,
    isHasConvert: true,
    results: [[{ theoretical_order_qty: qty }]],
  });
  return { queries, asked, told };
}

test('only the answer to the latest question of a kind counts', async () => {
  const { queries, asked, told } = counter();
  const first = queries.queryEnableOrderAmount(1, '600000', '1', 10, '0B');
  const second = queries.queryEnableOrderAmount(1, '600000', '1', 11, '0B');
  const ofOther = queries.getMultiInstance('other').queryEnableOrderAmount(1, '600000', '1', 12, '0B');
  const onCredit = queries.queryCreditEnableOrderAmount(2, '600000', '1', 10, '0B');
  // Questions are sent before the queries first wait for something, so the list is complete
  // without an await here.
  expect(asked).toHaveLength(4);
  // The second question is answered before the first. The first then resolves to null because its
  // number, 1, is no longer the latest, 2. The other instance and the credit query keep counts of
  // their own.
  asked[1]!.answer(told(900));
  asked[0]!.answer(told(1000));
  asked[2]!.answer(told(800));
  // JavaScript would print this number with an exponent; the credit query has to write out its 22
  // digits.
  asked[3]!.answer(told(1e21));
  expect(await Promise.all([first, second, ofOther, onCredit])).toEqual([
    null,
    { theoretical_order_qty: 900 },
    { theoretical_order_qty: 800 },
    { theoretical_order_qty: '1000000000000000000000' },
  ]);
  expect(asked[0]!.params).toEqual({
    ...{ businessid: 400610, projectid: 1, withServerGroupParam: true },
    obl_param_list: [
      { paramname: 'market', paramvalue: '1' },
      { paramname: 'stkcode', paramvalue: '600000' },
      { paramname: 'price', paramvalue: '10' },
      { paramname: 'bsflag', paramvalue: '0B' },
      { paramname: 'pricemode', paramvalue: '2' },
      { paramname: 'realpricetype', paramvalue: '9' },
    ],
    gw_param_list: [{ paramname: 'account_id', paramvalue: 'A1' }],
    field_list: [{ fieldname: 'theoretical_order_qty' }],
  });
  // an account without a card asks all the same
  expect(asked[3]!.params['gw_param_list']).toEqual([{ paramname: 'account_id', paramvalue: '' }]);
});

test('a counter that refuses, and questions that lack something, have no answer', async () => {
  const { queries, asked } = counter();
  const refused = queries.queryEnableOrderAmount(1, '600000', '1', 10, '0B');
  asked[0]!.answer({ errcode: -1, errmsg: '不行' });
  expect(await refused).toBeNull();
  // Account 9 doesn't exist, the next question lacks a security code, and account 3 isn't at ATP.
  // None of them is sent, so the list still holds just the refused one.
  expect(await queries.queryEnableOrderAmount(9, '600000', '1', 10, '0B')).toBeNull();
  expect(await queries.queryEnableOrderAmount(1, '', '1', 10, '0B')).toBeNull();
  expect(await queries.queryEnableOrderAmount(3, '600000', '1', 10, '0B')).toBeNull();
  expect(asked).toHaveLength(1);
});

// In a row: name, account, businessid, names in `field_list`, the whole `gw_param_list`, and the
// column that holds the quantity.
test.each<[string, number, number, string[], object[], string]>([
  [
    'ordinary',
    1,
    335001,
    ['enable_buy_amount'],
    [{ paramname: 'cashgroup_prop', paramvalue: '2' }],
    'enable_buy_amount',
  ],
  ['ATP on credit', 2, 400610, [], [{ paramname: 'cashgroup_prop', paramvalue: '2' }], 'theoretical_order_qty'],
  ['HTS on credit', 4, 611004, [], [], 'max_order_qty'],
])('each counter is asked in its own words: %s', async (_name, projectid, businessid, fields, counters, column) => {
  const { queries, asked } = counter();
  const order = { market: '1', stkcode: '600000', price: 10, bsflag: '4B', pricemode: '2', realpricetype: '9' };
  const ask = () => queries.queryMaxOrderQty({ ...order, projectid, cashType: '2' });
  const [early, late] = [ask(), ask()];
  expect(asked[0]!.params).toMatchObject({ businessid, gw_param_list: counters });
  expect(asked[0]!.params['field_list']).toEqual(fields.map((fieldname) => ({ fieldname })));
  // The early question is answered first and is dropped all the same, since the later one has
  // already been asked. '900.7' is rounded down to 900.
  for (const { answer } of asked) answer({ errcode: 0, isHasConvert: true, results: [[{ [column]: '900.7' }]] });
  expect(await Promise.all([early, late])).toEqual([undefined, { amount: 900, fault: '' }]);
  const refused = ask();
  asked[2]!.answer({ errcode: -1, errmsg: '不行' });
  expect(await refused).toEqual({ amount: 0, fault: '不行' });
});

test('money is told in the same words whatever the counter calls it, and only for the latest question', async () => {
  const { queries, asked } = counter();
  // The row carries the words of both counters: `enable` is read from `available_t1` for account 1
  // (12.5) and from `enable_balance` for account 4 (7).
  const row = { available_t1: '12.5', frozen_t1: '3', enable_balance: '7', market_value: '100', asset_balance: '112' };
  const questions = [
    queries.getSZEnableAndForzenAmount(1),
    queries.getSZEnableAndForzenAmount(1),
    queries.getSHMarketAndTotalAmount(4),
    queries.getCreditEnableAmount(4),
  ];
  for (const { answer } of asked) answer({ errcode: 0, isHasConvert: true, results: [[row]] });
  expect(await Promise.all(questions)).toEqual([
    null,
    { enable: 12.5, frozen: 3 },
    { market: 100, total: 112 },
    { enable: 7 },
  ]);
});

const security = { market: '1', stkcode: '600000' };
// Money at ATP is 900 - 5 - 1 = 894, at HTS 500 + 12.5 = 512.5. The row of market 2 has the same
// code and must be passed over, which leaves 1000 - 300 = 700. Without a matching row no
// securities are owed, but an empty answer about money is a fault.
test.each<[string, number, boolean, TradeRow[], object]>([
  ['ATP, money', 2, false, [{ real_time_balance: '900', unpay_interest: '5', unpay_penalty: '1' }], { debt: 894 }],
  ['ATP, securities', 2, true, [{ real_time_qty: '300' }], { owed: 300 }],
  ['HTS, money', 4, false, [{ rzfz: '500', rzlx: '12.5' }], { debt: 512.5 }],
  [
    'HTS, securities',
    4,
    true,
    [
      { jys: '2', zqdm: '600000', fzsl: 9 },
      { jys: '1', zqdm: '600000', fzsl: '1000', drrqcjsl: '200', hqcjsl: '300' },
    ],
    { owed: 700 },
  ],
  ['HTS, no such security', 4, true, [{ jys: '1', zqdm: '600001', fzsl: '1000' }], { owed: 0 }],
  ['HTS, nothing told', 4, false, [], { fault: '柜台未返回负债' }],
])('debts are told by the counters that keep them: %s', async (_what, projectid, isBuy, rows, owed) => {
  const { queries, asked } = counter();
  const told = queries.queryOwed(projectid, isBuy, security);
  asked[0]!.answer({ errcode: 0, isHasConvert: true, results: [rows] });
  expect(await told).toEqual(owed);
  const refused = queries.queryOwed(projectid, isBuy, security);
  asked[1]!.answer({ errcode: -1, errmsg: '柜台超时' });
  expect(await refused).toEqual({ fault: '柜台超时' });
});
