/*
 * Runs baskets of orders through the rules of testRules, from the rows a user enters to the
 * quantities, amounts, remarks and warnings that come out. A shared world of securities, accounts
 * and holdings serves the cases, and those that need other holdings or instructions spread it into
 * rules of their own. The helper calc covers plain baskets, while rebalancings call calcOrderData
 * themselves. That call writes its results into the rows it is given, so rows are made anew for
 * each calculation whose result must not depend on an earlier one. The last cases cover the
 * splitting into instructions and the valuation of holdings.
 */
import { bsFlagConst, dealHoldData, numTypeConst, opTypeConst, right_type_val, type TradeRow } from '@ob/trade';
import { describe, expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { CreditAccount, creditCache } from './credit.testing';
import { TestAccount, testRules } from './rules.testing';

const { NUM_TYPE, MONEY_TYPE, AVL_NUM_RATIO_TYPE, TARGET_NUM_RATIO_TYPE } = numTypeConst;
const { QUANTITY_MODE, RIGHT_MODE, AMT_MODE } = right_type_val;
const { ZQMR, ZQMC, RZMR, RQMC, ZXRQMC } = bsFlagConst;

/**
 * The 50,000 available is the limit that the overflow cases exceed, and the net asset of a million
 * is what the ratio of a holding is measured against.
 */
const account = new TestAccount(
  { projectid: 1, custid: 5, exfundacct: '66' },
  { t1insassetavl: 50_000, netasset: 1e6 },
);
/**
 * With a margin rate of 0.8, financing 40,000 takes 32,000 of margin, just more than the 30,000
 * that the credit account has.
 */
const target = { creditfundctrl: '0', rzmarginrate: 0.8 };
const credit = new CreditAccount(
  { projectid: 2 },
  { credit_enable_margin: 30_000, fin_enable_quota: 40_000, assure_enbuy_balance: 10_000 },
  { targets: { '600000': target, '600001': target } },
);
/**
 * The three quantities differ on purpose, so that a result shows which of them was used: 1250
 * available, 2000 held, 900 as target.
 */
const held = (stkcode: string, over: TradeRow = {}): TradeRow => ({
  ...{ projectid: 1, market: '1', stkcode, schemeid: 0, t0stkavl: 1250, stkholdqty: 2000, targetqty: 900 },
  ...over,
});
/**
 * 600001 is held under scheme 9 only, the others under none. Rows without a scheme therefore find
 * no holding of 600001.
 */
const world = {
  securities: ['600000', '600001', '600002'].map((stkcode) => securityOf({ stkcode })),
  accounts: [account, credit],
  holdings: [held('600000'), held('600002', { t0stkavl: 300 }), held('600001', { schemeid: 9 })],
  cache: creditCache({ prices: { '600002': 5 } }),
};
const { minstr } = testRules(world).rules;
const row = (stkcode: string, over: TradeRow = {}): TradeRow => ({
  ...{ projectid: 1, market: '1', stkcode, bsflag: ZQMR, instrprice: 10, schemeid: 0, remark: '' },
  ...over,
});

interface Wish {
  opType?: string;
  type?: string;
  num?: number;
  kind: string;
  asset?: TestAccount;
}
/**
 * The defaults make a purchase by number with a factor of 1, so a case names only what it is
 * about. The kind has no default, because it decides which field of a row is read.
 */
const calc = (datas: TradeRow[], { opType = 'Buy', type = NUM_TYPE, num = 1, kind, asset = account }: Wish) =>
  minstr.calcOrderData({
    ...{ key: 'tab', datas },
    vals: { asset, minstrInput: { opType, type, num, code: { data: { righttype: kind } } } },
  });
const quantities = (rows: TradeRow[]) => rows.map(({ instrqty, instramt, remark }) => [instrqty, instramt, remark]);

describe('a basket of quantities', () => {
  test('buys whole units, with fees, and says where money is short', () => {
    // 250 × 21 = 5250 is cut to 5200, and 30 × 21 = 630 to 600. At a price of 10 with 0.05% of
    // fees that costs 52,026 and 6003, together 58,029, which is more than the 50,000 available.
    const rows = [row('600000', { qty: 250 }), row('600001', { qty: 30 })];
    const { datas, overflowAsset } = calc(rows, { kind: QUANTITY_MODE, num: 21 });
    expect(quantities(datas)).toEqual([
      [5200, 52_026, ''],
      [600, 6003, ''],
    ]);
    expect(overflowAsset).toMatchObject({ isOverFlowAsset: true, datas: [{ buyAvlAmt: 50_000, curAmt: 58_029 }] });
  });

  test('sells what is there at most, and then its odd lot too', () => {
    const sale = (qty: number) => calc([row('600000', { bsflag: ZQMC, qty })], { kind: QUANTITY_MODE, opType: 'Sale' });
    const cut = '卖出数量已超过账户持仓可用数量，取最大可用数量1250';
    // An odd lot can go only together with all that is available. 1300 is cut to 1250 with a
    // remark, 1250 passes whole, and 1249 leaves a share behind and so falls to 1200. Sales carry
    // no fees in their amount.
    expect([1300, 1250, 1249].flatMap((qty) => quantities(sale(qty).datas))).toEqual([
      [1250, 12_500, cut],
      [1250, 12_500, ''],
      [1200, 12_000, ''],
    ]);
  });

  // Half of 1250 available is 625, cut to 600. Half of the 2000 held is 1000, and half of the
  // target of 900 is 450, cut to 400.
  test.each([
    [QUANTITY_MODE, AVL_NUM_RATIO_TYPE, 600],
    [RIGHT_MODE, AVL_NUM_RATIO_TYPE, 1000],
    [RIGHT_MODE, TARGET_NUM_RATIO_TYPE, 400],
  ])('kind %s takes half of what type %s counts', (kind, type, qty) => {
    const { datas } = calc([row('600000', { bsflag: ZQMC })], { kind, type, num: 50, opType: 'Sale' });
    expect(datas[0]).toMatchObject({ instrqty: qty, t0stkavl: 1250 });
  });
});

describe('a basket of weights', () => {
  const weights = (...rates: number[]) => rates.map((right_rate, at) => row(`60000${at}`, { right_rate }));
  test('shares the money out, and the last one takes what is left', () => {
    const { datas, overflowAsset } = calc(weights(1, 1, 1), { kind: RIGHT_MODE, type: MONEY_TYPE, num: 30_030 });
    const shares = datas.map(({ FN_EX_INDEX_DETAIL_RATE }) => FN_EX_INDEX_DETAIL_RATE);
    // Each share is cut to twelve decimals, and the last row takes the remainder so that they add
    // up to exactly 1. Of 30,030 each gets 10,010, enough for 1000 shares at 10,005 with fees.
    expect(shares).toEqual([0.333333333333, 0.333333333333, 0.333333333334]);
    expect([datas.map(({ instrqty }) => instrqty), overflowAsset.isOverFlowAsset]).toEqual([[1000, 1000, 1000], false]);
  });

  test('tells of a row that gets nothing, but not of an empty field', () => {
    // 99 of 100 parts of 10,000 are 9900, which pays for 900 shares. The second row gets 100, less
    // than a lot costs, and the third has no weight at all; both are told of.
    const poor = calc(weights(99, 1, 0), { kind: RIGHT_MODE, type: MONEY_TYPE, num: 10_000 }).datas;
    const nothing = '篮子成分股分配金额不足，证券数量为0';
    expect(poor.map(({ instrqty, remark }) => [instrqty, remark])).toEqual([
      [900, ''],
      [0, nothing],
      [0, nothing],
    ]);
    // An amount of 0 means that nothing has been entered yet, so the row gets no remark.
    expect(calc(weights(1), { kind: RIGHT_MODE, type: MONEY_TYPE, num: 0 }).datas[0]).toMatchObject({ remark: '' });
  });

  test('more money than there is is told', () => {
    const { overflowAsset } = calc(weights(1), { kind: RIGHT_MODE, type: MONEY_TYPE, num: 60_000 });
    expect(overflowAsset.datas).toMatchObject([{ buyAvlAmt: 50_000, curAmt: 59_970 }]);
  });
});

test('a basket of amounts rounds purchases and short sales to whole units', () => {
  const rows = [row('600000', { stkamt: 2550 }), row('600001', { stkamt: 2550, bsflag: RQMC })];
  // 2550 at a price of 10 buys at most 255 shares, which gives 200. The short sale is cut in the
  // same way, unlike a sale of what is held, which may include its odd lot.
  expect(calc(rows, { kind: AMT_MODE, num: 1 }).datas.map(({ instrqty }) => instrqty)).toEqual([200, 200]);
});

test('on financing it is the margin that has to be there', () => {
  const rows = [row('600000', { projectid: 2, bsflag: RZMR, qty: 4000 })];
  const { overflowAsset } = calc(rows, { kind: QUANTITY_MODE, opType: opTypeConst.MarginBuy, asset: credit });
  expect(overflowAsset.datas).toMatchObject([{ buyAvlAmt: 30_000, curAmt: 32_000 }]);
  // This relies on the calculation above having filled the rows: they came with qty alone, and the
  // summary reads the quantity and amount of the instruction. The purchase costs 40,020 with fees,
  // while the margin is 32,000.
  expect(minstr.calculateSummary(rows, rows)).toMatchObject({
    totalPreMargin: 32_000,
    buyMoney: 40_020,
    totalQty: 4000,
  });
});

test('a rebalancing buys what is missing, sells what is too much, and what the scheme has beside the basket', () => {
  const standard = { projectid: 1, market: '1', stkcode: '888880', schemeid: 0, t0stkavl: 900 };
  const securities = [...world.securities, securityOf({ stkcode: '888880', stktype: '1' })];
  const own = [...world.holdings, standard];
  // The schemes are swapped: what had none now belongs to scheme 9, and 600001 to none. 600003 is
  // added without a scheme, to show that a rebalancing of scheme 9 leaves it alone.
  const holdings = [
    ...own.map((one) => ({ ...one, schemeid: one['schemeid'] ? 0 : 9 })),
    { ...own[0]!, stkcode: '600003' },
  ];
  const rules = testRules({ ...world, securities, holdings }).rules.minstr;
  const datas = [row('600000', { qty: 1500, schemeid: 9 }), row('600001', { qty: 100, schemeid: 9 })];
  const minstrInput = { opType: 'Transfer', type: NUM_TYPE, num: 1, code: { data: { righttype: QUANTITY_MODE } } };
  const result = rules.calcOrderData({ key: 'tab', datas, vals: { asset: account, minstrInput } });
  // 600000 goes from 2000 to 1500, so 500 are sold. Scheme 9 holds no 600001, so all 100 are
  // bought. 600002 is not in the basket and its available 300 are sold at 5. The standard bond is
  // in the scheme too, but isSold keeps it out.
  expect(result.datas.map(({ stkcode, bsflag, instrqty, instramt }) => [stkcode, bsflag, instrqty, instramt])).toEqual([
    ['600000', ZQMC, 500, 5000],
    ['600001', ZQMR, 100, 1000.5],
    ['600002', ZQMC, 300, 1500],
  ]);
  expect(result.index).toMatchObject({ tab: [{ stkcode: '600002', FN_EX_TRANSFER_ADD_INSTR: true }] });
  // it was sold, and the holding doesn't tell so yet
  const sold = { bsflag: ZQMC, instrqty: 300, matchqty: 300 };
  const sale = { projectid: 1, market: '1', stkcode: '600002', schemeid: 9, ...sold };
  const cache = { ...world.cache, placedInstrs: () => [sale] };
  // Everything held is made available, so 600002 shows 300 in both fields. Only the matched sale
  // tells that they are gone, and without taking it off they would be sold a second time.
  const whole = holdings.map((one: TradeRow) => ({ ...one, stkholdqty: one['t0stkavl'] }));
  const again = testRules({ ...world, securities, holdings: whole, cache }).rules.minstr;
  expect(again.calcOrderData({ key: 'tab', datas, vals: { asset: account, minstrInput } }).index).toEqual({});
  // what belongs to no scheme may be there for anything
  const loose = testRules({ ...world, securities, holdings: own }).rules.minstr;
  // The only row has no scheme, so there is no scheme whose other holdings could be sold, and
  // 600002 stays although the basket doesn't name it.
  const alone = loose.calcOrderData({ key: 'tab', datas: [row('600000')], vals: { asset: account, minstrInput } });
  expect(alone.index).toEqual({});
});

test.each([
  ['a few shares', 850, 0],
  ['the fewest that may be sold', 800, 200],
  ['all that is there', 0, 1000],
])('a rebalancing sells STAR shares in as many as the exchange takes: %s', (_what, qty, sold) => {
  // Shares may be sold one by one here, but no fewer than 200 at once. Going from 1000 to 850
  // would sell 150, so nothing is ordered; going to 800 sells exactly 200.
  const securities = [securityOf({ buyunit: 1, minbuyqty: 200 })];
  const holdings = [held('600000', { t0stkavl: 1000, stkholdqty: 1000 })];
  const rules = testRules({ ...world, securities, holdings }).rules.minstr;
  const minstrInput = { opType: 'Transfer', type: NUM_TYPE, num: 1, code: { data: { righttype: QUANTITY_MODE } } };
  const order = { key: 'tab', datas: [row('600000', { qty })], vals: { asset: account, minstrInput } };
  expect(rules.calcOrderData(order).datas[0]).toMatchObject({ bsflag: ZQMC, instrqty: sold });
});

test.each([
  ['a part', 400, 400],
  ['nothing', 0, 0],
])('a rebalancing tells that shares stay which were bought today: %s of them can be sold', (_what, t0stkavl, sold) => {
  const holdings = [held('600000', { t0stkavl, stkholdqty: 1000 })];
  const rules = testRules({ ...world, holdings }).rules.minstr;
  const minstrInput = { opType: 'Transfer', type: NUM_TYPE, num: 1, code: { data: { righttype: QUANTITY_MODE } } };
  const order = { key: 'tab', datas: [row('600000', { qty: 0 })], vals: { asset: account, minstrInput } };
  const remark = `卖出数量已超过账户持仓可用数量，取最大可用数量${t0stkavl}`;
  // All 1000 are to go, yet no more than the available ones can. The filter flag has to stay false
  // even where 0 are sold, since otherwise the row would count as having nothing to do and its
  // remark would be missed.
  const told = { bsflag: ZQMC, instrqty: sold, remark, FN_EX_INSTRM_SDK_FILTER_FLAG: false };
  expect(rules.calcOrderData(order).datas[0]).toMatchObject(told);
});

test('a rebalancing that is sent again orders nothing that is under way already', () => {
  const minstrInput = { opType: 'Transfer', type: NUM_TYPE, num: 1, code: { data: { righttype: QUANTITY_MODE } } };
  const instr = (stkcode: string, bsflag: string, instrqty: number, over: TradeRow = {}): TradeRow => ({
    ...{ projectid: 1, market: '1', stkcode, schemeid: '0', bsflag, instrqty, matchqty: 0, ordernum: 0 },
    ...over,
  });
  // Rows and rules are made anew on each call, because a calculation changes the flags and
  // quantities of its rows, and the rules keep what is under way for calculations made in one go.
  const ordered = (...instrs: TradeRow[]) => {
    const placedInstrs = () => instrs;
    const today = () => '20270104';
    const rules = testRules({ ...world, cache: { ...world.cache, placedInstrs, today } }).rules.minstr;
    const datas = [row('600000', { qty: 1500 }), row('600001', { qty: 800 })];
    const result = rules.calcOrderData({ key: 'tab', datas, vals: { asset: account, minstrInput } });
    return result.datas.map((one) => [one['bsflag'], one['instrqty'], one['soon']]);
  };
  expect(ordered()).toEqual([
    [ZQMC, 500, ''],
    [ZQMR, 800, ''],
  ]);
  // The open sale of 500 covers the whole surplus of 600000, so nothing is ordered and the row
  // says why. Of the 800 wanted of 600001, 600 are on their way and 200 are still to be bought.
  expect(ordered(instr('600000', ZQMC, 500), instr('600001', ZQMR, 600))).toEqual([
    [ZQMC, 0, '在途指令成交后即达到目标数量，无需再次下达'],
    [ZQMR, 200, ''],
  ]);
  const astray = '在途指令成交后将偏离目标数量，请先核对';
  // An instruction of another account changes nothing.
  expect(ordered(instr('600001', ZQMR, 800, { projectid: 3 }))[1]).toEqual([ZQMR, 800, '']);
  // what a scheme is going to have is its account's, too
  const soon = '在途指令成交后即达到目标数量，无需再次下达';
  expect(ordered(instr('600001', ZQMR, 800, { schemeid: '9' }))[1]).toEqual([ZQMR, 0, soon]);
  // Once it is matched it counts as held: nothing is missing and nothing is awaited, so the
  // message goes as well.
  expect(ordered(instr('600001', ZQMR, 800, { schemeid: '9', matchqty: 800 }))[1]).toEqual([ZQMR, 0, '']);
  // it was bought, and the account's holdings don't tell so yet
  const bought = (directdate: number) => ordered(instr('600001', ZQMR, 800, { matchqty: 800, directdate }))[1];
  expect(bought(20270104)).toEqual([ZQMR, 0, '']);
  // more is leaving than was to go
  const sold = instr('600000', ZQMC, 500, { matchqty: 500, directdate: 20270104 });
  // After the matched sale 600000 stands at its target of 1500, so the further 300 lead below it.
  // For 600001 a sale of 800 runs against the purchase that is wanted; the 800 are still ordered,
  // but the row warns.
  expect(ordered(sold, instr('600000', ZQMC, 300), instr('600001', ZQMC, 800))).toEqual([
    [ZQMR, 0, astray],
    [ZQMR, 800, astray],
  ]);
  // what was bought the day before stands in them, or has been sold since
  expect(bought(20261231)).toEqual([ZQMR, 800, '']);
});

test('rows say what else is wrong with them', () => {
  const remark = (over: TradeRow) => calc([row('600000', over)], { kind: QUANTITY_MODE }).datas[0]!['remark'];
  // The first quantity is a lot above the limit for a single order. The second is acceptable, so
  // the next check speaks: the account has no such private position to sell from.
  expect([remark({ qty: 1_000_100 }), remark({ qty: 100, bsflag: ZXRQMC })]).toEqual([
    '下达数量超过交易所单笔上限1000000',
    '请输入有效专项头寸代码',
  ]);
});

test('each account and scheme gets an instruction of its own', () => {
  const datas = [row('600000'), row('600001'), row('600000', { projectid: 2 }), row('600002', { schemeid: 9 })];
  const { params, multiAccount } = minstr.createOrderDataMulti({ datas, form: { opType: 'Sale' } });
  expect(params).toMatchObject({ instrtype: '2', instrflag: 40103 });
  // Rows are grouped by account and scheme together: two of account 1 without a scheme, one of
  // account 2, and one of account 1 in scheme 9.
  expect(multiAccount.map(({ data, schemeid }) => [data.length, schemeid])).toEqual([
    [2, '0'],
    [1, '0'],
    [1, '9'],
  ]);
  // A purchase that opens a scheme ignores the scheme in its rows, so the one with scheme 9 joins
  // the others of its account and only two groups are left.
  const opened = minstr.createOrderDataMulti({ datas, form: { opType: 'Buy', schemeName: '红利' } });
  expect([opened.params, opened.multiAccount.length]).toMatchObject([{ newscheme: '1', schemename: '红利' }, 2]);
});

test('holdings are worth what their market says, and standard bonds their face value', () => {
  const { cache } = testRules({
    accounts: [account],
    securities: [
      securityOf(),
      securityOf({ stkcode: '019501', stktype: '1' }),
      securityOf({ market: '8', stkcode: '00001' }),
    ],
    cache: {
      // The prices are far apart so that the source of each value shows: 12 is the usual last
      // price, 40 that of market 8, and 101 comes from the bond's valuation instead of a quote.
      quote: (_market, code) => ({ lastprice: code === '00001' ? 40 : 12, roc: '1.00%' }),
      bond: () => ({ netpriceflag: '0', b_anal_netprice_cnbd: '101' }),
    },
  });
  const holding = (over: TradeRow) => held('600000', { stkholdqty: 100, cost: 1000, ...over });
  const rows = dealHoldData(cache, [
    holding({}),
    holding({ stkcode: '888880', cost: 0 }),
    holding({ stkcode: '019501', stktype: '1', cost: 10_000 }),
    holding({ market: '8', stkcode: '00001' }),
    holding({ market: 'W', mktvalue: 1100, ext_income_balance: 50, ext_unpaid_income: 50 }),
    holding({ useOrginalDataKey: 'floatprofit', floatprofit: 7 }),
  ]);
  // The standard bond counts 100 each and shows no profit even at a cost of 0. In market 8 value
  // and profit are both converted: 4000 becomes 3700, and 4000 - 1000 = 3000 becomes 2775. Market
  // W keeps the value it was given, and the last row keeps its own profit of 7.
  expect(rows.map(({ stkmktvalue, floatprofit }) => [stkmktvalue, floatprofit])).toEqual([
    [1200, 200],
    [10_000, 0],
    [10_100, 100],
    [3700, 2775],
    [1100, 100],
    [1200, 7],
  ]);
  // The ratio is in percent: 1200 of a net asset of a million is 0.12.
  expect(rows[0]).toMatchObject({ custid: 5, exfundacct: '66', risedownrate: '1.00%', FN_EX_HOLDQRY_RATIO_S: 0.12 });
  expect(rows[4]).toMatchObject({ hold_income_balance: 5, FN_ACCINCOME: 10 });
});
