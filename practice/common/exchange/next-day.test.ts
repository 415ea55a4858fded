/*
 * Runs an exchange on a clock that is moved by hand, from a Friday morning across one or two day
 * ends, and compares its records before and after. beforeEach builds the clock, the business day
 * and the exchange anew, so no test meets another's orders; the securities are shared.
 * Instructions go in through place, time passes by clock.advance, and endDay switches the day.
 */
import { beforeEach, expect, test } from 'vitest';
import { ManualClock } from '../../../base/core/common/clock';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { BusinessDay } from '../business-day';
import { Prices } from '../prices';
import { randomOf } from '../random';
import { Securities } from '../securities';
import { seedProjects } from '../seed-projects';
import { FirmWorkflows } from '../workflows';
import { bustle } from './bustle';
import { Exchange } from './exchange';
import type { InstrLine, Topic } from './rows';

/**
 * Months count from 0, so this is 5 January 2024. The next trading day is Monday the 8th, three
 * calendar days on, and the interest below depends on that.
 */
const FRIDAY = new Date(2024, 0, 5, 10, 0, 0).getTime();
const securities = new Securities(FRIDAY);
const [SHARES, CREDIT, LENDER] = [1001, 1010, 1002];

let clock: ManualClock;
let day: BusinessDay;
let exchange: Exchange;

beforeEach(() => {
  clock = new ManualClock(FRIDAY);
  day = new BusinessDay(clock);
  const projects = seedProjects().slice(0, 24);
  const host = { clock: day, securities, prices: new Prices(day), projects, random: () => 0.9, publish() {} };
  exchange = new Exchange({ ...host, workflows: new FirmWorkflows(projects) });
});

const rows = (topic: Topic, projectid = SHARES): TradeRow[] =>
  exchange.records(new Set([projectid]), [topic]).map(({ row }) => row);
const asset = (projectid = SHARES) => rows('asset', projectid)[0]!;
/**
 * Rows with a schemeid are skipped: what a scheme holds is already in the whole.
 */
const holding = (stkcode: string, projectid = SHARES) =>
  rows('stkhold', projectid).find((row) => row['stkcode'] === stkcode && !row['schemeid']);

/**
 * `change` is spread last and wins over each default. A refused line fails here, not later at some
 * puzzling balance.
 */
function place(change: Partial<InstrLine>): void {
  const line = { projectid: SHARES, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '1', price: 0, more: {} };
  const [outcome] = exchange.place([{ ...line, qty: 1000, amount: 0, ...change }], { uid: 1, name: '测试' });
  expect(outcome!.errmsg).toBe('');
}
const endDay = () => exchange.endDay(() => day.end());

test('the next trading day has the money and the holdings, and none of the orders', () => {
  const { close } = securities.get('1', '600036')!;
  place({});
  // At 91% of the close, as 27.3 for a close of 30, this buy stays unfilled and keeps money
  // frozen, which endDay must release.
  place({ stkcode: '600036', pricemode: '2', price: Math.round(close * 91) / 100 });
  clock.advance(5000);
  expect(holding('600000')).toMatchObject({ stkholdqty: 1000, buyqty: 1000, t0stkavl: 0 });
  const { ext_fund_balance, ext_frozen_balance } = asset();
  expect(ext_frozen_balance).toBeGreaterThan(0);

  endDay();
  expect([day.today, day.next]).toEqual([20240108, 20240109]);
  expect(holding('600000')).toMatchObject({ stkholdqty: 1000, buyqty: 0, t0stkavl: 1000, baseqty: 1000 });
  expect(asset()).toMatchObject({ ext_fund_balance, basebal: ext_fund_balance, ext_frozen_balance: 0, fee: 0 });
  expect([...rows('instr'), ...rows('order'), ...rows('match')]).toEqual([]);
  // A timer left over from Friday's orders would get its chance in this minute.
  clock.advance(60_000);
  expect(exchange.orders.size).toBe(0);
});

test('money that was lent comes back with its interest when the repo is due, and a loan has cost some', () => {
  const before = Number(asset(LENDER)['ext_fund_balance']);
  const owed = () => rows('credit.contract', CREDIT).map((row) => Number(row['total_unrepaid_contract_amt']));
  const [loan = 0] = owed();
  place({ projectid: LENDER, stkcode: '204001', bsflag: '0Q', pricemode: '1', qty: 1000 });
  clock.advance(5000);
  expect(before - Number(asset(LENDER)['ext_fund_balance'])).toBeGreaterThanOrEqual(100_000);
  const contract = rows('bbcontract', LENDER).find((row) => row['stkcode'] === '204001')!;
  // the price of a repo is its rate, also on average
  const lent = rows('instr', LENDER).find((row) => row['stkcode'] === '204001')!;
  expect(Number(lent['avg_matchprice'])).toBeCloseTo(Number(contract['matchprice']), 0);

  endDay();
  // The 100,000 that was lent is back; less than 50 may be missing against the balance before.
  expect(Number(asset(LENDER)['ext_fund_balance'])).toBeGreaterThan(before - 50);
  // RunningRepos marks a due contract at one day end and drops it at the following one, so it is
  // still listed here and gone after the second endDay.
  expect(rows('bbcontract', LENDER).find((row) => row['kid'] === contract['kid'])).toMatchObject({ bb_status: '1' });
  // 6.5% a year for the three days to Monday: a loan of 100,000 would stand at about 100,054.17.
  expect(owed()[0]).toBeCloseTo(loan * (1 + (0.065 * 3) / 360), 1);
  endDay();
  expect(rows('bbcontract', LENDER).some((row) => row['kid'] === contract['kid'])).toBe(false);
});

test('after busy days nothing is kept for orders that are gone, and what is held can be sold', () => {
  const projects = [...exchange.accounts.keys()];
  for (let days = 0; days < 2; days++) {
    const busy = bustle(exchange, { clock: day, random: randomOf(days), projects, perSecond: 20 });
    clock.advance(2000);
    busy.dispose();
    endDay();
    for (const { topic, row } of exchange.eachRecord(new Set(projects))) {
      if (topic === 'asset') expect(row).toMatchObject({ ext_frozen_balance: 0, fee: 0 });
      if (topic !== 'stkhold') continue;
      const { instrfrozen_qty, orderfrozen_qty, t0stkavl, stkholdqty } = row as Record<string, number>;
      // The kid is on both sides so that a failure names the holding.
      expect([row.kid, instrfrozen_qty, orderfrozen_qty]).toEqual([row.kid, 0, 0]);
      expect(Number(t0stkavl)).toBeLessThanOrEqual(Number(stkholdqty));
    }
  }
});
