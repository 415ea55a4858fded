/*
 * Works the back office's screens by hand and compares what they show with what the practice firm
 * then holds. The tests share one login, one page and one practice, so records changed by one are
 * found changed by the next. Most open a screen by its menu number, act within that page or its
 * dialog, and then look into the practice's own data. Where a test needs the firm to be different,
 * it changes the practice directly first.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { ADMIN_PAGE } from '../../../base/core/common/vocabulary/menus';
import type { Screen } from '../../../practice/common/back-office/screens';
import { logInFirst, main, practice } from '../logged-in';
import { press } from '../terminal';

const app = logInFirst(80012, { projects: 60, isBackOffice: true });

const CONTACTS = 20080000;
/**
 * These are the firm's own rows and not copies: a test writes into one below and the screen shows
 * it. A state to compare with later must therefore be copied first.
 */
const records = (menuid = CONTACTS) => practice.screens.rowsOf(menuid);
/**
 * Given as text, so that the import is resolved by the page and not by the test runner.
 */
const open = (menuid: number) =>
  main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${menuid}))`);
/**
 * Bound to the menu number, so that equal words on another open page aren't found. Like dialog, it
 * reads main anew with each call.
 */
const page = (menuid = CONTACTS) => main.locator(`[data-menu="${menuid}"]`);
const dialog = () => main.getByRole('dialog');

test('a screen that the firm describes adds, changes and removes records, and says what is refused', async () => {
  await open(CONTACTS);
  await page().getByText('江澄').waitFor();

  // saved untouched, a record stays as it was
  const before = { ...records()[0] };
  await page().getByText('江澄').dblclick();
  // The form fills in after it opens. Enter before that could save it without its values.
  await expect.poll(() => dialog().getByLabel('费用分摊').inputValue()).toBe('5');
  await press(main, 'Enter');
  await expect.poll(() => dialog().count()).toBe(0);
  // Compared as text, because a form may send back '5' where the row had 5. What is left over
  // names the fields that changed, so a failure shows them.
  expect(Object.entries(records()[0]!).filter(([name, value]) => String(value) !== String(before[name]))).toEqual([]);

  await page().getByRole('button', { name: '新增' }).click();
  // Number 1 is already taken, but the missing product is noticed first. Only when that is filled
  // in does the answer about the number come.
  await dialog().getByLabel('编号').fill('1');
  await dialog().getByRole('button', { name: '确定' }).click();
  await dialog().getByText('【产品】不能为空').waitFor();
  await dialog().getByLabel('所属机构').click();
  await main.getByRole('option', { name: /1001/ }).click();
  await dialog().getByLabel('产品', { exact: true }).click();
  await main.getByRole('option', { name: /502/ }).click();
  await dialog().getByLabel('联系人').fill('苏合');
  await dialog().getByLabel('费用分摊').fill('12.5');
  await main.waitForTimeout(1100);
  await dialog().getByRole('button', { name: '确定' }).click();
  await dialog().getByText('编号1已存在').waitFor();
  await dialog().getByLabel('编号').fill('9');
  await main.waitForTimeout(1100);
  await dialog().getByRole('button', { name: '确定' }).click();
  await page().getByText('苏合').waitFor();
  // The form takes a percentage and the record keeps a fraction: 12.5 becomes 0.125.
  expect(records().at(-1)).toMatchObject({ contactid: '9', fundid: '502', share: '0.125' });

  await page().getByText('苏合').click();
  // a colleague has changed it since: what is asked about is the record as it is now
  Object.assign(records().at(-1)!, { contactname: '苏禾' });
  await page().getByRole('button', { name: '删除' }).click();
  // The list was loaded with the old name, so the new one can only come from asking the firm
  // again.
  await dialog().getByText('苏禾').waitFor();
  await dialog().getByRole('button', { name: '确认' }).click();
  await expect.poll(() => page().getByText('苏禾').count()).toBe(0);
  // Five is also the number at the beginning: number 1 was refused, and number 9 was added and
  // removed again.
  expect(records()).toHaveLength(5);
});

test('a choice that need not be made can be taken back, in a search and in a record', async () => {
  await open(CONTACTS);
  await page().getByText('江澄').waitFor();
  await page().getByLabel('所属机构').click();
  await main.getByRole('option', { name: /2001/ }).click();
  await page().getByRole('button', { name: '查询' }).click();
  // 江澄 belongs to another unit than 2001, so the search must lose the row before 全部 can be seen to
  // bring it back.
  await expect.poll(() => page().getByText('江澄').count()).toBe(0);
  await page().getByLabel('所属机构').click();
  await main.getByRole('option', { name: '全部' }).click();
  await page().getByRole('button', { name: '查询' }).click();
  await page().getByText('江澄').dblclick();
  await dialog().getByLabel('类型').fill('');
  // Leaving the field is what settles the emptied choice before it is saved.
  await main.keyboard.press('Tab');
  await dialog().getByRole('button', { name: '确定' }).click();
  await expect.poll(() => dialog().count()).toBe(0);
  expect(records()[0]).toMatchObject({ contactname: '江澄', kind: '' });
});

/** The operating system's own window for files is nobody's to click here. */
async function chooseFile(lines: readonly string[]): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'contacts-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'contacts.csv');
  // With a byte order mark and CRLF, the way spreadsheet programs commonly write such files.
  writeFileSync(path, `\ufeff${lines.join('\r\n')}\r\n`);
  // The import form must be open already, as its button is pressed at the end. Only the question
  // for a file is answered here; other calls go on to the real bridge. The replacement stays until
  // the page is loaded anew.
  await main.evaluate((file) => {
    const { ipc } = (window as unknown as { OB: { ipc: { invoke(...given: unknown[]): Promise<unknown> } } }).OB;
    // Taken before the replacement and bound to its object; looked up later, it would be the
    // replacement calling itself.
    const invoke = ipc.invoke.bind(ipc);
    ipc.invoke = (...given) =>
      given[1] === 'showOpenDialog' ? Promise.resolve({ canceled: false, filePaths: [file] }) : invoke(...given);
  }, path);
  await main.getByRole('button', { name: '文件导入' }).click();
}

test('an imported sheet says which rows were refused, sends no other twice, and is in the list afterwards', async () => {
  await open(CONTACTS);
  const before = records().length;
  await page().getByRole('button', { name: '导入' }).click();
  const line = (id: number, name: string, share: string) => `${id},1001,501,${name},021,业务,${share},2026-01-05,`;
  // One row of each kind: 31 is good, 1 is taken already and only the firm can say so, and 32
  // lacks its percent sign. As 5.00% is 0.05, a bare 5 would be 500% and is refused before
  // anything is sent.
  await chooseFile([
    '编号,所属机构,产品,联系人,电话,类型,费用分摊,生效日期,备注',
    ...[line(31, '甲一', '5.00%'), line(1, '甲二', '5.00%'), line(32, '甲三', '5')],
  ]);
  const form = main.getByRole('dialog', { name: '导入产品联系人' });
  await form.getByText('费用分摊“5”大于100').waitFor();
  // The second round finds row 31 already accepted. If it were sent again, its answer or a second
  // record would show it.
  for (const _ of ['first', 'again']) {
    await main.waitForTimeout(1100);
    await form.getByRole('button', { name: '确定' }).click();
    await main.getByText('出现错误, 请查看操作信息').waitFor();
    await press(main, 'Enter');
  }
  await form.getByText('编号1已存在').waitFor();
  // The lengths have to match too, so exactly one record was added. The date has lost its dashes
  // on the way.
  expect(records().slice(before)).toMatchObject([{ contactname: '甲一', share: '0.05', begindate: '20260105' }]);
  await form.getByRole('button', { name: '取消' }).click();
  await page().getByText('甲一').waitFor();
});

test('a page that only the firm knows is there with the next login', async () => {
  const visitors: Screen = {
    ...{ menuid: 13090000, title: '访客登记', key: 'id' },
    fields: [
      { name: 'id', caption: '编号', type: 'I', control: '2', isRequired: true },
      { name: 'name', caption: '访客', length: 20, isRequired: true, isSearched: true },
    ],
    rows: [{ id: 1, name: '来客一' }],
  };
  practice.screens.add(visitors);
  // The screen is added while the terminal is running; the menu takes it up with the login that
  // follows.
  await app.restart();
  await open(visitors.menuid);
  await page(visitors.menuid).getByText('来客一').waitFor();
  await page(visitors.menuid).getByRole('button', { name: '新增' }).click();
  await dialog().getByLabel('编号').fill('2');
  await dialog().getByLabel('访客').fill('来客二');
  await press(main, 'Enter');
  await page(visitors.menuid).getByText('来客二').waitFor();
  expect(records(visitors.menuid)).toHaveLength(2);
});

const PRODUCTS = 20010000;
const ACCOUNTS = 20020000;
/**
 * A list rather than one number, so that no default and two defaults both fail the comparison.
 */
const defaults = () =>
  practice.combinations
    .of(1010)
    .filter(({ defaultflag }) => defaultflag === '1')
    .map(({ combid }) => combid);

test('an account is never without its default combination', async () => {
  await open(PRODUCTS);
  await page(PRODUCTS).getByText('信用二号').first().click();
  await page(PRODUCTS).getByText('组合关系').click();
  const flag = (name: string) => page(PRODUCTS).getByRole('checkbox', { name });
  const save = page(PRODUCTS).getByRole('button', { name: '保存' });
  // Taking the flag away without giving it to another is refused.
  await flag('1 默认组合为默认组合').click();
  await save.click();
  await dialog().getByText('不能删除默认组合!').waitFor();
  await main.keyboard.press('Escape');
  await flag('5 备用组合为默认组合').click();
  await save.click();
  // Only combination 5 is set by hand, and 1 must have lost the flag: [5], not [1, 5].
  await expect.poll(defaults).toEqual([5]);
});

test('an account is opened with what its own counter says, also when its number was changed last', async () => {
  await open(ACCOUNTS);
  await page(ACCOUNTS).getByRole('button', { name: '开户', exact: true }).click();
  const choose = async (field: string, option: RegExp) => {
    await dialog().getByLabel(field).click();
    await main.getByRole('option', { name: option }).click();
  };
  await choose('经纪商编号', /本部/);
  await choose('所属机构', /1001/);
  await choose('模板编号', /普通账户/);
  await dialog().getByLabel('外部资金账号').fill('6600001');
  await dialog().getByLabel('交易密码').fill('246810');
  // Going on to another field leaves the password, and with that the counter is asked about the
  // account.
  await dialog().getByLabel('备注').click();
  // three questions, one after the other
  await dialog().getByText('股东席位信息').waitFor();
  expect(await dialog().getByLabel('账号名称').inputValue()).toBe('远山一号');
  // a counter that doesn't know the next one leaves nothing of the client before
  await dialog().getByLabel('外部资金账号').fill('6600009');
  await main.waitForTimeout(1100);
  await dialog().getByRole('button', { name: '确定' }).click();
  await dialog().getByText('柜台没有资金账号6600009').waitFor();
  // The name of 6600001 must be gone, or it could be saved under a number it doesn't belong to.
  expect(await dialog().getByLabel('账号名称').inputValue()).toBe('');
  await dialog().getByLabel('外部资金账号').fill('6600002');
  await main.waitForTimeout(1100);
  await dialog().getByRole('button', { name: '确定' }).click();
  // The number was changed last, so the first press only fetches what the counter says and asks
  // for a check. The second press opens the account.
  await dialog().getByText('请核对后再次确认').waitFor();
  await expect.poll(() => dialog().getByLabel('账号名称').inputValue()).toBe('远山二号');
  await main.waitForTimeout(1100);
  await dialog().getByRole('button', { name: '确定' }).click();
  await expect.poll(() => dialog().count()).toBe(0);
  expect(practice.accountDesk.accounts.at(-1)).toMatchObject({ exfundacct: '6600002', fundacctname: '远山二号' });
});

test('who has a menu is told in words, not in codes', async () => {
  await open(ADMIN_PAGE.MENU_AUTHORITY);
  const table = page(ADMIN_PAGE.MENU_AUTHORITY);
  await table.getByText('交易员', { exact: true }).first().waitFor();
  // One header cell may hold several captions, so the text is joined and split at white space, and
  // empty pieces are dropped.
  const captions = (await table.locator('.TheadWrap .detail th').allInnerTexts()).join(' ').split(/\s+/);
  expect(captions.filter(Boolean)).toEqual(['用户标识', '用户代码', '用户名称', '用户状态', '用户类型']);
});

test('who takes the place of an approver approves instead of him, not beside him', async () => {
  const [standard] = practice.workflows.of(1001);
  // Two steps with one person each, so the second has a first choice and no substitute.
  const way = { ...standard!, flowtype: '1', mode: '1', nodes: [[100001], [100010]], heads: [0, 100010] };
  practice.changeWorkflow(way);
  await open(ADMIN_PAGE.WORKFLOWS);
  const flows = page(ADMIN_PAGE.WORKFLOWS);
  await flows.getByLabel('单元代码').click();
  await main.getByRole('option', { name: /^1001/ }).click();
  await press(main, 'Escape');
  await flows.getByRole('button', { name: '查询' }).click();
  await flows.getByText('默认工作流', { exact: true }).last().dblclick();
  expect(await dialog().getByLabel('第2节点（审批员）备选').inputValue()).toBe('');
  await dialog().getByLabel('第2节点（审批员）首选').click();
  await main.getByRole('option', { name: /温如玉/ }).click();
  await dialog().getByRole('button', { name: '保存' }).click();
  // 100011 stands in place of 100010. Had he been put beside him, the second step would read
  // [100010, 100011].
  await expect.poll(() => practice.workflows.of(1001)[0]!.nodes).toEqual([[100001], [100011]]);
  // The workflow is part of the shared practice, so the standard one is put back for whatever runs
  // next.
  practice.changeWorkflow(standard!);
});
