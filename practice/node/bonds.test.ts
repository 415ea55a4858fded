/*
 * Plays through what a trader can do with bonds: lending and borrowing, pledging, putting back,
 * converting, and calculating a price. The tests share one firm, and orders are matched when a
 * test moves the firm's clock on, so nothing waits in real time. An order answers with an empty
 * text when it is taken and with the reason when it is refused. Holdings and cash carry over from
 * step to step, so the order of steps matters, above all in the test of standard bonds.
 */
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

/**
 * Pledges and their release are sent without a price, hence the default of 0.
 */
const order = (bsflag: string, stkcode: string, instrqty: number, price = 0) =>
  trader.order({ projectid: PROJECT, market: '1', stkcode, bsflag, instrqty, price });
/**
 * The holding under this code counts what the pledged bonds allow to be borrowed.
 */
const standard = () => firm.holding(PROJECT, STANDARD)!;
const lastOrder = () => firm.rowsOf('order', PROJECT).at(-1)!;

test('who lends waits until somebody pays what he asks, and gives 100 yuan for each unit', async () => {
  const before = firm.cash(PROJECT);
  expect(await order('0Q', '204001', 100, 5)).toBe('');
  firm.clock.advance(5000);
  // 100 units of 100 yuan make 10,000. Nobody pays 5 per cent, so the order stays unmatched.
  expect(lastOrder()).toMatchObject({ bsflag: '0Q', matchqty: 0, orderamt: 10_000 });
  expect(await order('0Q', '204001', 100, 1)).toBe('');
  firm.clock.advance(5000);
  const { matchamt, avg_matchprice, hs_clearfee } = lastOrder() as Record<string, number>;
  expect(matchamt).toBe(10_000);
  // The lender asked for 1 and gets the better rate of the market.
  expect(avg_matchprice).toBeGreaterThan(1.8);
  expect(before - firm.cash(PROJECT)).toBeCloseTo(10_000 + hs_clearfee!, 2);
});

test('who borrows uses up standard bonds, and what he pledges for them stays until he needs it no longer', async () => {
  // The quantity is cut to whole units: 1500 × 0.7804 is 1170.6 and counts as 1170, and nine
  // tenths of that are 1053.
  const { stkholdqty, t0stkavl } = standard() as Record<string, number>;
  // 1500 at 78.04 per cent, of which nine tenths can be borrowed on
  expect([stkholdqty, t0stkavl]).toEqual([1170, 1053]);
  expect(await order('0R', '204001', 1060, 9)).toBe('标准券不足，最多可正回购1053张');
  const before = firm.cash(PROJECT);
  expect(await order('0R', '204001', 1000, 9)).toBe('');
  // The order takes its 1000 off the 1053 at once, before it is matched, so a second order can't
  // use them again.
  expect(standard()).toMatchObject({ t0stkavl: 53, orderfrozen_qty: 1000 });
  // With 70 taken out, 1430 remain and count as 1115, nine tenths of which still cover the 1000
  // borrowed. With 80 taken out it would be 1108 and 997, too little.
  expect(await order('0p', PLEDGED, 500)).toBe('标准券已用于融资，最多可出库70张');
  // who asks for what he hasn't got doesn't hold none of it from then on
  expect([await order('0p', '175201', 10), firm.holding(PROJECT, '175201')]).toEqual(['可出库数量不足', undefined]);
  firm.clock.advance(5000);
  // Once matched, the 1000 move from frozen to borrowed; the holding itself doesn't shrink.
  expect(standard()).toMatchObject({ stkholdqty: 1170, bzq_rz_qty: 1000, t0stkavl: 53, orderfrozen_qty: 0 });
  expect(firm.cash(PROJECT) - before).toBeCloseTo(100_000 - Number(lastOrder()['hs_clearfee']), 2);

  expect(await order('0n', FREE, 500)).toBe('');
  expect(firm.holding(PROJECT, FREE)).toMatchObject({ stkholdqty: 500, t0stkavl: 0, impawn_qty: 500 });
  // The 500 bonds add 390 standard bonds to the 1170.
  expect(standard()).toMatchObject({ stkholdqty: 1560 });
  expect(await order('3S', FREE, 10, 100)).toBe('可用数量不足');
  // The same request failed above. Now the new pledge makes up for it: 1000 bonds left count as
  // 780, with the 390 that is 1170 again, and 1053 cover the 1000 borrowed.
  expect(await order('0p', PLEDGED, 500)).toBe('');
  expect(firm.holding(PROJECT, PLEDGED)).toMatchObject({ t0stkavl: 500, impawn_qty: 1000 });
  expect(standard()).toMatchObject({ stkholdqty: 1170 });
});

test('pledges make nobody richer, and come back whole where nothing is borrowed on them', async () => {
  // Read anew at each call, so that the two values come from before and after the release.
  const netAsset = () => firm.rowsOf('asset', 1013)[0]!['netasset'];
  const before = netAsset();
  const pledged = { projectid: 1013, market: '1', stkcode: '019592', instrqty: 1500, price: 0 };
  expect(await trader.order({ ...pledged, bsflag: '0p' })).toBe('');
  expect(netAsset()).toBe(before);
});

test('bonds of Beijing are traded, and pledged nowhere', async () => {
  const bond = { projectid: PROJECT, market: '9', stkcode: '821001', instrqty: 100, price: 120 };
  // The bonds are bought first, so the refusal to pledge them can't come from an empty holding.
  expect(await trader.order({ ...bond, bsflag: '3B' })).toBe('');
  firm.clock.advance(5000);
  expect(firm.holding(PROJECT, '821001')).toMatchObject({ stkholdqty: 100 });
  expect(await trader.order({ ...bond, bsflag: '0n' })).toBe('该市场不支持债券质押');
});

test('a bond that is put back can be had back until it is paid for', async () => {
  const own = { projectid: 1013, market: '1', stkcode: '175108', instrqty: 200 };
  // Puts 300 bonds straight into the account at the exchange, without an order or a payment.
  firm.practice.exchange.accounts.get(1013)!.hold(firm.practice.exchange.security(own), 300);
  const price = (await bondInfo(own.stkcode))['operationprice'];
  expect(await trader.order({ ...own, bsflag: '0H', price: 99 })).toBe(`回售价格不正确：应为${price}`);
  expect(await trader.order({ ...own, bsflag: '0H', price })).toBe('');
  // Bonds put back stay in the holding until they are paid for, but 200 of the 300 are no longer
  // available.
  expect(firm.holding(1013, own.stkcode)).toMatchObject({ stkholdqty: 300, t0stkavl: 100 });
  expect(await trader.order({ ...own, bsflag: '0H', price })).toBe('可用数量不足，最多可回售100张');
  expect(await trader.order({ ...own, bsflag: '9H', instrqty: 210 })).toBe('可撤销回售数量不足，最多200张');
  expect(await trader.order({ ...own, bsflag: '9H', instrqty: 150 })).toBe('');
  // 150 of the 200 come back to the 100 that were left.
  expect(firm.holding(1013, own.stkcode)).toMatchObject({ t0stkavl: 250 });
  expect(await trader.order({ ...own, stkcode: FREE.replace('208', '209'), bsflag: '0H', price })).toBe(
    '该债券不在回售期：175209',
  );
});

test('a convertible bond becomes shares under the code that stands for it, and a rest of money', async () => {
  const bond = { market: '1', stkcode: '110002' };
  firm.practice.exchange.accounts.get(1013)!.hold(firm.practice.exchange.security(bond), 100);
  const { changeprice } = await bondInfo('190002');
  const [known] = (await trader.ask(PB_LBM.QUERY_STOCK_INFO, { market: '1', stkcode: '190002' })) as TradeRow[];
  // The order goes under 190002, and frzstkid names the bond that it uses up.
  expect([changeprice, known!['frzstkid']]).toEqual(['12.85', '110002SS']);
  const before = firm.cash(1013);
  const order = { projectid: 1013, market: '1', stkcode: '190002', bsflag: '0G', instrqty: 100, price: changeprice };
  expect(await trader.order(order)).toBe('');
  expect(firm.holding(1013, '110002')).toMatchObject({ stkholdqty: 0 });
  // 100 bonds have a face value of 10,000 yuan. At 12.85 a share that makes 778 whole shares worth
  // 9,997.30, and the remaining 2.70 are paid in cash.
  expect(firm.holding(1013, '600001')).toMatchObject({ stkholdqty: 778, t0stkavl: 0, costprice: 12.85 });
  expect(firm.cash(1013) - before).toBeCloseTo(10_000 - 778 * 12.85, 2);
});

async function bondInfo(stkcode: string): Promise<TradeRow> {
  return ((await trader.ask(PB_LBM.QUERY_BOND_INFO, { market: '1', stkcode })) as TradeRow[])[0]!;
}

/**
 * The given parameters override a valid set, so a test names just what it changes. The yield is a
 * fraction: 0.028 means 2.8 per cent.
 */
const calculate = (params: TradeRow) =>
  trader.ask(PB_LBM.Calculate_The_FullPrice_Of_The_Bond, {
    ...{ stkid: '175208SS', settledate: '20240325', ytm: 0.028, ...params },
  });

test('a bond costs its face value where it yields its coupon, and on the way to the next one its interest besides', async () => {
  // 2.8 per cent, paid on 25 March for the next eight years
  expect(await calculate({})).toMatchObject([{ fullprice: '100', netprice: '100' }]);
  // eight payments and the face value at 3.5 per cent
  expect(await calculate({ ytm: 0.035 })).toMatchObject([{ fullprice: '95.1882', netprice: '95.1882' }]);
  const [later] = (await calculate({ settledate: '20240425' })) as TradeRow[];
  // From 25 March to 25 April are 31 days, so the interest between full and net price is 2.8 × 31
  // / 365, about 0.2378.
  expect(Number(later!['fullprice']) - Number(later!['netprice'])).toBeCloseTo((2.8 * 31) / 365, 4);
  // The full price grows by compound interest to about 100.2348, which leaves the net price
  // slightly below 100.
  expect(Number(later!['fullprice'])).toBeCloseTo(100 * 1.028 ** (31 / 365), 4);
});

// Each case spoils one parameter of a valid question. 20240230 has the right form but is no day of
// the calendar, and a yield of 3.5 would be 350 per cent.
test.each([
  [{ stkid: '600000SS' }, '债券不存在：600000SS'],
  [{ settledate: '2024-03-25' }, '结算日期须为YYYYMMDD格式的日期：2024-03-25'],
  [{ settledate: '20240230' }, '结算日期须为YYYYMMDD格式的日期：20240230'],
  [{ settledate: '20240104' }, '结算日期不能早于今天'],
  [{ settledate: '20330101' }, '结算日期须早于到期日20320323'],
  [{ ytm: '' }, '到期收益率须在-50%与100%之间：'],
  [{ ytm: 3.5 }, '到期收益率须在-50%与100%之间：3.5'],
])('the calculator refuses %o', async (params, errmsg) => {
  expect(await calculate(params)).toBe(errmsg);
});
