/*
 * Checks how the rules for fund orders refuse a form, tell what is available, build rows and send
 * them, for accounts, for shareholder cards and for managers' products. One set of made-up
 * accounts, holdings and securities feeds the tests through `testRules`, and `order` fills in a
 * valid purchase that each case changes in a few fields. Requests pile up in `sent`, so a test
 * reads the last one right after it has awaited its own order. The helpers for sharing out cards
 * and for counting deliverable shares are called directly.
 */
import { describe, expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { allocateToShareholderCards } from './fund-multi';
import { deliverable } from './fund-redemption';
import type { OrderInput } from './order-form';
import { TestAccount, testRules } from './rules.testing';

/**
 * The 10 above a round number make rounding visible: at a price of 1 this money buys 10000 shares
 * in whole hundreds.
 */
const account = new TestAccount({ projectid: 1 }, { t1insassetavl: 10_010 });
const other = new TestAccount({ projectid: 2 }, { t1insassetavl: 500 });
const idle = new TestAccount({ projectid: 3, fundacctstatus: '1' });
/**
 * `etf_avl` is half of the quantity on purpose, so a test can tell what may be redeemed (125 on
 * A1, 450 on A2) from what may be sold (250 and 900).
 */
const onCard = (secuid: string, qty: number) => ({
  ...{ projectid: 1, market: '1', stkcode: '510050', secuid, t0stkavl: qty, stkholdqty: qty, etf_avl: qty / 2 },
});
/**
 * The `etf` stub gives the same answer for whatever code is asked, so every redemption of an ETF
 * looks up its holding under 510050.
 */
const { rules, sent } = testRules({
  accounts: [account, other, idle],
  holdings: [onCard('A1', 250), onCard('A2', 900)],
  securities: [
    securityOf({ stkcode: '510050', stktype: 'E' }),
    securityOf({ stkcode: '501001', stktype: '4' }),
    securityOf({ stkcode: '510099', stktype: 'E', trdid: 'C' }),
    securityOf({ stkcode: '508000', stktype: 'R' }),
    securityOf({ stkcode: '204001', stktype: 'G', buyunit: 10, minbuyqty: 10 }),
    securityOf({ stkcode: '160105', stktype: '4', market: '0' }),
    securityOf(),
  ],
  cache: { etf: () => ({ etftype: '1', etfcode0: '510050' }) as never },
});
const { fund, multiFund } = rules;

/**
 * `over` is spread last and replaces whole fields: a case that passes `funds` loses the default
 * account.
 */
const order = (over: OrderInput = {}): OrderInput => ({
  ...{ market: '1', stkcode: '510050', price: 1, num: 100, numType: '1', opType: 'Buy', bsflag: '0B', priceMode: '2' },
  ...{ fundMode: '0', funds: [{ asset: account }], ...over },
});
/**
 * Makes a new `secuidInfo` on each call, so a test can change one card without touching the
 * others.
 */
const card = (secuid: string, market = '1', asset = account) => ({ asset, secuidInfo: { secuid, market } });

// The order of the checks matters here: the first case lacks both a price and a number, and the
// price is what gets reported. An amount of 99 fails although it isn't zero, because at a price of
// 1 it doesn't pay for a lot of 100.
describe('a form for funds is refused with the words of its first fault', () => {
  const money = '请输入正确固定金额！';
  test.each<[OrderInput, string, string]>([
    [{ priceMode: '1', price: '', num: 0 }, 'price', '市价交易需填入保护价格，请确认核实'],
    [{ priceMode: '1', price: 10_000 }, 'price', '沪市市价交易价格范围需为(0,10000)，请确认核实'],
    [{ num: 0 }, 'num', '请输入正确固定数量！'],
    [{ num: 150 }, 'num', '请输入正确固定数量！'],
    [{ num: 0, numType: '2', opType: 'Sale' }, 'num', money],
    [{ num: 99, numType: '2' }, 'num', money],
    [{ num: 0, numType: '5', opType: 'Sale' }, 'num', '请输入正确可用持仓比例！'],
    [{ funds: [{ asset: idle }] }, 'assets', '账户未激活，不能下单'],
  ])('%o', (over, errField, errMsg) => {
    for (const one of [fund.trade, multiFund.trade]) {
      expect(one.validInputData(order(over))).toMatchObject({ result: false, errField, errMsg });
    }
  });

  test('a quantity that accounts share needs no whole units for each, but cards do', () => {
    const input = order({ num: 150, fundMode: '1' });
    // `fund.trade` skips the quantity check when accounts share the number. `multiFund.trade`
    // keeps it, and 150 isn't a multiple of 100.
    const results = [fund.trade, multiFund.trade].map((one) => one.validInputData(input).result);
    expect(results).toEqual([true, false]);
    // the exchange would refuse a part that is none, but takes the odd shares of a holding
    const shared = (opType: string) =>
      fund.trade.calcOrderData(
        order({ num: 350, opType, fundMode: '1', funds: [{ asset: account }, { asset: account }] }),
      );
    // Of 350 bought, 50 are dropped because both parts are whole hundreds. A sale hands out all
    // 350.
    expect(['Buy', 'Sale'].map((opType) => shared(opType).map(({ qty }) => qty))).toEqual([
      [100, 200],
      [100, 250],
    ]);
    // Whole units are asked of a fixed quantity only when buying.
    expect(fund.trade.validInputData(order({ num: 150, opType: 'Sale' })).result).toBe(true);
  });

  test.each<[string, OrderInput, boolean]>([
    ['an ETF', {}, true],
    ['a LOF', { stkcode: '501001' }, true],
    ['an ETF that is being made', { stkcode: '510099' }, false],
    ['its subscription', { stkcode: '510099', opType: 'FundOrAssetManagementCall' }, true],
    ['a REIT', { stkcode: '508000' }, true],
    ['a share', { stkcode: '600000' }, false],
  ])('from and to the issuer: %s', (_name, over, result) => {
    const answer = fund.redemption.validInputData(order({ opType: 'FundOrAssetManagementPurchase', ...over }));
    const refusal = { result, errField: 'stkcode', errMsg: '请输入正确基金申赎代码！' };
    expect(answer).toMatchObject(result ? { result } : refusal);
  });
});

// An amount can be 10005 at most. At the protection price of 1.1 that comes to 9095 shares, or
// 9000 in whole hundreds. The sale's amount is 250 shares at 0.9, which is 225.
test.each<[string, OrderInput, string]>([
  ['purchase', {}, '可买10000'],
  ["at the market's price", { priceMode: '1', raiseLimitPrice: 1.1 }, '可买9000'],
  ['its amount', { numType: '2' }, '可买10005'],
  ['sale', { opType: 'Sale' }, '可卖250'],
  ['its amount', { opType: 'Sale', numType: '2', priceMode: '1', downLimitPrice: 0.9 }, '可卖225'],
  ['money lent in hundreds', { stkcode: '204001', opType: 'Sale' }, '可卖100'],
  ['and as it is', { stkcode: '204001', opType: 'Sale', numType: '2' }, '可卖10000'],
  ['nothing is borrowed', { stkcode: '204001' }, '可买0'],
])('available for funds: %s %o', (_name, over, placeholder) => {
  // Redemption rules pass plain buying and selling on to the rules they extend, so both must say
  // the same.
  const told = [fund.trade, fund.redemption].map((one) => one.calcNumMoneyAvail(order(over)).placeholder);
  expect(told).toEqual([placeholder, placeholder]);
});

describe('cards', () => {
  const available = (over: OrderInput) => multiFund.trade.calcNumMoneyAvail(order(over)).numAvail;

  test('sell what they hold themselves, and spend the same money', () => {
    expect(available({ opType: 'Sale', funds: [card('A2')] })).toBe(900);
    // Several cards that sell have no common number, and -1 stands for one that can't be told.
    expect(available({ opType: 'Sale', funds: [card('A1'), card('A2')] })).toBe(-1);
    // The card of the other market is left out before the money is divided, so A1 has all of it.
    expect(available({ funds: [card('A1'), card('Z1', '0', other)] })).toBe(10_000);
    // both can buy so many
    expect(available({ funds: [card('A1'), card('A2')] })).toBe(5000);
    const rows = (input: OrderInput) =>
      multiFund.trade.calcOrderData(order({ funds: [card('A1'), card('A2')], ...input }));
    expect(rows({ num: 5000 }).map(({ remark }) => remark)).toEqual(['', '']);
    // The first card's 7900 leave little more than 2100 of the 10010, so the second gets less than
    // the 8000 it was asked for.
    expect(rows({ num: 8000, numType: '2' }).map(({ qty }) => qty)).toEqual([7900, 2100]);
    // This `bsflag` is typed in money: the first 6000 leave 4010, too little for another 6000.
    const asked = { bsflag: '03', stkcode: '501001', num: 6000, funds: [card('A1'), card('A2')] };
    const requests = multiFund.redemption.calcOrderData(order(asked));
    expect(requests.map(({ remark }) => remark)).toEqual(['', '账户可用资金不足']);
    expect(available({ funds: [card('A1'), card('B1', '1', other)] })).toBe(-1);
    // The default fund has no card at all and still counts as one of the market.
    expect([available({ numType: '5' }), available({ numType: '3' })]).toEqual([100, -1]);
    // a protection price is the worst one that is paid
    expect(available({ priceMode: '1', raiseLimitPrice: 1.1 })).toBe(10_000);
  });

  test('have a row each, which goes out with the card', async () => {
    const funds = [card('A1'), card('A2'), card('Z1', '0')];
    // The number is a percentage here: 100 gives each card's whole holding, not 100 shares.
    const rows = multiFund.trade.calcOrderData(order({ opType: 'Sale', num: 100, numType: '5', funds }));
    expect(rows.map(({ secuid, qty, remark }) => [secuid, qty, remark])).toEqual([
      ['A1', 250, ''],
      ['A2', 900, ''],
      ['Z1', 0, '此股东卡不支持此基金代码'],
    ]);
    await multiFund.trade.instrOrderMulti({ datas: [{ projectid: 1, secuid: 'A1', qty: 250 }] });
    expect(sent.at(-1)!['instrstk']).toMatchObject({ keys: expect.arrayContaining(['secuid']) });
  });

  test('are served in turn for as long as the total lasts, the main one first', () => {
    const cards = [card('A1'), card('A2'), card('Z1', '0'), card('A3')];
    // The main card is put second in the list, so that coming first in the result proves the
    // sorting.
    Object.assign(cards[1]!.secuidInfo, { mainflag: 'main' });
    // A2 and A1 take 100 each and leave 50. Z1 is of another market and uses up nothing, and 50 is
    // less than the 100 that A3 would need: it gets none rather than a part.
    const shares = allocateToShareholderCards(cards, '1', 100, 250, '不足');
    expect(shares.map(({ secuid, num, shouldDoOrder, remark }) => [secuid, num, shouldDoOrder, remark])).toEqual([
      ['A2', 100, true, ''],
      ['A1', 100, true, ''],
      ['Z1', 0, false, '此股东卡不支持此基金代码'],
      ['A3', 0, false, '不足'],
    ]);
  });
});

test('what goes to the issuer is a quantity or an amount, and says what it lacks', () => {
  const row = (over: OrderInput) => {
    const [first] = fund.redemption.calcOrderData(order({ price: '0.000', ...over }));
    return [first!.qty, first!.money, first!.remark];
  };
  expect(row({ bsflag: '01', num: 5000 })).toEqual([5000, 0, '']);
  expect(row({ bsflag: '02', num: 100 })).toEqual([100, 0, '']);
  // The limit is A1's `etf_avl`, 250 / 2 = 125, not the 250 shares held.
  expect(row({ bsflag: '02', num: 200 })).toEqual([200, 0, '指令数量超出账户最大可卖出数量125份，请确认核实']);
  expect(row({ bsflag: '03', stkcode: '501001', num: 5000 })).toEqual([0, 5000, '']);
  expect(row({ bsflag: '03', stkcode: '501001', num: 20_000 })).toEqual([0, 20_000, '账户可用资金不足']);
  // The same kind of number is a quantity outside Shanghai, so it is compared with no money.
  expect(row({ bsflag: '05', stkcode: '160105', market: '0', num: 5000 })).toEqual([5000, 0, '']);
  // one share of a basket has to be there, the other may be paid
  const share = (stkcode: string, replaceflag: string) => ({ market: '1', stkcode, replaceflag, amount: '100' });
  const basket = (...datas: ReturnType<typeof share>[]) => row({ bsflag: '01', num: 5000, datas });
  // 5000 shares come to one basket, which needs 100 of each. Both are missing, but the search
  // stops at the first.
  expect(basket(share('600000', '0'), share('600001', '0'))[2]).toBe('成份股600000缺少100股，且不能以现金替代');
  expect(basket(share('510050', '0'), share('600001', '1'))[2]).toBe('');
  // The same 200 that A1 can't give are fine on A2, whose limit is 450: the card in `funds`
  // decides which holding is read.
  const [onSecond] = multiFund.redemption.calcOrderData(order({ bsflag: '02', num: 200, funds: [card('A2')] }));
  expect(onSecond).toMatchObject({ secuid: 'A2', isHasError: false });
});

test("managers' products go out with what their messages know", async () => {
  const row = { projectid: 1, instramt: 5000, bsflag: '13', appoint_id: 4, name: '某产品' };
  await rules.fundManage.instrOrder([row], true);
  const { instrstk, ...params } = sent.at(-1)!;
  expect(params).toMatchObject({ risk_precalc: 1, instrsource: 'A', investstrategy: '' });
  const { keys } = instrstk as { keys: string[] };
  // `name` isn't among the columns that are sent, while `price` and `combid` are added as 0 to
  // every row.
  expect(keys.sort()).toEqual(['appoint_id', 'bsflag', 'combid', 'instramt', 'price', 'projectid']);
});

test('shares that were bought today can be given for an ETF, those that are on their way out can’t', () => {
  const bought = { stkholdqty: '500', t0stkavl: '0', instrfrozen_qty: '0', orderfrozen_qty: '0' };
  const kept = [{ orderfrozen_qty: '200' }, { impawn_qty: '400' }, { enable_unlock_amount: '500' }];
  // Each entry of `kept` is laid over the 500 bought today: 500 - 200 = 300, 500 - 400 = 100 and
  // 500 - 500 = 0. With only `t0stkavl` known, its 100 count, and no holding at all gives 0.
  const left = [bought, ...kept.map((more) => ({ ...bought, ...more })), { t0stkavl: '100' }, undefined];
  expect(left.map(deliverable)).toEqual([500, 300, 100, 0, 100, 0]);
});
