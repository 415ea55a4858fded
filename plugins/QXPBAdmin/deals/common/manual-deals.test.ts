/*
 * Checks the rules for completing orders by hand: which orders may be dealt or confirmed, how
 * quantities move between single ones and units, what the forms propose and what is sent back.
 * Many tests spread a small change over one shared order, so each case shows just the field that
 * matters.
 */
import { expect, test } from 'vitest';
import {
  canConfirm,
  canDeal,
  changedSince,
  confirmParams,
  dealParams,
  getTableQueryData,
  manualConfirmForm,
  manualDealForm,
  shownOrders,
  unitFor,
} from './manual-deals';

/**
 * Has 1000 - 600 - 0 = 400 open. Expectations below count from this, so another quantity here
 * shifts them.
 */
const order = {
  ordersno: 7,
  orderqty: 1000,
  matchqty: 600,
  cancelqty: 0,
  bsflag: '0B',
  orderstatus: '7',
  orderprice: '9.5',
};
const single = { exchunit: 1, suffix: '股' };

test.each([
  ['something open', {}, true],
  ['nothing open', { cancelqty: 400 }, false],
  ['no trades of its kind', { bsflag: '0Z' }, false],
])('an order with %s', (_name, more, isOpen) => expect(canDeal({ ...order, ...more })).toBe(isOpen));

test('nothing is done without an order, and a number is given once', () => {
  expect([canDeal(undefined), canConfirm(undefined), canConfirm(order), canConfirm({ orderlocalid: '1' })]).toEqual([
    ...[false, false, true, false],
  ]);
});

// Open are 1000 - 700 = 300, shown as 30 units of 10; 30 x 10 gives 300 again. The order passed to
// dealParams has no date, so today's is sent.
test('quantities are divided once to be shown, and multiplied once to be sent', () => {
  const unit = { exchunit: 10, suffix: '手' };
  const { initial, filled } = manualDealForm({ ...order, matchqty: 700 }, unit);
  expect([initial['matchqty'], filled[0]!.ctrlstyles!['suffixmsg']]).toEqual([30, 'x10手']);
  expect(dealParams({ matchqty: initial['matchqty'] }, unit, {}, '20260612')).toEqual({
    matchqty: 300,
    matchdate: '20260612',
  });
  expect(manualDealForm(order, single).initial['matchqty']).toBe(400);
});

// The order's date comes as a number and goes out as text.
test('a deal that is entered past midnight is one of its order’s day', () => {
  expect(dealParams({}, single, { orderdate: 20260611 }, '20260612')['matchdate']).toBe('20260611');
});

// The form shows 700 as '70' and the price to three decimals, so sending the form's own values
// would alter the order. confirmParams lays the order's values over both and keeps the number that
// was filled in.
test('an order that is confirmed goes back with its own quantity and price, however it was shown', () => {
  const traded = { ...order, matchqty: 700, orderprice: '1.2345' };
  const { initial } = manualConfirmForm(traded, { exchunit: 10, suffix: '手' });
  expect(initial['matchqty']).toBe('70');
  expect(confirmParams({ ...initial, orderlocalid: 'L1' }, traded)).toMatchObject({
    ...{ ordersno: 7, matchqty: 700, orderprice: '1.2345', orderlocalid: 'L1' },
  });
});

// In the last case only types differ: quantities are compared as text, and the price isn't
// compared at all.
test.each([
  ['more was matched', { matchqty: 800 }, '成交数量由600变为800'],
  ['it has a number now', { orderlocalid: 'L1' }, '本地报单编号由空变为L1'],
  ['it is as it was', { orderprice: 9.5, matchqty: '600' }, ''],
])('what became of an order while a form was filled in: %s', (_name, more, told) => {
  const said = changedSince(order, { ...order, ...more });
  // Any text includes '', so the second half is needed: a message has to exist exactly when one is
  // expected.
  expect(said.includes(told) && Boolean(said) === Boolean(told)).toBe(true);
  expect(changedSince(order, undefined)).not.toBe('');
});

// 1005 - 600 leaves 405 open, which is no multiple of 10, so the unit falls back to 1. With 1000,
// both the 400 open and the 600 matched divide evenly.
test('what is open and no whole number of units is counted in single ones', () => {
  const unit = { exchunit: 10, suffix: '张' };
  const exchunitOf = (orderqty: number) => unitFor({ ...order, orderqty }, unit).exchunit;
  expect([exchunitOf(1000), exchunitOf(1005)]).toEqual([10, 1]);
});

test('of an order that is partly cancelled no more is proposed than is open', () => {
  expect(manualDealForm({ ...order, cancelqty: 100 }, single).initial['matchqty']).toBe(300);
});

test('of an order that is all matched only the record is entered', () => {
  const { initial, filled } = manualDealForm({ ...order, orderstatus: '8' }, single);
  const isOpen = (name: string) => filled.find(({ paramname }) => paramname === name)!.ctrlstyles!.enabled;
  expect([initial['matchtype'], isOpen('matchqty'), isOpen('matchprice'), isOpen('business_id')]).toEqual([
    ...['G', false, false, true],
  ]);
});

// An empty filter value falls back to the parameter's default, '0' for ordersno.
test('what is asked for besides wins over the filter', () => {
  const filter = { type: 'fundid', value: '501,502' };
  expect(getTableQueryData(filter)).toMatchObject({ fundid: '501,502', instrstatus: '12356ab', ordersno: '0' });
  expect(getTableQueryData(filter, { fundid: '7' })['fundid']).toBe('7');
  expect(getTableQueryData({ type: 'fundid', value: '_' })['fundid']).toBe('_');
  expect(getTableQueryData({ type: 'ordersno', value: '' })['ordersno']).toBe('0');
});

// '8' goes with hideDealed, '5' and '6' with hideCanceled; '9' stays because neither option covers
// it.
test('each kind of order that is over is hidden by itself', () => {
  const rows = ['2', '5', '6', '8', '9'].map((orderstatus) => ({ orderstatus }));
  const left = shownOrders(rows, new Set(['hideDealed', 'hideCanceled']));
  expect(left.map(({ orderstatus }) => orderstatus)).toEqual(['2', '9']);
});
