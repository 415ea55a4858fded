/*
 * Trades bonds for one account through the terminal's order page and compares the result with the
 * books of the practice exchange. Both tests share one login and one set of books. In each, order
 * fills in a tab, send confirms it and waits until the exchange holds one instruction more, and
 * the newest entry of placed is then compared. The steps of the second test need their order: 500
 * bonds are pledged, money is borrowed on the pledge, and 100 of the 500 are taken back.
 */
import { expect, it } from 'vitest';
import { logInFirst, main, practice } from './logged-in';
import { until } from './terminal';

// A bond is bought, pledged, borrowed on and taken back, as the firm's books have it.

const [ACCOUNT, HELD, REPO] = [1001, '175208', '204001'];

logInFirst(100001, {
  quotesEvery: 200,
  projects: 60,
  async prepare() {
    await main.getByText('固收指令', { exact: true }).first().click();
    await page().getByLabel('搜索账户').fill('8810010001');
    const row = page().locator('.accounts-panel .GridRow');
    await until('the account', async () => (await row.count()) === 1);
    await row.locator('.check_box').click();
  },
});

const page = () => main.locator('.order-page:visible');
const quantity = () => page().locator('[data-field=num] input');
const dialog = (name = '下单确认') => main.getByRole('dialog', { name });
const placed = () => [...practice.exchange.instrs.values()];
/**
 * A holding that carries a schemeid is passed over, even with the same code. Without a match the
 * result is undefined, and reading a quantity from it throws.
 */
const holdingOf = (code: string) =>
  [...practice.exchange.accounts.get(ACCOUNT)!.holdings.values()].find(
    ({ stkcode, schemeid }) => stkcode === code && !schemeid,
  )!;
const pledged = () => holdingOf(HELD).impawn_qty;

async function order(tab: string, stkcode: string, typed: string, isPriced = true): Promise<void> {
  await main.locator('.order-tabs').getByText(tab, { exact: true }).click();
  await page().locator('[data-field=stock] input').fill(stkcode);
  const price = page().locator('[data-field=price] input');
  // The price arrives some time after the code. An empty field counts as 0, so the wait goes on
  // until a real price stands there.
  if (isPriced) await until('a price', async () => Number(await price.inputValue()) > 0);
  await quantity().fill(typed);
}

async function send(): Promise<void> {
  // Counted before Enter, since an instruction that arrived before the count would leave the last
  // wait without an end.
  const before = placed().length;
  await quantity().press('Enter');
  await until('the trial', () => dialog().getByRole('button', { name: '确定' }).isEnabled());
  await main.keyboard.press('Enter');
  await until('the instruction', () => placed().length > before);
}

it('a face value is typed, and bonds go out', async () => {
  await order('债券买卖', '019501', '');
  await page().getByRole('button', { name: '张' }).click();
  await quantity().fill('100000');
  await send();
  // 100,000 yuan of face value at 100 yuan a bond makes 1,000 bonds.
  expect(placed().at(-1)).toMatchObject({ stkcode: '019501', bsflag: '3B', instrqty: 1000 });
  // the other way of typing it shows the same bonds
  await page().getByRole('button', { name: '元' }).click();
  expect(await quantity().inputValue()).toBe('1,000');
});

it('money is borrowed on what is pledged, and a part of that taken back', async () => {
  await order('质押出入库', HELD, '500', false);
  await send();
  expect(placed().at(-1)).toMatchObject({ stkcode: HELD, bsflag: '0n', instrqty: 500 });
  await until('the pledge', () => pledged() === 500);

  await order('质押回购', REPO, '');
  const free = page().locator('.order-sum:visible b').first();
  // Rounded down to whole tens: 487 would give 480.
  const standard = () => Math.floor(holdingOf('888880').sellable / 10) * 10;
  await until('what can be borrowed', async () => Number((await free.innerText()).replace(',', '')) === standard());
  await quantity().fill('10000');
  await send();
  expect(placed().at(-1)).toMatchObject({ stkcode: REPO, bsflag: '0R', instrqty: 100 });

  await page().getByText('质押库', { exact: true }).click();
  await page().getByPlaceholder('代码/名称/拼音').last().fill(HELD);
  await page().locator('.GridRow:visible', { hasText: HELD }).locator('.check_box').click();
  await page().getByRole('button', { name: '批量出库' }).click();
  const question = dialog('质押库批量出库');
  const amount = question.locator('.GridRow input[type=text]');
  await amount.fill('100');
  // Enter ends a number here, and sends nothing
  await amount.press('Enter');
  const button = question.getByRole('button', { name: '批量出库' });
  await until('the trial', () => button.isEnabled());
  // Still 500 after the Enter above, so only the button takes the 100 out.
  expect(pledged()).toBe(500);
  await button.click();
  await until('what is left', () => pledged() === 400);
  expect(placed().at(-1)).toMatchObject({ stkcode: HELD, bsflag: '0p', instrqty: 100 });
});
