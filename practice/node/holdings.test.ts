/*
 * Tests holdings, flows and dividend choices against a practice firm, through a logged-in user.
 * What the user is told is compared with the firm's own state: its pushed rows, its past and its
 * accounts. All tests share one firm, so orders and choices made in one remain for those after it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TradeRow } from '../../base/core/common/trade/row';
import { accountBusiFlag } from '../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { fundAccountOf } from '../common/base-info/accounts';
import { openFirm } from './test-trader';

let firm: Awaited<ReturnType<typeof openFirm>>;
let user: Awaited<ReturnType<typeof firm.logIn>>;

beforeAll(async () => {
  firm = await openFirm();
  user = await firm.logIn('100001');
});
afterAll(() => firm.stop());

/**
 * Fills in a request that would be accepted, so that a case names just what it changes. The merged
 * conditions come last because params may hold conditions of its own, which would otherwise
 * replace the default dates.
 */
const ask = (params: TradeRow, day = 0) => {
  const conditions = { begin_date: day, end_date: day, ...Object(params['conditions']) };
  const asked = { accounts: '1001', instrtype: 52, ...params, conditions };
  return user.ask(PB_LBM.DATAQUERY_DETAILINFO_OBOP_XHCC_ZC, asked);
};

// Each case breaks one rule. Setting end_date alone leaves begin_date at 0, which makes the range
// longer than a day.
test.each<[string, TradeRow, number]>([
  ['accounts不能为空', { accounts: '' }, 0],
  ['没有查询该账户的权限', { accounts: '1001,9999' }, 0],
  ['instrtype有误：5', { instrtype: 53 }, 0],
  ['只能查询一天的持仓', { conditions: { end_date: 20240104 } }, 0],
  ['当日持仓的日期应为0', {}, 20240105],
  ['查询日期有误：20231231', {}, 20231231],
  ['markets有误：X', { conditions: { markets: '1,X' } }, 0],
])('refuses with %s', async (errmsg, params, day) => expect(await ask(params, day)).toBe(errmsg));

test('reports what is pushed, and of a day before what was held then', async () => {
  // Rows with a schemeid are left out, here and for the past day, because the answer is expected
  // without them.
  const pushed = firm.rowsOf('stkhold', 1001).filter((row) => !row['schemeid']);
  const rows = (await ask({})) as TradeRow[];
  // The quantity goes by two names, depending on where the row comes from; either one will do.
  const worth = (row: TradeRow) => [row['stkcode'], Number(row['holdqty'] ?? row['stkholdqty'])];
  expect(rows.map(worth)).toEqual(pushed.map(worth));
  const earlier = (await ask({}, 20230801)) as TradeRow[];
  const then = firm.practice.past.holdings(1001, 20230801).filter(({ holding }) => !holding.schemeid);
  expect(earlier.map(worth)).toEqual(then.map(({ holding }) => worth(holding)));
  // Shows that the past day is really answered from the past, and not with today's holdings.
  expect(earlier.map(worth)).not.toEqual(rows.map(worth));
});

test('what is delivered between two pages of flows moves none of the others', async () => {
  const { exchange, past } = firm.practice;
  const buy = (...codes: string[]) => {
    const how = { market: '1', bsflag: '0B', pricemode: '1', price: 0, qty: 100, amount: 0, more: {} };
    exchange.place(
      codes.map((stkcode) => ({ ...how, projectid: 1001, stkcode })),
      { uid: 100001, name: '周明远' },
    );
    // Moves the firm's clock on by two seconds, so that the orders can be dealt with before the
    // next request.
    firm.clock.advance(2000);
  };
  buy('600000', '600001', '600002');
  const before = past.deliveries([1001, 1002], 20240104, 20240105);
  const told: unknown[] = [];
  // The loop's last step buys again after every page, so new deliveries arrive while the position
  // from the former page is still in use.
  for (let position: unknown = ''; told.length < 5; buy('600003')) {
    const params = { accounts: '1001,1002', request_num: 2, begin_date: 20240104, end_date: 20240105 };
    const rows = await user.ask(PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJG, { ...params, position_str: position });
    // A text is a refusal and an empty page is the end; both would leave no last row to go on
    // from.
    if (typeof rows === 'string' || !rows.length) break;
    told.push(...rows.map((row) => row['stock_code']));
    position = rows.at(-1)!['position_str'];
  }
  // The expected order was read before the purchases in between. A shifted page would repeat or
  // skip a code here.
  expect(told).toEqual(before.slice(0, told.length).map(({ security }) => security.code));
  // A page holds two rows, so more than three means that at least two pages were read.
  expect(told.length).toBeGreaterThan(3);
});

test('another way for the dividends of a fund is told with the holding until its company has confirmed it', async () => {
  // Any fund account with a holding will do; the test relies on the practice data having one.
  const account = [...firm.practice.exchange.accounts.values()].find(
    ({ project }) => project.busiflag === accountBusiFlag.otcfund,
  )!;
  const fund = [...account.holdings.values()][0]!;
  const fundacct = fundAccountOf(account.project);
  const choose = (prod_code: string) => user.ask(PB_LBM.BONUS_WAY, { fundacct, prod_code, dividend_way: '1' });
  expect(await choose('999999')).toBe('未持有基金999999');
  const [told] = (await choose(fund.stkcode)) as TradeRow[];
  expect(String(told?.['effective_date'])).toMatch(/^\d{8}$/);
  // The holding shows the way in force and the chosen one together.
  expect(account.holdingRow(fund)['dividend_way']).toBe('0,1');
});
