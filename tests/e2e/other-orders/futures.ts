/*
 * Sends futures by a click in the order book, from the list of holdings and with the four buttons
 * of the form, and checks side and lots at the practice exchange. `choose` fills in the form, and
 * `agree` confirms in the dialog once its trial is through. Instructions pile up over the tests,
 * so `placed().slice(before)` is what the running test has sent itself.
 */
import { beforeEach, expect, it } from 'vitest';
import { logInFirst, main, placed } from '../logged-in';
import { until } from '../terminal';

// Futures from the form, the book and the holdings to the exchange: each on the side and of the lots that were meant.

const ACCOUNT = 1052;
logInFirst(100001, {
  quotesEvery: 200,
  projects: 60,
  async prepare() {
    await main.getByRole('tab', { name: '期货指令' }).click();
    await main.getByLabel('合约代码').waitFor();
    await main.locator('.accounts-panel:visible .GridRow').first().locator('.check_box').click();
  },
});

const form = () => main.locator('.order-form:visible');
const dialog = () => main.locator('dialog[open]');
let before = 0;
beforeEach(() => {
  before = placed().length;
});

/**
 * 'm2' or 'IF2' is only the beginning of a contract code, and Enter settles which one it is. The
 * lots wait until its price has come.
 */
async function choose(code: string, lots: string): Promise<void> {
  await main.getByLabel('合约代码').fill(code);
  await main.keyboard.press('Enter');
  await until('a price', async () => (await form().getByLabel('委托价格').inputValue()) !== '');
  await form().getByLabel('委托手数').fill(lots);
}

/** Agrees as soon as that is possible, with a key that is held down. */
async function agree(): Promise<void> {
  // The button can be pressed only when the trial has ended; an Enter before that would be lost.
  // The four downs after it are one press and three repeats, and may give one instruction only.
  await until('the trial', () => dialog().getByRole('button', { name: '确定' }).isEnabled());
  for (let press = 0; press < 4; press++) await main.keyboard.down('Enter');
  await main.keyboard.up('Enter');
  await until('the instruction', () => placed().length > before);
}

it('a click on an offer buys at its price, once', async () => {
  await choose('m2', '2');
  // The form is set to the other side first, so a buy can come from nothing but the click on the
  // offer.
  await form().getByText('卖出', { exact: true }).click();
  const offer = main.locator('.order-book:visible .level.sale').first();
  const price = Number((await offer.getAttribute('data-price'))!.replace(',', ''));
  await offer.click();
  // an Enter that is still held when the confirmation has gone would click it again
  expect(await offer.evaluate((level) => level.matches(':focus'))).toBe(false);
  await dialog().waitFor();
  await agree();
  const [instr, ...others] = placed().slice(before);
  expect(others).toEqual([]);
  expect(instr).toMatchObject({ projectid: ACCOUNT, market: 'D', bsflag: '1U', instrqty: 2, hedgeflag: '0' });
  // the book moves while the mouse is on its way
  expect(Math.abs(instr!.instrprice - price)).toBeLessThan(30);
});

it('what is held in Shanghai since yesterday is closed as such, from its list', async () => {
  await main.getByRole('radiogroup', { name: '今日记录' }).getByText('持仓', { exact: true }).click();
  const held = main.locator('.GridRow:visible', { hasText: '螺纹钢' }).first();
  await held.locator('.check_box').click();
  await main.getByRole('button', { name: '平仓' }).last().click();
  await dialog().getByText('卖出平昨').waitFor();
  await until('the trial', () => dialog().getByRole('button', { name: '平仓' }).isEnabled());
  await main.keyboard.press('Enter');
  await until('the instruction', () => placed().length > before);
  // No lots are typed in this test; the 4 come with the ticked row. `td_close` '0' goes with the
  // 卖出平昨 that the dialog showed.
  expect(placed().slice(before)).toMatchObject([{ market: 'H', bsflag: '1V', instrqty: 4, td_close: '0' }]);
});

it('with four buttons each sends its own side', async () => {
  // The setting is not switched back here, so a test added below has to reckon with the four
  // buttons.
  await main.getByTitle('期货设置').first().click();
  await dialog().getByText('四键下单').click();
  await main.keyboard.press('Enter');
  await choose('IF2', '1');
  await form().getByRole('button', { name: '卖开' }).click();
  await dialog().getByText('卖出开仓').waitFor();
  await agree();
  expect(placed().slice(before)).toMatchObject([{ market: 'F', bsflag: '1W', instrqty: 1 }]);
});
