/*
 * Starts a practice firm and a terminal against it, then plays the user from outside. The first
 * test goes by keys through login, two orders, a cancellation and an approval, and reads the
 * results from the screen and from the practice exchange. The second holds back one script of the
 * main page and expects the work to appear all the same. Each start leaves its undoing in a shared
 * list, which is emptied after each test.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { type Practice, startPractice } from './firm';
import { logIn, press, type RunningTerminal, root, startTerminal, until } from './terminal';

// A whole morning without a mouse: no test helps the hands by giving the focus to anything.

const ends: (() => unknown)[] = [];
afterEach(async () => {
  // The last started is stopped first: the terminal, then the practice it talks to, then the
  // folder.
  while (ends.length) await ends.pop()!();
});

/**
 * Each undoing is put down as soon as its part is there, so a start that fails halfway still has
 * the earlier parts cleared away.
 */
async function begin(): Promise<{ practice: Practice; terminal: RunningTerminal }> {
  const folder = mkdtempSync(join(tmpdir(), 'morning-'));
  ends.push(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }));
  const practice = await startPractice({ folder, projects: 24, securities: 1200 });
  ends.push(practice.stop);
  const { origin, sites } = practice;
  const terminal = await startTerminal({ env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  ends.push(terminal.stop);
  return { practice, terminal };
}

it('logs in, orders, looks at the order, cancels it and passes another one by keys alone', async ({ onTestFailed }) => {
  const { practice, terminal } = await begin();
  const login = await terminal.page('login');
  await login.getByText(/北方中心 \d+ms/).waitFor();
  await login.keyboard.type('100014');
  await press(login, 'Enter');
  await login.keyboard.type('practice');
  // what is still missing has the focus each time
  await press(login, 'Enter');
  // Space goes to whatever has the focus, so it must wait until the checkbox has it.
  await until('the agreement', () =>
    login.evaluate(() => !!document.activeElement?.matches('input[type=checkbox], [role=checkbox]')),
  );
  await press(login, 'Space', 'Enter');
  await until('the end of the login window', () => login.isClosed(), 60_000);

  const main = await terminal.page('main');
  onTestFailed(async () => {
    await main.screenshot({ path: join(root, '.run', 'failed', 'morning.png') });
  });
  const atCode = () => main.evaluate(() => !!document.activeElement?.matches('[data-field=stock] input'));
  const dialog = (name: string) => main.getByRole('dialog', { name });
  const orders = () => practice.exchange.instrs.size;

  // the account whose instructions he passes himself
  await until('the code field', atCode);
  await main.locator('.accounts-panel .GridRow').first().waitFor();
  await press(main, 'Alt+2', 'ArrowDown', 'ArrowDown', 'Space', 'Alt+1');
  await main.keyboard.type('600519');
  await main.locator('[data-field=stock]').getByText('兰皋航运').waitFor();
  // An empty value counts as not yet there, so this waits until a price has been filled in.
  await until('the price', () => main.locator('[data-field=price] input').inputValue());
  // The quantities are 300 and 400, since order is 1 and then 2. The same number is the count the
  // exchange must have reached before the next round begins.
  for (const order of [1, 2]) {
    await press(main, 'Enter', 'Enter');
    // the same order again at once would be a key that bounced
    await main.keyboard.type(`${order + 2}00`);
    await press(main, 'Enter');
    await dialog('分发提醒').waitFor();
    await press(main, 'Enter');
    await dialog('下单确认').getByText('通过').first().waitFor();
    await press(main, 'Enter');
    await until('the order', () => orders() === order);
    await until('the next order', atCode);
  }
  const row = (text: string) => main.locator('.list-tab:visible [role=row]', { hasText: text });
  await until('both in the list', async () => (await row('未审批').count()) === 2);

  await press(main, 'Alt+3', 'Enter');
  await dialog('指令委托明细').waitFor();
  await press(main, 'Escape', 'F5');
  await dialog('撤单确认').waitFor();
  await press(main, 'Enter');
  await row('已撤销').waitFor();

  await press(main, 'Alt+0');
  await main.keyboard.type('zlgl');
  await main.getByRole('option', { name: '指令管理' }).waitFor();
  await press(main, 'Enter');
  await main.locator('.instr-manage [role=row][aria-selected=true]').waitFor();
  await press(main, 'F10');
  await dialog('指令审批').waitFor();
  await press(main, 'Enter');
  // Of the two orders one was cancelled, so the tab of those that passed counts 1.
  await main.getByRole('tab', { name: /^1\s*已通过/ }).waitFor();
  // Cancelling takes nothing out of the exchange's map and approving adds nothing to it, so both
  // orders are still counted.
  expect(orders()).toBe(2);
}, 180_000);

it('begins with the work though its page comes later than anybody waits', async () => {
  const { terminal } = await begin();
  const main = await terminal.page('main');
  // The route has to stand before the login, which is what makes the page ask for the script. Ten
  // seconds are enough to bring up the timeout message, and the tab must still come after it.
  await main.route(/plugin-PBTrade-.*\.js/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 10_000));
    await route.continue();
  });
  await logIn(terminal, 100014);
  await main.getByText('插件加载超时').waitFor();
  await main.getByRole('tab', { name: '单券指令' }).waitFor();
}, 180_000);
