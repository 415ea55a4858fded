// Choosing who handles an instruction next, on the kit's page, by keys and by mouse.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { READING } from '../../base/core/common/presses';
import { findChromium } from '../../shell/node/chromium';
import { buildShow } from './kit/show.mjs';

/**
 * One browser page serves all the tests here, which therefore run in sequence and rely on
 * beforeEach for a fresh start.
 */
let folder: string;
let address: string;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'workflow-'));
  address = await buildShow(folder);
  browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
  page = await browser.newPage({ viewport: { width: 1200, height: 900 } });
});
afterAll(async () => {
  // Stays undefined when the setup failed before the launch, and the folder has to be removed even
  // then.
  await browser?.close();
  rmSync(folder, { recursive: true, force: true });
});
beforeEach(async () => {
  // Loading the page anew drops what the test before left in its scripts, such as an open popup.
  await page.goto(`${address}?section=workflow`);
  await page.locator('.show-section').waitFor();
});

const popup = () => page.locator('.workflow-popup');
/**
 * Several buttons may carry this name, and a click on a locator that matches more than one throws.
 */
const button = () => page.getByRole('button', { name: '分发设置' }).first();
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/**
 * Reads the names beside ticked inputs without waiting: with no popup it gives an empty list, so
 * callers poll it.
 */
const chosen = () => popup().locator('input:checked ~ span b').allTextContents();

it('somebody else is chosen by keys alone, and the popup gives the keys back', async () => {
  await button().focus();
  await press('Enter');
  await popup().waitFor();
  await press('ArrowDown');
  await expect.poll(chosen).toContain('程万里');
  await press('Escape');
  await popup().waitFor({ state: 'detached' });
  // Once the popup has gone, focus has to be back on the button that opened it, or the next key
  // would go nowhere useful.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('分发设置');
  // every other list knows it
  expect(await page.locator('#workflow section').first().locator('input:checked ~ span b').textContent()).toBe(
    '程万里',
  );
});

it('one popup, which opens again where it was left', async () => {
  await button().click();
  await popup()
    .locator('h2')
    .hover({ position: { x: 2, y: 2 } });
  await page.mouse.down();
  // Steps send moves in between, as a real drag does, and not a single jump.
  await page.mouse.move(700, 500, { steps: 3 });
  await page.mouse.up();
  // Measured after the drop, so that the reopened popup is compared with where it was dragged to.
  const place = await popup().boundingBox();
  await button().click();
  await popup().waitFor({ state: 'detached' });
  // sooner it would count as the same click
  await page.waitForTimeout(60);
  await button().click();
  expect(await popup().boundingBox()).toEqual(place);
  expect(await popup().count()).toBe(1);
});

it('who fills in an order sees who comes next, and goes on typing', async () => {
  const quantity = page.getByLabel('委托数量');
  await quantity.click();
  await popup().waitFor();
  // Typing goes to whatever has focus, so 500 arrives in the field only if the popup didn't take
  // it.
  await page.keyboard.type('500');
  expect(await quantity.inputValue()).toBe('500');
  // A click inside leaves the popup open, while the one on the page's heading below closes it.
  await popup().getByText('温如玉').first().click();
  expect(await popup().count()).toBe(1);
  await page.locator('h2').first().click();
  await popup().waitFor({ state: 'detached' });

  await quantity.click();
  await popup().getByText('不再自动弹出').click();
  await quantity.click();
  // Nothing can be waited for when nothing should appear, so a popup gets this long to show itself
  // before the count.
  await page.waitForTimeout(100);
  expect(await popup().count()).toBe(0);

  // the settings have it still. These here were drawn before it was turned off
  await page.getByText('填写指令时自动弹出').dblclick();
  await quantity.click();
  await popup().waitFor();
  await page.locator('h2').first().click();
  await popup().waitFor({ state: 'detached' });
});

it('an order whose next person was not chosen, or is away, goes only with a yes', async () => {
  const order = page.getByRole('button', { name: '下单' });
  await order.click();
  await page.getByText('未选中下一节点用户').waitFor();
  // Escape answers no, which the page adds to its list of answers as 未发送.
  await press('Escape');
  await expect.poll(() => page.locator('#answers').textContent()).toBe('未发送');
  for (const name of ['程万里', '许观澜']) await page.locator('#workflow section').getByText(name).first().click();
  await order.click();
  await page.getByText('已离线').waitFor();
  await page.waitForTimeout(20);
  // this one was meant for the confirmation that mostly stands there
  await press('Enter');
  // Still one answer after this pause: the early Enter was ignored and not merely delayed. The
  // next Enter comes after READING has passed, and adds 已发送.
  await page.waitForTimeout(READING);
  expect(await page.locator('#answers').textContent()).toBe('未发送');
  await press('Enter');
  await expect.poll(() => page.locator('#answers').textContent()).toBe('未发送; 已发送');
});

it('who looks for one product of many takes the ticks from all and gives it one', async () => {
  // Counts anew at each call, as the number of sections follows the ticks.
  const blocks = () => page.locator('#workflow .workflow-blocks').first().locator('section').count();
  const all = await blocks();
  await page.locator('#workflow').getByPlaceholder('8位资金账户/产品名称').first().click();
  const options = page.getByRole('option');
  await options.first().click();
  // The first option takes away all ticks, the second then gives one product back.
  await expect.poll(blocks).toBe(0);
  await options.nth(1).click();
  // Polled before the upper limit is checked, since the 0 from the step before would pass as less
  // than all.
  await expect.poll(blocks).toBeGreaterThan(0);
  expect(await blocks()).toBeLessThan(all);
});

it('many products go to one person at once', async () => {
  await page.getByText('按用户').first().click();
  await page.getByRole('radio', { name: '程万里' }).first().check();
  await page.getByRole('checkbox', { name: '产品账户' }).first().check();
  // The choice was made in the view by user, and has to show in the one by product.
  await page.getByText('按产品').first().click();
  const section = page.locator('#workflow section').first();
  expect(await section.locator('input:checked ~ span b').textContent()).toBe('程万里');
});
