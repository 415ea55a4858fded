/*
 * Drives a `FastTrade` with the real rules and settings, while sender, quotes, account and firm
 * are under the control of the tests. They share module variables such as `holding`, `money`,
 * `ends` and `leaving`, which the host from `open` reads at the moment it is asked, so a test can
 * change the world after opening. The usual path is `open`, `pick`, a fired quote, keys, `settle`,
 * and then a look at what `sent` collected. Timers move only with `clock.advance`, promises only
 * with `settle`; many cases need both, in that order. The last tests call the helpers for cancels
 * and kinds of orders directly.
 */
import type { CachedQuote, RowOutcome } from '@ob/trade';
import {
  Asset,
  accountBusiFlag,
  asset_path_type,
  BOUNCE,
  bsFlagConst,
  CashType,
  Emitter,
  PBDicts as F,
  ManualClock,
  opTypeConst,
  READING,
  SAME_PRESS,
  type Security,
  toDisposable,
  userPostsOf,
} from '@ob/trade';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import type { SendOrder } from '../../order-entry/common/contracts';
import { CounterReturns } from '../../order-entry/common/counter-returns';
import { createOrderRules } from '../../rules/common/registry';
import { type OrderEnd, restOf } from './cancel-reorder';
import { chooseCancels, inOrder } from './choose-cancels';
import { FINANCED_AND_OWN, nextKinds } from './fast-business';
import { FastSettings } from './fast-settings';
import { FastTrade, type FastTradeHost } from './fast-trade';
import { fastGroups, fastKeys } from './settings-fields';

const named = (over: Partial<Security>) => ({ name: '某证券', precision: 2, ...securityOf(over) });
const bank = named({});
const other = named({ stkcode: '600001' });
/**
 * At least 200 shares, then any number in steps of one. Tests use it where an amount below the
 * minimum must be raised or can't be split off.
 */
const star = named({ stkcode: '688001', buyunit: 1, minbuyqty: 200 });
/**
 * Describes `bank` unless told otherwise: a buyer pays 10.01, a seller gets 9.99, and the day's
 * limits are 11 and 9. A quote for another security has to name its `stkcode`.
 */
const quoteOf = (over: Partial<CachedQuote> = {}): CachedQuote => ({
  ...{ market: bank.market, stkcode: bank.stkcode, lastprice: 10, closeprice: 10, maxrisevalue: 11, maxdownvalue: 9 },
  ...{ buyprice1: 9.99, saleprice1: 10.01, ...over },
});

let money: number;
/**
 * `t1insassetavl` is a getter, so a new value of `money` shows in an account that is already open.
 * The trade may still need a `recheck` to count with it.
 */
class Account extends Asset {
  getCollateral = () => ({});
  getTargetStock = () => ({ creditfundctrl: '0' });
  readonly detail = {
    get t1insassetavl() {
      return money;
    },
  };
}

let clock: ManualClock;
let quotes: Emitter<CachedQuote>;
let faults: Emitter<string>;
let holding: number;
let hasAccount = true;
const accountChange = new Emitter<void>();
/**
 * What the cancelled orders were. The defaults match the usual purchase of 9900 at 10.01, so a
 * test with another quantity has to set them to fit its own order.
 */
let cancelled = { ordered: 9900, cancelled: 9900, price: 10.01, isSame: true };
let isWithDealer = false;
let leaving: readonly string[] = [];
let isCancelRefused = false;
/**
 * How each order ended, by its id. An order without an entry is still open, so `ends.clear()`
 * makes an id usable for another round.
 */
const ends = new Map<string, OrderEnd>();
const send = vi.fn<SendOrder>();
const mayTrade = vi.fn(async () => true);
const countMost = vi.fn<FastTradeHost['countMost']>();
const queryMoney = vi.fn<FastTradeHost['queryMoney']>();
const orderAllIn = vi.fn<FastTradeHost['orderAllIn']>();

/**
 * Owed are 700 shares on the buying side and 3000 of money on the selling side. The second becomes
 * a number of shares only by the price.
 */
const returns = {
  queryMaxOrderQty: async () => ({ amount: 5000, fault: '' }),
  queryOwed: async (_account: unknown, isBuy: boolean) => (isBuy ? { owed: 700 } : { debt: 3000 }),
};

const usual = { isSaved: '1', balance_default: '100000' };

/**
 * Opens a trade that is already being watched. `stored` goes over the usual settings, which name a
 * purchase of 100000; an empty `balance_default` removes that amount. The last argument also
 * switches to the credit rules.
 */
function open(stored: Record<string, string> = {}, busiflag: string = accountBusiFlag.stock, isForDayTraders = false) {
  const account = new Account({ projectid: 1, busiflag, fundacctstatus: '0' });
  const cache = {
    stock: (_market: string, code: string) => [bank, other, star].find(({ stkcode }) => stkcode === code),
    asset: () => account,
    holding: () => ({ t0stkavl: holding }),
    quote: () => undefined,
    isRegistration: () => true,
    isContinuousAuction: () => true,
    on: () => toDisposable(() => {}),
    ...{ placedInstrs: () => [], getCreditContract: () => new Map() },
  } as never;
  const rules = createOrderRules({
    ...{ cache, clock, requests: {} as never, adapter: {} as never },
    ...{ userId: () => 7, isTrader: () => false, posts: () => userPostsOf('im') },
  });
  const fast = new FastSettings({
    ...{
      groups: fastGroups([]),
      keys: fastKeys,
      stored: () => ({ ...usual, ...stored }),
      store: () => {},
      hasMenu: () => true,
    },
  });
  const trade = new FastTrade({
    ...{ clock, cache, rules, send, mayTrade, fast, isForDayTraders, search: () => [] },
    accounts: {
      // Read anew each time, so a test sets `hasAccount` first and then fires `accountChange` to
      // have the trade look again.
      get accounts() {
        return hasAccount ? [{ asset: account }] : [];
      },
      ...{ onChange: accountChange.event, untick() {} },
    },
    // The security that is asked for is ignored, so each listener hears whatever is fired.
    // Disposing has to end both subscriptions, or a screen that was left would go on hearing
    // prices.
    watchQuote(_stock, onQuote, onFault) {
      const listening = [quotes.event(onQuote), faults.event(onFault)];
      return toDisposable(() => {
        for (const one of listening) one.dispose();
      });
    },
    settings: { get: () => undefined, set: () => {} },
    rulesOf: () => (isForDayTraders ? rules.crdt : rules.instr.common),
    countMost,
    creditOf: () => ({ contracts: () => undefined as never, returns: new CounterReturns(returns, clock, cache) }),
    orderAllIn,
    queryMoney,
    endOf: (kid) => ends.get(kid) ?? 'open',
    isWithDealer: () => isWithDealer,
    // The id `other` stands for an order that is not the trader's own last one, whatever `isSame`
    // says for the rest.
    cancelledOf: (kid) => ({ ...cancelled, isSame: cancelled.isSame && kid !== 'other' }),
    // What was cancelled is capped by what was ordered, because a chase can take the same shares
    // back twice: 700 ordered and 1400 cancelled leave 700. The id `other` adds 500 of its own,
    // which would show in a quantity that counted it by mistake.
    restOf(kids) {
      const others = kids.includes('other') ? 500 : 0;
      const left = Math.min(cancelled.ordered, cancelled.cancelled);
      return { instructed: cancelled.ordered + others, left: left + others };
    },
    // A cancel that is still under way. An id drops out as soon as `ends` knows its fate, and
    // `refused` names order 1 while the flag is up.
    leaving: () => ({ kids: leaving.filter((kid) => !ends.has(kid)), refused: isCancelRefused ? ['1'] : [] }),
  });
  return { trade, watching: trade.watch() };
}

/** A security, a while before anything else is done. */
async function pick(trade: FastTrade): Promise<void> {
  await trade.choose(bank);
  // An Enter right after the choice of a security is taken as meant for the code field. Without
  // this wait the first Enter of nearly any test would order nothing.
  clock.advance(800);
}
/** What went out: side, price and quantity of each order. */
const sent = () => send.mock.calls.map(([{ datas }]) => [datas![0]!['bsflag'], datas![0]!['price'], datas![0]!['qty']]);
/** Everything is answered. */
const settle = () => new Promise((resolve) => setImmediate(resolve));

// New emitters cut off the trades of earlier tests, which would otherwise hear the quotes of this
// one. `mockReset` also drops answers that were queued for one call and never used.
beforeEach(() => {
  clock = new ManualClock(1_000_000);
  [quotes, faults] = [new Emitter(), new Emitter()];
  holding = 0;
  money = 1_000_000;
  hasAccount = true;
  ends.clear();
  isWithDealer = false;
  leaving = [];
  isCancelRefused = false;
  cancelled = { ordered: 9900, cancelled: 9900, price: 10.01, isSame: true };
  countMost.mockReset().mockResolvedValue({ amount: 0, fault: '' });
  queryMoney.mockReset().mockResolvedValue(0);
  orderAllIn.mockReset().mockResolvedValue({ row: {}, state: 'done', reason: '' });
  mayTrade.mockReset().mockResolvedValue(true);
  send.mockReset().mockResolvedValue([{ row: {}, state: 'done', reason: '' }]);
});

describe('a key and Enter', () => {
  // nor is a figure of that price marked to be written over
  test('are an order that no cancel finds until it has left, and a price typed before its answer stays', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    // Filled in by the promise below, so that the test decides when the sender answers.
    let answer = (_outcomes: Awaited<ReturnType<SendOrder>>) => {};
    send.mockReturnValue(new Promise((resolve) => (answer = resolve)));
    trade.enter();
    await settle();
    expect(trade.isLeaving).toBe(true);
    // The sender calls `left` when the order is out, which is before its answer. From then on a
    // cancel can find it, so `isLeaving` has to end here and not with the answer.
    send.mock.lastCall![1].left!();
    expect(trade.isLeaving).toBe(false);
    trade.now.typePrice('10.1');
    const { filled } = trade.now;
    answer([{ row: {}, state: 'done', reason: '' }]);
    await settle();
    // The late answer may neither touch the typed price nor the figure that was filled in,
    // otherwise the trader's next digits would replace his own price.
    expect([trade.now.filled, trade.now.isRepriced, trade.now.form.values.price]).toEqual([filled, true, '10.1']);
  });

  test('are one order, however often Enter comes; a key for the side begins the next one', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    // The form stays as it was ordered, so the four further presses repeat the same order and are
    // turned away with a message. Only the key for the side makes it a new one.
    for (let press = 0; press < 5; press++) {
      trade.enter();
      await settle();
    }
    expect(sent()).toEqual([['0B', 10.01, 9900]]);
    expect(trade.now.form.errorMsg).toContain('已下单');
    quotes.fire(quoteOf({ saleprice1: 10.1 }));
    trade.prepare('Buy');
    trade.enter();
    await settle();
    // Plain division gives 100000 / 10.1 = 9900.99, yet 9800 is right: a part is kept back for
    // fees first, which takes the result below 9900 before it is cut to whole lots.
    expect(sent()[1]).toEqual(['0B', 10.1, 9800]);
  });

  test('are in one what a click on the button of a side is: each is an order, but for a hand that trembles', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    const counts: number[] = [];
    // The clicks come at 0, 0, 300 and 1000 ms. For those without a wait the count is read before
    // anything is settled, which shows that the first click sends at once and that the second is
    // stopped without the help of an answer.
    for (const wait of [0, 0, 300, 700]) {
      clock.advance(wait);
      trade.order('Buy');
      if (wait) await settle();
      counts.push(sent().length);
      await settle();
    }
    expect(counts).toEqual([1, 1, 1, 2]);
  });

  test('order nothing after a click that was for a cancel, which found nothing', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.enter();
    await settle();
    // An empty list is a cancel key that found no order to take back. The trader probably believes
    // that his order is gone, so the next press must not double it.
    trade.cancelling([]);
    trade.order('Buy');
    expect(trade.now.form.errorMsg).toContain('未再次下单');
    // Time alone doesn't lift this: half a minute later Enter still repeats the old order. A new
    // click on the side's button is a fresh wish and goes out.
    clock.advance(30_000);
    trade.enter();
    await settle();
    expect(sent().length).toBe(1);
    trade.order('Buy');
    await settle();
    expect(sent().length).toBe(2);
  });

  test('order nothing after a cancel that found nothing, also where a hand has trembled on the button before', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.enter();
    await settle();
    trade.order('Buy');
    await settle();
    // The trembling click was ignored long ago and must not count as the fresh wish that a later
    // click would be. The changed price doesn't help either, since the cancel came before it.
    clock.advance(12_000);
    trade.cancelling([]);
    trade.now.typePrice('10.1');
    trade.order('Buy');
    await settle();
    expect([sent().length, trade.now.form.errorMsg]).toEqual([1, expect.stringContaining('未再次下单')]);
  });

  test('order nothing after cancels that found nothing, at whatever price, however often that comes', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.enter();
    await settle();
    trade.cancelling([]);
    trade.now.typePrice('10.05');
    // Each round is Enter, two seconds, and another cancel that finds nothing. No round may wear
    // the block down; the key for the side ends it.
    for (let time = 0; time < 3; time++) {
      trade.enter();
      expect(trade.now.form.errorMsg).toContain('未再次下单');
      clock.advance(2000);
      trade.cancelling([]);
    }
    expect(sent().length).toBe(1);
    trade.prepare('Buy');
    trade.enter();
    await settle();
    expect(sent().length).toBe(2);
  });

  test('order nothing after the second of two cancels that found nothing, for as long as after the first', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.enter();
    await settle();
    trade.cancelling([]);
    clock.advance(2700);
    trade.cancelling([]);
    // Now 3900 ms have passed since the first cancel but 1200 since the second. With the usual
    // `cancle_order_time` of 3000 the block would be over if it were still counted from the first.
    clock.advance(1200);
    trade.now.typePrice('10.05');
    trade.enter();
    await settle();
    expect([sent().length, trade.now.form.errorMsg]).toEqual([1, expect.stringContaining('未再次下单')]);
  });

  test('order in another security after a cancel that found nothing there, whatever became of the last one', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.enter();
    await settle();
    trade.cancelling(['1']);
    ends.set('1', 'filled');
    clock.advance(20_000);
    // The cancel and the filled order belong to the security that was left. Were they carried
    // over, the empty cancel here would block an order that has nothing to do with them.
    await trade.choose(other);
    clock.advance(800);
    quotes.fire(quoteOf({ stkcode: other.stkcode }));
    trade.now.typePrice('10.05');
    trade.cancelling([]);
    trade.enter();
    await settle();
    expect([trade.now.form.errorMsg, sent().length]).toEqual(['', 2]);
  });

  test('order the same once more at once, and say so where the first one still has no answer', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    const order = async () => {
      trade.prepare('Buy');
      trade.enter();
      await settle();
    };
    await order();
    await order();
    expect(sent()).toEqual([
      ['0B', 10.01, 9900],
      ['0B', 10.01, 9900],
    ]);
    // From here the sender never answers. A bare second Enter is a bouncing key and stays silent,
    // whereas the side's key with Enter is a real wish that isn't fulfilled, so the trader is
    // told.
    send.mockReturnValue(new Promise(() => {}));
    await order();
    trade.enter();
    expect([sent().length, trade.now.form.news]).toEqual([3, '']);
    await order();
    expect([sent().length, trade.now.form.news]).toEqual([3, '上一笔处理期间再按的键未另外提交，请先核对上一笔']);
  });

  test('order the same once more where the answer to the first one came between them', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    let answer = () => {};
    send.mockImplementationOnce(async () => {
      await new Promise<void>((resolve) => (answer = resolve));
      return [{ row: {}, state: 'done', reason: '' }];
    });
    trade.prepare('Buy');
    trade.enter();
    await settle();
    // The next order is begun while the first still has no answer. That answer must not mark the
    // new form as already ordered, or the Enter below would be turned away as a repetition.
    trade.prepare('Buy');
    answer();
    await settle();
    trade.enter();
    await settle();
    expect([sent().length, trade.now.form.errorMsg]).toEqual([2, '']);
  });

  test('order again what was taken back, also where its trader had said no to the same before he heard of it', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    const outcome = { row: { projectid: 1 }, state: 'unknown', reason: '' } as const;
    let hear = (_: RowOutcome) => {};
    const later = new Promise<RowOutcome>((resolve) => (hear = resolve));
    // The first order ends as `unknown` with a `later` answer to come; the second, the same again,
    // is kept back by its trader. Only then does the first turn out to be done.
    for (const answer of [{ ...outcome, later }, { ...outcome, state: 'kept' } as const]) {
      send.mockResolvedValueOnce([answer]);
      trade.prepare('Buy');
      trade.enter();
      await settle();
      clock.advance(5000);
    }
    hear({ ...outcome, state: 'done' });
    await settle();
    trade.cancelling(['1']);
    ends.set('1', 'cancelled');
    clock.advance(1000);
    // Order 1 is cancelled, so this Enter replaces it. The third call is that replacement; the
    // refusal of the second must not stand in its way.
    trade.enter();
    await settle();
    clock.advance(1000);
    await settle();
    expect([sent().length, trade.now.form.errorMsg]).toEqual([3, '']);
  });

  test('order nothing while another order is on its way, and say so', async () => {
    send.mockReturnValue(new Promise(() => {}));
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.enter();
    await settle();
    trade.enter();
    expect(trade.now.form.news).toBe('');
    // The unchanged second Enter was silent as a mere repetition. With another quantity the press
    // means something new, so the form has to say that nothing more was sent.
    trade.now.typeNum('200');
    trade.enter();
    expect([sent().length, trade.now.form.news]).toEqual([1, '上一笔处理期间再按的键未另外提交，请先核对上一笔']);
  });

  test('say that there is no account only until one is chosen', async () => {
    hasAccount = false;
    const { trade } = open();
    await pick(trade);
    trade.enter();
    expect(trade.now.form.errorMsg).toBe('请先选择交易账户');
    hasAccount = true;
    accountChange.fire();
    expect(trade.now.form.errorMsg).toBe('');
  });

  test('order what the trader wants, at the price that he wants, as far as the account can', async () => {
    holding = 700;
    // Of the prices in the quote only 9.99 with the offset of 0.02 gives the expected 10.01. The
    // sale asks for 1000 but goes out with 700, since no more is held.
    const { trade } = open({
      ...{ balance_default: '', buy_amount_default: '300', buy_price_level: 'F', buy_price_level_offset: '0.02' },
      sell_amount_default: '1000',
    });
    await pick(trade);
    quotes.fire(quoteOf());
    trade.enter();
    trade.prepare('Sale');
    trade.enter();
    await settle();
    expect(sent()).toEqual([
      ['0B', 10.01, 300],
      ['0S', 9.99, 700],
    ]);
  });

  test('go no further than a limit of the day, whatever the trader adds to the price that he follows', async () => {
    const { trade } = open({ buy_price_level_offset: '0.02', sell_price_level_offset: '-0.02' });
    await pick(trade);
    // nobody sells
    quotes.fire(quoteOf({ lastprice: 11, saleprice1: 0, buyprice1: 11 }));
    trade.enter();
    await settle();
    // nobody buys
    quotes.fire(quoteOf({ lastprice: 9, saleprice1: 9, buyprice1: 0 }));
    trade.prepare('Sale');
    expect([sent()[0]?.[1], trade.now.form.values.price]).toEqual([11, '9.00']);
  });

  test('keep a quantity that was typed, until the next order begins', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.now.typeNum('200');
    // A step changes the price, but a typed quantity is the trader's own and isn't counted again.
    // The side's key discards both and returns to 10.01 and 9900.
    trade.now.stepPrice(1);
    expect([trade.now.form.values.price, trade.now.form.values.num]).toEqual(['10.02', '200']);
    trade.prepare('Buy');
    expect([trade.now.form.values.price, trade.now.form.values.num]).toEqual(['10.01', '9900']);
  });

  test('begin anew at a security that the trader comes back to, whatever he had typed there', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.now.typePrice('9.5');
    trade.now.typeNum('300');
    await trade.choose(other);
    quotes.fire(quoteOf({ stkcode: other.stkcode, saleprice1: 10.5 }));
    expect(trade.now.form.values.num).toBe('9500');
    // Coming back shows no quantity until a new quote arrives, because the price known from before
    // can't be relied on. After the quote it is the default again and not the 300 typed earlier.
    await pick(trade);
    expect(trade.now.form.values.num).toBe('');
    quotes.fire(quoteOf());
    expect([trade.now.form.values.price, trade.now.form.values.num]).toEqual(['10.01', '9900']);
    // The feed breaks after the price was filled in, so the figure in the form is no longer
    // current and Enter must send nothing.
    faults.fire('行情中断');
    trade.enter();
    await settle();
    expect(sent()).toEqual([]);
  });

  test('stay one order when one that was begun before on the other side is kept back late', async () => {
    holding = 700;
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    let answer: (outcomes: Awaited<ReturnType<SendOrder>>) => void = () => {};
    send.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
    trade.enter();
    trade.prepare('Sale');
    trade.enter();
    await settle();
    // The purchase is kept back only after the sale has gone out. Undoing its mark must touch the
    // buying side alone; if it freed the sale as well, the next Enter would sell twice.
    answer([{ row: {}, state: 'kept', reason: '已取消' }]);
    await settle();
    clock.advance(1000);
    trade.enter();
    await settle();
    expect(sent().map(([side]) => side)).toEqual(['0B', '0S']);
  });

  test('send no price from a quote when these have stopped, but one that was typed', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    faults.fire('行情中断');
    // A step from a quoted price is still built on that quote, so it doesn't count as named by the
    // trader. Typing 10 does, and goes out although the feed is down.
    trade.now.stepPrice(-1);
    trade.enter();
    await settle();
    expect([sent(), trade.now.form.errorMsg]).toEqual([[], expect.stringContaining('行情中断')]);
    trade.now.typePrice('10');
    trade.enter();
    await settle();
    expect(sent()).toEqual([['0B', 10, 9900]]);
  });

  test('make no price out of none by the keys for more and less', async () => {
    holding = 700;
    const { trade } = open();
    await pick(trade);
    trade.prepare('Sale');
    // No quote has come, so the price field is empty. Counting a step from zero would give 0.01,
    // which could go out as a real price.
    trade.now.stepPrice(1);
    trade.enter();
    await settle();
    expect([sent(), trade.now.form.values.price]).toEqual([[], '']);
  });

  test('never order at a price from before an outage, also where a key has filled it in meanwhile', async () => {
    // Once the trader only waits, once he presses the side's key during the outage. The second
    // could wrongly make the old price look freshly taken.
    for (const press of [() => {}, (trade: FastTrade) => trade.prepare('Buy')]) {
      send.mockClear();
      const { trade } = open();
      await pick(trade);
      quotes.fire(quoteOf());
      faults.fire('行情中断');
      press(trade);
      quotes.fire(quoteOf({ saleprice1: 10.5 }));
      trade.enter();
      await settle();
      // The first Enter after the outage only shows the new price and asks for another one. After
      // 500 ms the next Enter goes out at 10.5 with 9500 shares.
      expect([sent(), trade.now.form.errorMsg]).toEqual([[], expect.stringContaining('再按回车')]);
      clock.advance(500);
      trade.enter();
      await settle();
      expect(sent()).toEqual([['0B', 10.5, 9500]]);
    }
  });

  test.each<[string, (trade: FastTrade) => void]>([
    [
      'made by steps in an outage',
      ({ now }) => {
        faults.fire('行情中断');
        // Thirty steps of 0.01 lead from 10.01 to 9.71. So many steps make a price of the trader's
        // own, which no later quote may replace.
        for (let steps = 0; steps < 30; steps++) now.stepPrice(-1);
      },
    ],
    [
      'made by steps in an outage and after it',
      ({ now }) => {
        faults.fire('行情中断');
        for (let steps = 0; steps < 30; steps++) {
          // The feed comes back after twenty steps with 10.5. The remaining ten have to go on from
          // 9.81, otherwise the result wouldn't be 9.71.
          if (steps === 20) quotes.fire(quoteOf({ saleprice1: 10.5 }));
          now.stepPrice(-1);
        }
      },
    ],
    [
      'made by steps from one that had stood for a minute',
      ({ now }) => {
        clock.advance(60_000);
        quotes.fire(quoteOf({ saleprice1: 10.5 }));
        for (let steps = 0; steps < 30; steps++) now.stepPrice(-1);
      },
    ],
    [
      'clicked a minute ago',
      ({ now }) => {
        now.takePrice(9.71);
        clock.advance(60_000);
      },
    ],
    [
      'clicked a minute ago, where another one had been typed',
      ({ now }) => {
        now.typePrice('9.5');
        // A clicked price takes the place of the typed one, and with it the question about its
        // age.
        now.takePrice(9.71);
        clock.advance(60_000);
      },
    ],
  ])('keep a price that was %s, and order at it when its user has been asked', async (_what, setPrice) => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    setPrice(trade);
    quotes.fire(quoteOf({ saleprice1: 10.5 }));
    // the second is a key that bounces
    for (const ms of [0, 100, READING]) {
      // Checked before each press: the first Enter asks, the one 100 ms later is too quick to be
      // an answer, and only the one a further `READING` later sends.
      expect([sent(), trade.now.form.values.price]).toEqual([[], '9.71']);
      clock.advance(ms);
      trade.enter();
      await settle();
    }
    expect(sent()).toEqual([['0B', 9.71, 10200]]);
  });

  test('ask nobody about a price that he has just clicked or made by steps, also where he was asked about the one before', async () => {
    for (const setPrice of [({ now }: FastTrade) => now.takePrice(9.71), ({ now }: FastTrade) => now.stepPrice(1)]) {
      send.mockClear();
      const { trade } = open();
      await pick(trade);
      quotes.fire(quoteOf());
      clock.advance(60_000);
      quotes.fire(quoteOf({ saleprice1: 10.5 }));
      trade.enter();
      await settle();
      // The trader was just asked about the old price. Naming one now answers that question, so
      // the following Enter needs neither a second press nor a wait.
      setPrice(trade);
      trade.enter();
      await settle();
      expect(sent()).toHaveLength(1);
    }
  });

  test('order nothing that nobody has named: who never saved his settings types the quantity', async () => {
    holding = 700;
    // An empty `isSaved` means that these settings are only defaults, and no quantity may be taken
    // from them. With `isSaved` set, the same empty amount means all that the account can buy, as
    // the end of the test shows.
    const { trade } = open({ isSaved: '', balance_default: '' });
    await pick(trade);
    quotes.fire(quoteOf());
    for (const side of ['Buy', 'Sale'] as const) {
      trade.prepare(side);
      trade.enter();
      await settle();
      expect([sent(), trade.now.form.errorMsg]).toEqual([[], '请填写委托数量']);
    }
    const saved = open({ balance_default: '' }).trade;
    await pick(saved);
    quotes.fire(quoteOf());
    expect(saved.now.form.values.num).toBe(String(saved.now.most));
  });

  test('leave no refusal on the side that the trader has left, but what is unknown', async () => {
    holding = 700;
    for (const state of ['refused', 'unknown'] as const) {
      // A refused order left nothing behind, so its message goes when the trader turns to the
      // sale. An unknown one may rest at the exchange, so its warning stays until he begins anew
      // on that side.
      send.mockResolvedValueOnce([{ row: {}, state, reason: '可用不足' }]);
      const { trade } = open();
      await pick(trade);
      quotes.fire(quoteOf());
      trade.enter();
      await settle();
      expect(trade.sides.Buy.form.errorMsg).not.toBe('');
      trade.prepare('Sale');
      expect(trade.sides.Buy.form.errorMsg !== '').toBe(state === 'unknown');
      trade.prepare('Buy');
      expect(trade.sides.Buy.form.errorMsg).toBe('');
    }
  });

  test('never order at the price that stood there when the screen was left', async () => {
    const { trade, watching } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    // Nobody listens to quotes from here on, so after the return the old 10.01 may be far off.
    // Enter sends nothing until a fresh quote has come.
    watching.dispose();
    trade.watch();
    trade.enter();
    await settle();
    expect(sent()).toEqual([]);
    quotes.fire(quoteOf({ saleprice1: 10.5 }));
    trade.enter();
    await settle();
    expect(sent()).toEqual([['0B', 10.5, 9500]]);
  });

  test('look at a price again that has stood for a while, and say so', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    clock.advance(60_000);
    // The time of day is put back although a minute has passed. The price must still count as old,
    // so its age can't rest on the time of day alone.
    clock.setNow(0);
    quotes.fire(quoteOf({ saleprice1: 10.2 }));
    // the second is a key that bounces
    for (const ms of [0, 100]) {
      clock.advance(ms);
      trade.enter();
      await settle();
      expect([sent(), trade.now.form.values.price]).toEqual([[], '10.20']);
      expect(trade.now.form.errorMsg).toContain('再按回车');
    }
    // Together with the 100 ms above this is half a second after the question, long enough for the
    // Enter to be an answer to it.
    clock.advance(400);
    trade.enter();
    await settle();
    expect(sent()).toEqual([['0B', 10.2, 9700]]);
  });

  test('take no old price for a new one where the trader has only come back to its field', async () => {
    const { trade } = open({ auto_flush_price: '0' });
    await pick(trade);
    quotes.fire(quoteOf());
    clock.advance(60_000);
    quotes.fire(quoteOf({ saleprice1: 10.2 }));
    trade.prepare('Buy');
    // Focusing the field names no price, and neither does the side's key. If one of them renewed
    // the age, the figure from a minute ago would go out without a question.
    trade.now.focusPrice();
    trade.enter();
    await settle();
    expect(sent()).toEqual([]);
    expect(trade.now.form.errorMsg).toContain('再按回车');
  });

  test('take no old price for a new one where an order has gone out at it since', async () => {
    const { trade } = open({ auto_flush_price: '0' });
    await pick(trade);
    quotes.fire(quoteOf());
    clock.advance(40_000);
    trade.enter();
    await settle();
    expect(sent()).toHaveLength(1);
    quotes.fire(quoteOf({ saleprice1: 10.2 }));
    // The quote is now 70 seconds old, though the order at it was only 30 seconds ago. Ordering at
    // a price doesn't make it newer.
    clock.advance(30_000);
    trade.prepare('Buy');
    trade.enter();
    await settle();
    expect(sent()).toHaveLength(1);
    expect(trade.now.form.errorMsg).toContain('再按回车');
  });

  test('are no order when the Enter was meant for the code', async () => {
    const { trade } = open();
    // Chosen directly and not with `pick`, whose wait would hide what is tested here: the Enter
    // that confirms the code, and its bounce just under `BOUNCE` later, must not order.
    await trade.choose(bank);
    quotes.fire(quoteOf());
    // the second is a key that bounces
    for (const ms of [0, BOUNCE - 1]) {
      clock.advance(ms);
      trade.enter();
      await settle();
      expect(sent()).toEqual([]);
    }
    clock.advance(120);
    trade.enter();
    await settle();
    expect(sent()).toHaveLength(1);
  });

  test('take no security of which the trader was told that he may not', async () => {
    mayTrade.mockResolvedValue(false);
    const { trade } = open();
    expect(await trade.choose(bank)).toBe(false);
    // A refused security must not stay on either side, or the next Enter could order it all the
    // same.
    expect(Object.values(trade.sides).map(({ stock }) => stock)).toEqual([undefined, undefined]);
  });
});

// The two cases differ only in `cash_type`, which decides whether a margin sale is sent as `RQMC`
// or as `ZXRQMC`.
test.each([
  ['any', {}, bsFlagConst.RQMC],
  ['those kept for the account', { cash_type: '2' }, bsFlagConst.ZXRQMC],
])('short sales borrow what the trader has set: %s', async (_which, stored, bsflag) => {
  const { trade } = open(stored, accountBusiFlag.credit);
  await pick(trade);
  trade.prepare('Sale');
  trade.takeKind('Sale', opTypeConst.MarginSale);
  expect(trade.now.bsflag).toBe(bsflag);
});

describe('an order of all that the account can', () => {
  function allIn(busiflag?: string) {
    const { trade } = open({}, busiflag);
    // The setting has to be on before the form is switched to ordering all, as it belongs to the
    // settings that hold and not to the form.
    trade.now.fast.apply({ backstageAllInOrder: '1' });
    trade.now.setAllIn(true, false);
    return trade;
  }

  test('needs no quantity: its money may still stand in what is cancelled first', async () => {
    const trade = allIn();
    // With no money the usual count gives nothing to buy, which would stop a normal order. Here
    // the quantity is left to the receiver of `orderAllIn`, so the empty count must not be a
    // fault.
    money = 0;
    await pick(trade);
    quotes.fire(quoteOf());
    trade.now.setAllIn(true, true);
    trade.order('Buy');
    await settle();
    expect([trade.now.form.errorMsg, orderAllIn.mock.calls.length]).toEqual(['', 1]);
  });

  test('doesn’t go out where the account can’t have it: the firm would take back what rests first', async () => {
    const trade = allIn();
    await pick(trade);
    quotes.fire(quoteOf());
    // The freeze is found by the local rules, so `orderAllIn` isn't even called. Relying on a
    // refusal from the other end would come too late, after resting orders were taken back.
    Object.assign(trade.account!, { isFreeze: '1' });
    trade.now.setAllIn(true, true);
    trade.order('Buy');
    await settle();
    expect([trade.now.form.errorMsg, orderAllIn.mock.calls.length]).toEqual(['账户已冻结，不能下单', 0]);
  });

  test('is one for a double click, also when its answer comes in between', async () => {
    const trade = allIn();
    await pick(trade);
    quotes.fire(quoteOf());
    for (const _click of [1, 2]) {
      trade.order('Buy');
      await settle();
    }
    expect(orderAllIn.mock.calls.length).toBe(1);
    // The second click came after the answer, so only the time between the clicks could stop it.
    // Exactly `SAME_PRESS` later a click counts as a new one.
    clock.advance(SAME_PRESS);
    trade.order('Buy');
    await settle();
    expect(orderAllIn.mock.calls.length).toBe(2);
  });
});

test('what a trader has set for short sales says nothing of what he buys and sells with his own', async () => {
  const { trade } = open({ cash_type: '2' }, accountBusiFlag.credit);
  await pick(trade);
  quotes.fire(quoteOf());
  await settle();
  // `cash_type` 2 is meant for borrowed shares. Were it applied to the account's own purchases and
  // sales, the counter would also be asked for the wrong quantity, which the last check rules out.
  expect(trade.sides.Buy.value.cashType).toBe('1');
  expect(trade.sides.Sale.value.cashType).toBe('1');
  expect(countMost.mock.calls.map(([{ cashType }]) => cashType)).not.toContain('2');
});

// The figures fit a rate in ten-thousandths: 1,000,000 less 0.05 % buys 99,850 shares at 10.01,
// cut to 99,800. Less 1 % it is 98,901, cut to 98,900.
test.each([
  ['5', '99800'],
  ['100', '98900'],
])('who buys all that he can keeps back for fees what he has set: %s', async (deposit_rate, num) => {
  const { trade } = open({ balance_default: '', deposit_rate });
  await pick(trade);
  quotes.fire(quoteOf());
  expect(trade.now.form.values.num).toBe(num);
});

describe('what a counter says', () => {
  test('of one kind of order is no quantity for another', async () => {
    const { trade } = open({}, accountBusiFlag.credit);
    // The question for financed purchases is never answered, the others give 900. After the change
    // of kind the old 900 must vanish at once and not stand in until the new answer comes.
    countMost.mockImplementation(async ({ bsflag }) =>
      bsflag === bsFlagConst.RZMR ? new Promise(() => {}) : { amount: 900, fault: '' },
    );
    await pick(trade);
    quotes.fire(quoteOf());
    await settle();
    expect([trade.now.most, trade.now.form.values.num]).toEqual([900, '900']);
    trade.takeKind('Buy', opTypeConst.MarginBuy);
    expect([trade.now.isCounting, trade.now.most, trade.now.form.values.num]).toEqual([true, 0, '']);
  });

  test('is owed is told of each side: shares that it buys back, and a loan that it sells for', async () => {
    const { trade } = open({}, accountBusiFlag.credit, true);
    Object.assign(trade.account!, { pathtype: asset_path_type.hts });
    await pick(trade);
    quotes.fire(quoteOf());
    trade.sides.Buy.form.set({ cashType: CashType.PRIVATE_CASH });
    trade.takeKind('Sale', opTypeConst.ContractSale);
    trade.takeKind('Buy', opTypeConst.ContractBuy);
    // Questions about what is owed go out after a short delay, so the clock has to move before
    // their answers can be awaited.
    clock.advance(300);
    await settle();
    // Buying back shows the 700 shares as they are. The debt of 3000 at 9.99 needs 301 shares,
    // rounded up to 400 in whole lots, as 300 would leave a rest of the loan.
    expect(Object.values(trade.sides).map((order) => order.preValidData.placeholder)).toEqual(['应还700', '应还400']);
  });

  test('is owed fills in as much as the exchange takes, where a loan is less than that', async () => {
    const { trade } = open({}, accountBusiFlag.credit, true);
    countMost.mockResolvedValue({ amount: 5000, fault: '' });
    Object.assign(trade.account!, { pathtype: asset_path_type.hts });
    await trade.choose(star);
    // Stands for the wait in `pick`, which can only choose `bank`.
    clock.advance(800);
    quotes.fire(
      quoteOf({ stkcode: star.stkcode, lastprice: 100, buyprice1: 100, maxrisevalue: 120, maxdownvalue: 80 }),
    );
    trade.takeKind('Sale', opTypeConst.ContractSale);
    trade.turnTo('Sale');
    clock.advance(300);
    await settle();
    const { preValidData, form } = trade.now;
    // 3000 owed at a price of 100 are 30 shares, and the placeholder says so. The exchange takes
    // no fewer than 200 of this security, so that is what is filled in.
    expect([preValidData.placeholder, form.values.num]).toEqual(['应还30', '200']);
  });

  test('is heard though the price has moved meanwhile, and asked for at the new one', async () => {
    const answers: ((told: { amount: number; fault: string }) => void)[] = [];
    countMost.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
    const { trade } = open({}, accountBusiFlag.credit);
    await pick(trade);
    quotes.fire(quoteOf());
    await settle();
    // The price changes twice while these questions are open, and no further one goes out. Their
    // answer is still used, and then a single question follows for the latest price; 10.1 is
    // skipped.
    const first = answers.length;
    for (const price of ['10.1', '10.2']) {
      trade.now.form.set({ price });
      await settle();
    }
    for (const answer of answers.slice(0, first)) answer({ amount: 900, fault: '' });
    await settle();
    expect([first > 0, trade.now.most, answers.length]).toEqual([true, 900, first + 1]);
    expect(countMost.mock.lastCall?.[0]).toMatchObject({ price: 10.2 });
  });

  test('of one security is no quantity for another that was chosen while nobody looked', async () => {
    const answers: ((told: { amount: number; fault: string }) => void)[] = [];
    countMost.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
    const { trade, watching } = open({}, accountBusiFlag.credit);
    await pick(trade);
    quotes.fire(quoteOf());
    await settle();
    trade.now.form.set({ price: '10.1' });
    watching.dispose();
    // The security changes while nobody watches, so no event tells the trade of it. The answers
    // below belong to `bank` and must be dropped by comparing what they were asked for.
    trade.now.form.set({ stock: star, price: '10.1' });
    for (const answer of answers.splice(0)) answer({ amount: 900, fault: '' });
    await settle();
    expect([trade.now.isCounting, trade.now.most]).toEqual([true, 0]);
  });

  test('last counts, whichever answer comes last', async () => {
    const answers: ((money: number | null) => void)[] = [];
    queryMoney.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
    const { trade } = open({ enableBalance: '0' });
    trade.prepare('Buy');
    // The newest question is answered first. The loop below then answers the older one with
    // `null`, which must not wipe out 5000; answering the newest a second time has no effect on a
    // settled promise.
    answers.at(-1)!(5000);
    await settle();
    // the older question was overtaken
    for (const answer of answers) answer(null);
    await settle();
    expect([answers.length, trade.money]).toEqual([2, 5000]);
  });
});

describe('a cancel and Enter', () => {
  // Leaves a purchase of 9900 at 10.01 that was answered, and a cancel for order 1 that is not
  // finished yet. The caller decides how it ends.
  async function resting() {
    const { trade, watching } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.enter();
    await settle();
    trade.cancelling(['1']);
    return { trade, watching };
  }
  /** All that is held stands in an order. */
  async function selling() {
    holding = 700;
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.prepare('Sale');
    trade.enter();
    await settle();
    // The order has tied up the shares. The trade learns of it with its next `recheck`, so callers
    // that depend on it call that first.
    holding = 0;
    return trade;
  }
  // Gives order 1 its end, lets the trade notice it, and then runs the timers and promises by
  // which a waiting order goes out. The order of these steps matters: a look before the entry
  // would find it still open.
  async function end(trade: FastTrade, state: OrderEnd) {
    ends.set('1', state);
    trade.reorder.look();
    clock.advance(1000);
    await settle();
  }

  // A cancel names its orders, or gives no list at all when it is meant for all of them. Both have
  // to behave alike here.
  test.each([
    ['one', ['1']],
    ['all', undefined],
  ])('are no order before the first one is answered, and the form says so: %s', async (_which, kids) => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    let answer = (_outcomes: Awaited<ReturnType<SendOrder>>) => {};
    send.mockReturnValue(new Promise((resolve) => (answer = resolve)));
    trade.enter();
    trade.enter();
    await settle();
    expect(trade.now.form.news).toBe('');
    trade.cancelling(kids);
    // At this Enter the first order is still unanswered, so it isn't known what would be replaced.
    // The press must not be stored and carried out later; the message tells the trader that it did
    // nothing.
    trade.enter();
    answer([{ row: {}, state: 'done', reason: '' }]);
    await settle();
    await end(trade, 'cancelled');
    expect([sent().length, trade.now.form.news]).toEqual([1, expect.stringContaining('再按的键未另外提交')]);
  });

  test('are one new order, when the old one is gone', async () => {
    const { trade } = await resting();
    trade.enter();
    // The second Enter joins the order that already waits. It may neither add another one nor
    // cancel the waiting.
    trade.enter();
    await settle();
    expect(send).toHaveBeenCalledTimes(1);
    quotes.fire(quoteOf({ saleprice1: 10.2 }));
    await end(trade, 'cancelled');
    // Hearing of the same end twice must not send the replacement again. The one that went out
    // uses the price at that moment, 10.2, and the quantity that belongs to it.
    await end(trade, 'cancelled');
    expect(sent()).toEqual([
      ['0B', 10.01, 9900],
      ['0B', 10.2, 9700],
    ]);
  });

  // In each case Enter already waits for the cancel when something makes the replacement wrong.
  // The order is dropped with the reason shown, not merely delayed.
  test.each<[string, (trade: FastTrade, watching: { dispose(): void }) => unknown, string]>([
    ['it was filled instead', (trade) => end(trade, 'filled'), '已成交'],
    ['the firm refused the cancel', (trade) => trade.reorder.refused(['1']), '撤单未成功'],
    ['it took too long', () => clock.advance(10_000), '一直未完成'],
    ['the screen was left', (_trade, watching) => watching.dispose(), '已离开'],
    ['the trader went on to something else', (trade) => trade.prepare('Buy'), ''],
    // his own waits for a dealer, and has no order that could be taken back
    [
      'another order was taken back',
      (trade) => {
        cancelled = { ...cancelled, isSame: false };
        return end(trade, 'cancelled');
      },
      '撤回的是其他委托',
    ],
    [
      'his own waits for a dealer, and an earlier one of the same security was taken back',
      (trade) => {
        isWithDealer = true;
        return end(trade, 'cancelled');
      },
      '撤回的是其他委托',
    ],
    [
      'it was filled, and another one of its batch taken back',
      (trade) => {
        // The batch holds his own order and another one. A cancel came through, but only for the
        // other, so nothing of his is free to be ordered again.
        trade.cancelling(['1', 'other']);
        trade.enter();
        ends.set('other', 'cancelled');
        return end(trade, 'filled');
      },
      '撤回的是其他委托',
    ],
  ])('are none when %s', async (_what, happens, told) => {
    const { trade, watching } = await resting();
    trade.enter();
    await happens(trade, watching);
    expect(trade.now.form.errorMsg).toContain(told);
    // The cancel is reported once more after the order was dropped. It must not come back to life,
    // since the trader has been told that it won't go out.
    await end(trade, 'cancelled');
    expect(send).toHaveBeenCalledTimes(1);
  });

  // Here the cancel has failed before Enter comes. A changed price alone would make the form look
  // like a new order, and it would then rest beside the old one or come on top of what was filled.
  test.each<[string, (trade: FastTrade) => unknown, string]>([
    ['the cancel was refused', (trade) => trade.reorder.refused(['1']), '撤单未成功'],
    [
      'nothing was there to be taken back',
      (trade) => {
        trade.reorder.reset();
        trade.cancelling([]);
      },
      '没有撤回委托',
    ],
    ['it was filled', () => ends.set('1', 'filled'), '已成交'],
    [
      'it was filled, and had taken the place of one that was chased',
      (trade) => {
        ends.set('chased', 'cancelled');
        trade.cancelling(['chased', '1']);
        // The chased order was cancelled only to be replaced by order 1, which was filled. The
        // cancel of the first must not hide the fill of the second.
        ends.set('1', 'filled');
      },
      '已成交',
    ],
    [
      'another order was taken back by a key that came twice',
      (trade) => {
        trade.now.typePrice('9.96');
        trade.cancelling(['1']);
        ends.set('1', 'cancelled');
        cancelled = { ...cancelled, isSame: false };
      },
      '撤回的是其他委托',
    ],
    [
      'another order was taken back',
      () => {
        ends.set('1', 'cancelled');
        cancelled = { ...cancelled, isSame: false };
      },
      '撤回的是其他委托',
    ],
  ])('are none when %s, also where the price was changed before Enter', async (_what, happens, told) => {
    const { trade } = await resting();
    await happens(trade);
    trade.now.typePrice('9.95');
    trade.enter();
    await settle();
    expect([sent().length, trade.now.form.errorMsg]).toEqual([1, expect.stringContaining(told)]);
    // who has read that may order
    clock.advance(READING);
    trade.enter();
    await settle();
    expect(sent().map(([, price]) => price)).toEqual([10.01, 9.95]);
  });

  // A cancel for all ends the intention to replace, so the later Enter sends nothing new. One that
  // found no order merely stops what waited, and another Enter may still replace the old order.
  test.each<[string, string[] | undefined, number]>([
    ['for all', undefined, 1],
    ['for one, until Enter comes again', [], 2],
  ])('are none when a cancel key comes before the new order has gone out: %s', async (_which, kids, orders) => {
    for (const isGone of [false, true]) {
      ends.clear();
      send.mockClear();
      // Has to match the 700 shares that `selling` puts into its order, as the replacement is
      // measured by it.
      cancelled = { ...cancelled, ordered: 700, cancelled: 700 };
      const trade = await selling();
      trade.now.recheck();
      trade.cancelling(['1']);
      trade.enter();
      if (isGone) await end(trade, 'cancelled');
      trade.cancelling(kids);
      expect(trade.now.form.errorMsg).toContain('又按了撤单键');
      holding = 700;
      trade.now.recheck();
      await end(trade, 'cancelled');
      expect(send).toHaveBeenCalledTimes(1);
      trade.enter();
      clock.advance(10);
      await settle();
      expect(send).toHaveBeenCalledTimes(orders);
    }
  });

  test('are one new order where the cancel key came twice, and found nothing the second time', async () => {
    const { trade } = await resting();
    await end(trade, 'cancelled');
    // The first cancel has done its work, so a second press that finds nothing is only an echo. It
    // must not turn the replacement into a blocked repetition.
    trade.cancelling([]);
    trade.enter();
    clock.advance(10);
    await settle();
    expect(send).toHaveBeenCalledTimes(2);
  });

  test('wait for no more than was ordered, where a chase has taken that back twice', async () => {
    // The chase cancelled the same 700 shares twice. Waiting for 1400 to become free would never
    // end, because only 700 were ever held.
    cancelled = { ...cancelled, ordered: 700, cancelled: 1400 };
    const trade = await selling();
    trade.now.recheck();
    trade.cancelling(['1']);
    // nothing is left to be sold at another price yet, and no quantity is filled in
    trade.now.typePrice('9.95');
    trade.enter();
    await end(trade, 'cancelled');
    holding = 700;
    trade.now.recheck();
    clock.advance(10);
    await settle();
    expect(sent().map(([, , qty]) => qty)).toEqual([700, 700]);
  });

  test.each([0, 3000])('order what the old one had left, where it was matched in part: %i ms later', async (ms) => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.now.typeNum('1000');
    trade.enter();
    await settle();
    // Of 1000 shares 350 were matched and 650 came back. The replacement takes 600, the whole lots
    // of that rest, and not the 1000 that was typed.
    cancelled = { ...cancelled, ordered: 1000, cancelled: 650 };
    trade.cancelling(['1']);
    ends.set('1', 'cancelled');
    clock.advance(ms);
    trade.enter();
    await end(trade, 'cancelled');
    expect(sent().map(([, , qty]) => qty)).toEqual([1000, 600]);
  });

  test('are no order of the other side, to which the trader has turned since', async () => {
    holding = 700;
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.prepare('Sale');
    trade.cancelling(['1']);
    trade.enter();
    // The sale still waits for its cancel. Turning to the other side drops it, as otherwise an
    // order would go out on a side that the trader no longer looks at.
    trade.turnTo('Buy');
    expect(trade.now.form.errorMsg).toContain('已转到另一方向');
    await end(trade, 'cancelled');
    expect(send).not.toHaveBeenCalled();
  });

  test('let no order of the other side get lost while theirs waits for its holding', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.prepare('Sale');
    trade.cancelling(['1']);
    trade.enter();
    // The cancel is done, but the shares are not back, so the sale waits on. A purchase can't go
    // out beside it and is refused with a message instead of being swallowed.
    await end(trade, 'cancelled');
    trade.turnTo('Buy');
    trade.order('Buy');
    expect([sent(), trade.now.form.errorMsg]).toEqual([[], expect.stringContaining('尚未发出')]);
  });

  test.each<[OrderEnd, number[]]>([
    ['cancelled', [10.01, 9.95]],
    ['filled', [10.01]],
  ])('wait for a slow firm, also where the price was changed meanwhile: %s', async (state, prices) => {
    const { trade } = await resting();
    // The usual waiting time has passed, but the firm hasn't said how the order ended. Until it
    // does, an order at a new price could double the old one, so it is held back and sent only
    // after a cancel.
    clock.advance(3000);
    trade.now.typePrice('9.95');
    trade.enter();
    await settle();
    expect(send).toHaveBeenCalledTimes(1);
    await end(trade, state);
    expect(sent().map(([, price]) => price)).toEqual(prices);
  });

  test('keep the price that was set after the cancel', async () => {
    const { trade } = await resting();
    trade.now.typePrice('9.95');
    trade.enter();
    await end(trade, 'cancelled');
    // Makes order 1 open again, so that the next round can cancel it anew.
    ends.clear();
    trade.cancelling(['1']);
    trade.now.takePrice(9.9);
    trade.enter();
    await end(trade, 'cancelled');
    ends.clear();
    trade.cancelling(['1']);
    trade.enter();
    await end(trade, 'cancelled');
    // A price set between cancel and Enter is used by that replacement only. The last round sets
    // none and returns to the quoted 10.01, not to the 9.9 of the round before.
    expect(sent().map(([, price]) => price)).toEqual([10.01, 9.95, 9.9, 10.01]);
  });

  test.each<[string, (trade: FastTrade) => unknown]>([
    ['another security is chosen', (trade) => trade.choose(other)],
    ['the settings change', (trade) => trade.renew()],
    ['another price is being typed', (trade) => trade.now.typePrice('9')],
    ['another price is clicked', (trade) => trade.now.takePrice(9.95)],
  ])('are none without another Enter when %s meanwhile', async (_what, happens) => {
    // while the cancel is under way, and while its holding is not back yet
    for (const isGone of [false, true]) {
      // Runs twice, with the old order still open and with it gone but its shares missing. The
      // waiting order sits at another point each time, and both have to let go of it.
      ends.clear();
      send.mockClear();
      holding = 700;
      const { trade } = open();
      await pick(trade);
      quotes.fire(quoteOf());
      trade.prepare('Sale');
      holding = 0;
      trade.now.recheck();
      trade.cancelling(['1']);
      trade.enter();
      if (isGone) await end(trade, 'cancelled');
      await happens(trade);
      // Gives the newly chosen security a price, so that a leftover wish could really send an
      // order. Without it the first case would pass for want of a price.
      quotes.fire(quoteOf({ stkcode: other.stkcode }));
      holding = 700;
      trade.now.recheck();
      await end(trade, 'cancelled');
      expect(sent()).toEqual([]);
    }
  });

  test('wait for what the old order had tied up, and for nothing once that is free', async () => {
    const trade = await selling();
    trade.cancelling(['1']);
    await end(trade, 'cancelled');
    // The cancel is done but the holding is still 0, so Enter has to wait a second time, now for
    // the shares. When `recheck` finds 700, the sale goes out without another key.
    trade.enter();
    await settle();
    expect(send).toHaveBeenCalledTimes(1);
    holding = 700;
    trade.now.recheck();
    clock.advance(10);
    await settle();
    expect(sent()).toEqual([
      ['0S', 9.99, 700],
      ['0S', 9.99, 700],
    ]);
  });

  // No amount is set, so the trader means all he can buy. At a higher price that is less than
  // before and at a lower one more; the old quantity would be too much or leave money over.
  test.each([10.6, 9.4])(
    'have all ordered that there is at the new price, where the trader has set no less: %d',
    async (price) => {
      const { trade } = open({ balance_default: '' });
      await pick(trade);
      quotes.fire(quoteOf());
      trade.enter();
      await settle();
      const [[, , all]] = sent() as [[string, number, number]];
      cancelled = { ...cancelled, ordered: all, cancelled: all };
      trade.cancelling(['1']);
      trade.enter();
      quotes.fire(quoteOf({ saleprice1: price }));
      await end(trade, 'cancelled');
      expect(sent()[1]).toEqual(['0B', price, trade.now.most]);
    },
  );

  // The second case has no price when the cancel is done, so the order must keep waiting through a
  // moment in which nothing can be counted.
  test.each([
    ['whose price stays', 10.01],
    ['whose price comes only then', 0],
  ])('wait for all the money of a purchase %s, where some was left beside it', async (_which, price) => {
    const { trade } = open({ balance_default: '' });
    await pick(trade);
    quotes.fire(quoteOf());
    trade.now.typeNum('200');
    trade.enter();
    await settle();
    // Enough for 100 shares at 10.01 but not for the 200 that were ordered, which need 2002.
    // Sending the 100 at once would lose half of the order, so it waits.
    money = 1500;
    trade.now.recheck();
    cancelled = { ...cancelled, ordered: 200, cancelled: 200 };
    trade.cancelling(['1']);
    trade.enter();
    quotes.fire(quoteOf({ saleprice1: price, lastprice: price, closeprice: price }));
    await end(trade, 'cancelled');
    quotes.fire(quoteOf());
    clock.advance(10);
    await settle();
    expect(send).toHaveBeenCalledTimes(1);
    // With the money of the old order back, 300 shares would be possible. The replacement still
    // takes 200, since the trader had typed that.
    money = 3600;
    trade.now.recheck();
    clock.advance(10);
    await settle();
    expect(sent()[1]).toEqual(['0B', 10.01, 200]);
  });

  test('leave what can be ordered again in the form when the time for them is over', async () => {
    const trade = await selling();
    trade.now.recheck();
    trade.prepare('Sale');
    trade.cancelling(['1']);
    await end(trade, 'cancelled');
    holding = 700;
    trade.now.recheck();
    // The time for a replacement is over, but the form has to keep the 700 shares that are now
    // free. Enter then sends them as an ordinary order.
    clock.advance(3000);
    trade.enter();
    await settle();
    expect(sent().map(([, , qty]) => qty)).toEqual([700, 700]);
  });

  test('are an order like any other when the time for it is over', async () => {
    const { trade } = await resting();
    clock.advance(3000);
    trade.enter();
    await settle();
    // the old one still rests
    expect(send).toHaveBeenCalledTimes(1);
    // Begins a new cancel, which this time succeeds. After the waiting time Enter is no longer a
    // replacement, and with the old order gone nothing holds it back.
    trade.cancelling(['1']);
    ends.set('1', 'cancelled');
    clock.advance(3000);
    trade.enter();
    await settle();
    expect(send).toHaveBeenCalledTimes(2);
  });
});

describe('what has been asked to be taken back', () => {
  const reprice = (trade: FastTrade) => trade.now.typePrice('9.95');

  // In all three cases Enter finds a cancel still under way and waits. The end decides: after a
  // cancel the order follows by itself, after a fill it is dropped and the reason shown.
  test.each<[string, (trade: FastTrade) => void, OrderEnd, number[]]>([
    ['all were cancelled, and the price changed', reprice, 'cancelled', [10.01, 9.95]],
    ['all were cancelled, the price changed, and the old one filled', reprice, 'filled', [10.01]],
    ['the key of its side has begun another one', (trade) => trade.prepare('Buy'), 'cancelled', [10.01, 10.01]],
  ])('is open until the firm has said what became of it, and an order waits: %s', async (_when, begin, end, prices) => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.enter();
    await settle();
    leaving = ['1'];
    trade.cancelling();
    begin(trade);
    trade.enter();
    trade.enter();
    await settle();
    expect([sent().length, trade.now.form.errorMsg]).toEqual([1, expect.stringContaining('撤单完成后自动下单')]);
    ends.set('1', end);
    trade.reorder.look();
    clock.advance(10);
    await settle();
    expect(sent().map(([, price]) => price)).toEqual(prices);
    expect(trade.now.form.errorMsg.includes('已成交')).toBe(end === 'filled');
  });

  // The three ways in which waiting ends without a cancel. An Enter in the same moment was pressed
  // for the old state of things, so it must not count as consent to the new one.
  test.each<[string, (trade: FastTrade) => void]>([
    [
      'it was filled',
      (trade) => {
        ends.set('1', 'filled');
        trade.reorder.look();
      },
    ],
    [
      'it was refused',
      (trade) => {
        isCancelRefused = true;
        trade.look();
        // The refusal is reported for a single look only. The trade has to remember it, or the
        // next Enter would find nothing in the way.
        isCancelRefused = false;
      },
    ],
    ['nobody answers', () => clock.advance(10_000)],
  ])(
    'leaves no order to an impatient Enter that comes before anybody can have read that %s',
    async (_what, happens) => {
      const { trade } = open();
      await pick(trade);
      quotes.fire(quoteOf());
      leaving = ['1'];
      trade.enter();
      happens(trade);
      const { errorMsg } = trade.now.form;
      trade.enter();
      await settle();
      // The hasty Enter leaves the message as it is. Replacing it would take away the reason that
      // the trader still has to read.
      expect([sent(), trade.now.form.errorMsg]).toEqual([[], errorMsg]);
      clock.advance(READING);
      trade.enter();
      await settle();
      expect(sent()).toHaveLength(1);
    },
  );

  test('also has to be gone for an order that takes the place of another one', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    trade.enter();
    await settle();
    leaving = ['1', '2'];
    // The cancel key names order 2 only, while order 1 is being cancelled as well. The replacement
    // has to wait for both, because each still ties up what it may need.
    trade.cancelling(['2']);
    trade.enter();
    for (const [kid, orders] of [
      ['2', 1],
      ['1', 2],
    ] as const) {
      ends.set(kid, 'cancelled');
      trade.reorder.look();
      clock.advance(10);
      await settle();
      expect(send).toHaveBeenCalledTimes(orders);
    }
  });

  test('keeps nobody waiting who has set that no order waits for a cancel', async () => {
    // Zero turns the waiting off altogether. Neither a cancel under way nor a refused one holds
    // the order back then.
    const { trade } = open({ cancle_order_time: '0' });
    await pick(trade);
    quotes.fire(quoteOf());
    leaving = ['1'];
    isCancelRefused = true;
    trade.enter();
    await settle();
    expect(send).toHaveBeenCalledTimes(1);
  });

  test('keeps nobody waiting who has read that and begins once more', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    leaving = ['1'];
    // The attempts come at 0, 100 and 600 ms. The first is told to wait, the second is too quick
    // to have read that, and the third knowingly orders beside the open cancel.
    for (const [ms, orders] of [
      [0, 0],
      [100, 0],
      [500, 1],
    ] as const) {
      clock.advance(ms);
      trade.prepare('Buy');
      trade.enter();
      await settle();
      expect(send).toHaveBeenCalledTimes(orders);
    }
    // another cancel key is another wish
    trade.cancelling();
    trade.prepare('Buy');
    trade.enter();
    await settle();
    expect(send).toHaveBeenCalledTimes(1);
  });

  test('has no order beside it where that was refused a moment ago, and nobody can have read it', async () => {
    const { trade } = open();
    await pick(trade);
    quotes.fire(quoteOf());
    isCancelRefused = true;
    trade.cancelling();
    trade.prepare('Buy');
    trade.enter();
    await settle();
    expect([sent(), trade.now.form.errorMsg]).toEqual([[], expect.stringContaining('撤单未成功')]);
    // The clock stands still between the two presses, so it isn't time that frees the order: it
    // goes out once no refusal is reported any more.
    isCancelRefused = false;
    trade.enter();
    await settle();
    expect(sent()).toHaveLength(1);
  });

  test('leaves what its instruction was for without what was matched, however often that was chased', () => {
    const instr = { [F.FN_KID]: 'instr', [F.FN_INSTRQTY]: 1000 };
    const orders = [
      { [F.FN_ORDERQTY]: 1000, [F.FN_CANCELQTY]: 650 },
      { [F.FN_ORDERQTY]: 650, [F.FN_CANCELQTY]: 600 },
    ];
    // The first order matched 350 of 1000, the second 50 of 650, together 400. That leaves 600 of
    // the instruction; adding up the cancelled amounts would give 1250, more than was ever wanted.
    expect(restOf([instr], () => orders)).toEqual({ instructed: 1000, left: 600 });
  });
});

// Each key press moves both sides to the next pair. Kinds that form no pair are first brought into
// one by the side in view: buy 2 with sale 0 becomes 2 and 2 while buying, but 0 and 0 while
// selling. A counter that repays by itself has other pairs.
test.each<[string, Parameters<typeof nextKinds>, number[]]>([
  ['a purchase and a sale', [{ buy: 0, sale: 0 }, 'Buy', false], [1, 1]],
  ['the last of them', [{ buy: 2, sale: 2 }, 'Buy', false], [3, 2]],
  ['and around', [{ buy: 3, sale: 2 }, 'Buy', false], [0, 0]],
  ['no pair, while buying', [{ buy: 2, sale: 0 }, 'Buy', false], [2, 2]],
  ['no pair, while selling', [{ buy: 2, sale: 0 }, 'Sale', false], [0, 0]],
  ['at a counter that repays by itself', [{ buy: 1, sale: 0 }, 'Buy', true], [2, 1]],
  ['there the last one goes with any sale', [{ buy: 3, sale: 0 }, 'Buy', true], [0, 0]],
  ['no pair there', [{ buy: 0, sale: 1 }, 'Sale', true], [2, 1]],
])('one key leads credit accounts on from %s', (_from, given, [buy, sale]) => {
  expect(nextKinds(...given)).toEqual({ buy, sale });
});

const batchOf = (row: object) => String((row as Record<string, unknown>)[F.T0_BATCH_SNO] ?? '');

test('a cancel takes the chosen order or the first, never a locked one, and its batch where the trader wants that', () => {
  const rows = [
    ['1', 'a'],
    ['2', 'b'],
    ['3', 'b'],
    ['4', 'b'],
  ].map(([kid, batch]) => ({
    ...{ [F.FN_KID]: kid, [F.T0_BATCH_SNO]: batch },
  }));
  // Without a choice the first order that isn't locked is taken, here 2. A chosen order that is
  // locked gives nothing, as cancelling a different one would surprise the trader. With `byBatch`
  // the whole batch `b` goes, except for its locked order 4.
  const cancelled = (selected: string | null, mode: 'one' | 'all', byBatch = false) =>
    chooseCancels({ rows, selected, batchOf, isLocked: (kid) => kid === '1' || kid === '4' }, mode, byBatch).orders.map(
      (row) => (row as Record<string, unknown>)[F.FN_KID],
    );
  expect(cancelled(null, 'one')).toEqual(['2']);
  expect(cancelled('3', 'one')).toEqual(['3']);
  expect(cancelled('3', 'one', true)).toEqual(['2', '3']);
  expect(cancelled('1', 'one')).toEqual([]);
  expect(cancelled('1', 'all')).toEqual(['2', '3']);
});

test('a cancel key leaves an instruction alone of which another order is locked', () => {
  const order = (kid: string, instr: string) => ({ [F.FN_KID]: kid, [F.FN_INSTRKID]: instr });
  // Two slices belong to one instruction, and one of them is locked, which protects the other as
  // well. With nothing chosen the key doesn't move on to `other`; only a cancel of all reaches it.
  const rows = [order('slice', 'large'), order('locked slice', 'large'), order('other', 'small')];
  const cancelled = (selected: string | null, mode: 'one' | 'all') =>
    chooseCancels({ rows, selected, batchOf, isLocked: (kid) => kid === 'locked slice' }, mode, false).orders.map(
      (row) => (row as Record<string, unknown>)[F.FN_KID],
    );
  expect([cancelled('slice', 'one'), cancelled(null, 'one'), cancelled(null, 'all')]).toEqual([
    [],
    // no other order takes its place
    [],
    ['other'],
  ]);
});

test('the cancel key means the latest order, also when the others are of yesterday evening', () => {
  const order = (kid: string, day: number, time: number) => ({
    ...{ [F.FN_KID]: kid, [F.FN_ORDERDATE]: day, [F.FN_ORDERTIME]: time },
  });
  // The date has to count before the time: 17 is a moment after midnight and a small number, yet
  // it is later than 235840 of the evening before. An order shown on the screen takes precedence
  // over this.
  const rows = [order('evening', 20261231, 235840), order('night', 20270101, 17), order('shown', 20261231, 93000)];
  const kids = (shown: string[]) => inOrder(rows, shown).map((row) => row[F.FN_KID as never]);
  expect(kids([])).toEqual(['night', 'evening', 'shown']);
  expect(kids(['shown', 'evening', 'night'])).toEqual(['shown', 'evening', 'night']);
});

describe('a purchase that is financed as far as that goes', () => {
  // The counter allows `financed` shares on credit and 1000 with own money. The security takes no
  // fewer than 200, which decides how a purchase can be split.
  async function buying(num: string, financed: number, fault = '') {
    const { trade } = open({}, accountBusiFlag.credit, true);
    countMost.mockImplementation(async ({ bsflag }) =>
      bsflag === bsFlagConst.RZMR ? { amount: financed, fault } : { amount: 1000, fault: '' },
    );
    await trade.choose(star);
    clock.advance(800);
    quotes.fire(quoteOf({ stkcode: star.stkcode }));
    trade.takeKind('Buy', FINANCED_AND_OWN);
    trade.now.typePrice('10');
    trade.now.typeNum(num);
    await settle();
    return trade;
  }

  // Credit goes first and own money takes the rest. For 500 with 400 financed, the rest of 100 is
  // below the minimum of 200, so the credit part shrinks to 300. For 300 with 250 financed, no
  // split gives both parts 200, so all is bought with own money.
  test.each([
    ['300', 1000, [['4B', 300]]],
    [
      '600',
      400,
      [
        ['4B', 400],
        ['0B', 200],
      ],
    ],
    [
      '500',
      400,
      [
        ['4B', 300],
        ['0B', 200],
      ],
    ],
    ['300', 250, [['0B', 300]]],
    ['300', 0, [['0B', 300]]],
  ])('is two orders, each of as much as the exchange takes: %s, of which %i', async (num, financed, parts) => {
    const { now } = await buying(num, financed);
    expect(now.orderData.map(({ bsflag, qty }) => [bsflag, qty])).toEqual(parts);
  });

  // The 600 went out as 400 and 200. What is ordered again follows what came back: 400 shares fit
  // into the credit order alone, 600 need both again.
  test.each([
    ['one of its two orders', 400, [['4B', 400]]],
    [
      'both',
      600,
      [
        ['4B', 400],
        ['0B', 200],
      ],
    ],
  ])('is ordered again after a cancel as far as that took it back: %s', async (_what, ordered, parts) => {
    const trade = await buying('600', 400);
    trade.enter();
    await settle();
    cancelled = { ordered, cancelled: ordered, price: 10, isSame: true };
    // of another security
    trade.cancelling(['other']);
    // The cancel before this one concerned an order that isn't his. Its 500 shares must not be
    // added to what this replacement orders.
    trade.cancelling(['1']);
    trade.enter();
    ends.set('1', 'cancelled');
    trade.look();
    // Five rounds give more time than the replacement needs. The empty list at the end then proves
    // that nothing was sent a third time.
    for (let wait = 0; wait < 5; wait++) {
      clock.advance(300);
      await settle();
    }
    const [first, again, ...others] = send.mock.calls.map(([{ datas }]) =>
      datas!.map(({ bsflag, qty }) => [bsflag, qty]),
    );
    expect([first, again, others]).toEqual([
      [
        ['4B', 400],
        ['0B', 200],
      ],
      parts,
      [],
    ]);
  });

  test('isn’t made with the account’s own money because nobody told what can be financed', async () => {
    // The same 0 without a fault means that nothing can be financed, and own money is used. With a
    // fault it only means that nobody knows, so the purchase stops and shows the fault.
    const trade = await buying('300', 0, '柜台超时');
    trade.enter();
    await settle();
    expect([sent(), trade.now.form.errorMsg]).toEqual([[], expect.stringContaining('柜台超时')]);
  });
});
