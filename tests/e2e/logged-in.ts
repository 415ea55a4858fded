import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll } from 'vitest';
import { type Practice, startPractice } from '../../practice/node/practice';
import { type RunningTerminal, startTerminal, until } from './terminal';

export interface LoggedIn {
  practice: Practice;
  terminal: RunningTerminal;
  /** The main window's page. */
  main: Page;
}

/** For all tests of a file: a practice firm of its own, and a terminal in which a user has logged in. */
export function logInFirst(account: number, firm: { quotesEvery?: number } = {}): LoggedIn {
  const running = {} as LoggedIn;
  let folder = '';
  beforeAll(async () => {
    folder = mkdtempSync(join(tmpdir(), 'logged-in-'));
    running.practice = await startPractice({ folder, ...firm });
    const { origin, sites } = running.practice;
    const env = { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) };
    running.terminal = await startTerminal({ userData: join(folder, 'user'), env });
    running.main = await running.terminal.page('main');
    const login = await running.terminal.page('login');
    await login.getByLabel('账户').fill(String(account));
    await login.getByLabel('密码', { exact: true }).fill('practice');
    await login.getByLabel('已阅读并同意').check();
    await login.getByLabel('密码', { exact: true }).press('Enter');
    await until('the end of the login window', () => login.isClosed(), 60_000);
  });
  afterAll(async () => {
    await running.terminal?.stop();
    await running.practice?.stop();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  });
  return running;
}
