/*
 * Checks two back-office pages against a practice system that can be changed or slowed behind the
 * page's back. The first test edits parameters that somebody else has changed meanwhile and then
 * tries to leave with unsaved input; the second applies a template to several accounts, one of
 * which is refused. Both work in the same logged-in main window.
 */
import { expect, test } from 'vitest';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { SYS_PARAMS as P } from '../../base/core/common/vocabulary/sys-params';
import { logInFirst, main, practice } from './logged-in';
import { press } from './terminal';

logInFirst(80012, { projects: 24, isBackOffice: true });

const PARAMETERS = 13020200;
/**
 * Bound to one menu's page, so that equal labels on other open pages don't match.
 */
const page = () => main.locator(`[data-menu="${PARAMETERS}"]`);
const dialog = () => main.getByRole('dialog');
const number = () => page().getByLabel('下单笔数默认值');

test('who changes a parameter after somebody else is refused and sees the new value; leaving with changes asks', async () => {
  await main.getByRole('button', { name: '业务参数' }).click();
  await page().getByRole('treeitem', { name: '公司参数' }).click();
  await page().getByRole('tab', { name: '交易设置' }).click();
  await number().fill('8');
  await page().getByLabel('下单间隔默认值').fill('90');
  // Goes straight to the practice system, so the page still believes in the old value when it
  // saves its 8.
  const other = { paramid: P.AUTO_ORDER_NUM, paramvalue: '7', dictitem: '5', orgid: '', action: 'U' };
  expect(practice.parameters.change(other)).toBe('');

  // Two fields were edited: the one changed by somebody else is refused and the interval is
  // accepted, hence 2, 1 and 1.
  await page().getByRole('button', { name: '保存' }).click();
  await dialog().getByText('入参旧值').waitFor();
  await press(main, 'Enter');
  await dialog().getByText('共修改：2， 成功： 1， 失败： 1').waitFor();
  await dialog().getByText('已被他人修改为“7”').waitFor();
  await main.waitForTimeout(1100);
  await press(main, 'Enter');
  // The refused 8 gives way to the other user's 7.
  await expect.poll(() => number().inputValue()).toBe('7');
  expect(practice.parameters.valueOf(P.AUTO_ORDER_INTERVAL_DEFAULT_VALUE)).toBe('90');

  // by a tab, by the bar, and out of the window
  await number().fill('9');
  // Each way out has to raise the same question. Escape stays, and the 9 must survive it, or the
  // next way would find nothing unsaved to ask about.
  for (const leave of [
    () => main.getByRole('tab', { name: '业务功能时限' }).click(),
    () => main.getByRole('button', { name: '系统运营' }).click(),
    () =>
      main.evaluate(
        `import('@ob/renderer').then(({ host }) => void host.wayOut.leave({ closeSystem: false }, () => {}))`,
      ),
  ]) {
    await leave();
    await dialog().getByText('业务配置已修改，暂未保存，是否离开？').waitFor();
    await press(main, 'Escape');
    await expect.poll(() => dialog().count()).toBe(0);
    expect(await number().inputValue()).toBe('9');
  }
});

test('accounts that are ticked get what the template sets, and one that can’t stays ticked', async () => {
  const accounts = () => main.locator('[data-menu="20070000"]');
  // Read from the practice system, not from the page; the ids belong to the rows 1, 2 and 6 ticked
  // below.
  const frozen = () => [1001, 1002, 1006].filter((id) => practice.exchange.accounts.get(id)!.project.isFrozen);
  await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(20070000))`);
  await accounts().getByRole('button', { name: '查询' }).click();
  await accounts().getByText('1001-普通一号').first().waitFor();
  // below the one that ticks all; the sixth isn't activated
  for (const row of [1, 2, 6]) await accounts().locator('.check_box').nth(row).click();
  await accounts().getByRole('button', { name: '资产账户模板' }).click();
  await dialog().getByLabel('冻结账户').click();
  await main.getByRole('option', { name: '1 - 是' }).click();
  await dialog().getByRole('button', { name: '确定' }).click();
  await accounts().getByRole('button', { name: '批量应用' }).click();
  await dialog().getByText('将修改3个资产账户的以下设置').waitFor();
  await dialog().getByRole('button', { name: '确认' }).click();
  await main.getByText(/批量应用：成功 2 条；被拒 1 条（.*未激活）/).waitFor();
  // Of the three ticked, the two that succeeded lose their tick and the refused one keeps it.
  await accounts().getByText('已勾选1个资产账户').waitFor();
  expect(frozen()).toEqual([1001, 1002]);

  // an answer that comes while another page is looked at holds up nothing
  practice.faults.add({ kind: 'late', funcid: PB_LBM.QUERY_ASSET_LIST_INTERFACE, ms: 500 });
  await accounts().getByRole('button', { name: '查询' }).click();
  // The answer takes 500 ms and each page is shown for 800, so it arrives while the parameters are
  // in view.
  for (const menuid of [PARAMETERS, 20070000]) {
    await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${menuid}))`);
    await main.waitForTimeout(800);
  }
  // A click needs the row to be reachable, so it would fail if something still covered the list.
  await accounts().getByText('1001-普通一号').first().click();
});
