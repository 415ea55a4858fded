// Orders in shares from other pages than that of instructions: most have its form, and come to it in a way of their own.
import { send } from './actions.mjs';
import { choose, nameOf } from './forms.mjs';
import { confirm, fillAndSend, leaveTo, openList, openMenu, orderForm, pause, tick, until } from './hand.mjs';

/** F12 opens the same form from anywhere: the code first, and then its accounts. */
export async function orderAnywhere(page, typed, press) {
  const { account, code, business } = typed;
  const shown = page.locator('.quick-trade-page:visible');
  if (!(await shown.count())) {
    await openMenu(page, business.menu);
    await page.keyboard.press('F12');
    await shown.waitFor({ timeout: 15_000 });
  }
  await shown.locator('header').getByLabel('证券代码').fill(code);
  const { form, field, isBusy } = orderForm(page);
  await until('its form', async () => (await field('stock').inputValue({ timeout: 15_000 })).includes(code));
  await until('the form to be free', async () => !(await isBusy()), 60_000);
  await tick(shown, account);
  await form().locator('[data-field=opType]').getByText(business.side, { exact: true }).click({ timeout: 15_000 });
  return fillAndSend(page, typed, press);
}

/** A key fills in side, price and quantity as its user has set them, and sends. */
export async function orderByQuickKey(page, { business, account, code, qty }, press) {
  await openMenu(page, business.menu);
  const tabs = page.locator('.order-tabs:visible, .order-page:visible');
  await tabs.getByText(business.open[0], { exact: true }).first().click({ timeout: 15_000 });
  const { form, field, isBusy } = orderForm(page);
  await until('the form to be free', async () => !(await isBusy()), 60_000);
  await tick(page.locator('.order-page:visible').first(), account);
  await form().getByRole('button', { name: '键盘设置' }).click();
  const settings = page.getByRole('dialog', { name: '键盘设置' });
  await settings.getByLabel('买入1数量', { exact: true }).fill(String(qty));
  await settings.getByRole('button', { name: '确定' }).click();
  await settings.waitFor({ state: 'detached', timeout: 15_000 });
  await field('stock').fill(code);
  await field('stock').press('Enter');
  await until('a price', async () => Number((await field('price').inputValue()).replaceAll(',', '')));
  await leaveTo(page, form);
  await page.keyboard.press('Control+1');
  return confirm(page, { form, isBusy }, press);
}

/** The page for one account, which is chosen there first. */
export async function orderSimply(page, typed, press) {
  const { business, account, accounts, code, projectid } = typed;
  await openMenu(page, business.menu);
  const shown = page.locator('.simple-trade[aria-busy=false]:visible');
  await shown.waitFor({ timeout: 15_000 });
  const { form, field, isBusy } = orderForm(page);
  await until('the form to be free', async () => !(await isBusy()), 60_000);
  const { side, open: [panels] = [] } = business;
  const ways = shown.getByRole('radiogroup', { name: '交易方式' });
  await ways.getByText(panels ?? side, { exact: true }).click({ timeout: 15_000 });
  // of several forms each has its own side
  if (panels) await form().locator('[data-field=opType]').getByText(side, { exact: true }).click({ timeout: 15_000 });
  await choose(page, shown.getByLabel(/^交易账户/), nameOf(accounts, projectid), account);
  await field('stock').fill(code);
  return fillAndSend(page, typed, press);
}

/** Some of what an account holds, from the list of it. */
export async function reduceHolding(page, { business, accounts, projectid, code, qty }, press) {
  await openMenu(page, business.menu);
  await openList(page, '今日记录', '持仓');
  await openList(page, '持仓', '总仓');
  await page.locator('input[placeholder="代码/名称/拼音"]:visible').last().fill(code);
  const rows = page.locator('.list-tab:visible .GridRow:not(.isGroup)');
  await until('its holdings alone', async () => {
    const texts = await rows.allInnerTexts();
    return texts.length && texts.every((text) => text.includes(code));
  });
  for (const ticked of await rows.and(page.locator('.checked')).all()) await ticked.locator('.check_box').click();
  await rows
    .filter({ hasText: nameOf(accounts, projectid) })
    .locator('.check_box')
    .click({ timeout: 15_000 });
  await page.getByRole('button', { name: /^减仓/ }).click();
  const question = page.getByRole('dialog', { name: '减仓确认' });
  await question.getByLabel('数量').fill(String(qty));
  // what was typed is tried once the field is left
  await question.getByLabel('数量').blur();
  const yes = question.getByRole('button', { name: /^减仓/ });
  await until('what can be pressed', () => yes.isEnabled());
  const run = () => {
    press(`${code} ${qty}`);
    return yes.click({ timeout: 5000 });
  };
  return { ...(await send(page, '减仓：', run)), asked: [] };
}

/** Some of what a manager wants done. */
export async function followManager(page, typed, press) {
  const { business, accounts, code, projectid } = typed;
  await openMenu(page, business.menu);
  const inbox = page.getByLabel('交易意向INBOX');
  await inbox.getByPlaceholder('代码/名称/拼音').fill(code);
  const { fundname, projectname } = accounts.get(projectid).project;
  const own = inbox.locator('.GridRow').filter({ hasText: fundname }).filter({ hasText: projectname });
  const row = own.filter({ hasText: code }).first();
  await row.waitFor({ timeout: 15_000 });
  // one that has just come there is left alone
  await pause(600);
  await row.dblclick({ timeout: 15_000 });
  const panel = page.getByLabel('意向执行');
  await until('the intention', async () => {
    const text = await panel.innerText();
    return text.includes(code) && text.includes(`${fundname}/${projectname}`);
  });
  const { isBusy } = orderForm(page);
  await until('the form to be free', async () => !(await isBusy()), 60_000);
  return fillAndSend(page, typed, press);
}
