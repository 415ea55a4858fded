import { expect, test } from 'vitest';
import { rightRemark } from './order-remarks';
import { TestAccount, testRules } from './rules.testing';

test.each([
  ['@', ''],
  ['02,01', ''],
  ['02,12', '没有该账户的指令下达权限'],
  // the firm doesn't tell, and decides itself
  [undefined, ''],
])('who may %s with an account hears whether he can order for it: "%s"', (traderight, remark) => {
  expect(rightRemark(new TestAccount({ projectid: 1, traderight }))).toBe(remark);
});

test('futures and options go out for no frozen account, and for the others', () => {
  const accounts = ['1', '0'].map((isFreeze, at) => new TestAccount({ projectid: at, isFreeze }));
  const contract = { convertunit: 300, multiplierunit: 10_000, exercisedate: '20991231' };
  const cache = { futures: () => contract, futuresMargin: () => undefined, getStockOption: () => contract };
  const { rules } = testRules({ accounts, cache: cache as never });
  const order = { market: '1', stkcode: '1', price: 1, num: 1, funds: accounts.map((asset) => ({ asset })) };
  const rows = [
    ...rules.futures.form.calcOrderData({ ...order, bsflag: '1U' }),
    ...rules.stockOption.trade.calcOrderData({ ...order, bsflag: '7A' }),
  ];
  expect(rows.map(({ isHasError }) => isHasError)).toEqual([true, undefined, true, undefined]);
});
