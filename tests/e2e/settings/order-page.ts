/*
 * Works the order page as a trader does: ticking accounts, searching them by keys, moving between
 * menus, and using pages that the firm delivers in a frame. One terminal serves all tests and
 * ticks stay from one to the next, so expected counts are relative to the count just before. The
 * helper ticked reads the total and the look of one row together, which shows whether the two
 * agree. Changes from outside come through a second user's connection, and the last test restarts
 * the terminal to see what is kept.
 */
import { expect, it } from 'vitest';
import { ADMIN_PAGE_LBM } from '../../../base/core/common/vocabulary/admin-function-ids';
import { connectApi } from '../../../practice/node/test-api';
import { logInFirst, main, practice } from '../logged-in';
import { until } from '../terminal';

// The accounts that an order is for are those that its user ticked, knowing what there is to know about them.

const running = logInFirst(100001, { projects: 60, prepare: begin });
/**
 * Waits for the first account row; used for the first login and again after the restart in the
 * last test.
 */
async function begin(): Promise<void> {
  await main.locator('.accounts-panel .GridRow').first().waitFor();
}

/**
 * Restricted to the visible panel, because menus that were left stay in the page with their
 * contents.
 */
const panel = () => main.locator('.accounts-panel:visible');
const row = (name: string) => panel().locator('.GridRow', { hasText: name }).first();
const dialog = () => main.locator('dialog[open]');
/** What orders are for, and whether the row looks so. */
const ticked = async (name: string) => [
  Number(await panel().locator('.count i').textContent()),
  (await row(name).getAttribute('class'))!.includes('checked'),
];

/** Some account that orders are for. */
async function tickOne(): Promise<number> {
  // Clicks when the account isn't ticked yet, as a second click would take the tick away. The
  // count returned is therefore at least 1.
  if (!(await ticked('普通一号'))[1]) await row('普通一号').locator('.check_box').click();
  await until('a tick', async () => (await ticked('普通一号'))[1]);
  return Number((await ticked('普通一号'))[0]);
}

// Account, the answer to the dialog if one is expected, and whether the tick stands at the end.
// The cancelled case leaves the frozen account unticked, which the confirmed case after it needs.
it.each<[string, string, string | undefined, boolean]>([
  ['an account that can trade', '普通一号', undefined, true],
  ['an account that has to be activated first', '待激活', '关闭', false],
  ['a frozen account that its user does not want after all', '已冻结', '取消', false],
  ['a frozen account that its user wants all the same', '已冻结', '确认', true],
])('%s', async (_what, name, answer, isTicked) => {
  const [before] = await ticked(name);
  await row(name).locator('.check_box').click();
  if (answer) {
    await dialog().waitFor();
    // While the question is open the account is not ordered for yet: the count is as before and
    // the row is unticked.
    expect(await ticked(name)).toEqual([before, false]);
    await dialog().getByRole('button', { name: answer }).last().click();
    await dialog().waitFor({ state: 'detached' });
  }
  // Both values are compared as one text: with 2 before, a tick gives 3,true and a refusal
  // 2,false.
  await until(
    'the tick',
    async () => String(await ticked(name)) === String([Number(before) + Number(isTicked), isTicked]),
  );
});

it('an account that its user activates beside the form can be ordered for at once', async () => {
  const status = row('待激活');
  await status.getByText('未激活').click();
  await dialog().getByRole('button', { name: '激活', exact: true }).click();
  await dialog().getByText('已激活').waitFor();
  await dialog().getByRole('button', { name: '关闭' }).last().click();
  await status.getByText('已激活').waitFor();
  // The table of cases above has left this account unticked. Now no dialog is answered, and the
  // tick has to stand at once.
  const [before] = await ticked('待激活');
  await status.locator('.check_box').click();
  await until('the tick', async () => String(await ticked('待激活')) === String([Number(before) + 1, true]));
});

it('finds and ticks accounts by keys, and says which ticked ones are out of sight', async () => {
  const before = await tickOne();
  await main.getByLabel('搜索账户').fill('8810080001');
  // The number equals the whole count, since none of the ticked accounts matches the key.
  await panel().getByText(`${before} 个已选账户未显示`).waitFor();
  await main.keyboard.press('ArrowDown');
  await main.keyboard.press('Space');
  // The count includes ticked accounts that the search hides, so it rises from before by one.
  await until('the tick', async () => String(await ticked('普通投资者')) === `${before + 1},true`);
  await main.getByLabel('搜索账户').press('Escape');
  // Escape ends the search. More than five rows mean that the full list is back.
  await until('all accounts', async () => (await panel().locator('.GridRow').count()) > 5);
  expect((await ticked('普通一号'))[0]).toBe(before + 1);
});

it('keeps what was typed while other menus are looked at, however quickly', async () => {
  // An unfinished code, so that what has to survive is the typing itself and not a chosen
  // security.
  await main.getByLabel('证券代码').fill('6000');
  // Clicked without waiting for the pages between. The page of the last click has to win, even if
  // an earlier one finishes later.
  for (const name of ['篮子指令', '期货指令', '单券指令', '新股申购']) await main.getByRole('tab', { name }).click();
  await main.getByRole('region', { name: '今日新股' }).waitFor();
  expect(await main.getByLabel('证券代码').isVisible()).toBe(false);
  await main.getByRole('tab', { name: '单券指令' }).click();
  expect(await main.getByLabel('证券代码').inputValue()).toBe('6000');
  await main.getByRole('tab', { name: '大宗交易' }).click();
  // what has a page of its own is opened there
  await main.getByRole('radio', { name: '协商成交' }).waitFor();
});

it('opens a page that the firm delivers as a package, and once more in a window of its own', async () => {
  await main.getByRole('tab', { name: '多账户指令' }).click();
  await main.frameLocator('iframe.shell-view').getByText('多账户指令（仿真插件）· 周明远').waitFor();
  // With Control the tab opens a second copy in a window of its own, while the first stays where
  // it was.
  await main.getByRole('tab', { name: '多账户指令' }).press('Control+Enter');
  const own = await running.terminal.page('placeholder');
  const copy = own.frameLocator('iframe.shell-view');
  await copy.getByText('8810010001').waitFor();
  // it shows as little as the window while that is locked
  await main.getByRole('button', { name: '锁屏' }).click();
  await copy.getByText('交易已锁定，请在主窗口解锁').waitFor();
  expect(await copy.getByText('8810010001').isVisible()).toBe(false);
  // Typed without choosing a field: the lock screen has to hold the focus by itself.
  await main.keyboard.type('practice');
  await main.keyboard.press('Enter');
  await copy.getByText('8810010001').waitFor();
  await own.close();
  // Closing the copy must not take the page in the main window with it.
  expect(await main.locator('iframe.shell-view').isVisible()).toBe(true);
  // a click right behind the password is left alone
  await main.waitForTimeout(600);
  await main.getByRole('tab', { name: '单券指令' }).click();
  await main.locator('iframe.shell-view').waitFor({ state: 'hidden' });
});

it('goes along the tabs by keys past a page that runs by itself, and into it by Enter', async () => {
  const selected = () => main.locator('.menu-tabs [role=tab][aria-selected=true]').first().textContent();
  const view = main.locator('iframe.shell-view');
  const intentions = main.getByRole('tab', { name: '交易意向' });
  await intentions.click();
  // after a click its list takes the keys once, as soon as it is there
  const inbox = main.getByLabel('交易意向INBOX');
  // Without this wait the list could take the focus after the arrow key and swallow the keys that
  // follow.
  await until('the inbox to have the focus', () => inbox.evaluate((box) => box.contains(document.activeElement)));
  await intentions.press('ArrowLeft');
  await view.waitFor();
  // Goes to whatever has the focus. If the page in the frame had taken it on appearing, the arrow
  // would end there and the tabs would not move on.
  await main.keyboard.press('ArrowRight');
  await until('the next page', async () => (await selected()) === '交易意向');
  await main.keyboard.press('ArrowLeft');
  await view.waitFor();
  await main.keyboard.press('Enter');
  // For the outer document the frame itself is the active element while the focus is inside it.
  await until('the page to have the keys', () => view.evaluate((frame) => frame === document.activeElement));
  await main.getByRole('tab', { name: '单券指令' }).click();
});

it('shows what is easily forgotten, and loads the day once more, when the user wants it', async () => {
  await main.getByRole('button', { name: '今日提醒' }).click();
  // The bracket sets this line apart from the menu tab that has the same words.
  await main.getByText('新股申购 (').waitFor();
  await main.keyboard.press('Escape');
  await main.getByRole('button', { name: '重载数据' }).click();
  await main.getByText('缓存数据将进行重载同步，是否继续进行？').waitFor();
  await main.keyboard.press('Enter');
  const progress = main.getByRole('dialog', { name: '加载进度' });
  await progress.getByText('重载数据完成').waitFor();
  await progress.waitFor({ state: 'hidden' });
});

it('knows by itself of accounts that the back office frees', async () => {
  // Exact, because the account's name contains the word too and would match after the account is
  // freed.
  const mark = () => row('已冻结').getByText('冻结', { exact: true });
  await mark().waitFor();
  // The change comes from another user's connection, so the terminal can learn of it just from the
  // firm.
  const operator = await connectApi(practice, '80012');
  // one of each product
  const accounts = Array.from({ length: 5 }, (_, product) => 1007 + 12 * product).join();
  // Five numbers, 12 apart: 1007,1019,1031,1043,1055.
  await operator.api.callLBMAsync(ADMIN_PAGE_LBM.ACCOUNT_UNFREEZE, { accounts });
  await mark().waitFor({ state: 'detached' });
  operator.close();
});

it('has the same accounts ticked after a restart', async () => {
  // At least one account has to be ticked, or a count of 0 after the restart would pass for a kept
  // choice.
  const before = await tickOne();
  await running.restart();
  await begin();
  await until('the ticks', async () => (await ticked('普通一号'))[0] === before);
});
