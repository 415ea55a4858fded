/*
 * Follows the firm's basic data from the login, where it is loaded, to the main page and a view
 * that use it. The tests share one terminal and one firm and run in order: the first makes the
 * funds fail, the second loads them again, and the third needs the finished login. Failures and
 * delays are set at the practice firm by function number, while results are read both from the
 * screen and from the stores inside the page.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Practice, startPractice } from './firm';
import { type RunningTerminal, startTerminal, until } from './terminal';

// What the terminal knows of the firm: from the login window's list to the page that searches it.

const FUNDS = 44051;
const SUSPENSIONS = 44054;
const ASSETS = 44052;

/**
 * Filled by beforeAll and used by all tests, so a test run alone would lack the login that the
 * first one makes.
 */
let folder: string;
let practice: Practice;
let terminal: RunningTerminal;
let login: Page;
let main: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'practice-'));
  // The firm comes first, because the terminal is started with its addresses.
  practice = await startPractice({ folder });
  const { origin, sites } = practice;
  terminal = await startTerminal({ env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  [login, main] = await Promise.all([terminal.page('login'), terminal.page('main')]);
  // its packages are whole by then
  await main.getByText('尚未登录').waitFor();
});
afterAll(async () => {
  // If the start failed halfway, some of these were never set, hence the question marks. The
  // folder goes last, when the firm that uses it has stopped.
  await terminal?.stop();
  await practice?.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** For people who want to see what users see: NOVRA_SCREENSHOTS names a folder. */
async function show(page: Page, name: string): Promise<void> {
  // Without the variable nothing is written, and the tests run the same.
  const shots = process.env['NOVRA_SCREENSHOTS'];
  if (shots) await page.screenshot({ path: join(shots, `${name}.png`) });
}

/** In the very moment in which the login ends. */
const found = `import('@ob/renderer').then(({ CacheStore, MsgManager }) => new Promise((resolve) => {
  MsgManager.on('loginFinish', () => {
    const begin = performance.now();
    const isFound = (keyword) => CacheStore.searchStocks(keyword).some(({ stkcode }) => stkcode === '600000');
    const found = ['600000', '东岭银行', 'dlyh'].filter(isFound);
    const took = performance.now() - begin;
    resolve({ found, took, stocks: CacheStore.stockInfo.size, accounts: CacheStore.getAllAsset().length });
  });
}))`;

it('shows what is loaded and what failed, ends the login, and finds securities at once', async () => {
  practice.faults.add({ kind: 'refuse', funcid: FUNDS, text: '产品查询失败' });
  // Holds the accounts back for three seconds, so that the list can be seen while they are still
  // loading.
  practice.faults.add({ kind: 'late', funcid: ASSETS, ms: 3000 });
  // Started before the login and not awaited yet: the listener has to be there when the login
  // finishes, and the promise ends only then.
  const atTheEnd = main.evaluate(found);
  await login.getByLabel('账户').fill('100001');
  await login.getByLabel('密码', { exact: true }).fill('practice');
  await login.getByLabel('已阅读并同意').check();
  await login.getByLabel('密码', { exact: true }).press('Enter');

  await login.getByRole('button', { name: '更多' }).click();
  const list = login.getByRole('dialog', { name: '登录加载信息' });
  const line = (name: string) => list.getByRole('listitem').filter({ hasText: name });
  await line('资产单元信息').getByText('加载中').waitFor();
  await line('产品信息').getByText('加载失败').waitFor();
  await line('证券信息 上交所').getByText('成功').waitFor();
  await show(login, 'loading');

  // The time and the number of securities are taken out, as they are checked against limits and
  // not for exact values.
  const { took, stocks, ...seen } = (await atTheEnd) as { took: number; stocks: number };
  expect(seen).toEqual({ found: ['600000', '东岭银行', 'dlyh'], accounts: 300 });
  expect(stocks).toBeGreaterThan(29_000);
  // The time covers three searches together: by code, by name and by initials.
  expect(took).toBeLessThan(1000);
  await until('the end of the login window', () => login.isClosed(), 60_000);
});

// Builds on the funds that were refused during the login. No fault is cleared here before the
// retry succeeds, so a refusal holds for one request only.
it('offers to load again what failed', async () => {
  const question = main.getByRole('dialog', { name: '提示' });
  await question.getByText('产品信息加载失败').waitFor();
  await show(main, 'load-again');
  await question.getByRole('button', { name: '重试' }).click();
  await question.waitFor({ state: 'detached' });
  await main.getByText('产品信息加载成功').waitFor();
  // a failure that comes after the login
  practice.faults.add({ kind: 'refuse', funcid: SUSPENSIONS });
  // The promise is dropped with void, so the call returns at once and the test can answer the
  // question that comes up meanwhile.
  await main.evaluate("import('@ob/renderer').then(({ CacheStore }) => void CacheStore.loadAgain())");
  await question.getByText('证券停牌信息加载失败').waitFor();
  await question.getByRole('button', { name: '重试' }).click();
  await main.getByText('证券停牌信息加载成功').waitFor();
  // The funds are really in the store after the retry, not only reported as loaded.
  expect(await main.evaluate(`import('@ob/renderer').then(({ CacheStore }) => CacheStore.data.fund.length)`)).toBe(25);
});

it('a view has securities and quotes from its window, and loses its quotes with its page', async () => {
  const view = await openView();
  const told = await view.evaluate(`import('@ob/renderer').then(async ({ openViewPage, CacheStore, QuoteSub }) => {
    await openViewPage().viewApi.ready();
    const stocks = await CacheStore.getStocksAsync([{ market: '1', stkcode: '600000' }, { market: '1', stkcode: 'none' }]);
    const found = CacheStore.searchStocks('600000', { limit: 1 });
    const quote = await new Promise((resolve) => QuoteSub.sub({ market: '1', code: '600000', type: 'order' }, resolve));
    return [...stocks, ...found].map((stock) => stock?.name).concat(quote.data.lastprice);
  })`);
  expect(told).toEqual(['东岭银行', undefined, '东岭银行', 12.3]);
  // The subscription made in the view has reached the engine in the main window, and only once.
  expect(await main.evaluate('quoted')).toEqual(['600000']);
  // The view never unsubscribes by itself; removing its page must do that.
  await main.evaluate(`import('@ob/renderer').then(({ host }) => host.menuViews.removeView('quotes'))`);
  await until('the end of the quotes', () => main.evaluate('quoted.length === 0'));
});

/** A view of a window whose trading plugin has quotes. */
async function openView(): Promise<Frame> {
  // The engine notes each code it is asked for and sends one price after 50 ms. Its subscription
  // id begins with the code, so unsub can cut 600000 out of 600000_level1_ and strike it from the
  // list. The plugin is entered as loaded and its engine registered before the view is created, so
  // that quotes are there when the view asks.
  await main.evaluate(`import('@ob/renderer').then(async ({ host }) => {
    window.quoted = [];
    const engine = {
      sub({ code }, onData) {
        quoted.push(code);
        setTimeout(onData, 50, { type: 'order', data: { lastprice: 12.3 } });
        return { subId: code + '_level1_' };
      },
      unsub: (subId) => quoted.splice(quoted.indexOf(subId.split('_')[0]), 1).length > 0,
    };
    host.pluginStore.loaded.add('PBTrade');
    host.pluginStore.register({ id: 'PBTrade:L1QuoteSub' }, { getInstance: () => engine });
    await host.menuViews.createView({ url: 'placeholder', bizId: 'quotes', menuId: 5 });
  })`);
  const view = await until('the view', () => main.frames().find((frame) => frame !== main.mainFrame()));
  // The frame exists before its scripts have run, so this waits for the global that they set.
  await view.waitForFunction("'OB' in window");
  return view;
}
