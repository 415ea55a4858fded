/*
 * Drives QuickOrderStore as the form does, with a host made by hand in place of the counter, the
 * account and the trading window. deskOf gives a store without a security and the list of orders
 * it has sent. A test then chooses a security, feeds quotes, types a price and a number, and looks
 * at the orders or at the store's fields. Many cases turn on the order of these steps: what was
 * typed, clicked or asked before a change must not be taken for what stands there after it.
 */
import {
  against,
  BookClicks,
  type EtfOrder,
  futures_price_click,
  type KeptAccount,
  ManualClock,
  marketType,
  PriceMode,
  type Told,
  type TradeRow,
} from '@ob/trade';
import { expect, it } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { type ChosenStock, type QuickOrderHost, QuickOrderStore } from './quick-order';

/**
 * The given fields are spread once more at the end, so they win over the name and over what
 * securityOf sets, such as isSTI for the STAR share.
 */
const stock = (own: object): ChosenStock => ({ ...securityOf(own), name: '某证券', ...own }) as ChosenStock;
const etf = stock({ market: '1', stkcode: '510050', stktype: 'E', buyunit: 100, precision: 3, priceunit: 0.001 });
const share = stock({ market: '0', stkcode: '000001', stktype: '0', buyunit: 100 });
const star = stock({ market: '1', stkcode: '688981', stktype: '0', buyunit: 1, isSTI: () => true });
const repo = stock({ market: '1', stkcode: '204001', stktype: 'G' });
const panel = { projectid: 1001, count: '1', etfcode: '510050', market: '1' };

/**
 * What a test hands in replaces single parts of the host. Left alone, the counter fails each
 * question, the money is 100000, and only 510050 has a creation unit, of 900000.
 */
function deskOf(own: Partial<QuickOrderHost> = {}) {
  const sent: EtfOrder[] = [];
  const account = { projectid: 1001, pathtype: 'm', exfundacct: '88', isCreditAsset: () => false } as KeptAccount;
  const store = new QuickOrderStore({
    ...{ ask: async () => ({ errcode: -1, errmsg: '', data: [], more: [] }), account: () => account },
    ...{ stock: () => etf, money: () => 100_000, creationUnit: (_market, code) => (code === '510050' ? 900_000 : 0) },
    ...{ isRegistration: () => true, setting: () => false, doTrade: (order) => void sent.push(order) },
    ...own,
  });
  store.initData(panel);
  // Clears what the panel's data has put into the form, so each test starts by choosing its
  // security.
  store.onStockChange(undefined);
  return { store, sent };
}
const quote = { market: '1', stkcode: '510050', lastprice: 2.936, maxrisevalue: 3.23, maxdownvalue: 2.642 };

const { GETPRICE, DO_ORDER, DONT_ORDER } = futures_price_click;
/**
 * A single click orders and a double click doesn't, so the order has to wait until a second click
 * can no longer come.
 */
const orders = {
  ...{ PriSingleClick1: GETPRICE, PriSingleClick2: DO_ORDER, PriDblClick1: GETPRICE, PriDblClick2: DONT_ORDER },
};
it.each([
  [
    'a bid is sold to, at its price, though another one is typed meanwhile',
    against.bid,
    false,
    ['Sale', '2.935', '0S'],
  ],
  ['an ask is bought from', against.ask, false, ['Buy', '2.935', '0B']],
  ['nothing is ordered of a security that has gone before the second click could come', against.bid, true, undefined],
])('a click on a price of the book: %s', (_what, opType, isGone, order) => {
  const { store, sent } = deskOf();
  const clock = new ManualClock();
  const clicks = new BookClicks({ clock, settings: () => orders });
  store.onStockChange(etf);
  store.onNumChange('900000');
  store.onPriceTypeSave({ priceMode: PriceMode.MARKET_PRICE });
  const target = store.clickTarget((side, clicked) => store.buySale(1001, side, { sno: '7', clicked }));
  clicks.click(target, 2.935, opType);
  // The price is taken at once, and the market mode set before gives way to a limit.
  expect([store.price, store.priceTypeProps.priceMode]).toEqual(['2.935', PriceMode.LIMIT_PRICE]);
  // Typed between the click and its order. The order still has to go out at 2.935, which the click
  // has fixed.
  store.onPriceChange('2.9');
  if (isGone) store.onStockChange(share);
  // One short of the 300 that a second click has: nothing may be sent yet, and the step of 1 below
  // completes it.
  clock.advance(299);
  expect(sent).toEqual([]);
  clock.advance(1);
  const [first] = sent;
  expect(first && [first['opType'], first.price, first.bsflag]).toEqual(order);
  if (first) expect(first).toMatchObject({ stkcode: '510050', etfcode: '510050', profit_sno: '7', num: '900000' });
});

interface Filled {
  projectid?: string;
  price?: string;
  num?: string;
  isMissing?: boolean;
}

// Where both number and price are 0 the refusal names the number, which fixes the order of the
// checks.
it.each<[string, Filled, string]>([
  ['no account', { projectid: '' }, '请选择交易账户'],
  ['no code', { isMissing: true }, '请输入正确的代码'],
  ['no quantity, and no price either', { num: '0', price: '0' }, '请输入正确的数量'],
  ['a limit price of 0', { price: '0' }, '请输入正确的价格'],
])('refuses %s, and sends nothing', (_what, { projectid = '1001', price = '2.9', num = '100', isMissing }, refusal) => {
  const { store, sent } = deskOf();
  store.onStockChange(isMissing ? undefined : etf);
  store.onPriceChange(price);
  store.onNumChange(num);
  expect(store.buySale(projectid, 'Buy')).toBe(refusal);
  expect(sent).toEqual([]);
});

it('a repo is bought and sold by names of its own', () => {
  const { store, sent } = deskOf();
  store.onStockChange(repo);
  store.onPriceChange('1.5');
  store.onNumChange('10');
  store.buySale(1001, 'Buy');
  store.buySale(1001, 'Sale');
  // flagsOf looks for a repo ahead of the other kinds and changes both names, while other
  // securities keep Buy and Sale.
  expect(sent.map(({ bsflag, opType }) => [bsflag, opType])).toEqual([
    ['0R', 'BondSellRepo'],
    ['0Q', 'BondAntiRepo'],
  ]);
});

/**
 * The orders below are sales, so the worst price of the day is the lower limit, 8.1, and not 9.9.
 */
const limits = { maxrisevalue: 9.9, maxdownvalue: 8.1 };
it.each([
  ['Shenzhen’s goes out at the worst price of the day', share, limits, '8.10'],
  ['or at the last one while it has no limits', share, {}, '9'],
  ['the STAR market’s keeps the typed one', star, limits, '10'],
])('a market order: %s', (_what, security, range, price) => {
  const { store, sent } = deskOf();
  store.onStockChange(security);
  store.onPriceTypeSave({ priceMode: PriceMode.MARKET_PRICE });
  // 10 differs from the last price and from both limits, so the price that is sent tells where it
  // came from.
  store.onPriceChange('10');
  store.onNumChange('200');
  const { market, stkcode } = security;
  store.onQuote({ market, stkcode, lastprice: 9, ...range });
  store.buySale(1001, 'Sale');
  // Compared as numbers, so the count of decimals doesn't matter here.
  expect(Number(sent[0]?.price)).toBe(Number(price));
});

// An empty text stands where nothing can be reckoned, '0' where the money doesn't reach the
// smallest order. 100000 / 2.936 is 34059, cut to lots of 100. For market '8' a price of 100 costs
// 90 yuan, and 9000 / 90 is 100; without the rate it would be 90, less than one lot.
it.each([
  ['an ETF in whole units', etf, 100_000, '2.936', '34000'],
  ['199 of the STAR market are none', star, 19_900, '100', '0'],
  ['but 200 are', star, 20_000, '100', '200'],
  ['nothing without a price', share, 100_000, '0', ''],
  ['less of what is paid for in dollars', { ...share, market: '8' }, 9000, '100', '100'],
  ['nothing of a repo, whose price is a rate and which is borrowed against pledges', repo, 1_000_000, '2', ''],
  ['nobody knows how much of it without their rate', { ...share, market: 'G' }, 9000, '100', ''],
])('money buys %s', (_what, security, money, price, most) => {
  const { store } = deskOf({ money: () => money, yuanFor: (market) => ({ 8: 0.9, G: 0 })[market] ?? 1 });
  store.onStockChange(security);
  store.onPriceChange(price);
  expect(store.canBuyNum).toBe(most);
});

it('what is bought in Hong Kong is paid for with the money that settles there', () => {
  const { store } = deskOf({ money: (_account, market) => (market === '8' ? 9000 : 20_000), yuanFor: () => 0.9 });
  // One store takes both in turn, so the funds have to follow the security. The rate can't be seen
  // in the first figure: 20000 / 100 is 200, and 20000 / 90 is 222, which lots of 100 bring to 200
  // as well.
  const most = [share, { ...share, market: '8' }].map((security) => {
    store.onStockChange(security);
    store.onPriceChange('100');
    return [store.availableFunds, store.canBuyNum];
  });
  expect(most).toEqual([
    ...[
      ['20000', '200'],
      ['9000', '100'],
    ],
  ]);
});

// The ETF has a lot of 100 too, so its step of 900000 shows that the creation unit goes first.
it('steps an ETF by what is created at once, the STAR market by one and others by their lot', () => {
  const { store } = deskOf();
  const steps = [etf, star, share].map((security) => {
    store.onStockChange(security);
    return store.numStep;
  });
  expect(steps).toEqual([900_000, 1, 100]);
});

it('what can be sold belongs to the security that stands there, however late the counter answers', async () => {
  // Holds the open questions in the order they were asked, so the test decides when each is
  // answered.
  const answers: ((row: TradeRow) => void)[] = [];
  const ask = () =>
    new Promise<Told>((resolve) => {
      answers.push((row) => resolve({ errcode: 0, errmsg: '', data: [row], more: [] }));
    });
  const { store } = deskOf({ ask });
  const known = () => [store.canSaleNum, store.discountedHold, store.stockGap];
  store.onStockChange(etf);
  const first = store.refreshData();
  // A refresh asks twice: the first answer is what can be sold, the second the discounted holding.
  // The gap is what one creation unit still lacks: 900000 - 200000 = 700000.
  answers[0]!({ enable_amount: '300000' });
  answers[1]!({ enable_amount: '200000' });
  await first;
  expect(known()).toEqual(['300000', '200000', '700000']);
  const late = store.refreshData();
  store.onStockChange(share);
  // The change itself empties the figures, before an answer has come.
  expect(known()).toEqual(['', '', '']);
  for (const answer of answers.slice(2)) answer({ enable_amount: '5' });
  // Waited for, so the late answers have been dealt with when the last check looks. Without this
  // it could pass merely by being early.
  await late;
  expect(known()).toEqual(['', '', '']);
});

it('a security begins with its last price, and keeps what was typed', () => {
  const { store } = deskOf();
  store.onStockChange(etf);
  // The same code on another market is another security, and its price must not get in.
  store.onQuote({ ...quote, market: marketType.sz });
  expect(store.price).toBe('0');
  store.onQuote(quote);
  // A later price of the same security doesn't push out the first one.
  store.onQuote({ ...quote, lastprice: 3 });
  expect(store.price).toBe('2.936');
  store.onStockChange(share);
  expect(store.price).toBe('0');
});

it('yesterday’s last price makes room for today’s, unless the user has named it', () => {
  const { store } = deskOf();
  // The time is one number with the day in its leading digits, from which a new day can be told
  // from another quote of the same day.
  const on = (day: string, lastprice: number) =>
    store.onQuote({ ...quote, lastprice, time: Number(`${day}093000000`) } as never);
  store.onStockChange(etf);
  on('20270108', 2.936);
  on('20270108', 2.94);
  expect(store.price).toBe('2.936');
  on('20270111', 2.95);
  // from a server that lags behind
  on('20270108', 2.94);
  expect(store.price).toBe('2.950');
  // The same text as before, but now it is the user's own, so the next day's price leaves it
  // alone.
  store.takePrice('2.950');
  on('20270112', 2.96);
  expect(store.price).toBe('2.950');
});

it('a click on a price orders nothing for another account that was chosen before it counts', () => {
  const { store } = deskOf();
  store.onStockChange(etf);
  const ordered: unknown[] = [];
  const target = store.clickTarget((...order) => ordered.push(order));
  target.takePrice(2.9);
  // Only the account changes, between taking the price and the moment the click counts. That alone
  // has to call the order off.
  store.initData({ ...panel, projectid: 1002 });
  target.sendClicked?.();
  expect(ordered).toEqual([]);
});

it('a click on a price that may be old orders nothing', () => {
  const { store, sent } = deskOf();
  store.onStockChange(etf);
  store.onNumChange('900000');
  store.onQuoteFault('行情中断');
  const clicked = { stock: etf, price: '2.9' };
  // The text of the fault opens the refusal, so the user learns why the click did nothing.
  expect([store.buySale(1001, 'Buy', { clicked }), sent]).toEqual(['行情中断，点击价格未下单', []]);
});

it('another ETF or number of baskets in the panel is what is ordered; what is told again takes nothing from the user', () => {
  const { store } = deskOf({ stock: (_market, code) => (code === '510050' ? etf : share) });
  const form = () => [store.stock?.stkcode, store.num];
  store.initData({ ...panel, etfcode: '' });
  // The ETF arrives together with a count of 2, hence 2 × 900000 = 1800000.
  store.initData({ ...panel, count: '2' });
  expect(form()).toEqual(['510050', '1800000']);
  store.onNumChange('500');
  // ETF and count are as before and only the account is new, so the typed 500 stays.
  store.initData({ ...panel, count: '2', projectid: 1002 });
  expect(form()).toEqual(['510050', '500']);
  store.onStockChange(star);
  store.onNumChange('300');
  store.initData({ ...panel, count: '2' });
  // Even a new count leaves the form alone here, because the user has put in a security that isn't
  // the panel's ETF.
  store.initData({ ...panel, count: '3' });
  expect(form()).toEqual(['688981', '300']);
  store.initData({ ...panel, etfcode: '000001', market: '0' });
  // Another ETF in the panel does replace the user's security. This one has no creation unit, so
  // the number becomes 0.
  expect(form()).toEqual(['000001', '0']);
});

it('no quote writes into a price that is being typed; an empty one is filled when its user has left it', () => {
  const { store } = deskOf();
  store.onStockChange(etf);
  store.onQuote(quote);
  // Both count as empty, yet neither may be filled while the user is still typing.
  for (const text of ['', '0']) {
    store.typePrice(text);
    store.onQuote(quote);
    expect(store.price).toBe(text);
  }
  // From here on a quote may write again, and the next one fills the price that was left at '0'.
  store.endTyping();
  store.onQuote(quote);
  expect(store.price).toBe('2.936');
});
