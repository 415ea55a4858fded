/*
 * Checks quotes on their whole way, from the practice firm's servers through the window's quote
 * line to subscribers, lists, charts and embedded views. Before the tests a subscriber is set up
 * in the window that writes down what it hears; heard empties that record, so each look gives just
 * the news since the last. For single questions ask sends a request under a random id, takes the
 * first answer and ends the subscription. Expected prices are worked out by priceAt from the
 * practice price model and the time in the answer. Some tests cut the lines to the quote servers
 * and wait for recovery.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Prices } from '../../practice/common/prices';
import { Securities } from '../../practice/common/securities';
import { logInFirst, main, practice } from './logged-in';
import { until } from './terminal';

// Live quotes, from the firm's servers to a subscriber in the main window.

logInFirst(100001, {
  projects: 60,
  quotesEvery: 100,
  // The active item of the bar is awaited first, so that the subscription is made in a window that
  // has finished starting.
  async prepare() {
    await main.locator('.bar-item.active').waitFor();
    // Prices and error numbers go into one array, which keeps their order among each other;
    // priceAfter depends on that. The array is global in the window because later scripts are
    // evaluated separately and reach it by name.
    await main.evaluate(`globalThis.heard = []; import('@ob/renderer').then(({ QuoteSub }) => QuoteSub.sub(
      { code: '600000', market: '1', type: 'order' },
      ({ data }) => heard.push({ time: data.time, now: data.now.value, ask: data.buysales[0].ask.value }),
      ({ errno }) => heard.push({ errno }),
    ))`);
  },
});

/**
 * An entry is either a price, with time, now and ask, or a change of state with errno alone, which
 * is why the fields are optional.
 */
interface Heard {
  time?: string;
  now?: number;
  ask?: number;
  errno?: number;
}

/** What the subscriber has heard since the last look. */
const heard = () => main.evaluate<Heard[]>('heard.splice(0)');
/**
 * Tells whether a price came after the last event with this errno. For errno 1, errno 0, now 10.2
 * and a search for 0, the last match is at index 1 and 10.2 follows, so it is true. The check of
 * at matters: with -1, slice would look at the last event and could find an old price.
 */
const priceAfter = (events: Heard[], errno: number) => {
  const at = events.findLastIndex((event) => event.errno === errno);
  return at >= 0 && events.slice(at).some(({ now }) => now);
};

type Answer = Record<string, unknown>;

/** What a page hears first when it asks the quote service. */
const ask = (kind: string, fields: object, page: Pick<Page, 'evaluate'> = main) =>
  page.evaluate<Answer>(`import('@ob/renderer').then(({ quoteLine }) => new Promise((resolve) => {
    const id = 'test-' + Math.random();
    const listening = quoteLine.on('${kind}-response-' + id, (answer) => {
      listening.dispose();
      quoteLine.send('sdk-destroy', JSON.stringify({ id }));
      resolve(answer);
    });
    quoteLine.send('${kind}-request', JSON.stringify({ id, ...${JSON.stringify(fields)} }));
  }))`);

it('moves the price of a subscribed security, and matches orders at it', async () => {
  const events: Heard[] = [];
  const { exchange } = practice;
  // push returns the new length, so this gathers news and waits for at least four entries in one
  // expression.
  await until('prices', async () => events.push(...(await heard())) > 3);
  const line = { projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '1', price: 0 };
  exchange.place([{ ...line, qty: 100, amount: 0, more: {} }], { uid: 1, name: '别人' });
  // The order was placed by another user, so the match is looked for at the exchange and not on
  // the screen.
  await until('a match', () => exchange.matches.size > 0);
  // A second price has to be seen, not just more messages: the set counts different values of now.
  await until(
    'another price',
    async () => events.push(...(await heard())) > 6 && new Set(events.map((e) => e.now)).size > 1,
  );
  // The order was matched at a price that the subscriber has also heard as the best ask, which
  // ties the exchange and the quotes to the same source.
  expect(events.map(({ ask }) => ask)).toContain([...exchange.matches.values()][0]!['matchprice']);
  expect(events.every(({ errno }) => errno === undefined)).toBe(true);
});

it('says that the price is old while no server is reached, and goes on by itself', async () => {
  // Throws away what was heard so far, so that earlier prices can't count for this test.
  await heard();
  // The connections to the quote sites are cut together; with one left the terminal could go on
  // there and would have no reason to report old prices.
  for (const { NAME: site } of practice.quoteSites) practice.faults.add({ kind: 'drop', site, ms: 3000 });
  const events: Heard[] = [];
  // An errno of 0 doesn't count here, since some looks for a truthy value. The length returned by
  // push is 0 until something has been heard.
  await until('the bad news', async () => events.push(...(await heard())) && events.some(({ errno }) => errno));
  // Zero marks the return of the quotes, and a price has to follow it. Nothing is subscribed
  // again, so the terminal must recover by itself.
  await until('new prices', async () => events.push(...(await heard())) && priceAfter(events, 0));
});

it('leads from a list and from the order form to the security and back, while the keys of the page below are silent', async () => {
  const line = { projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '1', price: 0 };
  // This order makes sure that the lists visited below have a row to click.
  practice.exchange.place([{ ...line, qty: 100, amount: 0, more: {} }], { uid: 100001, name: '周明远' });
  const detail = main.locator('.stock-detail');
  // Waits until the layer is out of the document, as otherwise the next round could find the old
  // one and take it for its own.
  const leave = async () => {
    await main.keyboard.press('Escape');
    await detail.waitFor({ state: 'detached' });
  };
  for (const list of ['今日指令', '委托', '成交', '持仓']) {
    await main.getByRole('radiogroup', { name: '今日记录' }).getByText(list, { exact: true }).click();
    const name = main.locator('.GridRow:not(.isGroup) .has-quotes:visible').first();
    // The row may be redrawn while it is measured; the failure is then turned into null and until
    // tries again.
    const { width } = (await until('a name', () => name.boundingBox().catch(() => null)))!;
    const text = (await name.textContent()) ?? '';
    // The click goes near the right end of the name, not to its middle: with a width of 100 it
    // lands at 92.
    await name.click({ position: { x: width - 8, y: 12 } });
    // The name is cut at the first bracket, so "东岭银行(600000)" is looked for as "东岭银行".
    await detail.locator('h2', { hasText: text.replace(/\(.*/, '') }).waitFor();
    await leave();
  }

  const field = main.locator('[data-field=stock] input').first();
  await field.fill('600000');
  // The order book has to show the security first, because the shortcut below opens the one that
  // the form has taken up.
  await main.locator('.order-book .stock', { hasText: '东岭银行' }).waitFor();
  await field.press('Alt+q');
  await detail.locator('.price').first().waitFor();
  // in the lists this key cancels instructions
  await main.keyboard.press('F5');
  // These digits must not reach the order form underneath; the check at the end that the field
  // still has 600000 would show it.
  await main.keyboard.type('12');
  await detail.locator('.stock-trades tbody tr').nth(3).waitFor();
  for (const { NAME: site } of practice.quoteSites) practice.faults.add({ kind: 'drop', site, ms: 3000 });
  // Both parts must mark themselves as old while the lines are cut, and the line below waits for
  // both to lose the mark with no action by the user.
  for (const part of ['.stock-head.old', '.stock-trades[data-stale=true]']) await detail.locator(part).waitFor();
  for (const part of ['.stock-head:not(.old)', '.stock-trades[data-stale=false]']) await detail.locator(part).waitFor();
  // another one takes its place, with nothing left of the first
  await main.keyboard.press('F3');
  await detail.locator('h2', { hasText: '000001' }).waitFor();
  // One layer and no trace of the old code: the next security replaces the first and isn't laid
  // over it.
  expect([await detail.count(), await detail.getByText('600000').count()]).toEqual([1, 0]);
  await leave();
  expect(await main.locator('dialog:modal').count()).toBe(0);
  // Leaving must put the focus back into the field it started from, with its text untouched.
  expect(await field.evaluate((input: HTMLInputElement) => [input === document.activeElement, input.value])).toEqual([
    true,
    '600000',
  ]);
});

it('keeps a line that is drawn on a chart, with keys of its own while it is chosen', async () => {
  await main.evaluate(`import('@ob/renderer').then(({ AppDispatcher }) => AppDispatcher.handlePluginAction({
    type: 'StockQuote:OPEN_STOCK_DETAIL_LAYER', market: 'sh', code: '600000', name: '东岭银行',
  }))`);
  const detail = main.locator('.stock-detail');
  await detail.getByText('日K', { exact: true }).click();
  // The volume title appears once the chart is drawn; clicks made earlier would have no bars to be
  // tied to.
  await main.locator('.chart-title', { hasText: 'VOL(' }).waitFor();
  await detail.getByRole('button', { name: '画线', exact: true }).click();
  await detail.getByRole('button', { name: '线段', exact: true }).click();
  const { x, y } = (await detail.locator('.stock-chart .chart-place').boundingBox())!;
  // Positions count from the corner of the chart. The pointer moves twice, the second time by two
  // pixels, so the chart sees a movement right before the button goes down.
  const click = async (left: number, top: number) => {
    await main.mouse.move(x + left - 2, y + top);
    await main.mouse.move(x + left, y + top);
    await main.mouse.down();
    await main.mouse.up();
  };
  // Reads the lines from the chart module's own store and not from the picture, for this security
  // and the daily period.
  const lines = () =>
    main.evaluate<{ pointarr: { time: string }[] }[]>(`import('@ob/charts').then(({ userLines }) =>
      userLines().linesOf({ market: 'sh', code: '600000', type: 'kline', period: 'day' }))`);
  await click(100, 100);
  await click(200, 160);
  const line = await until('the line', async () => (await lines())[0]);
  // A line keeps two ends, each tied to a time of 17 digits and not to a place on the screen.
  expect(line.pointarr.map(({ time }) => time.length)).toEqual([17, 17]);
  // The middle of the line: (100 + 200) / 2 = 150 and (100 + 160) / 2 = 130. Clicking there
  // chooses it.
  await click(150, 130);
  // While a line is chosen Escape gives up the choice and must leave the layer open. The line is
  // therefore clicked again before Delete.
  await main.keyboard.press('Escape');
  expect(await detail.count()).toBe(1);
  await click(150, 130);
  await main.keyboard.press('Delete');
  expect(await lines()).toEqual([]);
  // a text is typed where it is asked for
  await detail.getByRole('button', { name: '文字', exact: true }).click();
  await click(100, 100);
  await main.getByRole('dialog', { name: '文字' }).waitFor();
  // Typed with no click into the field, so the dialog has to take the focus by itself.
  await main.keyboard.type('600');
  expect(await main.getByLabel('文字', { exact: true }).last().inputValue()).toBe('600');
  // The dialog takes the first Escape and the layer the second. The wait between them keeps both
  // keys from going to the dialog.
  await main.keyboard.press('Escape');
  await main.getByRole('dialog', { name: '文字' }).waitFor({ state: 'detached' });
  await main.keyboard.press('Escape');
  await detail.waitFor({ state: 'detached' });
});

it('shows the whole market from the status line, and leads from a ranking to a share, its company and all its trades', async () => {
  await main.locator('.index-figures b.up, .index-figures b.down').first().click();
  const view = main.locator('.market-view');
  const index = view.getByRole('region', { name: '沪深300' });
  // Takes the numbers out of the footer's text. As long as there are none it gives an empty list,
  // whose sum is 0, and the wait goes on.
  const counts = async () => ((await index.locator('footer').textContent()) ?? '').match(/\d+/g)?.map(Number) ?? [];
  await until('counts of all shares', async () => sum(await counts()) > 4000);
  const detail = main.locator('.stock-detail');
  // an indicator is shown of the share that is seen there, not of one that was looked at before
  const rise = view.getByRole('region', { name: '涨幅榜' }).locator('li button');
  // The fifth entry and not the first, so that a share picked by default would not pass for the
  // chosen one.
  await rise.nth(4).click();
  // The first six characters of the small text are the code, which the layer opened from the
  // indicator must show.
  const seen = (await view.locator('.stock-title small').textContent())!.slice(0, 6);
  await main.keyboard.type('KDJ');
  await main.getByRole('option', { name: '随机指标' }).waitFor();
  await main.keyboard.press('Enter');
  await detail.locator('h2', { hasText: seen }).waitFor();
  await main.keyboard.press('Escape');
  await detail.waitFor({ state: 'detached' });
  await rise.first().dblclick();

  await detail.locator('.price').first().waitFor();
  // what is typed there is looked for, and is what Enter opens
  await main.keyboard.type('600519');
  await main.getByRole('option', { name: '600519' }).waitFor();
  await main.keyboard.press('Enter');
  await detail.locator('h2', { hasText: '600519' }).waitFor();
  // one of Beijing, which has quotes under its own market alone
  await main.keyboard.type('830001');
  await main.getByRole('option', { name: '830001' }).waitFor();
  await main.keyboard.press('Enter');
  await detail.locator('h2', { hasText: '830001北' }).waitFor();
  await detail.locator('.price').first().waitFor();
  await main.keyboard.press('F10');
  await detail.locator('.stock-brief', { hasText: '流通市值' }).waitFor();
  await main.keyboard.press('F10');
  await detail.locator('.stock-trades tbody tr').nth(3).dblclick();
  const all = main.locator('.all-trades');
  // The page's rows as one string, for comparing pages as a whole. It is empty while there are no
  // rows, so until keeps waiting.
  const page = async () => (await all.locator('tbody tr').allTextContents()).join();
  await until('a page', page);
  await main.keyboard.press('PageDown');
  // Cells are counted first, so that rows without any aren't taken for the next page.
  const second = await until('the next page', async () => (await all.locator('td').count()) && page());
  // what comes is told, and moves nothing
  const told = async () => Number.parseInt((await all.locator('.fresh').textContent()) ?? '', 10);
  await all.locator('.fresh').waitFor();
  const before = await told();
  await until('new trades', async () => (await told()) > before);
  // New trades have arrived by now, as the higher number shows, yet the page being read must be
  // unchanged to the letter.
  expect(await page()).toBe(second);
  // From the top layer down: one Escape closes one layer, and each must be gone before the next
  // key.
  for (const layer of [all, detail, view]) {
    await main.keyboard.press('Escape');
    await layer.waitFor({ state: 'detached' });
  }
});

it('gives views the quotes of their window', async () => {
  await main.evaluate(`import('@ob/renderer').then(({ host }) =>
    host.menuViews.createView({ url: 'placeholder', bizId: 'quotes', menuId: 5 }),
  )`);
  // The frame may be missing or still loading. A failed evaluation counts as not ready, and the
  // frame is returned once OB exists in it.
  const view = await until('the view', async () => {
    const frame = main.frames().find((one) => one.url().includes('placeholder'));
    return (await frame?.evaluate(() => 'OB' in window).catch(() => false)) ? frame : undefined;
  });
  // The view's interface must be ready before it subscribes. The promise is settled by the first
  // quote, and later calls have no effect on it.
  const quote = await view.evaluate<object>(`import('@ob/renderer').then(async ({ openViewPage, QuoteSub }) => {
    await openViewPage().viewApi.ready();
    return new Promise((resolve) => QuoteSub.sub({ code: '000001', market: '0', type: 'order' }, resolve));
  })`);
  expect(quote).toMatchObject({
    code: '000001',
    data: { market: 'sz', now: { display: expect.stringMatching(/^\d+\.\d\d$/) } },
  });
  // The same question as from the main window, but sent from inside the view.
  expect(await ask('codesearch', { keyword: '600000' }, view)).toMatchObject({ results: [{ id: { exchange: 101 } }] });
});

it('opens a security over the window: its price moves, and its bars go back through the history without a gap', async () => {
  await main.evaluate(`import('@ob/renderer').then(({ AppDispatcher }) => AppDispatcher.handlePluginAction({
    type: 'StockQuote:OPEN_STOCK_DETAIL_LAYER', market: 'sh', code: '600000', name: '东岭银行',
  }))`);
  // what comes first depends on the time of day
  await main.locator('.stock-detail').getByRole('button', { name: '分时', exact: true }).click();
  const newest = main.locator('.chart-title', { hasText: '最新' });
  const first = await newest.textContent();
  // Any change of the title's text will do, since the direction of the price can't be known
  // beforehand.
  await until('another price', async () => (await newest.textContent()) !== first);
  // the pages behind it hear no keys
  expect(await main.locator('main').isVisible()).toBe(false);
  await main.locator('.stock-detail').getByText('日K', { exact: true }).click();
  await main.locator('.chart-title', { hasText: 'MACD(12,26,9)' }).waitFor();
  await main.locator('.stock-detail .indexes').getByTitle('随机指标', { exact: true }).click();
  await main.locator('.chart-title', { hasText: 'KDJ(' }).waitFor();
  await main.keyboard.press('Escape');
  await main.locator('.stock-detail').waitFor({ state: 'detached' });
  // what was on is on again, also of another security
  await main.evaluate(`import('@ob/renderer').then(({ AppDispatcher }) => AppDispatcher.handlePluginAction({
    type: 'StockQuote:OPEN_STOCK_KLINE_ZB', label: 'VOL', zbtype: 1,
  }))`);
  // The action asked for VOL, yet KDJ must be there as well, because it was switched on in the
  // layer closed before.
  await main.locator('.chart-title', { hasText: 'KDJ(' }).waitFor();
  await main.keyboard.press('Escape');
  await main.locator('.stock-detail').waitFor({ state: 'detached' });

  // Builds a chart outside the layer, on an element that covers the window. The global object
  // shown is what the chart module works with: it asks for bars through reqData and drops an
  // overlay through delOverlay. It is global so that the scripts below can reach the chart.
  await main.evaluate(`import('@ob/charts').then(({ createKlineChart, requestHistory, removeOverlay }) => {
    const place = document.body.appendChild(document.createElement('div'));
    place.style.cssText = 'position:fixed;inset:0;z-index:99';
    globalThis.shown = { overlaymodel: {}, reqData: (request) => requestHistory(shown, request) };
    shown.delOverlay = (stock) => removeOverlay(shown, stock);
    createKlineChart(shown, place, { period: 'day', market: 'sh', code: '600000', name: '' });
  })`);
  const times = () => main.evaluate<string[]>('shown.chart.data.bars.map(({ time }) => time)');
  await until('bars', async () => (await times()).length);
  const begun = await times();
  // Each attempt zooms again until there are more bars than at the start, because one step may not
  // reach beyond what is loaded.
  await until('older bars', async () => {
    await main.evaluate('shown.chart.zoomIn()');
    return (await times()).length > begun.length;
  });
  const all = await times();
  // Older bars must go in front and leave the known ones alone: with c, d at first and a, b, c, d
  // now, the last two are again c, d.
  expect(all.slice(-begun.length)).toEqual(begun);
  // Equal to its own sorted set means that times rise and none occurs twice. Sorting as text is
  // enough as long as they have the same length.
  expect(all).toEqual([...new Set(all)].sort());

  await main.evaluate(`import('@ob/charts').then(({ addOverlay }) =>
    addOverlay(shown, { market: 'sh', code: '000001', name: '上证指数' }))`);
  const laidOver = () => main.evaluate<number[]>('shown.chart.data.overlays.map(({ bars }) => bars.length)');
  await until('the index over it', async () => ((await laidOver())[0] ?? 0) > 0);
  await main.getByTitle('不再叠加上证指数').click();
  expect(await laidOver()).toEqual([]);
  await main.evaluate(`import('@ob/charts').then(({ destroyChart }) => destroyChart(shown))`);
});

/**
 * A figure as the quote service sends it: display is the text for the screen, while value and
 * origin are numbers.
 */
interface Value {
  value: number;
  origin: number;
  display: string;
}
/**
 * The intersection lets a field be read as one figure or as a list of them without a cast. It
 * helps the type checker and proves nothing about the answer, hence the ?. and ! where fields are
 * read.
 */
type Row = Record<string, Value & Value[]> & Record<'time' | 'code' | 'market', string>;

/**
 * Built in the test from the same class that the practice firm provides, to have closing prices
 * and codes to compare with.
 */
const securities = new Securities(Date.now());
/** What the practice exchange would have matched at; times have 17 digits. */
function priceAt(time: string, code = '600000', market = '1'): number {
  // "20240105093015000" splits into 2024, 01, 05, 09, 30, 15 and 000. Months count from 0 in a
  // Date, so January is passed as 0, and the parts are taken as local time.
  const [, ...parts] = /(....)(..)(..)(..)(..)(..)(...)/.exec(time) ?? [];
  const [year = 0, month = 0, ...rest] = parts.map(Number);
  // The clock can stand at 0 because last is given the moment it is asked for.
  const prices = new Prices({ now: () => 0 });
  return prices.last(securities.get(market, code)!, new Date(year, month - 1, ...rest).getTime());
}
const rowsOf = (answer: Answer) => answer['data'] as Row[];
/** Each row is quoted a moment after the order was made. */
const isSorted = (values: number[]) => values.every((value, at) => !at || value <= (values[at - 1] as number) + 0.2);
const sum = (values: number[]) => values.reduce((all, one) => all + one, 0);
const shares = { type: '903', subType: 990001, sortKey: 1, sortType: 0, limit: 20, subscribe: true };
/**
 * Gives three results at once: the number of rows, whether each price is the one the model has for
 * the row's own time, and whether the rises go down the list. The order has a slack of 0.2, so 5.0
 * followed by 5.1 passes and 5.0 followed by 5.3 does not.
 */
const ranked = (answer: Answer) => {
  const rows = rowsOf(answer);
  const fit = rows.every(
    ({ now, time, code, market }) => now?.value === priceAt(time, code, market === 'sh' ? '1' : '0'),
  );
  return [rows.length, fit, isSorted(rows.map(({ risepercent }) => risepercent!.value))];
};
const share = { exchange: 101, market: 'sh', code: '600000' };

// Each entry has the kind of request, its fields, a function that draws something comparable from
// the answer, and the expected result. Prices move, so the functions mostly check relations that
// hold at any time, such as parts that add up or a price that fits its time. The rt answer carries
// its price times 100, hence the division.
it.each<[kind: string, fields: object, test: (answer: Answer) => unknown, expected: unknown]>([
  [
    'rt',
    share,
    ({ data }) => (data as { now: number }).now / 100 - priceAt((data as { time: string }).time),
    expect.closeTo(0),
  ],
  ['rtbatch', { ids: [share, share] }, (answer) => (answer as unknown as object[]).length, 2],
  ['tick', share, (answer) => rowsOf(answer).every(({ price, time }) => price?.value === priceAt(time)), true],
  [
    'kline',
    { ...share, type: 7 },
    (answer) => rowsOf(answer)[1]?.['close']?.value,
    securities.get('1', '600000')!.close,
  ],
  ['ts', share, (answer) => rowsOf(answer)[0]?.['pclose']?.value, securities.get('1', '600000')!.close],
  ['qprice', share, (answer) => isSorted(rowsOf(answer).map(({ price }) => price!.value)), true],
  [
    'codesearch',
    { keyword: '600000' },
    ({ results }) => (results as { info: object }[])[0]?.info,
    expect.objectContaining({ name: '东岭银行' }),
  ],
  ['rank', shares, ranked, [20, true, true]],
  [
    'multirank',
    { requests: [shares, { ...shares, subType: 990005 }] },
    (answer) => rowsOf(answer).map((one) => ranked(one)),
    [
      [20, true, true],
      [20, true, true],
    ],
  ],
  [
    'optionrank',
    { underlying_exchange: 101, underlying_code: '510010', fid: 3, limit: 5 },
    (answer) => rowsOf(answer).length,
    5,
  ],
  [
    'risefall',
    { subcmd: 3 },
    (answer) =>
      rowsOf(answer).every(
        ({ code, price, IpoPrice, IpoInCome }) =>
          code.endsWith('55') && Math.abs(1000 * (price!.value - IpoPrice!.value) - IpoInCome!.value) < 0.01,
      ),
    true,
  ],
  ['risefall', { date: '20240105' }, (answer) => [answer['Date'], rowsOf(answer).length], ['20240105', 10]],
  [
    'changechart',
    { type: 990001 },
    ({ rise, fall, draw, data }) =>
      Number(rise) + Number(fall) + Number(draw) - sum((data as { count: number }[]).map(({ count }) => count)),
    0,
  ],
  [
    'nscapflow',
    {},
    (answer) => rowsOf(answer).every((row) => row['in']!.origin - row['out']!.origin === row['netin']!.origin),
    true,
  ],
  ['capflow', share, ({ data }) => (data as Row)['in']!.value > 0, true],
  ['capflowng', share, ({ daily, segment }) => [(daily as []).length, (segment as []).length], [20, 4]],
])('answers a page that asks for %s %o', async (kind, fields, test, expected) => {
  const answer = await ask(kind, fields);
  // Checked first, so that a refused request is reported with its error and not as a failure
  // inside the function that reads the data.
  expect(answer).not.toHaveProperty('error');
  expect(test(answer)).toEqual(expected);
});

it('keeps lists of securities and price alerts for the user', async () => {
  const { groups } = await ask('groupmeta', {});
  const [first, second] = groups as { id: string; version: number }[];
  const stocks = [{ exchange: 105, code: '000001' }];
  // A change names the version it starts from. If that is the current one, the change is taken and
  // the version goes up by one, say from 3 to 4.
  const changed = await ask('sync', { group: first!.id, version: first!.version, stocks });
  expect(changed).toMatchObject({ version: first!.version + 1, stocks });
  // the list has gone on since that version
  expect(await ask('sync', { group: first!.id, version: first!.version, stocks: [] })).toEqual(changed);
  // The order sent is the order that comes back, and the first group still counts the one share it
  // was given above.
  const resorted = await ask('resortgroup', { groups: [second!.id, first!.id] });
  expect(resorted['groups']).toMatchObject([{ id: second!.id }, { id: first!.id, count: 1 }]);
  await ask('alertreq', { ...share, above: 12.345 });
  const { alerts } = await ask('alertget', {});
  // The limit keeps its three decimals, and the lower one, which was not sent, comes back as 0.
  expect(alerts).toMatchObject([{ exchange: 101, code: '600000', above: { display: '12.345' }, below: { value: 0 } }]);
});
