/*
 * Takes the ETF arbitrage pages through whole trades and compares what they show with the books of
 * the practice exchange. Some tests work the real page by mouse and keys, another opens a
 * placeholder view and speaks to the window in the page's own topics. The exchange and the window
 * carry over from test to test, so the order counts: the basket test expects no instruction before
 * its own, and later ones compare with a state noted at their start. Faults of the practice firm
 * make answers late or cut the line.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { read, utils } from '@e965/xlsx';
import type { Frame, Locator } from 'playwright-core';
import { expect, it, onTestFinished, vi } from 'vitest';
import { add, mul, round, sub } from '../../base/core/common/decimal';
import { READING } from '../../base/core/common/presses';
import type { TradeRow } from '../../base/core/common/trade/row';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { momentOfProfit } from '../../practice/common/etf-arbitrage';
import { constituentsOf, unitsOf, WIDE_FUND } from '../../practice/common/funds';
import type { Securities } from '../../practice/common/securities';
import { logInFirst, main, practice } from './logged-in';
import { doubleClick, press, until } from './terminal';

// What the pages of ETF arbitrage wish for, from their line to the firm's books.

logInFirst(100001, { projects: 12, quotesEvery: 200 });

/** A page of ETF arbitrage as this window sees one: a view that speaks to it. */
async function openPage(): Promise<Frame> {
  // The main window creates the view, and it stays in the background because active is false. The
  // code is a string so that the import is resolved in the page and not by the test runner.
  await main.evaluate(`import('@ob/renderer').then(async ({ host }) => {
    await host.pluginStore.loadPlugin('PBTrade');
    await host.menuViews.createView({ url: 'placeholder', bizId: 'wishes', menuId: 99000030, active: false });
  })`);
  const view = await until('the view', () => main.frames().find((frame) => frame.url().includes('placeholder')));
  await view.waitForFunction("'OB' in window");
  // The listeners are in place before the view is handed to a test, so no answer to its wishes is
  // missed. What arrives is kept in window.heard, and viewApi is put on window for the later calls
  // of ask.
  await view.evaluate(`import('@ob/renderer').then(async ({ openViewPage }) => {
    window.heard = [];
    const { viewApi } = openViewPage();
    window.viewApi = viewApi;
    await viewApi.ready();
    for (const topic of ['ETFDoOrderCallBack', 'ETFDoOrderError', 'ETFArbitrageProfitChange', 'ETFArbitrage_onNoLongerRemindChange'])
      viewApi.line.onTopic(topic, ({ payload }) => heard.push({ topic, payload }));
  })`);
  return view;
}

/**
 * The filter must leave exactly one row: a code that also matches a second fund would let the wait
 * below run out.
 */
async function openFund(view: Frame, code: string): Promise<void> {
  const funds = view.getByLabel('ETF列表');
  await funds.getByPlaceholder('证券代码/名称查找').fill(code);
  // while others go, it moves away from under the pointer
  await until('the fund alone', async () => (await funds.locator('.GridRow').count()) === 1);
  await doubleClick(funds.getByText(code, { exact: true }));
}

/**
 * Topic and payload are written into the script as JSON literals. The payload that is returned is
 * the one of the answer, not the one sent.
 */
const ask = (view: Frame, topic: string, payload: object) =>
  view.evaluate(`viewApi.request(${JSON.stringify(topic)}, ${JSON.stringify(payload)}).then(({ payload }) => payload)`);
/**
 * Finds the oldest message of the topic and leaves it in the list. A test that waits for the same
 * topic again must set heard.length to 0 in between, or it gets the old message at once.
 */
const heard = (view: Frame, topic: string) =>
  until(topic, () => view.evaluate(`heard.find((one) => one.topic === ${JSON.stringify(topic)})?.payload`)) as Promise<
    TradeRow[]
  >;

const isAnswered = (answer: unknown) => (answer as { errcode?: number }).errcode === 0;

const account = () => practice.exchange.accounts.get(1001)!;
/**
 * A share without a row counts as 0, and rows that carry a schemeid are passed over.
 */
const held = (stkcode: string) =>
  [...account().holdings.values()].find((row) => row.stkcode === stkcode && !row.schemeid)?.stkholdqty ?? 0;
const cash = () => Number(account().assetRow()['ext_fund_balance']);

it('who orders, waits for the question and presses Enter again just when it comes has not answered it', async () => {
  const before = practice.exchange.instrs.size;
  await main.getByRole('tab', { name: 'ETF套利' }).click();
  const view = await until('the view', () => main.frames().find((frame) => frame.url().includes('ETFArbitrage')));
  await openFund(view, '510010');
  const form = view.getByLabel('快速下单');
  await until('its price', () => form.getByLabel('价格', { exact: true }).inputValue());
  await form.getByLabel('数量', { exact: true }).fill('1000');
  // With the quote a second and a half late, the question appears well after the presses that
  // asked for it.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.QUERY_QUOTE, ms: 1500 });
  await press(main, 'Enter', 'Enter');
  const question = main.getByRole('dialog', { name: '下单确认' });
  // Polls every 10 milliseconds, so that the next Enter falls right after the question has
  // appeared, before anybody could have read it.
  await expect.poll(() => question.count(), { interval: 10, timeout: 10_000 }).toBe(1);
  await press(main, 'Enter');
  await main.getByText('刚才的操作未执行').waitFor();
  // Had the early Enter been kept and carried out later, it would show by the end of this wait.
  await main.waitForTimeout(READING);
  expect([await question.count(), practice.exchange.instrs.size]).toEqual([1, before]);
  // Leaves no question open over the window for the tests that follow.
  await press(main, 'Escape');
  await question.waitFor({ state: 'detached' });
});

it('a basket is bought, made into its ETF and sold for the profit that was shown, less fees and changed prices', async () => {
  const { securities, prices, exchange } = practice;
  const fund = securities.get('1', WIDE_FUND)!;
  // Cash and holdings are judged by their change, so the account may start with any amounts.
  const before = { cash: cash(), etf: held(WIDE_FUND) };
  // all that any terminal hears: who looked now and then would miss some on a busy machine
  const told = vi.spyOn(practice.etfArbitrage, 'profits', 'get');
  onTestFinished(() => told.mockRestore());
  await main.getByRole('tab', { name: 'ETF套利' }).click();
  const view = await until('the view', () => main.frames().find((frame) => frame.url().includes('ETFArbitrage')));
  await openFund(view, WIDE_FUND);
  const side = view.getByRole('group', { name: '买入篮子' });
  await until('300 shares', async () => (await side.innerText()).includes('300'));
  // a lock is for the share that was meant, and not for one that has just come to its place
  await view.getByRole('columnheader', { name: '涨跌幅' }).last().click();
  // Runs inside the page because the click has to come in the very frame in which another share
  // takes the first place; a click sent from the test would arrive too late. The first ten
  // characters of its text tell one row from another, and the row is looked up afresh each time.
  await view.evaluate(async () => {
    const row = () => [...document.querySelectorAll('.GridRow')].find((one) => one.querySelector('.locks'))!;
    const before = row().textContent.slice(0, 10);
    while (row().textContent.slice(0, 10) === before) await new Promise(requestAnimationFrame);
    row().querySelector<HTMLElement>('.locks button')!.click();
  });
  await view.getByText('列表刚刚变动，请再点一次').waitFor();
  // No offer can be above the limit-up price, so orders at it are filled even if prices rise
  // meanwhile.
  await side.getByLabel('买入取价').click();
  await view.getByRole('option', { name: '涨停价' }).click();

  /** Presses the button, reads the question and says yes to it. */
  const agree = async (button: Locator) => {
    await button.click();
    const question = main.getByRole('dialog', { name: '下单确认' });
    // The button is enabled only when the trial of the order is through, and an Enter before that
    // would not be a yes.
    await until('the trial', () => question.getByRole('button', { name: '确定' }).isEnabled());
    await press(main, 'Enter');
    // The next question has the same name and must not be mistaken for this one.
    await question.waitFor({ state: 'detached' });
  };
  await agree(side.getByRole('button', { name: '买入篮子' }));
  const basket = constituentsOf(securities as Securities, fund);
  const matches = () => [...exchange.matches.values()].filter(({ projectid }) => projectid === 1001);
  // Summed as decimals over the whole basket; the fills are then awaited until they come to as
  // many shares, whatever parts they come in.
  const wanted = add(0, ...basket.map(({ amount }) => amount));
  await until('all shares', () => add(0, ...matches().map((row) => Number(row['matchqty']))) >= wanted, 30_000);
  // Counts the whole exchange, one instruction for each of the 300 shares, so an instruction
  // placed by an earlier test would break it.
  expect(exchange.instrs.size).toBe(300);
  // The instructions carry the ETF they belong to as JSON. The first is taken as the pattern and
  // the other 299 must equal it, so that all of the basket points to one and the same shown
  // profit.
  const [{ etfcode, profit_sno }, ...others] = [...exchange.instrs.values()].map(
    (row) => JSON.parse(String(row.ori_param_value_instr_stk)).ETF,
  );
  expect([etfcode, others]).toEqual([WIDE_FUND, Array(299).fill({ etfcode, profit_sno })]);

  await agree(side.getByRole('button', { name: '申购ETF' }));
  await until('the ETF', () => held(WIDE_FUND) === before.etf + unitsOf(fund));
  // The number of the profit leads back to the moment it was reckoned for, and the exchange can
  // quote the prices of that moment again.
  const moment = momentOfProfit(profit_sno);
  const { bid } = prices.quote(fund, moment);
  const quick = view.getByRole('region', { name: '快速下单' });
  await quick.getByLabel('证券代码', { exact: true }).fill(WIDE_FUND);
  await press(main, 'Enter');
  // Three percent below the bid of that moment, so that the sale is filled even if the price has
  // dropped since: 4.005 gives 3.88485, rounded to 3.885.
  await quick.getByLabel('价格', { exact: true }).fill(String(round(mul(bid, 0.97), 3)));
  await quick.getByLabel('数量', { exact: true }).fill(String(unitsOf(fund)));
  await agree(quick.getByRole('button', { name: '卖出', exact: true }));
  await until('the sale', () => held(WIDE_FUND) === before.etf, 30_000);

  // each fill against the price of the moment that the profit is of
  const changes = matches().flatMap(({ market, stkcode, bsflag, matchprice, matchqty }) => {
    const security = securities.get(String(market), String(stkcode))!;
    const [price, then] = [Number(matchprice), prices.quote(security, moment)];
    // Counts what a fill was better or worse than the shown profit assumed: buying at the ask,
    // selling at the bid. 100 shares bought at 10.02 instead of 10.00 give minus 2; 1000 sold at
    // 4.01 instead of 4.00 give plus 10. Fills with another flag add nothing.
    if (bsflag === '0B') return mul(sub(then.ask, price), Number(matchqty));
    return bsflag === '0S' ? mul(sub(price, then.bid), Number(matchqty)) : [];
  });
  // The spy has noted the value of each read of the getter, so the row with this number is found
  // even if newer profits have long replaced it.
  const profits = told.mock.results.flatMap(({ value }) => value as readonly TradeRow[]);
  const shown = profits.find(({ ofcode, sno }) => ofcode === WIDE_FUND && sno === profit_sno);
  const fees = add(0, ...matches().map(({ fee }) => Number(fee)));
  // Cash must have changed by the shown profit plus the price changes less the fees, to the cent.
  // If the profit was not found, the sum is NaN and the comparison fails.
  expect(round(sub(cash(), before.cash), 2)).toBe(
    round(sub(add(Number(shown?.['premium_profit']), ...changes), fees), 2),
  );
}, 120_000);

it('a trader buys by keys, sells by a click on a bid, cancels, and exports what the books have', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'exported-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const { exchange, securities } = practice;
  // The newest instruction so far marks where those of this test begin; on an empty exchange the
  // mark is undefined.
  const { kid: before } = [...exchange.instrs.values()].at(-1) ?? {};
  const fund = securities.get('1', '510010')!;
  await main.getByRole('tab', { name: 'ETF套利' }).click();
  const view = await until('the window', () =>
    main.frames().find((frame) => frame.url().includes('ETFArbitrage.html')),
  );
  await openFund(view, fund.code);
  const form = view.getByLabel('快速下单');
  const field = (name: string) => form.getByLabel(name, { exact: true });
  // Two dashes stand where an amount is not known yet, and ordering by keys has to wait until they
  // are gone.
  await until('its price and what can be sold', async () => {
    const [price, amounts] = [await field('价格').inputValue(), await form.locator('.amounts').innerText()];
    return Boolean(price) && !amounts.includes('--');
  });
  const agree = async (question: string) => {
    const dialog = main.getByRole('dialog', { name: question });
    await until('the question', () => dialog.getByRole('button', { name: '确定' }).isEnabled());
    await press(main, 'Enter');
    await dialog.waitFor({ state: 'detached' });
  };
  const placed = () => {
    const all = [...exchange.instrs.values()];
    // If the mark is at index 299, the list starts at 300. Without a mark findIndex gives -1, and
    // the list starts at 0 with everything.
    return all.slice(all.findIndex(({ kid }) => kid === before) + 1);
  };

  // A purchase at the lowest price stays unfilled, which leaves it open to be cancelled below.
  const { lowest } = practice.prices.quote(fund);
  await press(main, 'Alt+1', 'Enter');
  // Typed to the window and not into a named field, so the test also depends on the focus moving
  // on by itself.
  await main.keyboard.type(String(lowest));
  await press(main, 'Enter');
  await main.keyboard.type('30000');
  await press(main, 'Enter', 'Enter');
  await agree('下单确认');
  const lists = view.getByLabel('当日业务').first();
  const row = lists.getByRole('row').filter({ hasText: '30,000' }).first();
  // set in the window, while the list is there
  await main.evaluate(`import('@ob/renderer').then(({ host }) => {
    host.prefs.savePart('pbtradeshortcuts', ['cancell_order'], 'F8');
  })`);
  await row.click();
  await press(main, 'F8');
  await agree('撤单确认');
  await row.getByText('已撤销').waitFor();
  // Arrays must agree in length here, so this also says that just one instruction was placed.
  expect(placed()).toMatchObject([{ bsflag: '0B', instrqty: 30000, instrprice: lowest, matchqty: 0, orderqty: 0 }]);

  await main.evaluate(`import('@ob/renderer').then(({ host }) => {
    const orders = { PriSingleClick1: 'getPrice', PriSingleClick2: 'execute_order' };
    host.configs.getInstance('HandicapLinkSettings', true).set('HandicapLinkSettings', orders, true);
    host.prefs.savePref('QueryPanelExportConfig', 'filePath', '${folder}');
  })`);
  const bid = form.locator('.level.buy.best');
  await until('the setting', async () => {
    // a question may come late
    if (await main.getByRole('dialog', { name: '下单确认' }).isVisible()) return true;
    // It is not known when the new setting takes effect, so the click is repeated until one brings
    // the question.
    await bid.click();
    await main.waitForTimeout(500);
    return main.getByRole('dialog', { name: '下单确认' }).isVisible();
  });
  // Read while the question is still open, as this is the price that the click has taken over.
  const clicked = await field('价格').inputValue();
  await agree('下单确认');
  // Index 0 is the cancelled purchase, so the sale is at 1.
  const sale = await until('the sale', () => placed()[1]);
  expect(sale).toMatchObject({ bsflag: '0S', stkcode: fund.code, instrqty: 30000, instrprice: Number(clicked) });

  // a trade has slid below the pointer a moment before the press
  const seen = await view.evaluate(
    () =>
      new Promise<string>((resolve) => {
        // Watches the first row of the trades and clicks in the same callback that sees it
        // replaced, which no click from outside could manage. The promise gives the price that
        // stood there before, and that is the one the form must take.
        const list = document.querySelector('.stock-trades tbody')!;
        const first = () => list.querySelector<HTMLElement>('tr')!;
        let [price, since] = [first().dataset['price']!, performance.now()];
        const watching = new MutationObserver(() => {
          const row = first();
          if (row.dataset['price'] === price) return;
          // Only a row that has stood for more than 200 milliseconds counts as the one aimed at.
          // If 3.512 stood for 250 and 3.515 takes its place, the click lands on 3.515 but 3.512
          // is expected. Quicker changes just start the time again.
          if (performance.now() - since > 200) {
            watching.disconnect();
            for (const type of ['mousedown', 'click']) row.dispatchEvent(new MouseEvent(type, { bubbles: true }));
            resolve(price);
          }
          [price, since] = [row.dataset['price']!, performance.now()];
        });
        // Attributes are watched as well, because a row can be kept and merely get a new price.
        watching.observe(list, { subtree: true, childList: true, attributes: true });
      }),
  );
  expect(Number(await field('价格').inputValue())).toBe(Number(seen));

  // The sale has to be in the list before it is exported, or the file would lack it.
  await lists.getByRole('row').filter({ hasText: '卖出' }).first().waitFor();
  await lists.getByRole('button', { name: '导出' }).click();
  await press(main, 'Enter');
  await view.getByText('文件导出成功').waitFor();
  const [name = ''] = readdirSync(folder);
  const sheet = read(readFileSync(join(folder, name))).Sheets['sheet1']!;
  const exported = utils.sheet_to_json<Record<string, unknown>>(sheet).map((one) => one['指令数量']);
  // Taken from the whole exchange, so the basket of the earlier test and the cancelled purchase
  // are looked for as well if they carry the ETF mark. Both sides are sorted as text, since the
  // order of the rows does not matter here.
  const ofArbitrage = [...exchange.instrs.values()].filter((one) =>
    String(one.ori_param_value_instr_stk).includes('"ETF"'),
  );
  expect(exported.map(String).toSorted()).toEqual(ofArbitrage.map(({ instrqty }) => String(instrqty)).toSorted());

  // and on to another page, whose keys are the window's
  await view.getByLabel('ETF列表').getByPlaceholder('证券代码/名称查找').press('Alt+0');
  // The key was pressed inside the view, but the focus must end up in the document of the main
  // window.
  await until('the menu search', () =>
    main.evaluate(() => document.activeElement?.getAttribute('placeholder') === '菜单名称或拼音首字母'),
  );
  await press(main, 'Escape');
}, 120_000);

it('what a page says of instructions is done with those of the books, and its settings are kept', async () => {
  const view = await openPage();
  const order = { projectid: 1001, market: '1', stkcode: '600001', bsflag: '0B', opType: 'Buy', num: '100' };
  const { lowest } = practice.prices.quote(practice.securities.get('1', '600001')!);
  // At the lowest price the purchase stays unfilled and can be cancelled. With noLongerRemind set,
  // the order goes out without a question.
  const wish = { ...order, price: String(lowest), etfcode: WIDE_FUND, profit_sno: '', noLongerRemind: true };
  const last = () => [...practice.exchange.instrs.values()].at(-1)!;
  // Both rounds order without a question; only the cancellation differs, which in the second round
  // must be confirmed.
  for (const noLongerRemind of [true, false]) {
    await ask(view, 'doTrade', { ...wish, num: noLongerRemind ? '100' : '200' });
    await heard(view, 'ETFDoOrderCallBack');
    const instr = last();
    // The cancellation names the instruction by its kid alone, so the window must have the rest in
    // its own cache first.
    await until('the push', () =>
      main.evaluate(`import('@ob/renderer').then(({ host }) =>
        host.pluginStore.getImpl('PBTrade:PBCacheStore').getInstr().has(${JSON.stringify(instr.kid)}))`),
    );
    await ask(view, 'operateInstr', { operation: 'cancelInstr', dataList: [{ kid: instr.kid }], noLongerRemind });
    if (!noLongerRemind) {
      await main.getByRole('dialog', { name: '撤单确认' }).getByText('600001').waitFor();
      // An Enter pressed as soon as the question appears is not taken as an answer, as the first
      // test shows.
      await main.waitForTimeout(READING);
      await press(main, 'Enter');
    }
    await until('the cancel', () => last().matchqty === 0 && last().orderqty === 0);
    // Otherwise the second round would find the callback of the first and go on too early.
    await view.evaluate('heard.length = 0');
  }
  await ask(view, 'doTrade', { ...wish, num: '300', noLongerRemind: false });
  const question = main.getByRole('dialog', { name: '下单确认' });
  await question.getByText('不再提醒').click();
  // The page is told as soon as the box is ticked, although the order itself is then declined with
  // Escape.
  expect(await heard(view, 'ETFArbitrage_onNoLongerRemindChange')).toEqual({ opType: 'Buy', noLongerRemind: true });
  await press(main, 'Escape');
  await question.waitFor({ state: 'detached' });
  // This share is bought in lots of 100, so 150 is refused with an error and no question.
  await ask(view, 'doTrade', { ...wish, num: '150' });
  expect(await heard(view, 'ETFDoOrderError')).toEqual({ errmsg: '交易数量非最小数量变动单位' });

  // nobody is asked, and nothing goes out, when the line is back after long
  await view.evaluate('heard.length = 0');
  const before = practice.exchange.instrs.size;
  practice.faults.add({ kind: 'drop', ms: 15_000 });
  await ask(view, 'doTrade', { ...wish, num: '400' });
  await main.getByText('下单：正在查询行情和证券信息').waitFor();
  expect(await heard(view, 'ETFDoOrderError')).toEqual({ errmsg: expect.stringMatching(/未下单|未发送/) });
  // Settings are asked for until an answer comes with errcode 0, which shows that the line is
  // back. The wait of 30 seconds is longer than the 15 of the fault.
  await until('the line', () => ask(view, 'queryOrSaveClientSetting', { type: 2, key: 'x' }).then(isAnswered), 30_000);
  // Checked only now, because an order that had been held back would go out when the line returns.
  expect([await question.count(), practice.exchange.instrs.size]).toEqual([0, before]);

  const config_list = [{ paramname: 'etfArbitrageTradeSetting', paramvalue: '{"range_default":"3"}' }];
  expect(await ask(view, 'queryOrSaveClientSetting', { type: 1, config_list })).toMatchObject({ errcode: 0 });
  // Type 1 has stored the list, and type 2 must give the same back for its key.
  expect(await ask(view, 'queryOrSaveClientSetting', { type: 2, key: 'etfArbitrageTradeSetting' })).toMatchObject({
    data: config_list,
  });
  expect(await ask(view, 'callPBCacheEvent', { func: 'clearRecords' })).toBeUndefined();
  expect(Object.keys((await ask(view, 'callPBCacheEvent', { func: 'getNotice' })) as object).length).toBeGreaterThan(0);
});

it('who turns live quotes off or on in the settings of the window does so for these pages, too', async () => {
  // The event goes straight to the tab, so that something lying over it cannot hold up the click.
  await main.getByRole('tab', { name: 'ETF套利' }).dispatchEvent('click');
  const view = await until('the view', () => main.frames().find((frame) => frame.url().includes('ETFArbitrage')));
  const watch = (isWatching: boolean) =>
    main.evaluate(`import('@ob/renderer').then(({ host }) => {
      host.prefs.savePart('isWatchQuote', ['isWatchQuote'], ${isWatching});
    })`);
  const exported = view.getByRole('dialog', { name: '导出' });
  // A dialog left open by an export would take the keys, but it need not be there.
  if (await exported.count()) await exported.press('Escape');
  const form = view.getByRole('region', { name: '快速下单' });
  const choose = async (code: string) => {
    const field = form.getByLabel('证券代码', { exact: true });
    await field.fill(code);
    await field.press('Enter');
    await form.getByText(code, { exact: true }).waitFor();
    // Waits for a price even while live quotes are off, so choosing a fund then proves that it
    // still gets one.
    await until(`the price of ${code}`, () => form.getByLabel('价格', { exact: true }).inputValue());
  };
  await choose('510010');
  const off = view.getByLabel('五档行情').getByText('行情订阅已关闭');
  await watch(false);
  await off.waitFor();
  // what is chosen then can be ordered all the same: its price is asked for once
  await choose(WIDE_FUND);
  await off.waitFor();
  await watch(true);
  await off.waitFor({ state: 'detached' });
});

it('an account that its user may only look at, or has lost, is so in these pages, too', async () => {
  const view = await until('the view', () => main.frames().find((frame) => frame.url().includes('ETFArbitrage')));
  // Asked inside the view, so these are the numbers the page itself works with: accounts that can
  // trade, and assets.
  const counts = () =>
    view.evaluate<number[]>(`import('@ob/renderer').then(({ User, CacheStore }) =>
      [User.PB_CANTRADEPID.length, CacheStore.data.asset.length])`);
  const [traded, all] = (await counts()) as [number, number];
  const { staff } = practice;
  const [user, officer] = [staff.user(100001)!, staff.user(80012)!];
  // The first two lines of layer 1 are used: one is taken away altogether, the other is left to
  // look at only.
  const [lost, looked] = staff.productLines(user, officer).filter(({ layer }) => layer === '1');
  const ordered = view.getByLabel('当日业务').first().locator('.GridRow:visible');
  await ordered.first().waitFor();
  // away and back before the window has shown it: the page that was left must not take it along
  for (const name of ['单券指令', 'ETF套利', '单券指令', 'ETF套利'])
    await main.getByRole('tab', { name }).dispatchEvent('click');
  await main.waitForTimeout(1000);
  const exported = view.getByRole('dialog', { name: '导出' });
  if (await exported.count()) await exported.press('Escape');
  const lists = view.getByLabel('当日业务').first();
  await lists.getByLabel('筛选条件').click();
  await view.locator('.list-filter-menu').getByText('产品/账户').click();
  await press(main, 'Escape');
  const accounts = lists.getByLabel('产品/账户');
  await accounts.click();
  const offered = () => view.getByRole('option').count();
  // No options yet means 0, which until takes as not ready, so the count is noted only when the
  // list has filled.
  const before = await until('the accounts', offered);
  staff.setProducts(user, [{ ...looked, qryflag: '1', operflag: '0', traderight: '@', action: 'A' }], officer);
  staff.setProducts(user, [{ ...lost, action: 'D' }], officer);
  // Both accounts can no longer trade, but only one is gone: 12 and 12 would become 10 and 11. The
  // arrays are compared as text, "10,11".
  await until('the accounts that are left', async () => String(await counts()) === String([traded - 2, all - 1]));
  await until('no record of it', async () => (await ordered.count()) === 0);
  // The account that may still be looked at remains among the options, hence one less and not two.
  await until('nor is it offered', async () => (await offered()) === before - 1);
  await view.getByLabel('快速下单').getByText('可用资金--').waitFor();
});
