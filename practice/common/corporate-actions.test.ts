/*
 * Checks that parts of the program which tell of the same corporate action agree with
 * corporateActions. Payments delivered to accounts, the rows of bonds that can be put back or
 * converted, and the titles in the investment calendar are each compared with the rows that `told`
 * returns. The tests share one clock, standing at the last day of 2026, and one set of securities.
 */
import { beforeAll, expect, test } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { mul, round } from '../../base/core/common/decimal';
import { putBackRows } from './base-info/account-data';
import { type ActionKind, corporateActions } from './corporate-actions';
import { Exchange } from './exchange/exchange';
import { InvestmentCalendar } from './investment-calendar';
import { Past } from './past';
import { Prices } from './prices';
import { Securities } from './securities';
import { seedProjects } from './seed-projects';
import { FirmWorkflows } from './workflows';

// One truth: whoever asks in another place hears the same of a security.

const NOW = new Date(2026, 11, 31, 10).getTime();
const clock = new ManualClock(NOW);
let securities: Securities;
beforeAll(() => {
  securities = new Securities(NOW);
});
/**
 * Reads `securities` when called, so it works only once beforeAll has run, inside a test. The
 * default span is the whole year of NOW.
 */
const told = (what: ActionKind, from = '20260101', to = '20261231') =>
  corporateActions(what, { securities, now: NOW, from, to }).map(({ row }) => row);

test('what accounts were paid on shares is what their companies were to pay', () => {
  const projects = seedProjects(12);
  const [prices, workflows] = [new Prices(clock), new FirmWorkflows(projects)];
  const exchange = new Exchange({ clock, securities, prices, projects, workflows, random: () => 0.9, publish() {} });
  const past = new Past({ clock, exchange, securities, prices });
  const paid = past
    .deliveries([1001, 1002, 1003], 0, 20261231)
    .filter(({ kind, security }) => (kind === 'dividend' && security.stktype === '0') || kind === 'bonus');
  // Without this an account that was paid nothing would let the loop below pass unchecked.
  expect(new Set(paid.map(({ kind }) => kind))).toEqual(new Set(['dividend', 'bonus']));
  // Deliveries are asked from day 0, so the actions have to reach back before the default start.
  const known = told('dividend', '20250101');
  for (const { security, day, kind, price } of paid) {
    // Dividend and bonus of one share on one day are two rows; the bonus row has a cashdividend of
    // 0, which tells them apart.
    const row = known.find(({ stkcode, paydate, cashdividend }) => {
      return stkcode === security.code && paydate === String(day) && Boolean(cashdividend) === (kind === 'dividend');
    });
    // Deliveries are priced for one share, rows for ten: 0.25 a share is a cashdividend of 2.5.
    expect(row, `${security.code} on ${day}`).toMatchObject(
      kind === 'dividend' ? { cashdividend: round(mul(price, 10), 2) } : { bonusshare: 1 },
    );
  }
});

test('bonds are put back and converted at the prices and in the days that orders are taken at', () => {
  const all = [...told('putBack'), ...told('conversion')];
  for (const { stkid, hszgcode, price, begindate, enddate } of putBackRows(securities, NOW)) {
    // The first six characters are the code, which is what the actions' rows hold.
    const row = { stkcode: String(stkid).slice(0, 6), hszgcode: String(hszgcode).slice(0, 6), price: Number(price) };
    expect(all).toContainEqual(expect.objectContaining({ ...row, begindate, enddate }));
  }
});

test('the calendar has the issues of the day at their prices', () => {
  const calendar = new InvestmentCalendar({ clock, securities, tell() {} });
  const titles = calendar.events(1, { begindate: '20261231', enddate: '20261231' }).map(({ title }) => title);
  const issues = told('newStock', '20261231');
  // Also makes sure that the loop has something to compare.
  expect(issues).toHaveLength(4);
  for (const { lowerprice } of issues) {
    expect(titles).toContainEqual(expect.stringMatching(`^新股申购：.* ${lowerprice} 元`));
  }
});
