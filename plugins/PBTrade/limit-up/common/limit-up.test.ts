/*
 * Tests what the limit-up lists show, without drawing them: the words for a condition, the cells
 * of a strategy, the progress that `LimitUpMonitor` keeps, and the paging and codes of the ATP
 * counter. Cells are read by calling the list's `values` directly, and time moves by a
 * `ManualClock`, so no test waits for the three seconds between two looks.
 */
import { atpLooks, atpPages, ManualClock, type RowHost, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { canStop, limitUpStrategies } from './limit-up-list';
import { LimitUpMonitor } from './limit-up-monitor';
import { conditionText } from './limit-up-strategy';

const host = {
  account: () => ({ fundname: '一号', projectname: '普通' }),
  accounts: () => [],
  // Knows a single code. Others give '', which is why the status 77 further down is expected as
  // the bare code.
  dict: (name: string, code: string) => (name === '203600' && code === '1' ? '买入' : ''),
} as unknown as RowHost;
const list = limitUpStrategies({
  ...{ ...host, cache: { stock: () => undefined } as never, source: { open: () => ({ dispose() {} }) } },
  // Progress exists for strategy 7 alone, so a row without that number shows what is unknown.
  progressOf: (sno) => (sno === 7 ? { pendingqty: 0, matchqty: 1200, avgmatchprice: 10.5 } : undefined),
  operation: () => undefined,
});
/**
 * Reads the cells in the order asked for. A field without a text of its own would throw here, and
 * so fail the test.
 */
const shown = (row: TradeRow, ...fields: string[]) => fields.map((field) => list.values[field]!(row));

test.each([
  [{ conditionType: '1', lastPriceConditionValue: 8 }, '最新价大于等于8%'],
  [{ conditionType: '2' }, '触涨停'],
  [{ conditionType: '3', limitUpConditionType: '1', limitUpConditionValue: 500 }, '触涨停且压单金额小于等于500元'],
  [{ conditionType: '3', limitUpConditionType: '2', limitUpConditionValue: 3 }, '触涨停且压单数量小于等于3万手'],
])('%o reads "%s"', (wish, text) => {
  expect(conditionText(wish)).toBe(text);
});

test('a strategy tells its money or its part of it, and how far it has got, which is nothing known before', () => {
  // The waiting quantity is 0 in the progress and expected as '-', whereas 1200 traded is told.
  const money = { strategy_sno: 7, amt: 987.6, qty: 3000, strategy_desc: '{"amtType":"1"}' };
  expect(shown(money, 'amt', 'qty', 'pendingqty', 'matchqty', 'avgmatchprice')).toEqual([
    ...['987.60元', '3,000', '-', '1,200', '10.5000'],
  ]);
  // By ratio the 3000 in `qty` must not be shown, since the strategy was sized by its 30 per cent.
  expect(shown({ avl_percent: 30, qty: 3000, strategy_desc: '{"amtType":"2"}' }, 'amt', 'qty', 'matchqty')).toEqual([
    ...['30.00%', '-', '-'],
  ]);
  expect(['1', '3', '4', '5'].map((strategy_status) => canStop({ strategy_status }))).toEqual([
    false,
    true,
    true,
    false,
  ]);
});

test('progress that can’t be asked for any more stays, and says that it may be old', async () => {
  const clock = new ManualClock();
  // The second answer fails and brings no rows. If these were taken over, the 100 would be lost.
  const answers = [
    { errcode: 0, data: [{ strategy_sno: 7, matchqty: 100 }] },
    { errcode: -1, data: [] },
  ];
  const monitor = new LimitUpMonitor({ clock, ask: async () => ({ errmsg: '', ...answers.shift()! }) as never });
  const told: unknown[] = [];
  monitor.onChange(() => told.push([monitor.progressOf(7)?.matchqty, monitor.note !== '']));
  const following = monitor.follow();
  // Lets the first answer come in before the clock moves. While one is still awaited the monitor
  // skips a look, and the second answer would never be asked for.
  await Promise.resolve().then();
  clock.advance(3000);
  await Promise.resolve().then();
  following.dispose();
  // Listeners are told of the failure too: the quantity is still 100, but now there is a note.
  expect(told).toEqual([
    [100, false],
    [100, true],
  ]);
});

test('the counter is asked for a hundred rows after the other, and its codes are read', async () => {
  const asked: unknown[] = [];
  const ask = async (_funcid: number, { position_str, ...params }: TradeRow) => {
    asked.push([position_str, params['stkcode']]);
    // With 250 rows in all, the page from 200 has min(100, 250 - 200) = 50.
    const left = Math.min(100, 250 - Number(position_str));
    return { errcode: 0, errmsg: '', data: Array.from({ length: left }, () => ({ total_num: 250 })) };
  };
  const pages = atpPages('matches', { projectid: 1, fundacct: '88', market: '', stkcode: '600000' }, ask);
  const first = await pages();
  // Each call takes the `next` of the page before. The third page reaches 200 + 50 = 250, so
  // nothing follows it.
  const third = await pages((await pages(first.next)).next);
  expect(asked).toEqual(['0', '100', '200'].map((from) => [from, '600000']));
  expect([first.total, third.rows.length, third.next]).toEqual([250, 50, undefined]);
  const { values } = atpLooks('orders', host);
  const order = { transact_time: 93000123, side: '1', ord_status: '77', order_qty: 30_000, cum_qty: 100 };
  expect(['O_s', 'M_s', 'e_s', 'j/d'].map((field) => values[field]?.(order))).toEqual([
    ...['09:30:00.123', '买入', '77', 1],
  ]);
});
