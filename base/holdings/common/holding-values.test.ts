/*
 * Drives HoldingValues by hand, with a manual clock, emitters in place of the host's events, and
 * looks that stay open until a test answers them. The usual round is to watch, answer a look,
 * await settled() and advance the clock, and then to read of() or note. That order matters:
 * promise callbacks store the prices and set the timers, and a timer must be set before the clock
 * passes it. A worth that was read once is kept until its row is told of, so a changed price shows
 * only after the 16 ms rest.
 */
import { expect, test } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { Emitter } from '../../core/common/lifecycle';
import type { TradeRow } from '../../core/common/trade/row';
import { HoldingValues } from './holding-values';

/**
 * 100 shares bought at 10 cost 1000, so a price of 12 makes the value 1200 and the profit 200.
 */
const row = { kid: '1', projectid: 1, market: '1', stkcode: '600000', stktype: '0', stkholdqty: 100, costprice: 10 };
/**
 * setImmediate runs after the promise callbacks that are pending, so the whole chain from an
 * answer to the timer of the next look is done by then.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

/**
 * rates and bonds are handed out as live objects: a test changes them in place, and the next read
 * by HoldingValues sees it.
 */
function valuesOf(held: readonly TradeRow[], rates = { mid: 0 }, query = async (): Promise<TradeRow[]> => []) {
  const clock = new ManualClock();
  const answers: ((prices: readonly TradeRow[] | undefined) => void)[] = [];
  const changes = new Emitter<Iterable<TradeRow>>();
  const notes = new Emitter<boolean>();
  const quotes = new Emitter<TradeRow>();
  const bonds = new Map<string, TradeRow>();
  const values = new HoldingValues({
    clock,
    cache: {
      ...{ asset: () => undefined, stock: () => undefined, quote: () => undefined },
      bond: (_market: string, stkcode: string) => bonds.get(stkcode),
      getHKExchangeRate: () => rates,
    } as never,
    records: { all: () => held, onChange: changes.event, onNote: notes.event },
    ...{
      onQuote: quotes.event,
      query,
      loadBonds: async () => {},
      loadFutures: async () => {},
    },
    // One resolver for each call, in the order of the calls. A look of several batches adds
    // several, and one that nobody answers stays pending.
    look: () => new Promise((resolve) => answers.push(resolve)),
  });
  return { clock, answers, values, changes, quotes, notes, bonds };
}

test('prices that come after a list was closed count as soon as it is opened again', async () => {
  const { clock, answers, values } = valuesOf([row]);
  const first = values.watch();
  expect(values.of(row)).toMatchObject({ isPriced: false, isAwaited: true, profit: 0 });
  first.dispose();
  answers[0]!([{ market: '1', stkcode: '600000', lastprice: 12 }]);
  await settled();
  // The answer left the row due, but nothing is told without a viewer. Watching again starts the
  // rest of 16 ms, after which the unpriced worth from the first of() is dropped.
  values.watch();
  clock.advance(100);
  expect(values.of(row)).toMatchObject({ isPriced: true, value: 1200, profit: 200 });
});

test('who comes back to old prices reads of what time they are before the firm fails to tell new ones', async () => {
  const { clock, answers, values } = valuesOf([row]);
  const prices = [{ market: '1', stkcode: '600000', lastprice: 12 }];
  const first = values.watch();
  answers[0]!(prices);
  await settled();
  first.dispose();
  clock.advance(3_600_000);
  values.watch();
  expect(values.note).toBe('');
  // The second look is still open after 1500 ms, so all securities count as lost and the note
  // names the time of the first answer.
  clock.advance(1500);
  expect(values.note).toMatch(/^行情中断，市值按 .* 的价格计算$/);
  answers[1]!(prices);
  await settled();
  expect(values.note).toBe('');
  // prices that are slow each time aren't missing
  clock.advance(3000);
  // The third look has now been open for 2000 ms. The timer for late prices is set once when
  // watching begins, not with each look, so the note stays empty.
  clock.advance(2000);
  expect([answers.length, values.note]).toEqual([3, '']);
});

test('what comes after the first look at the prices is awaited until its own', async () => {
  const { clock, answers, values, changes } = valuesOf([]);
  values.watch();
  answers[0]!([]);
  await settled();
  expect([values.of(row).isAwaited, values.note]).toEqual([true, '']);
  // A new security is looked at right away, outside the round of 3000 ms: this call fills
  // answers[1]. With something held and no look completed, the note says that prices are loading.
  changes.fire([row]);
  expect([values.of(row).isAwaited, values.note]).toEqual([true, '行情加载中，市值和盈亏稍后更新']);
  // An empty list is an answer, unlike undefined: the security counts as looked at, and its row is
  // no longer awaited.
  answers[1]!([]);
  await settled();
  clock.advance(100);
  expect(values.of(row)).toMatchObject({ isPriced: false });
  expect(values.of(row).isAwaited).toBeUndefined();
});

test('what has no price today is worth what it was, also when somebody watches it', async () => {
  const { clock, answers, values, quotes } = valuesOf([row]);
  values.watch();
  answers[0]!([{ market: '1', stkcode: '600000', lastprice: 12 }]);
  await settled();
  // The new quote is laid over the stored one, so lastprice 12 becomes 0, and closeprice is the
  // only 12 left to value the row by.
  quotes.fire({ market: '1', stkcode: '600000', lastprice: 0, closeprice: 12, isOld: false });
  clock.advance(100);
  expect(values.of(row)).toMatchObject({ isPriced: true, value: 1200, profit: 200 });
});

test('futures are worth what they were settled at: yesterday where nobody has traded, and today from then on', () => {
  const contract = { ...row, market: 'F', stkcode: 'IF2703', stkholdqty: 2, costprice: 4000, convertunit: 300 };
  const { clock, values, quotes } = valuesOf([contract]);
  values.watch();
  const profits = [{ lastprice: 0 }, { lastprice: 4010 }, { lastprice: 4010, settprice: 4005 }].map((prices) => {
    quotes.fire({ market: 'F', stkcode: 'IF2703', presettprice: 3990, ...prices });
    clock.advance(100);
    return values.of(contract).profit;
  });
  // A point is worth 2 * 300 = 600. Against a cost of 4000 that makes 3990 give -6000, 4010 give
  // 6000, and the settlement at 4005 give 3000 although the last price is still 4010.
  expect(profits).toEqual([-6000, 6000, 3000]);
  // from the price that stands beside it
  expect(values.of({ ...contract, kid: 'other', ft_holdprice: 4004 })).toMatchObject({ costPrice: 4004, profit: 600 });
});

test('what only the firm has a price for is worth what it says now, and not what it said first; a live price counts more', async () => {
  let price = 1.5;
  const future = { ...row, market: 'F', stkcode: 'IF2701' };
  // Reads price when it is called, so the second refresh answers 1.6.
  const quotesOf = async () =>
    [future, row].map((one) => ({ market: one.market, stkcode: one.stkcode, lastprice: price }));
  const { clock, values, quotes } = valuesOf([future, row], undefined, quotesOf);
  values.watch();
  // Comes before the firm's answer, which then passes over this security. The future has had no
  // live quote, so both refreshes may set its price.
  quotes.fire({ market: row.market, stkcode: row.stkcode, lastprice: 12 });
  await values.refresh();
  price = 1.6;
  await values.refresh();
  clock.advance(1000);
  expect([future, row].map((one) => values.of(one).last)).toEqual([1.6, 12]);
});

test('a holding that is gone doesn’t come back with the next price', async () => {
  const held = [row, { ...row, kid: '2', projectid: 2 }];
  const { clock, values, quotes, notes } = valuesOf(held);
  const told: unknown[] = [];
  values.onChange((rows) => told.push(...rows.map(({ kid }) => kid)));
  values.watch();
  quotes.fire({ market: '1', stkcode: '600000', lastprice: 11 });
  // This is the very array that records.all() returns. Both rows are already due from the quote,
  // and the note with true makes the index anew and drops the one that is gone.
  held.shift();
  notes.fire(true);
  clock.advance(100);
  quotes.fire({ market: '1', stkcode: '600000', lastprice: 12 });
  clock.advance(100);
  expect(told).toEqual(['2', '2']);
});

test('shares of Hong Kong have no value until the rate of the day is there, and then have it by themselves', async () => {
  const share = { ...row, market: '8', stkcode: '00700', stkholdqty: 100, costprice: 300 };
  const rates = { mid: 0 };
  const { clock, answers, values } = valuesOf([share], rates);
  values.watch();
  const prices = [{ market: '8', stkcode: '00700', lastprice: 400 }];
  answers[0]!(prices);
  await settled();
  clock.advance(100);
  // nor is there any sum with them: a rate comes every day
  expect(values.of(share)).toMatchObject({ isPriced: false, isUnrated: true, isAwaited: true, profit: 0 });
  // Rates are compared after each look. The same price alone would mark no row as due; the changed
  // rate does, and gives 100 * 400 * 0.9 = 36000 against a cost of 27000.
  rates.mid = 0.9;
  clock.advance(3000);
  // the price hasn't moved
  answers[1]!(prices);
  await settled();
  clock.advance(100);
  expect(values.of(share)).toMatchObject({ isPriced: true, value: 36_000, profit: 9000 });
});

test('bonds are worth what the firm values them at today, whenever that comes', async () => {
  const bond = { ...row, stkcode: '136001', stktype: '1' };
  const { clock, answers, values, bonds } = valuesOf([bond]);
  values.watch();
  for (const [at, b_anal_netprice_cnbd] of [100, 101].entries()) {
    bonds.set('136001', { b_anal_netprice_cnbd });
    // the last deal was days ago
    answers[at]!([{ market: '1', stkcode: '136001', lastprice: 98 }]);
    await settled();
    clock.advance(100);
    expect(values.of(bond).value).toBe(100 * b_anal_netprice_cnbd);
    // Starts the look that the next turn of the loop answers, since the 3000 ms run from the end
    // of the last one.
    clock.advance(3000);
  }
});

test('where a part of the prices can’t be had, the others count, and users are told that it is a part', async () => {
  const held = Array.from({ length: 501 }, (_, at) => ({ ...row, kid: String(at), stkcode: String(600000 + at) }));
  const { clock, answers, values } = valuesOf(held);
  values.watch();
  answers[0]!([{ market: '1', stkcode: '600000', lastprice: 12 }]);
  // 501 securities make batches of 500 and 1. Only the second fails, so one security is lost, and
  // the note speaks of a part.
  answers[1]!(undefined);
  await settled();
  clock.advance(100);
  expect([values.of(held[0]!).value, values.of(held[500]!).isAwaited]).toEqual([1200, true]);
  expect(values.note).toBe('部分行情中断，部分持仓暂无市值和盈亏');
});

test('a day’s holdings that come all at once are looked at in parts, too', () => {
  const { answers, values, changes } = valuesOf([]);
  values.watch();
  changes.fire(Array.from({ length: 501 }, (_, at) => ({ ...row, kid: String(at), stkcode: String(600000 + at) })));
  // One look for the empty list at the start, then two for 501 securities.
  expect(answers).toHaveLength(3);
});
