/*
 * Drives a day trader's window against the practice firm and checks the second-level books that
 * reach it, down to the order form and the panels. Prices on the page are compared with what the
 * practice exchange quotes for the same security at about the same time. Outages are made by
 * adding faults for the level 2 sites, and they must be cleared again before the books can return.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { logInFirst, main, placed, practice } from '../logged-in';
import { until } from '../terminal';
import { order, tick } from '../type-orders';

// Books of the second quote level, from the firm's servers to the window of a day trader.

const running = logInFirst(100008, {
  ...{ projects: 60, quotesEvery: 100 },
  prepare: () => main.getByLabel('证券代码').waitFor(),
});

type Panel = ReturnType<typeof main.locator>;

/**
 * An entry is either a book, with its type and number of bids, or an error with errno alone, so no
 * field is sure to be there.
 */
interface Heard {
  type?: string;
  bids?: number;
  errno?: number;
}

it('logs in by itself when somebody wants a book, and again by hand; no password is written down', async () => {
  await main.evaluate(`globalThis.heard = []; import('@ob/renderer').then(({ QuoteSub }) => QuoteSub.sub(
    { code: '000001', market: '0', type: 'order' },
    ({ type, l2Type, data }) => heard.push({ type, l2Type, bids: data.body?.bidPrice.length }),
    ({ errno }) => heard.push({ errno }),
  ))`);
  // Reading empties the list, so that each poll judges only what has come since the last one.
  const heard = () => main.evaluate<Heard[]>('heard.splice(0)');
  await until('a book', async () => (await heard()).some(({ bids }) => bids === 10));

  await main.getByRole('button', { name: '系统设置' }).click();
  const settings = main.getByRole('dialog', { name: '系统设置' });
  await settings.getByRole('tab', { name: '行情' }).click();
  await settings.getByRole('tab', { name: '极速行情Plus' }).click();
  await settings.getByText('账户已登录').waitFor();
  await settings.getByRole('button', { name: '退出登录' }).click();
  // Names match by substring unless exact, and 退出登录 contains 登录.
  await settings.getByRole('button', { name: '登录', exact: true }).click();
  await settings.getByText('账户已登录').waitFor();
  expect(await settings.getByText('secret-of').count()).toBe(0);
  await main.keyboard.press('Escape');

  const { userData } = running.terminal;
  const files = readdirSync(userData, { recursive: true, encoding: 'utf8' }).map((name) => join(userData, name));
  // The terminal is still running and may remove a file between the listing and this look; stat
  // then gives undefined and the path is dropped.
  const texts = files.filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile());
  expect(texts.filter((path) => readFileSync(path).includes('secret-of-'))).toEqual([]);
  // With an empty list the check above would pass without having read anything.
  expect(texts.length).toBeGreaterThan(10);
});

it('an order form has prices in yuan, from the book or else from ordinary quotes, and orders at them', async () => {
  const stkcode = '000001';
  const book = main.locator('.order-book');
  const shown = async () => Number.parseFloat((await book.locator('.last .price').textContent()) ?? '');
  const { prices, securities } = practice.exchange['host'];
  const right = () => prices.quote(securities.get('0', stkcode)!).last;
  // The price moves between the two readings, hence 2 percent: 10.10 against 10.00 passes, 10.30
  // does not. An empty price gives NaN, which counts as not right.
  const isRight = async () => Math.abs((await shown()) / right() - 1) < 0.02;
  await tick('普通一号');
  await order(stkcode, '100', 1.02);
  expect(Number(placed().at(-1)!.instrprice) / right()).toBeCloseTo(1.02, 1);
  await until('a price', isRight);
  for (const site of practice.level2Sites) practice.faults.add({ kind: 'drop', site: site.NAME, ms: 60_000 });
  // A book already on its way may still be shown in this second; only a change after it proves the
  // other source.
  await main.waitForTimeout(1000);
  const last = await shown();
  await until('ordinary prices', async () => (await shown()) !== last && (await isRight()));
  expect(await book.getAttribute('class')).not.toContain('old');
  practice.faults.clear();
});

it('shows books side by side, says of each how old it is, and has them again after the user was elsewhere', async () => {
  const open = () => main.getByRole('tab', { name: '极速行情Plus' }).click();
  await open();
  const [shenzhen, shanghai] = [0, 1].map((at) => main.locator('.book-panel:visible').nth(at)) as [Panel, Panel];
  await shenzhen.getByLabel('证券代码').fill('000001');
  await shanghai.getByLabel('证券代码').fill('600000');
  const { prices, securities } = practice.exchange['host'];
  const { highest } = prices.quote(securities.get('0', '000001')!);
  await shenzhen.locator('dd', { hasText: highest.toFixed(2) }).waitFor();
  for (const site of practice.level2Sites) practice.faults.add({ kind: 'drop', site: site.NAME, ms: 60_000 });
  await shenzhen.getByText(/为 \d\d:\d\d:\d\d 的行情/).waitFor();
  // its books come from elsewhere
  expect(await shanghai.getByText('中断').count()).toBe(0);
  practice.faults.clear();
  await shenzhen.getByText('中断').first().waitFor({ state: 'detached' });

  await main.getByRole('tab', { name: '单券指令' }).click();
  // Locators search anew at each use, so once no panel is visible this one finds nothing, which
  // counts as hidden.
  await shenzhen.waitFor({ state: 'hidden' });
  await open();
  await shenzhen.locator('canvas').first().waitFor();
  await shenzhen.getByText('等待最新行情').waitFor({ state: 'detached' });
});
