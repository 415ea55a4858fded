/*
 * Drives an order form's model from outside: form values, quotes, clicks, keys and answers go in,
 * and the rows handed to a mocked send, the values of the form and its messages are checked. A
 * test calls open, which builds the model around a fake host and starts its watching, and then
 * speaks to it through tell and fail, which the host's quote watch sets. The fake cache and
 * account list read module variables that MobX can't observe, so a test changes such a variable
 * first and then fires the emitter that belongs to it. Time stands still until the manual clock is
 * advanced, which decides whether a second press counts as a bounce.
 */
import type { CachedQuote } from '@ob/trade';
import {
  Asset,
  BookClicks,
  Emitter,
  fundMode,
  ManualClock,
  onPressLeft,
  opTypeConst,
  PriceMode,
  PriceType,
  type Security,
  storeEvent,
  toDisposable,
  userPostsOf,
} from '@ob/trade';
import { autorun, observable, runInAction } from 'mobx';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { bondRepo } from '../../bonds/common/bond-repo';
import { optionExercise } from '../../options/common/option-exercise';
import { optionTrade } from '../../options/common/option-trade';
import { testBonds } from '../../rules/common/bond.testing';
import { CreditAccount } from '../../rules/common/credit.testing';
import type { AlgoSelection } from '../../rules/common/order-form';
import { createOrderRules } from '../../rules/common/registry';
import type { RowOutcome } from './contracts';
import { collateral, margin } from './credit-orders';
import { hongKong } from './hong-kong-orders';
import { aShares, type OrderBusiness, starFixedPrice, starMarket } from './order-business';
import { OrderModel } from './order-model';
import type { OrderHost } from './order-price';
import { placement } from './placement-orders';
import { fillIn, quickTab } from './quick-orders';

const { LIMIT_PRICE, MARKET_PRICE, FOLLOW_PRICE } = PriceMode;
/**
 * What securityOf returns is spread last, so it wins over the name and the precision given here.
 */
const named = (over: Partial<Security>) => ({ name: '某证券', precision: 2, ...securityOf(over) });
const bank = named({});
const other = named({ stkcode: '600001' });
const star = named({ stkcode: '688001', buyunit: 1, minbuyqty: 200, isSTI: () => true });
const shenzhen = named({ market: '0', stkcode: '000001' });
const repo = named({ stkcode: '204001', stktype: 'G', buyunit: 10, minbuyqty: 10 });
const beijing = named({ market: '9', stkcode: '830001' });
const connected = named({ market: '8', stkcode: '00003' });
/**
 * The extra field goes in through a spread because TypeScript doesn't check spread members for
 * excess properties. It is text, as the form shows it later with two decimals.
 */
const allotted = named({ stkcode: '764010', stktype: 'Z', buyunit: 10, minbuyqty: 10, ...{ fixprice: '100' } });
/**
 * Both the search of the host and the cache's lookup by market and code read this list, so a
 * security that isn't in it can't be found by its code.
 */
const securities = [allotted, bank, other, star, shenzhen, repo, beijing, connected];

/**
 * A million for each account is enough for the ordinary orders here, which come to a few thousand,
 * and too little for the 200000 shares at 10 that one test asks about.
 */
class Account extends Asset {
  readonly detail = { t1insassetavl: 1_000_000 };
}
const account = (projectid: number) => ({ asset: new Account({ projectid, busiflag: '0', fundacctstatus: '0' }) });
/**
 * The defaults put the last price at 10 between a bid of 9.99 and an ask of 10.01, with limits of
 * 9 and 11, so a test can tell by the price alone which of them was taken. What is passed in over
 * comes last and wins.
 */
const quoteOf = ({ market, stkcode }: Security, over: Partial<CachedQuote> = {}): CachedQuote => ({
  ...{ market, stkcode, lastprice: 10, closeprice: 10, maxrisevalue: 11, maxdownvalue: 9 },
  ...{ buyprice1: 9.99, saleprice1: 10.01, ...over },
});

let clock: ManualClock;
/**
 * Belongs to the watch that was begun last. Where a test opens two models, a quote told after the
 * second has begun to watch no longer reaches the first.
 */
let tell: (quote: CachedQuote) => void;
let fail: (fault: string) => void;
let accounts: ReturnType<typeof account>[];
/**
 * Not renewed before each test, unlike the accounts: a test that fills it has to empty it again,
 * or the next ones would rebalance against its holding.
 */
let held: { stkholdqty: number; t0stkavl?: number }[] = [];
let lent = 0;
const news = new Emitter<string>();
/**
 * The list of accounts is a plain variable, so this has to be fired after it is replaced; without
 * it the model would go on with what it reckoned for the old accounts.
 */
const ticked = new Emitter<void>();
const untick = vi.fn();
const send = vi.fn<OrderHost['send']>();

/**
 * Settings are read from and written to the very object that is passed in. An algorithm may be an
 * observable that the test changes later, while the model is running.
 */
function open(
  business: OrderBusiness = aShares,
  settings: Record<string, unknown> = {},
  algorithm?: AlgoSelection,
): OrderModel {
  const cache = {
    stock: (market: string, code: string) => securities.find((one) => one.market === market && one.stkcode === code),
    asset: (id: unknown) => accounts.find(({ asset }) => asset.projectid === id)?.asset,
    // Neither this nor holdingsOf looks at the account it is asked about, so whatever is in held
    // is held by every ticked account alike.
    holding: () => held[0],
    bond: () => undefined,
    // With no quote in the cache, market prices come in through tell alone, and a test can look at
    // the form before the first one has arrived.
    quote: () => undefined,
    getCreditCashPublicByMarketCode: () => ({ enable_qty: lent }),
    isRegistration: () => true,
    isContinuousAuction: () => true,
    ...{ placedInstrs: () => [], holdingsOf: () => held },
    // One emitter carries the events of the whole cache by name, and a listener is called just for
    // the name it asked for.
    on: (event: string, listener: () => void) => news.event((told) => told === event && listener()),
  } as unknown as OrderHost['cache'];
  const model = new OrderModel(business, {
    ...{ clock, cache, send, search: () => securities, algorithm },
    rules: createOrderRules({
      cache,
      requests: {} as never,
      userId: () => 7,
      isTrader: () => false,
      clock,
      adapter: {} as never,
      posts: () => userPostsOf('im'),
    }),
    accounts: {
      // A getter, so that an array assigned after the model was built is the one it reads. A plain
      // property would hold on to the first list.
      get accounts() {
        return accounts;
      },
      onChange: ticked.event,
      untick,
    },
    // The security is ignored and the returned disposer does nothing, so tell can also deliver a
    // quote of a security that is no longer chosen. Tests use this for quotes that were still on
    // their way.
    watchQuote(_stock, onQuote, onFault) {
      [tell, fail] = [onQuote, onFault];
      return toDisposable(() => {});
    },
    settings: { get: (key) => settings[key], set: (key, value) => (settings[key] = value) },
  });
  // Watching begins before any test touches the form, since tell and fail have no value until the
  // host's watchQuote has been called.
  model.watch();
  return model;
}
/**
 * These three change together: a typed or clicked price also has to end a following mode, or the
 * next quote would overwrite it.
 */
const priced = (model: OrderModel) => {
  const { priceMode, priceType, price } = model.form.values;
  return [priceMode, priceType, price];
};
/**
 * One outcome with an empty row, however many rows were sent. It serves tests that count sends;
 * those that look at what becomes of single accounts build outcomes with their own rows.
 */
const done = (): readonly RowOutcome[] => [{ row: {}, state: 'done', reason: '' }];

beforeEach(() => {
  clock = new ManualClock(1_000_000);
  accounts = [account(1), account(2)];
  // The reset drops the recorded calls as well as any implementation a test has left behind, so
  // the default answer has to be given again each time.
  send.mockReset().mockImplementation(async () => done());
  // After the reset it does nothing, so accounts stay ticked after an order unless a test supplies
  // an implementation that takes them out of the list.
  untick.mockReset();
});

test('what is allotted is paid for at its own price, by the account that the form names, whichever are ticked', async () => {
  const model = open(placement);
  // No quote is told in this test: the price of 100.00 comes from the security's own fixprice, and
  // 10 at 100 make the 1000 expected below.
  model.form.set({ stock: allotted, num: '10' });
  // the market trades it at another one
  model.clickTarget?.takePrice(120);
  // Two accounts are ticked here, yet none counts until the form names one. Were the ticks used,
  // the order would go out for both.
  expect([model.form.values.price, model.projectids]).toEqual(['100.00', []]);
  model.form.set({ projectid: 2 });
  expect(await model.form.submit()).toBe(true);
  const [{ datas }] = send.mock.calls[0]!;
  expect(datas).toMatchObject([{ projectid: 2, bsflag: '0J', price: 100, qty: 10, money: 1000 }]);
});

test('a click on a price beside an exercise of options sends none, whatever clicks do elsewhere', () => {
  const model = open(optionExercise);
  const submit = vi.spyOn(model.form, 'submit');
  // Both calls are optional, so a form that offers no target for clicks passes as well as one
  // whose target declines to send. The spy is set before the click to catch a submit.
  model.clickTarget?.sendClicked?.();
  expect(submit).not.toHaveBeenCalled();
});

test('a rebalancing that is sent goes by what is held then, not by the part that had come when it was last shown', async () => {
  accounts = [account(1)];
  const model = open();
  model.form.set({ stock: bank });
  tell(quoteOf(bank));
  model.form.set({ opType: opTypeConst.Transfer });
  model.form.set({ num: '500' });
  // MobX keeps a computed value only while something observes it. The autorun therefore keeps the
  // row reckoned with nothing held, a purchase of 500, so that the submit below is tested against
  // a value that is out of date.
  const shown = autorun(() => void model.orderData);
  // Changed without any event, so the observed row doesn't notice. Reckoning afresh at the submit
  // gives 500 - 400 = 100; the kept row would have bought 500.
  held = [{ stkholdqty: 400 }];
  await model.form.submit();
  shown();
  held = [];
  expect(send.mock.calls[0]![0].datas).toMatchObject([{ qty: 100 }]);
});

test.each<[string, object, AlgoSelection | undefined]>([
  ['at the market', { priceMode: MARKET_PRICE }, undefined],
  ['by an algorithm', {}, { selectType: 'QXAlgo', selectStore: { priceMode: PriceMode.ANY_PRICE }, isQXAlgo: true }],
])(
  'who rebalances to a part of his assets %s sells nothing while there is no quote',
  async (_how, choice, algorithm) => {
    accounts = [account(1)];
    Object.assign(accounts[0]!.asset.detail, { netasset: 1_000_000 });
    held = [{ stkholdqty: 400, t0stkavl: 400 }];
    const model = open(aShares, {}, algorithm);
    model.form.set({ stock: shenzhen, opType: opTypeConst.Transfer, ...choice });
    // A part of the assets becomes a number of shares only when divided by a price. Without one, a
    // target taken as zero would sell the 400 that are held, so the submit has to stop with words
    // instead.
    model.form.set({ numType: '3', num: '10' });
    expect(await model.form.submit()).toBe(false);
    held = [];
    expect([send.mock.calls.length, model.form.errorMsg]).toEqual([0, expect.stringContaining('没有行情')]);
  },
);

test('what others place while its user is asked who approves it counts as placed since a rebalancing was reckoned', async () => {
  const model = open();
  const placed: string[] = [];
  // The host is changed after the model was opened, which works because its hooks are looked up
  // when an order is submitted.
  Object.assign(model.host, {
    async vaildNextFlow() {
      placed.push('a colleague’s');
      return true;
    },
    // Remembers how many orders there were when it is called, and the function it returns compares
    // that with the number at the time of asking. Called before the approval, it starts from 0,
    // later finds 1 and returns both rows. Called after it, it would start from 1 and return none,
    // and the colleague's order would go unnoticed.
    placedSince() {
      const before = placed.length;
      return (rows: readonly object[]) => (placed.length > before ? rows : []);
    },
  });
  model.form.set({ stock: bank });
  tell(quoteOf(bank));
  model.form.set({ opType: opTypeConst.Transfer });
  model.form.set({ num: '500' });
  await model.form.submit();
  const [{ datas = [] }, { placedSince }] = send.mock.calls[0]!;
  expect(placedSince!(datas)).toHaveLength(2);
});

test('who sells to come to a target is asked who approves sales', async () => {
  const model = open();
  const vaildNextFlow = vi.fn<NonNullable<OrderHost['vaildNextFlow']>>(async () => false);
  Object.assign(model.host, { vaildNextFlow });
  held = [{ stkholdqty: 1000 }];
  Object.assign(model.host.cache, { holding: () => ({ stkholdqty: 1000, t0stkavl: 1000 }) });
  model.form.set({ stock: bank });
  tell(quoteOf(bank));
  model.form.set({ opType: opTypeConst.Transfer });
  model.form.set({ num: '500' });
  await model.form.submit();
  held = [];
  // The second argument names both flags a rebalancing may need, while the rows tell what it
  // really does: 1000 held against a target of 500 is a sale for both accounts. The hook answers
  // false, so nothing is sent.
  const [, flags, , rows] = vaildNextFlow.mock.lastCall!;
  expect([flags, rows?.map(({ bsflag }) => bsflag)]).toEqual(['0B,0S', ['0S', '0S']]);
});

test('who chooses another side while something is asked about his order is asked who approves that order', async () => {
  const model = open();
  const vaildNextFlow = vi.fn<NonNullable<OrderHost['vaildNextFlow']>>(async () => false);
  // Stands for the user touching the form while the submit is waiting for an answer. The order has
  // to be taken down before the first wait, or the approval would be asked for a sale.
  const algorithmRefusal = async () => model.form.set({ opType: opTypeConst.Sale });
  Object.assign(model.host, { vaildNextFlow, algorithmRefusal });
  model.form.set({ stock: bank });
  tell(quoteOf(bank));
  model.form.set({ num: '500' });
  await model.form.submit();
  // Still the flag of the purchase that was submitted. A plain order passes no rows as a fourth
  // argument, unlike the rebalancing above.
  expect(vaildNextFlow.mock.lastCall).toEqual([[1, 2], '0B', '1']);
});

test('a part of what is available is offered to one account: a quantity is for each, and each has its own', () => {
  const rules = { calcOrderData: () => [], calcNumMoneyAvail: () => ({ numAvail: 3000, placeholder: '可出库3000张' }) };
  // A business is an object of functions, so a variant is made by spreading an existing one and
  // replacing what the test needs. The fields of aShares are kept and one is added.
  const model = open({
    ...aShares,
    fields: (order) => [...aShares.fields(order), { name: 'isRMB', value: '0', hidden: true }],
    rules: () => rules as never,
  });
  expect([model.funds.length, model.divisible]).toEqual([2, 0]);
  accounts = [account(1)];
  // With two accounts the 3000 can't be offered, as a part of it would be ordered by each of them.
  // The model sees that one account is left only once this is fired.
  ticked.fire();
  expect(model.divisible).toBe(3000);
});

test('a price that a quote of yesterday has filled in is none of today, but what the user has named stays', () => {
  const friday = { time: 20270108145900000, maxrisevalue: 11, lastprice: 10 };
  const monday = { time: 20270111091500000, maxrisevalue: 12.1, lastprice: 10.9 };
  const model = open();
  model.form.set({ stock: bank });
  // The first quote fills in 10.00, and the later one of the same day leaves it there although the
  // last price is 10.5. The quote of the next trading day replaces it by 10.90.
  tell(quoteOf(bank, friday));
  tell(quoteOf(bank, { ...friday, lastprice: 10.5 }));
  expect(model.form.values.price).toBe('10.00');
  tell(quoteOf(bank, monday));
  // from a server that lags behind
  tell(quoteOf(bank, friday));
  // The old quote told just before has an earlier time than the one already taken. Treating any
  // change of day as a new one would have put the price back to 10.00.
  expect(model.form.values.price).toBe('10.90');
  model.takePrice(10.7);
  // Again a new day, but the price was now set by a click, and a price the user has named outlives
  // the change of day.
  tell(quoteOf(bank, { ...monday, time: 20270112091500000 }));
  expect(model.form.values.price).toBe('10.70');
});

test('a price that was clicked in a chart is the one that is shown and sent, whatever the user’s orders begin with', async () => {
  // The loop variable hides the imported PriceMode within the loop and has the name of the
  // settings key, so the shorthand below passes each mode on as the user's own default.
  for (const PriceMode of [LIMIT_PRICE, MARKET_PRICE, FOLLOW_PRICE]) {
    const { forms } = quickTab({ trade: {} as never }, { stock: bank, opType: opTypeConst.Sale }, false)!;
    const model = open(forms[0], { PriceMode, PriceType: PriceType.MATCH_PRICE_ONE });
    fillIn(model, { stock: bank, opType: opTypeConst.Sale, price: '10.37' });
    tell(quoteOf(bank));
    clock.advance(1000);
    // A following sale would move with this bid to 9.50. The price has to stay at 10.37 through
    // both quotes and the second that passes between them.
    tell(quoteOf(bank, { buyprice1: 9.5 }));
    expect(priced(model)).toEqual([LIMIT_PRICE, PriceType.LAST_PRICE, '10.37']);
    expect([model.form.$('stock').readOnly, model.form.values.opType]).toEqual([true, opTypeConst.Sale]);
  }
});

// The price goes to the nearest step: 82.03 / 0.05 = 1640.6, so 1641 steps or 82.05, and 1.957 /
// 0.005 = 391.4, so 391 steps or 1.955. A price of 0.001 would round to no step at all, which is
// no price, so one step is the least. Without a step the text stays as it is, even with more
// decimals than the security has.
test.each([
  ['10.37', 0.01, '10.37'],
  ['82.03', 0.05, '82.05'],
  ['1.957', 0.005, '1.955'],
  ['0.001', 0.005, '0.005'],
  ['102.053', undefined, '102.053'],
])('%s of a chart, where prices move by %s, is ordered at %s', (price, step, ordered) => {
  const model = open();
  fillIn(model, { stock: bank, opType: opTypeConst.Buy, price, ...(step && { step }) });
  expect(model.form.values.price).toBe(ordered);
});

test.each([
  ['a share', bank, {}, 'instr_trade'],
  ['one of the STAR market', star, {}, 'instr_sti'],
  ['one of Hong Kong', connected, {}, 'instr_hk'],
  ['a fund', named({ stkcode: '510010', stktype: 'E' }), {}, 'fund_trade'],
  ['a bond', named({ stkcode: '110001', stktype: 'C' }), {}, 'bond_trade'],
  ['collateral', bank, { isOnCredit: true }, 'instr_credit'],
  ['borrowed money', bank, { isOnCredit: true, opType: opTypeConst.MarginBuy }, 'instr_margin'],
  ['what no form orders', named({ stkcode: '888880', stktype: '?' }), {}, undefined],
])('%s is ordered from where it is looked at in the form of its business', (_what, stock, more, type) => {
  const { isOnCredit = false, opType = opTypeConst.Buy } = more as { isOnCredit?: boolean; opType?: string };
  // A kind of security that no form orders gives no tab at all, hence the optional access and the
  // expected undefined in the last row.
  expect(quickTab({ trade: {} as never }, { stock, opType }, isOnCredit)?.type).toBe(type);
});

describe('the price', () => {
  test('comes from the first quote of the security, and then belongs to the user', () => {
    const model = open();
    model.form.set({ stock: bank });
    expect(model.form.values.price).toBe('');
    tell(quoteOf(bank));
    tell(quoteOf(bank, { lastprice: 10.5 }));
    expect(model.form.values.price).toBe('10.00');
    // What is typed stays as it was typed, 9.8 and not 9.80, and changing the side doesn't touch
    // it. Prices taken from quotes are written with the decimals of the security.
    model.typePrice('9.8');
    model.form.set({ opType: 'Sale' });
    expect(model.form.values.price).toBe('9.8');
    model.form.set({ stock: other });
    expect(model.form.values.price).toBe('');
    // one that was on its way
    tell(quoteOf(bank));
    // A quote of the security chosen before must not fill the price of the new one: 10.00 would
    // look like a price of the other security.
    expect(model.form.values.price).toBe('');
    // and the first one again
    model.form.set({ stock: bank });
    // Having been filled once before doesn't count: choosing a security starts afresh, so its next
    // quote fills the price again, with 10.20 this time.
    tell(quoteOf(bank, { lastprice: 10.2 }));
    expect(model.form.values.price).toBe('10.20');
  });

  test('a key typed before the first quote came is not overwritten', () => {
    const model = open();
    model.form.set({ stock: bank });
    model.typePrice('9');
    tell(quoteOf(bank));
    expect(model.form.values.price).toBe('9');
  });

  test('that follows the book moves with it, until the user types one', () => {
    const model = open();
    model.form.set({ stock: bank, priceMode: FOLLOW_PRICE, priceType: PriceType.MATCH_PRICE_ONE });
    tell(quoteOf(bank));
    // The first matching price is the other side's best one, so a purchase takes the ask of 10.01
    // and a sale the bid of 9.99. Changing the side reckons again from the last quote, without
    // waiting for another.
    expect(model.form.values.price).toBe('10.01');
    model.form.set({ opType: 'Sale' });
    expect(model.form.values.price).toBe('9.99');
    tell(quoteOf(bank, { buyprice1: 9.9 }));
    expect(model.form.values.price).toBe('9.90');
    model.typePrice('9.7');
    expect(priced(model)).toEqual([LIMIT_PRICE, PriceType.LAST_PRICE, '9.7']);
  });

  test.each([
    ['a STAR share keeps it as its protection price', star, MARKET_PRICE],
    ['so does one of Beijing', beijing, MARKET_PRICE],
    ['and one of Shanghai under registration', bank, MARKET_PRICE],
    ['a share of Shenzhen becomes a limit order', shenzhen, LIMIT_PRICE],
    ['a repo was none before', repo, LIMIT_PRICE],
  ])('clicked at market price: %s', (_what, stock, mode) => {
    const model = open();
    // The fake cache says of every security that it is under registration, so the share of
    // Shenzhen has to be told apart by its market and not by that answer.
    model.form.set({ stock, priceMode: MARKET_PRICE });
    tell(quoteOf(stock));
    model.takePrice(10.02);
    expect([model.form.values.priceMode, model.form.values.price]).toEqual([mode, '10.02']);
    // An empty level of the book has the price 0. Clicking it must leave the price that is there.
    model.takePrice(0);
    expect(model.form.values.price).toBe('10.02');
  });

  test('that the exchange would refuse for its distance is told when it is typed, not while', () => {
    const model = open();
    model.form.set({ stock: bank });
    tell(quoteOf(bank));
    model.enterPrice(true);
    model.typePrice('10.5');
    expect(model.priceCage).toBeUndefined();
    model.enterPrice(false);
    // The bound comes from the best ask: 10.01 * 1.02 = 10.2102, rounded to 10.21. The typed 10.5
    // is above it, but while the field has the focus nothing is told, since a half-typed price
    // would often be out of range.
    expect(model.priceCage).toMatchObject({ operator: '>', price: 10.21 });
  });

  test('a lock keeps it from clicks and quotes, but not for another security', () => {
    const model = open();
    model.form.set({ stock: bank });
    tell(quoteOf(bank));
    model.lockPrice(true);
    model.form.set({ priceMode: FOLLOW_PRICE });
    tell(quoteOf(bank, { lastprice: 10.5 }));
    // Neither the change to a following mode nor the new quote moves a locked price.
    expect(model.form.values.price).toBe('10.00');
    model.form.set({ stock: other });
    tell(quoteOf(other, { lastprice: 5 }));
    expect(model.form.values.price).toBe('5.00');
    model.form.set({ stock: bank });
    tell(quoteOf(bank));
    // The lock was given up when the security changed and doesn't come back with the first one, so
    // the quote may fill the price again.
    expect([model.form.values.price, model.isPriceLocked]).toEqual(['10.00', false]);
  });
});

test.each([
  [aShares, bank, ['0B', '0S', '0B']],
  [aShares, repo, ['0R', '0Q', '0B']],
  [starFixedPrice, star, ['1Y', '1Z', '1Y']],
  [starFixedPrice, repo, ['0R', '0Q', '1Y']],
])('the firm gets the flag of business, side and kind: %#', (business, stock, flags) => {
  const model = open(business);
  // Sets security and side in one step and reads the flag at once, so the order of the sides
  // matters only for the comparison below.
  const flagOf = (opType: string) => {
    model.form.set({ stock, opType });
    return model.bsflag;
  };
  // Buying and selling a repo has flags of its own whatever the business is. A rebalancing has the
  // purchase flag of the business even for a repo, as its direction is known only when the rows
  // are reckoned.
  expect(['Buy', 'Sale', 'Transfer'].map(flagOf)).toEqual(flags);
});

test('accounts that share a quantity share shares, and rebalance nothing', () => {
  const model = open();
  model.form.set({ opType: 'Transfer', numType: '3', num: '20' });
  model.form.set({ fundMode: fundMode.apportion });
  // The quantity has to go along with its kind: a 20 that meant a part of the assets would
  // otherwise stay in the form and be read as 20 shares.
  expect(model.form.values).toMatchObject({ opType: 'Buy', numType: '1', num: '' });
});

test('a quantity that each account orders whole is not offered to be shared', () => {
  const options = optionTrade({ isSplit: () => false, hint: () => '' } as never);
  expect([open().canShare, open(options).canShare]).toEqual([true, false]);
});

describe('sending', () => {
  // The quote comes after the security is chosen and fills in a price of 10.00, so the form is
  // ready to be submitted.
  const fill = (model: OrderModel, num = '300') => {
    model.form.set({ stock: bank, num });
    tell(quoteOf(bank));
  };

  test('hands over a row for each ticked account, once however often Enter is pressed', async () => {
    const model = open();
    fill(model);
    let answer = (_: readonly RowOutcome[]) => {};
    // The answer is held back until the test calls the resolver, which keeps the first order under
    // way while the key is pressed again.
    send.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
    const first = model.form.submit();
    // The list is evaluated from left to right, so isSubmitting is read before the second submit
    // is awaited. That one returns false at once and doesn't wait for the first.
    expect([model.form.isSubmitting, await model.form.submit()]).toEqual([true, false]);
    answer(done());
    await first;
    // the second press of a doubled Enter, after a quick answer
    clock.advance(200);
    await model.form.submit();
    expect(send).toHaveBeenCalledTimes(1);
    const [{ datas }, about] = send.mock.calls[0]!;
    expect(datas).toMatchObject([1, 2].map((projectid) => ({ projectid, qty: 300, price: 10, bsflag: '0B' })));
    expect(about).toMatchObject({ businessType: 'instr_trade', tips: '' });
    clock.advance(1000);
    // who sets the clock back has not pressed twice
    clock.setNow(0);
    // Not awaited, as the mocked send never answers this one. The clock now stands far before the
    // last order, so the time passed is negative; a check for less than the allowed gap alone
    // would take that for a bounce.
    void model.form.submit();
    expect(send).toHaveBeenCalledTimes(2);
  });

  test('who waits long is told since when, and that a key meant for another order sent nothing', async () => {
    const model = open();
    fill(model);
    let answer = (_: readonly RowOutcome[]) => {};
    send.mockImplementation((_request, about) => {
      // Tells the model that the request has gone out, from which it counts the waiting. After one
      // second nothing is said yet; after two the message with the time of sending appears.
      about.left?.();
      return new Promise((resolve) => (answer = resolve));
    });
    const first = model.form.submit();
    clock.advance(1000);
    // a key that bounced
    await model.form.submit();
    expect(model.form.news).toBe('');
    clock.advance(1000);
    // The digits are matched by pattern, as the hour depends on the time zone of the machine that
    // runs the test.
    expect(model.form.news).toMatch(/^\d\d:\d\d:\d\d已发出，正在等待应答，请勿重复下单$/);
    // Makes the next press one for a different order. It isn't sent while the first is under way,
    // but unlike a bounce it is remembered and told once the answer has come.
    model.form.$('num').edit('500');
    await model.form.submit();
    answer(done());
    await first;
    clock.advance(5000);
    expect([model.form.news, model.form.values.num]).toEqual([
      '上一笔处理期间再按的键未另外提交，请先核对上一笔',
      '500',
    ]);
    void model.form.submit();
    // The next order that goes out clears the message, which would otherwise seem to speak of that
    // one.
    expect([send.mock.calls.length, model.form.news]).toEqual([2, '']);
    // a button and a quick key say what they order
    await model.quickOrder({ betsValue: 'SaleOne', floatRateValue: 0, opType: 'Sale', numType: '1', num: 200 });
    expect([send.mock.calls.length, model.form.news]).toEqual([2, '上一笔处理期间再按的键未另外提交，请先核对上一笔']);
  });

  test.each([
    [aShares, 'Buy', 200_000, 2_001_000, /超出账户最大可买入数量/],
    [aShares, 'Buy', 200, 2001, /^$/],
    [margin, 'MarginSale', 200, 2000, /./],
  ] as const)('says what a row comes to that is changed later: %#', async (business, opType, qty, money, remark) => {
    const model = open(business);
    fill(model);
    model.form.set({ opType });
    const [row] = model.orderData;
    // The row carries a quantity of its own while the form still says 300. At 10 each, 200 bought
    // come to 2001 and 200000 to 2001000, so a purchase is reckoned slightly above price times
    // quantity; the short sale comes to exactly 2000. The large purchase exceeds the million of
    // the account and gets a remark.
    expect(model.reckoned(model.value, { ...row, qty })).toMatchObject({
      qty,
      money,
      remark: expect.stringMatching(remark),
    });
  });

  test('who changes what he borrows in the question is told what he can borrow, as in the form', () => {
    const { bond } = testBonds({ accounts: [], securities: [repo], holdings: [] });
    // The pledge service is reduced to what is read here: up to 500 can be borrowed, so a changed
    // quantity of 200 has no remark and 600 has one.
    const pledge = { load: async () => {}, getStandardHoldInfo: () => ({ availFinancing: 500 }) } as never;
    const model = open(bondRepo({ repo: bond.repo, pledge }));
    model.form.set({ stock: repo, opType: opTypeConst.BondSellRepo, price: '2', num: '100' });
    const [row] = model.orderData;
    const told = (qty: number) => model.reckoned(model.value, { ...row, qty })['remark'];
    expect([told(200), told(600)]).toEqual(['', '指令正回购数量超出账户最大可正回购数量500张，请确认核实。']);
  });

  test('a key that bounced sends nothing, though the price has moved on by itself', async () => {
    const model = open();
    fill(model);
    model.form.set({ priceMode: FOLLOW_PRICE });
    await model.form.submit();
    tell(quoteOf(bank, { lastprice: 10.1 }));
    await model.form.submit();
    // The clock hasn't moved between the presses, but the price has. Whether two orders are the
    // same must not depend on a price that follows the market, or each quote would let a bounced
    // key through.
    expect([send.mock.calls.length, model.form.errorMsg]).toEqual([1, '与刚下达的委托相同，重复按键未再次下单']);
  });

  test('a key that bounced behind a refusal doesn’t say in its place that the order was placed', async () => {
    const model = open();
    fill(model);
    send.mockImplementation(async ({ datas = [] }) =>
      datas.map((row) => ({ row, state: 'refused', reason: '可用不足' })),
    );
    await model.form.submit();
    const told = model.form.errorMsg;
    await model.form.submit();
    // The second press is swallowed without words. The message about an equal order just placed
    // would be untrue, as this one was refused, and would cover the reason. After a second the
    // same order may go out again.
    expect([send.mock.calls.length, told, model.form.errorMsg]).toEqual([1, expect.stringContaining('可用不足'), told]);
    clock.advance(1000);
    await model.form.submit();
    expect(send).toHaveBeenCalledTimes(2);
  });

  test('a key that bounced before the answer isn’t told, though the price has moved on by itself', async () => {
    const model = open();
    fill(model);
    model.form.set({ priceMode: FOLLOW_PRICE });
    // An answer that never comes keeps the order under way for the rest of the test; the first
    // submit is therefore not awaited.
    send.mockReturnValue(new Promise(() => {}));
    void model.form.submit();
    tell(quoteOf(bank, { lastprice: 10.1 }));
    await model.form.submit();
    expect([send.mock.calls.length, model.form.news]).toEqual([1, '']);
  });

  test.each<[string, (model: OrderModel) => void, string]>([
    ['no account', () => (accounts = []), '请勾选下单账户'],
    ['no security', (model) => model.form.set({ stock: '' }), '请选择证券代码'],
    ['no quantity', (model) => model.form.set({ num: '' }), '请填写委托数量'],
    ['what the rules refuse', (model) => model.form.set({ num: '150' }), '交易数量非最小数量变动单位'],
  ])('stops with words for the user: %s', async (_what, spoil, words) => {
    const model = open();
    fill(model);
    spoil(model);
    // Needed by the row that empties the list of accounts, since the model learns of that only
    // through this event. For the others it changes nothing.
    ticked.fire();
    expect([await model.form.submit(), model.form.errorMsg]).toEqual([false, words]);
    expect(send).not.toHaveBeenCalled();
    // it was said of that order, not of the next
    if (!accounts.length) {
      accounts = [account(1)];
      ticked.fire();
      expect(model.form.errorMsg).toBe('');
    }
    model.form.set({ stock: other, num: '200' });
    expect(model.form.errorMsg).not.toBe('交易数量非最小数量变动单位');
  });

  test('says what was refused, and warns of sending again what nobody knows of', async () => {
    const model = open();
    fill(model);
    send.mockResolvedValue([
      { row: { projectid: 1 }, state: 'done', reason: '' },
      { row: { projectid: 2 }, state: 'refused', reason: '可用不足' },
      { row: { projectid: 3 }, state: 'unknown', reason: '' },
      { row: { projectid: 4 }, state: 'refused', reason: '账户已冻结' },
      { row: { projectid: 5 }, state: 'refused', reason: '可用不足' },
    ]);
    await model.form.submit();
    // pressing again orders for the refused ones alone
    expect(untick).toHaveBeenLastCalledWith(['1', '3']);
    expect(model.form.errorMsg).toBe(
      '3笔未下达：可用不足（2笔），账户已冻结（1笔）；1笔结果未知，请先核对指令，不要重复下单',
    );
  });

  test('whose orders have no record at the firm is told, and the next press isn’t for them: they may still be carried out', async () => {
    const model = open();
    fill(model);
    const row = { projectid: 2 };
    const reason = '后台没有该指令的记录，但仍可能执行，请核对后再操作';
    let hear = (_: RowOutcome) => {};
    // An outcome without an answer may carry a promise of what becomes known later. Both rows
    // below share this one, so a single answer settles the two.
    const later = new Promise<RowOutcome>((resolve) => (hear = resolve));
    // Does what the real list does, taking the accounts out and then announcing it, so that the
    // last submit can show which are left.
    untick.mockImplementationOnce((keys: string[]) => {
      accounts = accounts.filter(({ asset }) => !keys.includes(String(asset.projectid)));
      ticked.fire();
    });
    send.mockResolvedValue([
      { row: { projectid: 1 }, state: 'refused', reason: '可用不足' },
      { row, state: 'unknown', reason: '未收到应答', later },
      // another share of its basket
      { row, state: 'unknown', reason: '未收到应答', later },
    ]);
    await model.form.submit();
    hear({ row, state: 'unknown', reason });
    // Lets the callbacks of the resolved promise run first. Without it the message would be read
    // before the late answer has changed it.
    await new Promise(setImmediate);
    clock.advance(1000);
    expect(model.form.errorMsg).toBe(
      '1笔未下达：可用不足；2笔结果未知（2后台暂无记录，但仍可能执行），请先核对指令，不要重复下单',
    );
    await model.form.submit();
    expect(send.mock.lastCall![0].datas).toMatchObject([{ projectid: 1 }]);
  });

  test('who presses again right when an order without an answer has arrived, and reads that nobody knows, doesn’t order twice', async () => {
    const model = open();
    fill(model);
    const outcome = { row: { projectid: 1 }, state: 'unknown', reason: '未收到应答' } as const;
    let hear = (_: RowOutcome) => {};
    const later = new Promise<RowOutcome>((resolve) => (hear = resolve));
    send.mockResolvedValue([{ ...outcome, later }]);
    await model.form.submit();
    clock.advance(5000);
    hear({ ...outcome, state: 'done' });
    await new Promise(setImmediate);
    await model.form.submit();
    // Five seconds have passed since the order, so the gap after sending is long over. The press
    // is stopped because the news arrived just now: its user still acted on the message that
    // nobody knows. A second later the same press is taken as meant.
    expect(send).toHaveBeenCalledTimes(1);
    clock.advance(1000);
    await model.form.submit();
    expect(send).toHaveBeenCalledTimes(2);
  });

  test.each([
    ['the same', {}, [2, 3]],
    ['another one', { num: '500' }, [3, 4]],
  ])(
    'who says no to an order once more, and has it after that, is held up once before he orders it again: %s',
    async (_, next, sent) => {
      const model = open();
      fill(model);
      const outcome = { row: { projectid: 1 }, state: 'unknown', reason: '未收到应答' } as const;
      let hear = (_: RowOutcome) => {};
      const later = new Promise<RowOutcome>((resolve) => (hear = resolve));
      send.mockResolvedValueOnce([{ ...outcome, later }]);
      await model.form.submit();
      clock.advance(5000);
      // The second order is counted as a call of send, but its user declined it, which comes back
      // as kept. The first one is still open and is settled only afterwards.
      send.mockResolvedValueOnce([{ ...outcome, state: 'kept' }]);
      await model.form.submit();
      hear({ ...outcome, state: 'done' });
      await new Promise(setImmediate);
      send.mockResolvedValue([{ ...outcome, state: 'done' }]);
      model.form.set(next);
      // The same order is stopped at the first press, though a second has passed since the news,
      // and goes out at the second: 2 calls, then 3. Another quantity isn't held up: 3, then 4.
      for (const times of sent) {
        clock.advance(1000);
        await model.form.submit();
        expect(send).toHaveBeenCalledTimes(times);
      }
    },
  );

  test('accounts that share a quantity share what is left of it when some of them were refused', async () => {
    const model = open();
    fill(model);
    model.form.set({ num: '1000', fundMode: fundMode.apportion });
    // Works just once, so the second order in this test leaves the ticks as they are.
    untick.mockImplementationOnce((keys: string[]) => {
      accounts = accounts.filter(({ asset }) => !keys.includes(String(asset.projectid)));
      ticked.fire();
    });
    send.mockImplementation(async ({ datas = [] }) =>
      datas.map((row, at) => ({ row, state: at ? 'refused' : 'done', reason: at ? '可用不足' : '' })),
    );
    await model.form.submit();
    // Of 1000 shared by two accounts each had 500. The first is done and unticked, so 500 are left
    // for the second; keeping 1000 in the form would have ordered that account twice its part.
    expect(model.orderData).toMatchObject([{ projectid: 2, qty: 500 }]);
    // a key that bounces
    await model.form.submit();
    expect(send).toHaveBeenCalledTimes(1);
    // what is typed until the answer comes is another order
    clock.advance(1000);
    model.form.set({ num: '600' });
    send.mockImplementationOnce(async ({ datas = [] }) => {
      model.form.set({ num: '200' });
      // Adds a refused part of 300 to the answer. Writing that remainder into the form would
      // overwrite the 200 typed while the order was under way.
      return [...datas, { qty: 300 }].map((row, at) => ({ row, state: at ? 'refused' : 'done', reason: '' }));
    });
    await model.form.submit();
    expect([send.mock.calls.length, model.form.values.num]).toEqual([2, '200']);
  });

  test('an answer takes no ticks from the order of another security that is typed by now', async () => {
    const model = open();
    fill(model);
    untick.mockClear();
    send.mockImplementation(async ({ datas = [] }) => {
      // The form changes before the answer is given. The ticks now belong to the order being
      // prepared for the other security, so even the account that is done keeps its tick.
      model.form.set({ stock: other });
      return datas.map((row, at) => ({ row, state: at ? 'refused' : 'done', reason: '可用不足' }));
    });
    await model.form.submit();
    expect([send.mock.calls.length, untick.mock.calls]).toEqual([1, []]);
  });
});

describe('a quick key', () => {
  // The key starts from the best ask and moves it by a percentage: 10 less 1 percent is 9.90.
  const key = { betsValue: 'SaleOne', floatRateValue: -1, opType: 'Sale', numType: '1', num: 200 };

  test('sends at its price, within the limits of the day', async () => {
    const model = open(starMarket);
    model.form.set({ stock: star, priceMode: FOLLOW_PRICE });
    tell(quoteOf(star, { saleprice1: 10 }));
    await model.quickOrder(key);
    expect([...priced(model), model.form.values.opType]).toEqual([LIMIT_PRICE, PriceType.LAST_PRICE, '9.90', 'Sale']);
    expect(send.mock.calls[0]![0].datas).toMatchObject([{ price: 9.9, qty: 200 }, { price: 9.9 }]);
    clock.advance(1000);
    // 30 percent above 10 would be 13, which is cut to the day's upper limit of 11.
    await model.quickOrder({ ...key, floatRateValue: 30 });
    expect(model.form.values.price).toBe('11.00');
  });

  test('that bounces orders once, though the price has moved meanwhile', async () => {
    const model = open(starMarket);
    model.form.set({ stock: star });
    tell(quoteOf(star, { saleprice1: 10 }));
    await model.quickOrder(key);
    // From this ask the key would reckon a different price than the 9.90 it has just sent. The
    // bounce is recognised by what the key orders and not by its price.
    tell(quoteOf(star, { saleprice1: 10.1 }));
    await model.quickOrder(key);
    expect([send.mock.calls.length, model.form.errorMsg]).toEqual([1, '与刚下达的委托相同，重复按键未再次下单']);
  });

  test('that is pressed again after a part was refused orders what is left, and the next time the whole again', async () => {
    const model = open();
    model.form.set({ stock: bank, fundMode: fundMode.apportion });
    tell(quoteOf(bank));
    untick.mockImplementationOnce((keys: string[]) => {
      accounts = accounts.filter(({ asset }) => !keys.includes(String(asset.projectid)));
      ticked.fire();
    });
    send.mockImplementationOnce(async ({ datas = [] }) =>
      datas.map((row, at) => ({ row, state: at ? 'refused' : 'done', reason: at ? '可用不足' : '' })),
    );
    send.mockImplementationOnce(async ({ datas = [] }) =>
      datas.map((row) => ({ row, state: 'refused', reason: '可用不足' })),
    );
    const buy = { ...key, opType: 'Buy', floatRateValue: 0, num: 1000 };
    // Five presses make four orders. The first sends 500 for each account, of which the second's
    // is refused. The next follows without a pause and is swallowed. The third sends the 500 that
    // are left and is refused altogether, so the fourth sends them again. That one succeeds,
    // nothing is left over, and the fifth orders the whole 1000 for the one account still ticked.
    for (const price of [10, 10.1, 10.2, 10.3, 10.4]) {
      tell(quoteOf(bank, { saleprice1: price }));
      await model.quickOrder(buy);
      // the second one bounces
      if (price > 10) clock.advance(1000);
    }
    const ordered = send.mock.calls.map(([{ datas = [] }]) => datas.map(({ qty }) => qty));
    expect(ordered).toEqual([[500, 500], [500], [500], [1000]]);
  });

  test('orders what Enter has left of what it had left itself', async () => {
    accounts = [account(1), account(2), account(3)];
    const model = open();
    model.form.set({ stock: bank, fundMode: fundMode.apportion });
    tell(quoteOf(bank));
    untick.mockImplementation((keys: string[]) => {
      accounts = accounts.filter(({ asset }) => !keys.includes(String(asset.projectid)));
      ticked.fire();
    });
    send.mockImplementation(async ({ datas = [] }) =>
      datas.map((row, at) => ({ row, state: at ? 'refused' : 'done', reason: at ? '可用不足' : '' })),
    );
    const press = () => model.quickOrder({ ...key, opType: 'Buy', floatRateValue: 0, num: 900 });
    // The key sends 300 for each of three accounts and leaves 600. Enter sends these for the
    // remaining two and leaves 300, and the key then has to order 300. If it remembered only its
    // own remainder, or started again with 900, the last account would get too much.
    for (const order of [press, () => model.form.submit(), press]) {
      await order();
      clock.advance(1000);
    }
    const ordered = send.mock.calls.map(([{ datas = [] }]) => datas.map(({ qty }) => qty));
    expect(ordered).toEqual([[300, 300, 300], [300, 300], [300]]);
  });

  test('that bounces before the answer isn’t told as another order, as one of the other side is', async () => {
    const model = open();
    model.form.set({ stock: bank });
    tell(quoteOf(bank, { saleprice1: 10 }));
    send.mockReturnValue(new Promise(() => {}));
    void model.quickOrder(key);
    tell(quoteOf(bank, { saleprice1: 10.1 }));
    await model.quickOrder(key);
    model.sendSide(key.opType);
    // Neither the same key nor a press for the same side counts as another order, although the
    // price has moved. The purchase that follows does, so it is told, but it isn't sent either.
    expect([send.mock.calls.length, model.form.news]).toEqual([1, '']);
    model.sendSide('Buy');
    expect([send.mock.calls.length, model.form.news]).toEqual([1, '上一笔处理期间再按的键未另外提交，请先核对上一笔']);
  });

  test.each<[string, (model: OrderModel) => void]>([
    ['nobody offers at that level', () => tell(quoteOf(bank, { saleprice1: 0 }))],
    ['the quotes are old', () => fail('行情中断')],
    ['the price is locked', (model) => model.lockPrice(true)],
    ['no security is chosen', (model) => model.form.set({ stock: undefined })],
  ])('sends nothing at the old price when %s', async (_what, spoil) => {
    const model = open();
    model.form.set({ stock: bank, num: '100' });
    tell(quoteOf(bank));
    spoil(model);
    expect(await model.quickOrder(key)).toBe(false);
    expect(model.form.errorMsg).not.toBe('');
    // The key's quantity of 200 must not have reached the form: a key that orders nothing leaves
    // the 100 that was typed.
    expect([send.mock.calls.length, model.form.values.num]).toEqual([0, '100']);
  });
});

describe('a click on the book', () => {
  // A single click takes the price and the side of the level, a double click only the price. As
  // the form starts with a sale and the clicks say buy, the side of an order shows which of the
  // two was carried out.
  const change = { PriSingleClick1: 'getPrice_change', PriSingleClick2: 'execute_order' };
  const settings = () => ({ PriDblClick1: 'getPrice', PriDblClick2: 'execute_order', ...change });
  const start = () => {
    const model = open();
    model.form.set({ stock: bank, num: '100', opType: 'Sale' });
    tell(quoteOf(bank));
    return model;
  };
  const sent = () => send.mock.calls.map(([{ datas }]) => [datas![0]!['opType'], datas![0]!['price']]);

  test('sends at the clicked price, never at the one before it', () => {
    const model = start();
    new BookClicks({ clock, settings }).click(model, 10.01, 'Buy');
    // The price is taken at once, while the order waits for a possible second click. Only when
    // that time is over does it go out.
    expect([model.form.values.price, sent()]).toEqual(['10.01', []]);
    clock.advance(300);
    expect(sent()).toEqual([['Buy', 10.01]]);
  });

  test('twice is a double click: one order, unless the level moved in between, which its user is told', () => {
    const model = start();
    const left = vi.fn();
    onPressLeft(left);
    const clicks = new BookClicks({ clock, settings });
    clicks.click(model, 10.01, 'Buy');
    clock.advance(100);
    clicks.click(model, 10.01, 'Buy');
    clock.advance(1000);
    expect(sent()).toEqual([['Sale', 10.01]]);
    clicks.click(model, 10.01, 'Buy');
    // The book moved under the pointer between two clicks meant as one double click. The newer
    // price is taken, but no order is sent at either, and the listener is told that the press was
    // left.
    clicks.click(model, 10.02, 'Buy');
    clock.advance(1000);
    expect([sent().length, model.form.values.price, left.mock.calls.length]).toEqual([1, '10.02', 1]);
  });

  test.each<[string, (model: OrderModel) => void, object, string]>([
    ['a locked price changes nothing', (model) => model.lockPrice(true), {}, '10.00'],
    ['one that may only set the price does just that', () => {}, { isOnlySupportSetPrice: true }, '10.01'],
    ['old quotes give a price, but no order', () => fail('行情中断'), {}, '10.01'],
  ])('%s', (_what, spoil, options, price) => {
    const model = start();
    spoil(model);
    new BookClicks({ clock, settings, ...options }).click(model, 10.01, 'Buy');
    clock.advance(1000);
    expect([model.form.values.price, sent()]).toEqual([price, []]);
  });
});

describe('an algorithm', () => {
  const choice = (over: object = {}) => {
    const selectStore = { type: 'QXAlgo', algoType: '8002', currentAlgoName: 'TWAP', priceMode: '2', error: '' };
    // Only the fields of the outer object are observed. A change within selectStore goes
    // unnoticed, so a test has to replace the whole store.
    return observable(
      { selectType: '', isQXAlgo: false, selectStore: { ...selectStore, ...over } },
      {},
      { deep: false },
    );
  };
  // Both fields change in one action, so the model reacts once and doesn't see an algorithm that
  // is chosen by half.
  const leave = (selection: ReturnType<typeof choice>) =>
    runInAction(() => Object.assign(selection, { selectType: 'QXAlgo', isQXAlgo: true }));

  test('prices its orders itself: the form keeps to a limit, which what was typed stays', () => {
    const selection = choice();
    const model = open(aShares, {}, selection);
    model.form.set({ stock: bank, priceMode: FOLLOW_PRICE });
    tell(quoteOf(bank));
    leave(selection);
    expect([model.priceModes.map(({ value }) => value), priced(model)[0]]).toEqual([[LIMIT_PRICE], LIMIT_PRICE]);
    const other = choice();
    // From here on tell speaks to this second model. Its price was typed before the algorithm was
    // chosen, so it stays, and only the mode is limited.
    const typed = open(aShares, {}, other);
    typed.form.set({ stock: bank });
    tell(quoteOf(bank));
    typed.typePrice('9.8');
    leave(other);
    expect(priced(typed)[2]).toBe('9.8');
  });

  test.each([
    ['2', [LIMIT_PRICE, 10]],
    ['4', [PriceMode.ANY_PRICE, 0]],
  ])('with price mode %s gets %j', async (priceMode, expected) => {
    const selection = choice({ priceMode });
    const model = open(aShares, {}, selection);
    leave(selection);
    model.form.set({ stock: bank });
    tell(quoteOf(bank));
    model.form.set({ num: '100' });
    expect(await model.form.submit()).toBe(true);
    const [{ datas }, { algorithm }] = send.mock.calls[0]!;
    // One pair for each of the two ticked accounts. An algorithm that may pay any price gets 0 in
    // the row, although the form shows the latest price to reckon with.
    expect(datas!.map(({ pricemode, price }) => [pricemode, price])).toEqual([expected, expected]);
    expect(algorithm!.selectStore!.algoType).toBe('8002');
  });

  test('that may pay any price leaves what was typed out: the form asks for none, and reckons at the latest', () => {
    const selection = choice({ priceMode: PriceMode.ANY_PRICE });
    const model = open(aShares, {}, selection);
    model.form.set({ stock: bank });
    tell(quoteOf(bank));
    model.typePrice('9.8');
    leave(selection);
    tell(quoteOf(bank, { lastprice: 10.4 }));
    // The typed 9.8 has lost its hold: the price is no longer the user's and moves with the latest
    // quote, so that amounts are reckoned at 10.40.
    expect([model.isUnpriced, model.form.values.price]).toEqual([true, '10.40']);
  });

  test('that may pay any price has amounts divided by the latest, also where a price was locked before', () => {
    const selection = choice({ priceMode: LIMIT_PRICE });
    const model = open(aShares, {}, selection);
    leave(selection);
    model.form.set({ stock: bank });
    tell(quoteOf(bank));
    model.typePrice('9.8');
    model.lockPrice(true);
    // Replaces the store as a whole, because a new mode written into the old one wouldn't be
    // observed. The lock has to go with the price, or quantities would be reckoned from 9.8 for
    // good.
    runInAction(() => (selection.selectStore = { ...selection.selectStore, priceMode: PriceMode.ANY_PRICE }));
    expect([model.form.values.price, model.isPriceLocked]).toEqual(['10.00', false]);
  });

  test('that may pay any price gets none from a quick key, which names one', async () => {
    const selection = choice({ priceMode: PriceMode.ANY_PRICE });
    const model = open(aShares, {}, selection);
    leave(selection);
    model.form.set({ stock: bank });
    tell(quoteOf(bank));
    const key = { betsValue: 'BuyOne', floatRateValue: 0, opType: 'Buy', numType: '1', num: 100 };
    expect(await model.quickOrder(key)).toBe(false);
    expect([send.mock.calls.length, model.form.errorMsg]).toEqual([0, '算法按任意价执行，快捷下单未执行']);
  });

  test('that may pay any price gets none from a click that orders, which names one', () => {
    const selection = choice({ priceMode: PriceMode.ANY_PRICE });
    const model = open(aShares, {}, selection);
    leave(selection);
    model.form.set({ stock: bank });
    tell(quoteOf(bank));
    model.form.set({ num: '100' });
    model.takePrice(10.01);
    // The click may still take the price, but sending would suggest that the order is bound to it.
    // The refusal comes at once, so isSubmitting can be checked without waiting.
    model.sendClicked();
    expect([model.form.isSubmitting, model.form.errorMsg]).toEqual([false, '算法按任意价执行，点击价格未下单']);
  });

  test('that something is wrong with has no order, and no ordinary one goes out instead', async () => {
    const selection = choice({ error: '结束时间已过' });
    const model = open(aShares, {}, selection);
    leave(selection);
    model.form.set({ stock: bank });
    tell(quoteOf(bank));
    model.form.set({ num: '100' });
    expect([await model.form.submit(), model.form.errorMsg]).toEqual([false, '结束时间已过']);
    expect(send).not.toHaveBeenCalled();
  });
});

describe('other businesses', () => {
  // The kind of cash counts for the flag of a short sale, which changes from 4S to 4Z. For a loan
  // of money it is put back to 1, whatever was chosen, and the flag stays 4B.
  test.each<[string, OrderBusiness, Record<string, unknown>, object]>([
    ['bought with a loan', margin, { opType: 'MarginBuy' }, { bsflag: '4B', bsflagctrl: '2', cashType: '1' }],
    ['sold short', margin, { opType: 'MarginSale' }, { bsflag: '4S', bsflagctrl: '3', cashType: '1' }],
    ['of what is kept for it', margin, { opType: 'MarginSale', cashType: '2' }, { bsflag: '4Z', cashType: '2' }],
    ['a loan of securities only', margin, { opType: 'MarginBuy', cashType: '2' }, { bsflag: '4B', cashType: '1' }],
    ['rebalanced', margin, { opType: 'MarginTransfer' }, { bsflag: '4B', bsflagctrl: '1' }],
    ['collateral', collateral, { opType: 'Sale' }, { bsflag: '0S', bsflagctrl: '3' }],
  ])('%s: what the firm calls it', (_what, business, values, told) => {
    const model = open(business);
    model.form.set({ stock: bank, ...values });
    expect(model.value).toMatchObject(told);
  });

  test('what can be sold short follows what others have left to be lent, while no quote comes', () => {
    const [money, target] = [
      { credit_enable_margin: 1e6, slo_enable_quota: 1e6 },
      { rqmarginrate: 1, creditstkctrl: '0' },
    ];
    accounts = [
      { asset: new CreditAccount({ projectid: 1 }, money, { targets: { [bank.stkcode]: target } }) as never },
    ];
    lent = 1000;
    const model = open(margin);
    model.form.set({ stock: bank, opType: 'MarginSale' });
    // Stands in for the quote, since a short sale can't be reckoned without a price. The limits of
    // a million are far above 1000 shares at 10, so what is left to be lent decides.
    model.takePrice(10);
    const shown: number[] = [];
    const end = autorun(() => void shown.push(model.preValidData.numAvail));
    lent = 300;
    // The number is a plain variable, so this event is what makes the model read it again. The
    // clock is advanced because the new reckoning may come a little later; the list shows it came
    // exactly once.
    news.fire(storeEvent.PublicCreditStkEnableQtyChange);
    clock.advance(1000);
    end();
    expect(shown).toEqual([1000, 300]);
  });

  test('a book says buy and sell, whatever the business calls it', () => {
    const model = open(margin);
    model.takeSide('Sale');
    expect(model.form.values.opType).toBe('MarginSale');
    model.takeSide('Buy');
    expect(model.form.values.opType).toBe('MarginBuy');
    // a short sale gives nothing of a holding away
    expect(model.takeHolding({ market: '1', stkcode: bank.stkcode, t0stkavl: 100 })).toContain('不支持此标的卖出');
  });

  test('what a scheme has of a holding is none that this form sells', () => {
    const model = open();
    const holding = { market: '1', stkcode: bank.stkcode, t0stkavl: 100, schemeid: 9, schemename: '稳健' };
    expect([model.takeHolding(holding), model.form.values.num]).toEqual([expect.stringContaining('组合“稳健”'), '']);
  });

  test('a holding on another shareholder card is none that this form sells', () => {
    const model = open();
    const holding = { market: '1', stkcode: bank.stkcode, t0stkavl: 100 };
    // The refusal comes back as text and leaves the quantity empty. The same holding without a
    // card of its own is taken: the text is empty and its 100 are filled in.
    expect([model.takeHolding({ ...holding, secuid: 'A2' }), model.form.values.num]).toEqual([
      '该持仓在股东卡A2上，此处下单只卖出主卡的持仓。请在持仓中勾选后减仓。',
      '',
    ]);
    expect([model.takeHolding(holding), model.form.values.num]).toEqual(['', '100']);
  });

  test.each<[string, OrderBusiness, Security, boolean]>([
    ['Beijing has market orders among shares', aShares, beijing, true],
    ['not on credit, where their kinds can not be chosen', collateral, beijing, false],
    ['Hong Kong has none', hongKong, connected, false],
  ])('%s', (_what, business, stock, isOffered) => {
    const model = open(business);
    model.form.set({ stock: stock as never });
    expect(model.priceModes.some(({ value }) => value === MARKET_PRICE)).toBe(isOffered);
  });
});
