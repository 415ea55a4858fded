/*
 * Exercises the rules for Hong Kong's shares, which testRules builds over a shared account,
 * security and holding. Orders priced in dollars become validations, available quantities and
 * order rows, and the cases compare the yuan that come out. Cases that need another rate, account
 * or role build their own and leave the shared ones as they are.
 */
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import type { OrderInput } from './order-form';
import { TestAccount, testRules } from './rules.testing';

/**
 * The two amounts lie far apart, so a rule that reads the wrong one gives a visibly different
 * quantity.
 */
const account = new TestAccount({ projectid: 1 }, { t1insassetavl: 5, t2insassetavl: 10_000 });
/**
 * 250 is no multiple of the lot of 100, which tells a sale of odd shares from one that is cut to
 * whole lots.
 */
const holdings = [{ projectid: 1, market: 'G', stkcode: '00700', t0stkavl: 250, stkholdqty: 250 }];
const world = { securities: [securityOf({ market: 'G', stkcode: '00700' })], accounts: [account], holdings };
const { hk } = testRules(world).rules.instr;

const order = (over: OrderInput = {}): OrderInput => ({
  ...{ market: 'G', stkcode: '00700', price: 10.01, num: 100, numType: '1', opType: 'Buy', bsflag: '0B' },
  ...{ priceMode: '2', funds: [{ asset: account }], ...over },
});

test('purchases come in whole lots, sales as they are', () => {
  const refused = { result: false, errField: 'num', errMsg: '交易数量非最小数量变动单位' };
  expect(hk.validate(order({ num: 150 }))).toMatchObject(refused);
  expect([hk.validate(order()).result, hk.validate(order({ num: 150, opType: 'Sale' })).result]).toEqual([true, true]);
});

test('what can be ordered is paid in yuan, with the money of two days later', () => {
  // 10,000 yuan at 10.01 × 0.95 = 9.5095 a share would pay for 1051 shares before fees, and whole
  // lots make that 1000.
  const available = (over: OrderInput) => hk.calcNumMoneyAvail(order(over)).placeholder;
  // 10.01 dollars at 0.95 with fees
  expect(available({})).toBe('可买1000');
  // As an amount, those 1000 shares cost 9509.50 and 0.05% on top, 9514.25 in all, which is shown
  // rounded up.
  expect(available({ numType: '2' })).toBe('可买9515');
  expect(available({ opType: 'Sale' })).toBe('可卖250');
  // 250 at 10.01 dollars, which bring 0.9 yuan each
  expect(available({ opType: 'Sale', numType: '2' })).toBe('可卖2253');
  // Two accounts have no single available quantity: -1 with an empty placeholder stands for
  // unknown, not for nothing.
  const funds = [{ asset: account }, { asset: account }];
  expect(hk.calcNumMoneyAvail(order({ funds }))).toEqual({ numAvail: -1, placeholder: '' });
  const money = (over: OrderInput) => hk.calcOrderData(order(over))[0]!.money;
  // The purchase is 100 × 10.01 × 0.95 = 950.95 plus 0.05%. The sale is 100 × 10.01 × 0.9, with no
  // fee taken off.
  expect([money({}), money({ opType: 'Sale' })]).toEqual([951.43, 900.9]);
});

test('a percentage of the money is one of what pays in Hong Kong', () => {
  const half = (detail: Record<string, number>) => {
    const funds = [{ asset: new TestAccount({ projectid: 1 }, detail) }];
    return hk.calcOrderData(order({ numType: '4', num: 50, funds }))[0]!.qty;
  };
  // Half of 10,000 pays for 525 shares at about 9.51, so 500. The 90,000 of the second account
  // must not change that.
  expect([
    half({ t1insassetavl: 5, t2insassetavl: 10_000 }),
    half({ t1insassetavl: 90_000, t2insassetavl: 10_000 }),
  ]).toEqual([...[500, 500]]);
});

test.each([
  ['an amount', '2', 901],
  ['a share of the net assets', '3', 1],
])('%s is sold for in yuan', (_what, numType, num) => {
  // One percent of 90,100 is 901, the amount of the other case. 901 / 9.009 gives 100 shares,
  // while dollars taken for yuan would give 90.
  const rich = new TestAccount({ projectid: 1 }, { netasset: 90_100 });
  const [row] = hk.calcOrderData(order({ opType: 'Sale', numType, num, funds: [{ asset: rich }] }));
  expect([row!.qty, row!.money]).toEqual([100, 900.9]);
});

test('without a rate nobody knows how much can be bought, nor what an order comes to, which says so', () => {
  const { rules } = testRules({ ...world, cache: { getHKExchangeRate: () => ({ buy: 0, sale: 0, mid: 0 }) } });
  expect(rules.instr.hk.calcNumMoneyAvail(order())).toEqual({ numAvail: -1, placeholder: '' });
  const [row] = rules.instr.hk.calcOrderData(order());
  expect([row!.remark, rules.instr.common.addCalcRemark(row!)]).toEqual(Array(2).fill('尚无港币汇率，金额未知'));
});

test.each([
  ['the rate of the dollar', 0, 90_100],
  ['what the account has', 0.9, 0],
])('who rebalances to a share of the net assets sells nothing while nobody knows %s', (_what, mid, netasset) => {
  const { rules } = testRules({ ...world, cache: { getHKExchangeRate: () => ({ buy: mid, sale: mid, mid }) } });
  const rich = new TestAccount({ projectid: 1 }, { netasset });
  // An unknown figure arrives as zero. Taken at its word, the target would be no shares at all,
  // and the 250 held would be sold.
  const input = order({ opType: 'Transfer', numType: '3', num: 10, funds: [{ asset: rich }] });
  expect(rules.instr.hk.calcOrderData(input)).toMatchObject([{ qty: 0, isHasError: true }]);
});

test('who rebalances with all of his money buys what that pays for at the rate of purchases', () => {
  const poor = new TestAccount({ projectid: 1 }, { netasset: 100_000, t2insassetavl: 9400 });
  // 9400 / 9.514 is 988 shares, so 900. At a rate of 0.9 it would be 1042, so 1000, which the
  // account can't pay for.
  const input = order({ opType: 'Transfer', numType: '3', num: 100, funds: [{ asset: poor }] });
  expect(hk.calcOrderData(input)[0]!.qty).toBe(900);
});

test('the exchange takes 3000 lots as one order, and a trader sends several', () => {
  // Enough money for 300,100 shares, so that the limit of 100 × 3000 is what the remark is about.
  const rich = new TestAccount({ projectid: 1 }, { t2insassetavl: 10_000_000 });
  const remark = (isTrader: boolean, over: OrderInput = {}) => {
    const { rules } = testRules({ ...world, host: { isTrader: () => isTrader } });
    return rules.instr.hk.calcOrderData(order({ num: 300_100, funds: [{ asset: rich }], ...over }))[0]!.remark;
  };
  expect(remark(false)).toBe('下达数量超过交易所单笔上限300000');
  expect([remark(true), remark(false, { paramStore: { isQXAlgo: true } })]).toEqual(['', '']);
  expect(remark(false, { num: 50 })).toBe('指令下达数量低于最小交易数量100，请确认核实');
});
