import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeEach } from 'vitest';
import { type Practice, startPractice } from './firm';
import { beginAnew, end, type Left, leave, type Running, takeAsItIs, takeLeft } from './left-terminal';
import { logIn, press, type RunningTerminal, root, startTerminal, until } from './terminal';

/** The firm and the main window's page that the running test has. They change when both begin anew. */
export let practice: Practice;
export let main: Page;
/** How many instructions were there when the terminal was prepared. */
let known = 0;
/** The instructions since. */
export const placed = () => [...practice.exchange.instrs.values()].slice(known);

export interface LoggedIn {
  terminal: RunningTerminal;
  /** Ends the terminal, and logs in to another one on what it has left. */
  restart(): Promise<void>;
}

/** Who is logged in to the terminal that was left, and at which firm: another file knows of none. */
let standing = '';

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
 * Half of the rest is the login. Where a file has others in its folder run one after the other, each with its tests, those
 * that name the same user and firm go on in one terminal: each only `prepare`s it.
 */
export function logInFirst(account: number, { prepare, isBackOffice = false, ...firm }: Beginning = {}): LoggedIn {
  const running = { restart } as LoggedIn;
  const who = [account, isBackOffice, firm.projects, firm.quotesEvery, firm.securities].join();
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
    // traders are tested beginning with their work; the back office does so wherever its firm has the others begin
    const kind = { securities: 1200, beginsAtHome: isBackOffice, ...firm };
    own.practice = practice = await startPractice({ ...kind, folder: own.folder!, places });
    known = 0;
    await (left ? beginAnew(left.terminal) : begin(mkdtempSync(join(tmpdir(), 'ombrel-'))));
    await enter(prepare);
  }
  async function goOn(left: Running): Promise<void> {
    own = left;
    running.terminal = left.terminal;
    known = practice.exchange.instrs.size;
    await tidyUp();
    if (!isBackOffice) await beginOrder();
    await prepare?.();
  }
  /** What was left may be of no use, as when somebody else has taken its firm's address: that is no fault of the test. */
  async function startSomehow(): Promise<void> {
    const same = who === standing && takeAsItIs();
    const left = same ? undefined : await takeLeft(isBackOffice);
    if (!same && !left) return start();
    await (same ? goOn(same) : start(left)).catch(async (error) => {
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
  afterAll(async () => {
    standing = isReady ? who : '';
    await stop();
  });
  return running;
}

/** Takes back what was done to the firm, and closes what is open as its user would. */
export async function tidyUp(): Promise<void> {
  practice.faults.clear();
  const open = main.locator('dialog[open]');
  // a terminal in which one stays is begun anew
  await until('the end of all questions', async () => {
    if (!(await open.count())) return true;
    await press(main, 'Escape');
    return false;
  });
  await closeMessages();
}

/** Failures stay until their user has seen them, and all others for as long as his mouse is there. */
export async function closeMessages(): Promise<void> {
  const close = main.locator('.tm-message').getByLabel('关闭');
  const press = () => close.first().click({ timeout: 1000 });
  // some go by themselves meanwhile
  await until('the end of all messages', async () => {
    if (!(await close.count())) return true;
    await press().catch(() => undefined);
    return false;
  });
}

/** Leads to the page with which a trader begins, and takes what was typed and ticked there back. */
async function beginOrder(): Promise<void> {
  const isTrader = await main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU, User }) => {
    const isTrader = User.hasMenu(PB_MENU.SINGLE_INST);
    if (isTrader) void host.router.navigateTo(PB_MENU.SINGLE_INST);
    return isTrader;
  })`);
  if (!isTrader) return;
  await main.getByRole('tab', { name: '单券指令', selected: true }).waitFor();
  // its price goes with it
  await main.locator('.order-form:visible [data-field=stock] input').fill('');
  const accounts = main.locator('.accounts-panel:visible');
  await accounts.getByLabel('搜索账户').fill('');
  const ticked = accounts.locator('.GridRow.checked .check_box');
  /** One that is drawn below the edge can't be clicked yet. */
  const untick = () =>
    ticked
      .first()
      .click({ timeout: 500 })
      .then(
        () => true,
        () => false,
      );
  let step = 0;
  await until('no ticked account', async () => {
    if ((await accounts.locator('.count i').textContent()) === '0') return true;
    // the list draws those that are seen, a moment after its wheel has turned
    await accounts.locator('.TbodyWrap').hover();
    await main.mouse.wheel(0, step++ % 40 ? 250 : -1e6);
    await main.evaluate('new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))');
    for (let isGone = true; isGone && (await ticked.count()); ) isGone = await untick();
    return false;
  });
  if (step) await main.mouse.wheel(0, -1e6);
}

/** A page that breaks while everything begins says so at once: what is waited for would never come. */
async function firstError(page: Page): Promise<never> {
  const later = new Promise<Error>((resolve) => page.once('pageerror', resolve));
  const [earlier] = await page.pageErrors();
  const error = earlier ?? (await later);
  throw new Error(`The main window's page broke: ${error.stack ?? error.message}`);
}
