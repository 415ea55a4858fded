/*
 * Tests futures orders from the form to the request, with the book, closing, opening, live prices
 * and number boxes around it. Before each test a new order model is built on a manual clock, a
 * mocked send and one account with a holding. choose puts a contract into the form and then
 * delivers a quote by hand, so a test decides whether and when prices arrive. Expected numbers
 * follow from the shared quote, margins and account below.
 */
import type { CachedQuote } from '@ob/trade';
import {
  BookClicks,
  bsFlagConst as f,
  futures_price_click,
  type LinkSettings,
  ManualClock,
  marketFt,
  opTypeConst,
  PriceMode,
  type Security,
  type TradeRow,
  toDisposable,
} from '@ob/trade';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { contractsOf } from '../../confirm-popups/common/confirmation';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import { TestAccount, testRules } from '../../rules/common/rules.testing';
import { SamePress } from '../../rules/common/same-press';
import { cleanCode } from './code-filter';
import { ContractPrices } from './contract-prices';
import { futuresClicks, futuresTarget, riseOf, withLevels } from './futures-book';
import { closeRows, OtherSidePrices } from './futures-close';
import { futuresForm } from './futures-form';
import { openRows, reckonOpening } from './futures-open';
import { futuresRequest } from './futures-orders';

const { MARKET_PRICE, LIMIT_PRICE } = PriceMode;
/**
 * Each contract moves in steps of 1 and has a unit of 10, so one lot at 3500 is worth 35,000.
 */
const contract = (market: string, stkcode: string) => ({
  ...securityOf({ market, stkcode, buyunit: 1, minbuyqty: 1 } as Partial<Security>),
  ...{ name: stkcode, stktype: 'f', priceunit: 1, precision: 0, convertunit: 10 },
});
const steel = contract(marketFt.SHFE, 'rb2701');
const meal = contract(marketFt.DCE, 'm2701');
const index = contract(marketFt.CFFX, 'IF2701');
const sugar = contract(marketFt.ZCE, 'SR701');
/**
 * The best bid and ask lie one step either side of the last price. The far limits, 3200 and 3800,
 * make it plain when a market order has taken a limit as its price.
 */
const quote = { lastprice: 3500, buyprice1: 3499, saleprice1: 3501, maxrisevalue: 3800, maxdownvalue: 3200 };

/**
 * The 100,000 available is what the quantities that can be opened are reckoned from.
 */
const account = new TestAccount({ projectid: 1, busiflag: '1' }, { projectid: 1, t1insassetavl: 100_000 });
const send = vi.fn<OrderHost['send']>();
let clock: ManualClock;
let order: OrderModel;
/**
 * Filled by watchQuote below, so it can be called only once the model watches a contract.
 */
let tell: (quote: CachedQuote) => void;

// Everything that a test may change is made anew here: clock, mock, rules, settings and model. A
// choice kept by one test would otherwise reach the next.
beforeEach(() => {
  clock = new ManualClock(1_000_000);
  send.mockReset().mockResolvedValue([]);
  // Five lots are held, two of them from earlier days, which leaves three of today. The closing
  // tests count on this split.
  const { rules, cache } = testRules({
    accounts: [account],
    securities: [steel, meal, index, sugar],
    holdings: [{ projectid: 1, market: 'H', stkcode: 'rb2701', direction: 'B', t0stkavl: 5, t0stkavl_ft_yd_qty: 2 }],
    cache: {
      futures: () => ({ convertunit: 10, maxrisevalue: 3800 }),
      // The hedge rate of 0.05 is half the 0.1 for buying, which the placeholders below make
      // visible.
      futuresMargin: () => ({
        ...{ specu_buy: 0.1, specu_sell: 0.2, hedge_buy: 0.05, hedge_sell: 0.05, arbi_buy: 0.1, arbi_sell: 0.1 },
      }),
    },
  });
  const settings = new Map<string, unknown>();
  order = new OrderModel(futuresForm, {
    ...{ clock, rules, send, search: () => [] },
    cache: { ...cache, isRegistration: () => false, on: () => toDisposable(() => {}) } as unknown as OrderHost['cache'],
    accounts: { accounts: [{ asset: account }], onChange: () => toDisposable(() => {}), untick() {} },
    // Keeps the model's listener instead of sending anything, so no quote comes unless a test
    // calls tell.
    watchQuote(_stock, onQuote) {
      tell = onQuote;
      return toDisposable(() => {});
    },
    settings: { get: (key) => settings.get(key), set: (key, value) => settings.set(key, value) },
  });
  order.watch();
});

/**
 * The order matters: setting the contract makes the model watch it, and only then does tell lead
 * to its listener. The values come last, so a test can replace the single lot.
 */
const choose = (stock: typeof steel, values: TradeRow = {}) => {
  order.form.set({ stock, num: '1', ...values });
  tell({ ...quote, market: stock.market, stkcode: stock.stkcode } as CachedQuote);
};

// Market orders carry a limit of the day as their price: 3800 for those that open and 3200 for
// those that close, whichever side they are on. The price type differs by exchange and is empty
// for a limit order, which keeps the last price of 3500.
test.each<[typeof steel, string, string, TradeRow]>([
  [meal, f.MRKC, MARKET_PRICE, { price: 3800, priceType: 'k', td_close: '0', bsflagctrl: '2', positionType: 'B' }],
  [meal, f.MCPC, MARKET_PRICE, { price: 3200, priceType: 'k', td_close: '0', bsflagctrl: '3', positionType: 'B' }],
  [sugar, f.MCKC, MARKET_PRICE, { price: 3800, priceType: 'jj', bsflagctrl: '3', positionType: 'S' }],
  [index, f.MRPC, MARKET_PRICE, { price: 3200, priceType: 'h', bsflagctrl: '2', positionType: 'S' }],
  [steel, f.MCPC, LIMIT_PRICE, { price: 3500, priceType: '', td_close: '1', isOpen: false }],
])('%o %s in price mode %s', (stock, opType, priceMode, value) => {
  choose(stock, { opType, priceMode });
  expect(order.value).toMatchObject({ bsflag: opType, ...value });
});

// Opening on half the margin rate doubles the lots from 28 to 56. Closing counts today's 3 lots
// unless td_close asks for the earlier 2.
describe('what the account can do', () => {
  test.each<[string, TradeRow, string]>([
    ['opens on margin', { opType: f.MRKC }, '可开 28'],
    ['pays less to hedge', { opType: f.MRKC, hedgeflag: '1' }, '可开 56'],
    ['closes today’s lots', { opType: f.MCPC }, '可平 3'],
    ['closes the earlier ones', { opType: f.MCPC, td_close: '0' }, '可平 2'],
    ['is not told of four buttons', { FtPageType: 'Fourkey' }, ''],
  ])('%s', (_what, values, placeholder) => {
    choose(steel, values);
    expect(order.preValidData.placeholder).toBe(placeholder);
  });

  // Contract value is typed in units of 10,000: 80,000 over 35,000 a lot gives 2. Half of the 28
  // lots that the money allows is 14. Of today's 3 lots, 70 per cent is 2.1, so 2. Parts of a lot
  // are always cut off in these cases.
  test.each<[string, TradeRow, string, number]>([
    ['the value of its contracts', { numType: '2' }, '8', 2],
    ['a part of its money', { numType: '4' }, '50', 14],
    ['a part of what it holds', { opType: f.MCPC, numType: '5' }, '70', 2],
  ])('an order can be for %s', (_what, values, num, lots) => {
    choose(steel, values);
    order.form.set({ num });
    expect(order.orderData).toMatchObject([{ qty: lots, remark: '' }]);
  });

  test('a holding of both days is closed by two orders, each for its lots', () => {
    const holding = { kid: 'a', projectid: 1, market: 'H', stkcode: 'rb2701', direction: 'S', t0stkavl: 5 };
    // Buying back a short position takes the ask, 3501. Of the 5 lots the 2 earlier ones come
    // first with td_close 0, then 5 − 2 = 3 with td_close 1.
    const rows = closeRows({ quote: () => quote }, [{ ...holding, t0stkavl_ft_yd_qty: 2 }]);
    expect(rows).toMatchObject([
      { bsflag: f.MRPC, qty: 2, td_close: '0', price: 3501 },
      { bsflag: f.MRPC, qty: 3, td_close: '1' },
    ]);
    // The request must carry the row's td_close along, or the split into two orders would be lost
    // on the way out.
    expect(futuresRequest(rows[0]!, { remark: '止盈' })).toMatchObject({
      datas: [{ qty: 2, bsflag: f.MRPC, hedgeflag: '0' }],
      params: { td_close: '0', businclass: '4', investstrategy: '止盈' },
    });
  });
});

test('a contract of which no quote has come isn’t opened at the market, as if it took no margin', async () => {
  // Sets the form directly and not through choose, so no quote is delivered.
  order.form.set({ stock: meal, opType: f.MRKC, priceMode: MARKET_PRICE, num: '1' });
  expect(await order.form.submit()).toBe(false);
  expect([send.mock.calls.length, order.form.errorMsg]).toEqual([0, expect.stringContaining('没有行情')]);
  // The same order passes once its quote is here, which shows that the missing quote alone had
  // stopped it.
  choose(meal, { opType: f.MRKC, priceMode: MARKET_PRICE });
  expect(await order.form.submit()).toBe(true);
});

test('which lots one holding has that is closed says nothing of the next contract', () => {
  const holding = { projectid: 1, market: 'H', stkcode: steel.stkcode, direction: 'B', t0stkavl: 2 };
  // Both held lots are from earlier days, so taking the holding sets td_close to 0.
  expect(order.takeHolding({ ...holding, t0stkavl_ft_yd_qty: 2 })).toBe('');
  expect(order.value).toMatchObject({ td_close: '0', qty: 2 });
  // Another contract of the same exchange must go back to the default of 1; a td_close left over
  // from the holding would aim at lots that this contract may not have.
  choose(contract(marketFt.SHFE, 'cu2701'), { opType: f.MCPC });
  expect(order.value['td_close']).toBe('1');
});

test.each<[string, TradeRow, string, string]>([
  ['a price between two steps', { price: '3500.5' }, 'price', '请输入正确的价格（变动单位为1）'],
  ['a price of nothing', { price: '0' }, 'price', '请输入正确买卖价格！'],
  ['half a lot', { num: '1.5' }, 'num', '请输入正确数量！'],
  ['less than a contract is worth', { numType: '2', num: '3.4' }, 'num', '请输入正确合约价值！'],
  ['a step', { price: '3501' }, 'price', ''],
  ['a market order, whose price is the exchange’s', { priceMode: MARKET_PRICE, price: '3500.5' }, 'price', ''],
  ['what a contract is worth', { numType: '2', num: '3.5' }, 'num', ''],
])('%s', async (_what, values, field, fault) => {
  choose(steel);
  order.form.set(values);
  await order.form.submit();
  // A fault has to show both on the form and at its field, and nothing may be sent; without one
  // the order goes out exactly once.
  expect([order.form.errorMsg, order.form.$(field).error ?? '', send.mock.calls.length]).toEqual([
    fault,
    fault,
    fault ? 0 : 1,
  ]);
});

test('what is closed goes out at the other side’s price of that moment, and says when prices have stopped', () => {
  // The quote is replaced between the steps, and the closure hands out the current one, as a live
  // cache would.
  let now: CachedQuote | undefined = { ...quote, market: 'H', stkcode: 'rb2701' };
  const quotes = { quote: () => now } as unknown as ConstructorParameters<typeof OtherSidePrices>[0];
  const [row] = closeRows(quotes, [
    { kid: 'a', projectid: 1, market: 'H', stkcode: 'rb2701', direction: 'S', t0stkavl: 5 },
  ]);
  const prices = new OtherSidePrices(quotes);
  now = { ...now, saleprice1: 3510 };
  // The row still has the 3501 it was made with, while applied finds 3510. That gap is what
  // OtherSidePrices is for.
  expect([row!['price'], prices.applied(row!)['price'], prices.warningOf(row!)]).toEqual([3501, 3510, '']);
  now = { ...now, isOld: true };
  expect(prices.warningOf(row!)).toContain('行情中断');
  now = undefined;
  // With no quote left, the price falls back to the row's own 3501 and a warning says so.
  expect([prices.applied(row!)['price'], prices.warningOf(row!)]).toEqual([3501, expect.stringContaining('暂无行情')]);
  // Without a quote a row priced 3501 may still go, but one priced 0 has nothing to fall back on
  // and is a fault.
  expect([row!, { ...row, price: 0 }].map((one) => prices.faultOf(prices.applied(one)) !== '')).toEqual([false, true]);
});

test('prices of a list are here when each contract has one, and missing when one has none', async () => {
  const lines = new Map<string, { onQuote(quote: CachedQuote): void; onFault(fault: string): void }>();
  const prices = new ContractPrices(({ stkcode }, onQuote, onFault) => {
    lines.set(stkcode, { onQuote, onFault });
    return toDisposable(() => {});
  });
  // A listener has to be there first: look follows no contract while nobody listens, and would
  // answer at once.
  prices.onQuote(() => {});
  const told: unknown[] = [];
  const looking = prices.look([steel, meal]).then((answer) => told.push(answer));
  lines.get(steel.stkcode)!.onQuote(quote as CachedQuote);
  // Lets all pending promise callbacks run, so an answer given too early, after steel alone, would
  // be seen in the next line.
  await new Promise((resolve) => setImmediate(resolve));
  expect(told).toEqual([]);
  // A fault ends the waiting just as a quote does, but makes the answer undefined.
  lines.get(meal.stkcode)!.onFault('没有行情');
  await looking;
  // A later quote clears the fault, so the second look answers with an empty list without
  // following the contracts again.
  lines.get(meal.stkcode)!.onQuote(quote as CachedQuote);
  expect([...told, await prices.look([steel, meal])]).toEqual([undefined, []]);
});

test('a button that is pressed twice, or held down, is pressed once for its rows', () => {
  const presses = new SamePress(clock, 2000);
  const press = (wanted: string, after: number) => {
    clock.advance(after);
    return presses.isAgain(wanted);
  };
  // The third press comes 3000 after the first and still counts as a repeat, so each press starts
  // the 2000 anew. Other words are a new press at once.
  expect([press('平仓 a', 0), press('平仓 a', 1500), press('平仓 a', 1500), press('平仓 b', 10)]).toEqual([
    ...[false, true, true, false],
  ]);
  // Exactly 2000 later the period is over.
  expect([press('加仓 b', 10), press('加仓 b', 2000)]).toEqual([false, false]);
  clock.advance(2000);
  // Sets the clock back behind the last press. A negative gap mustn't count as a short one, or the
  // button would stay dead until the old time came round again.
  clock.setNow(0);
  expect(press('加仓 b', 0)).toBe(false);
  // After forget the same words count as new, although only 10 have passed.
  presses.forget();
  expect(press('加仓 b', 10)).toBe(false);
  // of two that were chosen one is left; then another is chosen
  const answers = [['a'], ['b'], ['c'], ['c']].map((meant) => presses.isAgain('通过', meant, [...meant, 'b']));
  // The first call gives a and b as its third argument, so b straight afterwards is a repeat. c
  // was in neither earlier call, so it is new once and a repeat the second time.
  expect(answers).toEqual([false, true, false, true]);
});

test('more of what is held is opened on its side, in any contract of its kind', () => {
  const { rules, cache } = testRules({
    accounts: [account],
    cache: {
      // The later contract has its own ask of 3600, so a price left over from the held one would
      // show up.
      quote: (_market, code) => ({ ...quote, saleprice1: code === 'rb2705' ? 3600 : 3501 }),
      futures: () => ({ convertunit: 10, maxrisevalue: 3800 }),
      futuresMargin: () => ({ specu_buy: 0.1, specu_sell: 0.2 }) as never,
    },
  });
  // The product is the first two letters of the code, which sets cu2701 apart from the two rb
  // contracts.
  const listed = ['rb2705', 'rb2701', 'cu2701'].map((stkcode) => ({
    ...{ market: 'H', stkcode, name: stkcode, productid: stkcode.slice(0, 2), expiredate: `20${stkcode.slice(2)}15` },
  }));
  const holding = { kid: 'a', projectid: 1, market: 'H', stkcode: 'rb2701', direction: 'B', t0stkavl: 2 };
  const [row] = openRows(cache, rules.futures, listed, [holding]);
  // Margin is price × lots × unit × rate: 3501 × 2 × 10 × 0.1 = 7002.
  expect(row).toMatchObject({ bsflag: f.MRKC, stkcode: 'rb2701', qty: 2, price: 3501, money: 7002, remark: '' });
  const choices = contractsOf(row!);
  expect(choices.map(({ value }) => value)).toEqual(['rb2701', 'rb2705']);
  // Takes the fields of the other contract as a user's choice would, then reckons again. 40 lots
  // need 3600 × 40 × 10 × 0.1 = 144,000, but 100,000 at 3600 a lot allows only 27, hence the
  // remark.
  const later = reckonOpening(cache, rules.futures, { ...row, ...choices[1]!.row, qty: 40 });
  expect(later).toMatchObject({ stkcode: 'rb2705', price: 3600, money: 144_000 });
  expect(later['remark']).toBe('指令数量超出账户最大可开数量27手，请确认核实');
});

const { GETPRICE, DO_ORDER } = futures_price_click;
/**
 * The first click setting now only takes the price, so the side follows from keepSide and not from
 * takeSide.
 */
const sameSide: LinkSettings = { ...futuresClicks, PriSingleClick1: GETPRICE, PriSingleClick2: DO_ORDER };
const fourKeys = { FtPageType: 'Fourkey', opType: f.MRPC };

// All three start from an order that buys to close. With the default clicks it turns to selling:
// still closing on the plain page, opening with four buttons. Taking only the price with four
// buttons opens on the buying side instead.
test.each<[string, TradeRow, LinkSettings, string]>([
  ['turns the side and keeps closing', { opType: f.MRPC }, futuresClicks, f.MCPC],
  ['opens against the level with four buttons', fourKeys, futuresClicks, f.MCKC],
  ['opens beside the level with them', fourKeys, sameSide, f.MRKC],
])('a click on the best bid %s', async (_what, values, settings, bsflag) => {
  choose(steel, values);
  const clicks = new BookClicks({ clock, settings: () => settings });
  clicks.click(futuresTarget(order), 3499, opTypeConst.Sale);
  // The manual clock stands still until it is moved, so no real time is spent here. The send is
  // then waited for, since it needn't happen within the same turn.
  clock.advance(300);
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(1));
  expect(send.mock.calls[0]![0].datas).toMatchObject([{ bsflag, price: 3499, qty: 1 }]);
});

test('behind the best prices the book has the next ones, within the day’s limits', () => {
  // Steps of 0.2 against limits that lie between two steps show that a level is dropped and not
  // moved to the limit: 3499.2 is below 3499.3 and 3501 above 3500.9, so both become 0.
  const known = { market: 'F', stkcode: 'IF2701', buyprice1: 3500, buyvolume1: 7, saleprice1: 3500.4 };
  const made = withLevels({ ...known, maxrisevalue: 3500.9, maxdownvalue: 3499.3 }, { priceunit: 0.2, precision: 1 });
  const side = (name: string) => [1, 2, 3, 4, 5].map((level) => made[`${name}price${level}`]);
  expect(side('buy')).toEqual([3500, 3499.8, 3499.6, 3499.4, 0]);
  expect(side('sale')).toEqual([3500.4, 3500.6, 3500.8, 0, 0]);
  // The volume told for the best price stays, while the made levels get 0.
  expect([made['buyvolume1'], made['buyvolume2']]).toEqual([7, 0]);
  // (3465 − 3500) / 3500 is −1 per cent. A settlement of 0 gives an empty text, as there is
  // nothing to divide by.
  expect(riseOf({ ...known, lastprice: 3465, presettprice: 3500 })).toBe('-1.00%');
  expect(riseOf({ ...known, lastprice: 3465, presettprice: 0 })).toBe('');
});

// The last two cases are unfinished input: a lone minus and a trailing point must survive
// cleaning, or nobody could type on to a negative number or a fraction.
test.each([
  ['1.234', 'Float', '1.23'],
  ['12a', 'Float', '12'],
  ['-1a2', 'IntegerMinus', '-12'],
  ['-12', 'Integer', '12'],
  ['-', 'FloatMinus', '-'],
  ['0.', 'Float', '0.'],
] as const)('%s typed as %s', (text, kind, cleaned) => {
  expect(cleanCode(text, kind)).toBe(cleaned);
});
