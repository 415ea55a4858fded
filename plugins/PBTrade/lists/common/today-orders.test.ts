import { bsFlagConst, PBDicts as F, type ListDescription, marketType, type TradeRow, viewOf } from '@ob/trade';
import { expect, test } from 'vitest';
import { kindsInOrder } from '../../workflow/common/approval-kinds';
import { approvalList } from '../../workflow/common/approval-lists';
import { othersInstructions } from '../../workflow/common/others-instructions';
import { todayInstructions } from './today-instructions';
import { type TodayListHost, todayOrders } from './today-orders';

const host = {
  ...{ account: () => undefined, accounts: () => [], dict: () => '', uid: () => 7, source: {} as never, actions: [] },
  instruction: () => undefined,
  yuanFor: (market, isSale) => (market === marketType.ggt ? (isSale ? 0.9 : 0.95) : 1),
} satisfies TodayListHost;

const unrated = { ...host, yuanFor: (market: string) => (market === marketType.ggt ? 0 : 1) };

test.each([
  ['orders', todayOrders(unrated)],
  ['instructions', todayInstructions(unrated)],
  ["others' instructions", othersInstructions(unrated, () => 'waiting', 'waiting')],
  ['instructions to approve', approvalList(unrated, () => 'waiting', 'waiting', 'st')],
])('%s: no sum leaves out Hong Kong before the day’s rate is there', (_what, list) => {
  const row = (market: string): TradeRow => ({
    ...{ market, bsflag: bsFlagConst.ZQMR, [F.FN_ORDERAMT]: 1000, [F.FN_INSTRAMT]: 1000 },
  });
  const { awaited = '' } = list.totals!.find(({ colour }) => colour === 'up')!;
  const isKept = (...markets: string[]) => markets.some((market) => Boolean(list.sums![awaited]!(row(market))));
  expect([isKept(marketType.sh), isKept(marketType.sh, marketType.ggt)]).toEqual([false, true]);
});

test.each([
  ['orders', todayOrders(host)],
  ['instructions', todayInstructions(host)],
  ["others' instructions", othersInstructions(host, () => 'waiting', 'waiting')],
])('%s: what was bought and sold in Hong Kong counts in yuan', (_what, { sums }) => {
  const row = (market: string, bsflag: string): TradeRow => ({
    ...{ market, bsflag, [F.FN_ORDERAMT]: 1000, [F.FN_INSTRAMT]: 1000 },
  });
  const { sh, ggt } = marketType;
  const { ZQMR, ZQMC } = bsFlagConst;
  const rows = [row(sh, ZQMR), row(ggt, ZQMR), row(sh, ZQMC), row(ggt, ZQMC)];
  const total = (name: string) => rows.reduce((sum, one) => sum + Number(sums![name]!(one)), 0);
  expect([total('buyMoney'), total('saleMoney')]).toEqual([1950, 1900]);
});

test.each([
  ['an agreed repo', { market: '1', bsflag: '0b' }, ['2.560%', '2.560%']],
  ['a loan of bonds', { market: '0', bsflag: 'DA' }, ['2.560%', '2.560%']],
  ['a share', { market: '1', bsflag: '0B' }, [0.0256, 0.0256]],
])('the price of %s reads as its trade has it', (_, record, told) => {
  const row = { ...record, [F.FN_INSTRPRICE]: 0.0256, [F.FN_ORDERPRICE]: 0.0256 };
  const read = (list: ListDescription, field: string) => viewOf(list)(row)[field];
  expect([read(todayInstructions(host), F.FN_INSTRPRICE), read(todayOrders(host), F.FN_ORDERPRICE_S)]).toEqual(told);
});

test.each([
  ['to carry out', othersInstructions(host, () => 'waiting', 'waiting'), 'saleQty'],
  ['to approve', approvalList(host, () => 'waiting', 'waiting', 'st'), '总卖出数量'],
])('instructions %s: money that is paid back is an amount, and no number of shares sold', (_what, list, sum) => {
  const row = { market: '1', bsflag: bsFlagConst.XJHK, [F.FN_INSTRQTY]: 500_000, [F.FN_INSTRAMT]: 0 };
  const view = viewOf(list)(row);
  expect([view[F.FN_INSTRAMT], view[F.FN_INSTRQTY], list.sums![sum]!(row)]).toEqual([500_000, '', 0]);
  expect(list.sums![sum]!({ ...row, bsflag: bsFlagConst.ZQMC })).toBe(500_000);
});

test('approvers tell a cancel from an order in each of their lists, and opening futures from closing them', () => {
  const cancel = { market: 'F', bsflag: '1X', [F.FN_EX_CURRENT_INSTROPERTYPE]: '3' };
  const lists = kindsInOrder.map((kind) => approvalList(host, () => 'waiting', 'waiting', kind));
  const told = lists.map((list) => viewOf(list)(cancel)[F.FN_EX_CURRENT_INSTROPERTYPE_S]);
  expect(told).toEqual(kindsInOrder.map(() => '撤单'));
  const futures = lists[kindsInOrder.indexOf('ft')]!;
  const shown = futures.columns.map(({ title }) => viewOf(futures)(cancel)[title]);
  expect(shown).toEqual(expect.arrayContaining(['买入', '平仓']));
});
