/*
 * Exercises the rules for imported rows against one set of rules with two accounts, eight
 * securities and a quote that all of them share. Rows made by a helper, with a chase or an
 * algorithm beside them where a case needs one, go through validation, pricing, grouping and
 * sending. Expected prices and money follow from the shared quote, so a change to it changes the
 * figures of many cases.
 */
import { OriParamValue } from '@ob/trade';
import { describe, expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import type { ImportRow } from './instr-import';
import type { AlgoSelection } from './order-form';
import { TestAccount, testRules } from './rules.testing';

/**
 * The first account is in order but is listed for signing again. The second is frozen and has no
 * permission for the algorithm, so a case picks its fault by projectid.
 */
const account = new TestAccount({ projectid: 1, exfundacct: '66' });
/**
 * The four prices differ, so a result tells which of them was used: 10 the last one, 11 and 9 the
 * day's limits, 10.2 the first offer.
 */
const quote = { lastprice: 10, maxrisevalue: 11, maxdownvalue: 9, saleprice1: 10.2 };
const { rules } = testRules({
  accounts: [account, new TestAccount({ projectid: 2, isFreeze: '1' })],
  securities: [
    securityOf(),
    securityOf({ stkcode: '600055', limitpriceflag: '0' }),
    securityOf({ stkcode: '508000', stktype: 'R' }),
    securityOf({ stkcode: '510050', stktype: 'E' }),
    securityOf({ stkcode: '019501', stktype: '1' }),
    securityOf({ stkcode: '204001', stktype: 'G' }),
    securityOf({ market: '0', stkcode: '000001' }),
    securityOf({ market: 'G', stkcode: '00700' }),
  ],
  cache: {
    quote: () => quote,
    bond: () => ({ netpriceflag: '0', nextbondintr: 1.2 }) as never,
    // The entry matches by the fund account 66 and by 甲, which is also the name of the provider of
    // algorithm 8001 below.
    getAgreementResignList: () => [{ agree_id_type: '1076', fund_account: '66', sub_type: '甲' }],
  },
  host: {
    algorithmProviders: () => [{ dictitem: 'p', subitem: '8001', subitemname: '甲' }],
    algorithmAuth: (projectid) => (projectid === 2 ? '无该算法交易权限' : ''),
  },
  // Combined instructions succeed and single ones fail, so one batch shows both kinds of answer.
  answer: ({ instrtype }) => (instrtype === '2' ? { results: [[{ instrsno: 7 }]] } : { errcode: -1, errmsg: '不行' }),
});
const { instrImport } = rules;

/**
 * Passes validation as it stands, so a case shows the effect of just the fields that it overrides.
 */
const row = (over: ImportRow = {}): ImportRow => ({
  ...{ projectid: 1, market: '1', stkcode: '600000', bsflag: '0B', price_mode: '2', price: 10, qty: 100, ...over },
});
const chase: AlgoSelection = { selectType: 'AutoOrder', selectStore: { type: 'AutoOrder', priceMode: '3' } };
const algorithm = (priceMode = '2'): AlgoSelection => ({
  ...{ selectType: 'QXAlgo', isQXAlgo: true, selectStore: { type: 'QXAlgo', algoType: '8001', priceMode } },
});

describe('a row is refused with the words of its first fault', () => {
  // Several rows have two faults, to fix which one is told. An unknown account comes before an
  // unknown security, and a frozen account before the Hong Kong chase, because a fault that the
  // row can survive must not hide one that it can't.
  test.each<[ImportRow, string, string, AlgoSelection?]>([
    [{ projectid: 9, stkcode: '1' }, 'projectid', '资产单元不存在'],
    [{ stkcode: '1' }, 'stkcode', '证券代码不存在'],
    [{ qty: 0 }, 'qty', '指令数量必须大于0'],
    [{ stkcode: '204001' }, 'bsflag', '债券回购的业务类型须为正回购或逆回购'],
    [{ bsflag: '0Q' }, 'bsflag', '该证券不是债券回购，不能正回购或逆回购'],
    [{ price: 11.01 }, 'price', '指令价格超出涨跌停价格范围'],
    [{ price: 8.99 }, 'price', '指令价格超出涨跌停价格范围'],
    [{ stkcode: '510050' }, 'instrtype', '账户需重新签署该算法的增值服务协议', algorithm()],
    [{ stkcode: '508000' }, 'instrtype', '自动追单暂不支持reits基金', chase],
    [{ price_mode: '1', bsflag: '4S' }, 'price', '融券卖出不支持市价'],
    [{ market: 'G', stkcode: '00700', projectid: 2 }, 'assets', '账户已冻结，不能下单', chase],
  ])('%o', (over, errorField, errorMsg, paramStore) => {
    const answer = instrImport.validate({ inputData: row(over), paramStore });
    expect(answer).toMatchObject({ result: false, hasError: true, errorField, errorMsg, shouldDoOrder: false });
  });

  test('securities without limits, bonds and shares with an algorithm pass, and Hong Kong goes without its chase', () => {
    const check = (over: ImportRow, paramStore?: AlgoSelection) =>
      instrImport.validate({ inputData: row(over), paramStore });
    // 20 lies beyond the limit of 11 and 101 far beyond it, but the first security has no limits
    // and the second is a bond. The share passes with the algorithm although its account is listed
    // for signing again, since shares need no such agreement.
    const passed = [
      check({ stkcode: '600055', price: 20 }),
      check({ stkcode: '019501', price: 101 }),
      check({}, algorithm()),
    ];
    expect(passed.map(({ hasError }) => hasError)).toEqual([false, false, false]);
    const hongKong = check({ market: 'G', stkcode: '00700' }, chase);
    expect(hongKong).toMatchObject({ errorMsg: '自动追单暂不支持港股', shouldDoOrder: true });
  });
});

test('a row whose account lacks the algorithm goes without it, and of a basket nothing does', () => {
  const supportOf = (over: ImportRow) =>
    instrImport.isSupportAlgo({ inputData: row(over), paramStore: algorithm('4') });
  // The second and third rows lack the same permission. Only the group number keeps the third from
  // going out without the algorithm.
  const [own, other, part] = [{}, { projectid: 2 }, { projectid: 2, group_no: '7' }].map(supportOf);
  expect([own, other, part].map((one) => [one!.isSupportAlgo, one!.shouldDoOrder])).toEqual([
    [true, true],
    [false, true],
    [false, false],
  ]);
  const termsOf = (projectid: number) =>
    instrImport.termsOf({ inputData: row({ projectid }), paramStore: algorithm('4') });
  // The barred account falls back to its row's own limit of 10 instead of the algorithm's any
  // price.
  expect([termsOf(1), termsOf(2)]).toMatchObject([
    { price_mode: '4', price: 0 },
    { price_mode: '2', price: 10 },
  ]);
});

test('rows of a group are one instruction, and numbered groups go first', async () => {
  // Group 2 comes first and is interrupted by other rows, and group 1 is a number rather than
  // text, so both the gathering and the ordering are put to the test.
  const datas = [
    row({ group_no: '2', group_name: '乙', risk_precalc_str: 'r' }),
    row({ market: 'G', stkcode: '00700' }),
    row({ group_no: 1, bsflag: '5B' }),
    row({ group_no: '2', stkcode: '600055' }),
  ];
  const orderParamSetting = { instrsubtype: '2', algoparam: '{}' };
  const requests = instrImport.createOrderData({ datas, orderParamSetting, investstrategy: '定投', risk_precalc: 1 });
  expect(
    requests.map(({ params, datas: rows }) => [params!['local_group_no'], params!['instrtype'], rows!.length]),
  ).toEqual([
    ['1', '2', 1],
    ['2', '2', 2],
    [undefined, '1', 1],
  ]);
  expect(requests[1]!.params).toMatchObject({
    instrsource: 'I',
    risk_precalc: 1,
    risk_precalc_str: 'r',
    algoparam: '{}',
  });
  // The Hong Kong row keeps the default subtype, since the chosen 2 is a chase, and has no risk
  // text of its own to pass on.
  expect(requests[2]!.params).toMatchObject({ instrsubtype: '1', risk_precalc_str: '' });
  expect(requests[0]!.datas![0]).toMatchObject({ cashgroup_prop: '1', pricemode: '2', qty: 100 });
  const typed = OriParamValue.getVal(requests[1]!.datas![0]!['ori_paramvalue'], 'TradePanel');
  expect(typed).toMatchObject({
    inputNum: 100,
    stkType: '0',
    numType: '1',
    local_group_no: '2',
    local_group_name: '乙',
  });

  const answers = await instrImport.doOrderForInstrImport(requests);
  // Answers keep the order of the requests. The failed one comes back as an answer too and doesn't
  // stop the others.
  expect(answers).toEqual([
    { results: [[{ instrsno: 7, local_group_no: '1' }]] },
    { results: [[{ instrsno: 7, local_group_no: '2' }]] },
    { errcode: -1, errmsg: '不行' },
  ]);
  expect(await instrImport.doOrderForInstrImport([])).toEqual([]);
});

// Shares carry 0.05% on a purchase: 100 × 10 gives 1000.50. The bond adds 1.2 of interest to its
// price, 100 × 101.2 = 10,120, and a unit of the repo counts for 100 yuan. Dollars are bought at
// 0.95 with the fee and sold at 0.9 without one.
test.each<[string, ImportRow, number, number, AlgoSelection?]>([
  ['a limit', {}, 10, 1000.5],
  ['a followed price', { price_mode: '3', price_type: 'A' }, 10.2, 1020.51],
  ["the market's price", { price_mode: '1', market: '0', stkcode: '000001' }, 11, 1100.55],
  ['the worst that is taken', { price_mode: '1', price: 10.5 }, 10.5, 1050.53],
  ['any price', { price_mode: '4', price: '' }, 10, 1000.5],
  ['an algorithm at any price', { price: 9.5 }, 10, 1000.5, algorithm('4')],
  ['an algorithm at a limit', { price: 9.5 }, 9.5, 950.48, algorithm()],
  ['a bond with its interest', { stkcode: '019501', price: 100 }, 100, 10_120],
  ['a repo', { stkcode: '204001', qty: 1000 }, 10, 100_000],
  ['dollars that are bought', { market: 'G', stkcode: '00700' }, 10, 950.48],
  ['dollars that are sold', { market: 'G', stkcode: '00700', bsflag: '0S' }, 10, 900],
])('price and money: %s', (_name, over, price, money, paramStore) => {
  const popup = instrImport.toPopupData({ inputData: row(over), paramStore });
  expect([popup['price'], popup['money']]).toEqual([price, money]);
});

test("a market order is shown with the kind of its exchange's", () => {
  const inputData = row({ price_mode: '1', price_type: 'a', market: '0', stkcode: '000001' });
  const popup = instrImport.toPopupData({ inputData });
  // The kind goes to the field of the row's own exchange, and the other two stay empty rather than
  // undefined.
  expect(popup).toMatchObject({ pricemode: '1', pricetype: 'a', pricetypesz: 'a', pricetypesh: '', pricetypeNT: '' });
});
