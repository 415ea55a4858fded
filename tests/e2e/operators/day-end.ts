/*
 * Adjusts money and holdings from the back office and takes the firm through its day end,
 * comparing the screens with `practice`, the simulated firm. Each test opens its page by menu
 * number through `open`, which returns the page to work on. The day end runs at the firm and not
 * in the terminal, so the last test can slow it down, restart the terminal through `app` and find
 * the run where it stands. That test moves the firm to its next day, so it comes after those that
 * adjust.
 */
import { expect, test } from 'vitest';
import { ADMIN_PAGE_LBM } from '../../../base/core/common/vocabulary/admin-function-ids';
import { ADMIN_PAGE } from '../../../base/core/common/vocabulary/menus';
import { logInFirst, main, practice } from '../logged-in';

const app = logInFirst(80012, { projects: 60, isBackOffice: true });

const open = async (menuid: number) => {
  await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${menuid}))`);
  return main.locator(`[data-menu="${menuid}"]`);
};
const dialog = () => main.getByRole('dialog');
/**
 * Looks the step up anew at each call, so it can be polled while the firm works; a number that
 * isn't there gives undefined.
 */
const step = (stepno: number) => practice.dayEnd.rows()[1].find((row) => row['stepno'] === stepno)!;

test('money is adjusted for the account that was chosen, and stays as it is when that is refused', async () => {
  const account = practice.exchange.accounts.get(1001)!;
  const before = account.available;
  const page = await open(ADMIN_PAGE.ADJUSTMENTS);
  await page.getByText('1001', { exact: true }).click();
  // Takes the first holding that belongs to no scheme. Once its code is on the page, the account
  // that was clicked has been loaded.
  const [held] = [...account.holdings.values()].filter(({ schemeid }) => !schemeid);
  await page.getByText(held!.stkcode, { exact: true }).first().waitFor();
  // the firm is slow to say which day it works on, and a second press isn't for a second form
  practice.faults.add({ kind: 'late', funcid: ADMIN_PAGE_LBM.DAY_END_QUERY, ms: 500 });
  const adjust = page.getByRole('button', { name: '资金调整' });
  await adjust.click();
  // Checked within the 500 ms that the firm takes to answer, while the form isn't open yet.
  expect(await adjust.isDisabled()).toBe(true);
  await dialog().getByLabel('业务类型').click();
  expect(await main.getByRole('option').count()).toBe(4);
  await main.getByRole('option', { name: /^zjtj/ }).click();
  await dialog()
    .getByLabel('调整金额')
    .fill(String(before + 1));
  await dialog().getByRole('button', { name: '确定' }).click();
  // One more than what is available was asked for, so the firm refuses, and the form stays for a
  // smaller amount.
  await dialog().getByText('调减金额大于可用资金').waitFor();
  await dialog().getByLabel('调整金额').fill('1000.5');
  await main.waitForTimeout(1100);
  await dialog().getByRole('button', { name: '确定' }).click();
  await main.getByText('资金调整成功').waitFor();
  // Only the second amount is taken off. With 5000 available the first try asks for 5001 and
  // changes nothing, the second leaves 3999.5. The comparison allows for rounding.
  expect(account.available).toBeCloseTo(before - 1000.5, 2);
});

test('a security is adjusted on the card on which it was chosen, though the account has two', async () => {
  const page = await open(ADMIN_PAGE.ADJUSTMENTS);
  await page.getByText('1002', { exact: true }).click();
  const held = page.locator('.GridRow', { hasText: '002215' }).first();
  await held.click();
  // The card is read from the row that was clicked, since the same account has another one that
  // the form could wrongly fill in.
  const card = /0891\d+/.exec(await held.innerText())![0];
  await page.getByRole('button', { name: '证券调整' }).click();
  await expect.poll(() => dialog().getByLabel('股东代码').inputValue()).toContain(card);
  await main.keyboard.press('Escape');
});

// its terminal is started three times
test('the day ends step by step, is begun again where it failed, and goes on without its terminal', async () => {
  const { dayEnd, day, faults } = practice;
  const tomorrow = day.next;
  // Skips three parts of step 30 and takes the fourth, whose function is then made to fail.
  const [, , , fees] = dayEnd.subRows(30);
  dayEnd.pace = 30;
  faults.add({ kind: 'fail', funcid: Number(fees!['lbmid']), text: '深市可转债经手费率未设置' });
  let page = await open(ADMIN_PAGE.DAY_END);
  await page.getByRole('button', { name: '开始', exact: true }).click();
  await dialog().getByRole('button', { name: '开始' }).click();
  await page.getByText('4 交易费用计提 失败').waitFor();
  await page.getByRole('alert').getByText('深市可转债经手费率未设置').waitFor();
  // Twelve parts in all: three done, the fourth failed, and eight not begun, as a failure stops
  // those after it.
  expect(dayEnd.subRows(30).map(({ status }) => status)).toEqual(['1', '1', '1', '2', ...Array(8).fill('0')]);

  // the terminal is closed in the middle of what is done again
  dayEnd.pace = 600_000;
  await page.getByRole('button', { name: '重新执行' }).click();
  await dialog().getByRole('button', { name: '开始' }).click();
  // The firm must have begun before the terminal goes, or the restart would not fall into a
  // running step.
  await expect.poll(() => step(30)['state']).toBe('1');
  await app.restart();
  page = await open(ADMIN_PAGE.DAY_END);
  await page.getByText('正在执行，完成后可继续').waitFor();
  // After the restart the terminal has to learn from the firm that a step is running, and must not
  // offer to start another.
  expect(await page.getByRole('button', { name: '开始', exact: true }).isDisabled()).toBe(true);
  dayEnd.pace = 30;
  // Ends the step that the slow pace was holding; the pace is set back first, so what follows runs
  // quickly again.
  dayEnd.finish();
  await expect
    .poll(() => page.getByRole('button', { name: '开始', exact: true }).isEnabled(), { timeout: 10_000 })
    .toBe(true);
  await page.getByRole('button', { name: '开始', exact: true }).click();
  await dialog().getByRole('button', { name: '开始' }).click();

  // The date that was next at the start is kept in `tomorrow`, because `day.next` moves on with
  // the day.
  await expect.poll(() => day.today, { timeout: 20_000 }).toBe(tomorrow);
  expect(dayEnd.backupRows().map(({ pathkind }) => pathkind)).toEqual(['qsh', 'qsq']);
  await app.restart();
  page = await open(ADMIN_PAGE.DAY_END);
  await page.getByText('0 / 7').waitFor();
  // Puts the date as the page writes it, for example 20300102 as 2030-01-02.
  await page.getByText(String(tomorrow).replace(/(\d{4})(\d\d)(\d\d)/, '$1-$2-$3'), { exact: true }).waitFor();
}, 120_000);
