/*
 * Exercises the order rules as a whole: forms go in through `validate`, `calcNumMoneyAvail` and
 * `calcOrderData`, and the refusals, limits and rows that come out are compared. `rulesWith`
 * builds fresh rules for a test over shared tables of securities, accounts and holdings, and a
 * test swaps single cache methods to bring in quotes, earlier instructions or incomplete records.
 * `order` supplies a valid purchase of 1000 shares at 10, so each case spells out just what
 * differs from it. Expected quantities follow from the balances in the tables, a cost of 0.05% on
 * share purchases and the lot size, so changing a fixture shifts results in many tests at once.
 */
import { Asset, numTypeConst, PriceMode, PriceType, type TradeRow, userPostsOf } from '@ob/trade';
import { describe, expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import type { OrderInput, RulesCache } from './order-form';
import { createOrderRules } from './registry';

const { MARKET_PRICE, FOLLOW_PRICE } = PriceMode;
const { NUM_TYPE, MONEY_TYPE, AVL_NUM_RATIO_TYPE, AVL_MONEY_RATIO_TYPE, NETASSET_TYPE } = numTypeConst;

/**
 * Buys start at 200 and then go up share by share, so 250 is fine while 150 is too little.
 */
const star = { buyunit: 1, minbuyqty: 200, isSTI: () => true };
const isNew = { isInIPOFirstFiveDay: () => true };
/**
 * Keyed as `market:stkcode`, the same form that `stock` in `rulesWith` builds for its lookup. A
 * security whose market doesn't match the form's isn't found.
 */
const securities = new Map(
  [
    securityOf({ maxqty: '1000000', mktpricemaxqty: '500000' }),
    securityOf({ stkcode: '600001' }),
    securityOf({ stkcode: '508000', stktype: 'R', maxqty: '100000000' }),
    securityOf({ stkcode: '110001', stktype: 'C', buyunit: 10, minbuyqty: 10 }),
    securityOf({ stkcode: '204001', stktype: 'G', buyunit: 10, minbuyqty: 10 }),
    securityOf({ stkcode: '688001', ...star }),
    securityOf({ stkcode: '688055', ...star, ...isNew }),
    securityOf({ stkcode: '689009', stktype: 'D', market: '0', isCDR: () => true }),
    securityOf({ stkcode: '689055', stktype: 'D', market: '0', isCDR: () => true, ...isNew }),
    securityOf({ stkcode: '300055', market: '0', isChiNext: () => true, ...isNew }),
    securityOf({ stkcode: '000001', market: '0' }),
    securityOf({ stkcode: '830001', market: '9', buyunit: 1 }),
  ].map((security) => [`${security.market}:${security.stkcode}`, security]),
);

/**
 * Pairs an account's row with the `detail` that holds its balances, so a test can set the money
 * directly.
 */
class Account extends Asset {
  constructor(
    row: TradeRow,
    readonly detail: TradeRow = {},
  ) {
    // The row is spread last: by default an account is an active one of the ordinary kind, and
    // `credit` and `idle` override just the field that sets them apart.
    super({ busiflag: '0', fundacctstatus: '0', ...row });
  }
}
/**
 * Chosen to come out even: 10,000 shares at 10 cost 100,000 and 0.05% on top, which is exactly
 * 100,050. One yuan less would lower the limit to 9900.
 */
const normal = new Account({ projectid: 1 }, { t1insassetavl: 100_050, netasset: 500_000 });
/**
 * 5000 / 10.005 is 499.75 shares, so 400 in whole lots.
 */
const poor = new Account({ projectid: 2 }, { t1insassetavl: 5000 });
/**
 * Its money is read from another field than that of the ordinary accounts. 10,005 pays for exactly
 * 1000 shares at 10 with costs.
 */
const credit = new Account({ projectid: 3, busiflag: '3' }, { assure_enbuy_balance: 10_005 });
/**
 * Has so much that the exchange's cap is reached long before the money runs out.
 */
const rich = new Account({ projectid: 5 }, { t1insassetavl: 10_000_000_000 });
const idle = new Account({ projectid: 4, fundacctstatus: '1' });
const assets = new Map([normal, poor, credit, idle, rich].map((asset) => [asset.projectid, asset]));
/**
 * Keyed as `projectid:stkcode`. The 1250 end in an odd lot of 50 on purpose: it shows where
 * quantities are cut to hundreds and where they are not.
 */
const held: Readonly<Record<string, number>> = { '1:600000': 1250, '2:600000': 300, '1:600001': 1000, '1:688001': 250 };
/** With 400 more on another shareholder card, which no order here deals with. */
function holdingsOf(id: unknown, code: string): TradeRow[] {
  // Without an entry there is no record at all, which is not the same as a record of 0.
  const qty = held[`${id}:${code}`];
  return qty === undefined
    ? []
    : [{ t0stkavl: qty, stkholdqty: qty }, ...(code === '600001' ? [{ stkholdqty: 400 }] : [])];
}

/**
 * Builds rules over the fixtures. `over` is spread last and replaces whole cache methods. By
 * default there is no quote and no instruction placed earlier, so prices come from the form and
 * targets are compared with the holdings alone.
 */
function rulesWith(over: Partial<RulesCache> = {}) {
  const cache = {
    stock: (market: string, code: string) => securities.get(`${market}:${code}`),
    asset: (id: unknown) => assets.get(id as number),
    // Gives the first record alone, whereas `holdingsOf` gives every one. For 600001 the two
    // differ by the 400 on the other card.
    holding: (id: unknown, _market: string, code: string) => holdingsOf(id, code)[0],
    holdingsOf: (id: unknown, _market: string, code: string) => holdingsOf(id, code),
    isRegistration: () => true,
    ...{ getInstr: () => new Map(), placedInstrs: () => [] },
    quote: () => undefined,
    ...over,
  } as RulesCache;
  // `requests` and `adapter` are empty objects: these tests calculate and check but send nothing.
  // A rule that began to call one of them here would throw.
  return createOrderRules({
    cache,
    requests: {} as never,
    userId: () => 7,
    isTrader: () => false,
    clock: { now: () => 0 },
    adapter: {} as never,
    posts: () => userPostsOf('im'),
  }).instr;
}

const one = [{ asset: normal }];
/**
 * Later spreads win, so `over` can replace any field. `bsflag` does not follow `opType`: a case
 * that sets just `opType: 'Sale'` still carries '0B', and the rules have to go by `opType` there.
 */
const order = (over: OrderInput): OrderInput => ({
  ...{ market: '1', stkcode: '600000', price: 10, num: 1000, numType: NUM_TYPE, opType: 'Buy', bsflag: '0B' },
  ...{ priceMode: PriceMode.LIMIT_PRICE, priceType: PriceType.LAST_PRICE, funds: one },
  ...over,
});

describe('a form is refused with the words of its first fault', () => {
  const market = { priceMode: MARKET_PRICE };
  // Follows the upper limit price, which doesn't exist for a security in its first five days.
  const atLimit = { priceMode: FOLLOW_PRICE, priceType: PriceType.RAISE_LIMIT_PRICE };
  const shenzhen = { market: '0' };

  // Both ends of the price range are open, so 0 and 10,000 are refused themselves. A blank price
  // is another fault than 0 and has its own words. Of the two quantities, 150 is no multiple of
  // the lot of 100, and 50 is less than one lot.
  test.each<[OrderInput, string, string]>([
    [{ ...market, price: '' }, 'price', '市价交易需填入保护价格，请确认核实'],
    [{ ...market, price: 10_000 }, 'price', '沪市市价交易价格范围需为(0,10000)，请确认核实'],
    [
      { ...market, price: 0, market: '9', stkcode: '830001' },
      'price',
      '北交所市价交易价格范围需为(0,10000)，请确认核实',
    ],
    [{ ...market, stkcode: '110001', priceTypeSH: 'j' }, 'stkcode', '当前市价不支持非科创板股票'],
    [{ ...atLimit, ...shenzhen, stkcode: '300055' }, 'stkcode', '创业板前五日无涨跌停价'],
    [{ ...market, ...shenzhen, stkcode: '300055' }, 'stkcode', '创业板股票上市前五日不支持市价交易'],
    [{ funds: [{ asset: credit }] }, 'stkcode', '信用账户不允许进行非担保品交易'],
    [{ funds: [{ asset: credit }], stkcode: '204001' }, 'stkcode', '信用账户不允许进行逆回购交易'],
    [{ num: 150 }, 'num', '交易数量非最小数量变动单位'],
    [{ num: 50 }, 'num', '交易数量非最小数量变动单位'],
    [{ paramStore: { selectType: 'QXAlgo', selectStore: { errorMsg: '请填写时间' } } }, 'instrtype', '请填写时间'],
    [{ funds: [{ asset: idle }] }, 'assets', '账户未激活，不能下单'],
  ])('common stock: %o', (over, errField, errMsg) => {
    // Compared in full, so that `shouldDoOrder: false` is checked too: these faults stop the
    // order, unlike the old quote below.
    const answer = rulesWith().common.validate(order(over));
    expect(answer).toEqual({ result: false, errField, errMsg, shouldDoOrder: false });
  });

  // The same faults under the rules for the STAR market. CDRs go through them as well and are told
  // in words of their own. Here 150 fails for being under the minimum of 200, as the step is a
  // single share.
  test.each<[OrderInput, string, string]>([
    [{ ...market, price: '' }, 'price', '市价交易需填入保护价格，请确认核实'],
    [{ ...market, price: 10_000 }, 'price', '沪市市价交易价格范围需为(0,10000)，请确认核实'],
    [{ ...market, ...shenzhen, stkcode: '689009', price: 0 }, 'price', 'CDR市价价格范围是(0,10000)'],
    [{ num: 150 }, 'num', '交易数量非最小数量变动单位'],
    [{ ...atLimit, stkcode: '688055' }, 'stkcode', '科创板上市前五日无涨跌停价'],
    [{ ...atLimit, ...shenzhen, stkcode: '689055' }, 'stkcode', 'CDR前五日无涨跌停价'],
  ])('STAR market: %o', (over, errField, errMsg) => {
    // `over` comes after the default code, so a case can put a CDR or a new share in its place.
    const answer = rulesWith().stib.validate(order({ stkcode: '688001', ...over }));
    expect(answer).toMatchObject({ result: false, errField, errMsg });
  });

  test('before registration the STAR market has its own words, and other shares no price of their own', () => {
    const { common, stib } = rulesWith({ isRegistration: () => false });
    // Gives the message alone; "" means that the form passed.
    const price = (value: number) => stib.validate(order({ ...market, stkcode: '688001', price: value })).errMsg;
    expect([price(10_000), price(9999.99)]).toEqual(['科创板市价价格范围是(0,10000)', '']);
    expect(common.validate(order({ ...market, priceTypeSH: 'i' })).errMsg).toBe('当前市价不支持非科创板股票');
    // Compare the first case of the common table: after registration the same blank price is
    // refused.
    expect(common.validate(order({ ...market, price: '', priceTypeSH: 'f' })).result).toBe(true);
  });

  test("the way in which the confirmation prices the rows counts like the form's", () => {
    // A limit order with nothing wrong in itself. What is refused below comes from the second
    // argument of `validate` alone.
    const input = order({ ...shenzhen, stkcode: '300055' });
    const { common } = rulesWith();
    expect(common.validate(input)).toEqual({ result: true, errField: '', errMsg: '' });
    expect(common.validate(input, atLimit).errMsg).toBe('创业板前五日无涨跌停价');
    expect(common.validate(input, market).errMsg).toBe('创业板股票上市前五日不支持市价交易');
  });

  test('an old quote keeps no order back, and is told after every error', () => {
    // `examine` lists the old quote's condition last, and the first condition that holds is the
    // one told. So it shows up only when nothing else is wrong, and a quantity of 150 hides it.
    const { common } = rulesWith({ quote: () => ({ lastprice: 10, isOld: true }) });
    // `result` is false although the order may go out: a caller has to look at `shouldDoOrder` to
    // tell a warning from a refusal.
    const warned = { result: false, errField: 'price', errMsg: '行情中断，价格未按最新行情校验', shouldDoOrder: true };
    expect(common.validate(order({}))).toEqual(warned);
    expect(common.validate(order({ num: 150 }))).toMatchObject({ errField: 'num', shouldDoOrder: false });
  });

  test('a sale, and 250 shares of the STAR market, need no whole hundreds', () => {
    const { common, stib } = rulesWith();
    // The same 150 is refused for a purchase above. A sale has to be able to clear an odd lot.
    expect(common.validate(order({ opType: 'Sale', num: 150 })).result).toBe(true);
    expect(stib.validate(order({ stkcode: '688001', num: 250 })).result).toBe(true);
  });
});

// The limit at 10 is 100,050 / 10.005 = 10,000. At the market the upper limit of 11 counts: 9090
// shares, so 9000. The worth of a holding is rounded up, 1250 × 10.001 = 12,501.25 to 12,502,
// because a smaller figure would no longer buy back all 1250 when typed in. Several accounts give
// -1, for unknown, and no placeholder, but a ratio is 100 for any number of them. An incomplete
// form gives 0.
test.each<[OrderInput, number, string]>([
  [{}, 10_000, '可买10000'],
  [{ priceMode: MARKET_PRICE, raiseLimitPrice: 11 }, 9000, '可买9000'],
  [{ numType: MONEY_TYPE }, 100_050, '可买100050'],
  [{ opType: 'Sale' }, 1250, '可卖1250'],
  [{ opType: 'Sale', numType: MONEY_TYPE, price: 10.001 }, 12_502, '可卖12502'],
  [{ funds: [{ asset: credit }] }, 1000, '可买1000'],
  [{ funds: [...one, { asset: poor }] }, -1, ''],
  [{ funds: [...one, { asset: poor }], numType: AVL_NUM_RATIO_TYPE, opType: 'Sale' }, 100, '可卖100'],
  [{ opType: 'Transfer' }, 0, ''],
  [{ funds: [] }, 0, ''],
  [{ price: '' }, 0, ''],
])('can order: %o', (over, numAvail, placeholder) => {
  expect(rulesWith().common.calcNumMoneyAvail(order(over))).toEqual({ numAvail, placeholder });
});

describe('rows', () => {
  // Cuts each row to quantity and remark, in the order of the form's accounts.
  const rows = (over: OrderInput) =>
    rulesWith()
      .common.calcOrderData(order(over))
      .map(({ qty, remark }) => [qty, remark]);
  const both = [...one, { asset: poor }];
  // Twice the cap of 1,000,000 that 600000 has in the table, from an account that can pay for it.
  const many = { num: 2_000_000, funds: [{ asset: rich }] };

  test('carry what the instruction needs', () => {
    // Both exchanges' price types are filled in, and the row has to take the one of its own
    // market. The money is 1000 × 10.5 with 0.05% on top, 10,505.25.
    const input = order({ priceMode: MARKET_PRICE, priceTypeSH: 'f', priceTypeSZ: 'a', price: 10.5 });
    expect(rulesWith().common.calcOrderData(input)).toMatchObject([
      {
        ...{ projectid: 1, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '1', pricetype: 'f', price: 10.5 },
        ...{ qty: 1000, money: 10_505.25, creditflag: '0', remark: '' },
      },
    ]);
  });

  // Typed shares are kept and remarked on; a quantity derived from an amount is cut to what the
  // account can do. 20,000 / 10.005 is 1999, so 1900. Half the money is 50,025, exactly 5000
  // shares. A tenth of 500,000 net assets gives 4997, so 4900. Half of 1250 is 625, so 600, while
  // the full ratio keeps the odd lot and sells 1250. An amount of 500 pays for 49 shares and comes
  // to 0. A blank quantity makes no row at all, not a row of 0.
  test.each<[string, OrderInput, [number, string][]]>([
    [
      'typed shares stay as they are',
      { num: 20_000, funds: both },
      [
        [20_000, '指令数量超出账户最大可买入数量10000股，请确认核实'],
        [20_000, '指令数量超出账户最大可买入数量400股，请确认核实'],
      ],
    ],
    [
      'what an amount comes to is cut',
      { num: 20_000, numType: MONEY_TYPE, funds: both },
      [
        [1900, ''],
        [400, '指令数量超出账户最大可买入数量，取账户最大可买数量400股'],
      ],
    ],
    ['without a price nobody knows how many', { num: 20_000, price: '' }, [[20_000, '']]],
    ['a part of the money', { num: 50, numType: AVL_MONEY_RATIO_TYPE }, [[5000, '']]],
    ['a part of all assets', { num: 10, numType: NETASSET_TYPE }, [[4900, '']]],
    ['half a holding, in whole lots', { num: 50, numType: AVL_NUM_RATIO_TYPE, opType: 'Sale' }, [[600, '']]],
    ['a whole holding with its odd lot', { num: 100, numType: AVL_NUM_RATIO_TYPE, opType: 'Sale' }, [[1250, '']]],
    [
      'all that is held, for what was told as its worth',
      { num: 12_502, numType: MONEY_TYPE, opType: 'Sale', price: 10.001 },
      [[1250, '']],
    ],
    [
      'more than is held',
      { num: 20_000, numType: MONEY_TYPE, opType: 'Sale' },
      [[1250, '指令数量超出账户最大可卖出数量，取账户最大可卖数量1250股']],
    ],
    ['too little', { num: 500, numType: MONEY_TYPE }, [[0, '指令下达数量低于最小交易数量100，请确认核实']]],
    ['more than the exchange takes at once', many, [[2_000_000, '下达数量超过交易所单笔上限1000000']]],
    ['an algorithm sends small ones', { ...many, paramStore: { isQXAlgo: true } }, [[2_000_000, '']]],
    [
      'what the account lacks comes first',
      { num: 2_000_000 },
      [[2_000_000, '指令数量超出账户最大可买入数量10000股，请确认核实']],
    ],
    ['an account that can not trade', { funds: [{ asset: idle }] }, [[1000, '账户未激活，不能下单']]],
    ['nothing typed', { num: '' }, []],
  ])('%s', (_name, over, expected) => {
    // The remark is the first that applies: a refusal of the account, then what the row already
    // carries, then warnings on its quantity. That is why 2,000,000 shares in the ordinary account
    // are told as beyond its money and not as beyond the exchange's cap.
    expect(rows(over)).toEqual(expected);
  });

  // Each account's part is cut to whole lots and the last one with a rate takes what is left, so
  // the sum stays what was typed: 1000 in three parts is 300, 300 and 400. A rate of 0 gets
  // nothing, as in 600, 0, 400, unless all rates are 0: then the parts are equal.
  test('accounts share a quantity in whole lots, to the last share', () => {
    const share = (num: number, ...rates: number[]) =>
      rows({ num, fundMode: '1', funds: rates.map((rate) => ({ asset: normal, rate })) }).map(([qty]) => qty);
    expect(share(1000, 1, 1, 1)).toEqual([300, 300, 400]);
    expect(share(1000, 50, 0, 25)).toEqual([600, 0, 400]);
    expect(share(500, 0, 0)).toEqual([200, 300]);
  });

  // A part below the minimum of 200 can't be ordered, so it moves to another account instead of
  // being lost. Ten parts of 100 become five of 200. With 500 in three, the second can't stop at
  // 333, as the 167 left would be too few for the third, so it takes all. At 90 to 10 the last 100
  // go back to the first account.
  test('what each account gets is enough for the exchange', () => {
    const share = (num: number, ...rates: number[]) => {
      const funds = rates.map((rate) => ({ asset: normal, rate }));
      return rulesWith()
        .stib.calcOrderData(order({ stkcode: '688001', num, fundMode: '1', funds }))
        .map(({ qty }) => qty);
    };
    expect(share(1000, 1, 1, 1)).toEqual([333, 333, 334]);
    expect(share(1000, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1)).toEqual([0, 200, 0, 200, 0, 200, 0, 200, 0, 200]);
    expect(share(500, 1, 1, 1)).toEqual([0, 500, 0]);
    expect(share(1000, 90, 10, 0)).toEqual([1000, 0, 0]);
  });

  test.each([{}, { stkcode: '600000', market: '1', priceMode: PriceMode.ANY_PRICE }])(
    'what the market prices goes out when its cost can be told: %o',
    (over) => {
      // No price on the form and no quote in the cache, so there is nothing to tell the cost from.
      // The second case replaces market, code and price mode to check the same in Shanghai.
      const unpriced = { market: '0', stkcode: '000001', priceMode: MARKET_PRICE, price: '' as const, ...over };
      const rowOf = (more: OrderInput) => rulesWith().common.calcOrderData(order({ ...unpriced, ...more }))[0]!;
      expect(rowOf({})).toMatchObject({ isHasError: true, remark: expect.stringContaining('没有行情') });
      // `isHasError` is set on refused rows and left off the others, hence undefined and not
      // false. The typed price of 10 gives the cost: 1000 × 10 and 0.05%.
      expect([rowOf({ price: 10 })['isHasError'], rowOf({ price: 10 }).money]).toEqual([undefined, 10_005]);
    },
  );

  test('a repo is worth its face, whatever its rate', () => {
    // The price of 1.93 is a rate, and each unit is worth 100 yuan. Multiplying by the price, as
    // for shares, would make quantities some fifty times too large.
    const repo = (over: OrderInput) => {
      const input = order({ stkcode: '204001', price: 1.93, numType: AVL_MONEY_RATIO_TYPE, num: 10, ...over });
      const { common } = rulesWith();
      const [row] = common.calcOrderData(input);
      return [row!.qty, row!.money, row!.remark, common.calcNumMoneyAvail(input).placeholder];
    };
    // a tenth of 100,050 yuan
    expect(repo({})).toEqual([100, 10_000, '', '']);
    // No account holds any 204001, so the limit of this sale comes from the money: 100,050 / 100,
    // in steps of 10, is 1000. Half of that is 500, and 1010 is one step too many.
    const lent = { opType: 'Sale', bsflag: '0Q' };
    expect(repo({ ...lent, numType: AVL_NUM_RATIO_TYPE, num: 50 })).toEqual([500, 50_000, '', '可卖100']);
    expect(repo({ ...lent, numType: NUM_TYPE, num: 1000 })).toEqual([1000, 100_000, '', '可卖1000']);
    expect(repo({ ...lent, numType: NUM_TYPE, num: 1010 })[2]).toBe('指令数量超出账户最大可卖出数量1000张，请确认核实');
    const { common } = rulesWith();
    const refused = [{ opType: 'Transfer' }, { opType: 'Sale', num: 15 }].map(
      (over) => common.validate(order({ stkcode: '204001', ...over })).errMsg,
    );
    expect(refused).toEqual(['回购没有持仓，不能调仓', '交易数量非最小数量变动单位']);
  });

  test('nobody rebalances while holdings may be missing: what he has would be bought once more', () => {
    const { common } = rulesWith({ lacksRecords: () => true });
    // Just the rebalancing depends on what is held. A plain purchase of the same size still
    // passes.
    const told = ['Transfer', 'Buy'].map((opType) => common.validate(order({ opType, num: 2000 })).errMsg);
    expect(told).toEqual(['今日记录不全，持仓未知，暂不能调仓', '']);
    // an unknown limit is not 0
    const [row] = common.calcOrderData(order({ num: 2000, funds: [{ asset: poor }] }));
    // With complete records this account would be told its limit of 400. Here the quantity stays
    // and the remark says that the limit is unknown.
    expect([row!.qty, row!.remark]).toEqual([2000, '今日记录不全，可用数量未知']);
    // who has ticked several reads which one it is
    const one = rulesWith({ lacksRecords: (projectid) => projectid === credit.projectid }).common;
    const funds = [{ asset: normal }, { asset: credit }];
    // The `.+` demands some text between the two phrases, which the message for a single account
    // above doesn't have.
    expect(one.validate(order({ opType: 'Transfer', num: 2000, funds })).errMsg).toMatch(/不全，.+持仓未知/);
  });

  test('a rebalancing at the market sells down to its own limit, and never above the last price', () => {
    // With 1250 held, a target of 0 sells and one of 5000 buys, so each call gives the price of
    // the sale and then that of the purchase. A typed price above the last one of 10 limits the
    // purchase, one below it limits the sale, and the other side falls back to its own daily
    // limit. Taking 11 for the sale as well would leave it waiting far above the market.
    const prices = (typed: number) =>
      [0, 5000].map((num) => {
        const input = {
          opType: 'Transfer',
          num,
          price: typed,
          priceMode: MARKET_PRICE,
          raiseLimitPrice: 11,
          downLimitPrice: 9,
        };
        const { common } = rulesWith({ quote: () => ({ lastprice: 10 }) });
        return common.calcOrderData(order(input))[0]!.price;
      });
    // as the form fills it in, and as its user may type it to protect a side
    expect([prices(11), prices(10.5), prices(9.8)]).toEqual([
      [9, 11],
      [9, 10.5],
      [9.8, 11],
    ]);
  });

  test('a rebalancing that is sent again orders nothing that is under way already', () => {
    // A purchase of 700, sent to the market in full. With `matchqty` 0 none of it is in the 1250
    // held yet.
    const instr = { projectid: 1, market: '1', stkcode: '600000', instrqty: 700, orderqty: 700, order_counts: 1 };
    // Each further argument is one earlier instruction, given as its differences from `instr`;
    // `{}` is the open purchase itself.
    const row = (num: number, ...several: TradeRow[]) => {
      const placedInstrs = () => several.map((more) => ({ bsflag: '0B', matchqty: 0, ...instr, ...more }));
      const [one] = rulesWith({ placedInstrs }).common.calcOrderData(order({ opType: 'Transfer', num }));
      return [one!.bsflag, one!.qty, one!.remark];
    };
    const reached = '在途指令成交后即达到目标数量，无需再次下达';
    // what leads away from there is no reason to stay
    const left = '在途指令成交后将偏离目标数量，请先核对';
    // With the purchase under way, 1250 becomes 1950. A target of 2000 lacks 50, less than a lot,
    // so nothing is ordered; 2500 lacks 550 and orders 500. For a target of 0 just the 1250 really
    // held are sold. An open sale of 700 leads to 550, which is that target exactly.
    expect([row(2000, {}), row(2500, {}), row(0, {}), row(550, { bsflag: '0S' })]).toEqual([
      ['0B', 0, reached],
      ['0B', 500, ''],
      // what may never be bought is not sold
      ['0S', 1250, left],
      ['0S', 0, reached],
    ]);
    // What is held, or what one instruction leads to, matches the target, but another one still
    // open leads away from it. Nothing is ordered against it; the user is told to check first.
    expect([row(1250, {}), row(1250, { bsflag: '0S' }), row(1950, {}, { bsflag: '0S' })]).toEqual([
      ['0B', 0, left],
      ['0B', 0, left],
      ['0B', 0, left],
    ]);
    // why it would be thrown back is told first
    const placedInstrs = () => [{ ...instr, projectid: 5, bsflag: '0S', matchqty: 0 }];
    // This account has an open sale as well, which alone would bring the remark on leaving the
    // target. The exchange's cap has to win over it.
    const input = order({ opType: 'Transfer', num: 2_000_000, funds: [{ asset: rich }] });
    expect(rulesWith({ placedInstrs }).common.calcOrderData(input)[0]!.remark).toMatch('交易所单笔上限');
    // bought by now, in full
    expect(row(1950, { matchqty: 700 })).toEqual(['0B', 0, '已达到目标数量，无需下达']);
    // for a scheme, which is a part of the account
    expect(row(1950, { matchqty: 700, schemeid: 9 })).toEqual(['0B', 0, '已达到目标数量，无需下达']);
    // taken back from the market, and left to whoever chases it
    expect(row(2000, { orderqty: 0 })).toEqual(['0B', 700, '']);
    // sold out, and without a record of that
    const sold = { bsflag: '0S', instrqty: 5000, orderqty: 5000, matchqty: 5000 };
    // Matched quantities are counted on top of the holding, here 1250 less 5000. That has to count
    // as nothing held: taken as -3750, it would order 4400 instead of 700.
    expect(row(700, sold)).toEqual(['0B', 700, '']);
  });

  test('a rebalancing buys what a holding lacks, and sells what it has too much', () => {
    // For 600001 the target is compared with both cards, 1000 and 400: 1500 lacks 100. Selling
    // down to 0 is then held to the 1000 that can be sold, with a remark on the rest.
    const rebalanced = (num: number, over: OrderInput = {}) =>
      rulesWith().common.calcOrderData(order({ opType: 'Transfer', num, ...over }))[0]!;
    const row = (num: number) => {
      const { bsflag, qty } = rebalanced(num);
      return [bsflag, qty];
    };
    // both shareholder cards count, and one of them is sold
    expect([rebalanced(1500, { stkcode: '600001' }).qty, rebalanced(0, { stkcode: '600001' })]).toMatchObject([
      100,
      { qty: 1000, remark: '指令数量超出账户最大可卖出数量，取账户最大可卖数量1000股' },
    ]);
    // The missing 750 are bought as 700, in whole lots, while the surplus of 250 is sold to the
    // share. A target already met gives a row of 0, not an empty result.
    expect([row(2000), row(1000), row(0), row(1250)]).toEqual([
      ['0B', 700],
      ['0S', 250],
      ['0S', 1250],
      ['0B', 0],
    ]);
  });

  test('at the market’s price an amount, or a target, is what that is worth, not how far an order may go', () => {
    // The last price of 10 lies between the limits of 9 and 11, so each quantity below shows which
    // of the three it was worked out with.
    const { common } = rulesWith({ quote: () => ({ lastprice: 10 }) });
    const atMarket = { priceMode: PriceMode.MARKET_PRICE, raiseLimitPrice: 11, downLimitPrice: 9 };
    // At 10, 2.8% of 500,000 is 1399 shares, so a target of 1300, and the 50 missing are no lot.
    // At 11 the target would be 1200, and 50 would be sold instead. Likewise 4% gives 1900 and a
    // purchase of 600, where 11 would give 500.
    const row = (num: number, over: OrderInput) => {
      const input = { opType: 'Transfer', numType: numTypeConst.NETASSET_TYPE, num, ...atMarket, ...over };
      const { bsflag, qty } = common.calcOrderData(order(input))[0]!;
      return [bsflag, qty];
    };
    // Shanghai's form is filled in with the upper limit, to protect the order; Shenzhen's has the last price
    expect([row(2.8, { price: 11 }), row(4, { price: 11 })]).toEqual([
      ['0B', 0],
      ['0B', 600],
    ]);
    expect(row(4, { market: '0', stkcode: '000001', price: 10 })).toEqual(['0B', 1900]);
    // nor is more sold than what brings the amount
    const amount = { opType: 'Sale', numType: MONEY_TYPE, bsflag: '0S', price: 9 };
    // 10,000 / 10 is 1000 shares. Worked out with the lower limit of 9 it would be 1100.
    expect(row(10_000, amount)).toEqual(['0S', 1000]);
    // who types what he is told to have sells all of it
    const { numAvail } = common.calcNumMoneyAvail(order({ ...atMarket, ...amount }));
    // The limit and the row have to use the same price: 1250 × 10 is 12,500, which leads back to
    // all 1250.
    expect([numAvail, row(numAvail, amount)]).toEqual([12_500, ['0S', 1250]]);
    // the same prices, chosen as the day's limits
    const at = (priceType: string, price: number) => ({ priceMode: PriceMode.LIMIT_PRICE, priceType, price });
    const { RAISE_LIMIT_PRICE: upper, DOWN_LIMIT_PRICE: lower } = PriceType;
    // Limit orders now, but a purchase at the upper limit and a sale at the lower one trade at
    // once near the last price, so they are still worked out at 10.
    expect(row(2.8, at(upper, 11))).toEqual(['0B', 0]);
    expect(row(10_000, { ...amount, ...at(lower, 9) })).toEqual(['0S', 1000]);
    // who waits for the upper one gets the amount with less
    expect(row(9900, { ...amount, ...at(upper, 11) })).toEqual(['0S', 900]);
  });

  test('a part of a holding in the STAR market is as much as the exchange takes, or nothing', () => {
    const ratio = { stkcode: '688001', opType: 'Sale', bsflag: '0S', numType: numTypeConst.AVL_NUM_RATIO_TYPE };
    const row = (num: number) => rulesWith().common.calcOrderData(order({ ...ratio, num }))[0]!;
    // Half of 250 is 125, below the minimum of 200, so nothing; 80% is exactly 200; the full ratio
    // sells all 250.
    expect([row(50), row(80), row(100)].map(({ qty, remark }) => [qty, remark])).toEqual([
      [0, '指令下达数量低于最小交易数量200，请确认核实'],
      [200, ''],
      [250, ''],
    ]);
  });

  test('a REIT has a cap of its own', () => {
    const remark = (num: number) =>
      rulesWith().common.calcOrderData(order({ stkcode: '508000', num, funds: [{ asset: rich }] }))[0]!.remark;
    // 2,000,000 is over the cap of the common share above, yet passes here: the cap is read from
    // the security's own `maxqty`.
    expect([remark(2_000_000), remark(200_000_000)]).toEqual(['', '下达数量超过交易所单笔上限100000000']);
  });

  test('after hours the exchange takes a million at once', () => {
    const { stib } = rulesWith();
    const input = order({ stkcode: '688001', num: 1_000_001, bsflag: '1Y' });
    // The second argument turns on the fixed price mode, in place of the form's own
    // `isFixedPriceMode`. The two quantities lie on either side of the cap: a million itself is
    // still allowed.
    const remark = (num: number) => stib.calcOrderData({ ...input, num, funds: [{ asset: rich }] }, true)[0]!.remark;
    expect(remark(1_000_001)).toBe('账户买入数量超过交易所规定单笔最大可交易数量（100万），请确认核实');
    // the cap of the day's auction is another one
    expect(remark(1_000_000)).toBe('');
  });
});

test('over-quantity remarks name the unit of the security', () => {
  const { common } = rulesWith();
  // The text for this key ends with the unit, so its last character is enough to compare.
  const unit = (stktype: string) => common.getRemark(stktype, 'overSaleNumFix', 5);
  expect([unit('0'), unit('E'), unit('1'), unit('G')].map((text) => text.slice(-1))).toEqual(['股', '份', '张', '张']);
  // A key that isn't known gives an empty remark and doesn't throw.
  expect([common.getRemark('0', 'overSaleNum', 5), common.getRemark('0', '?', 5)]).toEqual([
    '指令数量超出账户最大可卖出数量5股，请确认核实',
    '',
  ]);
});
