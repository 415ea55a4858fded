/*
 * Orders funds on the 基金指令 page and compares the outcome with the instructions, signed agreements
 * and holdings on the practice side. `prepare` opens the page and ticks the account 8810010001,
 * from which the tests start; the one that swaps accounts puts the tick back at its end. An order
 * goes through `fill`, then `send`, then the dialog that `confirm` agrees to. The order of the
 * tests matters: the first expects no instruction but its own, while later ones measure from what
 * they find.
 */
import { expect, it } from 'vitest';
import { logInFirst, main, placed, practice } from '../logged-in';
import { until } from '../terminal';
import { confirm } from '../type-orders';

// Funds as a trader orders them, held against the books of the exchange.

const [ACCOUNT, ETF, SHARE, REIT] = [1001, '510217', '600207', '508000'];

logInFirst(100001, {
  projects: 60,
  quotesEvery: 200,
  async prepare() {
    await main
      .getByRole('tab', { name: '基金指令' })
      .or(main.getByText('基金指令', { exact: true }))
      .first()
      .click();
    await tick('8810010001');
  },
});

const page = () => main.locator('.order-page:visible');
const quantity = () => page().locator('[data-field=num] input');
const send = () => page().locator('.order-form button[type=submit]');
const dialog = (name = '下单确认') => main.getByRole('dialog', { name });
/**
 * Adds up all entries of a code, without those that have a `schemeid`. A code that is not held
 * gives 0.
 */
const held = (stkcode: string) =>
  [...practice.exchange.accounts.get(ACCOUNT)!.holdings.values()]
    .filter((holding) => holding.stkcode === stkcode && !holding.schemeid)
    .reduce((sum, { stkholdqty }) => sum + stkholdqty, 0);

/**
 * Leads to the wanted state from either one, so it can be called twice. The search has to come
 * down to the one row with this number first, or the box of another account would be clicked.
 */
async function tick(account: string, isWanted = true): Promise<void> {
  await page().getByLabel('搜索账户').fill(account);
  const row = page().locator('.accounts-panel .GridRow');
  await until('the account', async () => (await row.count()) === 1 && (await row.innerText()).includes(account));
  // `.uncheck` marks an empty box, so a count of 0 means ticked.
  const isTicked = !(await row.locator('.check_box .uncheck').count());
  if (isTicked !== isWanted) await row.locator('.check_box').click();
}

/**
 * An earlier order may still be under way, and the form is left alone until 处理中 is gone. Orders
 * for creation and redemption pass `isPriced` as false, and then no price is waited for.
 */
async function fill(stkcode: string, num: string, isPriced = true): Promise<void> {
  await until('the form to be free', async () => !(await send().innerText()).includes('处理中'));
  await page().getByLabel('证券代码').fill(stkcode);
  const price = page().getByLabel('委托价格');
  if (isPriced) await until('a price', async () => Number(await price.inputValue()) > 0);
  await quantity().fill(num);
}

it('who buys a REIT signs for it first, and a key that is held down or pressed too often neither signs nor sends', async () => {
  await fill(REIT, '1000');
  const risk = dialog('REITS基金风险提示');
  // the key stays down while the text comes
  for (let times = 0; times < 12; times++) await main.keyboard.down('Enter');
  // The text comes either in the dialog itself or in a frame inside it.
  await risk.getByText('508000').or(risk.locator('iframe')).first().waitFor();
  // Still the same long press, as no `up` has come since the form. Now that the text is there, it
  // must not count as a signature.
  for (let times = 0; times < 12; times++) await main.keyboard.down('Enter');
  await main.keyboard.up('Enter');
  expect([practice.agreements.length, placed().length]).toEqual([0, 0]);
  await main.keyboard.press('Escape');
  // Escape at the risk text gives up the whole order, so the form has to become free again with
  // nothing sent.
  const end = () => until('the end of the order', async () => !(await send().innerText()).includes('处理中'));
  await end();
  expect(placed()).toEqual([]);

  // an Enter right after a dialog has gone is left alone
  await main.waitForTimeout(600);
  await quantity().press('Enter');
  await risk.locator('iframe').waitFor();
  // A fresh press this time, but only 150 ms after the text has come: too soon to sign, so the
  // dialog stays and no agreement is added.
  await main.waitForTimeout(150);
  await main.keyboard.press('Enter');
  await main.waitForTimeout(150);
  expect([practice.agreements.length, await risk.count()]).toEqual([0, 1]);
  await main.keyboard.press('Escape');
  await end();

  await send().click();
  await risk.getByRole('button', { name: '我已知悉风险' }).click();
  await dialog().waitFor();
  // The agreement is there before the order itself is confirmed, and it names the fund.
  expect(practice.agreements).toMatchObject([{ signer: '100001', reserve: expect.stringContaining(REIT) }]);
  await confirm();
  expect(placed()).toMatchObject([{ stkcode: REIT, bsflag: '0B', instrqty: 1000 }]);
});

it('an account leaves its orders to no algorithm that it may not use', async () => {
  const before = placed().length;
  await tick('8810010001', false);
  await tick('8810220001');
  // collateral: a credit account buys nothing else
  await fill('510220', '1000');
  await page().getByLabel('算法', { exact: true }).fill('KF VWAP');
  // it ends before midnight
  for (const key of ['Enter', 'Tab', 'Tab', 'Tab', 'Tab', 'Tab']) await main.keyboard.press(key);
  await main.keyboard.type('235959');
  await send().click();
  await until('the refusal', async () =>
    (await page().locator('.tm-form-message').innerText()).includes('请联系客户经理进行申请'),
  );
  // The algorithm and the ticks are put back, as the next test uses the same form.
  await page().getByLabel('算法', { exact: true }).fill('不使用');
  await main.keyboard.press('Enter');
  expect(placed()).toHaveLength(before);
  await tick('8810220001', false);
  await tick('8810010001');
});

it('an ETF is made from its basket and taken apart again', async () => {
  await page()
    .getByRole('tab', { name: '申赎' })
    .or(page().getByText('申赎', { exact: true }))
    .first()
    .click();
  // Taken before anything is sent, as both the new shares and the way back are measured against
  // them.
  const [fund, share] = [held(ETF), held(SHARE)];
  // 150,000 is not a whole multiple of the unit of 100,000 and has to be refused; 100,000 then
  // goes through.
  await fill(ETF, '150000', false);
  await send().click();
  await until('the refusal', async () => (await page().innerText()).includes('最小申赎单位100,000份的整数倍'));
  await quantity().fill('100000');
  await send().click();
  await dialog().waitFor();
  await confirm();
  await until('the new shares', () => held(ETF) === fund + 100_000);
  // The basket is paid in shares, this one among them. Redeeming the same 100,000 has to bring
  // both holdings back to exactly where they began.
  expect(held(SHARE)).toBeLessThan(share);
  await page().getByText('赎回', { exact: true }).first().click();
  await fill(ETF, '100000', false);
  await send().click();
  await dialog().waitFor();
  await confirm();
  await until('the old ones', () => held(ETF) === fund && held(SHARE) === share);
});

it('a look at one tab leaves the filters of the others as they are', async () => {
  const line = {
    projectid: ACCOUNT,
    market: '1',
    bsflag: '0B',
    qty: 100,
    amount: 0,
    price: 0,
    pricemode: '1',
    more: {},
  };
  // Both codes, 508000 and 510217, fit the pattern of `codes` below. The unfiltered list so gives
  // a set of two and the filtered one a set of one, however many rows a code has.
  practice.exchange.place(
    [REIT, ETF].map((stkcode) => ({ ...line, stkcode })),
    { uid: 100001, name: '周明远' },
  );
  const open = (tab: string) =>
    page().getByRole('radiogroup', { name: '今日记录' }).getByText(tab, { exact: true }).click();
  const codes = async () => {
    const rows = await page().locator('.list-tab:visible [role=row]').allInnerTexts();
    return new Set(rows.flatMap((text) => /\b5\d{5}\b/.exec(text) ?? []));
  };
  await open('委托');
  await until('the orders', async () => (await codes()).size > 1);
  // The filter is typed only after this trip to another tab and back, which shows that it still
  // works on the list that was left.
  await open('指令预览');
  await open('委托');
  await page().locator('.list-toolbar').getByPlaceholder('代码/名称/拼音').fill(REIT);
  await until('the filtered list', async () => (await codes()).size === 1);
});
