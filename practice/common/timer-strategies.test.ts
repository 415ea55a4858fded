/*
 * Drives the daily lending strategies on a hand-moved clock against a real exchange with seeded
 * accounts. The first test follows an order that its user confirms, over three days; the second
 * follows orders that go out unasked, one placed and one refused.
 */
import { expect, test } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import type { TradeRow } from '../../base/core/common/trade/row';
import { Exchange } from './exchange/exchange';
import { Prices } from './prices';
import { Securities } from './securities';
import { seedProjects } from './seed-projects';
import { TimerStrategies } from './timer-strategies';
import { FirmWorkflows } from './workflows';

/**
 * Ten in the morning, local time, so the trigger at 15:05:00 is still ahead on the first day.
 */
const START = new Date(2024, 0, 5, 10).getTime();
const HOUR = 3_600_000;
const user = { uid: 1, name: '测试' };
const wanted = {
  ...{ projectid: 1001, market: '1', stkcode: '204001', bsflag: '0Q', pricetype: '2', subpricetype: '', price: 1.5 },
  ...{ amttype: '1', amt: 0.5, trigger_time: 150_500, popup_confirm: '1', param_value: '', transferoperid: 0 },
  ...{ algo_strategy_id: '', algo_param_value: '' },
};

/**
 * Gives a fresh set for each test, as strategies, orders and accounts keep their state between
 * calls.
 */
function open() {
  // the market stands still meanwhile
  const [clock, calm] = [new ManualClock(START), new ManualClock(START)];
  const [securities, projects] = [new Securities(START), seedProjects().slice(0, 12)];
  const host = { clock: calm, securities, projects, prices: new Prices(calm), random: () => 0.9, publish() {} };
  const exchange = new Exchange({ ...host, workflows: new FirmWorkflows(projects) });
  const told: TradeRow[] = [];
  const strategies = new TimerStrategies({ clock, securities, exchange, tell: (_, order) => told.push(order) });
  return { clock, strategies, told, placed: () => [...exchange.instrs.values()], money: exchange.accounts.get(1001)! };
}

test('a strategy goes off once a day at its time, and its order goes out once, as its user says', () => {
  const { clock, strategies, told, placed, money } = open();
  // The first row is sound and the second has a ratio above 1. That nothing is kept afterwards
  // shows that a single fault refuses the whole list.
  expect(strategies.start([wanted, { ...wanted, projectid: 1002, amt: 1.5 }], user)).toContain('资金比例');
  expect(strategies.strategiesOf(user)).toEqual([]);
  expect(strategies.start([wanted], user)).toBe('');
  expect(strategies.start([wanted], { uid: 2, name: '别人' })).toBe('该资产单元已有启用中的逆回购策略（测试）');
  // It is now 15:00, five minutes before the trigger; the next hour takes it past.
  clock.advance(5 * HOUR);
  expect(told).toEqual([]);
  clock.advance(HOUR);
  expect(told).toMatchObject([{ logsno: 1, logtime: 150_500_000, amt: money.available / 2, strategy_status: '1' }]);

  const confirm = (by = user) => strategies.confirm(1, { price: 2, amt: 100_000 }, by);
  expect(confirm({ uid: 2, name: '别人' })).toBe('逆回购委托不存在');
  // The first confirmation sends the order, the second finds it ordered already. The amount of
  // 100,000 becomes 1000 pieces of 100 each.
  expect([confirm(), confirm()]).toEqual(['', '该笔逆回购已下单，不能重复下单']);
  expect(placed()).toMatchObject([{ instrqty: 1000, instrprice: 2, instrsource: 'U', directoperid: 1 }]);

  clock.advance(24 * HOUR);
  expect(strategies.ordersOf(user)).toMatchObject([{ logsno: 2, strategy_status: '1' }]);
  expect(strategies.stop([Number(strategies.strategiesOf(user)[0]!['strategy_sno'])], user)).toBe('');
  // The order of the day before no longer shows, and the stopped strategy has made no new one.
  clock.advance(24 * HOUR);
  expect(strategies.ordersOf(user)).toEqual([]);
});

test('without a question the order follows the market, but not below what its owner wants', () => {
  const { clock, strategies, placed, told } = open();
  // The protection of 9 lies above the market here, so the expected price of 9 proves that it
  // wins.
  const param_value = '{"buy_back_param_value":{"price_protect":"9"}}';
  const own = {
    ...wanted,
    popup_confirm: '0',
    pricetype: '3',
    subpricetype: 'M',
    amttype: '0',
    amt: 50_000,
    param_value,
  };
  expect(strategies.start([own, { ...own, projectid: 1006 }], user)).toBe('');
  clock.advance(6 * HOUR);
  expect(placed()).toMatchObject([{ projectid: 1001, instrqty: 500, instrprice: 9 }]);
  expect(strategies.ordersOf(user)).toMatchObject([
    { strategy_status: '2' },
    { strategy_status: '5', remark: '资产单元未激活' },
  ]);
  // The order that went out is not told; just the failed one is.
  expect(told).toMatchObject([{ projectid: 1006, strategy_status: '5' }]);
});
