import { expect, test } from 'vitest';
import { accountRemark } from './order-remarks';
import { TestAccount } from './rules.testing';

test.each([
  ['@', ''],
  ['02,01', ''],
  ['02,12', '没有该账户的指令下达权限'],
  // the firm doesn't tell, and decides itself
  [undefined, ''],
])('who may %s with an account can order for it, or hears why not: "%s"', (traderight, remark) => {
  expect(accountRemark(new TestAccount({ projectid: 1, traderight }))).toBe(remark);
});
