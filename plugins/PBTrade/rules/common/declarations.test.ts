/*
 * Checks declarations of bond repurchases and bond loans, from the fault that is told to the
 * record that is sent. Tables of cases lay one change over a complete declaration, `repo` or
 * `loan`, run a validator and compare text, field and whether the order may still go out.
 * `testBonds` builds the rules from one shared `world` and collects in `sent` what the orders
 * send. That list is shared by the tests, so they read its last entry or compare its length before
 * and after.
 */
import { bsFlagConst as f, entrustProp as kinds, type TradeRow, type ValidationSummary } from '@ob/trade';
import { describe, expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { testBonds } from './bond.testing';
import { declarationLimits } from './declaration-limits';
import { TestAccount } from './rules.testing';

/**
 * Carries one set of codes for each exchange. The tests of what is sent expect T1 and A1 in
 * Shanghai but T2, A2 and I2 in Shenzhen, so the two sets must stay different for a mix-up to
 * show.
 */
class Trading extends TestAccount {
  getTraderInfo(): TradeRow {
    return { trader_id: 'T1', agency_no: 'A1', trader_id_sz: 'T2', agency_no_sz: 'A2', investor_id_sz: 'I2' };
  }
}
/**
 * The 1000 is the money that the warnings name: an amount of 1001 or 1200 exceeds it, while the
 * 900 of `repo` does not.
 */
const account = new Trading({ projectid: 1 }, { t1insassetavl: 1000 });
/**
 * Serves the one case that expects an account to be refused as not activated.
 */
const idle = new Trading({ projectid: 2, fundacctstatus: '1', mm_status: '0', mm_flag: '1' });
/**
 * Limits that the cases lean on are set here. The index gives 019501 market 1 and 101501 market 0,
 * with 500 of each to pledge, and a bond has 90 days left, so a term of 91 is too long for it
 * though it is within the general 365.
 */
const world = {
  accounts: [account, idle],
  securities: [securityOf({ stkcode: '019501', stkid: '019501SS', stktype: '1', ticketprice: 100 })],
  holdings: ['019501', '101501'].map((stkcode, at) => ({
    projectid: 1,
    market: String(1 - at),
    stkcode,
    t0stkavl: 500,
  })),
  cache: { bond: () => ({ leftterm: '90' }) },
};
/**
 * `sent` grows through the whole run and is not emptied between tests.
 */
const { bond, sent } = testBonds(world);

/** Whatever each list asks for, so that nothing is found. */
const repo: TradeRow = {
  ...{ projectid: 1, market: '1', stkcode: '019501', stkname: '国债', bsFlag: f.XYZHG, entrustProp: kinds.XYHGCJSB },
  ...{ instrqty: '20', price: 0.02, matchamt: '900', buybackDays: '7', buybackMatchdate: '20260107' },
  ...{ buybackRemark: '备注', buybackContractSno: '31', oriMatchsno: 'M1', oriMatchdate: '20251224' },
  ...{ cbpconferID: 'Q1', cbpconfer_id: 'Q2', accountname: '甲', bprsrcStatus: '1', stock_property: '00' },
  ...{ trdrivaltrader: 'X', trdrivalcompany: 'Y', trdrivaltradername: 'Z', trdrivalinvestor: 'W' },
  oriParam: { firstSettleDate: '20251231', settleDate: '20260107', takeUpDay: 7, settleAmt: 900.35, ratio: 0.9 },
};
/**
 * A declaration without faults gives `['', '', true]`: text and field are empty strings, not
 * undefined.
 */
const told = ({ errorMsg, errorField, shouldDoOrder }: ValidationSummary) => [errorMsg, errorField, shouldDoOrder];

/**
 * With `isWarning` the text is told but the order may still go out; without it the fault stops the
 * order. Cases that expect no fault set it too, with an empty text and field.
 */
type Case = [change: TradeRow, text: string, field: string, isWarning?: boolean];
const purchase = { bsFlag: f.XYZHGGH, entrustProp: kinds.XYHGDQQR };

describe('Shanghai: the first fault is told at its field', () => {
  // The order of checks matters, as only the first fault is told. A quantity of 15 with no price
  // is told at the quantity, because 15 is no multiple of 10 and the quantity comes before the
  // price. Likewise 366 days fail the general range before the 90 days of the bond are looked at.
  // The dates show the day that is counted from: 20251230 is refused, 20251231 passes.
  const { validate } = bond.SHRepurchase;
  // Where the pledge comes as a list, the single code, quantity and amount are not asked for: with
  // this, an empty code, a quantity of 15 and an empty amount all pass. An empty list leaves a
  // bond life of 0 days, so the 7 days of `repo` are already too long.
  const listed = { pledgedMode: 1, impawn_list: [{ stkid: '019501SS', impawnqty: 10, impawnamt: 800, exchrate: 0.9 }] };
  test.each<Case>([
    [{ projectid: '' }, '请选择【产品/账户】', 'projectid'],
    [{ projectid: 2 }, '【产品/账户】未激活', 'projectid'],
    [{ stkcode: '' }, '请填写【质押券代码】', 'stkcode'],
    [{ instrqty: '' }, '请填写【质押数量】', 'instrqty'],
    [{ instrqty: 15, price: '' }, '【质押数量】需为最小买入单位[10]的整数倍', 'instrqty'],
    [{ price: '' }, '请填写【回购利率】', 'price'],
    [{ price: 1.01 }, '回购利率需在(0%，100%]范围内', 'price'],
    [{ matchamt: '' }, '请填写【成交金额】', 'matchamt'],
    [{ buybackDays: '' }, '请填写【回购期限】', 'buybackDays'],
    [{ buybackDays: 366 }, '回购期限需在(0,365]范围内', 'buybackDays'],
    [{ buybackDays: 91 }, '回购期限大于质押券存续期90天', 'buybackDays'],
    [{ buybackMatchdate: '' }, '请填写【回购到期日】', 'buybackMatchdate'],
    [{ buybackMatchdate: '20260230' }, '请填写正确的【回购到期日】格式YYYYMMDD', 'buybackMatchdate'],
    [{ buybackMatchdate: '20251230' }, '回购到期日需大于当前日期', 'buybackMatchdate'],
    [{ trdrivaltrader: '' }, '请填写【对手交易员代码】', 'trdrivaltrader'],
    [{ trdrivalcompany: '' }, '请填写【对手交易商代码】', 'trdrivalcompany'],
    [{ trdrivaltradername: '' }, '请填写【对手交易商名称】', 'trdrivaltradername'],
    [{ bsFlag: f.ZHGHQ }, '请填写正确的【回购方向】', 'bsFlag'],
    [{ entrustProp: kinds.XYHGTQZZ }, '请填写正确的【报价类型】', 'entrustProp'],
    [{ accountname: '' }, '请填写【质权人名称】', 'accountname'],
    [{ entrustProp: kinds.XYHGCQSBQR, cbpconferID: '' }, '请填写【报价编号】', 'cbpconferID'],
    [{ buybackMatchdate: '20251231' }, '', '', true],
    [{ ...listed, stkcode: '', instrqty: 15, matchamt: '' }, '', '', true],
    [{ pledgedMode: 1, impawn_list: [] }, '回购期限大于质押券存续期0天', 'buybackDays'],
  ])('a declaration %o', (change, text, field, isSent = false) => {
    // `change` is spread last and so replaces single fields of `repo`; what a case does not name
    // stays valid.
    expect(told(validate.transactionDeclaration({ ...repo, ...change }))).toEqual([text, field, isSent]);
  });

  // Each operation has its own pair of `bsFlag` and `entrustProp`, so a case sets both beside the
  // field that it breaks. Too much money or quantity only warns: 1001 against 1000 available, and
  // 510, a proper multiple of 10, against 500 held. A release passes with a date long gone, since
  // it does not check that one.
  test.each<['expiredPurchase' | 'expiredContinue' | 'earlyStop' | 'pledgeChange' | 'releasePledge', ...Case]>([
    ['expiredPurchase', { ...purchase, buybackContractSno: '' }, '请填写【系统回购合约编号】', 'buybackContractSno'],
    ['expiredPurchase', { ...purchase, oriMatchsno: '' }, '请填写【原成交编号】', 'oriMatchsno'],
    ['expiredPurchase', { ...purchase, oriMatchdate: '' }, '请填写【原成交日期】', 'oriMatchdate'],
    [
      'expiredPurchase',
      { ...purchase, matchamt: 1001 },
      '到期结算金额超过账户资金可用1000.00元，请确认核实',
      'matchamt',
      true,
    ],
    [
      'expiredContinue',
      { bsFlag: f.ZHGDQXZ, entrustProp: kinds.XYHGDQXZ, bprsrcStatus: '' },
      '请填写【到期续做类型】',
      'bprsrcStatus',
    ],
    [
      'earlyStop',
      { bsFlag: f.ZHGTQZZ, entrustProp: kinds.XYHGTQZZ, buybackContractSno: '' },
      '请填写【系统回购合约编号】',
      'buybackContractSno',
    ],
    [
      'pledgeChange',
      { bsFlag: f.ZHGHQ, entrustProp: kinds.XYHGHQSB, instrqty: 510 },
      '质押数量超过最大可质押数量500张，请确认核实',
      'instrqty',
      true,
    ],
    ['releasePledge', { bsFlag: f.ZHGJCZY, entrustProp: kinds.XYHGJCZY, buybackMatchdate: '20251201' }, '', '', true],
  ])('%s %o', (operation, change, text, field, isSent = false) => {
    expect(told(validate[operation]({ ...repo, ...change }))).toEqual([text, field, isSent]);
  });

  test('an intention needs no other side, nor does whoever trades what he places', () => {
    // All three fields of the other side are emptied at once, which `transactionDeclaration` would
    // refuse for an ordinary user.
    const alone = { ...repo, trdrivaltrader: '', trdrivalcompany: '', trdrivaltradername: '' };
    expect(validate.intentionDeclaration({ ...alone, entrustProp: kinds.XYHGYXSB }).hasError).toBe(false);
    // Needs rules of its own, because the host tells whether the user is a trader. The world is
    // the same, so that answer alone makes the difference.
    const trader = testBonds({ ...world, host: { isTrader: () => true } }).bond.SHRepurchase;
    expect(trader.validate.transactionDeclaration(alone).hasError).toBe(false);
    // The missing fields no longer stop a trader, but this second check still names all three in
    // one question.
    expect(trader.validateOptionParam(alone).errorMsg).toBe(
      '申报信息未录入对手交易员代码、对手交易商代码、对手交易商名称信息，请确认',
    );
  });

  test('one field alone is checked while it is typed, and answers tell of the money that they take', () => {
    // Keeps faults at the price alone. The empty code is a fault at another field, so the result
    // counts as having no error.
    const filter = ({ errorField }: { errorField?: string }) => errorField === 'price';
    expect(validate.transactionDeclaration({ ...repo, stkcode: '' }, { filter }).hasError).toBe(false);
    // 1200 is above the 1000 available. The same amount is then used for a renewal, which words
    // the warning differently.
    const answer = { ...repo, matchamt: 1200 };
    expect(told(validate.transactionDeclarationConfirm({ ...answer, entrustProp: kinds.XYHGCQSBQR }))).toEqual([
      '成交金额1200.00元大于账户资金可用1000.00元，请确认核实',
      'matchamt',
      true,
    ]);
    const renewal = { ...answer, bsFlag: f.NHGDQXZ, entrustProp: kinds.XYHGDQXZQR };
    expect(validate.expiredContinueConfirm(renewal).errorMsg).toBe('续做所需资金大于账户资金可用1000.00元，请确认核实');
  });

  test('a bond is not pledged twice', () => {
    const { pledgedBond } = bond.SHRepurchase;
    // An entry counts as pledged already when bond, rate and quantity are all the same. Here the
    // quantity is the text '20' in one place and the number 20 in the other, and they still match;
    // 30 makes it a different pledge. The ratio is per cent, so 201 is just beyond the limit of
    // 200.
    const entry = { ...repo, ratio: 90, impawn_list: [{ stkid: '019501SS', impawnqty: 20, exchrate: 90 }] };
    const same = '质押库内已存在相同的证券、折算率、数量信息，系统暂不支持重复质押券入质。';
    expect(told(pledgedBond(entry))).toEqual([same, 'pledgedBond', false]);
    expect(pledgedBond({ ...entry, instrqty: 30 }).hasError).toBe(false);
    expect(pledgedBond({ ...entry, ratio: 201 }).errorMsg).toBe('折算比例需在(0%，200%]范围内');
    expect(pledgedBond({ ...entry, ratio: '' }).errorMsg).toBe('请填写【折算比例】');
  });
});

describe('what is sent', () => {
  // Has to be called after the order was awaited, since it reads whatever was sent last.
  const last = () => sent.at(-1) as Record<string, TradeRow>;

  test('a Shanghai declaration carries its terms, and a refused one is not sent', async () => {
    await bond.SHRepurchase.order.transactionDeclaration({ ...repo, risk_precalc: 1 });
    expect(last()).toMatchObject({ entrust_prop: 'BPB', instrflag: 40103, instrsource: 'A', risk_precalc: 1 });
    // The form holds texts and the record holds numbers: '900' becomes 900, '7' becomes 7 and the
    // dates become whole numbers such as 20260107. The first settlement date stands in `repo` only
    // under `oriParam`. The name of the pledgee goes out empty although `repo` has one.
    expect(last()['inssubparam_xygh']).toMatchObject({
      ...{ trader_id: 'T1', agency_no: 'A1', matchamt: 900, bb_days: 7, bb_matchdate: 20260107, ratio: 0.9 },
      ...{ firstsettledate: 20251231, bbcleardate: 20260107, pledgee_name: '', contract_type: '0' },
    });
    // Taken before the refused order, so that an equal length afterwards shows that nothing was
    // sent.
    const count = sent.length;
    await expect(bond.SHRepurchase.order.transactionDeclaration({ ...repo, price: '' })).rejects.toMatchObject({
      errorField: 'price',
    });
    expect(sent).toHaveLength(count);
  });

  test('what is renewed with a new partner is a new contract', async () => {
    const renewed = { ...repo, bsFlag: f.ZHGDQXZ, entrustProp: kinds.XYHGDQXZ };
    // Gathers one contract type for each renewal, in the order of the loops. Shanghai codes the
    // choice as 0 and 1, Shenzhen as 10 and 11, and both must come out as '1' and then '0'. The
    // '0' is also what a first declaration carries.
    const types: unknown[] = [];
    for (const bprsrcStatus of ['0', '1']) {
      await bond.SHRepurchase.order.expiredContinue({ ...renewed, bprsrcStatus });
      types.push(last()['inssubparam_xygh']!['contract_type']);
    }
    for (const bprsrcStatus of ['10', '11']) {
      await bond.SZRepurchaseNew.order.expiredContinue({ ...renewed, bprsrcStatus, entrustProp: kinds.XYHGDQXZSB });
      types.push(last()['inssubparam_xygh']!['contract_type']);
    }
    expect(types).toEqual(['1', '0', '1', '0']);
  });

  test('answers in Shenzhen go out whatever was found, purchases do not', async () => {
    const { order, validate } = bond.SZRepurchaseNew;
    // The empty property is a fault that the validator reports as stopping the order. The order
    // goes out all the same, which sets an answer apart from the purchase below, whose fault
    // rejects it.
    const answer = { ...repo, bsFlag: f.NHGDQXZ, entrustProp: kinds.XYHGDQXZQR, stock_property: '' };
    expect(validate.expiredContinue(answer)).toMatchObject({ errorMsg: '请选择【质押券性质】', shouldDoOrder: false });
    await order.expiredContinue(answer);
    // `repo` has two similar fields, `cbpconferID` with Q1 and `cbpconfer_id` with Q2; the latter
    // is the one sent here.
    expect(last()['inssubparam_xygh']).toMatchObject({ trader_id: 'T2', agency_no: 'A2', cbpconfer_id: 'Q2' });
    await expect(order.expiredPurchase({ ...repo, ...purchase, oriMatchsno: '' })).rejects.toMatchObject({
      errorMsg: '请填写【原成交编号】',
    });
  });
});

describe('Shenzhen', () => {
  const { validate } = bond.SZRepurchaseNew;
  // The faults of an early stop are both told at `stock_property`, even the one about a quantity
  // of 0.
  const stop = { bsFlag: f.ZHGTQZZ, entrustProp: kinds.XYHGTQZZQR };
  const release = { bsFlag: f.ZHGJCZY, entrustProp: kinds.XYHGJCZYQR, instrqty: 0 };
  // What goes out is limited by `oriMatchqty`, so 40 passes and 41 warns. What comes in is limited
  // by the 500 held of 101501, so 501 warns.
  const swap = { bsFlag: f.ZHGHQ, market: '0', changeType: '00', oriMatchqty: 40, trans_in_stkcode: '101501' };
  // A complete swap from which each case takes or changes something. Type 02 passes without any
  // incoming bond, and type 03 asks for an amount of yield instead of bonds: 9 warns where
  // `fruits` is 8.
  const swapped = { ...swap, trans_in_stkqty: 30, trans_out_stkcode: '101502', trans_out_stkqty: 40 };
  test.each<[keyof typeof validate, ...Case]>([
    ['transactionDeclaration', { entrustProp: kinds.XYHGCSJY, accountname: '' }, '请填写【质权人名称】', 'accountname'],
    [
      'transactionDeclaration',
      { entrustProp: kinds.XYHGCQSBQR, accountname: '' },
      '请填写【投资者名称】',
      'accountname',
    ],
    [
      'transactionDeclaration',
      { entrustProp: kinds.XYHGCSJY, trdrivalinvestor: '' },
      '请填写【对方交易主体代码】',
      'trdrivalinvestor',
    ],
    [
      'transactionDeclaration',
      { entrustProp: kinds.XYHGCSJY, trdrivalcompany: '' },
      '请填写【对方交易商代码】',
      'trdrivalcompany',
    ],
    [
      'expiredContinue',
      { bsFlag: f.ZHGDQXZ, entrustProp: kinds.XYHGDQXZSB, bprsrcStatus: '' },
      '请填写【到期续做类型】',
      'bprsrcStatus',
    ],
    ['transactionDeclarationConfirm', { projectid: '' }, '请选择【账户】', 'projectid'],
    ['earlyStop', { ...stop, stock_property: '' }, '请选择【质押券性质】', 'stock_property'],
    ['earlyStop', { ...stop, instrqty: 0 }, '请填写大于0的【质押券数量】', 'stock_property'],
    ['releasePledge', release, '请填写大于0的【质押券数量】', 'instrqty'],
    ['pledgeChange', { ...swapped, trans_in_stkcode: '' }, '请填写【换入质押券代码】', 'stkcode'],
    ['pledgeChange', { ...swapped, trans_in_stkqty: '' }, '请填写【换入质押券数量】', 'instrqty'],
    ['pledgeChange', { ...swapped, trans_out_stkcode: '' }, '请填写【换出质押券代码】', 'oriStkcode'],
    ['pledgeChange', { ...swapped, trans_out_stkqty: '' }, '请填写【换出质押券数量】', 'oriInstrqty'],
    [
      'pledgeChange',
      { ...swapped, trans_in_stkqty: 501 },
      '换入质押数量超过最大可质押数量500张，请确认核实',
      'instrqty',
      true,
    ],
    [
      'pledgeChange',
      { ...swapped, trans_out_stkqty: 41 },
      '换出质押数量超过最大可质押数量40张，请确认核实',
      'oriInstrqty',
      true,
    ],
    ['pledgeChange', { ...swapped, changeType: '02', trans_in_stkcode: '', trans_in_stkqty: '' }, '', '', true],
    ['pledgeChange', { changeType: '03' }, '请填写【换出孳息金额】', 'yieldAmount'],
    [
      'pledgeChange',
      { changeType: '03', trans_out_balance: 9, fruits: 8 },
      '换出孳息金额超过合约可用孳息金额8，请确认核实',
      'yieldAmount',
      true,
    ],
    // a warning does not hide the error behind it
    [
      'pledgeChange',
      { ...swapped, trans_in_stkqty: 501, trdrivaltrader: '' },
      '请填写【对方交易员代码】',
      'trdrivaltrader',
    ],
  ])('%s %o', (operation, change, text, field, isSent = false) => {
    // An error further on wins over an earlier warning: 501 incoming alone warns, but with the
    // trader code of the other side missing as well, that error is told and the order stops.
    expect(told(validate[operation]({ ...repo, ...change }))).toEqual([text, field, isSent]);
  });
});

describe('bond loans', () => {
  const { validate, order } = bond.SZBondLending;
  const pledge = { stkid: '101501SZ', impawnqty: 10, impawnamt: 1000, exchrate: 0.9, denomination: 1000 };
  // Starts from `repo` and replaces what a loan needs differently. Later steps check far more
  // fields than the first one, so all of them are filled here and a case can empty a single one.
  const loan: TradeRow = {
    ...{ ...repo, entrustProp: kinds.ZQJDCSJY, market: '0', impawn_list: [pledge], cbpcontract_id: 'C1' },
    ...{ underly_short_balance: 1, alloc_settl_curr_amt: 2, settl_curr_amt: 3, bond_investor_id: 'I', agency_no: 'A' },
    ...{ earlyStopDate: '20251231', trddate: '20251201', trader_id: 'T9' },
  };
  // The wording of later steps for something missing. `initTransaction` asks for its fields in
  // other words, so its cases spell out their texts.
  const without = (caption: string) => `申报信息未录入${caption}信息，请确认。`;
  // Rates are fractions: 0.00009 is 0.009% and too low, 0.0001 is exactly 0.01% and passes, and 2
  // is 200% and too high. Pledged quantities must be whole, so 1.5 fails. An empty pledge list is
  // told differently with `pledgedMode` 1, at `impawn_list` instead of `stock`. The field that is
  // told often differs from the one that is emptied, as with `buybackMatchdate` and
  // `bb_matchdate`.
  test.each<[keyof typeof validate, ...Case]>([
    ['initTransaction', { entrustProp: '' }, '请选择【报价类型】', 'entrustProp'],
    ['initTransaction', { trdrivaltrader: '' }, '请输入【对手交易员代码】', 'trdrivaltrader'],
    ['initTransaction', { trdrivalinvestor: '' }, '请输入【对手交易主体代码】', 'trdrivalinvestor'],
    ['initTransaction', { trdrivalcompany: '' }, '请输入【对手交易商代码】', 'trdrivalcompany'],
    ['initTransaction', { stkcode: '' }, '请填写【证券代码】', 'securities_stock'],
    ['initTransaction', { instrqty: '' }, '请输入【借入数量】', 'borrowQty'],
    ['initTransaction', { price: '' }, '请填写【到期年利率】', 'price'],
    ['initTransaction', { price: 0.00009 }, '到期年利率需大于等于0.01%', 'price'],
    ['initTransaction', { price: 0.0001 }, '', '', true],
    ['initTransaction', { buybackDays: '' }, '请填写【借贷期限】', 'buybackDays'],
    ['initTransaction', { buybackDays: 400 }, '借贷期限需在(0,365]范围内', 'buybackDays'],
    ['initTransaction', { buybackDays: 91 }, '借贷期限大于质押券存续期90天', 'buybackDays'],
    ['initTransaction', { buybackMatchdate: '' }, '请填写【归还日期】', 'buybackMatchdate'],
    ['initTransaction', { buybackMatchdate: '2026-1-7' }, '请填写正确的【归还日期】格式YYYYMMDD', 'buybackMatchdate'],
    ['initTransaction', { buybackMatchdate: '20251201' }, '归还日期需大于当前日期', 'buybackMatchdate'],
    ['initTransaction', { impawn_list: [] }, '请填写【质押券代码】', 'stock'],
    ['initTransaction', { impawn_list: [{ ...pledge, impawnqty: '' }] }, '请填写【质押数量】', 'instrqty'],
    [
      'initTransaction',
      { impawn_list: [{ ...pledge, impawnqty: 1.5 }] },
      '质押数量需为最小交易单位1张的整数倍',
      'instrqty',
    ],
    [
      'initTransaction',
      { pledgedMode: 1, impawn_list: [] },
      '质押库入库债券数量为0，请录入相应的质押券信息。',
      'impawn_list',
    ],
    ['expiredPurchase', { trdrivaltrader: '' }, without('对方交易员代码'), 'trdrivaltrader'],
    ['expiredPurchase', { cbpcontract_id: '' }, without('合约编号'), 'hs_contract_id'],
    ['expiredPurchase', { stkname: '' }, without('证券名称'), 'stkcode'],
    ['expiredPurchase', { alloc_settl_curr_amt: '' }, without('标的券补足场内支付金额'), 'targetPayAmount'],
    ['expiredContinue', { price: 0.00001 }, '续作到期年利率需大于等于0.01%', 'price'],
    ['expiredContinue', { buybackDays: '' }, without('续作借贷期限'), 'buybackDays'],
    ['expiredContinue', { buybackMatchdate: '20251201' }, '续作归还日期需大于当前日期', 'buybackMatchdate'],
    ['earlyStop', { price: 2 }, '实际借贷利率需在(0%，100%]范围内，请确认。', 'price'],
    ['earlyStop', { settl_curr_amt: '' }, without('借贷费用场内支付金额'), 'loanPayAmount'],
    ['earlyStop', { buybackMatchdate: '' }, without('原归还日期'), 'bb_matchdate'],
  ])('%s %o', (operation, change, text, field, isSent = false) => {
    expect(told(validate[operation]({ ...loan, ...change }))).toEqual([text, field, isSent]);
  });

  // Each case empties one field and expects it to be named by its caption. The fourth entry is
  // needed only where the form shows the fault at a field of another name.
  test.each<[keyof typeof validate, field: string, caption: string, errorField?: string]>([
    ['expiredPurchase', 'stkcode', '证券代码'],
    ['expiredPurchase', 'instrqty', '归还数量', 'repayQty'],
    ['expiredPurchase', 'underly_short_balance', '标的券补足金额', 'targetFullAmount'],
    ['expiredPurchase', 'bond_investor_id', '本方交易主体代码'],
    ['expiredPurchase', 'agency_no', '本方交易商代码'],
    ['expiredContinue', 'instrqty', '委托数量'],
    ['expiredContinue', 'price', '续作到期年利率'],
    ['expiredContinue', 'buybackMatchdate', '续作归还日期'],
    ['earlyStop', 'instrqty', '实际归还数量', 'repayQty'],
    ['earlyStop', 'price', '实际借贷利率'],
    ['earlyStop', 'alloc_settl_curr_amt', '现金结算场内支付金额', 'targetPayAmount'],
    ['earlyStop', 'earlyStopDate', '提前终止日期'],
    ['earlyStop', 'trddate', '原成交日期'],
    ['earlyStop', 'cbpcontract_id', '原合约编号'],
    ['pledgeChange', 'cbpcontract_id', '合约编号', 'hs_contract_id'],
    ['releasePledge', 'cbpcontract_id', '合约编号', 'hs_contract_id'],
  ])('%s asks for %s', (operation, field, caption, errorField = field) => {
    expect(told(validate[operation]({ ...loan, [field]: '' }))).toEqual([without(caption), errorField, false]);
  });

  test('a loan is sent with its pledge, and without what the firm does not know', async () => {
    await order.initTransaction(loan);
    const { denomination: _, ...known } = pledge;
    expect(sent.at(-1)).toMatchObject({ entrust_prop: 'BLA', impawn_list: [known] });
    // A first declaration takes the trader and investor codes from the account, T2 and I2, though
    // `loan` holds T9 and I.
    expect(sent.at(-1)!['inssubparam_zqjd']).toMatchObject({ trader_id: 'T2', bond_investor_id: 'I2', bb_days: 7 });
    await order.expiredPurchase(loan);
    // A later step keeps the trader code of the loan itself, so T9 is sent and not the T2 of the
    // account.
    expect(sent.at(-1)!['inssubparam_zqjd']).toMatchObject({ trader_id: 'T9', underly_short_balance: 1 });
  });
});

test('the limits are settings, and what makes no sense changes nothing', () => {
  // Only `repoDays` is usable: `repoRate` has one number instead of two, and `x` is no known
  // limit. Both are dropped, so the rate stays at its standard of 0 to 1.
  const text = '{"repoDays":[0,182],"repoRate":[1],"x":[0,1]}';
  expect(declarationLimits(text)).toMatchObject({ repoDays: [0, 182], repoRate: [0, 1] });
  // 200 days would pass under the standard 365, so the fault shows that the validator uses the
  // limits it was given, and its text names 182 as well.
  const rules = testBonds(world, { limits: declarationLimits(text) }).bond.SHRepurchase;
  expect(rules.validate.transactionDeclaration({ ...repo, buybackDays: 200 }).errorMsg).toBe(
    '回购期限需在(0,182]范围内',
  );
});
