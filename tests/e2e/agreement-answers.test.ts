/*
 * Answers declarations that wait for one account, taking one and refusing one for each of two
 * kinds of business. The prepare step opens the page with the order tabs, and both cases then work
 * on that page and on the same practice firm. A case reads the firm's records directly to learn
 * which declaration to ask for, answers it through the popup, and compares the declaration's state
 * and the count of contracts with the choice. Answers use declarations up, so the firm needs two
 * open ones for each business.
 */
import { expect, it } from 'vitest';
import { logInFirst, main, practice } from './logged-in';
import { until } from './terminal';

// A partner has declared something to an account. One is taken and one is refused, and the firm's contracts say what the
// popup said.

const ACCOUNT = 1002;

logInFirst(100001, {
  async prepare() {
    await main.getByText('固收指令', { exact: true }).first().click();
    await until('the page', () => main.locator('.order-tabs').isVisible());
  },
});

const lists = () => main.locator('section[aria-label="未结算协议"]:visible');
/**
 * Rows of hidden tabs are left out, so a count speaks only of the list that is shown.
 */
const rows = () => lists().locator('.list-tab:not([hidden]) .GridRow');
const popup = () => main.getByRole('dialog');
/**
 * The caption matches as part of the text, so several entries can fit; the first one counts.
 */
const told = (caption: string) => popup().locator('dl > div', { hasText: caption }).locator('dd').first().innerText();
const contracts = () =>
  [...practice.exchange.contracts.of(ACCOUNT)].map(({ contract, side }) =>
    practice.exchange.contracts.row(contract, side),
  );

const field = (name: string) => lists().locator(`[data-field=${name}] input`);
/** The first that waits for this account. */
const waiting = (business: string) =>
  [...practice.exchange.agreements.declarations.values()].find(
    ({ to, terms, state }) =>
      to?.projectid === ACCOUNT && terms.business === business && terms.what === 'begin' && state === 'open',
  )!;

it.each([
  ['深圳协议回购', 'sz'],
  ['债券借贷', 'loan'],
])('%s', async (tab, business) => {
  await main.locator('.order-tabs').getByText(tab, { exact: true }).click();
  await until('the lists', () => lists().isVisible());
  await main.keyboard.press('Escape');
  await lists().getByText('非公开行情', { exact: true }).click();
  // The declaration is looked up anew in each round: the first is no longer open once it is taken,
  // so the second round gets another one.
  for (const choice of ['接受', '拒绝'] as const) {
    const isTaken = choice === '接受';
    const declared = waiting(business);
    // The number narrows the list to a single row, which the double-click below needs, as a
    // locator with several matches would throw.
    await field('trade_id').fill(declared.id);
    const ask = lists().getByRole('button', { name: '查询' });
    await until('that it can be asked', () => ask.isEnabled());
    await ask.click();
    await until('what is declared', async () => (await rows().count()) === 1);
    await rows().dblclick();
    const [number, rate] = await Promise.all(['订单编号', '利率'].map(told));
    expect(number).toBe(declared.id);
    // nothing is chosen yet, and Enter sends nothing
    await main.keyboard.press('Enter');
    await until('the question', () => popup().getByText('请选择接受或拒绝').first().isVisible());
    expect(declared.state).toBe('open');
    const before = contracts().length;
    await popup().getByText(choice, { exact: true }).click();
    const send = popup().getByRole('button', { name: `确认${choice}` });
    // Each poll presses again and swallows a click that finds no button within 500 ms. Only the
    // state at the firm ends the wait.
    await until(choice, async () => {
      // a second press that comes at once is none
      await send.click({ timeout: 500 }).catch(() => undefined);
      return declared.state === (isTaken ? 'taken' : 'refused');
    });
    expect(contracts().length - before).toBe(isTaken ? 1 : 0);
    // The popup shows per cent and the contract holds a fraction: 2.35% is read as 2.35 and
    // compared with 0.0235. The comparison is close rather than exact because the division can
    // leave a rounding error.
    if (isTaken) expect(contracts().at(-1)!['matchprice']).toBeCloseTo(Number.parseFloat(rate!) / 100, 10);
    // The next round looks for any dialog, so this one must be gone first.
    await until('that the popup is gone', async () => (await popup().count()) === 0);
  }
});
