import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TradeRow } from '../../base/core/common/trade/row';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { openFirm } from './test-trader';

let firm: Awaited<ReturnType<typeof openFirm>>;
let user: Awaited<ReturnType<typeof firm.logIn>>;

beforeAll(async () => {
  firm = await openFirm();
  user = await firm.logIn('100001');
});
afterAll(() => firm.stop());

const ask = (params: TradeRow, day = 0) => {
  const conditions = { begin_date: day, end_date: day, ...Object(params['conditions']) };
  const asked = { accounts: '1001', instrtype: 52, ...params, conditions };
  return user.ask(PB_LBM.DATAQUERY_DETAILINFO_OBOP_XHCC_ZC, asked);
};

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
  const pushed = firm.rowsOf('stkhold', 1001).filter((row) => !row['schemeid']);
  const rows = (await ask({})) as TradeRow[];
  const worth = (row: TradeRow) => [row['stkcode'], Number(row['holdqty'] ?? row['stkholdqty'])];
  expect(rows.map(worth)).toEqual(pushed.map(worth));
  const earlier = (await ask({}, 20230801)) as TradeRow[];
  const then = firm.practice.past.holdings(1001, 20230801).filter(({ holding }) => !holding.schemeid);
  expect(earlier.map(worth)).toEqual(then.map(({ holding }) => worth(holding)));
  expect(earlier.map(worth)).not.toEqual(rows.map(worth));
});
