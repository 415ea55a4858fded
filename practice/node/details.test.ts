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

const { DATAQUERY_DETAILINFO_STOCK_INSTR, DATAQUERY_DETAILINFO_STOCK_ORDER, DATAQUERY_DETAILINFO_STOCK_MATCH } = PB_LBM;
const ask = async (funcid: number, day: number, params: TradeRow = {}) => {
  const instrtype = 49 + funcid - DATAQUERY_DETAILINFO_STOCK_INSTR;
  const conditions = {
    begin_date: day,
    end_date: day,
    page_size: 300,
    current_page: 1,
    ...Object(params['conditions']),
  };
  const asked = { accounts: '1001', instrtype, querytype: 1, ...params, conditions };
  const { errcode, errmsg, results } = await user.line.callBinary(funcid, asked);
  return errcode ? String(errmsg) : (results as TradeRow[][]);
};

test.each<[string, TradeRow, number]>([
  ['accounts不能为空', { accounts: '' }, 0],
  ['没有查询该账户的权限', { accounts: '1001,9999' }, 0],
  ['instrtype有误：2', { instrtype: 50 }, 0],
  ['querytype有误：8', { querytype: 8 }, 0],
  ['当日的begin_date和end_date应为0', {}, 20240105],
  ['日期范围不超过一年', { conditions: { begin_date: 20221231 } }, 20240104],
  ['markets有误：X', { conditions: { markets: '1,X' } }, 0],
])('refuses with %s', async (errmsg, params, day) =>
  expect(await ask(DATAQUERY_DETAILINFO_STOCK_INSTR, day, params)).toBe(errmsg),
);

test('has the records of today, keeps them when the day ends, and makes those before the firm began of deliveries', async () => {
  const bought = { projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', price: 0, instrqty: 100 };
  expect(await user.order({ ...bought, pricemode: '4' })).toBe('');
  firm.clock.advance(5000);
  const found = async (day: number) =>
    Promise.all(
      [DATAQUERY_DETAILINFO_STOCK_INSTR, DATAQUERY_DETAILINFO_STOCK_ORDER, DATAQUERY_DETAILINFO_STOCK_MATCH].map(
        async (funcid) => {
          const [[page], rows] = (await ask(funcid, day)) as [TradeRow[], TradeRow[]];
          expect(page).toMatchObject({ total_count: String(rows.length) });
          return rows.map((row) => [row['stkcode'], Number(row['td_matchqty'] ?? row['matchqty'])]);
        },
      ),
    );
  const today = [['600000', 100]];
  expect(await found(0)).toEqual([today, today, today]);
  const delivered = firm.practice.past
    .deliveries([1001], 20231201, 20231231)
    .filter(({ kind }) => kind === 'buy' || kind === 'sale');
  const { day } = delivered[0]!;
  const then = delivered.filter((one) => one.day === day).map(({ security, qty }) => [security.code, Math.abs(qty)]);
  expect(await found(day)).toEqual([then, then, then]);
  firm.practice.endDay();
  user = await firm.logIn('100001');
  expect(await found(0)).toEqual([[], [], []]);
  expect(await found(20240105)).toEqual([today, today, today]);
});
