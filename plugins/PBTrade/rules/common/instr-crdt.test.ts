/*
 * Runs the rules for credit accounts against a stubbed world: two credit accounts, a normal one,
 * securities, a holding, contracts and a lending pool. `order` fills in a default limit order,
 * while `contract` and `returning` build debts and the instructions that pay them back; a test
 * overrides just what it is about. The cases compare available quantities, rows and validation
 * messages with numbers that follow from the shared amounts, so a changed balance, price or
 * contract at the top shifts expectations far below. Later tests build their own rules from
 * `world` with another cache, other accounts or other holdings.
 */
import {
  type Ask,
  bsFlagConst,
  CashType,
  PBDicts as F,
  getPrivateContractInfo,
  type LbmResult,
  numTypeConst,
  PriceMode,
  type TradeRow,
} from '@ob/trade';
import { describe, expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { CreditAccount, creditCache } from './credit.testing';
import { getAllRepayContract, getCreditBuyNoReturnAmt, getRelateProjectByProjectID } from './credit-calc';
import type { CountedReturn, OrderInput } from './order-form';
import { TestAccount, testRules } from './rules.testing';

const { NUM_TYPE, MONEY_TYPE, AVL_MONEY_RATIO_TYPE, AVL_NUM_RATIO_TYPE } = numTypeConst;
/**
 * Three of these are round sums plus 0.05 % for the fee: 10,005 pays for exactly 1000 shares at
 * 10, 40,020 for 4000 and 60,030 for 6000. Without the extra, the expected quantities would fall a
 * whole lot short.
 */
const money = {
  ...{ assure_enbuy_balance: 10_005, credit_enable_margin: 50_000 },
  ...{ fin_enable_quota: 40_020, slo_enable_quota: 60_030 },
};
const target = { creditfundctrl: '0', creditstkctrl: '0', rzmarginrate: 1, rqmarginrate: 0.5 };
/**
 * 600010 has '1' for both controls and is missing from the collateral list below, which makes it
 * the security to be refused. 689009 is a target, but neither collateral nor in the lending pool.
 */
const targets = {
  ...{ '600000': target, '688001': target, '110001': target, '689009': target },
  '600010': { ...target, creditfundctrl: '1', creditstkctrl: '1' },
};
const lists = { targets, collateral: ['600000', '688001', '110001'] };
const credit = new CreditAccount({ projectid: 1 }, money, lists);
const second = new CreditAccount({ projectid: 2 }, money, lists);
const normal = new TestAccount({ projectid: 3 }, money);
const star = { buyunit: 1, minbuyqty: 200, isSTI: () => true };

const contract = (over: TradeRow): TradeRow => ({
  ...{ projectid: 1, market: '1', stkcode: '600000', contract_type: '1', contract_status: '0', cash_type: '1' },
  ...{ unrepaid_contract_qty: 150, total_unrepaid_contract_amt: 2000 },
  ...over,
});
/**
 * Account 1 owes 150 + 200 = 350 shares on normal positions; status '4' is left out, and cash type
 * '2' keeps another 70 apart. Account 2 owes 90. In money, account 1 owes 2000 + 1005 = 3005 from
 * contract types '0' and '2', and the contract with status '3' doesn't count.
 */
const contracts = [
  contract({}),
  contract({ contract_status: '1', unrepaid_contract_qty: 200 }),
  contract({ contract_status: '4' }),
  contract({ cash_type: '2', unrepaid_contract_qty: 70 }),
  contract({ projectid: 2, unrepaid_contract_qty: 90 }),
  contract({ contract_type: '0' }),
  contract({ contract_type: '2', contract_status: '2', total_unrepaid_contract_amt: 1005 }),
  contract({ contract_type: '0', contract_status: '3' }),
];
/**
 * An instruction that buys back 100 shares, of which 40 are matched, so 60 are open. The kind of
 * position sits inside the JSON text of its saved form parameters, not in a field of its own.
 */
const returning = (over: TradeRow) => ({
  ...{ projectid: 1, market: '1', stkcode: '600000', bsflag: bsFlagConst.MQHQ, instrqty: 100, matchqty: 40 },
  ...{ ori_param_value_instr_stk: '{"TradePanel":{"cash_type":"1"}}', instrstkstatus: '1', ...over },
});

const world = {
  securities: [
    {},
    { stkcode: '600010' },
    { stkcode: '600020' },
    { stkcode: '688001', ...star },
    { stkcode: '689009', stktype: 'D', isCDR: () => true, ...star },
    { stkcode: '110001', stktype: 'C', buyunit: 10, minbuyqty: 10 },
    { stkcode: '204001', stktype: 'G', buyunit: 10, minbuyqty: 10 },
  ].map(securityOf),
  accounts: [credit, second, normal],
  holdings: [{ projectid: 1, market: '1', stkcode: '600000', t0stkavl: 350, stkholdqty: 350 }],
  cache: creditCache({
    ...{ contracts, lendable: { '600000': 5000, '688001': 150, '110001': 300 } },
    bonds: { '110001': { netpriceflag: '0', nextbondintr: '1.2' } },
    reserved: [{ projectid: 1, market: '1', stkcode: '600020', enable_qty: 400, marginrate: 1 }],
  }),
};
const { crdt } = testRules(world).rules;
const order = (over: OrderInput): OrderInput => ({
  ...{ market: '1', stkcode: '600000', price: 10, num: 100, numType: NUM_TYPE, priceMode: PriceMode.LIMIT_PRICE },
  ...{ funds: [{ asset: credit }], opType: 'Buy', ...over },
});
const avail = (over: OrderInput) => {
  const { numAvail, placeholder, checkTips } = crdt.calcNumMoneyAvail(order(over));
  return [numAvail, placeholder, checkTips];
};

describe('what a credit account can order', () => {
  // Each debt is rounded up to a whole lot before they are added: 350 and 90 shares make 400 + 100
  // = 500. In money, 3005 at 10 is 300.5 shares, so 400, and the second account has no loan.
  const both = [{ asset: credit }, { asset: second }];
  // With the limit of 12 the quota of 40,020 would buy about 3333 STAR shares; the expected 4000
  // shows that the typed price of 10 counts for them.
  const atMarket = { priceMode: PriceMode.MARKET_PRICE, raiseLimitPrice: 12 };
  // The smallest limit wins. Short at 10, margin 50,000 / 0.5 allows 10,000 shares, the quota 6000
  // and the pool 5000; at 20 the quota allows 3000 and decides. The clean bond costs 100 + 1.2
  // interest, so 10,005 buys 98, or 90 in units of 10. Of chosen contracts, 110 shares become 200,
  // 1100 are cut to the 1000 that the money buys, and 5000 in money, which is 500 shares, to the
  // 350 held.
  test.each<[string, OrderInput, number, string, string?]>([
    ['collateral for the money for it', {}, 1000, '可买1000'],
    ['its holding', { opType: 'Sale' }, 350, '可卖350'],
    ['what that brings', { opType: 'Sale', numType: MONEY_TYPE }, 3500, '可卖3500'],
    ['on financing, up to the quota', { opType: 'MarginBuy' }, 4000, '可买4000'],
    ['short, what can be lent', { opType: 'MarginSale' }, 5000, '可卖5000'],
    ['short, the smaller of margin / rate and quota', { opType: 'MarginSale', price: 20 }, 3000, '可卖3000'],
    ['short, fewer shares of STAR than can be bought', { opType: 'MarginSale', stkcode: '688001' }, 150, '可卖150'],
    ['short, nothing that nobody lends', { opType: 'MarginSale', stkcode: '689009' }, 0, '可卖0'],
    [
      'short, what is kept for it',
      { opType: 'MarginSale', stkcode: '600020', cashType: CashType.PRIVATE_CASH },
      400,
      '可卖400',
    ],
    ['a clean bond, interest included', { stkcode: '110001', price: 100 }, 90, '可买90'],
    ['nothing that is no target', { opType: 'MarginBuy', stkcode: '600010' }, 0, '可买0'],
    ['a STAR share at its own price', { ...atMarket, opType: 'MarginBuy', stkcode: '688001' }, 4000, '可买4000'],
    ['a percentage', { numType: AVL_MONEY_RATIO_TYPE, opType: 'MarginBuy' }, 100, '可买100'],
    ['several accounts tell nothing', { funds: both }, -1, ''],
    ['except what both have to return', { funds: both, opType: 'ContractBuy' }, 500, '合计应还500'],
    ['and to repay', { funds: both, opType: 'ContractSale' }, 400, '合计应还400'],
    ['chosen contracts', { opType: 'ContractBuy', unrepaidContractQty: 110 }, 200, '应还200'],
    [
      'more than can be bought',
      { opType: 'ContractBuy', unrepaidContractQty: 1100 },
      1000,
      '应还1000',
      '指定合约应还数量超过账户最大可买数量，取账户最大可买数量1000股',
    ],
    [
      'more than is held',
      { opType: 'ContractSale', totalUnrepaidContractAmt: 5000 },
      350,
      '应还350',
      '指定合约应还数量超过账户持仓可用，取持仓可用数量350股',
    ],
  ])('%s', (_what, over, quantity, placeholder, tips = '') => {
    expect(avail(over)).toEqual([quantity, placeholder, tips]);
  });

  test('each account gives back those of the chosen contracts that are its own', () => {
    // With pathtype 'a' the contract numbers leave as JSON, where the other accounts send a list
    // with commas.
    const atp = new CreditAccount({ projectid: 4, pathtype: 'a' }, money, lists);
    const chosen = [
      contract({ contract_sno: '7', unrepaid_contract_qty: 110 }),
      contract({ contract_sno: '8', unrepaid_contract_qty: 90 }),
      contract({ projectid: 4, contract_sno: '9', unrepaid_contract_qty: 30 }),
    ];
    const funds = [credit, second, atp].map((asset) => ({ asset }));
    const { crdt: rules } = testRules({ ...world, accounts: [...world.accounts, atp] }).rules;
    const input = order({ funds, opType: 'ContractBuy', specifyContractList: chosen });
    expect(rules.calcNumMoneyAvail(input).placeholder).toBe('合计应还300');
    // The 300 above are 110 + 90 = 200 for the first account and 30, rounded up to 100, for the
    // third. The typed 100 is not that total, so both order 100. The second account owns none of
    // the chosen contracts and still gets a row, with quantity 0 and the reason.
    expect(rules.calcOrderData(input).map((row) => [row.qty, row['compact_id_str'], row.remark])).toEqual([
      [100, '7,8', ''],
      [0, undefined, '该账户没有选中的合约'],
      [100, '{"Designated":[{"OpeningSerialNum":"9"}]}', ''],
    ]);
  });

  test('a chosen contract is bought back once, whatever else is under way', () => {
    const chosen = [contract({ contract_sno: '7', unrepaid_contract_qty: 300 })];
    // The instruction has 100 shares open. It lowers the 300 only if its own list of contract
    // numbers names '7'; with '6' alone, or with no number, the 300 stay.
    const left = (compact_id_str: string) => {
      const cache = creditCache({ contracts, instrs: [returning({ compact_id_str, matchqty: 0 })] });
      const input = order({ opType: 'ContractBuy', specifyContractList: chosen });
      return testRules({ ...world, cache }).rules.crdt.calcNumMoneyAvail(input).numAvail;
    };
    expect([left('6,7'), left('6'), left('')]).toEqual([200, 300, 300]);
  });

  test('where a counter keeps the contracts, what it says counts, and nothing is told before', () => {
    const told = (counted: CountedReturn, over: OrderInput = {}) =>
      avail({ opType: 'ContractBuy', counted: new Map([['1', counted]]), ...over });
    // An empty answer means that the counter is still being asked, and gives -1 without any text.
    // 510 shares are rounded up to 600; 2100 in money is 210 shares at 10, so 300. The contracts
    // in `world`, which would give 400 either way, are passed over.
    expect([told({}), told({ owed: 510 }), told({ debt: 2100 }, { opType: 'ContractSale' })]).toEqual([
      [-1, '', ''],
      [600, '应还600', ''],
      [300, '应还300', ''],
    ]);
  });

  test('a sale that repays a loan is held against the holding too, at the least that the market may pay', () => {
    const sale = (over: OrderInput) => order({ opType: 'ContractSale', bsflag: bsFlagConst.MQHK, ...over });
    const remark = (num: number, debt?: number) =>
      crdt.calcOrderData(sale({ num, counted: new Map([['1', { debt }]]) }))[0]!.remark;
    // 9000 is worth 900 shares at 10, so the 350 held are the limit and 400 are too many. 2000 is
    // worth 200, and then the debt is the limit, though the holding would allow 300.
    expect([remark(300, 9000), remark(400, 9000), remark(300, 2000)]).toEqual([
      '',
      '指令数量超出账户最大可卖出数量350股，请确认核实',
      '指令数量超出应还数量200股，请确认核实',
    ]);
    // The quantity is reckoned at the lower limit: 2000 / 8 = 250, rounded up to 300. At the typed
    // 10 it would be 200, which could bring too little if the market pays less.
    const atp = { ...atMarket, downLimitPrice: 8, counted: new Map([['1', { debt: 2000 }]]) };
    const { crdt: before } = testRules({ ...world, cache: { ...world.cache, isRegistration: () => false } }).rules;
    expect(before.calcNumMoneyAvail(sale(atp)).placeholder).toBe('应还300');
    const silent = crdt.calcNumMoneyAvail(sale({ counted: new Map([['1', { fault: '柜台超时' }]]) }));
    expect(silent).toMatchObject({ placeholder: '', checkTips: '应还未能查询：柜台超时' });
  });

  test('nothing is given back before the counter has said how much is owed, and who gets no answer is told so', () => {
    const rowsOf = (counted: CountedReturn) =>
      ['ContractSale', 'ContractBuy'].map((opType) => {
        const [row] = crdt.calcOrderData(order({ opType, num: 300, counted: new Map([['1', counted]]) }));
        return [row!['isHasError'] ?? false, row!.remark];
      });
    // The flag separates the two states: while the counter is being asked the row is marked as an
    // error, whereas after a failed query it carries just a remark that the quantity was not
    // reduced to the debt.
    const asked = [true, '正在向柜台查询应还数量，请稍候再下单'];
    const failed = [false, '应还数量未能查询（柜台超时），未按应还数量核减，请自行核对'];
    expect([...rowsOf({}), ...rowsOf({ fault: '柜台超时' })]).toEqual([asked, asked, failed, failed]);
  });

  test('returns of a STAR share are reckoned at the limit, purchases at the typed price', () => {
    const over = { ...atMarket, stkcode: '688001' };
    const { crdt: before } = testRules({ ...world, cache: { ...world.cache, isRegistration: () => false } }).rules;
    const most = (input: OrderInput) => before.calcNumMoneyAvail(order({ ...over, ...input })).numAvail;
    // With the fee, 10,005 buys 1000 shares at the typed 10, but 833 at the limit of 12. STAR
    // shares have a unit of 1, so 833 is not cut to hundreds.
    expect([most({}), most({ opType: 'ContractBuy', unrepaidContractQty: 5000 })]).toEqual([1000, 833]);
  });
});

test.each([
  ['has not traded today', { lastprice: 0, closeprice: 100 }, 90],
  ['has no price', { lastprice: 0, closeprice: 0 }, 0],
])('a target in money buys no more of a bond that %s than it pays for', (_which, quote, qty) => {
  const { rules } = testRules({ ...world, cache: { ...world.cache, quote: () => quote } });
  const input = { stkcode: '110001', price: '', priceMode: PriceMode.FOLLOW_PRICE, num: 10_005 };
  // Without a last price the close of 100 serves, and interest is added: 10,005 / 101.2 = 98.9,
  // which makes 90 in units of 10. Leaving out the interest would give 100, more than the amount
  // pays for. With no price at all the quantity is 0.
  const [row] = rules.crdt.calcOrderData(order({ ...input, opType: 'Transfer', numType: MONEY_TYPE }));
  expect(row?.qty).toBe(qty);
});

test('bonds are paid for with the interest that has accrued, and cost no fee', () => {
  const bond = { stkcode: '110001', price: 100, num: 10 };
  const { rules } = testRules({ ...world, holdings: [{ ...bond, projectid: 1, market: '1', t0stkavl: 50 }] });
  const money = (over: OrderInput) => rules.crdt.calcOrderData(order({ ...bond, ...over }))[0]!;
  const sides = ['Buy', 'Sale', 'MarginBuy', 'ContractSale'].map((opType) => money({ opType }).money);
  // 10 bonds at 100 + 1.2 come to 1012 on whichever side. The same unit price works backwards:
  // 2024 / 101.2 = 20, and the 50 held bring 5060. The share at the end shows the contrast, with
  // 1000 plus a fee of 0.5 and no interest.
  expect(sides).toEqual([1012, 1012, 1012, 1012]);
  expect(money({ opType: 'Sale', numType: MONEY_TYPE, num: 2024 }).qty).toBe(20);
  const avail = rules.crdt.calcNumMoneyAvail(order({ ...bond, opType: 'Sale', numType: MONEY_TYPE }));
  expect(avail.numAvail).toBe(5060);
  expect(money({ stkcode: '600000', opType: 'Buy' }).money).toBe(1000.5);
});

describe('a security is refused with the words for its reason', () => {
  const { RZMR, RQMC, NHG } = bsFlagConst;
  // The first failing check decides which field and words are told. In the last two cases the
  // quantity comes to nothing: 0.1 % of 10,005 is about 10, enough for one share but no lot, and 1
  // % is about 100, less than the 101.2 that a single bond costs.
  test.each<[OrderInput, string, string]>([
    [{ funds: [{ asset: normal }] }, 'account', '请选择信用交易账户'],
    [{ stkcode: '600010' }, 'stkcode', '该证券不属于担保证券范围'],
    [{ stkcode: '600010', opType: 'MarginBuy', bsflag: RZMR }, 'stkcode', '该证券不属于融资标的证券范围'],
    [{ stkcode: '600010', opType: 'MarginSale', bsflag: RQMC }, 'stkcode', '该证券不属于融券标的证券范围'],
    [{ stkcode: '204001', opType: 'MarginSale', bsflag: NHG }, 'stkcode', '该证券不属于融资融券标的证券范围'],
    [{ stkcode: '204001', opType: 'Sale', bsflag: NHG, num: 105 }, 'num', '交易数量非最小数量变动单位'],
    [{ opType: 'MarginSale', cashType: CashType.PRIVATE_CASH }, 'stkcode', '请输入有效专项证券代码'],
    [{ opType: 'MarginBuy', num: 150 }, 'num', '交易数量非最小数量变动单位'],
    [{ num: 0.1, numType: AVL_MONEY_RATIO_TYPE }, 'num', '有效指令为0，请输入正确可用资金比例!'],
    [
      { stkcode: '110001', price: 100, num: 1, numType: AVL_MONEY_RATIO_TYPE },
      'num',
      '债券交易数量需为1000张或者其整数倍',
    ],
  ])('%o', (over, errField, errMsg) => {
    expect(crdt.validate(order(over))).toMatchObject({ result: false, errField, errMsg });
  });

  test('which says nothing of the security while the lists of its account are missing', () => {
    // The flag tells lists that haven't arrived from lists that are empty. An account without
    // lists and without the flag is refused on account of the security, as the one with projectid
    // 9 further down.
    const unlisted = Object.assign(new CreditAccount({ projectid: 1 }, money), { lacksCreditLists: true });
    const { crdt: rules } = testRules({ ...world, accounts: [unlisted] }).rules;
    const told = ['Buy', 'MarginBuy'].map((opType) => {
      const input = order({ opType, funds: [{ asset: unlisted }] });
      return [rules.validate(input).errMsg, rules.calcOrderData(input)[0]!.remark];
    });
    // Four texts collapse into one, so validation and rows use the same words for collateral and
    // for financing.
    expect(new Set(told.flat())).toEqual(new Set(['该账户的担保品和融资融券标的清单尚未取得，请稍后再试']));
  });

  test('nor does what is kept for an account while its records are missing', () => {
    const { crdt: rules } = testRules({ ...world, cache: { ...world.cache, lacksRecords: () => true } }).rules;
    const input = order({ opType: 'MarginSale', cashType: CashType.PRIVATE_CASH });
    expect(rules.validate(input).errMsg).toBe('今日记录不全，可用数量未知');
  });

  test('repayments, sales and what is allowed go through', () => {
    const inputs = ['ContractBuy', 'ContractSale', 'Sale', 'MarginBuy', 'MarginSale', 'Buy'].map((opType) => ({
      opType,
    }));
    expect(inputs.map((input) => crdt.validate(order(input)).errMsg)).toEqual(inputs.map(() => ''));
  });

  test('lists are stricter with purchases of a rebalancing', () => {
    const [id, market, stkcode, opType, bsflag] = [1, '1', '600010', 'MarginTransfer', RZMR] as const;
    expect(crdt.validateStock(id, market, stkcode, opType, bsflag).result).toBe(true);
    expect(crdt.checkStock(id, { market, stkcode, opType, bsflag })).toMatchObject({ result: false, bTargetStk: true });
    expect(crdt.checkStock(id, { market, stkcode, opType: 'Buy' })).toMatchObject({ result: false, bCtrlInfo: true });
    // A rebalancing can turn out to be a sale, which validateStock leaves open by passing it. Here
    // nothing is held of 600010, so a target of 100 is a purchase, and the row is refused although
    // the form was accepted.
    const [row] = crdt.calcOrderData(order({ stkcode, opType, bsflag, num: 100 }));
    expect([row!['isHasError'], row!.remark]).toEqual([true, '该证券不属于融资标的证券范围']);
  });
});

test.each([
  ['600000', bsFlagConst.ZQMC],
  ['110001', bsFlagConst.BONDS],
])('what a rebalancing on financing sells of %s has the flag of any other sale of it', (stkcode, expected) => {
  const holdings = [{ projectid: 1, market: '1', stkcode, t0stkavl: 300, stkholdqty: 300 }];
  const { rules } = testRules({ ...world, holdings });
  // 300 held against a target of 100 makes a sale of 200. The RZMR that is passed in belongs to
  // purchases on financing and must not end up on the row of a sale.
  const [row] = rules.crdt.calcOrderData(
    order({ stkcode, opType: 'MarginTransfer', bsflag: bsFlagConst.RZMR, num: 100 }),
  );
  expect([row!.qty, row!.bsflag, row!.remark]).toEqual([200, expected, '']);
});

test('the rows tell of the pool, and of accounts that may not', () => {
  const strict = new CreditAccount({ projectid: 9 }, money);
  const accounts = [credit, strict];
  const { rules } = testRules({ ...world, accounts, cache: creditCache({ lendable: { '600000': 500 } }) });
  const funds = [{ asset: credit }, { asset: strict }];
  // Asking for more than the 500 in the pool keeps the typed 600 and adds a remark. The second
  // account has no lists, so it reads that the security is no target, not what the pool has left.
  const rows = rules.crdt.calcOrderData(order({ opType: 'MarginSale', bsflag: bsFlagConst.RQMC, num: 600, funds }));
  expect(rows.map(({ qty, remark, cashType }) => [qty, remark, cashType])).toEqual([
    [600, '指令数量超出账户最大可卖出数量500股，请确认核实', '1'],
    [600, '该证券不属于融券标的证券范围', '1'],
  ]);
});

test('instructions that already buy a security back lower what is left of it', () => {
  const more = (instrs: TradeRow[]) => creditCache({ contracts, instrs });
  const left = (instrs: TradeRow[]) => getAllRepayContract(more(instrs), { projectid: 1 })?.datas.map(({ qty }) => qty);
  expect(left([])).toEqual([350]);
  // The 60 open shares of the first instruction are taken from 350; the second one is of cash type
  // '2' and leaves normal positions alone. Below, 9000 stops at 0 instead of going negative, and
  // an instruction with status '3' takes nothing away.
  expect(left([returning({}), returning({ ori_param_value_instr_stk: '{"TradePanel":{"cash_type":"2"}}' })])).toEqual([
    290,
  ]);
  expect(left([returning({ instrqty: 9000 })])).toEqual([0]);
  expect(left([returning({ [F.FN_EX_INSTRSTATUS]: '3' })])).toEqual([350]);
  expect(getCreditBuyNoReturnAmt(more([]), { projectid: 1 }).amt).toBe(3005);
});

test.each<[string, ReadonlyMap<string, CountedReturn> | undefined]>([
  ['as contracts tell', undefined],
  ['as a counter tells', new Map([['1', { owed: 70 }]])],
])('securities that were kept for the account are bought back once, %s', (_who, counted) => {
  // The flag makes this a return of private positions, although the saved parameters that
  // `returning` fills in still say cash type '1'. The 70 shares owed show as 100, and the 100
  // under way bring that to 0.
  const special = returning({ bsflag: bsFlagConst.ZXMQHQ, instrqty: 100, matchqty: 0 });
  const left = (instrs: TradeRow[]) => {
    const { rules } = testRules({ ...world, cache: creditCache({ contracts, instrs }) });
    return rules.crdt.calcNumMoneyAvail(order({ opType: 'ContractBuy', cashType: CashType.PRIVATE_CASH, counted }));
  };
  expect([left([]).numAvail, left([special]).numAvail]).toEqual([100, 0]);
});

// Targets are 1500, 2000 and 500. In the first three cases the account counts as having 1500:
// either 1000 plus the 500 matched, or 1500 that already contain them, known by buyqty or by the
// growth over baseqty. In the last one the growth is only 300, yet buyqty shows that all 500 have
// arrived, so 1300 stand: 200 and 700 are missing for the higher targets, and 800 are sold for the
// lowest.
test.each([
  ['before the holding has the trade', { stkholdqty: 1000 }, [0, 500, 1000]],
  ['after that, at a firm that counts purchases on financing', { stkholdqty: 1500, buyqty: 500 }, [0, 500, 1000]],
  ['and at one that doesn’t', { stkholdqty: 1500 }, [0, 500, 1000]],
  ['while collateral has left, too', { stkholdqty: 1300, buyqty: 500 }, [200, 700, 800]],
])('what was bought on financing isn’t bought once more to reach a target: %s', (_when, more, expected) => {
  const { RZMR, BONDB, SPGJMR } = bsFlagConst;
  const bought = { ...{ projectid: 1, market: '1', stkcode: '600000' }, instrqty: 500, matchqty: 500 };
  const holdings = [{ ...world.holdings[0]!, baseqty: 1000, t0stkavl: 1000, ...more }];
  // nor what was bought as a bond, or after hours
  for (const bsflag of [RZMR, BONDB, SPGJMR]) {
    const { rules } = testRules({ ...world, holdings, cache: creditCache({ instrs: [{ ...bought, bsflag }] }) });
    const rebalance = (num: number) =>
      rules.crdt.calcOrderData(order({ opType: 'MarginTransfer', bsflag: RZMR, num }))[0]!.qty;
    expect([1500, 2000, 500].map(rebalance)).toEqual(expected);
  }
});

test('who has chosen the other kind of positions reads where his debt is', () => {
  const told = (cash_type: string, cashType?: string) => {
    const cache = creditCache({ contracts: [contract({ cash_type })], instrs: [] });
    const input = order({ opType: 'ContractBuy', cashType, num: 100 });
    return testRules({ ...world, cache }).rules.crdt.calcOrderData(input)[0]!.remark;
  };
  // The first call leaves the cash type out, which counts as normal positions. The remark names
  // the kind where the debt lies, not the one that was chosen.
  expect(told(CashType.PRIVATE_CASH)).toBe('应还在专项头寸下，请切换头寸');
  expect(told(CashType.NORMAL_CASH, CashType.PRIVATE_CASH)).toBe('应还在普通头寸下，请切换头寸');
});

// 2500 in money, or 25 % of 10,005, pays for 200 shares in whole lots, below the 400 that would
// clear the debt. For sales, 50 % of the holding is 175 and 1900 in money is 190; both come down
// to 150, which is one lot and the odd 50 of the 350 held.
test.each<[string, OrderInput, number]>([
  ['buys back for no more than an amount', { opType: 'ContractBuy', numType: MONEY_TYPE, num: 2500 }, 200],
  ['nor for more of its money', { opType: 'ContractBuy', numType: AVL_MONEY_RATIO_TYPE, num: 25 }, 200],
  ['repays by no more of a holding', { opType: 'ContractSale', numType: AVL_NUM_RATIO_TYPE, num: 50 }, 150],
  ['nor by more than an amount', { opType: 'ContractSale', numType: MONEY_TYPE, num: 1900 }, 150],
])('an account %s', (_what, over, qty) => {
  expect(crdt.calcOrderData(order(over))[0]!.qty).toBe(qty);
});

test('chosen contracts are bought back with what the short sale has brought; who lacks the money for them reads that', () => {
  const bought = (slo_enrepaid_balance: number) => {
    // The ordinary balance is 0, so the proceeds of the short sale are all that can pay. 4000 at
    // 10 covers the 300 owed; with 0 the answer is 0, and the typed 300 draw a remark about money,
    // not about debt.
    const asset = new CreditAccount({ projectid: 1 }, { assure_enbuy_balance: 0, slo_enrepaid_balance }, lists);
    const { crdt: rules } = testRules({ ...world, accounts: [asset] }).rules;
    const specifyContractList = [contract({ contract_sno: '7', unrepaid_contract_qty: 300 })];
    const input = order({ opType: 'ContractBuy', num: 300, funds: [{ asset }], specifyContractList });
    return [rules.calcNumMoneyAvail(input).placeholder, rules.calcOrderData(input)[0]!.remark];
  };
  expect([bought(4000), bought(0)]).toEqual([
    ['应还300', ''],
    ['应还0', '指令数量超出账户最大可买入数量0股，请确认核实'],
  ]);
});

describe('a loan is repaid once', () => {
  const selling = (over: TradeRow = {}) =>
    returning({ bsflag: bsFlagConst.MQHK, stkcode: '600010', instrqty: 200, matchqty: 50, instrprice: 10, ...over });
  const left = (instrs: TradeRow[], over: OrderInput = {}) => {
    // Only 600010 has a close, of 8. It values a sale of that security whose instruction has no
    // price of its own, as nothing has traded yet.
    const quote = (_market: string, stkcode: string) => ({ lastprice: 0, closeprice: stkcode === '600010' ? 8 : 0 });
    const cache = { ...creditCache({ contracts, instrs }), quote };
    return testRules({ ...world, cache }).rules.crdt.calcNumMoneyAvail(order({ opType: 'ContractSale', ...over }))
      .numAvail;
  };
  // The debt is 3005. The 150 open shares will bring 1500 at 10, and the 1505 left are 150.5
  // shares, so 200 after rounding up. Without a price of its own, an instruction with 200 open
  // shares counts 200 × 8 = 1600, which leaves 1405 and again 200. A sale for more than the debt
  // leaves 0, not a negative number.
  test.each<[string, TradeRow[], number]>([
    ['nothing is under way', [], 400],
    ['any security is being sold for it', [selling()], 200],
    ['at the price of the market, which hasn’t traded it yet', [selling({ instrprice: 0, instrqty: 250 })], 200],
    ['more than enough is being sold', [selling({ instrqty: 900 })], 0],
    [
      'another account sells, or the sale has ended',
      [selling({ projectid: 2 }), selling({ [F.FN_EX_INSTRSTATUS]: '3' })],
      400,
    ],
  ])('%s', (_what, instrs, expected) => {
    expect(left(instrs)).toBe(expected);
  });

  test('while its counter has yet to hear what the sale has brought since it was asked', () => {
    // `done` is what sales had brought when the counter was asked. The 200 matched shares brought
    // 2000: with `done` 0 they still come off the 3000, which leaves 100 shares; with 2000 the
    // counter has counted them, and 300 remain. In the third case 1500 − 1000 = 500 is news and
    // the 50 open shares add 500, so 2000 is left, or 200 shares.
    const debt = (done: number) => ({ counted: new Map([['1', { debt: 3000, done }]]) });
    const sold = [selling({ matchqty: 200, instrstkstatus: '7' })];
    expect([left(sold, debt(0)), left(sold, debt(2000)), left([selling({ matchqty: 150 })], debt(1000))]).toEqual([
      100, 300, 200,
    ]);
  });

  test('also where a counter tells the debt, or contracts are chosen', () => {
    const counted = new Map([['1', { debt: 3000 }]]);
    expect([left([], { counted }), left([selling()], { counted })]).toEqual([300, 200]);
    const specifyContractList = [contract({ contract_type: '0', contract_sno: '7' })];
    // The chosen contract owes 2000, or 200 shares at 10. A sale for contract '8' doesn't touch
    // it; one that names '7' among others takes off its open 1500, and the 500 left are 50 shares,
    // rounded up to 100.
    const named = (compact_id_str: string) => left([selling({ compact_id_str })], { specifyContractList });
    expect([named('8'), named('7,8')]).toEqual([200, 100]);
  });
});

test.each<[string, string, OrderInput, [number, string][]]>([
  [
    'buys',
    'ContractBuy',
    {},
    [
      [400, '按该账户应还数量400股下单'],
      [100, '按该账户应还数量100股下单'],
      [0, '该账户已无应还（在途指令已计入）'],
    ],
  ],
  [
    'sells',
    'ContractSale',
    { counted: new Map([1, 2, 4].map((id) => [String(id), { debt: [0, 2000, 900, 0, 0][id]! }])) },
    [
      [200, '按该账户应还数量200股下单'],
      [100, '按该账户应还数量100股下单'],
      [0, '该账户已无应还（在途指令已计入）'],
    ],
  ],
])('who types what several accounts owe together %s for each what it owes itself', (_what, opType, over, expected) => {
  const third = new CreditAccount({ projectid: 4 }, money, lists);
  const accounts = [credit, second, third];
  const holdings = [1, 2, 4].map((projectid) => ({ ...world.holdings[0], projectid }));
  const { crdt: rules } = testRules({ ...world, accounts, holdings }).rules;
  const input = order({ opType, funds: accounts.map((asset) => ({ asset })), ...over });
  const { numAvail } = rules.calcNumMoneyAvail(input);
  const told = (num: number, funds = input.funds) =>
    rules.calcOrderData({ ...input, num, funds }).map(({ qty, remark }) => [qty, remark]);
  // When the typed number equals the total shown for all accounts, it is read as "all that is
  // owed", and each account orders its own part: 400 + 100 + 0 = 500 for purchases, 200 + 100 + 0
  // = 300 for sales. Giving each one the total would have it return far more than its debt.
  expect(told(numAvail)).toEqual(expected);
  // A number other than the total is meant for each account, but the one without debt still gets
  // 0.
  expect(told(100).map(([qty]) => qty)).toEqual([100, 100, 0]);
  // one account gets what was typed for it
  expect(told(300, [{ asset: second }])).toEqual([[300, '指令数量超出应还数量100股，请确认核实']]);
});

test('of several accounts each buys back as much as the exchange takes, though it owes less', () => {
  const of = { stkcode: '688001', unrepaid_contract_qty: 77 };
  const cache = creditCache({
    contracts: [contract(of), contract({ ...of, projectid: 2, unrepaid_contract_qty: 250 })],
  });
  const { crdt: rules } = testRules({ ...world, cache }).rules;
  const funds = [credit, second].map((asset) => ({ asset }));
  // 327 is 77 + 250, the plain sum, as STAR shares have a unit of 1. The rows come to 450
  // nevertheless, because the first account can't order fewer than 200.
  const input = order({ stkcode: '688001', opType: 'ContractBuy', num: 327, funds });
  expect(rules.calcNumMoneyAvail(input).placeholder).toBe('合计应还327');
  expect(rules.calcOrderData(input).map(({ qty, remark }) => [qty, remark])).toEqual([
    [200, '按该账户应还数量77股、最小交易数量200股下单'],
    [250, '按该账户应还数量250股下单'],
  ]);
});

// A debt of 500 is 50 shares at 10, below the minimum order of 200. With 5000 held, the order is
// raised to 200; with 120 held, that is impossible, and the whole rest goes.
test.each([
  [5000, 200],
  // all that is left may go at once
  [120, 120],
])('who sells of %i STAR shares to repay little sells %i, which the exchange takes', (t0stkavl, qty) => {
  const holdings = [{ ...world.holdings[0], projectid: 1, market: '1', stkcode: '688001', t0stkavl }];
  const { crdt: rules } = testRules({ ...world, holdings }).rules;
  const counted = new Map([['1', { debt: 500 }]]);
  const input = order({ stkcode: '688001', opType: 'ContractSale', numType: AVL_NUM_RATIO_TYPE, num: 100, counted });
  expect(rules.calcOrderData(input)[0]).toMatchObject({ qty });
});

test("gaps are asked for page by page, and a page that doesn't come is told", async () => {
  const page = (from: number, size: number) =>
    Array.from({ length: size }, (_, index) => ({ stock_code: '600000', position_str: String(from + index) }));
  const asked: TradeRow[] = [];
  // Answers are handed out in order, one for each request. A request beyond the prepared ones
  // fails on the empty list, so the test also notices when a page too many is asked for.
  const answering =
    (...answers: Partial<LbmResult>[]): Ask =>
    async (funcid, params) => {
      asked.push({ funcid, ...params });
      const { errcode = 0, errmsg = '', data = [] } = answers.shift()!;
      return { errcode, errmsg, data: data as TradeRow[], more: [] };
    };
  const gaps = await getPrivateContractInfo(answering({ data: page(1, 50) }, { data: page(51, 3) }), { asset: credit });
  expect([gaps.rows.length, gaps.error]).toEqual([53, '']);
  // The second request starts from the position of the last row received, '50'. Its 3 rows don't
  // fill a page, and that ends the queries at 53 rows.
  expect(asked.map(({ businessid, position_str }) => [businessid, position_str])).toEqual([
    [525594, ''],
    [525594, '50'],
  ]);
  const failed = answering({ data: page(1, 50) }, { errcode: -1, errmsg: '柜台超时' });
  expect(await getPrivateContractInfo(failed, { asset: credit })).toMatchObject({ error: '柜台超时' });
});

test("a customer's other accounts are found from either side, those of the same product first", () => {
  const at = (projectid: number, busiflag: string, custid: number, fundid = 1) =>
    new TestAccount({ projectid, busiflag, custid, fundid });
  const { cache } = testRules({
    accounts: [at(1, '0', 5), at(2, '3', 5, 2), at(3, '3', 6), at(4, '3', 5), at(5, '1', 5)],
  });
  // Account 1 finds 4 before 2, because 4 has its fundid and 2 belongs to another product; 3 is a
  // different customer's. Seen from account 2, the answer is 1. An account whose busiflag is '1'
  // has no counterpart, and an unknown id gives an empty list instead of failing.
  const others = [1, 2, 5, 9].map((id) => getRelateProjectByProjectID(cache, id).map(({ projectid }) => projectid));
  expect(others).toEqual([[4, 2], [1], [], []]);
});
