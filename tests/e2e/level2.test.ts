/*
 * Follows one subscription to an order book from the page to the firm and back, then logs the
 * quote account out and in again through the settings. At the end it searches the settings dialog
 * and the terminal's data folder for the password.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { logInFirst, main } from './logged-in';
import { until } from './terminal';

// Books of the second quote level, from the firm's servers to the window of a day trader.

const running = logInFirst(100008, {
  ...{ projects: 60, quotesEvery: 100 },
  prepare: () => main.locator('.bar-item.active').waitFor(),
});

interface Heard {
  type?: string;
  bids?: number;
  errno?: number;
}

it('logs in by itself when somebody wants a book, and again by hand; no password is written down', async () => {
  await main.evaluate(`globalThis.heard = []; import('@ob/renderer').then(({ QuoteSub }) => QuoteSub.sub(
    { code: '000001', market: '0', type: 'order' },
    ({ type, l2Type, data }) => heard.push({ type, l2Type, bids: data.body?.bidPrice.length }),
    ({ errno }) => heard.push({ errno }),
  ))`);
  // Empties the list with each look, so a poll sees only what came since the last one. Errors are
  // heard too, but have no bids and don't end the wait.
  const heard = () => main.evaluate<Heard[]>('heard.splice(0)');
  await until('a book', async () => (await heard()).some(({ bids }) => bids === 10));

  await main.getByRole('button', { name: '系统设置' }).click();
  const settings = main.getByRole('dialog', { name: '系统设置' });
  await settings.getByRole('tab', { name: '行情' }).click();
  await settings.getByRole('tab', { name: '极速行情Plus' }).click();
  await settings.getByText('账户已登录').waitFor();
  await settings.getByRole('button', { name: '退出登录' }).click();
  await settings.getByRole('button', { name: '登录', exact: true }).click();
  await settings.getByText('账户已登录').waitFor();
  expect(await settings.getByText('secret-of').count()).toBe(0);

  const { userData } = running.terminal;
  const files = readdirSync(userData, { recursive: true, encoding: 'utf8' }).map((name) => join(userData, name));
  // The terminal is still running and may delete a file after it was listed; such a one is left
  // out.
  const texts = files.filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile());
  expect(texts.filter((path) => readFileSync(path).includes('secret-of-'))).toEqual([]);
  // Without this, an empty listing would pass the search above.
  expect(texts.length).toBeGreaterThan(10);
});
