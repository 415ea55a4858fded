/*
 * Drives back-office screens in the logged-in terminal's window `main` and then reads the outcome
 * from `practice`, the simulated firm whose state the tests can also change directly. A test opens
 * a page by its menu number, works it through roles and labels, and waits for a text before it
 * looks at the firm's books. One login serves the whole file, so what a test saves is still there
 * for those after it, while faults are cleared in between. Colleagues, refusals and slow answers
 * are played by changing `practice` behind the terminal's back. The last block covers the system's
 * parameters and the account template, with page and dialog helpers of its own.
 */
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { ADMIN_MENU } from '../../../base/core/common/vocabulary/menus';
import { SYS_PARAMS as P } from '../../../base/core/common/vocabulary/sys-params';
import { accountRight } from '../account-right';
import { logInFirst, main, practice } from '../logged-in';
import { press } from '../terminal';

// What operators keep besides tasks and bills, and the parameters of the system, from their screens to the firm's books.

logInFirst(80012, { projects: 60, isBackOffice: true });
// A fault that a test has set but the terminal hasn't met would otherwise strike the next test.
beforeEach(() => practice.faults.clear());

const open = (menuid: number) =>
  main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${menuid}))`);
/**
 * Searching within one menu's page keeps a label that many pages have, such as 查询, from matching
 * elsewhere in the window.
 */
const page = (menuid: number) => main.locator(`[data-menu="${menuid}"]`);
const dialog = (name: string | RegExp) => main.getByRole('dialog', { name });
/**
 * The field is sought in the given form, but its options in the whole window, so this also works
 * where the list is drawn outside of the form. Without `exact`, 机构 would match longer labels that
 * contain it too. The first match is taken, so the pattern has to be narrow enough.
 */
async function choose(within: ReturnType<typeof page>, field: string, option: string | RegExp): Promise<void> {
  await within.getByLabel(field, { exact: true }).click();
  await main.getByRole('option', { name: option }).first().click();
}
/** Buttons take two clicks of a second for one where something is confirmed. */
const pause = () => main.waitForTimeout(1100);

test('a password that the firm refuses stays typed, and the right one makes the account free', async () => {
  const menu = ADMIN_MENU.FREE_ACCOUT_MANAGEMENT;
  await open(menu);
  await page(menu).getByRole('button', { name: '查询' }).click();
  await page(menu).getByText('普通二号').first().waitFor();
  // `count()` doesn't wait. It says something only because a row of the answer was awaited just
  // before; on a list still empty it would be 0 as well.
  expect(await page(menu).getByText('普通投资者').count()).toBe(0);

  await page(menu).getByRole('button', { name: '新增' }).click();
  const form = dialog('新增免密账号');
  await choose(form, '机构', /1001/);
  await choose(form, 'Ombrel账户', /普通投资者/);
  // The number at the counter follows from the chosen account and comes a little later, so it is
  // polled for before the password is typed.
  await expect.poll(() => form.getByLabel('柜台资金账号').inputValue()).toBe('8810080001');
  await form.getByLabel('免密交易密码').fill('111111');
  await form.getByRole('button', { name: '保存' }).click();
  await form.getByText('柜台交易密码错误').waitFor();
  // Nothing but the password is typed again: the second save succeeds only if the organisation and
  // the account outlived the refusal.
  await form.getByLabel('免密交易密码').fill('654321');
  await pause();
  await form.getByRole('button', { name: '保存' }).click();
  await page(menu).getByText('普通投资者').first().waitFor();
});

test('a frozen account is freed, and trades', async () => {
  const menu = ADMIN_MENU.ACCOUNT_UNFREEZE;
  await open(menu);
  await page(menu).getByRole('button', { name: '查询' }).click();
  // A locator is looked up anew at each use. The same `row` therefore finds the line to tick now,
  // and at the end tells that it has left the list.
  const row = page(menu).getByRole('row').filter({ hasText: '1007' });
  await row.locator('.check_box').click();
  await page(menu).getByRole('button', { name: '解冻' }).click();
  const asked = dialog('资产单元解冻');
  await asked.getByText('确定对以下产品的资产单元进行解冻操作？').waitFor();
  await asked.getByRole('button', { name: '确定' }).click();
  await asked.getByText('全部解冻成功').waitFor();
  await pause();
  await asked.getByText('关闭', { exact: true }).click();
  await expect.poll(() => row.count()).toBe(0);
  const terms = { bsflag: '0B', pricemode: '2', price: 10, qty: 100, amount: 0, more: {} };
  const line = { ...terms, projectid: 1007, market: '1', stkcode: '600001' };
  // The order is placed at the firm itself and not through the terminal, so it proves that the
  // account was freed there and not just dropped from the list. An empty `errmsg` means that the
  // order was taken.
  expect(practice.exchange.place([line], { uid: 100001, name: '周明远' })[0]!.errmsg).toBe('');
});

test('who asks what was done with an account is offered those that he has by now', async () => {
  const menu = ADMIN_MENU.ACCOUNT_UNFREEZE;
  await open(menu);
  await page(menu).getByText('账户查询', { exact: true }).click();
  const user = practice.staff.user(80012)!;
  // These are the user's own two objects and no copies. Putting them back helps only as long as
  // taking a right away replaces them on the user and doesn't empty them in place.
  const { projects, products } = user;
  // Runs also when an expectation fails halfway, so that later tests don't meet a user who lacks
  // account 1060.
  onTestFinished(() => void Object.assign(user, { projects, products }));
  const inCache = (what: string) =>
    main.evaluate<string>(`import('@ob/renderer').then(({ agCacheStore, CacheStore }) => ${what})`);
  const number = await inCache('String(CacheStore.asset(1060).exfundacct)');
  // `true` has the accounts read again though they are cached. The empty string is returned in
  // place of the table, which would otherwise have to be carried from the window to the test.
  const renew = () => inCache(`agCacheStore.getCacheConfigData(['@asset'], true).then(() => '')`);
  await page(menu).getByRole('combobox', { name: '账户' }).fill(number);
  const offered = main.getByRole('option').filter({ hasText: number });
  await offered.waitFor();
  // The right is withdrawn at the firm alone; the terminal learns of it from the renewed cache.
  // The number isn't typed again, so the options on offer have to follow by themselves, first
  // without the account and then with it.
  expect(accountRight(user.uid, 1060).take()).toBe('');
  await renew();
  await offered.waitFor({ state: 'detached' });
  Object.assign(user, { projects, products });
  await renew();
  await offered.waitFor();
});

test('an indicator is set for an organisation, and what the form does not show stays', async () => {
  const menu = ADMIN_MENU.High_Frequency_Trade_Monitor;
  await open(menu);
  const rows = page(menu).getByRole('region', { name: '高频交易合规风控指标查询' });
  const form = page(menu).getByRole('region', { name: '高频交易合规风控指标设置' });
  await rows.getByRole('row').filter({ hasText: '300笔/s' }).getByRole('button', { name: '编辑' }).click();
  // The form has to be filled from the row before anything is typed, or the values that arrive
  // late could overwrite the 250.
  await expect.poll(() => form.getByLabel('预警阀值').inputValue()).toBe('200');
  await form.getByLabel('禁止阀值').fill('250');
  await form.getByRole('button', { name: '保存修改' }).click();
  await rows.getByText('250笔/s').waitFor();
  const [rate] = practice.tradeControls.rows.filter(({ controltype }) => controltype === 'J');
  // Of these only `value` was typed, 250 in place of 300. The others must come through the save as
  // they were, also those that the form has no field for.
  expect(rate).toMatchObject({ market: '1,0', monitvalue: 200, value: 250, begintime: 93000, warningtype: '1' });

  // a second one of the same kind is refused, and stays typed
  await choose(form, '机构', /上海/);
  await form.getByLabel('交易市场').click();
  await main.getByRole('option', { name: '全部市场' }).click();
  await main.keyboard.press('Escape');
  await choose(form, '指标类型', '申报速率');
  await form.getByLabel('禁止阀值').fill('99');
  await form.getByRole('button', { name: '新增指标' }).click();
  await form.getByText('该机构已有此监控指标，请在列表中编辑').waitFor();
  expect(await form.getByLabel('禁止阀值').inputValue()).toBe('99');

  // those of one organisation don't stand for another's when nobody tells them
  await rows.getByText('250笔/s').waitFor();
  // Set after the list has been shown, so that the query started by the choice of another
  // organisation is the one refused. The rows of the former one then have to go, and the reason
  // appears in their place.
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.CMBL_TRADESPECCONTROL, text: '后台忙' });
  await choose(form, '机构', /北京/);
  await rows.getByText(/查询失败：后台忙/).waitFor();
  expect(await rows.getByText('250笔/s').count()).toBe(0);
});

test('an organisation gets limits of its own for strategies, and loses them again', async () => {
  const menu = ADMIN_MENU.STRATEGT_ARGS;
  await open(menu);
  await page(menu).getByRole('button', { name: '查询' }).click();
  const common = page(menu).getByRole('row').filter({ hasText: '公共' });
  await common.waitFor();
  // The common row is what an organisation without limits of its own falls back on, and it can't
  // be deleted from here.
  expect(await common.getByRole('button', { name: '删除' }).isDisabled()).toBe(true);
  await page(menu).getByRole('button', { name: '新增' }).click();
  const form = dialog('新增策略参数');
  await choose(form, '机构', /上海/);
  await form.getByLabel('单次上传文件数量上限').fill('3');
  await form.getByRole('button', { name: '确认' }).click();
  const own = page(menu).getByRole('row').filter({ hasText: '上海' });
  await own.waitFor();
  // The last row with that key is the one that counts. After the save it is the organisation's
  // own, with '3'; once that is deleted the same look-up ends at the common row, whose `orgid` is
  // '@'.
  const limit = () => practice.strategyLimits.rows('1001').findLast((row) => row['param_key'] === 'file_upload_num_pt');
  expect(limit()).toMatchObject({ orgid: '1001', param_value: '3' });
  await own.getByRole('button', { name: '删除' }).click();
  await dialog('删除策略参数').getByText('确认删除1001机构策略参数？').waitFor();
  await dialog('删除策略参数').getByRole('button', { name: '确认' }).click();
  await expect.poll(limit).toMatchObject({ orgid: '@' });
});

test('an ETF gets fees of its own for one organisation alone', async () => {
  const menu = ADMIN_MENU.ETF_ARBITRAGE;
  await open(menu);
  await page(menu).getByLabel('添加ETF代码').fill('510300');
  // The two fields carry the code in their labels, so they can be found only after the code has
  // been typed.
  await page(menu).getByLabel('510300最低费用').fill('1.5');
  await page(menu).getByLabel('510300费率').fill('0.0125');
  await page(menu).getByRole('button', { name: '保存' }).click();
  // The second element of what `sets` returns is the list of ETFs with fees of their own.
  const named = (orgid: string) => practice.etfFees.sets(orgid)[1];
  // The whole list is compared: one entry, its fees turned from the typed text into numbers.
  await expect
    .poll(() => named('1001'))
    .toEqual([{ feeid: '1', market: '1', stkcode: '510300', min: 1.5, rate: 0.0125 }]);
  // The other organisation is checked on the screen and at the firm, since a form that merely
  // looks empty could hide a fee saved for both.
  await choose(page(menu), '机构', /北京/);
  await page(menu).getByText('暂无指定费率的ETF').waitFor();
  expect(named('1002')).toEqual([]);
});

describe('what the system and its accounts go by', () => {
  const PARAMETERS = 13020200;
  // This helper and the next hide the outer ones of the same name: the page is fixed to one menu,
  // and the dialog is whichever is open.
  const page = () => main.locator(`[data-menu="${PARAMETERS}"]`);
  const dialog = () => main.getByRole('dialog');
  const number = () => page().getByLabel('下单笔数默认值');

  test('who changes a parameter after somebody else is refused and sees the new value; leaving with changes asks', async () => {
    await main.getByRole('button', { name: '业务参数' }).click();
    await page().getByRole('treeitem', { name: '公司参数' }).click();
    await page().getByRole('tab', { name: '交易设置' }).click();
    await number().fill('8');
    await page().getByLabel('下单间隔默认值').fill('90');
    // Goes to the firm after the form was read and edited, so the terminal still holds the older
    // value as the one it means to replace.
    const other = { paramid: P.AUTO_ORDER_NUM, paramvalue: '7', dictitem: '5', orgid: '', action: 'U' };
    expect(practice.parameters.change(other)).toBe('');

    // Two parameters are sent. The number of orders is refused, because it is 7 by now and no
    // longer what the form had read, while the interval of 90 goes through: 2 changed, 1 done, 1
    // failed. One refusal doesn't undo the other change.
    await page().getByRole('button', { name: '保存' }).click();
    await dialog().getByText('入参旧值').waitFor();
    await press(main, 'Enter');
    await dialog().getByText('共修改：2， 成功： 1， 失败： 1').waitFor();
    await dialog().getByText('已被他人修改为“7”').waitFor();
    // Enter has just confirmed the changes; the next one, which closes the result, has to be more
    // than a second away to count as a press of its own.
    await main.waitForTimeout(1100);
    await press(main, 'Enter');
    await expect.poll(() => number().inputValue()).toBe('7');
    expect(practice.parameters.valueOf(P.AUTO_ORDER_INTERVAL_DEFAULT_VALUE)).toBe('90');

    // by a tab, by the bar, and out of the window
    await number().fill('9');
    // Every way out must ask, and Escape must leave both page and typed 9 in place, or the next
    // round would have nothing unsaved to ask about. In the last one `void` drops what `leave`
    // gives back, so that `evaluate` has nothing to wait for while the question is open.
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
      // The old dialog has to be gone first, or the next round could find its text and pass
      // without having been asked.
      await expect.poll(() => dialog().count()).toBe(0);
      expect(await number().inputValue()).toBe('9');
    }
  });

  test('accounts that are ticked get what the template sets, and one that can’t stays ticked', async () => {
    const accounts = () => main.locator('[data-menu="20070000"]');
    // Tells which of the three ticked accounts are frozen at the firm, whatever the page shows.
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
    // Three accounts are ticked, two are changed and one is refused. The tick that is left marks
    // the refused one, and the firm has 1001 and 1002 frozen but not 1006.
    await dialog().getByText('将修改3个资产账户的以下设置').waitFor();
    await dialog().getByRole('button', { name: '确认' }).click();
    await main.getByText(/批量应用：成功 2 条；被拒 1 条（.*未激活）/).waitFor();
    await accounts().getByText('已勾选1个资产账户').waitFor();
    expect(frozen()).toEqual([1001, 1002]);

    // an answer that comes while another page is looked at holds up nothing
    practice.faults.add({ kind: 'late', funcid: PB_LBM.QUERY_ASSET_LIST_INTERFACE, ms: 500 });
    await accounts().getByRole('button', { name: '查询' }).click();
    // The answer takes 500 ms and each stop lasts 800, so it arrives while the parameters are in
    // view and the accounts are not.
    for (const menuid of [PARAMETERS, 20070000]) {
      await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${menuid}))`);
      await main.waitForTimeout(800);
    }
    // A click waits until its target can take it, so it would time out if the page were still
    // covered by a sign of loading.
    await accounts().getByText('1001-普通一号').first().click();
  });
});
