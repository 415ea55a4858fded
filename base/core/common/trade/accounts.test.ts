/*
 * Checks which accounts a business may use, what rights products and accounts hold, which trader
 * serves a market, and how a user's posts are read. The first two tests share `accounts` and
 * `funds`, which are matched by product id; the others bring their own input or take a single
 * account.
 */
import { expect, test } from 'vitest';
import { FundAccountInfo, filterFundsOf, getTradeInfos, hasAccountRight } from './accounts';
import type { Account } from './cache';
import { userPostsOf } from './user-posts';

const account = (fundid: number, busiflag: string): Account => ({
  fundid,
  busiflag,
  pathtype: 'm',
  // Kind '3' is a credit account yet passes as spot, which tells the two spot rules apart.
  isCreditAsset: () => busiflag === '3',
  getTraderInfo: () => ({ trader_id: 'sh1', trader_id_sz: 'sz1', investor_id_sz: 'i1' }),
});
/** Stocks, futures, credit, derivatives; the first product may use order files. */
const accounts = [account(1, '0'), account(1, '1'), account(2, '3'), account(2, '5')];
/**
 * One id is a text and the other a number, as both are turned into text before they are compared.
 */
const funds = [new FundAccountInfo({ fundid: '1', fundswitch: '95,98' }), new FundAccountInfo({ fundid: 2 })];

// 'fileorder' asks for the product's right alone, so the futures account of product 1 passes too.
// A business without a rule of its own gets the spot accounts, '03'.
test.each([
  ['any', '0135'],
  ['futures', '1'],
  ['fileorder', '01'],
  ['condition_order', ''],
  ['stockoption_trade', '5'],
  ['file_instr_import', '03'],
  ['fundManage_trade', '0'],
  ['sz_bond_lending', '0'],
  ['instr_trade', '03'],
])('%s uses accounts of kinds %j', (business, kinds) => {
  const serving = filterFundsOf(accounts, funds, business).map(({ busiflag }) => busiflag);
  expect(serving.join('')).toBe(kinds);
});

// Codes are compared whole: '9' isn't found in '95,98'.
test('a product has a right when it has any of those asked for', () => {
  expect([funds[0]?.hasAuthority('95'), funds[0]?.hasAuthority(['96', '98']), funds[0]?.hasAuthority('9')]).toEqual([
    true,
    true,
    false,
  ]);
});

// Right '12' is asked for each time. '01,11' lacks it, and the product's '@', which grants all,
// can't help; only an empty text lets the product decide.
test.each([
  ['01,11', '@', false],
  ['12', '01', true],
  ['', '@', true],
  ['', '01', false],
])('what an account says of its user, %j, counts before what its product does, %j', (own, ofFund, may) => {
  expect(hasAccountRight({ fundid: 1, traderight: own }, [{ fundid: '1', traderight: ofFund }], '12')).toBe(may);
});

test('gives the trader of the market', () => {
  const cache = { asset: () => accounts[0] };
  const path = (code: string) => ({ m: '集中柜台' })[code];
  // For market '0' the `_sz` trader takes the place of the plain one, and a field the account
  // lacks becomes empty. The other market keeps the plain trader and blanks `investor_id_sz`.
  expect(getTradeInfos(cache, 1, '0', path)).toMatchObject({ trader_id: 'sz1', agency_no: '', pathtype: '集中柜台' });
  expect(getTradeInfos(cache, 1, '1', path)).toMatchObject({ trader_id: 'sh1', investor_id_sz: '' });
});

test('reads posts by code and by name', () => {
  expect(userPostsOf('1,4')).toMatchObject({ postList: ['ia', 'assessor'], isFirstPoint: true, isInstrManager: true });
  expect(userPostsOf('im')).toMatchObject({ isIM: true, isFirstPoint: true, isInstrManager: false });
  expect(userPostsOf('0')).toMatchObject({ post: 'nil', isFirstPoint: false, isInstrManager: false, isOA: false });
});
