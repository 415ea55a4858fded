/*
 * Sends orders through the rules of a window to a running practice firm and compares what both
 * say. A test builds a form input, lets the rules turn it into a request, sends that over the line
 * and reads the firm's answer, its books or the cache that its pushes fill. Firm, window and clock
 * are made once and shared, so what one test buys, pledges or borrows is still there for those
 * after it. The pledge test, for one, counts on 500 bonds being untouched until it runs.
 */
import {
  contractType,
  FixedIncomeType,
  bsFlagConst as f,
  formatDate,
  entrustProp as kinds,
  ManualClock,
  numTypeConst,
  opTypeConst,
  outcomeOf,
  PriceMode,
  type TradeRow,
  toldOf,
} from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Securities } from '../../../../practice/common/securities';
import { AccountLoads } from '../../data/common/account-loads';
import { agreementOf, declaredShares, reductionOf, reductionTypes } from '../../disclosures/common/agreed-trades';
import { TransmissionQuery } from '../common/counter-queries';
import { instrRowOf } from '../common/instr-requests';
import type { OrderInput } from '../common/order-form';
import { tabRequests } from '../common/order-request';
import type { OrderRulesBase } from '../common/order-rules-base';
import { pledgeRequest, pledgeRows } from '../common/pledge-orders';
import { startFirm, type TestFirm } from './firm.testing';

// The rules and the firm say the same: what one of them lets pass the other one takes.

const [FIRST, SECOND, CREDIT, FUTURES, SECOND_CREDIT, HTS_CREDIT] = [1001, 1002, 1003, 1004, 1010, 1022];
/**
 * Starts at the present time, because `week` below is counted from `Date.now()` and has to lie
 * seven days after the window's own day. From then on `pass` moves it.
 */
const clock = new ManualClock(Date.now());
let firm: TestFirm;
let window: Awaited<ReturnType<TestFirm['open']>>;

beforeAll(async () => {
  firm = await startFirm(clock);
  window = await firm.open();
  const { cache, line } = window;
  const loads = new AccountLoads({
    clock,
    cache,
    // Goes over the window's own line and is marked as a query. The other members are kept idle:
    // no topic is followed, no account is added, lost or barred, and a refresh reports success at
    // once.
    ask: async (funcid, params = {}) => toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true })),
    subscribeTopic: () => ({ dispose() {} }),
    refreshAccounts: async () => ({ errcode: 0, errmsg: '' }),
    checkPushes() {},
    addAccounts() {},
    loseAccounts() {},
    barAccounts() {},
  });
  await loads.setUp([CREDIT, FUTURES].map((id) => cache.asset(id)!));
});
afterAll(async () => {
  window.line.close();
  await firm.stop();
});

/** Lets the market go on until something holds. */
const pass = (until: () => void) =>
  vi.waitFor(() => {
    // `waitFor` tries again in real time, for up to five seconds, and each try moves the manual
    // clock by half a second. Without this step, what waits for a timer of that clock would not
    // come due.
    clock.advance(500);
    until();
  }, 5000);

async function order(over: OrderInput) {
  const { cache, rules } = window;
  // The code has to be one that the firm knows in market '1', else the test ends here with a
  // TypeError. The close becomes a limit price in cents, 10.374 giving 10.37, unless `over` brings
  // a price of its own.
  const { closeprice } = firm.securities.get(`1:${over.stkcode ?? '600010'}`)!;
  const priced = { price: Math.round(Number(closeprice) * 100) / 100, priceMode: PriceMode.LIMIT_PRICE };
  const input: OrderInput = {
    ...{ market: '1', stkcode: '600010', num: 100, numType: numTypeConst.NUM_TYPE, ...priced },
    ...{ funds: [{ asset: cache.asset(CREDIT)! }], ...over },
  };
  // Nothing here stops an order that `validate` objects to, since the firm's own refusal has to be
  // seen as well. `validate` and `calcNumMoneyAvail` run after the answer has come, so they speak
  // of the cache as it is by then.
  const rows = rules.crdt.calcOrderData(input);
  const [request] = tabRequests(rows);
  const [answer] = await rules.crdt.instrOrderMulti(request!);
  return { told: rules.crdt.validate(input).errMsg, answer: answer!, avail: rules.crdt.calcNumMoneyAvail(input) };
}

test.each<[string, OrderInput, string]>([
  ['collateral', { opType: 'Buy', bsflag: f.ZQMR }, ''],
  ['no collateral', { opType: 'Buy', bsflag: f.ZQMR, stkcode: '600001' }, '该证券不属于担保证券范围'],
  ['on financing', { opType: 'MarginBuy', bsflag: f.RZMR }, ''],
  ['no target', { opType: 'MarginBuy', bsflag: f.RZMR, stkcode: '600005' }, '该证券不属于融资标的证券范围'],
  ['short', { opType: 'MarginSale', bsflag: f.RQMC }, ''],
  ['not lent', { opType: 'MarginSale', bsflag: f.RQMC, stkcode: '600050' }, '该证券不属于融券标的证券范围'],
  ['of what is kept for it', { opType: 'MarginSale', bsflag: f.ZXRQMC, cashType: '2', stkcode: '600130' }, ''],
  ['of what is not', { opType: 'MarginSale', bsflag: f.ZXRQMC, cashType: '2' }, '请输入有效专项证券代码'],
])('an order on credit, %s: the rules and the firm agree', async (_what, over, reason) => {
  const { told, answer } = await order(over);
  // One expected text checks three things. If it is empty, the rules have no objection, the
  // outcome is 'done' and no message came. If not, rules and firm must use the very same words.
  expect([told, outcomeOf(answer), answer.errmsg || '']).toEqual([reason, reason ? 'refused' : 'done', reason]);
});

test('what was borrowed becomes a contract, is told as owed, and is gone once it was bought back', async () => {
  const { cache } = window;
  const close = Number(firm.securities.get('1:600030')!['closeprice']);
  // Nine percent below and above the close, rounded inwards to cents so that neither goes further:
  // a close of 10.37 gives 9.44 and 11.30. Selling at the low price and buying at the high one
  // lets the orders trade soon.
  const [low, high] = [{ price: Math.ceil(close * 91) / 100 }, { price: Math.floor(close * 109) / 100 }];
  await order({ opType: 'MarginSale', bsflag: f.RQMC, stkcode: '600030', num: 300, ...low });
  const owed = () =>
    window.rules.crdt.calcNumMoneyAvail({
      ...{ market: '1', stkcode: '600030', opType: opTypeConst.ContractBuy, numType: numTypeConst.NUM_TYPE },
      ...{ price: high.price, funds: [{ asset: cache.asset(CREDIT)! }] },
    });
  // The answer to the sale is not enough here. What is owed shows up once the sale has traded and
  // the contract has reached the cache, so the market has to go on first.
  await pass(() => expect(owed().numAvail).toBe(300));

  // Has to come while the 300 are still owed: 400 is then refused for being more than that, and
  // the debt stays whole for the return that follows.
  const tooMuch = await order({
    opType: opTypeConst.ContractBuy,
    bsflag: f.MQHQ,
    stkcode: '600030',
    num: 400,
    ...high,
  });
  expect(tooMuch.answer.errmsg).toBe('买券还券数量超过应还数量');
  await order({ opType: opTypeConst.ContractBuy, bsflag: f.MQHQ, stkcode: '600030', num: 300, ...high });
  // Looks at whatever contracts the cache has, not just those of this security, so the test relies
  // on no earlier one having ended a contract. Status '4' is the one that the next test leaves out
  // as no longer open.
  await pass(() => expect([...cache.getCreditContract().values()].map((one) => one['contract_status'])).toContain('4'));
  expect(owed().numAvail).toBe(0);
});

test('a return ends the contract that it names, and no contract ends twice', async () => {
  const { cache } = window;
  const close = Number(firm.securities.get('1:600040')!['closeprice']);
  const low = { price: Math.ceil(close * 91) / 100 };
  const high = { price: Math.floor(close * 109) / 100 };
  const funds = [{ asset: cache.asset(SECOND_CREDIT)! }];
  const own = () => [...cache.getCreditContract().values()].filter(({ stkcode }) => stkcode === '600040');
  const open = () => own().filter((one) => one['contract_status'] !== '4');
  // The second sale waits until the first has its contract. Both are of 100 shares, and their
  // order in the cache tells them apart below, where the last one is named.
  for (const count of [1, 2]) {
    await order({ opType: 'MarginSale', bsflag: f.RQMC, stkcode: '600040', num: 100, funds, ...low });
    await pass(() => expect(own()).toHaveLength(count));
  }
  const [, last] = own();
  const wish = { opType: 'ContractBuy', bsflag: f.MQHQ, stkcode: '600040', funds, ...high };
  // The contract is copied as it was while open, because the same order is sent again after it has
  // ended.
  const named = { ...wish, specifyContractList: [{ ...last! }] };
  // The account owes 200 of this security by now, but the named contract just 100. The refusal
  // shows that the limit is that of the contract, not of the account.
  expect((await order({ ...named, num: 200 })).answer.errmsg).toBe('买券还券数量超过应还数量');
  expect((await order(named)).answer.errmsg || '').toBe('');
  await pass(() => expect(open().map((one) => one['contract_sno'])).toEqual([own()[0]!['contract_sno']]));
  // The first contract still owes 100, so there would be something to return. It is refused all
  // the same, since the contract that is named has ended and no other takes its place.
  expect((await order(named)).answer.errmsg).toBe('指定合约不存在或已了结');
});

test.each([
  ['ATP', CREDIT],
  ['HTS', HTS_CREDIT],
])('%s: what the counter says is owed, and what is left after a sale, is what the books have', async (_name, id) => {
  const { cache, rules, requests } = window;
  const queries = new TransmissionQuery({ cache, commonRquest: (...asked) => requests.commonRquest(...asked) });
  // Opening the window waits for the holdings of account 1009 alone, so those of the account
  // tested here may still be on their way.
  await vi.waitFor(() => expect(cache.holdingsIn(id)).not.toEqual([]), 5000);
  const { credit } = firm.practice.exchange;
  const [{ stkcode } = { stkcode: '' }] = credit.open(id, contractType.financing);
  const told = async () => (await queries.queryOwed(id, false, { market: '1', stkcode }))!;
  const before = credit.owed(id);
  // The debt must be above zero, or the comparisons would hold for an account that owes nothing
  // and prove little.
  expect([before > 0, await told()]).toEqual([true, { debt: before }]);

  const price = Math.ceil(Number(firm.securities.get(`1:${stkcode}`)!['closeprice']) * 91) / 100;
  const funds = [{ asset: cache.asset(id)! }];
  const sale = { opType: opTypeConst.ContractSale, bsflag: f.MQHK, stkcode, price, funds };
  const counted = new Map([[String(id), await told()]]);
  const avail = rules.crdt.calcNumMoneyAvail({ ...sale, market: '1', numType: numTypeConst.NUM_TYPE, counted });
  // As many shares as it takes to cover the debt, rounded up to whole hundreds: a debt of 12345 at
  // a price of 9.10 needs 1356.6 shares, which makes 1400.
  expect(avail.numAvail).toBe(Math.ceil(before / price / 100) * 100);
  // Sells the 100 shares that `order` takes by default, not the number offered above. The check
  // after it therefore asks for a smaller debt, not for none.
  await order(sale);
  await pass(() => expect(credit.owed(id)).toBeLessThan(before));
  expect(await told()).toEqual({ debt: credit.owed(id) });
});

test('a bond costs a credit account what its form says', async () => {
  const { cache } = window;
  const account = firm.practice.exchange.accounts.get(CREDIT)!;
  const cash = account.available;
  const input = { opType: 'Buy', bsflag: f.BONDB, stkcode: '019505', num: 100, numType: numTypeConst.NUM_TYPE };
  const [row] = window.rules.crdt.calcOrderData({
    ...{
      ...input,
      market: '1',
      price: 100,
      priceMode: PriceMode.LIMIT_PRICE,
      funds: [{ asset: cache.asset(CREDIT)! }],
    },
  });
  expect((await order({ ...input, price: 100 })).answer.errmsg || '').toBe('');
  // There is no wait before this: the money has to be off the account by the time the answer is
  // there. The row was worked out before the order went out, so it is the cost that the form would
  // have told.
  expect(cash - account.available).toBeCloseTo(row!.money, 2);
});

test('ticked bonds are offered in whole units, and those that are pledged can no longer be sold', async () => {
  const { cache, rules, bond } = window;
  const bonds = () => cache.holdingsIn(FIRST).filter(({ stkcode }) => String(stkcode).startsWith('175'));
  const [held] = bonds();
  const rows = await pledgeRows(cache, bond.pledge, cache.holdingsIn(FIRST));
  expect(rows.map(({ stkcode, qty, inputNum }) => [stkcode, qty, inputNum])).toEqual([[held!['stkcode'], 500, 500]]);
  const [answer] = await rules.instr.common.instrOrderMulti(pledgeRequest({ ...rows[0]!, qty: 200 }));
  expect([outcomeOf(answer!), answer!.errmsg || '']).toEqual(['done', '']);
  // Pledging moves bonds without taking them away: of the 500 held, 200 are now pledged and 300
  // can still be sold, while the holding itself stays at 500.
  await vi.waitFor(() => expect(bonds()).toMatchObject([{ t0stkavl: 300, impawn_qty: 200, stkholdqty: 500 }]), 5000);
});

test('what two schemes have of a bond is one offer, and both are done with it', async () => {
  const { cache, bond } = window;
  const held = cache.holdingsIn(FIRST).find(({ stkcode }) => String(stkcode).startsWith('175'))!;
  // Both parts get 100 to offer, whatever the holding has left after the test before, so the sum
  // of 200 does not depend on it.
  const parts = [10_011, 10_012].map((schemeid) => ({ ...held, schemeid, kid: `of ${schemeid}`, t0stkavl: 100 }));
  const withSchemes = {
    asset: (id: unknown) => cache.asset(id),
    stock: (market: string, code: string) => cache.stock(market, code),
    holding: (_id: unknown, _market: string, _code: string, part: { schemeid?: unknown } = {}) =>
      parts.find(({ schemeid }) => schemeid === part.schemeid),
  };
  // Shares its scheme with the first part but has another key, so it is not the row that `holding`
  // finds for that scheme. If it were counted too, the offer would be 300 instead of 200.
  const elsewhere = { ...parts[0], kid: 'on another card' };
  const offers = await pledgeRows(withSchemes, bond.pledge, [...parts, elsewhere]);
  expect(offers).toMatchObject([{ stkcode: held['stkcode'], qty: 200, holding: parts }]);
});

test('a basket becomes one instruction, with the quantities of its preview', async () => {
  const { cache, rules } = window;
  const row = (stkcode: string): TradeRow => ({
    ...{ projectid: FIRST, market: '1', stkcode, bsflag: f.ZQMR, qty: 150, schemeid: 0, remark: '' },
    ...{ instrprice: Number(firm.securities.get(`1:${stkcode}`)!['closeprice']), pricemode: PriceMode.LIMIT_PRICE },
  });
  // The basket is taken twice, so the 150 of each row become the 300 that the firm has to book for
  // both securities.
  const minstrInput = { opType: 'Buy', type: numTypeConst.NUM_TYPE, num: 2, code: { data: { righttype: '1' } } };
  const { datas } = rules.minstr.calcOrderData({
    ...{ key: 'tab', vals: { asset: cache.asset(FIRST)!, minstrInput } },
    datas: ['600000', '600002'].map(row),
  });
  const { params, multiAccount } = rules.minstr.createOrderDataMulti({ datas, form: { opType: 'Buy' } });
  const [{ data } = { data: [] }] = multiAccount;
  const [answer] = await rules.minstr.instrOrderMulti({ datas: data, params });
  expect(outcomeOf(answer!)).toBe('done');
  // Both rows are looked up with the instruction number of the same answer and differ in their
  // code alone. Finding the two shows that the basket went in as one instruction.
  expect([firm.bookedBy(answer!), firm.bookedBy(answer!, '600002')]).toMatchObject([
    { instrqty: 300, instrtype: '2' },
    { instrqty: 300 },
  ]);
});

const units = '交易数量非最小数量变动单位';
// A row holds a quantity that passes, then one that doesn't, then the words of the rules and those
// of the firm. The words differ, but both must refuse: 15 bonds are above the least quantity of 10
// and fail as no multiple of it.
test.each<[string, OrderInput & { num: number }, number, string, string]>([
  ['shares', { market: '1', stkcode: '600002', num: 100 }, 150, units, '数量须不少于100，且为100的整数倍'],
  ['STAR', { market: '1', stkcode: '688001', num: 200 }, 100, units, '数量须不少于200，且为1的整数倍'],
  [
    'bonds',
    { market: '1', stkcode: '019501', num: 10, bsflag: f.BONDB },
    15,
    '债券交易面额需为1000元面额或者其整数倍',
    '数量须不少于10，且为10的整数倍',
  ],
  [
    'repos',
    { market: '1', stkcode: '204001', num: 10, bsflag: f.NHG, opType: opTypeConst.BondAntiRepo, price: 2 },
    15,
    '债券交易面额需为1000元面额或者其整数倍',
    '数量须不少于10，且为10的整数倍',
  ],
])(
  '%s: the firm takes what the rules let pass, and refuses the other for the same reason',
  async (kind, input, wrong, told, reason) => {
    const { cache, rules, bond } = window;
    const sdk = { shares: rules.instr.common, STAR: rules.instr.stib, bonds: bond.trade, repos: bond.repo }[kind]!;
    const price = Math.round(Number(firm.securities.get(`1:${input.stkcode}`)!['closeprice']) * 100) / 100;
    const funds = [{ asset: cache.asset(FIRST)! }];
    const base = {
      opType: 'Buy',
      bsflag: f.ZQMR,
      price,
      priceMode: PriceMode.LIMIT_PRICE,
      numType: numTypeConst.NUM_TYPE,
    };
    const send = async (num: number) => {
      // The order of the parts matters: the repo's own price of 2 replaces the close, and `num`
      // comes last so that the wrong quantity replaces the one in the table.
      const order = { ...base, ...input, funds, num };
      const [answer] = await sdk.instrOrderMulti(tabRequests(sdk.calcOrderData(order))[0]!);
      return [sdk.validate(order).errMsg, answer!.errmsg || ''];
    };
    expect([await send(input.num), await send(wrong)]).toEqual([
      ['', ''],
      [told, reason],
    ]);
  },
);

test('futures are opened as long as the margin is there', async () => {
  const { cache, rules } = window;
  const asset = cache.asset(FUTURES)!;
  const { market, code: stkcode, close: price } = firstFuture();
  const send = async (num: number) => {
    const { datas } = rules.futures.calcOrderData({ market, stkcode, price, num, bsflag: f.MRKC, funds: [{ asset }] });
    const [answer] = await rules.futures.instrOrderMulti({ datas: datas.map((row) => instrRowOf(row)) });
    // Of the rules it is checked just whether they left a remark on the row, of the firm the exact
    // words. One contract passes both, and 100000 pass neither.
    return [Boolean(datas[0]!['remark']), answer!.errmsg || ''];
  };
  expect([await send(1), await send(100_000)]).toEqual([
    [false, ''],
    [true, '可用资金不足'],
  ]);
});

/**
 * Takes the future from a list of its own for the same clock, because `firm.securities` holds
 * stocks and no futures.
 */
const firstFuture = () =>
  new Securities(clock.now()).of(({ market, stktype }) => market === 'F' && stktype === 'f')[0]!;
const optionAt = (price: number, bsflag: string) => {
  const { market, stkcode } = [...firm.options.values()][0]!;
  return { sdk: window.rules.stockOption.trade, order: { market, stkcode, price, bsflag } };
};
// The last column holds functions because the table is built before `beforeAll` has run, when
// `window` and `firm` are still unset.
test.each<[string, number, () => { sdk: OrderRulesBase; order: OrderInput }]>([
  [
    'futures',
    FUTURES,
    () => {
      const { code: stkcode, close: price } = firstFuture();
      return { sdk: window.rules.futures.form, order: { market: 'F', stkcode, price, bsflag: f.MRKC } };
    },
  ],
  ['options that are bought', 1005, () => optionAt(0.1, f.GGQQMK)],
  ['options that are written', 1017, () => optionAt(0.1, f.GGQQSK)],
  [
    'repos',
    1013,
    () => ({
      sdk: window.bond.repo,
      order: { market: '1', stkcode: '204001', price: 2, opType: opTypeConst.BondAntiRepo },
    }),
  ],
])('%s: the firm takes all that the form offers, as the fee is kept back', async (_what, id, wish) => {
  const { sdk, order } = wish();
  const kinds = { priceMode: PriceMode.LIMIT_PRICE, numType: numTypeConst.NUM_TYPE };
  const input = { ...order, ...kinds, funds: [{ asset: window.cache.asset(id)! }] };
  // The largest quantity on offer is the one that is sent, as it leaves nothing over for a fee
  // that was forgotten. Below, `num > 0` keeps an empty offer from counting as a success.
  const { numAvail: num } = sdk.calcNumMoneyAvail(input);
  const [row] = sdk.calcOrderData({ ...input, num });
  const [answer] = await sdk.instrOrderMulti({ datas: [instrRowOf(row!)] });
  expect([num > 0, answer!.errmsg || '']).toEqual([true, '']);
});

test('a credit account buys collateral in every form', async () => {
  const { cache, rules } = window;
  const [row] = rules.instr.common.calcOrderData({
    ...{ market: '1', stkcode: '600001', price: 10, num: 100, numType: numTypeConst.NUM_TYPE, bsflag: f.ZQMR },
    ...{ opType: 'Buy', funds: [{ asset: cache.asset(CREDIT)! }] },
  });
  const [answer] = await rules.instr.common.instrOrderMulti({ datas: [instrRowOf(row!)] });
  // The order goes through the common rules, not those for credit. That the objection about
  // collateral comes all the same shows that it hangs on the account, not on the form in use.
  expect([row!.remark, answer!.errmsg]).toEqual(['该证券不属于担保证券范围', '该证券不属于担保证券范围']);
});

const week = formatDate('yyyyMMdd', new Date(Date.now() + 7 * 86_400_000));
const terms: TradeRow = {
  ...{ projectid: SECOND, instrqty: 20, price: 0.02, matchamt: 1900, buybackDays: 7, buybackMatchdate: week },
  ...{ buybackRemark: '', accountname: '甲', cbpconferID: 'Q1', trdrivaltrader: 'W003', trdrivalcompany: '9003' },
  ...{ trdrivaltradername: 'Z', trdrivalinvestor: 'WI003', stock_property: '00', oriParam: { ratio: 0.95 } },
};

test('declarations of repos and loans are taken, and wait for the other side', async () => {
  const { bond } = window;
  const shanghai = { ...terms, market: '1', stkcode: '175301', bsFlag: f.XYZHG, entrustProp: kinds.XYHGCJSB };
  const shenzhen = { ...terms, market: '0', stkcode: '148301', bsFlag: f.XYZHG, entrustProp: kinds.XYHGCSJY };
  const pledge = { stkid: '148302SZ', impawnqty: 10, stock_property: '00', impawn_bs: 1 };
  const loan = { ...shenzhen, bsFlag: 'DA', entrustProp: kinds.ZQJDCSJY, impawn_list: [pledge] };
  const answers = await Promise.all([
    bond.SHRepurchase.order.transactionDeclaration(shanghai),
    bond.SZRepurchaseNew.order.transactionDeclaration(shenzhen),
    bond.SZBondLending.order.initTransaction(loan),
  ]);
  // The list expected has one entry for each request, so a call that gave no answer, or two, would
  // fail here as well.
  expect(answers.flat().map((answer) => [outcomeOf(answer), answer.errmsg || ''])).toEqual(
    answers.map(() => ['done', '']),
  );
  // The same declaration without the trader, company and name of the other side, to show that the
  // one above was not taken unread.
  const bare = { ...shanghai, trdrivaltrader: '', trdrivalcompany: '', trdrivaltradername: '' };
  const [refused] = await bond.SHRepurchase.order.transactionDeclaration(bare);
  expect(refused!.errmsg).toBe('请输入对方交易员代码');
});

test('bonds, pledges, repos and platform trades are taken', async () => {
  const { bond, cache } = window;
  const asset = cache.asset(FIRST)!;
  const close = Number(firm.securities.get('1:019501')!['closeprice']);
  const input: OrderInput = {
    ...{ market: '1', stkcode: '019501', price: close, num: 100, numType: numTypeConst.NUM_TYPE, funds: [{ asset }] },
  };
  const bought = bond.trade.calcOrderData({ ...input, opType: 'Buy', bsflag: f.BONDB });
  const { stkcode: held } = cache.holdingsIn(FIRST).find(({ stkcode }) => String(stkcode).startsWith('175'))!;
  const bonds = { stkcode: String(held), opType: opTypeConst.BondPledgeIn, num: 10 };
  const pledged = bond.pledge.calcOrderData({ ...input, ...bonds });
  // Worked out by the rules for repos but sent below through those for bond trades, so the request
  // must not depend on which of them sends it.
  const lent = bond.repo.calcOrderData({ ...input, stkcode: '204001', price: 2, opType: opTypeConst.BondAntiRepo });
  const deal = { projectid: FIRST, market: '0', stkcode: '101501', price: 100, num: 100, bsFlag: f.XQBXSSB };
  const answers = await Promise.all([
    bond.trade.instrOrderMulti(tabRequests(bought)[0]!),
    bond.pledge.instrOrderMulti(pledgeRequest(pledged[0]!)),
    bond.trade.instrOrderMulti(tabRequests(lent)[0]!),
    bond.szFixedIncome.instrOrder({ ...deal, trdrivaltrader: 'W003', trdrivalinvestor: 'WI003', min_deal_amount: '' }),
    bond.fixedIncome.instrOrder({
      ...{ ...deal, market: '1', stkcode: '019501', bsFlag: f.GDSYMR, fixincomeType: FixedIncomeType.specify },
      ...{ contactor: 'W003', contractNo: '7', settle_type: '103', trader_id: asset['trader_id'] },
    }),
    bond.bjFixedIncome.instrOrder({
      ...{ ...deal, market: '9', stkcode: '821001', trdrivaltrader: 'W003', trdrivalcompany: '9003' },
      ...{ cbpconfer_id: '7', trader_id: asset['trader_id_bj'] },
    }),
    bond.blockTrade.instrOrder({ ...deal, bsFlag: f.DZJYB, targetSeat: '010003', contractno: '7' }),
    bond.putOption.instrOrder({
      ...{ ...deal, market: '1', stkcode: held, bsFlag: f.ZQHS },
      price: bond.putOption.getOperationPrice('1', String(held)),
    }),
  ]);
  expect(answers.flat().map((answer) => [outcomeOf(answer), answer.errmsg || ''])).toEqual(
    answers.map(() => ['done', '']),
  );
});

test.each(Object.values(reductionTypes).slice(0, 3))(
  'who gives a colleague’s block of shares to the exchange signs for what was said of them: %s',
  async (reductionType) => {
    const { bond, cache } = window;
    const about = { projectid: FIRST, market: '1', stkcode: '600100', bsFlag: f.DZJYB, price: 10, num: 1000 };
    const declared = { isReductionType: reductionType, ori_paramvalue: JSON.stringify(declaredShares(reductionType)) };
    // Differs for each type, because the instruction is searched for in the cache by this number,
    // and those of the earlier runs are still there.
    const contractno = `8${reductionType}`;
    await bond.blockTrade.instrOrder({ ...about, ...declared, targetSeat: '010003', contractno });
    const placed = () => [...cache.getInstr().values()].find((instr) => instr['contractno'] === contractno);
    await pass(() => expect(placed()).toBeDefined());
    const share = { stktype: '0' };
    expect(agreementOf(f.DZJYB, share, reductionOf(placed()!))).toBe(agreementOf(f.DZJYB, share, reductionType));
    // Without this, the line above would also hold if neither side had an agreement, as undefined
    // equals undefined.
    expect(agreementOf(f.DZJYB, share, reductionOf(placed()!))).toBeDefined();
  },
);
