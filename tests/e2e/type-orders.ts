import type { Locator } from 'playwright-core';
import { main, placed } from './logged-in';
import { until } from './terminal';

// Orders of the page for single securities, typed as a trader does. Those of other pages are agreed to alike.

/** Agrees to an order as soon as that is possible, until the firm has it. */
export async function confirm(title = '下单确认', button = '确定'): Promise<void> {
  const before = placed().length;
  const yes = main.getByRole('dialog', { name: title }).getByRole('button', { name: button });
  await until('the trial', () => yes.isEnabled());
  await main.keyboard.press('Enter');
  await until('the instruction', () => placed().length > before);
}

export const submit = () => main.locator('.order-form button[type=submit]');

/** Also where an earlier try has left it otherwise. */
export async function tick(account: string, isWanted = true): Promise<void> {
  await main.getByLabel('搜索账户').fill(account);
  const row = main.locator('.accounts-panel .GridRow');
  await until('the account', async () => (await row.count()) === 1 && (await row.innerText()).includes(account));
  const isTicked = !(await row.locator('.check_box .uncheck').count());
  if (isTicked !== isWanted) await row.locator('.check_box').click();
}

/** From the code to the last Enter of the confirmation. The price is so far from the market's that it is matched at once. */
export async function order(stkcode: string, quantity: string, better: number): Promise<void> {
  await until('the form to be free', async () => !(await submit().innerText()).includes('处理中'));
  await main.getByLabel('证券代码').focus();
  await main.keyboard.press('ControlOrMeta+A');
  await main.keyboard.type(stkcode);
  const price = main.getByLabel('委托价格');
  const enter = (what: string, field: Locator) =>
    until(what, async () => {
      if (await field.evaluate((input) => input === document.activeElement)) return true;
      await main.keyboard.press('Enter');
      return false;
    });
  await enter('the price', price);
  await until('a quote', async () => Number(await price.inputValue()) > 0);
  await main.keyboard.type((Number(await price.inputValue()) * better).toFixed(2));
  await enter('the quantity', main.locator('[data-field=num] input'));
  await main.keyboard.type(quantity);
  await main.keyboard.press('Enter');
  await confirm();
}
