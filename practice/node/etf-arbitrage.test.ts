import { afterAll, beforeAll, expect, test } from 'vitest';
import { toDataset } from '../../base/core/common/dataset';
import { add, mul, round, sub } from '../../base/core/common/decimal';
import type { TradeRow } from '../../base/core/common/trade/row';
import { ETFIopv } from '../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { isArbitrageFund } from '../../base/etf/common/arbitrage-funds';
import { HALTED_FUND, WIDE_FUND } from '../common/funds';
import { openFirm } from './test-trader';

let firm: Awaited<ReturnType<typeof openFirm>>;
let user: Awaited<ReturnType<typeof firm.logIn>>;

beforeAll(async () => {
  firm = await openFirm();
  user = await firm.logIn('100001');
});
afterAll(() => firm.stop());

const wide = { market: '1', ofcode: WIDE_FUND, chaneltype: '0' };
const rowsOf = async (funcid: number, params: TradeRow) => {
  const rows = await user.ask(funcid, params);
  if (typeof rows === 'string') throw new Error(rows);
  return rows;
};
const profitOf = (ofcode: string) => firm.practice.etfArbitrage.profits.find((row) => row['ofcode'] === ofcode)!;

/** What the day's trades of the account cost. */
const fees = () => add(0, ...firm.rowsOf('match', 1001).map((row) => Number(row['fee'])));

test('a basket of 300 is bought, made into its ETF and sold for the profit that was told, less fees and changed prices', async () => {
  const list = (await rowsOf(PB_LBM.QUERY_ETF_DETAIL_INFO_SIMPLE, wide)).filter(({ stkcode }) => stkcode !== '159900');
  const quotes = await rowsOf(PB_LBM.QUERY_ETF_CONSTITUENT_QUOTATION, { ...wide, channeltype: '0' });
  expect([list.length, quotes.length]).toEqual([300, 300]);
  const shown = Number(profitOf(WIDE_FUND)['premium_profit']);
  const [before, spent] = [firm.cash(1001), fees()];
  const asks = new Map(quotes.map((row) => [`${row['market']}:${row['stkcode']}`, Number(row['saleprice1'])]));
  const { bid } = firm.practice.prices.quote(firm.practice.securities.get('1', WIDE_FUND)!);

  const fields = [
    'projectid',
    'combid',
    'pricemode',
    'price',
    'instrqty',
    'market',
    'stkcode',
    'bsflag',
    'ori_paramvalue',
  ];
  const told = JSON.stringify({ ETF: { etfcode: WIDE_FUND, profit_sno: String(profitOf(WIDE_FUND)['sno']) } });
  const lines = list.map(({ market, stkcode, amount }) => {
    const price = round(mul(asks.get(`${market}:${stkcode}`)!, 1.03), 2);
    return [1001, 0, '2', price, Number(amount), market, stkcode, '0B', told];
  });
  const asked = { instrtype: '2', instrsubtype: '1', instrstk: toDataset(fields, lines) };
  const { errcode, errmsg } = await user.line.callBinary(PB_LBM.INSTR_ORDER_MULTI, asked);
  expect([errcode, errmsg]).toEqual([0, '']);
  firm.clock.advance(20_000);
  const etf = { projectid: 1001, market: '1', stkcode: WIDE_FUND, instrqty: 1_000_000 };
  const held = Number(firm.holding(1001, WIDE_FUND)?.['stkholdqty'] ?? 0);
  expect(await user.order({ ...etf, bsflag: '01', price: 0, chaneltype: '0' })).toBe('');
  firm.clock.advance(1000);
  expect(firm.holding(1001, WIDE_FUND)?.['stkholdqty']).toBe(held + 1_000_000);
  expect(await user.order({ ...etf, bsflag: '0S', price: round(bid * 0.95, 3) })).toBe('');
  firm.clock.advance(20_000);
  expect(firm.holding(1001, WIDE_FUND)?.['stkholdqty'] ?? 0).toBe(held);

  // each fill against the price that the profit knew
  const changes = firm.rowsOf('match', 1001).flatMap(({ market, stkcode, bsflag, matchqty, matchprice }) => {
    if (bsflag === '0B') return mul(sub(asks.get(`${market}:${stkcode}`)!, Number(matchprice)), Number(matchqty));
    return bsflag === '0S' ? mul(sub(Number(matchprice), bid), Number(matchqty)) : [];
  });
  expect(round(sub(firm.cash(1001), before), 2)).toBe(round(add(shown, ...changes, -sub(fees(), spent)), 2));
});

test('what was bought today goes back to the issuer, what came from there today is sold, and neither the other way', async () => {
  const at = { projectid: 1001, market: '1', stkcode: HALTED_FUND };
  const order = (bsflag: string, qty: number) =>
    user.order({ ...at, bsflag, instrqty: qty, price: 0, pricemode: '4', chaneltype: '0' });
  expect(await order('0B', 400_000)).toBe('');
  firm.clock.advance(20_000);
  expect(await order('0S', 200_000)).toBe('可用数量不足');
  expect(await order('02', 200_000)).toBe('');
  firm.clock.advance(1000);
  const list = await rowsOf(PB_LBM.QUERY_ETF_DETAIL_INFO_SIMPLE, { ...wide, ofcode: HALTED_FUND });
  // three are suspended: money stands for them, and for what is left over
  expect(list.filter(({ replaceflag }) => replaceflag === '2')).toHaveLength(4);
  const asked = { businessid: 333647, projectid: 1001 };
  const named = { exchange_type: '1', stock_code: HALTED_FUND, channel_type: '0' };
  const gw_param_list = Object.entries(named).map(([paramname, paramvalue]) => ({ paramname, paramvalue }));
  const held = await rowsOf(PB_LBM.QUERY_AMOUNT_FROM_UF20, { ...asked, gw_param_list });
  const share = held.find(({ component_code }) => component_code === '600016')!;
  expect(Number(share['enable_sell'])).toBeGreaterThan(Number(share['enable_amount']));
  expect(await order('02', 200_000)).toBe('');
  firm.clock.advance(1000);
});

test('says which ETFs there are to gain from, and which shares are abroad', async () => {
  const funds = await rowsOf(PB_LBM.SECURITIESINFO_ETFFUND_QUERY, {});
  const since = String(firm.practice.exchange.moment().date);
  const wanted = funds.filter((row) => isArbitrageFund(row, { since, tradeStateOf: () => '0' }));
  const abroad = wanted.find(({ etftype }) => etftype === '2')!;
  expect([wanted.length > 1000, abroad['ext_etftype']]).toEqual([true, '1']);
  const shares = await rowsOf(PB_LBM.QUERY_ETF_CONSTITUENT_QUOTATION, { ...abroad, channeltype: '0' });
  expect(shares.map(({ market }) => market)).toEqual(Array(30).fill('8'));
});

test('tells the profits of an organisation to who follows its menu', async () => {
  const { line } = user;
  const heard = (topic: string) =>
    line.next(({ topic: kind, data }) => kind === 'qxpb.pub' && Object(data).topic === topic) as Promise<{
      data: { data: TradeRow[] };
    }>;
  const follow = { action: 'A', orgid: '1001', menuid: 99000030 };
  expect(await user.ask(PB_LBM.SUBSCRIBE_MENU, { ...follow, orgid: '2001' })).toBe('机构编号不正确(orgid)：2001');
  expect(await user.ask(PB_LBM.SUBSCRIBE_MENU, follow)).toEqual([]);
  const [profits, values] = [heard('etf.arbitrage'), heard(ETFIopv)];
  line.send(JSON.stringify({ topic: 'qxpb.sub', data: { topic: 'etf.gid.1001' } }));
  const own = (rows: TradeRow[]) => rows.find((row) => (row['etfcode0'] ?? row['stkcode']) === WIDE_FUND)!;
  const [profit, value] = [own((await profits).data.data), own((await values).data.data)];
  expect(profit).toEqual({ orgid: '1001', ...profitOf(WIDE_FUND) });
  expect(value['etf_iopv']).toBe(profit['diopv']);
});

test.each<[string, number, TradeRow]>([
  ['申赎通道不正确(channeltype)：7', PB_LBM.QUERY_ETF_CONSTITUENT_QUOTATION, { ...wide, channeltype: '7' }],
  ['ETF不存在(ofcode)：600000', PB_LBM.QUERY_ETF_CONSTITUENT_QUOTATION, { ...wide, ofcode: '600000' }],
  ['用户编号不正确(userid)', PB_LBM.ETF_MATCH_SUMMARY, { userid: 1 }],
  ['每页条数应为1至300(page_size)', PB_LBM.QUERY_ATP_HOLD, { businessid: '400606', page_size: 900 }],
])('refuses by the name of the field: %s', async (errmsg, funcid, params) => {
  const account = { fundacct: '8810080001', pathtype: 'a' };
  expect(await user.ask(funcid, { ...account, ...params })).toBe(errmsg);
});

test('an order names a profit that was told', async () => {
  const order = (ETF: TradeRow) =>
    user.order({
      ...{ projectid: 1001, market: '1', stkcode: '600001', bsflag: '0B', instrqty: 100, pricemode: '4', price: 0 },
      ori_paramvalue: JSON.stringify({ ETF }),
    });
  expect(await order({ etfcode: '600000', profit_sno: '' })).toBe('ETF不存在(etfcode)：600000');
  expect(await order({ etfcode: WIDE_FUND, profit_sno: '999999999999' })).toBe(
    '套利利润编号不正确(profit_sno)：999999999999',
  );
});
