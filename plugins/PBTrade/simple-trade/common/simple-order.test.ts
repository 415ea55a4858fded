import { ManualClock, type Security, textOf, toDisposable } from '@ob/trade';
import { expect, it } from 'vitest';
import { refusalOf, type SimpleHost, SimpleOrder, simpleRequest } from './simple-order';

const share = { market: '1', stkcode: '600000', minbuyqty: 100, buyunit: 100 } as Security;
const star = { ...share, minbuyqty: 200, buyunit: 1 } as Security;
const filled = { opType: 'Buy', stock: { market: '1', stkcode: '600000', name: '' }, price: '10', num: '100' };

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
  expect([refusal?.msg, refusal?.field]).toEqual([msg, field]);
});

it('tells the firm where an order comes from, and what its user has noted', () => {
  const row = { projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '1', price: 10, qty: 100 };
  const { datas, params } = simpleRequest(row, { remark: '调仓' });
  expect(datas).toMatchObject([{ projectid: 1001, combid: 0, qty: 100, hedgeflag: '0' }]);
  expect(params).toMatchObject({ instrsource: 'E', avlcheckflag: '3', remark: '', investstrategy: '调仓' });
  expect(textOf(simpleRequest(row, { isTrial: true }).params?.['risk_precalc'])).toBe('1');
});

it('buys in the way of its account, whatever book or key says “buy”', () => {
  let isMarginBuy = true;
  const host = {
    ...{ clock: new ManualClock(), cache: { isRegistration: () => true }, search: () => [] },
    accounts: { accounts: [], onChange: () => toDisposable(() => {}), untick() {} },
    settings: { get: () => undefined, set() {} },
    isMarginBuy: () => isMarginBuy,
  } as unknown as SimpleHost;
  const order = new SimpleOrder(false, host);
  const sideAfter = (opType: string) => {
    order.takeSide(opType);
    return order.form.values.opType;
  };
  expect(['Buy', 'Sale', 'Buy'].map(sideAfter)).toEqual(['MarginBuy', 'Sale', 'MarginBuy']);
  isMarginBuy = false;
  expect(['Sale', 'Buy'].map(sideAfter)).toEqual(['Sale', 'Buy']);
  order.dispose();
});
