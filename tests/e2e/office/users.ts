/*
 * Manages users and roles on the administrator's terminal and checks what the firm, `practice`,
 * has recorded. The long first test creates a user, gives him a role and rights, and logs him in
 * on a second terminal joined to the same firm, where his menus and a refused call show what he
 * really has. The others deal with answers that get lost or refused, and with whom the next rights
 * would go to. Nothing clears faults between these tests, so one that could linger is cleared by
 * the test that set it.
 */
import { expect, test } from 'vitest';
import { ADMIN_PAGE_LBM } from '../../../base/core/common/vocabulary/admin-function-ids';
import { ADMIN_PAGE, PB_MENU } from '../../../base/core/common/vocabulary/menus';
import { tradingMenus } from '../../../practice/common/seed-menus';
import { logInFirst, main, practice } from '../logged-in';
import { logIn, press, startTerminal } from '../terminal';

logInFirst(80012, { projects: 60, isBackOffice: true });

/**
 * Without a number it is the page of users. `operate` relies on that, so the tests of roles press
 * their buttons themselves.
 */
const page = (menuid: number = ADMIN_PAGE.USER_MANAGER) => main.locator(`[data-menu="${menuid}"]`);
const dialog = () => main.getByRole('dialog');
const operate = (name: string) => page().getByRole('button', { name, exact: true }).click();
/**
 * Returns once the dialog is gone and times out when the entry is refused. Where a refusal is
 * expected the tests click 确定 directly.
 */
const confirm = async () => {
  await dialog().getByRole('button', { name: '确定' }).click();
  await dialog().waitFor({ state: 'detached' });
};
const pick = async (label: string, option: RegExp | string) => {
  await dialog().getByLabel(label, { exact: true }).click();
  await main.getByRole('option', { name: option }).first().click();
};

test('a new user gets a role and a right, sees exactly what he may, and loses at the firm what is taken away', async () => {
  await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${ADMIN_PAGE.USER_MANAGER}))`);
  await page().getByText('江一帆').waitFor();
  await operate('新增');
  // The number is fetched after the dialog opens, hence the poll; 100105 holds as long as no
  // earlier test has added a user.
  await expect.poll(() => dialog().getByLabel('用户编号').inputValue(), { timeout: 10_000 }).toBe('100105');
  expect(
    await dialog()
      .getByLabel('用户代码')
      .evaluate((field) => field === document.activeElement),
  ).toBe(true);
  await dialog().getByLabel('用户代码').fill('80013');
  await dialog().getByLabel('用户名称').fill('新来');
  await main.getByText('用户代码80013已被使用').waitFor();
  await dialog().getByLabel('用户代码').fill('xinlai');
  await dialog().getByLabel('手机号码').fill('13900000000');
  await pick('用户类型', '交易员');
  await press(main, 'Tab');
  await pick('所属部门', '交易部');
  await pick('密码方式', '手工输入');
  await dialog().getByLabel('用户密码').fill('practice');
  await dialog().getByLabel('确认密码').fill('practise');
  // The two passwords differ by one letter, practice and practise. The dialog has to stay open
  // with the rest of its entries, as only the second password is typed again.
  await dialog().getByRole('button', { name: '确定' }).click();
  await dialog().getByText('两次密码不一致！').waitFor();
  await dialog().getByLabel('确认密码').fill('practice');
  // a colleague has added another one since the list was read
  const { users } = practice.staff;
  // This one has a higher number, 100190, and is just as new to the list. Whoever selects the last
  // or highest row after the save would hit him and not user 100105.
  users.push({ ...practice.staff.user(80012)!, uid: 100190, account: 'tongshi', name: '同事所加' });
  await main.waitForTimeout(1100);
  await confirm();

  const user = practice.staff.user(100105)!;
  expect(user).toMatchObject({ account: 'xinlai', posts: 'dealer', details: { deptid: '10012' } });
  // what is given next is for him
  await page().locator('.GridRow.selected', { hasText: '新来' }).waitFor();
  await page().getByLabel('用户', { exact: true }).fill('新来');
  await main.getByRole('option', { name: '新来' }).click();
  await operate('查询');
  // The disappearance of another user shows that the filtered answer is there; before that, the
  // click could land on a row about to be replaced.
  await page().getByText('江一帆').waitFor({ state: 'detached' });
  await page().getByText('新来', { exact: true }).click();
  await operate('设置用户角色');
  await dialog().getByText('实习交易员').waitFor();
  await dialog().locator('.GridRow', { hasText: '实习交易员' }).locator('.check_box').click();
  await confirm();
  // what a colleague takes away meanwhile isn't given back by who saves the whole list
  user.spright = ['05', '26'];
  await operate('用户业务操作权限设置');
  const rights = () => dialog().getByRole('treeitem');
  await rights().filter({ hasText: '01' }).click();
  // The dialog was opened with 05 and 26, and 01 was ticked. Now 26 is gone at the firm, so saving
  // 01, 05 and 26 has to be refused. The dialog then starts from what is valid now, 01 is ticked
  // once more, and the result is 01 and 05.
  user.spright = ['05'];
  await dialog().getByRole('button', { name: '确定' }).click();
  await dialog().getByText('在打开之后已被修改').waitFor();
  await rights().filter({ hasText: '01' }).click();
  await main.waitForTimeout(1100);
  await confirm();
  expect(user.spright).toEqual(['01', '05']);
  // rights that can't be read are no missing ones
  practice.faults.add({ kind: 'refuse', funcid: ADMIN_PAGE_LBM.QUERY_USER_RIGHT, text: '数据库忙' });
  await operate('用户执行菜单权限设置');
  await dialog().getByText('数据库忙').waitFor();
  // Were the button enabled, the empty tree would be saved as if the user had no rights.
  expect(await dialog().getByRole('button', { name: '确定' }).isDisabled()).toBe(true);
  practice.faults.clear();
  await dialog().getByRole('button', { name: '重试' }).click();
  await dialog().getByLabel('请输入菜单名称').fill('资金划拨');
  // Looked up at each use, so it also serves when the dialog is opened a second time further down.
  const right = dialog().getByRole('treeitem', { name: '资金划拨' });
  await right.click();
  // The filter has taken effect, so the save is made while other entries are out of sight.
  await dialog().getByText('科创板').waitFor({ state: 'detached' });
  await confirm();

  const { origin, sites } = practice;
  // The same origin and sites lead the second terminal to the same firm, while the first stays
  // logged in as administrator and can take the right away again.
  const second = await startTerminal({ env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  try {
    await logIn(second, 100105);
    const other = await second.page('main');
    // The code is put into an async function, so a caller may write `await` in it.
    const ask = (code: string) => other.evaluate(`import('@ob/renderer').then(async ({ api, User }) => ${code})`);
    const own = [PB_MENU.PBTrade, PB_MENU.SINGLE_INST, PB_MENU.SINGLE_INST_KCB];
    // One entry was ticked but two menus are expected: the transfer of funds and the one for
    // accounts.
    const given = [PB_MENU.ACCOUNT_MANAGEMENT, PB_MENU.FUND_TRANSFER];
    const menus = (await ask('Object.keys(User.PB_USERMENU).map(Number)')) as number[];
    // a terminal has some of its own besides
    const firms = new Set(tradingMenus().map(({ menuid }) => menuid));
    // Sorted as text, which is no matter for numbers here, as both sides are sorted alike.
    expect(menus.filter((menuid) => firms.has(menuid)).toSorted()).toEqual([...own, ...given].toSorted());
    const transfer = () => ask(`(await api.callLBMAsync(api.config.PB_LBM.FUND_TRANSFER, {})).errmsg`);
    // The empty request may well be refused for other reasons; what counts is that it isn't for
    // want of the right.
    expect(await transfer()).not.toBe('您没有此功能的权限');

    await operate('用户执行菜单权限设置');
    await dialog().getByLabel('请输入菜单名称').fill('资金划拨');
    await right.click();
    await confirm();
    // The new user hasn't logged in again, so his terminal still works from the menus it read
    // before. The refusal has to come from the firm.
    expect(await transfer()).toBe('您没有此功能的权限');
  } finally {
    await second.stop();
  }
});

test('a role whose answer is lost is called unknown soon, and not added once more unasked', async () => {
  // Counts at the firm and not on the screen, since the point is whether the role exists once or
  // twice.
  const known = () => practice.staff.roles.filter(({ rolename }) => rolename === '巡检').length;
  await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${ADMIN_PAGE.ROLE_MANAGER}))`);
  await page(ADMIN_PAGE.ROLE_MANAGER).getByRole('button', { name: '新增' }).click();
  await dialog().getByLabel('角色名称').fill('巡检');
  // The request is carried out and only its answer is lost, as the count of 1 at the end shows.
  practice.faults.add({ kind: 'lose', funcid: ADMIN_PAGE_LBM.SET_ROLES });
  const yes = dialog().getByRole('button', { name: '确定' });
  await yes.click();
  await dialog().getByText('结果未知').waitFor({ timeout: 15_000 });
  // The same entry again brings a question instead of a second request. Escape declines it, and
  // the dialog with the unknown result is still there.
  await yes.click();
  await main.getByText('上一次相同的提交没有收到应答').waitFor();
  await main.keyboard.press('Escape');
  await dialog().getByText('结果未知').waitFor();
  expect(known()).toBe(1);
  await main.keyboard.press('Escape');
});

test('after a role was added none is chosen: the rights that come next would be another one’s', async () => {
  await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${ADMIN_PAGE.ROLE_MANAGER}))`);
  const roles = page(ADMIN_PAGE.ROLE_MANAGER);
  await roles.getByText('查询人员').click();
  // A role has to be selected beforehand, or the missing selection at the end would prove nothing.
  await roles.locator('.GridRow.selected').waitFor();
  await roles.getByRole('button', { name: '新增' }).click();
  await dialog().getByLabel('角色名称').fill('值班');
  await confirm();
  await roles.getByText('值班').waitFor();
  await roles.getByRole('button', { name: '角色执行菜单权限设置' }).click();
  // With nothing selected the button asks for a choice and doesn't open the rights of the role
  // chosen before.
  await main.getByText('请先选中一条数据').waitFor();
  await press(main, 'Escape');
});

test('where the list can’t be read after a user was added nobody is chosen: the rights that come next would be another one’s', async () => {
  await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${ADMIN_PAGE.USER_MANAGER}))`);
  await page().locator('.GridRow').first().click();
  const chosen = page().locator('.GridRow.selected');
  await chosen.waitFor();
  await operate('新增');
  // Any number will do here, as it depends on how many users were added before.
  await expect.poll(() => dialog().getByLabel('用户编号').inputValue(), { timeout: 10_000 }).not.toBe('');
  await dialog().getByLabel('用户代码').fill('houlai');
  await dialog().getByLabel('用户名称').fill('后来');
  await dialog().getByLabel('手机号码').fill('13900000001');
  await pick('用户类型', '交易员');
  await press(main, 'Tab');
  await pick('所属部门', '交易部');
  await pick('密码方式', '手工输入');
  await dialog().getByLabel('用户密码').fill('practice');
  await dialog().getByLabel('确认密码').fill('practice');
  // Set as late as this so that it strikes the reading that follows the save. The user is added
  // all the same, and the dialog closes.
  practice.faults.add({ kind: 'refuse', funcid: ADMIN_PAGE_LBM.QUERY_USER_LIST, text: '数据库忙' });
  await confirm();
  await page().getByText('数据库忙').waitFor();
  await expect.poll(() => chosen.count()).toBe(0);
  practice.faults.clear();
});
