/*
 * Takes one account through a day of bond business in the terminal and checks each step against
 * the books of the practice exchange. Plain orders go through order and send. Forms that two sides
 * agree on go through declare and agree, and agree also hands back what the question said. The
 * tests run on the same login and holdings, so quantities are mostly compared with what was there
 * before the step. Other parties are played through a second connection to the exchange, its
 * faults and its timer.
 */
import { expect, it } from 'vitest';
import { toDataset } from '../../../base/core/common/dataset';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { connectApi } from '../../../practice/node/test-api';
import { logInFirst, main, placed, practice } from '../logged-in';
import { until } from '../terminal';
import { confirm } from '../type-orders';

// A day with bonds, as the firm's books have it: bought, pledged, borrowed on and taken back; sold on a platform and in
// a block; put back to who issued them.

const [ACCOUNT, HELD, REPO] = [1001, '175208', '204001'];

logInFirst(100001, {
  quotesEvery: 200,
  projects: 60,
  async prepare() {
    await main.getByText('固收指令', { exact: true }).first().click();
    await page().getByLabel('搜索账户').fill('8810010001');
    const row = page().locator('.accounts-panel .GridRow');
    // The search must have come down to one row, or the box of another account could be ticked.
    await until('the account', async () => (await row.count()) === 1);
    await row.locator('.check_box').click();
  },
});

const page = () => main.locator('.order-page:visible');
const quantity = () => page().locator('[data-field=num] input');
const dialog = (name = '下单确认') => main.getByRole('dialog', { name });
/**
 * A holding with a schemeid is left out. It is looked up afresh at each call, so the waits below
 * see the changes.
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
  // An empty price counts as 0 and keeps this waiting. Pledging passes false and goes straight on
  // to the quantity.
  if (isPriced) await until('a price', async () => Number(await price.inputValue()) > 0);
  await quantity().fill(typed);
}

async function send(): Promise<void> {
  await quantity().press('Enter');
  await confirm();
}

it('a face value is typed, and bonds go out', async () => {
  await order('债券买卖', '019501', '');
  // The focus is put on the price on purpose: the typing below goes wherever the focus is, so it
  // reaches the quantity only if choosing the unit moves it there.
  await page().locator('[data-field=price] input').focus();
  await page().getByRole('button', { name: '张' }).click();
  // the unit was chosen for what is typed next
  await main.keyboard.type('100000');
  await send();
  // 100,000 yuan of face value at 100 yuan a bond are 1,000 bonds.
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
  // in yuan, as it is typed there
  const standard = () => Math.floor(holdingOf('888880').sellable / 10) * 1000;
  await until('what can be borrowed', async () => Number((await free.innerText()).replaceAll(',', '')) === standard());
  await quantity().fill('10000');
  await send();
  // The 10,000 typed in yuan go out as a quantity of 100.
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
  // The amount has been typed and tried, but the books still say 500. Only the button below
  // changes them.
  expect(pledged()).toBe(500);
  await button.click();
  await until('what is left', () => pledged() === 400);
  expect(placed().at(-1)).toMatchObject({ stkcode: HELD, bsflag: '0p', instrqty: 100 });
});

// No field is clicked between the steps, so each key typed here shows where the focus went after a
// rate, a part or a closed dialog.
it('what is typed after a rate or a part was clicked is the amount, and Enter orders it', async () => {
  await order('质押回购', REPO, '');
  await page().getByTitle(`${REPO} `).click();
  await main.keyboard.type('20000');
  expect(await quantity().inputValue()).toBe('20,000');
  await quantity().fill('');
  await page().getByRole('button', { name: '1/4' }).click();
  await main.keyboard.press('Enter');
  await dialog().waitFor();
  await main.keyboard.press('Escape');
  // Typed while the dialog is still there, the digits would not reach the form.
  await dialog().waitFor({ state: 'detached' });
  await main.keyboard.type('30000');
  // The new digits replace the quarter that stood there and are not added to it.
  expect(await quantity().inputValue()).toBe('30,000');
});

/** A form on which two sides agree, in the account that the day is about. */
async function declare(tab: string, form: string, fields: Readonly<Record<string, string>>): Promise<void> {
  await main.locator('.order-tabs').getByText(tab, { exact: true }).click();
  await panel().getByText(form, { exact: true }).click();
  await field('projectid').fill('8810010001');
  await field('projectid').press('Enter');
  // The fields are filled in the order in which the caller names them. All callers name the stock
  // first, so price and number are typed only once the security is known and its details cannot
  // overwrite them.
  for (const [name, value] of Object.entries(fields)) {
    await field(name).fill(value);
    if (name === 'stock') await until('the security', () => panel().locator('[data-field=stock] .name').isVisible());
  }
}

/**
 * Order panels without a .declared element are left out, which keeps these forms apart from the
 * plain order form.
 */
const panel = () => main.locator('.order-panel:visible', { has: main.locator('.declared') });
const field = (name: string) => panel().locator(`[data-field=${name}] input`);

/** Agrees, and gives what the question said, caption by caption. */
async function agree(name: string): Promise<Record<string, string>> {
  const before = placed().length;
  const question = dialog(name);
  await until('the trial', () => question.getByRole('button', { name: '确定' }).isEnabled());
  // Read before Enter, since the dialog closes on it. Only the first node of each value is taken,
  // so anything that stands behind it in the same line is left out.
  const said = await question
    .locator('dl > div')
    .evaluateAll((lines) =>
      lines.map((line) => [line.querySelector('dt')!.textContent, line.querySelector('dd')!.firstChild!.textContent]),
    );
  await main.keyboard.press('Enter');
  await until('the instruction', () => placed().length > before);
  return Object.fromEntries(said);
}

it('a bond is put back at the price of its issuer, and had back', async () => {
  // Remembered before the first step: the put lowers what can be sold by 100, and withdrawing it
  // must bring back this same number.
  const free = holdingOf(HELD).sellable;
  await declare('债券回售', '债券回售', { stock: HELD, num: '100' });
  const price = await field('price').inputValue();
  await field('num').press('Enter');
  const notice = dialog('回售提醒');
  // With this ticked the notice stays away, and the later puts in this file go on without
  // expecting it.
  await notice.getByText('不再提醒').click();
  await notice.getByRole('button', { name: '确认' }).click();
  // Number drops the zeros at the end, so a field with 100.000 is compared with a question that
  // says 100.
  expect(await agree('债券回售')).toMatchObject({ 回售价格: String(Number(price)), 回售数量: '100 张' });
  expect(placed().at(-1)).toMatchObject({ stkcode: HELD, bsflag: '0H', instrqty: 100, instrprice: Number(price) });
  expect(holdingOf(HELD).sellable).toBe(free - 100);

  await declare('债券回售', '回售撤销', { stock: HELD, num: '100' });
  await field('num').press('Enter');
  expect(await agree('回售撤销')).toMatchObject({ 撤销数量: '100 张' });
  expect(holdingOf(HELD).sellable).toBe(free);
});

it('an account that is not there is not the one before: nothing goes out for that', async () => {
  // The form is first filled in with a valid account, so that an unknown one typed afterwards
  // could wrongly fall back on it.
  await declare('债券回售', '债券回售', { stock: HELD, num: '100' });
  await field('projectid').fill('8899990001');
  await field('num').press('Enter');
  await panel().getByText('产品/账户有误或超出范围，请更正').waitFor();
  // Looked at only after the message has come, when a question would have had its chance to open.
  expect(await main.locator('dialog[open]').count()).toBe(0);
});

it('a sale that is declared on the platform is taken by another user, at the price that was asked', async () => {
  const before = holdingOf(HELD).stkholdqty;
  await declare('上海固收平台', '协商成交申报', {
    ...{ stock: HELD, price: '101.967', num: '100', contactor: 'T1013', contractNo: '71' },
  });
  await panel().getByText('卖出', { exact: true }).click();
  await field('contractNo').press('Enter');
  const said = await agree('协商成交申报');
  // Kept now, as the purchase below adds an instruction of its own to the exchange.
  const sold = placed().at(-1)!;
  expect(sold).toMatchObject({ stkcode: HELD, bsflag: 'FS', instrprice: 101.967, instrqty: 100 });
  expect(said).toMatchObject({
    买卖方向: '卖出',
    价格: '101.967',
    面额: '10,000 元',
    对方交易员: 'T1013',
    约定编号: '71',
  });

  // Another user takes the other side through the interface, without a terminal. Security, price,
  // quantity and the number 71 are the same as in the sale, while FB answers FS and each side
  // names the other as its contactor.
  const { api, close } = await connectApi(practice, '100015');
  const line = { projectid: 1013, market: '1', stkcode: HELD, bsflag: 'FB', instrqty: 100, price: 101.967 };
  const row = { combid: 0, pricemode: '2', ori_paramvalue: '{}', ...line };
  // The order lines travel as a table, here with the keys of the row as columns and its values as
  // the only line.
  const answer = await api.callLBMAsync(PB_LBM.INSTR_ORDER_MULTI, {
    ...{ instrtype: '1', instrsubtype: '1', instrstk: toDataset(Object.keys(row), [Object.values(row)]) },
    // both sides settle in one way
    ...{ fixincome_type: 'FI9', contactor: 'T1001', contractno: '71', bondparam: { settle_type: '104' } },
  });
  // Closed before the check, so that a refused purchase does not leave the connection open.
  close();
  // An answer without an errcode counts as a success.
  expect(answer.errcode ?? 0).toBe(0);
  // The sale leaves the holding only when both sides have met, 100 bonds less than before.
  await until('the trade', () => holdingOf(HELD).stkholdqty === before - 100);
  // a list that was opened just before stays there
  await page().getByRole('radiogroup', { name: '今日记录' }).getByText('今日指令').click();
  const list = page().locator('.GridRow:visible', { hasText: '固收卖出' });
  await until('the list', async () => (await list.innerText()).includes('全部成交'));
  expect(await list.innerText()).toContain('101.967');
});

it('a block goes to the partner with the seat, for the price of a yield', async () => {
  await declare('大宗交易', '协商成交', { stock: HELD, num: '1000', targetSeat: '010001', contractno: '72' });
  const calculator = page().getByLabel('债券计算器').filter({ visible: true });
  await calculator.locator('[data-field=ytm] input').fill('3.5');
  // meanwhile the market's price stands there
  practice.faults.add({ kind: 'late', funcid: PB_LBM.Calculate_The_FullPrice_Of_The_Bond, ms: 300 });
  await calculator.getByRole('button', { name: '计算' }).click();
  const reckoned = calculator.getByTitle('填入委托价格');
  // The calculation is made 300 ms late, so the price may be read only once the button can be
  // pressed.
  await until('the price', () => reckoned.isEnabled());
  expect(await calculator.innerText()).toContain('计算价格');
  const price = await reckoned.innerText();
  await reckoned.click();
  // The number on the button must arrive in the form unchanged, and the instruction below has to
  // carry it too.
  expect(await field('price').inputValue()).toBe(price);
  // how many comes next, and no other code
  await main.keyboard.type('1000');
  // The digits typed before this go to whatever has the focus after the price was taken over, and
  // the 1,000 in the instruction show that it was the quantity.
  await field('contractno').press('Enter');
  const said = await agree('协商成交');
  expect(said).toMatchObject({ 买卖方向: '买入', 价格: String(Number(price)), 对方席号: '010001', 约定编号: '72' });
  expect(placed().at(-1)).toMatchObject({ stkcode: HELD, bsflag: '1I', instrprice: Number(price), instrqty: 1000 });
});

it('the contracts of agreed repos and loans show their rows, and below them stands a list where the open one is not there', async () => {
  await main.locator('.order-tabs').getByText('债券买卖', { exact: true }).click();
  // This list is opened on the tab for buying and selling, and the tab for loans is entered with
  // that choice already made.
  await page().getByText('指令预览', { exact: true }).click();
  await main.locator('.order-tabs').getByText('债券借贷', { exact: true }).click();
  const contracts = page().locator('.GridRow:visible', { hasText: '普通二号' });
  await until('the contracts', async () => (await contracts.count()) > 3);
  expect(await page().getByText('仅显示可撤指令').isVisible()).toBe(true);
});

it('idle money is lent at the time that was set, after its client has signed, and as the user confirms it', async () => {
  await main.getByRole('button', { name: '系统设置' }).click();
  const settings = dialog('系统设置');
  await settings.getByText('交易', { exact: true }).click();
  const accounts = settings.getByLabel('产品/账户', { exact: true }).locator('input');
  await accounts.click();
  // all of them, unless the user says otherwise
  await main.getByText('全部账户', { exact: true }).last().click();
  await accounts.fill('8810010001');
  await accounts.press('Enter');
  await accounts.press('Escape');
  await settings.getByLabel('逆回购代码').fill(REPO);
  await settings.getByLabel('逆回购代码').press('Enter');
  await settings.getByLabel('逆回购价格').fill('1.5');
  await settings.getByLabel('委托金额').fill('100000');
  // Hour, minute and second have a field each. The time is set to 23:59:59, and the test does not
  // wait for it.
  for (const at of [0, 1, 2]) {
    await settings.getByLabel('触发时间').locator('input').nth(at).fill(['23', '59', '59'][at]!);
  }
  await settings.getByRole('button', { name: '启用' }).click();
  const agreement = dialog('盘后逆回购交易风险协议');
  await agreement.getByText('我已阅读').click();
  await agreement.getByRole('button', { name: '同意并签署' }).click();
  // The button to switch it off appears once the strategy is running, which happens only after the
  // agreement is signed.
  await settings.getByRole('button', { name: '停用' }).waitFor();
  expect(await settings.getByText('100000', { exact: true }).isVisible()).toBe(true);
  await settings.getByLabel('关闭').click();

  // Sets the strategy off now, in place of the clock.
  practice.timerStrategies.goOff(true);
  const question = dialog('盘后逆回购确认');
  const amount = question.getByLabel('金额(元)');
  // The user lowers the 100,000 that were set to 50,000, and the instruction has to follow this:
  // 50,000 yuan are a quantity of 500.
  await amount.fill('50000');
  await amount.press('Tab');
  // Counted after the strategy went off and before the button is pressed, so the new instruction
  // comes from the user's consent.
  const before = placed().length;
  await until('the trial', () => question.getByRole('button', { name: '下单' }).isEnabled());
  await question.getByRole('button', { name: '下单' }).click();
  await until('the instruction', () => placed().length > before);
  expect(placed().at(-1)).toMatchObject({ projectid: ACCOUNT, stkcode: REPO, bsflag: '0Q', instrqty: 500 });
  await main.getByRole('button', { name: '今日提醒' }).click();
  await main.locator('.system-tips').getByRole('row').filter({ hasText: REPO }).getByText('已下单').waitFor();
});
