// What two sides agree on is declared: a form for one account, with a price that is typed and what was agreed on.
import { confirm, openMenu, pause, until } from './hand.mjs';

/** `business`: { menu, tab, form, side?, fields? }; `fields` are typed as they stand, `number` into the last of them. */
export async function declare(page, { business, account, code, qty, price, number }, press) {
  const { menu, tab, form: name, side, fields = {}, numbered, last = name } = business;
  await openMenu(page, menu);
  if (tab) await page.locator('.order-tabs:visible').getByText(tab, { exact: true }).click({ timeout: 15_000 });
  const panel = page.locator('.order-panel:visible', { has: page.locator('.declared') }).first();
  await panel.waitFor({ timeout: 15_000 });
  // what the exchange wants to be read
  for (const tip = page.locator('dialog[open]'); await tip.count(); await pause(200))
    await page.keyboard.press('Escape');
  await panel.getByText(name, { exact: true }).first().click({ timeout: 15_000 });
  const form = () => panel.locator('.order-form').first();
  const isBusy = async () => (await form().innerText()).includes('处理中');
  await until('the form to be free', async () => !(await isBusy()), 60_000);
  const field = (name) => form().locator(`[data-field=${name}] input`).first();
  if (side) await form().locator('[data-field=opType]').getByText(side, { exact: true }).click({ timeout: 15_000 });
  await field('projectid').fill(account);
  await field('projectid').press('Enter');
  await field('stock').fill(code);
  await form().locator('[data-field=stock] .name').waitFor({ timeout: 15_000 });
  if (price) await field('price').fill(String(price));
  const typed = { num: qty, ...fields, ...(numbered && { [numbered]: number }) };
  for (const [name, value] of Object.entries(typed)) await field(name).fill(String(value));
  const send = async () => {
    await form().locator('button[type=submit]').click();
    return confirm(page, { form, isBusy, last }, press);
  };
  const answer = await send();
  // nobody settles on a holiday, and with another day he means it once more
  return answer.said === 'kept' && answer.asked.includes('请选择交易日') ? send() : answer;
}

/** Products over the counter: bought for an amount, given back by shares. */
export async function tradeProduct(page, { business, account, code, qty }, press) {
  await openMenu(page, business.menu);
  const form = () => page.getByRole('region', { name: '场外基金' }).first();
  const field = (name) => form().locator(`[data-field=${name}] input`).first();
  const isBusy = async () => (await form().locator('[aria-busy=true]').count()) > 0;
  await until('the form to be free', async () => !(await isBusy()), 60_000);
  await form().getByText(business.side, { exact: true }).first().click({ timeout: 15_000 });
  for (const [name, value] of [
    ['stock', code],
    ['projectid', account],
  ]) {
    await field(name).fill(value);
    await field(name).press('Enter');
  }
  await field('num').fill(String(qty));
  await field('num').press('Enter');
  return confirm(page, { form, isBusy, last: `场外基金${business.side}`, told: '场外基金：' }, press);
}

/** What becomes of an agreement that is due: it is paid back, or renewed for some days more. */
export async function operate(page, { business, code, accounts, projectid }, press) {
  const { menu, tab, last, fields = {} } = business;
  await openMenu(page, menu);
  await page.locator('.order-tabs:visible').getByText(tab, { exact: true }).click({ timeout: 15_000 });
  const lists = page.locator('section[aria-label=未结算协议]:visible');
  await lists.waitFor({ timeout: 15_000 });
  // what the exchange wants to be read
  for (const tip = page.locator('dialog[open]'); await tip.count(); await pause(200))
    await page.keyboard.press('Escape');
  await lists.getByText('到期协议').first().click({ timeout: 15_000 });
  const rows = lists.locator('.GridRow').filter({ visible: true });
  const { fundname } = accounts.get(projectid).project;
  for (const ticked of await rows.and(page.locator('.checked')).all()) await ticked.locator('.check_box').click();
  await rows.filter({ hasText: code }).filter({ hasText: fundname }).locator('.check_box').click({ timeout: 15_000 });
  await lists.getByRole('button', { name: last, exact: true }).click();
  const form = () => page.getByRole('dialog', { name: last });
  for (const [label, value] of Object.entries(fields)) await form().getByLabel(label, { exact: true }).fill(value);
  return confirm(page, { form, isBusy: async () => false, last, told: last }, press);
}
