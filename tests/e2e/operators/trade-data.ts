/*
 * Drives the back-office pages in one logged-in window and compares what they show with the
 * records of the practice back end. The tests find a list by its region and a form by its dialog,
 * act as an operator would, and then read the outcome from practice, where fields the screen
 * doesn't show can be checked too. Window, login and records are shared, so what one test leaves
 * behind is there for the next. The first two tests open no page themselves: they need the request
 * page that prepare has opened.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { PB_TradeRight, PriceMode } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { accountRight } from '../account-right';
import { logInFirst, main, practice } from '../logged-in';
import { until } from '../terminal';

// What the back office asks of traders, from its form to their instructions and back.

const TRADE_DATA = 67010000;
const TASKS = 67070000;
const BILLS = 67040000;
const SHARES = 67020000;
const REPORT = 67030000;
/**
 * Scoped by data-menu, so that a 修改 or 编辑 button of another page can't match. Without an argument
 * it is the request page, and part and rowOf look nowhere else.
 */
const page = (menuid = TRADE_DATA) => main.locator(`[data-menu="${menuid}"]`);
const open = (menuid: number) =>
  main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${menuid}))`);
const part = (name: string) => page().getByRole('region', { name });
const dialog = (name: string) => main.getByRole('dialog', { name });
/**
 * hasText matches any part of the row's text, so the name must not occur in another row of the
 * same list.
 */
const rowOf = (list: string, name: string) => part(list).getByRole('row').filter({ hasText: name });
/**
 * A button's name matches in part as well, so several may answer. Playwright won't click a locator
 * with more than one match, hence last().
 */
const press = (name: string, button = '确定') => dialog(name).getByRole('button', { name: button }).last().click();

logInFirst(80012, {
  ...{ projects: 60, isBackOffice: true },
  // Navigates again at each attempt, as isVisible answers at once without waiting. The tests begin
  // only when the list has its data, not just its frame.
  prepare: () =>
    until('the requests', async () => {
      await open(TRADE_DATA);
      return part('交易请求').getByText('加仓').first().isVisible();
    }),
});
// A fault stays in practice beyond the test that added it and could strike a request of the next
// one.
beforeEach(() => practice.faults.clear());

/**
 * Asks the exchange anew at each call, so a later call sees a changed status. Only account 1001 is
 * read, the one the option picked for 普通一号 has to lead to.
 */
const intentions = () => practice.exchange.records(new Set([1001]), ['advice']).map(({ row }) => row);

test('an intention reaches its trader, follows his instructions, and ends when it is stopped', async () => {
  await part('交易请求').getByRole('button', { name: '新增请求' }).click();
  const request = dialog('交易请求录入');
  await request.getByLabel('请求名称').fill('建仓计划');
  await request.getByLabel('产品/账户').fill('普通一号');
  // The options are looked for in the whole window, not within the dialog.
  await main.getByRole('option').first().click();
  await request.getByLabel('证券代码').fill('600001');
  await request.getByLabel('方向').fill('买入');
  await main.getByRole('option', { name: '买入', exact: true }).click();
  await request.getByLabel('请求数量').fill('5000');
  await press('交易请求录入');
  // The intention is made under the request that is selected. That is where its form gets the
  // account from, which the test reads there without having typed it.
  await rowOf('交易请求', '建仓计划').click();

  await part('交易意向').getByRole('button', { name: '新增意向' }).click();
  const form = dialog('交易意向录入');
  expect(await form.getByLabel('产品/账户').inputValue()).toContain('普通一号');
  await form.getByLabel('意向名称').fill('首批');
  await form.getByLabel('意向数量').fill('3000');
  // what was refused is still there
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.ADD_AGENT_TRADE, text: '后台忙' });
  await press('交易意向录入');
  await form.getByText('后台忙').waitFor();
  expect(await form.getByLabel('意向名称').inputValue()).toBe('首批');
  // A second press within a second counts as the first one again, so the wait goes just beyond
  // that.
  await main.waitForTimeout(1100);
  await press('交易意向录入');
  await rowOf('交易意向', '首批').waitFor();
  const told = intentions().filter(({ advicename }) => advicename === '首批');
  // The array must agree in length as well, so the refused attempt can't have left a second
  // record. Code and direction were never typed for the intention; they have to come from the
  // request.
  expect(told).toMatchObject([
    { stkcode: '600001', bsflag: '0B', adviceqty: 3000, deadline: 0, directopername: '高明月' },
  ]);

  // The number ties the trader's instruction to the intention: it goes along in more when the line
  // is placed.
  const advicesno = Number(told[0]!['advicesno']);
  const { close } = practice.exchange.security({ market: '1', stkcode: '600001' });
  // The quantity is all of the intention's 3000, which makes 100%. Measured against the request's
  // 5000 it would be 60%.
  const terms = { bsflag: '0B', pricemode: PriceMode.LIMIT_PRICE, price: close * 1.05, qty: 3000, amount: 0 };
  const line = { ...terms, projectid: 1001, market: '1', stkcode: '600001', more: { advicesno } };
  expect(practice.exchange.place([line], { uid: 100001, name: '周明远' })[0]!.errmsg).toBe('');
  // the list asks by itself
  await rowOf('交易意向', '首批').getByText('100%').waitFor();

  // There is an instruction under the intention by now, so deleting must be refused, and the
  // refusal confirmed away before the row can be used again.
  await rowOf('交易意向', '首批').getByRole('button', { name: '删除' }).click();
  await dialog('删除').getByText('交易意向下存在交易指令明细，不允许进行删除').waitFor();
  await press('删除', '确认');
  await rowOf('交易意向', '首批').getByRole('button', { name: '查看' }).click();
  await dialog('意向交易明细').getByText('600001').waitFor();
  await press('意向交易明细', '关闭');

  await rowOf('交易请求', '建仓计划').getByRole('button', { name: '停止' }).click();
  await press('交易请求停止');
  await dialog('交易请求停止').getByText('请求及关联意向已停止，可手工撤销关联的指令').waitFor();
  await main.keyboard.press('Escape');
  // Only the request was stopped, yet the record of the intention under it must have changed. It
  // is found by its number.
  expect(intentions().find((row) => row['advicesno'] === advicesno)).toMatchObject({ advicestatus: '8' });
});

test('who may no longer make requests for an account, or may again, is offered just that without a new login', async () => {
  // A locator is looked up afresh at each use, so this one serves for the button before, while and
  // after it is gone.
  const changes = rowOf('交易请求', '机构柜台').first().getByRole('button', { name: '修改' });
  await changes.waitFor();
  const right = accountRight(80012, 1060);
  // Runs even if an expectation fails, so that account 1060 doesn't stay limited for the tests
  // that follow.
  onTestFinished(() => void right.give());
  const tables = `import('@ob/renderer').then(({ agCacheStore }) => agCacheStore.getCacheConfigData(['@asset'], true))`;
  expect(right.limit(PB_TradeRight.intention_order)).toBe('');
  await main.evaluate(`${tables}.then(() => {})`);
  await changes.waitFor({ state: 'detached' });
  expect(right.give()).toBe('');
  await main.evaluate(`${tables}.then(() => {})`);
  await changes.waitFor();
});

test('a task is planned, keeps what nobody has changed, and follows the orders of its accounts', async () => {
  await open(TASKS);
  const task = (text: string) =>
    page(TASKS).getByRole('region', { name: '交易任务' }).getByRole('row').filter({ hasText: text });
  await task('7001').dblclick();
  const before = practice.tradeTasks.tasks[0]!;
  await press('修改交易任务');
  await until('the answer', async () => !(await dialog('修改交易任务').isVisible()));
  const { by, changedAt } = practice.tradeTasks.tasks[0]!;
  // Only by and changedAt are taken from the new record. Everything else is compared with the old
  // one, so a field that saving the form loses or alters shows up here.
  expect(practice.tradeTasks.tasks[0]).toEqual({ ...before, by, changedAt });
  expect(by).toBe(80012);

  await page(TASKS).getByRole('button', { name: '新增交易任务' }).click();
  const form = dialog('新增交易任务');
  await form.getByLabel('所属机构').fill('1001');
  await main.getByRole('option', { name: /1001/ }).first().click();
  await form.getByLabel('资金账号').fill('8810010001');
  await main
    .getByRole('option', { name: /8810010001/ })
    .first()
    .click();
  await form.getByLabel('标的代码').fill('600002');
  await form.getByLabel('交易方向').fill('买入');
  await main.getByRole('option', { name: '买入' }).click();
  await form.getByLabel('交易方式').fill('竞价+大宗');
  await main.getByRole('option', { name: '竞价+大宗' }).click();
  await form.getByLabel('竞价数量').fill('3000');
  await form.getByLabel('大宗数量').fill('1000');
  // The form adds the two parts itself, 3000 + 1000, and shows the sum with a separator. It may
  // take a moment, hence the poll.
  await expect.poll(() => form.getByLabel('总任务数量').inputValue()).toBe('4,000');
  // The day of the exchange, which need not be the day of the machine.
  const today = String(practice.exchange.moment().date);
  await form.getByLabel('开始日期').fill(today);
  await form.getByLabel('结束日期').fill(today);
  await press('新增交易任务');
  await task('600002').waitFor();
  const planned = practice.tradeTasks.tasks.at(-1)!;
  expect(planned).toMatchObject({ orgids: ['1001'], projectids: [1001], side: 'buy', type: '3', qty: 4000 });

  // what it has come to is what its accounts have traded
  const { close } = practice.exchange.security({ market: '1', stkcode: '600002' });
  // more is empty, so the order names no task. Its 600 can reach the task only through what both
  // have in common, such as account 1001 and security 600002.
  const order = { bsflag: '0B', pricemode: PriceMode.LIMIT_PRICE, price: close * 1.05, qty: 600, amount: 0, more: {} };
  practice.exchange.place([{ ...order, projectid: 1001, market: '1', stkcode: '600002' }], {
    uid: 100001,
    name: '周明远',
  });
  const asked = {
    query_type: 2,
    sub_type: 1,
    tasksno: planned.sno,
    begin_date: Number(today),
    end_date: Number(today),
  };
  const progress = `import('@ob/renderer').then(({ api }) => api.callLBMAsync(${PB_LBM.CMBL_ORGCSP}, ${JSON.stringify(asked)}))`;
  // While there is no row yet, data[0]?.matchqty is undefined and Number makes it NaN, which is
  // never 600, so the asking goes on.
  await until('its progress', async () => {
    const { data } = (await main.evaluate(progress)) as { data: { matchqty: number }[] };
    return Number(data[0]?.matchqty) === 600;
  });

  await task('600002').click();
  const plan = page(TASKS).getByRole('region', { name: '交易计划' });
  await plan.getByRole('button', { name: '编辑' }).click();
  // One above the task's 4000 must be refused, while exactly 4000 is accepted further down. The
  // field is labelled with the first six digits of the date, its year and month.
  await plan.getByLabel(today.slice(0, 6)).fill('4001');
  await plan.getByRole('button', { name: '保存' }).click();
  await plan.getByText('计划数量合计不能超过任务数量4,000').waitFor();
  await plan.getByLabel(today.slice(0, 6)).fill('4000');
  await plan.getByRole('button', { name: '保存' }).click();
  // The button is back once editing has ended, and only then is the saved plan read.
  await plan.getByRole('button', { name: '编辑' }).waitFor();
  expect(practice.tradeTasks.planned(planned.sno)).toMatchObject([{ groupname: today.slice(0, 6), planqty: 4000 }]);
});

test('a task for an option has its limit in the steps of options', async () => {
  await open(TASKS);
  await page(TASKS).getByRole('button', { name: '新增交易任务' }).click();
  const form = dialog('新增交易任务');
  // The code goes in before the limit, as the security decides how fine the limit may be. With two
  // decimals 0.0523 would turn into 0.05.
  await form.getByLabel('标的代码').fill('10006001');
  await form.getByLabel('限价').fill('0.0523');
  expect(await form.getByLabel('限价').inputValue()).toBe('0.0523');
  await main.keyboard.press('Escape');
});

test('a bill that is saved untouched stays as it was, but for who changed it and when', async () => {
  // The test needs two bills at least, standing in the list in the same order as in the records,
  // since the buttons are taken by position.
  const [first, second] = practice.tradeBills.all() as [Bill, Bill];
  await open(BILLS);
  const edits = page(BILLS).getByRole('button', { name: '修改' });
  await edits.nth(0).click();
  const form = main.getByRole('dialog');
  await form.getByLabel('成交金额').waitFor();
  await form.getByRole('button', { name: '确定' }).click();
  await main.getByText('票据修改成功').waitFor();
  const saved = practice.tradeBills.get(first.tradesno)!;
  // The time of the change can't be foreseen, so it is taken from the saved bill itself. All other
  // fields must equal the old ones, and the operator must be the one logged in.
  expect(saved).toEqual({ ...first, modifyoperid: 80012, modifytime: saved['modifytime'] });

  // what a colleague has corrected since the list was told stays
  practice.tradeBills.correct({ ...second, remark: '已核对' }, 80013);
  await edits.nth(1).click();
  await form.getByLabel('成交金额').fill('1234.5');
  await form.getByRole('button', { name: '确定' }).click();
  // The record is polled instead of the message, which might still be standing there from the
  // first bill.
  await until('the change', () => practice.tradeBills.get(second.tradesno)!['matchamt'] === 1234.5);
  expect(practice.tradeBills.get(second.tradesno)).toMatchObject({ remark: '已核对' });
});
type Bill = { tradesno: number };

test('a product keeps what it owns elsewhere, and who may not change it can not', async () => {
  await open(SHARES);
  const edits = page(SHARES).getByRole('button', { name: '编辑' });
  await edits.first().waitFor();
  const product = page(SHARES).getByRole('row').filter({ hasText: '501' });
  await product.getByRole('button', { name: '编辑' }).click();
  const form = dialog('编辑产品份额');
  await form.getByLabel('总份额').fill('');
  await form.getByRole('button', { name: '确定' }).click();
  await form.getByText('请输入产品总份额').waitFor();
  await form.getByLabel('总份额').fill('1234.5');
  // Unlike the total, which may not be empty, this value may be negative and has to arrive with
  // its sign.
  await form.getByLabel('系统外净资产').fill('-3.5');
  // The refused press was on the same button, so the next one keeps its distance from it.
  await main.waitForTimeout(1100);
  await form.getByRole('button', { name: '确定' }).click();
  await product.getByText('1,234.5').waitFor();
  expect(practice.productShares.get(501)).toEqual({ fundshare: 1234.5, extfundvalue: -3.5 });
});

test('the report tells past instructions page by page, and nothing of the question before', async () => {
  await open(REPORT);
  await page(REPORT).getByRole('button', { name: '查询' }).click();
  // Without exact, 2 would match 12 or 20 as well.
  await page(REPORT).getByRole('navigation', { name: '分页' }).getByRole('button', { name: '2', exact: true }).click();
  await expect.poll(() => page(REPORT).locator('[aria-current="page"]').innerText()).toBe('2');
  // a question that can't be asked brings no other page
  const begin = page(REPORT).getByLabel('起始日期');
  const month = await begin.inputValue();
  await begin.fill(String(practice.exchange.moment().date));
  await page(REPORT).getByRole('navigation', { name: '分页' }).getByRole('button', { name: '3', exact: true }).click();
  // Waited for first, because page 2 was marked before the click already and the poll below would
  // pass before the click had any effect.
  await page(REPORT).getByText('起始日期大于结束日期，请检查').waitFor();
  await expect.poll(() => page(REPORT).locator('[aria-current="page"]').innerText()).toBe('2');
  // Puts back the date the form came with, so that the next question can be asked again.
  await begin.fill(month);
  await page(REPORT).getByLabel('证券代码').fill('510010');
  await page(REPORT).getByRole('button', { name: '查询' }).click();
  await expect.poll(() => page(REPORT).locator('[aria-current="page"]').innerText()).toBe('1');
  // the list draws its rows a moment after the page is marked
  await page(REPORT).locator('.GridRow').first().waitFor();
  const codes = await page(REPORT).locator('.GridRow').allInnerTexts();
  // every is true for an empty list too; the wait for a first row above is what gives this check
  // its meaning.
  expect(codes.every((text) => text.includes('510010'))).toBe(true);
});
