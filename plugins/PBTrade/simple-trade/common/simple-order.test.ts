/*
 * Tests the simple order form in three parts: the reasons for refusing an order, the request that
 * is sent, and the form's behaviour on a host made by hand. The last part drives a real
 * SimpleOrder through quotes, sides and holdings. Its host reads isMarginBuy and hands out tell,
 * two variables that the tests share, and each order is disposed of at the end of its test.
 */
import type { CachedQuote } from '@ob/trade';
import { ManualClock, type Security, textOf, toDisposable } from '@ob/trade';
import { expect, it } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { refusalOf, type SimpleHost, SimpleOrder, simpleRequest } from './simple-order';

const share = { market: '1', stkcode: '600000', minbuyqty: 100, buyunit: 100 } as Security;
/**
 * At least 200, then one by one: 199 is refused for being too few, 201 passes.
 */
const star = { ...share, minbuyqty: 200, buyunit: 1 } as Security;
/**
 * An order without faults for the share; the cases below spoil one or more of its values.
 */
const filled = { opType: 'Buy', stock: { market: '1', stkcode: '600000', name: '' }, price: '10', num: '100' };

// The cases follow the order in which refusalOf looks. The first has several faults and must still
// name the account. With lots of 100, 150 leaves 50 over and is refused for both ways of buying,
// but not for a sale.
it.each([
  [
    'no account, and nothing else either',
    { stock: '' as const, price: '', num: '' },
    { hasAccount: false },
    '请选择交易账户',
    '',
  ],
  ['no code', { stock: '' as const, price: '' }, {}, '请输入正确的代码', 'stock'],
  ['no price', { price: '0', num: '' }, {}, '请输入正确的价格', 'price'],
  ['no quantity', { num: '0' }, {}, '请输入正确的数量', 'num'],
  ['half a lot that is bought', { num: '150' }, {}, '交易数量非最小数量变动单位', 'num'],
  [
    'half a lot that is bought with borrowed money',
    { num: '150', opType: 'MarginBuy' },
    {},
    '交易数量非最小数量变动单位',
    'num',
  ],
  ['too few', { num: '199' }, { security: star }, '交易数量非最小数量变动单位', 'num'],
  ['half a lot that is sold', { num: '150', opType: 'Sale' }, {}, undefined, undefined],
  ['what is counted one by one', { num: '201' }, { security: star }, undefined, undefined],
  ['no price, at the market’s', { price: '' }, { isUnpriced: true }, undefined, undefined],
])('answers to %s', (_what, values, about, msg, field) => {
  const refusal = refusalOf(
    { ...filled, ...values },
    { hasAccount: true, isUnpriced: false, security: share, ...about },
  );
  // An order that may go out has no refusal, which makes both parts undefined.
  expect([refusal?.msg, refusal?.field]).toEqual([msg, field]);
});

it('tells the firm where an order comes from, and what its user has noted', () => {
  const row = { projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '1', price: 10, qty: 100 };
  // The user's note is expected as investstrategy, while remark goes out empty, because
  // simpleRequest writes its own remark over that of the wishes.
  const { datas, params } = simpleRequest(row, { remark: '调仓' });
  expect(datas).toMatchObject([{ projectid: 1001, combid: 0, qty: 100, hedgeflag: '0' }]);
  expect(params).toMatchObject({ instrsource: 'E', avlcheckflag: '3', remark: '', investstrategy: '调仓' });
  expect(textOf(simpleRequest(row, { isTrial: true }).params?.['risk_precalc'])).toBe('1');
});

/**
 * The host gives this security for whatever code it is asked; its precision of 2 is why prices
 * below read 10.00.
 */
const bank = { ...securityOf({}), name: '某银行', precision: 2 };
let isMarginBuy = false;
/**
 * Replaced by the order's own listener once it watches quotes. Before that, a quote goes nowhere.
 */
let tell: (quote: CachedQuote) => void = () => {};
const nothing = () => toDisposable(() => {});
/**
 * Has just what these tests touch, hence the cast. There is no rulesOf: a test that gets as far as
 * the rules has to add it.
 */
const host = {
  cache: { isRegistration: () => true, stock: () => bank, holding: () => undefined, on: nothing },
  ...{ clock: new ManualClock(), search: () => [], isMarginBuy: () => isMarginBuy },
  accounts: { accounts: [], onChange: nothing, untick() {} },
  settings: { get: () => undefined, set() {} },
  watchQuote(_stock: unknown, onQuote: typeof tell) {
    tell = onQuote;
    return nothing();
  },
} as unknown as SimpleHost;

// The same 'Buy' comes out as MarginBuy or Buy, depending on what the host says of the account at
// that moment. Selling is the same for both.
it('buys in the way of its account, whatever book or key says “buy”', () => {
  const order = new SimpleOrder(false, host);
  const sideAfter = (opType: string) => {
    order.takeSide(opType);
    return order.form.values.opType;
  };
  isMarginBuy = true;
  expect(['Buy', 'Sale', 'Buy'].map(sideAfter)).toEqual(['MarginBuy', 'Sale', 'MarginBuy']);
  // Also puts the shared variable back for the tests that follow.
  isMarginBuy = false;
  expect(['Sale', 'Buy'].map(sideAfter)).toEqual(['Sale', 'Buy']);
  order.dispose();
});

it('another security begins without the quantity of the last one', () => {
  const order = new SimpleOrder(false, host);
  order.form.set({ stock: bank });
  // Typed in by hand, and still it must not outlive its security: a reaction to the stock's key
  // empties it as soon as the next stock is set.
  order.form.$('num').edit('20000');
  order.form.set({ stock: { ...bank, stkcode: '600001' } });
  expect(order.form.values.num).toBe('');
  order.dispose();
});

it('a holding that is taken again is sold at the price of now, not at that of the last time', () => {
  const order = new SimpleOrder(true, host);
  const { market, stkcode } = bank;
  const quote = (lastprice: number) => tell({ market, stkcode, lastprice } as CachedQuote);
  // Takes the same holding each time, expects no refusal, and gives the price that the form has
  // right afterwards.
  const take = () => {
    expect(order.takeHolding({ market, stkcode, t0stkavl: 300 })).toBe('');
    return order.form.values.price;
  };
  // Quotes reach the form from here on. The first one, 10, fills the price and the second, 11,
  // leaves it alone; taking the holding again then fetches 11.00.
  const watching = order.watch();
  take();
  quote(10);
  quote(11);
  expect(order.form.values.price).toBe('10.00');
  expect(take()).toBe('11.00');
  // its panel is closed for a while
  watching.dispose();
  // With nobody watching there is no present price, and an empty field is better than the old
  // 11.00. The first quote after watching again fills in 12.00, beside the 300 that the holding
  // has to sell.
  expect(take()).toBe('');
  order.watch();
  quote(12);
  expect(order.form.values).toMatchObject({ price: '12.00', num: '300', opType: 'Sale' });
  order.dispose();
});
