import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import type { Frame, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { type Practice, startPractice } from './firm';
import { type RunningTerminal, root, startTerminal, until } from './terminal';

let userData: string;
let practice: Practice;
let terminal: RunningTerminal;
let main: Page;
let isReady = false;

beforeAll(async () => {
  userData = mkdtempSync(join(tmpdir(), 'main-window-'));
  practice = await startPractice({ folder: userData, projects: 60, securities: 1200 });
  await buildPlugin(join(userData, 'ob-plugins', 'orders'));
  await start();
});
/** Each test begins with the trading page and no view, whatever the one before, or a first try, has left behind. */
beforeEach(async () => {
  practice.faults.clear();
  if (!isReady) {
    await terminal.stop();
    await start();
  }
  await main.keyboard.press('Escape');
  for (const own of terminal.pages()) if (own.url().includes('/placeholder.html')) await own.close();
  await main.evaluate("import('@ob/renderer').then(({ host }) => host.menuViews.removeView('ALL'))");
  await until('no view', () => main.frames().length === 1);
  if (await main.getByTitle('显示左侧栏').isVisible()) await main.getByTitle('显示左侧栏').click();
  if (await main.getByText('运行错误').isVisible()) await reloadPlugin();
  await main.getByText('连接中断').waitFor({ state: 'detached' });
  await main.getByRole('button', { name: '交易', exact: true }).click();
  await main.getByRole('tab', { name: '单券指令' }).waitFor();
});
afterAll(async () => {
  await terminal?.stop();
  await practice?.stop();
  rmSync(userData, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
});

/** The plugin knows the terminal by its packages alone, as one that was built elsewhere. */
async function buildPlugin(outdir: string): Promise<void> {
  mkdirSync(outdir, { recursive: true });
  const page = join(root, 'tests/e2e/plugin-orders/page');
  copyFileSync(join(page, '../view.html'), join(outdir, 'view.html'));
  await build({
    entryPoints: ['index.tsx', 'view.tsx'].map((file) => join(page, file)),
    ...{ outdir, bundle: true, format: 'esm', jsx: 'automatic', tsconfigRaw: {} },
    external: ['@ob/*', 'react', 'react/*', 'react-dom/*'],
  });
}

/** For people who want to see what users see: NOVRA_SCREENSHOTS names a folder. */
async function show(name: string): Promise<void> {
  const shots = process.env['NOVRA_SCREENSHOTS'];
  if (shots) await main.screenshot({ path: join(shots, `${name}.png`) });
}

async function start(): Promise<void> {
  isReady = false;
  const { origin, sites } = practice;
  terminal = await startTerminal({ userData, env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  main = await terminal.page('main');
  await main.locator('.main-window').waitFor();
  await main.evaluate("plugins.PBTrade = { js: '/ob/orders/index.js', css: '/ob/orders/index.css' }");
  const login = await terminal.page('login');
  await login.getByLabel('账户').fill('100001');
  await login.getByLabel('密码').fill('practice');
  await login.getByLabel('已阅读并同意').check();
  await login.getByLabel('密码').press('Enter');
  await main.locator('.bar-item.active').waitFor();
  isReady = true;
}

const reloadPlugin = () =>
  main.evaluate(`import('@ob/renderer').then(({ AppDispatcher, AppConstants }) => {
    AppDispatcher.handleViewAction({ type: AppConstants.ActionTypes.RELOAD_PLUGIN_TASK, pluginId: 'PBTrade' });
  })`);

let codes = 600001;
/** Others order a security that nobody has ordered before. */
function others() {
  const { exchange } = practice;
  const stkcode = String(codes++);
  const line = { projectid: 1001, market: '1', stkcode, bsflag: '0B', pricemode: '1', price: 0, amount: 0, more: {} };
  const buy = (more: object) => exchange.place([{ ...line, ...more }] as never, { uid: 1, name: '别人' });
  return {
    stkcode,
    buy: (qty: number) => buy({ qty }),
    /** For too little for anyone to sell. */
    async buyCheaply(qty: number) {
      const ofSecurity = () => [...exchange.matches.values()].find((match) => match['stkcode'] === stkcode);
      const match = await until('a price', ofSecurity);
      buy({ pricemode: '2', price: Math.round(Number(match['matchprice']) * 95) / 100, qty });
    },
  };
}

it('shows a plugin after the login, whose grid follows the orders of the firm', async () => {
  const { exchange } = practice;
  const { stkcode, buy, buyCheaply } = others();
  buy(100);
  const rows = main.locator('.GridRow', { hasText: stkcode });
  await rows.getByText('已成').waitFor();
  await buyCheaply(1200);
  const waiting = rows.filter({ hasText: '1,200' });
  await waiting.getByText('已报').waitFor();
  exchange.cancelOrder([...exchange.orders.keys()].at(-1)!);
  await waiting.getByText('已撤').waitFor();
  expect(await main.locator('.GridRow').count()).toBe(exchange.orders.size);
});

it('shows the same panel in a view, with the orders so far, and cancels from there', async () => {
  const { exchange } = practice;
  const { stkcode, buy, buyCheaply } = others();
  buy(100);
  await main.locator('.GridRow', { hasText: stkcode }).getByText('已成').waitFor();
  await main.evaluate(`import('@ob/renderer').then(({ host }) =>
    host.menuViews.createView({ url: 'ob://orders/view.html', bizId: 'orders', menuId: 5, title: '委托' }))`);
  const view = await viewFrame();
  const rows = view.locator('.GridRow', { hasText: stkcode });
  await rows.getByText('已成').waitFor();
  expect(await view.locator('.GridRow').count()).toBe(exchange.orders.size);
  await buyCheaply(1300);
  await rows.filter({ hasText: '1,300' }).getByText('已报').waitFor();
  await show('panel-in-view');
  await view.getByRole('button', { name: '全部撤单' }).click();
  await view.getByText(/已撤销 \d+ 笔委托/).waitFor();
  await rows.filter({ hasText: '1,300' }).getByText('已撤').waitFor();
  await main.evaluate("import('@ob/renderer').then(({ host }) => host.menuViews.removeView('orders'))");
  await show('panel-in-window');
  await main.locator('.GridRow', { hasText: stkcode }).filter({ hasText: '1,300' }).getByText('已撤').waitFor();
});

it('a page that fails leaves the window alone, and comes back when its plugin is loaded again', async () => {
  await main.evaluate(`import('@ob/renderer').then(({ host }) => {
    host.pluginStore.register({ id: 'PBTrade' }, () => { throw new Error('broken'); });
  })`);
  await main.getByText('运行错误 - [PBTrade]').waitFor();
  await reloadPlugin();
  await main.getByRole('tab', { name: '单券指令' }).waitFor();
});

it('keeps the order of the plugin bar over a restart', async () => {
  const titles = () => main.locator('.bar-item:visible').allTextContents();
  const before = await titles();
  expect(before.length).toBeGreaterThan(1);
  const first = (await main.locator('.bar-item:visible').first().boundingBox())!;
  await main.mouse.move(first.x + 20, first.y + 20);
  await main.mouse.down();
  await main.mouse.move(first.x + 20, first.y + 20 + first.height, { steps: 4 });
  await main.mouse.up();
  const after = [before[1], before[0], ...before.slice(2)];
  await until('the new order', async () => (await titles()).join() === after.join());
  await terminal.stop();
  await start();
  expect(await titles()).toEqual(after);
});

it('a view knows the user of its window, and is known by its own line', async () => {
  const frame = await openView();
  const told = await frame.evaluate(
    `import('@ob/renderer').then(async ({ openViewPage, api, User }) => {
      const { viewApi } = openViewPage();
      const error = await viewApi.ready();
      const { errcode, data } = await api.callLBMAsync(44052);
      return [error, User.PB_USERINFO.uid, (await viewApi.request('who')).payload, errcode, data.length > 0];
    })`,
  );
  expect(told).toEqual([undefined, 100001, 'test', 0, true]);
  await until('the view in its place', () => isPlaced(main, 53, 62, 28));
});

it('a view reads and keeps the private settings of its user', async () => {
  const value = Date.now();
  await main.evaluate(`OB.config.setPrivate('of the window', ${value})`);
  const frame = await openView();
  await startView();
  expect(await frame.evaluate("OB.config.getPrivate('of the window')")).toBe(value);
  await frame.evaluate(`OB.config.setPrivate('of the view', ${value})`);
  await until('the setting', () => main.evaluate(`OB.config.getPrivate('of the view') === ${value}`), 3000);
});

it('a dialog in a view darkens the window around it, for as long as its page lives', async () => {
  const frame = await openView();
  await startView();
  await frame.evaluate("document.body.appendChild(document.createElement('dialog')).showModal()");
  await main.locator('.window-mask').waitFor();
  await frame.evaluate("document.querySelector('dialog').close()");
  await main.locator('.window-mask').waitFor({ state: 'detached' });
  await frame.evaluate("document.querySelector('dialog').showModal()");
  await main.locator('.window-mask').waitFor();
  await frame.evaluate('location.reload()');
  await startView();
  await main.locator('.window-mask').waitFor({ state: 'detached' });
});

it('a view moves into a window of its own, and comes back when that is closed', async () => {
  const frame = await openView();
  await startView();
  await frame.evaluate(`import('@ob/renderer').then(({ openViewPage }) => {
    void openViewPage().viewApi.newWinodw();
  })`);
  const own = await terminal.page('placeholder');
  await until('the view in all of its window', () => isPlaced(own, 0, 0, 0));
  expect(await main.locator('iframe.shell-view').count()).toBe(0);
  expect(await startView(own)).toBe('test');
  // the page that it left behind no longer hides it
  await main.evaluate("import('@ob/renderer').then(({ host }) => host.menuViews.hideView('test'))");
  expect(await isPlaced(own, 0, 0, 0)).toBe(true);
  await main.evaluate("import('@ob/renderer').then(({ host }) => host.menuViews.showView('test'))");
  await own.close();
  await until('the view in its old place', () => isPlaced(main, 53, 62, 28));
  expect(await startView()).toBe('test');

  await main.getByTitle('隐藏左侧栏').click();
  await until('the view in the room of the hidden bar', () => isPlaced(main, 0, 62, 28));
});

it('tells of each connection, and goes over to another trade site when the user says so', async () => {
  const panel = main.locator('.connections');
  // those of quotes, of futures quotes and of trade
  const sites = panel.locator('ul');
  const used = () => sites.last().locator('.active .name').textContent();
  await main.getByTitle('连接状态').click();
  await panel.getByText('仿真行情2').waitFor();
  await sites.nth(2).waitFor();
  await sites.nth(1).getByText('使用中').waitFor();
  const before = await used();
  await panel.getByRole('button', { name: '切换' }).click();
  await until('the other site', async () => (await used()) !== before);
  await main.keyboard.press('Escape');
  await panel.waitFor({ state: 'detached' });
  await main.getByTitle('连接状态').click();
  await main.mouse.click(500, 20);
  await panel.waitFor({ state: 'detached' });
});

it('says so while no site can be reached', async () => {
  const status = main.locator('.status-line').getByRole('status');
  const colour = () => status.locator('.dot').evaluate((dot) => getComputedStyle(dot).backgroundColor);
  const connected = await colour();
  const outage = practice.faults.add({ kind: 'drop', ms: 600_000 });
  await status.getByText('连接中断').waitFor();
  expect(await colour()).not.toBe(connected);
  const shots = process.env['NOVRA_SCREENSHOTS'];
  for (const skin of shots ? ['light', 'dark'] : []) {
    await main.evaluate(`document.documentElement.dataset.theme = '${skin}'`);
    await main.screenshot({ path: join(shots!, `no-site-${skin}.png`) });
  }
  outage.dispose();
  await status.getByText('连接中断').waitFor({ state: 'detached' });
  expect(await colour()).toBe(connected);
});

async function openView(): Promise<Frame> {
  const opened = main.evaluate(
    `import('@ob/renderer').then(async ({ host }) => {
      host.views.answer('who', (_payload, view) => view.options.bizId);
      return host.menuViews.createView({ url: 'placeholder', bizId: 'test', menuId: 5 });
    })`,
  );
  const { viewId } = (await opened) as { viewId: number };
  expect(viewId).toBeGreaterThan(0);
  return viewFrame();
}

/** The page in the view, once it has what every page of the terminal gets before its own scripts. */
const viewFrame = (page = main) =>
  until('the view', async () => {
    const frame = page.frames().find((one) => one !== page.mainFrame());
    return (await frame?.evaluate("'OB' in window").catch(() => false)) ? frame : undefined;
  });

/** Connects the page of the view with its window, which answers whose it is. */
async function startView(page = main): Promise<unknown> {
  return until('an answer', async () => {
    const frame = await viewFrame(page);
    const asking = frame.evaluate(
      `'OB' in window && import('@ob/renderer').then(async ({ openViewPage }) => {
        const { viewApi } = openViewPage();
        await viewApi.ready();
        return (await viewApi.request('who')).payload;
      })`,
    );
    // the page may just be loading
    return asking.catch(() => undefined);
  });
}

async function isPlaced(page: Page, left: number, top: number, bottom: number): Promise<boolean> {
  const view = page.locator('iframe.shell-view');
  const [width, height] = await page.evaluate<[number, number]>('[innerWidth, innerHeight]');
  const box = (await view.isVisible()) ? await view.boundingBox() : {};
  return `${Object.values(box ?? {})}` === `${[left, top, width - left, height - top - bottom]}`;
}
