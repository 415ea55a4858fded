/*
 * Drives an exchange with a manual clock and checks how many fund shares are locked or tied up as
 * calls on them are written, bought back, cancelled or refused. The calls belong to one account
 * and the shares to another of the same client, so steps often act on the first and read the
 * second. Orders match when the clock is advanced. The figures rest on 200000 seeded shares and
 * 10000 shares to a contract.
 */
import { beforeEach, expect, test } from 'vitest';
import { ManualClock } from '../../../base/core/common/clock';
import { Prices } from '../prices';
import { Securities } from '../securities';
import { seedProjects } from '../seed-projects';
import { FirmWorkflows } from '../workflows';
import { Exchange } from './exchange';
import type { Change, InstrLine } from './rows';

/**
 * Months count from 0: this is 5 January 2024, the expiry that optionOf takes for today.
 */
const START = new Date(2024, 0, 5, 10, 0, 0).getTime();
const securities = new Securities(START);
const [OPTIONS, SHARES, OTHER] = [1005, 1001, 1013];
const user = { uid: 1, name: '测试' };
let clock: ManualClock;
let exchange: Exchange;
let workflows: FirmWorkflows;
/** What terminals hear of. */
let told: Change[];

// Clock, accounts and workflows are new for each test, but the securities are shared, so no test
// may change them.
beforeEach(() => {
  clock = new ManualClock(START);
  const projects = seedProjects().slice(0, 24);
  told = [];
  const publish = (changes: Change[]) => void told.push(...changes);
  const host = { clock, securities, prices: new Prices(clock), projects, random: () => 0.9, publish };
  workflows = new FirmWorkflows(projects);
  exchange = new Exchange({ ...host, workflows });
});

const optionOf = (market: string, isCall: boolean, isToday = false) =>
  securities.all.find(
    (one) =>
      one.market === market && one.contract?.isCall === isCall && (one.contract.expires === '20240105') === isToday,
  )!.code;
function place(bsflag: string, qty: number, change: Partial<InstrLine> = {}) {
  // at a price that is met at once
  const price = bsflag === '7E' || bsflag === '7C' ? 0.0001 : 9;
  const order = { projectid: OPTIONS, market: '1', stkcode: optionOf('1', true), bsflag, pricemode: '2', price };
  // The change is spread last, so it can replace the account, market, code or price set above.
  return exchange.place([{ ...order, qty, amount: 0, more: {}, ...change }], user)[0]!;
}
const lock = (bsflag: string, qty: number, targetprojectid = SHARES) =>
  place(bsflag, qty, { stkcode: '510010', more: { targetprojectid } }).errmsg;
const holdings = (projectid: number) => exchange.records(new Set([projectid]), ['stkhold']).map(({ row }) => row);
const fund = (stkcode = '510010') => {
  // In this order: shares free to sell, shares that can still be locked, and locked shares that
  // cover nothing.
  const { t0stkavl, enable_lock_amount, enable_unlock_amount } = holdings(SHARES).find(
    (row) => row.stkcode === stkcode,
  )!;
  return [t0stkavl, enable_lock_amount, enable_unlock_amount];
};

test('calls are written on shares that were locked for them, which nobody sells or sets free meanwhile', () => {
  expect(place('7E', 1).errmsg).toContain('最多可备兑开仓0张');
  expect(lock('7H', 200_001)).toContain('最多200000');
  expect(lock('7H', 50_000, OTHER)).toContain('不属于同一客户');
  expect(lock('7H', 50_000)).toBe('');
  expect(fund()).toEqual([150_000, 150_000, 50_000]);
  // With 50000 of 200000 locked, 150100 is 100 more than can be sold.
  expect(place('0S', 150_100, { projectid: SHARES, stkcode: '510010' }).errmsg).toBe('可用数量不足');

  expect(place('7E', 2, { stkcode: optionOf('1', false) }).errmsg).toContain('仅限认购');
  // A call written at 9 finds no buyer and waits, while the four below match. Together the 1 + 4
  // contracts take up all 50000 locked shares.
  const far = place('7E', 1, { price: 9 });
  expect(place('7E', 4).errmsg).toBe('');
  clock.advance(5000);
  expect(holdings(OPTIONS)).toMatchObject([{ direction: '2', stkholdqty: 4, margin: 0 }]);
  expect([fund()[2], place('7E', 1).errmsg]).toEqual([0, '备兑证券不足，最多可备兑开仓0张']);
  // what waits for its price keeps shares too, until it is taken back
  const { market, stkid } = exchange.findInstr(far.instrsno!, '1', optionOf('1', true))!;
  expect([market, exchange.cancelInstr(far.instrsno!, stkid).errmsg, fund()[2]]).toEqual(['1', '', 10_000]);
  expect(lock('7I', 10_001)).toContain('最多10000');

  expect(place('7F', 5).errmsg).toBe('可用数量不足');
  place('7F', 4);
  clock.advance(5000);
  // The items are evaluated in order: the first reads 50000 before the shares are set free, the
  // last three read the holding afterwards.
  expect([fund()[2], lock('7I', 50_000), ...fund()]).toEqual([50_000, '', 200_000, 200_000, 0]);
});

test('calls that a trader refuses to order keep no shares', () => {
  const dealer = { uid: 2, name: '交易员' };
  // With the dealer as a second node the calls wait for him, and already keep 5 * 10000 shares.
  workflows.set({ ...workflows.of(OPTIONS)[0]!, nodes: [[user.uid], [dealer.uid]] });
  lock('7H', 50_000);
  const { instrsno } = place('7E', 5);
  expect(fund()[2]).toBe(0);
  exchange.refuse(exchange.findInstr(instrsno!, '1', optionOf('1', true)), '', dealer);
  expect([fund()[2], lock('7I', 50_000)]).toEqual([50_000, '']);
});

test('in Shenzhen shares are locked with the calls, and by nobody else', () => {
  expect(lock('7H', 100)).toBe('');
  expect(place('7H', 100, { market: '0', stkcode: '159001', more: { targetprojectid: SHARES } }).errmsg).toContain(
    '不支持手工',
  );
  const option = { market: '0', stkcode: optionOf('0', true) };
  // 200000 / 10000 gives 20 contracts. Here free shares count, not locked ones, so nothing has to
  // be locked before.
  expect(place('7E', 21, option).errmsg).toContain('最多可备兑开仓20张');
  place('7E', 5, option);
  clock.advance(5000);
  // The 5 calls lock 50000 shares and cover them all, which leaves 0 to set free.
  expect(fund('159001')).toEqual([150_000, 150_000, 0]);
  place('7F', 5, option);
  clock.advance(5000);
  expect(fund('159001')[0]).toBe(200_000);
});

test('options are exercised on their day, once, and only those that are not owed to others', () => {
  const [call, put] = [optionOf('1', true, true), optionOf('1', false, true)];
  place('7A', 3, { stkcode: call });
  clock.advance(5000);
  place('7C', 1, { stkcode: call });
  clock.advance(5000);
  const held = () => holdings(OPTIONS).find(({ stkcode, direction }) => stkcode === call && direction === '0');
  expect(held()).toMatchObject({ stkholdqty: 3, t0stkavl: 3, opt_hedge_amount: 2 });
  // The written call is a holding of its own, yet the bought one must be told again, because 3
  // bought less 1 owed leaves 2 to exercise.
  expect(told.findLast(({ row }) => row.kid === held()!.kid)!.row['opt_hedge_amount']).toBe(2);
  expect(place('7G', 1, { stkcode: put }).errmsg).toContain('行权方向');
  expect(place('7G', 3, { stkcode: call }).errmsg).toContain('对冲后');
  expect(place('7G', 2, { stkcode: call }).errmsg).toBe('');
  clock.advance(5000);
  expect(held()).toMatchObject({ stkholdqty: 3, t0stkavl: 1, opt_hedge_amount: 0 });
  // One contract is still available, but it is offset by the written one: 3 held, less 2
  // exercised, less 1 owed, is 0.
  expect(place('7G', 1, { stkcode: call }).errmsg).toContain('对冲后');
});
