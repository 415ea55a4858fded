import { expect, it, onTestFinished } from 'vitest';
import { logInFirst, main, practice } from '../logged-in';
import { press, until } from '../terminal';
import { order, tick } from '../type-orders';

// Borrowed, sold short, bought back, and the rest kept for longer: the lender's books are held against the screen.

logInFirst(100001, {
  quotesEvery: 200,
  async prepare() {
    const { credit } = practice.exchange;
    const lend = credit.lend.bind(credit);
    // what is borrowed on a weekend begins on Monday: not here, where it is sold at once
    credit.lend = (project, terms, today) => lend(project, { ...terms, begin: Math.min(terms.begin, today) }, today);
    await main.getByLabel('证券代码').waitFor();
  },
});

const CODE = '600020';
const ACCOUNT = '8810340001';
const loan = () => {
  const { credit } = practice.exchange;
  const found = credit.loans.of(1034, practice.exchange.moment().date).find(({ code }) => code === CODE);
  return found && { ...found, back: credit.returnedOf(found) };
};

async function openLending(): Promise<void> {
  const tab = main.getByRole('radiogroup', { name: '今日记录' }).getByText('信用合约', { exact: true });
  const button = main.getByRole('button', { name: '专项融券', exact: true });
  // an order that is answered opens its own list
  await until('the contracts', async () => {
    await tab.click();
    return button.isVisible();
  });
  await button.click();
}

/** What is offered and what was asked for stands in other lists. */
const contract = () =>
  main.locator('.GridRow:visible', { hasText: CODE, hasNotText: '待处理' }).filter({ hasText: '梅坞银行3号/信用二号' });
async function showContracts(): Promise<void> {
  await main.getByText('合约明细', { exact: true }).click();
  // it stands below those that end sooner
  await main.locator('input[placeholder="代码/名称/拼音"]:visible').last().fill(CODE);
  await contract().waitFor();
}

it('borrows what is offered, sells some of it short, gives that back and keeps the rest for longer', async () => {
  // he takes five seconds for whatever he is asked
  const hurry = setInterval(() => practice.exchange.lender.work(), 50);
  onTestFinished(() => clearInterval(hurry));
  await openLending();
  const sources = main.getByRole('region', { name: '券源需求行情' });
  await sources.getByLabel('产品账户').click();
  await main.keyboard.type(ACCOUNT);
  await press(main, 'Enter');
  await sources.getByLabel('证券', { exact: true }).fill(CODE);
  const group = sources.locator('.GridRow', { hasText: CODE });
  await until('one security', async () => (await group.count()) === 1);
  // what there is for a week goes into the form, where the quantity can be typed over
  await group.first().click();
  await press(main, 'ArrowRight');
  const week = group.filter({ has: main.getByText('7', { exact: true }) }).first();
  await week.click();
  await press(main, 'Enter');
  const form = main.getByRole('region', { name: '券源申请' });
  await until('the rate', async () => (await form.getByLabel('7天费率').inputValue()) === '7');
  await main.keyboard.type('3000');
  await press(main, 'Enter');
  await until('the loan', loan);
  expect(loan()).toMatchObject({ qty: 3000, unsold: 3000, days: 7, rate: 0.07 });
  await showContracts();
  expect(await contract().innerText()).toContain('3,000');

  await main.getByRole('button', { name: '返回下单' }).click();
  await tick(ACCOUNT);
  await main.getByRole('tab', { name: '融资融券' }).click();
  await main.getByText('融券卖出', { exact: true }).first().click();
  await main.getByText('专项头寸', { exact: true }).first().click();
  await order(CODE, '1000', 0.95);
  await until('the sale', () => loan()?.unsold === 2000);

  await main.getByRole('tab', { name: '融券还券' }).click();
  await main.locator('.order-form:visible').getByText('不指定', { exact: true }).click();
  await main.locator('[data-field=cashType]:visible input').click();
  await main.getByRole('option', { name: '专项头寸' }).click();
  await order(CODE, '1000', 1.05);
  await until('what is back', () => loan()?.back === 1000);

  await openLending();
  await showContracts();
  await until('what is left', async () => (await contract().innerText()).includes('\n2,000\n'));
  const before = loan()!.end;
  await contract().locator('.check_box').click();
  await main.getByRole('button', { name: /批量券源展期/ }).click();
  const popup = main.getByRole('dialog', { name: '批量券源展期' });
  await popup.getByRole('textbox', { name: '展期期限', exact: true }).fill('28');
  await press(main, 'Enter');
  await until('the rate', () => popup.getByText('调整为').first().isVisible());
  await popup.getByRole('button', { name: '提交' }).click();
  await main.getByRole('dialog', { name: '提示' }).waitFor();
  await press(main, 'Enter');
  await main.getByText('提交申请1条成功').waitFor();
  await until('the end to move', () => loan()!.end > before);
  expect(loan()).toMatchObject({ back: 1000, days: 35, rate: 0.0725 });
  await press(main, 'Escape');
  await main.getByRole('button', { name: '返回下单' }).click();
});
