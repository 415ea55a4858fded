import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Practice, startPractice } from '../../practice/node/practice';
import { type RunningTerminal, startTerminal, until } from './terminal';

// Live quotes, from the firm's servers to a subscriber in the main window.

let folder: string;
let practice: Practice;
let terminal: RunningTerminal;
let main: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'quotes-'));
  practice = await startPractice({ folder, quotesEvery: 100 });
  const { origin, sites } = practice;
  terminal = await startTerminal({ env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  main = await terminal.page('main');
  const login = await terminal.page('login');
  await login.getByLabel('账户').fill('100001');
  await login.getByLabel('密码').fill('practice');
  await login.getByLabel('已阅读并同意').check();
  await login.getByLabel('密码').press('Enter');
  await main.locator('.bar-item.active').waitFor();
});
afterAll(async () => {
  await terminal?.stop();
  await practice?.stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
});

interface Heard {
  time?: string;
  now?: number;
  ask?: number;
  errno?: number;
}

/** What the subscriber has heard since the last look. */
const heard = () => main.evaluate<Heard[]>('heard.splice(0)');
const priceAfter = (events: Heard[], errno: number) => {
  const at = events.findLastIndex((event) => event.errno === errno);
  return at >= 0 && events.slice(at).some(({ now }) => now);
};

it('moves the price of a subscribed security, and matches orders at it', async () => {
  await main.evaluate(`globalThis.heard = []; import('@ob/renderer').then(({ QuoteSub }) => QuoteSub.sub(
    { code: '600000', market: '1', type: 'order' },
    ({ data }) => heard.push({ time: data.time, now: data.now.value, ask: data.buysales[0].ask.value }),
    ({ errno }) => heard.push({ errno }),
  ))`);
  const events: Heard[] = [];
  const { exchange } = practice;
  await until('prices', async () => events.push(...(await heard())) > 3);
  const line = { projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '1', price: 0 };
  exchange.place([{ ...line, qty: 100, amount: 0, more: {} }], { uid: 1, name: '别人' });
  await until('a match', () => exchange.matches.size > 0);
  await until(
    'another price',
    async () => events.push(...(await heard())) > 6 && new Set(events.map((e) => e.now)).size > 1,
  );
  expect(events.map(({ ask }) => ask)).toContain([...exchange.matches.values()][0]!['matchprice']);
  expect(events.every(({ errno }) => errno === undefined)).toBe(true);
});

it('says that the price is old while no server is reached, and goes on by itself', async () => {
  await heard();
  for (const { NAME: site } of practice.quoteSites) practice.faults.add({ kind: 'drop', site, ms: 3000 });
  const events: Heard[] = [];
  await until('the bad news', async () => events.push(...(await heard())) && events.some(({ errno }) => errno));
  await until('new prices', async () => events.push(...(await heard())) && priceAfter(events, 0));
});

it('gives views the quotes of their window', async () => {
  await main.evaluate(`import('@ob/renderer').then(({ host }) =>
    host.menuViews.createView({ url: 'placeholder', bizId: 'quotes', menuId: 5 }),
  )`);
  const view = await until('the view', async () => {
    const frame = main.frames().find((one) => one.url().includes('placeholder'));
    return (await frame?.evaluate(() => 'OB' in window).catch(() => false)) ? frame : undefined;
  });
  const quote = await view.evaluate<object>(`import('@ob/renderer').then(async ({ openViewPage }) => {
    const page = openViewPage();
    await page.viewApi.ready();
    return new Promise((resolve) => page.getQuoteSub().sub({ code: '000001', market: '0', type: 'order' }, resolve));
  })`);
  expect(quote).toMatchObject({
    code: '000001',
    data: { market: 'sz', now: { display: expect.stringMatching(/^\d+\.\d\d$/) } },
  });
});
