/*
 * Runs BondCalculator against a plain order, a fixed interest of 0.5 and a day that tests can
 * move, with `ask` giving the same two prices unless told otherwise. `open` builds all of it
 * afresh, so no calls or state carry over between tests. A typical test submits a yield, then
 * looks at the price, whether it can be taken and what the order was given.
 */
import { type Told, toDisposable } from '@ob/trade';
import { observable, observableRef, runInAction } from 'mobx';
import { expect, test, vi } from 'vitest';
import type { DeclaredOrder } from '../../order-entry/common/declared-order';
import { BondCalculator } from './bond-calculator';

const bond = { market: '0', stkcode: '148001', stkid: '148001SZ' };
const told = (row: object): Told => ({ errcode: 0, errmsg: '', data: [{ ...row }], more: [] });

/**
 * '0' makes the bond quoted net, '1' full, so one and the same market price is read as either of
 * the two.
 */
function open(netpriceflag = '0') {
  const form = { values: { price: '' } };
  const quote = { lastprice: 100.5 };
  const ask = vi.fn(async (_funcid: number, _params?: object) => told({ fullprice: 101.299, netprice: 100.719 }));
  // `stock` is observed by reference only, and `takePrice` not at all, so that it stays the bare
  // mock whose calls are read below.
  const order = observable(
    {
      ...{ stock: bond, stockKey: '0:148001', isBond: true, quote, quoteFault: '', isPriceLocked: false, business: {} },
      form,
      takePrice: vi.fn(),
    },
    { stock: observableRef, takePrice: false },
  ) as unknown as DeclaredOrder & { takePrice: ReturnType<typeof vi.fn> };
  const cache = { stock: () => bond, bond: () => ({ netpriceflag, nextbondintr: 0.5 }) } as never;
  // Held in an object because the calculator asks for the day again each time: changing
  // `day.today` moves its clock.
  const day = { today: '20270104' };
  const calculator = new BondCalculator(order, { ask, cache, today: () => day.today });
  return { day, order, ask, calculator, stop: toDisposable(() => calculator.dispose()) };
}

test('a yield in percent is asked as a fraction, and the form gets the price as its bond is quoted', async () => {
  for (const [flag, price] of [
    ['0', 100.719],
    ['1', 101.299],
  ] as const) {
    const { order, ask, calculator } = open(flag);
    calculator.form.set({ ytm: '3.5', priceType: '0' });
    await calculator.form.submit();
    // 3.5 percent goes out as 3.5 / 100 = 0.035, on the default day of settlement.
    expect(ask.mock.calls[0]![1]).toEqual({ stkid: '148001SZ', settledate: '20270104', ytm: 0.035 });
    calculator.take();
    // `priceType` is '0' in both rounds, so the net price is looked at each time; what the form
    // gets depends on the bond's flag alone.
    expect([calculator.price, order.takePrice.mock.calls]).toEqual([100.719, [[price]]]);
  }
});

test('a calculation that fails says why and leaves the price, which is old now', async () => {
  const { ask, calculator } = open();
  calculator.form.set({ ytm: '2.185' });
  await calculator.form.submit();
  // Queued after the first submit, so only the second one fails. The price reckoned for 2.185
  // remains, but is old since 3 stands in the form.
  ask.mockResolvedValueOnce({ errcode: -7, errmsg: '该债券缺少票息信息', data: [], more: [] });
  calculator.form.set({ ytm: '3' });
  await calculator.form.submit();
  expect([calculator.form.errorMsg, calculator.price, calculator.isOld]).toEqual([
    '未能计算：该债券缺少票息信息',
    100.719,
    true,
  ]);
});

test('the market has no price for who waits for that of a yield', async () => {
  const { order, calculator } = open();
  calculator.form.set({ ytm: '3.5' });
  // Not awaited yet, so take() meets a form that is still submitting. The market's 100.5 is shown
  // meanwhile and must not reach the order.
  const reckoning = calculator.form.submit();
  calculator.take();
  expect([calculator.price, calculator.canTake, order.takePrice.mock.calls]).toEqual([100.5, false, []]);
  await reckoning;
  calculator.take();
  expect(order.takePrice.mock.calls).toEqual([[100.719]]);
});

test('a price that is locked stays', () => {
  const { order, calculator } = open();
  runInAction(() => Object.assign(order, { isPriceLocked: true }));
  calculator.take();
  expect([calculator.canTake, order.takePrice.mock.calls]).toEqual([false, []]);
});

test('another bond has another price', async () => {
  const { order, calculator } = open();
  calculator.form.set({ ytm: '2' });
  await calculator.form.submit();
  // The new `stockKey` sets off the reaction that drops the reckoned price, and the market's shows
  // again.
  runInAction(() => Object.assign(order, { stock: { ...bond, stkcode: '148002' }, stockKey: '0:148002' }));
  expect([calculator.reckoned, calculator.price]).toEqual([undefined, 100.5]);
});

test('the next morning the price of the day before is old, and all are settled on the new day', async () => {
  const { day, order, ask, calculator } = open();
  calculator.form.set({ ytm: '2' });
  await calculator.form.submit();
  // The day is part of the question that a price was reckoned for, so a new one makes it old with
  // nothing else changed.
  day.today = '20270105';
  expect([calculator.isOld, calculator.canTake]).toEqual([true, false]);
  // Nobody chose the settlement day by hand, so submitting moves it on before asking.
  await calculator.form.submit();
  expect([calculator.isOld, ask.mock.lastCall?.[1]]).toMatchObject([false, { settledate: '20270105' }]);
  day.today = '20270106';
  // Here no submit is needed: a change of bond also replaces a settlement day that has passed.
  runInAction(() => Object.assign(order, { stock: { ...bond, stkcode: '148002' }, stockKey: '0:148002' }));
  expect(calculator.form.values.settledate).toBe('20270106');
});

test('until one is reckoned the market has the price, or who has typed one', () => {
  const { order, calculator } = open('1');
  // Quoted full, 100.5 less the interest of 0.5 is 100 net. A typed 101.25 then goes before the
  // market's price and gives 100.75.
  expect(calculator.prices).toEqual({ net: 100, full: 100.5 });
  runInAction(() => Object.assign(order, { form: { values: { price: '101.25' } } }));
  expect(calculator.prices).toEqual({ net: 100.75, full: 101.25 });
  // a quote from before an outage is no price of today
  runInAction(() => Object.assign(order, { form: { values: { price: '' } }, quoteFault: '行情中断' }));
  // Nothing is typed and the quote is at fault, so no price is left to start from.
  expect(calculator.prices).toBeUndefined();
});

test('what a bond costs is never taken for what its issuer pays', () => {
  const { order, calculator } = open();
  runInAction(() => Object.assign(order, { business: { ownPrice: () => '100' } }));
  calculator.take();
  expect([calculator.price, order.takePrice.mock.calls]).toEqual([100.5, []]);
});
