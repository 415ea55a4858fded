import { expect, it } from 'vitest';
import { logInFirst, main, placed, practice } from '../logged-in';
import { until } from '../terminal';
import { confirm } from '../type-orders';

// Options from the board to the books of the exchange: bought, written against locked shares, closed and exercised.

const [OPTIONS, SHARES] = [1053, 1049];
logInFirst(100001, {
  quotesEvery: 200,
  projects: 60,
  async prepare() {
    await main.getByText('股票期权', { exact: true }).first().click();
    await main.locator('.t-quote').waitFor();
    await main.locator('[aria-label=搜索账户]:visible').fill('8810530001');
    const row = main.locator('.accounts-panel:visible .GridRow');
    await until('the account', async () => (await row.count()) === 1);
    await row.locator('.check_box').click();
  },
});

const form = () => main.locator('.order-form:visible');
const field = (name: string) => form().locator(`[data-field=${name}] input`);
const tabs = () => main.locator('.list-tabs:visible').first();
/** One of the lists behind 期权持仓, which is called like the first of them. */
async function openHoldings(list: '期权持仓' | '标的持仓'): Promise<void> {
  const choices = tabs().getByText('标的持仓', { exact: true });
  const choice = tabs().getByText(list, { exact: true }).last();
  // a moment after an order its page shows the instructions, and the choices are gone again
  await until('the holdings', async () => {
    await tabs().getByText('期权持仓', { exact: true }).first().click();
    return (
      (await choices.isVisible()) &&
      choice.click({ timeout: 1000 }).then(
        () => true,
        () => false,
      )
    );
  });
}
const holding = (stkcode: string, direction: string) =>
  [...practice.exchange.accounts.get(OPTIONS)!.holdings.values()].find(
    (one) => one.stkcode === stkcode && one.direction === direction,
  );
const held = (stkcode: string, direction: string) => holding(stkcode, direction)?.stkholdqty ?? 0;
const fund = () =>
  [...practice.exchange.accounts.get(SHARES)!.holdings.values()].find(
    ({ stkcode, schemeid }) => stkcode === '510010' && !schemeid,
  )!;

async function agree(title: string): Promise<void> {
  await confirm(title);
  await main.getByRole('dialog', { name: title }).waitFor({ state: 'detached' });
}

/** So much better for the others that it is met at once, and not so far from the market's that the user is asked. */
async function better(input: ReturnType<typeof field>, factor: number): Promise<void> {
  await until('a price', async () => Number(await input.inputValue()) > 0);
  await input.fill((Number(await input.inputValue()) * factor).toFixed(4));
}

async function order(code: string, quantity: string, factor: number, button: string): Promise<void> {
  await until('the form to be free', async () => !(await form().locator('[aria-busy=true]').count()));
  await field('stock').fill(code);
  await better(field('price'), factor);
  await field('num').fill(quantity);
  await form().getByRole('button', { name: button }).click();
  await agree('下单确认');
}

it('takes a contract from the board, and a key that is held down orders it once', async () => {
  const cell = main.locator('.t-quote tbody tr').first().locator('td.pick').first();
  await cell.click();
  const code = (await cell.getAttribute('title'))!;
  await until('the contract', async () => (await field('stock').inputValue()) === code);
  await better(field('price'), 1.2);
  await field('num').fill('3');
  for (let press = 0; press < 20; press++) await main.keyboard.down('Enter');
  await main.getByRole('dialog', { name: '下单确认' }).waitFor();
  for (let press = 0; press < 20; press++) await main.keyboard.down('Enter');
  await main.keyboard.up('Enter');
  expect(placed()).toHaveLength(0);
  await agree('下单确认');
  await until('the holding', () => held(code, '0') === 3);
  expect(placed()).toMatchObject([{ bsflag: '7A', stkcode: code, instrqty: 3, projectid: OPTIONS }]);

  // its day is today
  await main.getByRole('tab', { name: '期权行权' }).click();
  await field('stock').fill(code);
  await field('num').fill('2');
  await until('what can be exercised', () => form().getByText('可行权').isVisible());
  await field('num').press('Enter');
  await agree('行权确认');
  expect(placed().at(-1)).toMatchObject({ bsflag: '7G', instrqty: 2 });
  const books = practice.exchange.accounts.get(OPTIONS)!;
  expect(books.holdingRow(holding(code, '0')!)['opt_hedge_amount']).toBe(1);
  await main.getByRole('tab', { name: '期权交易' }).click();
});

it('locks shares, writes calls on them, and buys these back', async () => {
  await openHoldings('标的持仓');
  const row = tabs().locator('.GridRow:visible', { hasText: '510010' }).first();
  await row.locator('.check_box').click();
  await tabs().getByRole('button', { name: '锁仓' }).click();
  await agree('锁仓确认');
  expect(fund()).toMatchObject({ locked: 200_000, covering: 0 });

  await form().getByText('备兑', { exact: true }).click();
  await until('what is covered', () => form().getByRole('button', { name: '备兑开仓' }).isVisible());
  await order('10006006', '4', 0.8, '备兑开仓');
  await until('the covered calls', () => held('10006006', '2') === 4);
  expect(fund()).toMatchObject({ locked: 200_000, covering: 40_000 });

  // a moment after an order its page shows the instructions
  await until('the list', async () => {
    await openHoldings('期权持仓');
    return tabs().getByText('备兑方').isVisible();
  });
  await tabs().locator('.GridRow:visible', { hasText: '备兑方' }).locator('.check_box').click();
  await tabs().getByRole('button', { name: '平仓' }).click();
  const dialog = main.getByRole('dialog', { name: '期权持仓平仓' });
  await dialog.getByText('限价', { exact: true }).click();
  const typed = dialog.locator('.GridRow input');
  // at the market's price only the quantity is typed
  await until('the price to be typed', async () => (await typed.count()) === 2);
  await better(typed.first(), 1.2);
  await until('its end', async () => {
    // what was typed is tried first
    await dialog
      .getByRole('button', { name: '确定' })
      .click({ timeout: 2000 })
      .catch(() => {});
    return !(await dialog.isVisible());
  });
  await until('nothing left', () => held('10006006', '2') === 0);
  expect(placed().at(-1)).toMatchObject({ bsflag: '7F', instrqty: 4 });
  expect(fund().covering).toBe(0);
});

it('chases a contract whose price nobody takes', async () => {
  const before = placed().length;
  // the one before has written covered calls
  if (await form().getByRole('button', { name: '备兑开仓' }).count())
    await form().getByText('备兑', { exact: true }).click();
  await order('10006005', '2', 0.95, '买入开仓');
  const instr = placed()[before]!;
  await tabs().getByText('今日指令', { exact: true }).click();
  await tabs().locator('.GridRow:visible', { hasText: '10006005' }).first().locator('.check_box').click();
  await main.keyboard.press('F6');
  const question = main.getByRole('dialog', { name: '追单确认' });
  // a contract stands for 10,000 units
  await question
    .getByText(/^[2-9]\d\d\.\d\d$/)
    .first()
    .waitFor();
  await until('what can be pressed', () => question.getByRole('button', { name: '追单' }).isEnabled());
  await main.keyboard.press('Enter');
  const orders = () => [...practice.exchange.orders.values()].filter(({ instrkid }) => instrkid === instr.kid);
  await until('the second order', () => orders().length === 2);
  expect(orders()).toMatchObject([{ cancelqty: 2 }, { orderqty: 2 }]);
});

it('who takes back a piece of a large order, from any list, is told of those that are still to go out', async () => {
  const before = placed().length;
  const split = main.getByLabel('拆单设置').locator('fieldset', { hasText: '限价拆单' });
  await split.locator('.check_box, input[type=checkbox]').first().click();
  await split.locator('[name=unit-2]').fill('1');
  await split.locator('[name=interval-2]').fill('3000');
  await order('10006005', '3', 0.95, '买入开仓');
  await until('the first piece', () => placed().length > before);
  await main.getByText('单券指令', { exact: true }).first().click();
  await tabs().getByText('今日指令', { exact: true }).click();
  await tabs().locator('.GridRow:visible', { hasText: '10006005' }).first().locator('.check_box').click();
  await main.keyboard.press('F5');
  await main
    .getByText(/期权拆单还有[12]笔待发送，不在本次撤单之内/)
    .first()
    .waitFor();
  await agree('撤单确认');
  await until('the end of the first piece', () => placed()[before]!.instrstkstatus === '3');
  await until('the others', () => placed().length === before + 3);
  await main.getByText('股票期权', { exact: true }).first().click();
  await split.locator('.check_box, input[type=checkbox]').first().click();
});
