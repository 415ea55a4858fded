import { bsFlagConst, PBDicts as F, marketType, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { othersInstructions } from '../../workflow/common/others-instructions';
import { todayInstructions } from './today-instructions';
import { type TodayListHost, todayOrders } from './today-orders';

const host = {
  ...{ account: () => undefined, accounts: () => [], dict: () => '', uid: () => 7, source: {} as never, actions: [] },
  instruction: () => undefined,
  yuanFor: (market, isSale) => (market === marketType.ggt ? (isSale ? 0.9 : 0.95) : 1),
} satisfies TodayListHost;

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
