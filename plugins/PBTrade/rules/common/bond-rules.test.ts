/*
 * Runs the bond rules against one small made-up world of accounts, securities and holdings, from
 * plain trades over pledges and repos to platform deals and block trades. Cases start from a valid
 * order and override just the fields they are about, so the expected message follows from that
 * change. The rules and the list of sent orders are shared by the whole module, which is why tests
 * look at the last order right after sending it. Tests that need another host or other holdings
 * build rules of their own.
 */
import { bsFlagConst as f, numTypeConst, opTypeConst, type TradeRow } from '@ob/trade';
import { describe, expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { testBonds } from './bond.testing';
import { CreditAccount } from './credit.testing';
import type { OrderInput } from './order-form';
import { TestAccount, testRules } from './rules.testing';

const { NUM_TYPE, MONEY_TYPE, AVL_NUM_RATIO_TYPE } = numTypeConst;
const { BondPledgeIn, BondPledgeOut, BondSellRepo, BondAntiRepo } = opTypeConst;
/**
 * A bond at 100 with 1.5 of interest costs 101.5, so this money pays for exactly 1000 of them.
 * Many expected numbers below rest on that.
 */
const account = new TestAccount({ projectid: 1 }, { t1insassetavl: 101_500 });
/**
 * Has the same money as the first account, so that a sum which leaves it out can only do so
 * because of the freeze.
 */
const frozen = new TestAccount({ projectid: 3, isFreeze: '1' }, { t1insassetavl: 101_500 });
const credit = new CreditAccount({ projectid: 2 }, { assure_enbuy_balance: 101_500 });
/**
 * Spread first into the securities below, so that a fund or a repo can replace the type and the
 * price step.
 */
const bondOf = { stktype: '1', buyunit: 10, minbuyqty: 10, ticketprice: 100, priceunit: 0.001 };
const held = (market: string, stkcode: string, over: TradeRow): TradeRow => ({
  projectid: 1,
  market,
  stkcode,
  ...over,
});
/**
 * For 019501 there are 125 free and 1000 pledged. The expected pledge figures come from these:
 * 1000 at a rate of 0.9 count as 900, nine tenths of that is 810, and 450 already borrowed leave
 * 360. The bond 190501 has no holding of its own and points to 019501 by its frozen code. The
 * cache answers the same for whatever bond is asked.
 */
const world = {
  accounts: [account, credit, frozen],
  securities: [
    securityOf({ stkcode: '019501', ...bondOf }),
    securityOf({ stkcode: '101501', ...bondOf, market: '0' }),
    securityOf({ stkcode: '190501', ...bondOf, frzstkid: '019501SS' }),
    securityOf({ stkcode: '511010', ...bondOf, stktype: 'F' }),
    securityOf({ stkcode: '204001', ...bondOf, stktype: 'G', priceunit: 0.005 }),
  ],
  holdings: [
    held('1', '019501', { t0stkavl: 125, impawn_qty: 1000, impawn_out_avl: 600 }),
    held('1', '511010', { t0stkavl: 200_000 }),
    held('1', '888880', { bzq_rz_qty: 450 }),
    held('0', '101501', { t0stkavl: 30 }),
  ],
  cache: { bond: () => ({ netpriceflag: '0', nextbondintr: '1.5', operationprice: '100.1236', changeprice: 8.1 }) },
};
const { bond, sent } = testBonds(world, {
  queryBuybackList: async () => [{ market: '1', stkcode: '204001', cashholdingdays: '3' }],
});
const funds = [{ asset: account }];
/**
 * The overrides come last, so a case can blank a field as well as change it.
 */
const order = (over: OrderInput): OrderInput => ({
  ...{ market: '1', stkcode: '019501', price: 100, num: 100, numType: NUM_TYPE, opType: 'Buy', bsflag: f.BONDB, funds },
  ...over,
});

describe('bonds on the exchange', () => {
  // Selling by money gives 125 × 101.5 = 12687.5. The credit account reaches the same 1000 through
  // its own balance field.
  test.each<[OrderInput, number, string]>([
    [{}, 1000, '可买1000'],
    [{ numType: MONEY_TYPE }, 101_500, '可买101500'],
    [{ opType: 'Sale' }, 125, '可卖125'],
    [{ opType: 'Sale', numType: MONEY_TYPE }, 12_687.5, '可卖12687.5'],
    [{ funds: [{ asset: credit }] }, 1000, '可买1000'],
  ])('%o: interest is paid as well, fees are not', (over, numAvail, placeholder) => {
    expect(bond.trade.calcNumMoneyAvail(order(over))).toEqual({ numAvail, placeholder });
  });

  // Buying is held to lots of ten, while selling may leave an odd lot: 15 fails to buy and passes
  // to sell. Selling 1.5 still fails, as it is no whole bond.
  test.each<[OrderInput, string]>([
    [{ num: '' }, '请输入正确的数量'],
    [{ num: 15 }, '债券交易面额需为1000元面额或者其整数倍'],
    [{ num: 15, opType: 'Sale' }, ''],
    [{ num: 1.5, opType: 'Sale' }, '债券交易面额需为100元面额或者其整数倍'],
    [{ num: 0, numType: MONEY_TYPE }, '请输入正确的价格'],
    [{ num: 0.0001, numType: MONEY_TYPE }, '价格变动单位不符合变动单位'],
  ])('%o is told: %s', (over, errMsg) => {
    expect(bond.trade.validate(order(over)).errMsg).toBe(errMsg);
  });

  test('rows tell of what is too much, and of what is no collateral', () => {
    // Only quantity and remark are compared, and the rows of four orders are joined into one list,
    // so the expected rows stand in the order of the calls.
    const remark = (over: OrderInput) => bond.trade.calcOrderData(order(over)).map((row) => [row.qty, row.remark]);
    // A typed quantity stays as it is and gets a warning, as 1010 against 1000 does. An order by
    // money is cut instead: 200000 would pay for about 1970, and 1000 come out.
    expect([
      ...remark({ num: 1010 }),
      ...remark({ num: 200_000, numType: MONEY_TYPE }),
      ...remark({ num: 130, opType: 'Sale', bsflag: f.BONDS }),
      ...remark({ funds: [{ asset: credit }] }),
    ]).toEqual([
      [1010, '指令买入数量超出账户资金最大可买数量1000张，请确认核实。'],
      [1000, '指令买入数量超出账户资金最大可买数量，取账户最大可买数量1000张。'],
      [130, '指令卖出数量超出账户持仓最大可卖数量125张，请确认核实。'],
      [100, '该证券不属于担保证券范围'],
    ]);
  });

  test('the price is told in the way in which the bond is not quoted', async () => {
    expect(bond.trade.getCalcInfo(order({}))).toMatchObject({ price: 101.5, tradePriceType: '0', numAvail: 1000 });
    // Without a price there is nothing to add the interest to, so it is told alone with a plus
    // sign.
    expect(bond.trade.getCalcInfo(order({ opType: 'Transfer', price: 0 }))).toMatchObject({
      price: '+1.5',
      numAvail: 0,
    });
  });
});

test('the interest of a bond is told for all accounts together, whatever their quantities follow from', () => {
  const two = [{ asset: account }, { asset: account }];
  const told = (over: OrderInput) => bond.trade.priceNote(order(over));
  // Two accounts with 100 bonds each make 200 × 1.5 = 300. The next case gets there with one
  // account: 20300 / 101.5 is 200 bonds as well.
  expect(told({ funds: two })).toBe('全价 101.5　应计利息 300.00');
  expect(told({ numType: MONEY_TYPE, num: 20_300 })).toBe('全价 101.5　应计利息 300.00');
  expect(told({ num: '' })).toBe('全价 101.5');
  // for one of them it can't be ordered
  expect(told({ funds: [{ asset: account }, { asset: credit }] })).toBe('全价 101.5　应计利息 150.00');
});

describe('pledges', () => {
  const input = (over: OrderInput) => order({ opType: BondPledgeIn, ...over });
  const etf = { stkcode: '511010' };

  test('what is pledged counts at its rate, and nine tenths of that can be used', () => {
    // The financing rate is 450 / 900 = 0.5. What can still be taken out is 360 / 0.9 = 400 in
    // standard bonds, which is the basis of the 444 bonds further down.
    expect(bond.pledge.getStandardHoldInfo(account, '1')).toEqual({
      ...{ name: '上海标准券', stkcode: '888880', total: 900, hasFinancing: 450, availFinancing: 360 },
      ...{ financingRate: 0.5, availPledgeout: 400 },
    });
    expect(bond.pledge.getStandardExchangedNum('0', '101501', 30)).toBe(27);
  });

  test('money is borrowed on what the main shareholder card has pledged: another one has a pool of its own', () => {
    // If the card were ignored, 5000 more bonds pledged would raise the total far above 900, and
    // the empty pool could replace the 450 borrowed.
    const onOther = [
      held('1', '019501', { secuid: 'B2', impawn_qty: 5000 }),
      held('1', '888880', { secuid: 'B2', bzq_rz_qty: 0 }),
    ];
    const { bond: rules } = testBonds({ ...world, holdings: [...world.holdings, ...onOther] });
    expect(rules.pledge.getStandardHoldInfo(account, '1')).toMatchObject({ total: 900, availFinancing: 360 });
  });

  // Pledging in goes down to whole tens: 135 is over the 125 held and comes to 120, and half of
  // 125 is 62.5, which comes to 60. Pledging out keeps the 450 typed and warns, since 400 / 0.9
  // allows 444. The fund passes its unit of 100 but exceeds the limit for a single order.
  test.each<[OrderInput, number, string]>([
    [{ num: 120 }, 120, ''],
    [{ num: 135 }, 120, '指令入库数量超出账户最大可入库数量125张，请确认核实。'],
    [{ num: 50, numType: AVL_NUM_RATIO_TYPE }, 60, ''],
    [{ opType: BondPledgeOut, num: 450 }, 450, '指令出库数量超出账户最大可出库数量444张，请确认核实。'],
    [{ ...etf, num: 100_100 }, 100_100, '下达数量超过交易所单笔上限100000'],
  ])('%o comes to %i', (over, qty, remark) => {
    expect(bond.pledge.calcOrderData(input(over))).toMatchObject([{ qty, remark }]);
  });

  // One per cent of 125 is 1.25, less than a lot of ten, so no quantity is left to order.
  test.each<[OrderInput, string]>([
    [{ num: 15 }, '请输入正确的数量（10张的整数倍）'],
    [{ ...etf, num: 150 }, '数量须为最小单位100份的整数倍'],
    [{ num: 1, numType: AVL_NUM_RATIO_TYPE }, '有效指令数量为0'],
    [{ num: 10 }, ''],
  ])('%o is told: %s', (over, errorMsg) => {
    expect(bond.pledge.validate(input(over))).toMatchObject({ errorMsg, shouldDoOrder: !errorMsg });
  });

  test('rows of a list are checked one by one', () => {
    const told = (row: TradeRow) =>
      bond.pledge.validateMulti({ market: '1', stkcode: '019501', ...row }, BondPledgeIn).errorMsg;
    // These messages end with a full stop and those of the form above do not, so the two can't
    // share their expected texts.
    expect([told({ qty: 0 }), told({ qty: 15 }), told({ ...etf, qty: 110 }), told({ qty: 20 })]).toEqual([
      '请输入正确的数量。',
      '债券数量非最小数量变动单位。',
      '数量须为最小单位100份的整数倍。',
      '',
    ]);
    // 100 bonds at a rate of 90 per cent give the preview of 90.
    expect(bond.pledge.calcNumMoneyAvail(input({ num: 100 }))).toEqual({
      ...{ numAvail: 125, placeholder: '可入库125张', exchrate: 90, preview: 90 },
    });
    // the quantity is for each of them
    const two = [...funds, { asset: credit }];
    expect(bond.pledge.calcNumMoneyAvail(input({ num: 100, funds: two })).placeholder).toBe('');
  });
});

describe('pledged repos', () => {
  // The flag is blanked because rows keep a flag that is given: the one for buying bonds would
  // stay on them, whereas a blank one is filled in from the operation type.
  const input = (over: OrderInput) => order({ stkcode: '204001', opType: BondAntiRepo, bsflag: '', price: 2, ...over });

  // The rate of 2.001 is no multiple of the step 0.005. Money of 500 is 5 units at a face of 100,
  // under the lot of ten, so the rows come to 0 although the number typed is positive.
  test.each<[OrderInput, string]>([
    [{ num: 0 }, '请输入正确的数量'],
    [{ num: 15 }, '债券交易面额需为1000元面额或者其整数倍'],
    [{ price: 0 }, '请输入正确的年化率'],
    [{ price: 2.001 }, '年化率非最小变动单位'],
    [{ num: 500, numType: MONEY_TYPE }, '有效指令数量为0'],
    [{}, ''],
  ])('%o is told: %s', (over, errMsg) => {
    expect(bond.repo.validate(input(over)).errMsg).toBe(errMsg);
  });

  test('the rate goes out as typed, and the days tell what it brings', async () => {
    // Has to be awaited first. Otherwise the calculation starts loading by itself without waiting,
    // and days and interest would still be undefined.
    await bond.repo.load();
    const info = bond.repo.calcNumMoneyAvail(input({ num: 1000 }));
    // The money is enough for 1015 at face value, and the fee and the lot bring it to 1010. The
    // interest is 100000 × 2% × 3 / 365 = 16.44.
    expect(info).toEqual({ numAvail: 1010, placeholder: '最大逆回购1010', takeUpDay: 3, interest: 16.44 });
    // The frozen account gets a row with an error, and such rows are left out of the interest, so
    // the sum stays that of one account.
    const both = input({ num: 1000, funds: [...funds, { asset: frozen }] });
    expect(bond.repo.calcNumMoneyAvail(both).interest).toBe(16.44);
    const rows = bond.repo.calcOrderData(input({ num: 1020 }));
    expect(rows).toMatchObject([{ bsflag: f.NHG, money: 102_000, price: 2 }]);
    expect(rows[0]!.remark).toBe('指令逆回购数量超出账户最大可逆回购数量1010张，请确认核实。');
    // The maximum that the form brings along is used instead of asking the pledge rules, and 55
    // goes down to 50 by the lot of ten.
    const borrowing = input({ opType: BondSellRepo, funds: [{ asset: account, maxNum: 55 }] });
    // This is the face value of exactly 1010, so a result of 1000 shows that the fee was taken off
    // before rounding down.
    expect(bond.repo.calcNumMoneyAvail(borrowing).placeholder).toBe('最大正回购50');
    // the fee of what is lent has to be paid as well
    const exact = new TestAccount({ projectid: 1 }, { t1insassetavl: 101_000 });
    expect(bond.repo.calcNumMoneyAvail(input({ funds: [{ asset: exact }] })).numAvail).toBe(1000);
  });

  test.each([
    ['Sale', f.NHG, '最大逆回购1010', '指令逆回购数量超出账户最大可逆回购数量1010张，请确认核实。'],
    ['Buy', f.ZHG, '最大正回购360', '指令正回购数量超出账户最大可正回购数量360张，请确认核实。'],
  ])('a form for any security has them as %s, with what its account can do', (opType, bsflag, placeholder, remark) => {
    // The operation type says the opposite of what a repo does with money here, so the limits
    // prove that the flag decides. A quantity of 1020 is above both of them.
    const any = input({ opType, bsflag, num: 1020 });
    expect(bond.repo.calcNumMoneyAvail(any).placeholder).toBe(placeholder);
    expect(bond.repo.calcOrderData(any)).toMatchObject([{ bsflag, qty: 1020, remark }]);
  });
});

// The flag and the market select the rule: a withdrawal is checked on either market, an order just
// in Shanghai. A quantity of 0 is refused there too.
test.each<[TradeRow, string]>([
  [{ bsFlag: f.ZQHSCX, num: 15, market: '0' }, '回售撤单数量最小交易单位为10张'],
  [{ bsFlag: f.ZQZG, num: 15, market: '1' }, '上海转股数量最小交易单位为10张'],
  [{ bsFlag: f.ZQHS, num: 0, market: '1' }, '上海回售数量最小交易单位为10张'],
  [{ bsFlag: f.ZQHS, num: 15, market: '0' }, ''],
])('putting back %o is told: %s', (input, errMsg) => {
  expect(bond.putOption.validate(input).errorMsg).toBe(errMsg);
});

test('what is put back has its price, and what is held', () => {
  expect([bond.putOption.getOperationPrice('1', '019501'), bond.putOption.getChangePrice('1', '019501')]).toEqual([
    100.124, 8.1,
  ]);
  // also under the code that it is put back by
  for (const stkcode of ['019501', '190501']) {
    // The second code has no holding of its own; its 125 are found by cutting 019501SS back to
    // 019501.
    const info = bond.putOption.getCalcInfo({ projectid: 1, market: '1', stkcode });
    expect(info).toMatchObject({ numAvail: 125, placeholder: '持仓可用125张' });
  }
});

describe('the platforms for bonds', () => {
  // The units come as text, as the form passes them on. A quantity of 50 is under the minimum of
  // 100, while 105 is above it but off the lot of ten.
  const priceUnitInfo = { buyunit: '10', minbuyqty: '100', saleunit: '1', minsaleqty: '1' };
  const deal: TradeRow = {
    ...{ projectid: 1, market: '0', stkcode: '101501', price: 100, num: 100, opType: 'Buy', bsFlag: f.XQBXSSB },
    ...{ priceUnitInfo, trdrivaltrader: 'T', trdrivalinvestor: 'I', trdrivalinvestorType: '01' },
  };
  const { validate } = bond.szFixedIncome;
  // Each case spoils one field of the valid deal, and the last changes nothing, to prove that the
  // deal itself passes. An investor type of 03 asks for an agreement number in addition.
  test.each<[TradeRow, string, string]>([
    [{ projectid: '' }, 'projectid', '请选择【产品/账户】'],
    [{ stkcode: '' }, 'stock', '请输入证券代码'],
    [{ price: '' }, 'price', '请输入证券价格'],
    [{ price: 0 }, 'price', '请输入正确的证券价格'],
    [{ num: '' }, 'num', '请输入数量或面额'],
    [{ num: 0 }, 'num', '请输入正确的数量或面额'],
    [{ num: 50 }, 'num', '交易面额需大于1万元面额（100张）'],
    [{ num: 105 }, 'num', '债券交易面额需为1000元面额（10张）整数倍'],
    [{ trdrivaltrader: '' }, 'trdrivaltrader', '请输入对方交易员代码'],
    [{ trdrivalinvestor: '' }, 'trdrivalinvestor', '请输入对方交易主体代码'],
    [{ trdrivalinvestorType: '03' }, 'cbpconfer_id', '请输入约定编号'],
    [{}, '', ''],
  ])('a match %o is told at %s', (over, errorField, errorMsg) => {
    expect(validate.matchDeclare({ ...deal, ...over })).toMatchObject({
      errorField,
      errorMsg,
      shouldDoOrder: !errorMsg,
    });
  });

  test('a firm price needs no other side, nor does a trader', () => {
    const alone = { ...deal, trdrivaltrader: '', trdrivalinvestor: '' };
    // The second argument turns the match into a firm one, which is why the same incomplete deal
    // passes here and fails in the table above.
    expect([validate.matchDeclare(alone, true).errorMsg, validate.priceDeclare(alone).errorMsg]).toEqual(['', '']);
    expect(validate.priceDeclare({ ...alone, num: 50 }).errorMsg).toBe('交易面额需大于等于1万元面额（100张）');
    expect(validate.priceDeclare({ ...alone, num: 105 }).errorMsg).toBe('交易面额需为1000元面额（10张）的整数倍');
    expect(bond.szFixedIncome.validateOptionParam({ ...alone, trdrivalinvestorType: '04' }).errorMsg).toBe(
      '申报信息未录入对方交易员、对方交易主体、约定编号信息，请确认',
    );
  });

  test('quantities are reckoned with interest, at the face value without a price', () => {
    // The deal is priced at 100, and 101500 / (100 + 1.5) gives 1000.
    expect(bond.szFixedIncome.getNamedCounterpartyCalcInfo(deal)).toMatchObject({
      numAvail: 1000,
      placeholder: '可买1000',
    });
    expect(bond.szFixedIncome.getDirtyPrice({ ...deal, price: '' })).toBe(101.5);
  });

  test('the smallest deal is sent while the exchange wants it, the period with a click', async () => {
    // This host says that minimum deals are in force, and it has a list of its own, so the two
    // orders can't be mixed up.
    const { bond: third, sent: told } = testBonds(world, { hasMinimumDeals: () => true });
    const input = { ...deal, min_deal_amount: '10', settle_period: '1' };
    await bond.szFixedIncome.instrOrder(input);
    await third.szFixedIncome.instrOrder({ ...input, bsFlag: f.XQBDJQR });
    // The orders differ in host and in flag: the host decides on the minimum, which goes out as
    // the number 10 and not as text, and the flag decides on the period.
    const [usual, clicked] = [sent.at(-1)!, told.at(-1)!].map(({ bondparam }) => bondparam as TradeRow);
    expect([usual!['min_deal_amount'], usual!['settle_period']]).toEqual([undefined, '']);
    expect([clicked!['min_deal_amount'], clicked!['settle_period']]).toEqual([10, '1']);
  });

  test('a trade can be released in Shenzhen once it is matched, with what speaks against it', async () => {
    // The kid open has no matches and any other has one. Trading types are known for 101502 alone,
    // so the plain row for 101501 gets no warning about them.
    const { bond: rules } = testBonds(world, {
      matchesOf: (kid) => (kid === 'open' ? [] : [{}]),
      tradingInfo: async () => new Map([['0:101502:1', { tradingtype: '1,2' }]]),
    });
    const row = { market: '0', stkcode: '101501', kid: 'a', tradeCancelNo: '1', tradeCancelReason: '错误' };
    const changes = [
      { market: '1' },
      { kid: 'open' },
      { tradeCancelNo: '' },
      { tradeCancelReason: '' },
      { FN_EX_INSTRSTATUS: '11' },
    ];
    const rows = [...changes, { stkcode: '101502' }, {}].map((over) => ({ ...row, ...over }));
    const marked = await rules.szFixedIncome.validateTradeCancel(rows, true);
    // The results are compared by position, in the order of the changes. The first two reasons
    // block the release; the others are warnings, with which it may still go ahead.
    expect(marked.map(({ shouldDoOrder, remark }) => [shouldDoOrder, remark])).toEqual([
      [false, '目前仅深圳交易所支持交易解除功能，请您确认核实。'],
      [false, '该指令未委托出去，如需撤销请使用指令撤销功能。'],
      [true, '约定编号未填入，请您确认核实。'],
      [true, '解除原因未填入，请您确认核实'],
      [true, '该指令状态为【已交收】状态，交易解除可能失败，请确认核实。'],
      [true, '该指令证券代码支持匹配成交，交易解除可能失败，请确认核实。'],
      [true, ''],
    ]);
  });
});

test('a large trade names its partner, an intention says whom to call', async () => {
  const { blockTrade } = bond;
  const deal = { projectid: 1, market: '1', stkcode: '019501', price: 100, num: 100, bsFlag: f.DZJYB, contractNo: '7' };
  expect(blockTrade.validate(deal)).toMatchObject({ errorField: 'targetSeat', errorMsg: '请输入对方席号' });
  // With the second argument true the missing seat is accepted, but the quantity is still checked:
  // 1.5 bonds are 150 of face value, no multiple of 100.
  expect(blockTrade.validate(deal, true).shouldDoOrder).toBe(true);
  expect(blockTrade.validate({ ...deal, num: 1.5 }, true).errorMsg).toBe('面额需为100元的整数倍');
  expect(blockTrade.validateOptionParam({ ...deal, bsFlag: f.YXB }).errorMsg).toBe(
    '申报信息未录入联系人、联系方式信息，请确认',
  );
  // Sending checks the deal again by itself and rejects with the field at fault, so a caller has
  // to handle the rejection.
  await expect(blockTrade.instrOrder(deal)).rejects.toMatchObject({ errorField: 'targetSeat' });
  await blockTrade.instrOrder({ ...deal, targetSeat: '123' });
  expect(sent.at(-1)).toMatchObject({ targetseat: '123', contractno: '7' });
});

test('preferred shares are agreed on in the same way', async () => {
  const { rules } = testRules(world);
  const { preferredStockAssign } = rules.neeq;
  const deal = { projectid: 1, market: '1', stkcode: '019501', price: 100, num: 100, bsFlag: f.HBQRMR };
  // These rules come from testRules and not from the shared bond rules, yet they give the same
  // 1000 for the same money and interest.
  expect(preferredStockAssign.getTradeAvaliCalcInfo(deal)).toMatchObject({ numAvail: 1000, placeholder: '可买1000' });
  await expect(preferredStockAssign.instrOrder(deal)).rejects.toMatchObject({ errorMsg: '请输入对方席号' });
});
