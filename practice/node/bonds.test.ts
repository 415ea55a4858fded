import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TradeRow } from '../../base/core/common/trade/row';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { openFirm } from './test-trader';

// The holdings that account 1001 begins with.
const [PROJECT, PLEDGED, FREE, STANDARD] = [1001, '019508', '175208', '888880'];
let firm: Awaited<ReturnType<typeof openFirm>>;
let trader: Awaited<ReturnType<typeof firm.logIn>>;

beforeAll(async () => {
  firm = await openFirm();
  trader = await firm.logIn('100001');
});
afterAll(() => firm.stop());

const order = (bsflag: string, stkcode: string, instrqty: number, price = 0) =>
  trader.order({ projectid: PROJECT, market: '1', stkcode, bsflag, instrqty, price });
const standard = () => firm.holding(PROJECT, STANDARD)!;
const lastOrder = () => firm.rowsOf('order', PROJECT).at(-1)!;

test('who lends waits until somebody pays what he asks, and gives 100 yuan for each unit', async () => {
  const before = firm.cash(PROJECT);
  expect(await order('0Q', '204001', 100, 5)).toBe('');
  firm.clock.advance(5000);
  expect(lastOrder()).toMatchObject({ bsflag: '0Q', matchqty: 0, orderamt: 10_000 });
  expect(await order('0Q', '204001', 100, 1)).toBe('');
  firm.clock.advance(5000);
  const { matchamt, avg_matchprice, hs_clearfee } = lastOrder() as Record<string, number>;
  expect(matchamt).toBe(10_000);
  expect(avg_matchprice).toBeGreaterThan(1.8);
  expect(before - firm.cash(PROJECT)).toBeCloseTo(10_000 + hs_clearfee!, 2);
});

test('who borrows uses up standard bonds, and what he pledges for them stays until he needs it no longer', async () => {
  const { stkholdqty, t0stkavl } = standard() as Record<string, number>;
  // 1500 at 78.04 per cent, of which nine tenths can be borrowed on
  expect([stkholdqty, t0stkavl]).toEqual([1170, 1053]);
  expect(await order('0R', '204001', 1060, 9)).toBe('标准券不足，最多可正回购1053张');
  const before = firm.cash(PROJECT);
  expect(await order('0R', '204001', 1000, 9)).toBe('');
  expect(standard()).toMatchObject({ t0stkavl: 53, orderfrozen_qty: 1000 });
  expect(await order('0p', PLEDGED, 500)).toBe('标准券已用于融资，最多可出库70张');
  firm.clock.advance(5000);
  expect(standard()).toMatchObject({ stkholdqty: 1170, bzq_rz_qty: 1000, t0stkavl: 53, orderfrozen_qty: 0 });
  expect(firm.cash(PROJECT) - before).toBeCloseTo(100_000 - Number(lastOrder()['hs_clearfee']), 2);

  expect(await order('0n', FREE, 500)).toBe('');
  expect(firm.holding(PROJECT, FREE)).toMatchObject({ stkholdqty: 500, t0stkavl: 0, impawn_qty: 500 });
  expect(standard()).toMatchObject({ stkholdqty: 1560 });
  expect(await order('3S', FREE, 10, 100)).toBe('可用数量不足');
  expect(await order('0p', PLEDGED, 500)).toBe('');
  expect(firm.holding(PROJECT, PLEDGED)).toMatchObject({ t0stkavl: 500, impawn_qty: 1000 });
  expect(standard()).toMatchObject({ stkholdqty: 1170 });
});

test('bonds of Beijing are traded, and pledged nowhere', async () => {
  const bond = { projectid: PROJECT, market: '9', stkcode: '821001', instrqty: 100, price: 120 };
  expect(await trader.order({ ...bond, bsflag: '3B' })).toBe('');
  firm.clock.advance(5000);
  expect(firm.holding(PROJECT, '821001')).toMatchObject({ stkholdqty: 100 });
  expect(await trader.order({ ...bond, bsflag: '0n' })).toBe('该市场不支持债券质押');
});

test('the counter lists the pledge pool as the holdings have it', async () => {
  const rows = (await trader.ask(PB_LBM.QUERY_AMOUNT_FROM_UF20, {
    ...{ businessid: 332628, projectid: PROJECT, request_num: 100, position_str: '', gw_param_list: [] },
  })) as TradeRow[];
  const pool = rows.filter((row) => row['exchange_type'] === '1');
  expect(
    pool.map(({ stock_code, store_amount, pre_in_amount, pre_out_amount }) => [
      ...[stock_code, store_amount, pre_in_amount, pre_out_amount],
    ]),
  ).toEqual([
    [FREE, '0', '500', '0'],
    [PLEDGED, '1500', '0', '500'],
  ]);
});
