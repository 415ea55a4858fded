/*
 * Tests how orders from ETF arbitrage pages are let through, turned away and reported, with no
 * window or server. The tests of wishes share a ManualClock and an ArbitrageWishes, both made anew
 * before each test; the callbacks write into told what a page would hear, and sent counts the
 * tasks that ran. Moving the clock by hand decides whether a second press still counts as the
 * first. The later tests leave that state alone and call ArbitragePages or the order helpers
 * directly, several on a stub cache and one sample basket.
 */
import {
  type Account,
  Emitter,
  type EtfBasketOrder,
  type EtfEvent,
  ManualClock,
  marketType,
  type RowOutcome,
  type TradeRow,
} from '@ob/trade';
import { beforeEach, expect, test } from 'vitest';
import type { RulesCache } from '../../rules/common/order-form';
import {
  basketFault,
  basketShares,
  inputOf,
  instructionsOf,
  issueInput,
  moneyIn,
  noted,
  replacedNote,
  underWayNote,
} from './arbitrage-orders';
import { ArbitragePages } from './arbitrage-pages';
import { ArbitrageWishes, Refusal } from './arbitrage-wishes';

let clock: ManualClock;
let told: unknown[][];
let wishes: ArbitrageWishes;
let sent: number;
const wish = { etfcode: '510300', num: '100', price: '4.1' };
const outcome = (state: RowOutcome['state'], reason = ''): RowOutcome => ({ row: {}, state, reason });

beforeEach(() => {
  clock = new ManualClock(1000);
  told = [];
  sent = 0;
  wishes = new ArbitrageWishes({
    clock,
    sent: (...what) => told.push(what),
    failed: (...what) => told.push(what),
    // The added 'once' tells this callback from failed in told, as both get a view and a message.
    refused: (...what) => told.push([...what, 'once']),
  });
});

/**
 * The task counts itself, calls left as an order does on its way out, and then resolves. A press
 * that is turned away never runs its task, so sent stays as it was.
 */
const press = (given: object = wish, outcomes = [outcome('done')], kind: 'stock' | 'basket' = 'stock') =>
  wishes.take(1, kind, given, async (left) => {
    sent++;
    left();
    return outcomes;
  });

test('an order that comes twice goes out once, and the same one later is another', async () => {
  await Promise.all([press(), press({ ...wish }), press({ ...wish, pressedAt: 1000 })]);
  const again = [1, '与刚才的操作相同，未重复下单'];
  // Both repeats are told before the first order's own message, because they are turned away
  // without waiting for its outcome.
  expect([sent, told]).toEqual([1, [again, again, [1, 'stock']]]);
  clock.advance(700);
  await press();
  expect(sent).toBe(2);
  await press(wish, undefined, 'basket');
  // After 700 ms a stock order was free to go out again, but a basket is still the same one after
  // 2900 ms, so sent stays at 3.
  clock.advance(2900);
  await press(wish, undefined, 'basket');
  expect(sent).toBe(3);
});

test('what moves between two clicks of one hand makes no other order of them', async () => {
  const rows = (price: number, qty = 100) => [{ market: '1', stkcode: '600000', qty, price }];
  await press({ ...wish, profit_sno: '7', raiseLimitPrice: 4.5 });
  await press({ ...wish, profit_sno: '8', raiseLimitPrice: 4.6 });
  expect(sent).toBe(1);
  await press({ count: '1', rows: rows(10.01) }, undefined, 'basket');
  await press({ count: '1', rows: rows(10.02) }, undefined, 'basket');
  expect(sent).toBe(2);
  // A row's price moving from 10.01 to 10.02 was ignored, but 200 shares instead of 100 make
  // another order, though the clock hasn't moved.
  await press({ count: '1', rows: rows(10.02, 200) }, undefined, 'basket');
  expect(sent).toBe(3);
});

test.each([
  [
    'a refusal says why, and the same may be wanted again at once',
    [outcome('refused', '可用资金不足')],
    '1笔未下达：可用资金不足',
  ],
  ['what the user doesn’t confirm is no fault', [outcome('kept', '已取消')], undefined],
] as const)('%s', async (_name, outcomes, reason) => {
  await press(wish, [...outcomes]);
  // the outcomes have been told
  expect(told).toEqual(reason ? [[1, reason, 'once']] : []);
  // The clock stands still, so this second run shows that outcomes which placed nothing lift the
  // block on repeats.
  await press(wish, [...outcomes]);
  expect(sent).toBe(2);
});

test('nothing waits behind an open question, and nothing that has waited too long goes out', async () => {
  let answer = (_outcomes: RowOutcome[]) => {};
  // This task never calls left and its promise stays open, which is how a confirmation still on
  // the screen looks to wishes.
  const asked = wishes.take(1, 'basket', wish, () => new Promise((resolve) => (answer = resolve)));
  await press();
  expect([sent, told]).toEqual([0, [[1, '交易窗口中还有未确认的下单，请先处理后再操作']]]);
  answer([outcome('kept')]);
  await asked;
  // The clock stands at 1000, so pressedAt is -59000 and the wish is 60 seconds old. The question
  // before it has been answered, so its age alone turns it away.
  await press({ ...wish, pressedAt: clock.now() - 60_000 });
  expect([sent, told.at(-1)]).toEqual([0, [1, '交易窗口繁忙，60秒前的操作未执行，请重新下单']]);
  await press();
  expect(sent).toBe(1);
});

test('who presses again because no answer comes orders nothing more, at whatever price', async () => {
  let answer = (_outcomes: RowOutcome[]) => {};
  // Here left is called but no answer follows. Three seconds later the time for repeats is over,
  // so only the missing answer can hold back the next press.
  const slow = wishes.take(1, 'stock', wish, (left) => {
    left();
    return new Promise((resolve) => (answer = resolve));
  });
  clock.advance(3000);
  await press({ ...wish, price: '4.2' });
  expect([sent, told]).toEqual([0, [[1, '上一笔相同的下单尚未收到应答，未重复下单，请先核对今日指令']]]);
  await press({ ...wish, num: '200' });
  // Even an unknown outcome ends the wait: the same wish then goes out at once, which makes sent
  // 2.
  answer([outcome('unknown')]);
  await slow;
  await press();
  expect(sent).toBe(2);
});

test('a basket is the same one while its trades come, and its other part isn’t', async () => {
  // Each letter of codes becomes the stkcode of one row, so 'ab' is a basket of two securities.
  const part = (codes: string, qty = 100) => ({
    ...{ projectid: 1001, etfcode: '510300', side: 'buy', count: '1', isByHoldings: true },
    rows: [...codes].map((stkcode) => ({ market: '1', stkcode, qty })),
  });
  // two presses of one hand, with a trade between them
  await press(part('ab'), undefined, 'basket');
  // In between, a was filled and b got 50 of its 100. What is left lies within the first basket
  // and counts as the same order.
  await press(part('b', 50), undefined, 'basket');
  expect([sent, told.at(-1)]).toEqual([1, [1, '与刚才的操作相同，未重复下单']]);
  clock.advance(3000);
  let answer = (_outcomes: RowOutcome[]) => {};
  const slow = wishes.take(1, 'basket', part('ab'), (left) => {
    left();
    return new Promise((resolve) => (answer = resolve));
  });
  clock.advance(3000);
  await press(part('b', 50), undefined, 'basket');
  expect([sent, told.at(-1)]).toEqual([1, [1, expect.stringMatching(/^上一笔相同的下单尚未收到应答/)]]);
  clock.advance(3000);
  // No security is shared with the unanswered 'ab', so this goes out although account, ETF and
  // side are equal.
  await press(part('cd'), undefined, 'basket');
  expect(sent).toBe(2);
  answer([outcome('done')]);
  await slow;
});

test('a fault before anything went out is told in its own words, another one sends to the records', async () => {
  const fail = (error: Error) => wishes.take(1, 'stock', wish, () => Promise.reject(error));
  await fail(new Refusal('请选择交易账户'));
  // The text of a Refusal reaches the user as it is, while 'x' gives way to a general sentence.
  // That this second task ran at all shows that a failed one doesn't block its repeat.
  await fail(new TypeError('x'));
  expect(told).toEqual([
    [1, '请选择交易账户'],
    [1, '下单失败，请以今日指令为准'],
  ]);
});

test('what a page follows ends with it, and nobody listens for no page', () => {
  const changes = new Emitter<unknown>();
  const posted: [EtfEvent, number][] = [];
  const pages = new ArbitragePages({
    post: ({ topic }, viewId) => posted.push([topic, viewId]),
    sources: { NoticeChange: (tell) => changes.event(tell) },
  });
  let running = 0;
  const begin = () => {
    running++;
    return { dispose: () => running-- };
  };
  // A page must be known before it can hold anything: begin isn't run here and no source is
  // listened to.
  pages.hold(1, 'stock:1:600000', begin);
  expect([running, changes.size]).toEqual([0, 0]);
  for (const viewId of [1, 2]) {
    pages.know(viewId);
    pages.hold(viewId, 'stock:1:600000', begin);
    // A second hold of the same key by one page begins nothing, but two pages with the same key
    // begin one each, hence 2 running.
    pages.hold(viewId, 'stock:1:600000', begin);
  }
  changes.fire([]);
  expect([running, posted]).toEqual([
    2,
    [
      ['NoticeChange', 1],
      ['NoticeChange', 2],
    ],
  ]);
  pages.leave(1);
  // Page 1 has left, so this is posted nowhere and the count stays at 2.
  pages.tell('ETFDoOrderCallBack', 'stock', 1);
  expect([running, posted.length]).toEqual([1, 2]);
  pages.leave(2);
  expect([running, changes.size]).toEqual([0, 0]);
});

const cache = {
  stock: (_market: string, stkcode: string) => (stkcode === '000000' ? undefined : { stktype: '0', stkcode }),
  etf: () => ({ tradeunit: '1000000' }),
} as unknown as RulesCache;
const asset = { projectid: 1001, fundid: 501 } as unknown as Account;
const basket = {
  ...{ projectid: 1001, side: 'buy', kind: 'basket', market: '1', ofcode: '510300', etfcode: '510300' },
  ...{ profit_sno: '7', count: '2', rows: [{ market: '1', stkcode: '600000', qty: 200, price: 10.01 }] },
} as EtfBasketOrder;

test('a basket is ordered at the prices that were shown, and the ETF in whole creation units', () => {
  const [share] = basketShares(cache, basket, asset);
  expect(share).toMatchObject({ projectid: 1001, bsflag: '0B', instrprice: 10.01 });
  expect(share).toMatchObject({ instrqty: 200, instramt: 2002, pricemode: '2' });
  expect(basketShares(cache, { ...basket, side: 'sell' }, asset)[0]).toMatchObject({ bsflag: '0S' });
  // Two baskets at a tradeunit of 1000000 make 2000000 shares of the ETF.
  expect(issueInput(cache, basket, asset, [])).toMatchObject({ num: 2_000_000, bsflag: '01', chaneltype: '0' });
  expect(issueInput(cache, { ...basket, side: 'sell' }, asset, [])).toMatchObject({ bsflag: '02' });
  expect(JSON.parse(noted('{"TradePanel":{"num":1}}', basket))).toEqual({
    ...{ TradePanel: { num: 1 }, ETF: { etfcode: '510300', profit_sno: '7' } },
  });
});

test('shares in Hong Kong cost as many yuan as their dollars are worth', () => {
  const rated = { ...cache, getHKExchangeRate: () => ({ buy: 0.9, sale: 0.92, mid: 0.91 }) };
  const rows = [{ market: marketType.ggt, stkcode: '00700', qty: 100, price: 500 }];
  // 100 shares at 500 are 50,000 dollars. Buying takes the sale rate of 0.92 and costs 46,000
  // yuan; selling takes the buy rate of 0.9 and brings 45,000.
  const cost = (side: 'buy' | 'sell') => moneyIn(basketShares(rated, { ...basket, side, rows }, asset));
  expect([cost('buy'), cost('sell')]).toEqual([46_000, 45_000]);
});

test.each([
  [{ rows: [] }, '篮子中没有可下单的证券'],
  [{ rows: [{ market: '1', stkcode: '600000', qty: 100, price: 0 }] }, '篮子中600000的价格或数量不正确'],
  [{ rows: [{ market: '1', stkcode: '000000', qty: 100, price: 1 }] }, '篮子中000000的价格或数量不正确'],
  [{}, ''],
])('%o: %s', (change, fault) => expect(basketFault(cache, { ...basket, ...change })).toBe(fault));

test('who buys only what the account lacks is told of what is still being bought', () => {
  const instr = { projectid: '1001', market: '1', stkcode: '600000', bsflag: '0B', instrqty: 200, matchqty: 100 };
  const note = (change: TradeRow = {}, own: Partial<EtfBasketOrder> = {}) =>
    underWayNote([{ ...instr, ...change }], { ...basket, isByHoldings: true, ...own });
  expect(note()).toMatch(/^其中1只证券尚有未成交的买入指令/);
  // Each change breaks one condition: another account, another security, a sale, or nothing left
  // unmatched.
  const others = [{ projectid: '1002' }, { stkcode: '600001' }, { bsflag: '0S' }, { matchqty: 200 }];
  expect([...others.map((change) => note(change)), note({}, { isByHoldings: false })].join('')).toBe('');
});

test('instructions are those of the records, each once, and those that aren’t there yet are counted', () => {
  const records = new Map([['a', { kid: 'a', instrqty: 5 }]]);
  // The record's 5 wins over the 9 in the group's detail, a comes back once though it is named
  // twice, and b has no record, so missing is 1.
  const group = { kid: 'g', instrDetail: [{ kid: 'a', instrqty: 9 }, { kid: 'b' }] };
  expect(instructionsOf(records, [group, { kid: 'a' }])).toEqual({ instrs: [{ kid: 'a', instrqty: 5 }], missing: 1 });
});

test('who creates an ETF without its basket is told that he pays for what is missing', () => {
  const held = { holding: () => ({ t0stkavl: '250' }) } as unknown as RulesCache;
  const share = { market: '1', stkcode: '600000', replaceflag: '1', amount: '100' };
  // For two baskets these need 200, 400 and 400 shares against 250 held. Only the second is
  // reported: the first is covered, and the third has another replaceflag.
  const shares = [share, { ...share, amount: '200' }, { ...share, amount: '200', replaceflag: '2' }];
  expect(replacedNote(held, basket, shares)).toMatch(/^1只成分券库存不足/);
  expect([replacedNote(held, { ...basket, side: 'sell' }, shares), replacedNote(held, basket, [share])]).toEqual([
    '',
    '',
  ]);
});

test("an order at the market's price goes by today's limits, not by those of a page that was left open overnight", () => {
  const order = { projectid: 1, market: '1', stkcode: '510300', bsflag: '0B', etfcode: '', profit_sno: '', num: '100' };
  const seen = { ...order, price: '4.4', priceMode: '1', raiseLimitPrice: 4.4, downLimitPrice: 3.6 };
  const limits = (latest?: TradeRow) => {
    const { raiseLimitPrice, downLimitPrice } = inputOf({ stock: () => undefined }, seen, {} as Account, latest);
    return [raiseLimitPrice, downLimitPrice];
  };
  // The limits of a fresh quote replace those the page sent; without a quote the page's own stay
  // in force.
  expect(limits({ maxrisevalue: '4.2', maxdownvalue: '3.4' })).toEqual([4.2, 3.4]);
  expect(limits()).toEqual([4.4, 3.6]);
});
