/*
 * Runs the trading and exercising rules against a small made-up cache, then the option board
 * against a fake connection. The accounts, contracts and holdings at the top are shared by the
 * tests, and their amounts sit right at the limits, so that one contract more or a slightly higher
 * price tips the result. Requests land in the shared list `sent`, which a test has to empty before
 * it counts on positions in it. Expected messages are compared word for word, as the rules return
 * them.
 */
import type { OptionContract } from '@ob/trade';
import { describe, expect, test } from 'vitest';
import { type BoardLine, OptionBoards } from './option-boards';
import { TestAccount, testRules } from './rules.testing';
import type { OptionOrder, OptionRow } from './stock-option';

/**
 * 10,005 pays for 2 contracts of 10,000 units at 0.5 with their fee, but not at 0.5002: that
 * premium is 10,004, and the fee takes it over. The margin of 7000 is below the 7500 that 2 sold
 * contracts need.
 */
const account = new TestAccount(
  { projectid: 5, custid: 9, busiflag: '5' },
  { t1insassetavl: 10_005, credit_enable_margin: 7000 },
);
/**
 * It shares custid 9 with the options account, and the tests of covered calls expect it to be
 * found from there.
 */
const shares = new TestAccount({ projectid: 1, custid: 9 });
const frozen = new TestAccount({ projectid: 6, busiflag: '5', isFreeze: '1' });
const call: OptionContract = {
  ...{ callorput: 'C', multiplierunit: 10_000, exerciseprice: 2.5, exercisedate: '20260624', marginunit: '3000' },
  securityid: '510050SS',
};
/**
 * Keyed by market and code, as the cache is asked. The tests need a clock at 20260610: 10003 is
 * then one day over, 10004 is exercised that very day, and 10001 can be traded but not exercised
 * yet.
 */
const contracts: Readonly<Record<string, OptionContract>> = {
  '1:10001': call,
  '1:10002': { ...call, callorput: 'P' },
  '1:10003': { ...call, exercisedate: '20260609' },
  '1:10004': { ...call, exercisedate: '20260610' },
  '0:90001': { ...call, securityid: '159915SZ' },
};
/**
 * Sides '0', '1' and '2' are what was bought, sold and sold covered. Their amounts differ, so
 * reading the wrong side shows up in the limits.
 */
const held = (direction: string, t0stkavl: number) => ({
  ...{ projectid: 5, market: '1', stkcode: '10001', direction, t0stkavl },
});
/**
 * The two funds carry their large amount in opposite fields, since the market decides which one
 * counts. The 1 in the other field would give a visibly wrong limit if they were mixed up.
 */
const { rules, sent } = testRules({
  accounts: [account, shares, frozen],
  holdings: [
    ...[held('0', 3), held('1', 4), held('2', 5)],
    { projectid: 5, market: '1', stkcode: '10004', direction: '0', opt_hedge_amount: 2 },
    { projectid: 1, market: '1', stkcode: '510050', enable_unlock_amount: 20_000, enable_lock_amount: 1 },
    { projectid: 1, market: '0', stkcode: '159915', enable_unlock_amount: 1, enable_lock_amount: 10_000 },
  ],
  cache: { getStockOption: (market, code) => contracts[`${market}:${code}`] },
});
const { trade, execute } = rules.stockOption;

describe('an order in options is refused with the words of its first fault', () => {
  const assets = [{ asset: account }];
  const good: OptionOrder = { assets, market: '1', stkcode: '10001', price: '0.1234', qty: 1 };
  // Each line spoils the good order; where several things are wrong, the expected field shows
  // which is told first. The fourth entry is the business flag, 7A if left out.
  test.each<[OptionOrder, string, string, string?]>([
    [{ assets: [], stkcode: '' }, 'assets', '请选择交易账户'],
    [{ stkcode: '', price: '' }, 'stkcode', '请输入期权合约代码'],
    [{ stkcode: '1' }, 'stkcode', '请输入正确的期权合约代码'],
    [{ stkcode: '10003' }, 'stkcode', '请输入正确的期权合约代码'],
    [{ price: '', qty: 0 }, 'price', '请输入期权合约价格'],
    [{ price: '1.x' }, 'price', '请输入期权合约价格'],
    [{ price: 0.12345 }, 'price', '期权合约价格不能超过4位小数'],
    [{ qty: 0 }, 'qty', '请输入期权合约数量'],
    [{ stkcode: '10002' }, 'stkcode', '备兑开仓不能交易认沽合约', '7E'],
    [{ assets: [{ asset: frozen }] }, 'assets', '账户已冻结，不能下单'],
  ])('%o', (over, errorField, errorMsg, bsflag = '7A') => {
    const answer = trade.validate.doOrderData({ orderData: { ...good, ...over } }, bsflag);
    expect(answer).toEqual({ hasError: true, errorField, errorMsg, shouldDoOrder: false });
  });

  test('a good one passes, also as a form', () => {
    const passed = { hasError: false, errorField: '', errorMsg: '', shouldDoOrder: true };
    expect(trade.validate.doOrderData({ orderData: good }, '7E')).toEqual(passed);
    const form = { market: '1', stkcode: '10001', price: 0.1, num: 1, bsflag: '7A', funds: assets };
    // The form calls its quantity `num`, yet the answer names the field `qty`, as it does for
    // rows.
    expect([trade.validate(form).result, trade.validate({ ...form, num: '' }).errField]).toEqual([true, 'qty']);
    // the field takes no price then
    expect(trade.validate({ ...form, price: '', priceMode: '1' }).errMsg).toContain('没有行情');
  });
});

const row = (over: OptionRow): OptionRow => ({
  projectid: 5,
  market: '1',
  stkcode: '10001',
  price: 0.5,
  qty: 2,
  ...over,
});

describe('what an account lacks for an order', () => {
  const [money, covering, holding] = ['指令所需冻结权利金超过账户资金可用', '备兑开仓可用不足', '期权持仓可用数量不足'];
  // At 0.5, 3 contracts cost 15,000 against 10,005. Covering 2 takes 20,000 units: Shanghai has
  // just that many, Shenzhen 10,000. Closing is measured against 4 sold, 3 bought and 5 covered
  // contracts.
  test.each<[string, OptionRow, string]>([
    ['buys what it can pay', { bsflag: '7A' }, ''],
    ['and no more', { bsflag: '7A', qty: 3 }, money],
    ['nor without the fee', { bsflag: '7A', price: 0.5002 }, money],
    ['sells against its margin', { bsflag: '7C' }, money],
    ['covers with what is locked', { bsflag: '7E' }, ''],
    ['and no more', { bsflag: '7E', qty: 3 }, covering],
    ['in Shenzhen with what can be locked', { bsflag: '7E', market: '0', stkcode: '90001' }, covering],
    ['buys back what it owes', { bsflag: '7B', qty: 4 }, ''],
    ['and no more', { bsflag: '7B', qty: 5 }, holding],
    ['sells what it bought', { bsflag: '7D', qty: 4 }, holding],
    ['buys back what was covered', { bsflag: '7F', qty: 6 }, holding],
  ])('%s: %o', (_name, over, errorMsg) => {
    const answer = trade.validate.instrData({ rowData: row(over) });
    // Passing and lacking rows alike may go on, because a shortage is just a warning.
    expect(answer).toMatchObject({ errorMsg, shouldDoOrder: true });
  });

  // The frozen account has no money either, and the money condition stands earlier in the list.
  // The error must still win, or the order would be let through.
  test('a warning hides no error', () => {
    const answer = trade.validate.instrData({ rowData: row({ projectid: 6, bsflag: '7A' }) });
    expect(answer).toMatchObject({ errorMsg: '账户已冻结，不能下单', shouldDoOrder: false });
  });

  test('the margin of what is sold is raised', () => {
    // 3000 a contract, times 2, gives 6000; the account's rate of 1.25 brings it to 7500.
    expect(trade.getMoneyByBSflag(row({ bsflag: '7C' }))).toBe(7500);
  });
});

describe('a form comes to a row for each account', () => {
  const form = { market: '1', stkcode: '10001', price: 0.5, num: 2, bsflag: '7A', funds: [{ asset: account }] };
  // The most it can do includes the fee, the money doesn't: at 0.5002 one contract fits, while the
  // row still shows 10,004 for the 2 asked for. Covered and closing orders freeze nothing, hence
  // 0.
  test.each<[object, number, number]>([
    [{}, 2, 10_000],
    [{ price: 0.5002 }, 1, 10_004],
    [{ bsflag: '7C' }, 1, 7500],
    [{ bsflag: '7E' }, 2, 0],
    [{ bsflag: '7F' }, 5, 0],
  ])('%o: it can do %i, for %i', (over, most, money) => {
    expect(trade.calcNumMoneyAvail({ ...form, ...over }).numAvail).toBe(most);
    expect(trade.calcOrderData({ ...form, ...over })).toMatchObject([{ projectid: 5, qty: 2, money }]);
  });

  // The flag in the row is worked out anew: a ticked box under another way of pricing comes out as
  // false.
  test.each([
    [{ priceMode: '2', isFOK: true }, 'k', true],
    [{ priceMode: '2', isFOK: false }, '9', false],
    // chosen before the way of pricing that has none
    [{ priceMode: '1', isFOK: true, priceTypeSH: 'n', priceTypeSZ: 'a' }, 'n', false],
    [{ priceMode: '3', isFOK: true, priceType: 'A' }, 'A', false],
  ])('%o is told as %s', (over, pricetype, isFOK) => {
    expect(trade.calcOrderData({ ...form, ...over })).toMatchObject([{ pricetype, isFOK }]);
  });

  test('of what is exercised the account can do what both sides have left', () => {
    // 3 are asked for and 2 can be exercised, so it warns without blocking. The row takes the
    // contract's 2.5 instead of the form's 0.5: 3 × 10,000 × 2.5 = 75,000.
    const exercised = { ...form, stkcode: '10004', bsflag: '7G', num: 3 };
    expect(execute.calcNumMoneyAvail(exercised)).toEqual({ numAvail: 2, placeholder: '可行权2' });
    expect(execute.validate(exercised)).toMatchObject({ result: false, shouldDoOrder: true });
    expect(execute.calcOrderData(exercised)).toMatchObject([{ qty: 3, price: 2.5, money: 75_000 }]);
  });
});

test('each order is a request of its own, and says when it is covered', async () => {
  sent.length = 0;
  const datas = [row({ bsflag: '7A' }), row({ bsflag: '7E' }), row({ bsflag: '7H' })];
  await Promise.all(trade.doOrderForStockOptionTrade({ datas, investstrategy: '对冲', risk_precalc: 1 }));
  expect(sent.map(({ inssubparam_opt }) => inssubparam_opt)).toEqual([{}, { covered_flag: '1' }, {}]);
  expect(sent[0]).toMatchObject({ instrsource: 'A', investstrategy: '对冲', risk_precalc: 1 });
  // A request holds column names and rows of bare values, so they are paired by position before
  // comparing. For 7H the shares account 1 is the sender and the options account 5 the target.
  const { keys, rows } = sent[2]!['instrstk'] as { keys: string[]; rows: unknown[][] };
  const columns = Object.fromEntries(keys.map((key, at) => [key, rows[0]![at]]));
  expect(columns).toMatchObject({ projectid: 1, targetprojectid: 5, instrqty: 2 });
  expect(trade.doOrderForStockOptionTrade({ datas: [] })).toEqual([]);
});

describe('exercising', () => {
  // The defaults here are contract 10004 and quantity 2, just what may be exercised. With 10001
  // and quantity 0 the contract is told first.
  test.each<[OptionRow, string, string]>([
    [{ projectid: '', stkcode: '' }, 'projectid', '请选择交易账户'],
    [{ stkcode: '' }, 'stkcode', '请输入期权合约代码'],
    [{ stkcode: '10003' }, 'stkcode', '请输入正确的期权合约代码'],
    [{ stkcode: '10001', qty: 0 }, 'stkcode', '请输入允许行权的期权合约代码'],
    [{ qty: 0 }, 'qty', '请输入期权合约数量'],
    [{ qty: 3 }, 'qty', '行权数量超过对冲持仓行权可用数量'],
    [{}, '', ''],
  ])('%o', (over, errorField, errorMsg) => {
    const answer = execute.validate({ rowData: row({ stkcode: '10004', ...over }) });
    expect(answer).toMatchObject({ result: errorMsg === '', errorField, errorMsg });
    // Quantity 3 is the one refused case that may still be sent.
    expect(answer.shouldDoOrder).toBe(errorMsg === '' || over.qty === 3);
  });

  test('costs the exercise price, which goes out with each row', async () => {
    sent.length = 0;
    expect(execute.calcExecuteMoney(row({}))).toBe(50_000);
    const answers = await execute.doOrderForStockOptionExecute({
      datas: [row({ bsflag: '7G' }), row({ bsflag: '7G' })],
    });
    expect(answers).toHaveLength(2);
    // Both rows travel in the first request, unlike trading, where each row has its own.
    const { keys, rows } = sent[0]!['instrstk'] as { keys: string[]; rows: unknown[][] };
    expect([rows[0]![keys.indexOf('price')], sent[0]!['risk_precalc']]).toEqual([2.5, '0']);
  });
});

test('a board has a line for each exercise price, and is followed once', () => {
  const posted: [string, Record<string, unknown>][] = [];
  const listeners = new Map<string, (payload: unknown) => void>();
  const boards = new OptionBoards(() => ({
    send: (type, payload) => void posted.push([type, JSON.parse(String(payload))]),
    on(type, listener) {
      listeners.set(type, listener);
      return { dispose: () => listeners.delete(type) };
    },
  }));
  const told: [readonly BoardLine[], string][] = [];
  const board = { exchange: '1', code: '510050', expireDate: '20260624', version: 'M', subscribe: true };
  // A new callback is made on every call, so following once must depend on the board and not on
  // the callback.
  const follow = () => boards.subscribeQuote(board, (...news) => told.push(news));
  follow();
  follow();
  expect(posted).toHaveLength(1);
  const { id } = posted[0]![1];
  expect(posted[0]).toMatchObject(['optionrank-request', { underlying_code: '510050', fid: 3, limit: 100 }]);

  const answer = listeners.get(`optionrank-response-${id}`)!;
  // c and p share the price 2.5 and must meet on one line, as call and put; d gets a line without
  // a put.
  const quotes = [
    { code: 'c', exercisePrice: 2.5, opt_flag: 1 },
    { code: 'd', exercisePrice: 2.4, opt_flag: 1 },
    { code: 'p', exercisePrice: 2.5, opt_flag: 2 },
  ];
  answer({ data: quotes });
  answer({ error: { code: -1, text: '行情服务已中断' } });
  const lines = [
    { exercisePrice: '2.500', callQuote: { code: 'c' }, putQuote: { code: 'p' } },
    { exercisePrice: '2.400', callQuote: { code: 'd' } },
  ];
  // An error comes with the last known lines, so the board doesn't go blank when quotes break off.
  expect(told).toMatchObject([
    [lines, ''],
    [lines, '行情服务已中断'],
  ]);

  // One call ends it although it was followed twice, and the listener goes too. Following again
  // then posts a new request: the third message after request and destroy.
  boards.unsubscribeQuote(board);
  expect([posted.at(-1), listeners.size]).toEqual([['sdk-destroy', { id }], 0]);
  follow();
  expect(posted).toHaveLength(3);
});
