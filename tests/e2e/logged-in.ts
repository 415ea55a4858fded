import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeEach } from 'vitest';
import { type Practice, startPractice } from '../../practice/node/practice';
import { beginAnew, end, type Left, leave, type Running, takeLeft } from './left-terminal';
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
  /** The terminal is the firm's back office. */
  isBackOffice?: boolean;
  /** Brings the terminal to where any test of the file can begin. */
  prepare?: () => unknown;
}

/**
 * For all tests of a file: a practice firm of its own, and a terminal in which a user has logged in. After a test that
 * failed both begin anew, so that neither its second try nor the next test stumbles over what it has left. What it looked like is in .run/failed.
 * Half of a start are the terminal's programs: the next file of the same worker has them again, without any settings, and
 * with its own firm at the old one's addresses.
 */
export function logInFirst(account: number, { prepare, isBackOffice = false, ...firm }: Beginning = {}): LoggedIn {
  const running = { restart } as LoggedIn;
  /** What is there of it: a start may end in the middle. */
  let own: Partial<Running> = {};
  let isReady = false;
  async function begin(userData: string): Promise<void> {
    const { origin, sites } = practice;
    const env = { NOVRA_PRACTICE: JSON.stringify({ origin, sites }), NOVRA_BACK_OFFICE: isBackOffice ? '1' : '' };
    own.terminal = await startTerminal({ userData, env });
  }
  async function enter(prepare?: () => unknown): Promise<void> {
    running.terminal = own.terminal!;
    main = await running.terminal.page('main');
    const ready = logIn(running.terminal, account)
      // its pages are all one plugin's, which finds its way once it is there
      .then(() => (isBackOffice ? main.getByRole('tab').first().waitFor() : undefined))
      .then(() => prepare?.());
    await Promise.race([ready, firstError(main)]);
  }
  async function restart(): Promise<void> {
    await running.terminal.stop();
    await begin(running.terminal.userData);
    await enter();
  }
  async function start(left?: Left): Promise<void> {
    own = { isBackOffice, ...(left && { terminal: left.terminal }), folder: mkdtempSync(join(tmpdir(), 'logged-in-')) };
    const places = left?.places;
    own.practice = practice = await startPractice({ securities: 1200, ...firm, folder: own.folder!, places });
    await (left ? beginAnew(left.terminal) : begin(mkdtempSync(join(tmpdir(), 'ombrel-'))));
    await enter(prepare);
  }
  /** What was left may be of no use, as when somebody else has taken its firm's address: that is no fault of the test. */
  async function startSomehow(): Promise<void> {
    const left = await takeLeft(isBackOffice);
    if (!left) return start();
    await start(left).catch(async (error) => {
      console.warn('The terminal that was left is of no use:', error);
      await stop();
      await start();
    });
  }
  async function stop(): Promise<void> {
    await (isReady ? leave(own as Running) : end(own));
    own = {};
  }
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
    await startSomehow().catch((error) => {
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
