import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeEach } from 'vitest';
import { type Practice, startPractice } from '../../practice/node/practice';
import { logIn, type RunningTerminal, root, startTerminal } from './terminal';

/** The firm and the main window's page that the running test has. They change when both begin anew. */
export let practice: Practice;
export let main: Page;

export interface LoggedIn {
  terminal: RunningTerminal;
  /** Ends the terminal, and logs in to another one on what it has left. */
  restart(): Promise<void>;
}

interface Beginning {
  quotesEvery?: number;
  /** How many accounts the firm has, 300 unless told. Each is loaded after the login, beside what is tested; for most 60 are enough. */
  projects?: number;
  /** How many securities of each series it has: 1200 unless told. */
  securities?: number;
  /** Brings the terminal to where any test of the file can begin. */
  prepare?: () => unknown;
}

/**
 * For all tests of a file: a practice firm of its own, and a terminal in which a user has logged in. After a test that
 * failed both begin anew, so that neither its second try nor the next test stumbles over what it has left. What it looked like is in .run/failed.
 */
export function logInFirst(account: number, { prepare, ...firm }: Beginning = {}): LoggedIn {
  const running = { restart } as LoggedIn;
  const ends: (() => unknown)[] = [];
  const stop = async () => {
    while (ends.length) await ends.pop()!();
  };
  let userData = '';
  async function begin(prepare?: () => unknown): Promise<void> {
    const { origin, sites } = practice;
    const env = { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) };
    running.terminal = await startTerminal({ userData, env });
    main = await running.terminal.page('main');
    const ready = logIn(running.terminal, account).then(() => prepare?.());
    await Promise.race([ready, firstError(main)]);
  }
  async function restart(): Promise<void> {
    await running.terminal.stop();
    await begin();
  }
  async function start(): Promise<void> {
    const folder = mkdtempSync(join(tmpdir(), 'logged-in-'));
    ends.push(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }));
    practice = await startPractice({ folder, securities: 1200, ...firm });
    ends.push(practice.stop);
    ends.push(() => running.terminal?.stop());
    userData = join(folder, 'user');
    await begin(prepare);
  }
  let isReady = false;
  const vain: unknown[] = [];
  beforeEach(async ({ task, onTestFailed }) => {
    onTestFailed(async () => {
      isReady = false;
      const path = join(root, '.run', 'failed', `${task.name.replaceAll('/', ' ')}.png`);
      await main?.screenshot({ path, timeout: 5000 }).catch(() => {});
    });
    if (isReady) return;
    await stop();
    // the other tests would learn nothing new
    if (vain.length > 1) throw vain[0];
    await start().catch((error) => {
      vain.push(error);
      throw error;
    });
    vain.length = 0;
    isReady = true;
  });
  afterAll(stop);
  return running;
}

/** A page that breaks while everything begins says so at once: what is waited for would never come. */
async function firstError(page: Page): Promise<never> {
  const later = new Promise<Error>((resolve) => page.once('pageerror', resolve));
  const [earlier] = await page.pageErrors();
  const error = earlier ?? (await later);
  throw new Error(`The main window's page broke: ${error.stack ?? error.message}`);
}
