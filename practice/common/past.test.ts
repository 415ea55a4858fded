/*
 * Checks that the made-up history of accounts agrees with the exchange's books. Deliveries are
 * replayed from the oldest on, and must lead without a gap to the holdings and the money of today.
 * Holdings worked out backwards for an earlier day must match the same deliveries, and ending a
 * day must leave the history as it was.
 */
import { beforeAll, expect, test } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { add, sub } from '../../base/core/common/decimal';
import { fillDay } from './exchange/bustle';
import { Exchange } from './exchange/exchange';
import { Past } from './past';
import type { Delivery } from './past-deliveries';
import { Prices } from './prices';
import { Securities } from './securities';
import { seedProjects } from './seed-projects';
import { FirmWorkflows } from './workflows';

const START = new Date(2026, 11, 31, 10).getTime();
const [TODAY, SHARES, BUSY, OPTIONS, FUNDS] = [20261231, 1001, 1008, 1005, 1011];
let clock: ManualClock;
let exchange: Exchange;
let past: Past;

// One exchange serves all the tests, and the last of them moves its clock to the next day, so a
// test put after that one would no longer start on TODAY.
beforeAll(() => {
  clock = new ManualClock(START);
  const securities = new Securities(START);
  const projects = seedProjects(12);
  const prices = new Prices(clock);
  const workflows = new FirmWorkflows(projects);
  exchange = new Exchange({ clock, securities, prices, projects, workflows, random: () => 0.9, publish: () => {} });
  // The constructor notes what each account holds as the start of its past, so the exchange must
  // be set up before it.
  past = new Past({ clock, exchange, securities, prices });
});

const all = (projectid: number) => past.deliveries([projectid], 0, TODAY).reverse();
const keyOf = ({ security, direction }: Delivery) => `${security.market}${security.code}${direction}`;

test.each([
  ['shares', SHARES, 300],
  ['shares all day long', BUSY, 100_000],
  ['options', OPTIONS, 50],
  ['funds', FUNDS, 400],
])('what an account of %s was delivered leads to what it holds, and to its money', (_, projectid, least) => {
  const flows = all(projectid);
  expect(flows.length).toBeGreaterThan(least);
  const held = new Map<string, number>();
  let money = sub(flows[0]!.money, flows[0]!.balance);
  for (const one of flows) {
    // The first delivery of a security tells what was there before: 100 bought with 300 left means
    // 200. From then on, each must continue from what the one before it left.
    const before = held.get(keyOf(one)) ?? sub(one.left, one.qty);
    money = add(money, one.balance);
    if (add(before, one.qty) !== one.left || one.left < 0 || money !== one.money) throw new Error(JSON.stringify(one));
    held.set(keyOf(one), one.left);
  }
  const { holdings, available } = exchange.accounts.get(projectid)!;
  expect(money).toBe(available);
  for (const [key, left] of held) {
    const own = [...holdings.values()].find((one) => `${one.market}${one.stkcode}${one.direction}` === key);
    expect([key, left]).toEqual([key, own?.stkholdqty ?? 0]);
  }
});

test.each([
  [SHARES, 20261230],
  [SHARES, 20260303],
  [OPTIONS, 20260901],
  [FUNDS, 20260630],
])('what account %i held on %i is what its last delivery until then had left', (projectid, day) => {
  const held = past.holdings(projectid, day).filter(({ holding }) => !holding.schemeid);
  const then = new Map(held.map(({ holding }) => [`${holding.market}${holding.stkcode}${holding.direction}`, holding]));
  // The list runs from the oldest on and a later entry replaces an earlier one, so the last
  // delivery up to that day remains for each key.
  const last = new Map(
    all(projectid)
      .filter((one) => one.day <= day)
      .map((one) => [keyOf(one), one.left]),
  );
  expect(last.size).toBeGreaterThan(2);
  for (const [key, left] of last) expect([key, then.get(key)?.stkholdqty ?? 0]).toEqual([key, left]);
  expect(held.every(({ price }) => price > 0)).toBe(true);
});

test('the day goes into the past when it ends', () => {
  fillDay(exchange, 120);
  clock.advance(5000);
  const today = past.today();
  const { holdings } = exchange.accounts.get(SHARES)!;
  const last = today.findLast(({ projectid }) => projectid === SHARES)!;
  const held = [...holdings.values()].find(({ stkcode }) => stkcode === last.security.code)!;
  expect([last.left, last.day]).toEqual([held.stkholdqty, TODAY]);
  const before = all(SHARES);
  // The day's deliveries are recorded while today() still has them; only then does the clock move
  // on. Afterwards the same list has to come from the record alone.
  exchange.endDay(() => {
    past.record(TODAY, past.today());
    clock.advance(24 * 3600 * 1000);
  });
  expect(past.today()).toEqual([]);
  expect(all(SHARES)).toEqual(before);
  expect(exchange.accounts.get(SHARES)!.available).toBe(before.at(-1)!.money);
});
