/*
 * Tests a BasketPreview together with the order form around it, from what is typed to what is
 * sent. A call of open builds the surroundings: securities from 600000 on, quotes at 10, accounts,
 * a clock moved by hand, and a firm that refuses 600001. Tests type through fill, which waits for
 * the basket and refreshes the preview, and read the rows through shown. The map of quotes and the
 * mock of send are shared: open fills the first anew, and beforeEach resets the second.
 */
import { bsFlagConst, ManualClock, PriceMode, PriceType, type TradeRow, toDisposable } from '@ob/trade';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { rowsToObjects } from '../../../../base/schema/common/convert';
import type { SendOrder } from '../../order-entry/common/contracts';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import { CreditAccount } from '../../rules/common/credit.testing';
import { TestAccount, testRules } from '../../rules/common/rules.testing';
import { basketFault } from './basket-checks';
import { type BasketValues, holdingTemplate } from './basket-choice';
import { basketOrders } from './basket-orders';
import { BasketPreview } from './basket-preview';
import { basketLines, basketRequest, sendLines } from './basket-request';
import { soldForCash } from './cash-rebalancing';
import { noFilter } from './preview-exclusions';

const codes = (count: number) => Array.from({ length: count }, (_, at) => String(600000 + at));
/**
 * The cache in open reads this map when it is asked, so a test moves a price by setting a new
 * entry and refreshing the preview. A second open in the same test empties it for the first one
 * too.
 */
const quotes = new Map<string, TradeRow>();
/**
 * Type 1 asks by quantity, type 2 by weight; membersOf answers with both, so the same shares serve
 * either. Another indexid makes another basket of the same shares.
 */
const basket = (righttype = '1', indexid = '1001') => ({
  ...{ stkcode: indexid, market: '', name: '双雄', data: { indexid, righttype } },
});

/**
 * Money of null leaves the figure out of the accounts altogether. A credit account takes the place
 * of the ordinary ones. With fewer members than shares, the rest are known and quoted but not in
 * the basket.
 */
function open({
  shares = 3,
  accounts = 2,
  money = 1_000_000 as number | null,
  holdings = [] as TradeRow[],
  members = 300,
  schemes = [] as TradeRow[],
  credit = undefined as CreditAccount | undefined,
  reserved = [] as string[],
  loadQuotes = async () => {},
  parts = () => members,
} = {}) {
  const days: (() => unknown)[] = [];
  quotes.clear();
  const missing = new Set<unknown>();
  const watched: string[] = [];
  const heard: ((quote: never) => void)[] = [];
  const securities = codes(shares).map((stkcode) => ({
    ...{ name: stkcode, stkname: stkcode, precision: 2, priceunit: 0.01, ...securityOf({ stkcode }) },
  }));
  for (const { market, stkcode } of securities) {
    // The last price of 10 lies between the day's limits of 11 and 9, which the tests on limit
    // prices reckon with.
    quotes.set(stkcode, { market, stkcode, lastprice: 10, closeprice: 9.9, maxrisevalue: 11, maxdownvalue: 9 });
  }
  const known = new Map(securities.map((security) => [security.stkcode, security]));
  // Accounts are numbered from 1. Keys of rows begin with that number, followed by market and
  // code: 2_1_600006 is a row of the second account.
  const ordinary = Array.from(
    { length: accounts },
    (_, at) => new TestAccount({ projectid: at + 1 }, money === null ? {} : { t1insassetavl: money }),
  );
  const assets = credit ? [credit] : ordinary;
  const clock = new ManualClock(1_000_000);
  const { rules, cache, sent } = testRules({
    ...{ securities, accounts: assets, holdings },
    cache: {
      stock: (_market: string, code: string) => known.get(code),
      quote: (_market: string, code: string) => quotes.get(code),
      on: () => toDisposable(() => {}),
      getCreditPrivate: (_id: unknown, _market: string, code: string) => (reserved.includes(code) ? {} : undefined),
      getSchemeGroup: () => new Map(schemes.map((row) => [row['kid'], row])),
      lacksRecords: (projectid: unknown) => missing.has(projectid),
    } as never,
    answer({ instrstk }) {
      // The request as a whole succeeds with errcode 0, and only the entry of 600001 carries a
      // refusal: an answer must be read share by share.
      const refusalOf = ({ stkcode }: TradeRow) => ({ errmsg: stkcode === '600001' ? '公司黑名单' : '' });
      return { errcode: 0, isHasConvert: true, results: [rowsOf(instrstk).map(refusalOf)] } as never;
    },
  });
  const preview = new BasketPreview({
    ...{ clock, cache: cache as never, rules: rules.minstr, filter: { get: () => noFilter, set: () => {} } },
    ...{
      watchQuote({ stkcode }: { stkcode: string }, onQuote: (quote: never) => void) {
        // Both lists are in the order of watching, so heard[0] is the listener for the share in
        // watched[0], and a test can call it as if a quote had come.
        watched.push(stkcode);
        heard.push(onQuote);
        return toDisposable(() => {});
      },
      loadQuotes,
    },
    onDay(listener) {
      days.push(listener);
      return toDisposable(() => {});
    },
    // Both parts and securities are read at the time of the call, so a test can change the basket
    // between two loads; NaN makes the load fail.
    async membersOf() {
      if (Number.isNaN(parts())) throw new Error('没有应答');
      return securities
        .slice(0, parts())
        .map(({ market, stkcode }) => ({ market, stkcode, qty: '100', rightrate: '0.5' }));
    },
  });
  const questions = vi.fn(async () => true);
  const order = new OrderModel(basketOrders(preview), {
    vaildNextFlow: questions,
    ...{ clock, cache, rules, search: () => [], settings: { get: () => '', set: () => {} }, send },
    accounts: { accounts: assets.map((asset) => ({ asset })), onChange: () => toDisposable(() => {}), untick: vi.fn() },
  } as never as OrderHost);
  order.watch();
  // Values that are passed together are set in one step. With an empty object it only waits and
  // refreshes, which is enough after templateChanged.
  const fill = async (values: Partial<BasketValues>) => {
    order.form.set(values);
    await vi.waitFor(() => expect(preview.isLoading).toBe(false));
    preview.refresh();
  };
  return {
    clock,
    days,
    missing,
    questions,
    watched,
    heard,
    securities,
    preview,
    order,
    rules: rules.minstr,
    sent,
    fill,
  };
}

/**
 * Takes what the order form submits. Requests that go to the firm through the rules are collected
 * in `sent` instead.
 */
const send = vi.fn<SendOrder>();
beforeEach(() => void send.mockReset().mockResolvedValue([]));
const rowsOf = (table: unknown) => rowsToObjects(table as never);

const shown = ({ rows }: BasketPreview, ...fields: string[]) => rows.map((row) => fields.map((field) => row[field]));

test('a form that is seen overnight orders what the fund consists of today, at prices of today; typed quantities stay', async () => {
  let parts = 2;
  const { days, preview, fill } = open({ accounts: 1, parts: () => parts });
  await fill({ stock: basket(), num: '1', priceMode: PriceMode.LIMIT_PRICE });
  preview.change('1_1_600001', { qty: 700 });
  expect(shown(preview, 'stkcode', 'instrqty', 'instrprice')).toEqual([
    ['600000', 100, 10],
    ['600001', 700, 10],
  ]);
  // The first attempt to begin the day fails. The next one has to load the basket all the same, so
  // a failure mustn't count as the day having begun.
  parts = Number.NaN;
  await expect(Promise.all(days.map((begin) => begin()))).rejects.toThrow('没有应答');
  parts = 3;
  for (const [code, quote] of quotes) quotes.set(code, { ...quote, lastprice: 10.5 });
  for (const begin of days) void begin();
  await vi.waitFor(() => expect(preview.rows).toHaveLength(3));
  // The third member has joined. Only the quantity of 600001 was typed, so its 700 stay while its
  // price goes to 10.5 with the others.
  expect(shown(preview, 'stkcode', 'instrqty', 'instrprice')).toEqual([
    ['600000', 100, 10.5],
    ['600001', 700, 10.5],
    ['600002', 100, 10.5],
  ]);
});

test('what went out before the firm had begun with its day stays gone; what went out the day before is there again', async () => {
  const { clock, days, preview, order, fill } = open({ accounts: 1 });
  await fill({ stock: basket(), num: '1' });
  const chosen = () => preview.chosen.map(({ stkcode }) => stkcode);
  // All three rows are taken while they are still chosen; the first is settled now, the other two
  // a day later.
  const [first, ...others] = preview.chosen.map((row) => ({ row, state: 'done', reason: '' }) as const);
  preview.settle([first!]);
  // The clock passes into the next day before the listeners for the day are called, so the others
  // are settled on the new day although the form hasn't begun it yet.
  clock.advance(24 * 3_600_000);
  preview.settle(others);
  expect(chosen()).toEqual([]);
  for (const begin of days) await begin();
  await vi.waitFor(() => expect(preview.isLoading).toBe(false));
  preview.refresh();
  // Only the row that was settled 24 hours earlier is offered again.
  expect(chosen()).toEqual([first!.row['stkcode']]);

  // the form wasn't seen when the next day began
  clock.advance(24 * 3_600_000);
  // No listener for the day was called this time: watching anew has to notice by itself that the
  // day is another one, and brings back all three.
  order.watch();
  await vi.waitFor(() => expect(preview.isLoading).toBe(false));
  preview.refresh();
  expect(chosen()).toHaveLength(3);
});

test('what stands in the preview of 300 shares for 20 accounts goes out, one request an account', async () => {
  const { preview, order, rules, sent, fill } = open({ shares: 300, accounts: 20, money: 1e9 });
  await fill({ stock: basket(), num: '2' });
  // Two baskets of 100 make 200 of each share: 300 × 200 = 60,000 shares, worth 600,000 at 10, and
  // 0.05 percent on top adds 300.
  expect(order.orderData.map(({ qty, money }) => [qty, money])).toEqual(Array(20).fill([60_000, 600_300]));

  // two rows are changed, one is left out
  preview.change('1_1_600005', { qty: 700, price: 9.5 });
  preview.change('2_1_600006', { qty: 300 });
  preview.tick(['3_1_600007'], () => false);
  // Taken before the form goes on to 9 baskets. Lines and requests are made from these, so the
  // later number must not reach what is sent.
  const { values, chosen } = preview;
  // 300 shares for 20 accounts are 6000 rows, less the one that was unticked.
  expect(chosen).toHaveLength(5999);
  const lines = basketLines(rules, chosen, values);
  const requestOf = (line: TradeRow) =>
    basketRequest(rules, line as (typeof lines)[number], { values, risks: [] }, { remark: '调仓' });
  // the form goes on while the user is asked
  await fill({ num: '9' });
  const outcomes = await sendLines({ send: (request) => rules.instrOrderMulti(request) }, lines, requestOf);
  expect(sent).toHaveLength(20);
  expect(sent[0]).toMatchObject({ queryparam: '4,1001', investstrategy: '调仓', instrtype: '2', schemeid: '0' });
  const ordered = sent.flatMap(({ instrstk }) => rowsOf(instrstk));
  const told = (row: TradeRow) => ['projectid', 'stkcode', 'bsflag', 'price', 'instrqty'].map((field) => row[field]);
  // A request calls the price `price` where a row calls it `instrprice`, so it is put under the
  // same name before the comparison. The order of the rows has to agree as well.
  expect(ordered.map(told)).toEqual(chosen.map((row) => told({ ...row, price: row['instrprice'] })));

  // the firm has refused a share of each account: only that is left to be sent
  preview.settle(outcomes);
  // 600001 was refused in each of the 20 accounts: 5999 − 20 = 5979.
  expect(preview.sent).toBe(5979);
  expect(new Set(preview.chosen.map(({ stkcode }) => stkcode))).toEqual(new Set(['600001']));
  // The form says 9 baskets by now, so what was refused is reckoned anew as 9 × 100 = 900, while a
  // row that went out keeps the 200 it was sent with.
  expect(preview.chosen[0]).toMatchObject({ remark: '未下达：公司黑名单', instrqty: 900 });
  expect(preview.rows[0]).toMatchObject({ remark: '已下达', instrqty: 200 });
  // who leaves the rest to an algorithm still sees at which price this went out
  Object.assign(order, { algorithm: { selectStore: { priceMode: PriceMode.ANY_PRICE } } });
  preview.refresh();
  expect(preview.rows[0]).toMatchObject({ pricemode: chosen[0]!['pricemode'], instrprice: chosen[0]!['instrprice'] });
  expect(preview.chosen[0]).toMatchObject({ pricemode: PriceMode.ANY_PRICE });
  // Another indexid makes it another basket, of which nothing has been sent.
  await fill({ stock: basket('1', '1002') });
  expect(preview.sent).toBe(0);
});

test('what stood there when the button was pressed goes out, whatever is typed until all questions are answered', async () => {
  const { preview, order, fill, questions } = open({ shares: 1, accounts: 1 });
  await fill({ stock: basket(), num: '1' });
  preview.change('1_1_600000', { price: 9.5 });
  // The question stays open until the test calls `answer`, which leaves time to type 9 while the
  // order is already on its way.
  let answer = (_isAgreed: boolean) => {};
  questions.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const submitted = order.form.submit();
  await vi.waitFor(() => expect(questions).toHaveBeenCalled());
  await fill({ num: '9' });
  answer(true);
  await submitted;
  // One basket of 100 goes out, not nine: submitting has to work with what was held in `pressed`,
  // not with the form as it is after the answer.
  expect(send.mock.calls[0]![0].datas).toMatchObject([{ qty: 100 }]);
  expect(preview.pressed).toMatchObject({ values: { num: '1' }, chosen: [{ instrqty: 100 }], ownPrices: 1 });
});

test('an answer that comes late takes no share out of the next basket', async () => {
  const { preview, fill } = open({ shares: 1, accounts: 1 });
  await fill({ stock: basket(), num: '1' });
  // The subject is kept with the rows, because settle uses it to tell which basket a late answer
  // is about.
  const { subject, chosen } = preview;
  const late = () => preview.settle([{ row: chosen[0]!, state: 'done', reason: '' }], subject);
  await fill({ stock: basket('1', '1002'), num: '1' });
  late();
  expect([preview.sent, preview.chosen.length]).toEqual([0, 1]);
  // who has chosen the same again before he knew doesn't order it twice
  await fill({ stock: basket(), num: '1' });
  // The same answer that was ignored for basket 1002 now counts, since the basket it belongs to is
  // shown again.
  late();
  expect([preview.sent, preview.chosen.length]).toEqual([1, 0]);
});

test('a basket that is drawn anew after it went out is not sent once more with what the firm had refused', async () => {
  const { preview, fill } = open({ accounts: 1 });
  await fill({ stock: basket(), num: '1' });
  // Index 0 is falsy, so the first row is refused and the other two are done.
  const [refused, ...gone] = preview.chosen.map(
    (row, at) => ({ row, state: at ? 'done' : 'refused', reason: '' }) as const,
  );
  preview.settle([refused!, ...gone]);
  // Same indexid, another name: the basket was changed by somebody, not chosen by the user, so the
  // 2 rows that were sent stay sent.
  preview.templateChanged('1001', { indexid: '1001', indexname: '双雄二', righttype: '1' });
  await fill({});
  expect([preview.sent, preview.chosen.map(({ kid }) => kid)]).toEqual([2, [refused!.row['kid']]]);
  await fill({ stock: basket() });
  // Choosing it again is a wish to order it again: all three are back.
  expect(preview.chosen).toHaveLength(3);
});

test('a basket that is chosen anew is ordered as somebody has drawn it since', async () => {
  const { preview, securities, fill } = open({ accounts: 1 });
  await fill({ stock: basket(), num: '1' });
  // Takes the last share out of what membersOf will answer. A new number alone doesn't load the
  // basket again, so three shares remain until it is chosen anew.
  securities.pop();
  await fill({ num: '2' });
  expect(preview.chosen).toHaveLength(3);
  await fill({ stock: basket() });
  expect(preview.chosen).toHaveLength(2);
});

test('a limit price stays as it was shown until another one is chosen; a followed one moves', async () => {
  const { preview, fill } = open({ shares: 2, accounts: 1 });
  await fill({ stock: basket(), num: '1' });
  const prices = () => shown(preview, 'instrprice').flat();
  const move = (lastprice: number) => {
    for (const [code, quote] of quotes) quotes.set(code, { ...quote, lastprice });
    preview.refresh();
  };
  // One price is typed, the other only shown; neither may follow when the quote moves to 10.5.
  preview.change('1_1_600001', { price: 9.8 });
  move(10.5);
  expect(prices()).toEqual([10, 9.8]);
  // A new offset prices all rows afresh from the last price, 10.5 + 0.1 = 10.6, and the typed 9.8
  // is given up with it.
  await fill({ priceDiff: '0.1' });
  expect(prices()).toEqual([10.6, 10.6]);
  // Mode 3 follows the quote, and the offset is now one percent downwards: 10.5 × 0.99 = 10.395,
  // rounded to 10.4. After the move to 10 it is 9.9.
  await fill({ priceMode: '3', priceDiff: '1', priceDiffType: '1', mark: '-' });
  expect(prices()).toEqual([10.4, 10.4]);
  move(10);
  expect(prices()).toEqual([9.9, 9.9]);
});

test('no limit price stays from before an outage, nor from when somebody last looked', async () => {
  const { preview, fill } = open({ shares: 2, accounts: 1 });
  const told = (change: TradeRow) => {
    quotes.set('600000', { ...quotes.get('600000'), ...change });
    preview.refresh();
    return shown(preview, 'instrprice', 'instr_checked');
  };
  // The quote is old from the start, so no limit price may be fixed from it; the first one comes
  // with the fresh quote at 10.5.
  quotes.set('600000', { ...quotes.get('600000'), isOld: true });
  await fill({ stock: basket(), num: '1' });
  expect(told({ lastprice: 10.5, isOld: false })[0]).toEqual([10.5, true]);
  // During the outage the row still shows its price but is no longer chosen.
  expect(told({ isOld: true })[0]).toEqual([10.5, false]);
  // After the outage the first share takes the new price of 9.7 instead of going back to 10.5. The
  // second, whose quote was never old, keeps its 10.
  expect(told({ lastprice: 9.7, isOld: false })).toEqual([
    [9.7, true],
    [10, true],
  ]);
});

test('what is suspended, has no price or an old one stays out, whoever ticks it', async () => {
  const { preview, fill } = open({ shares: 6, accounts: 1 });
  // as the firm says it
  quotes.set('600000', { ...quotes.get('600000'), stop: 'F' });
  quotes.set('600001', { ...quotes.get('600001'), stop: 'T' });
  quotes.set('600002', { ...quotes.get('600002'), isOld: true });
  quotes.delete('600003');
  // 11 is the upper limit of the day, so excludeDailyLimit takes this share out.
  quotes.set('600004', { ...quotes.get('600004'), lastprice: 11 });
  // interrupted for a while
  quotes.set('600005', { ...quotes.get('600005'), stop: 'M' });
  await fill({ stock: basket(), num: '1' });
  preview.setFilter({ excludeDailyLimit: true });
  preview.refresh();
  expect(shown(preview, 'remark', 'instr_checked')).toEqual([
    ['', true],
    ['停牌，不下单', false],
    ['行情中断，价格可能已过期', false],
    ['尚无行情，没有价格可下单', false],
    ['剔除涨停证券', false],
    ['停牌，不下单', false],
  ]);
  preview.tick(
    codes(6).map((code) => `1_1_${code}`),
    () => true,
  );
  // Ticking brings back only 600004, which the user's own filter had left out. A suspension, a
  // missing quote or an old one can't be overruled by hand.
  expect(preview.chosen.map(({ stkcode }) => stkcode)).toEqual(['600000', '600004']);
});

test('a basket is priced as soon as its quotes have come, however short before one of them moved', async () => {
  let come = () => {};
  const { preview, heard, fill } = open({ accounts: 1, loadQuotes: () => new Promise((resolve) => (come = resolve)) });
  const all = new Map(quotes);
  // open has filled the map already; emptied here, the basket is loaded before there is a price
  // for any of its shares.
  quotes.clear();
  await fill({ stock: basket(), num: '1' });
  quotes.set('600000', all.get('600000')!);
  // One quote arrives before the load is answered, and its refresh finds one share with a price.
  // That refresh mustn't take the place of the one that is due when the load is done.
  heard[0]!({} as never);
  await vi.waitFor(() => expect(preview.chosen).toHaveLength(1));
  // No listener is called for these, so only the answered load can bring in the other two shares.
  for (const [code, quote] of all) quotes.set(code, quote);
  come();
  await vi.waitFor(() => expect(preview.chosen).toHaveLength(3));
});

test('holdings are sold by account, with what is available of each', async () => {
  const held = { market: '1', schemeid: 0, direction: 'B' };
  const holdings = [
    { ...held, projectid: 1, stkcode: '600000', t0stkavl: 1000 },
    { ...held, projectid: 2, stkcode: '600001', t0stkavl: 250 },
  ];
  const { preview, order, fill, missing } = open({ holdings });
  await fill({ opType: 'Sale', templetType: 'position', stock: holdingTemplate });
  await fill({ num: '50' });
  // some of an account's may still come, and its user wants to sell all
  missing.add(2);
  expect(basketFault(preview).errMsg).toMatch(/^今日记录不全，.*持仓未知$/);
  missing.clear();
  expect(order.form.values.numType).toBe('5');
  // Half of 1000 is 500. Half of 250 is 125, which is cut to a whole lot of 100.
  expect(shown(preview, 'projectid', 'stkcode', 'bsflag', 'instrqty')).toEqual([
    [1, '600000', '0S', 500],
    [2, '600001', '0S', 100],
  ]);
});

test('what a rebalancing sells beside the basket has prices too', async () => {
  const held = { market: '1', schemeid: 7, schemename: '甲', direction: 'B', stkholdqty: 500, t0stkavl: 500 };
  const holdings = [{ ...held, projectid: 1, stkcode: '600002' }];
  const scheme = { kid: 's', projectid: 1, schemeid: 7, schemename: '甲', schemeDetail: new Map([[1, holdings[0]]]) };
  // With two members, 600002 is held by the scheme but is no part of the basket, so the
  // rebalancing sells all 500 of it.
  const { preview, fill, watched } = open({ shares: 3, accounts: 1, holdings, members: 2, schemes: [scheme] });
  preview.chooseSchemes(['s']);
  await fill({ opType: 'Transfer', fundInfoSwitch: 'scheme', stock: basket(), num: '1' });
  expect(shown(preview, 'schemeid', 'stkcode', 'bsflag', 'instrqty', 'instr_checked')).toEqual([
    ['7', '600000', '0B', 100, true],
    ['7', '600001', '0B', 100, true],
    [7, '600002', '0S', 500, true],
  ]);
  // membersOf doesn't name this share, yet its sale needs a price, so the preview has to watch it
  // as well.
  expect(watched).toContain('600002');
});

test('what was typed for a purchase is none for the sale that a rebalancing makes of it later', async () => {
  const held = { projectid: 1, market: '1', stkcode: '600000', schemeid: 0, stkholdqty: 200, t0stkavl: 200 };
  const { preview, fill } = open({ shares: 1, accounts: 1, holdings: [held] });
  await fill({ opType: 'Transfer', stock: basket(), num: '5' });
  // Five baskets want 500 shares and 200 are held, so 300 would be bought; the user types 100 at
  // 9.5 instead.
  preview.change('1_1_600000', { qty: 100, price: 9.5 });
  const told = () => shown(preview, 'bsflag', 'instrqty', 'instrprice');
  expect(told()).toEqual([['0B', 100, 9.5]]);
  // Now 900 are held where 500 are wanted. The row keeps its account and its share but becomes a
  // sale of 400 at the last price, and neither typed value may carry over.
  Object.assign(held, { stkholdqty: 900, t0stkavl: 900 });
  preview.refresh();
  expect(told()).toEqual([['0S', 400, 10]]);
});

test('what a rebalancing has sent counts as sent when it is matched, and then there is nothing left to do', async () => {
  const held = { projectid: 1, market: '1', stkcode: '600000', schemeid: 0, stkholdqty: 0, t0stkavl: 0 };
  const { preview, fill } = open({ shares: 1, accounts: 1, holdings: [held] });
  await fill({ opType: 'Transfer', stock: basket(), num: '5' });
  preview.settle(preview.chosen.map((row) => ({ row, state: 'done', reason: '' })));
  // The purchase of 500 has been matched and meets the target, so the row itself disappears; what
  // was sent is still counted as 1.
  Object.assign(held, { stkholdqty: 500, t0stkavl: 500 });
  preview.refresh();
  expect([preview.rows.length, preview.sent]).toEqual([0, 1]);
  expect(basketFault(preview).errMsg).toBe('持仓已符合调仓目标，没有可下达的指令');
});

test('who rebalances to a basket that was drawn anew since the last time sends what is missing of every share', async () => {
  const held = { projectid: 1, market: '1', stkcode: '600000', schemeid: 0, stkholdqty: 0, t0stkavl: 0 };
  const { preview, fill } = open({ shares: 1, accounts: 1, holdings: [held] });
  await fill({ opType: 'Transfer', stock: basket(), num: '5' });
  preview.settle(preview.chosen.map((row) => ({ row, state: 'done', reason: '' })));
  // the new basket wants more than the old one did
  Object.assign(held, { stkholdqty: 300, t0stkavl: 300 });
  // For a rebalancing a changed basket starts afresh, unlike for a purchase: what counts is the
  // holding. Of the 5 × 100 wanted 300 are there, which leaves 200.
  preview.templateChanged('1001', { indexid: '1001', indexname: '双雄', righttype: '1' });
  await fill({});
  expect(preview.chosen).toMatchObject([{ stkcode: '600000', instrqty: 200 }]);
});

test('who confirms a basket at once hears that a share without a price stays behind', async () => {
  const { preview, order, fill } = open({ shares: 3, accounts: 1 });
  quotes.delete('600002');
  await fill({ stock: basket(), num: '1' });
  await order.form.submit();
  const [{ datas }, about] = send.mock.calls[0]!;
  // Two of the three shares have a price: 2 × 100 = 200 go out, from two rows.
  expect([datas, preview.pressed!.chosen.length]).toMatchObject([[{ qty: 200 }], 2]);
  // The doubt isn't about money, so the order goes on, and the reason for the share left behind
  // travels along as a tip.
  expect(about).toMatchObject({ tips: '1笔不下单：尚无行情，没有价格可下单' });
});

test('only a purchase opens a scheme: others show the one that they are for', async () => {
  const { preview, fill } = open({ shares: 1, accounts: 1 });
  await fill({ stock: basket(), num: '1', hasPlan: true, plan: '新组合' });
  expect(shown(preview, 'schemename')).toEqual([['新组合']]);
  // hasPlan and plan are still set in the form although their fields are hidden now, so the side
  // has to decide whether the name is used.
  await fill({ opType: 'Transfer', num: '1' });
  expect(shown(preview, 'schemename')).toEqual([['']]);
});

test('money is held against what goes out: what was typed, and on margin the margin', async () => {
  const { preview, fill } = open({ shares: 1, accounts: 1, money: 5000 });
  // 100 shares at 10 with 0.05 percent on top cost 1000.5, well within 5000.
  await fill({ stock: basket(), num: '1' });
  expect(preview.totals[0]!.lacking).toBe(0);
  preview.change('1_1_600000', { qty: 1000 });
  // 1000 × 10 = 10,000 and 5 on top, less the 5000 at hand: the typed quantity counts, not that of
  // the basket.
  expect(preview.totals[0]!.lacking).toBe(5005);

  const credit = new CreditAccount(
    { projectid: 1 },
    { credit_enable_margin: 500, fin_enable_quota: 9000 },
    { targets: { '600000': { creditfundctrl: '0', rzmarginrate: 0.8 } } },
  );
  const onMargin = open({ shares: 1, credit });
  await onMargin.fill({ opType: 'MarginBuy', stock: basket(), num: '1' });
  // Of the 1000 that the shares are worth, 80 percent is needed as margin, 800; with 500
  // available, 300 are lacking.
  expect(onMargin.preview.totals[0]).toMatchObject({ totalPreMargin: 800, lacking: 300 });
});

test('nothing is bought with an account’s own money while nobody knows what it can finance', async () => {
  // The share is listed as collateral but not as a target for financing, and the filter below
  // allows such a share to be bought as an ordinary purchase.
  const credit = new CreditAccount({ projectid: 1 }, { fin_enable_quota: 9000 }, { collateral: ['600000'] });
  const { preview, fill } = open({ shares: 1, credit });
  preview.setFilter({ uncltrlInputCheckBox: true });
  const flags = async () => {
    await fill({ opType: 'MarginBuy', stock: basket(), num: '1' });
    return preview.chosen.map(({ bsflag }) => bsflag);
  };
  Object.assign(credit, { lacksCreditLists: true });
  // While the lists are missing, a share that can't be financed looks the same as one whose entry
  // hasn't come, so nothing is chosen.
  expect(await flags()).toEqual([]);
  Object.assign(credit, { lacksCreditLists: false });
  preview.setFilter({ uncltrlInputCheckBox: false });
  preview.setFilter({ uncltrlInputCheckBox: true });
  expect(await flags()).toEqual(['0B']);
});

test('sold short from what is kept for the account alone: nothing else goes out, whoever ticks it', async () => {
  const { preview, fill } = open({ shares: 2, credit: new CreditAccount({ projectid: 1 }), reserved: ['600000'] });
  await fill({ opType: 'MarginSale', isSpecial: true as never, stock: basket(), num: '1' });
  // Only 600000 has an entry in what is reserved. The tick for 600001 changes nothing, and its row
  // keeps the reason.
  preview.tick(['1_1_600001'], () => true);
  expect(shown(preview, 'stkcode', 'bsflag', 'remark')).toEqual([
    ['600000', bsFlagConst.ZXRQMC, ''],
    ['600001', bsFlagConst.ZXRQMC, '请输入有效专项头寸代码'],
  ]);
  expect(preview.chosen).toHaveLength(1);
});

describe('a rebalancing by weight', () => {
  const holdings = [{ projectid: 1, market: '1', stkcode: '600000', schemeid: 0, stkholdqty: 1000, t0stkavl: 1000 }];
  const wish = { opType: 'Transfer', stock: basket('2') };

  test('sells nothing of an account whose money is not known', async () => {
    const { preview, order, fill } = open({ shares: 1, accounts: 1, holdings, money: null });
    await fill(wish);
    // Type 4 goes by cash, type 3 by net assets. Reading an unknown figure as 0 would set the
    // target to nothing and sell all 1000 shares.
    await fill({ numType: '4', num: '100' });
    expect(preview.chosen).toEqual([]);
    // as the cache has them where the firm hasn't told them
    Object.assign(order.funds[0]!.asset.detail!, { netasset: 0 });
    await fill({ numType: '3', num: '10' });
    expect(preview.chosen).toEqual([]);
  });

  test('sells nothing whose price is not known, whatever price is typed', async () => {
    const { preview, fill } = open({ shares: 1, accounts: 1, holdings });
    quotes.clear();
    await fill(wish);
    await fill({ numType: '2', num: '10010' });
    // A typed price says what to order at, not what the holding is worth. Without a quote the
    // target can't be reckoned, so the row stays out.
    preview.change('1_1_600000', { price: 10 });
    expect(preview.chosen).toEqual([]);
  });

  test('of the cash alone says what it sells, for which accounts', async () => {
    const { preview, fill } = open({ shares: 2, accounts: 2, holdings, money: 2002 });
    await fill(wish);
    await fill({ numType: '4', num: '100' });
    const sold = () => soldForCash(preview.values, preview.chosen);
    // Each share gets half of 2002, enough for 100 at 10 with the 0.05 percent. The first account
    // holds 1000 of 600000 and sells 900 for 9000; the second holds nothing to sell.
    expect(sold()).toEqual([{ projectid: 1, names: ['600000'], money: 9000 }]);
    // what counts the holdings too, or was typed, is meant
    await fill({ numType: '2', num: '2002' });
    // The same 2002 given as an amount makes the same four rows, two shares in two accounts, but
    // no longer a sale that has to be pointed out.
    expect([preview.chosen.length, sold()]).toEqual([4, []]);
  });

  test.each([
    ['the market’s price', { priceMode: '1' }],
    ['the upper limit', { priceMode: '3', priceType: PriceType.RAISE_LIMIT_PRICE }],
  ])('reckons at the last price, also where it orders at %s', async (_name, price) => {
    const { preview, fill } = open({ shares: 1, accounts: 1, holdings });
    await fill(wish);
    await fill({ numType: '2', num: '10010', ...price });
    expect(preview.values).toMatchObject(price);
    // At 10 with 0.05 percent on top, 10,010 pays for 1000 shares, exactly what is held, so there
    // is no row. Reckoned at the limit of 11 it would pay for only 900, and 100 would be sold.
    expect(shown(preview, 'bsflag', 'instrqty')).toEqual([]);
  });
});

test.each([
  ['the market’s price', { priceMode: '1' }],
  ['the lower limit', { priceMode: '3', priceType: PriceType.DOWN_LIMIT_PRICE }],
])(
  'what is sold for an amount at %s is as much as that is worth, and may bring as little as the day’s limit',
  async (_name, price) => {
    const holdings = [{ projectid: 1, market: '1', stkcode: '600000', schemeid: 0, stkholdqty: 5000, t0stkavl: 5000 }];
    const { preview, fill } = open({ shares: 1, accounts: 1, holdings });
    await fill({ opType: 'Sale', stock: basket('2') });
    await fill({ numType: '2', num: '9000', ...price });
    // The quantity comes from the last price, 9000 / 10 = 900, and the amount from the lower
    // limit, 900 × 9 = 8100.
    expect(shown(preview, 'instrqty', 'instrprice', 'instramt')).toEqual([[900, 9, 8100]]);
  },
);

test('of two accounts whose answers don’t both come the other one isn’t told as placed, and isn’t ordered once more', async () => {
  const { preview, order, fill } = open({ shares: 1 });
  await fill({ stock: basket(), num: '1' });
  // One share for two accounts makes two rows, one for each account.
  const [done, lost] = preview.chosen;
  preview.settle([
    { row: done!, state: 'done', reason: '' },
    { row: lost!, state: 'unknown', reason: '' },
  ]);
  expect(basketOrders(preview).hint!(order)).toMatch(/^已下达1笔，1笔结果未知；/);
  // The row with the unknown result isn't chosen again, since it may have been placed; the message
  // asks to check it first.
  expect(basketFault(preview)).toMatchObject({
    result: false,
    errMsg: '1笔结果未知，请先核对指令；再次下单请重新选择',
  });
  // The answer came after all: the same row moves from unknown to done, and the message no longer
  // mentions it.
  preview.settle([{ row: lost!, state: 'done', reason: '' }]);
  expect(basketFault(preview).errMsg).toBe('预览中的指令均已下达；再次下单请重新选择');
});

test('a switch that was turned off on margin stays off, whatever is chosen in the ordinary form afterwards', () => {
  let stored = { ...noFilter, uncltrlInputCheckBox: true };
  const filter = {
    get: () => stored,
    set(next: typeof stored) {
      stored = next;
    },
  };
  // Both previews are made while the switch is still on, and they share one store.
  const [ordinary, onMargin] = [1, 2].map(() => new BasketPreview({ filter } as never));
  onMargin!.setFilter({ uncltrlInputCheckBox: false });
  // A change has to be laid over what is stored at that moment. Laid over what this preview read
  // when it was made, it would turn the switch on again.
  ordinary!.setFilter({ excludeDailyLimit: true });
  expect(stored).toEqual({ ...noFilter, excludeDailyLimit: true });
});
