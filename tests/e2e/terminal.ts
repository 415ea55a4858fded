// Starts the built terminal as a user would have it, without a display, and gives its windows to a test.
import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { PRACTICE_SIGNING_KEY } from '../../practice/common/addresses';
import { control } from './control';

export const root = join(import.meta.dirname, '../..');

export interface TerminalOptions {
  /** Given to start again on what an earlier run has left. */
  userData?: string;
  env?: Record<string, string>;
  args?: string[];
}

export interface RunningTerminal {
  readonly userData: string;
  readonly process: ChildProcess;
  /** The window whose page has this name: "login", "main", "dialog". */
  page(name: string): Promise<Page>;
  pages(): Page[];
  log(): string;
  /** A page that crashed is known again only to who comes after it. */
  reconnect(): Promise<void>;
  /** It ends and starts itself anew. From then on that run is meant. */
  followRestart(): Promise<void>;
  /** Ends it as a user's system would; answers what was still running three seconds later. */
  stop(signal?: NodeJS.Signals): Promise<string[]>;
}

/** The same Chromium without what only windows on a screen need: a terminal starts with a quarter less work. */
const unseenBrowser = ['/usr/lib/chromium/chromium-headless-shell'].find(existsSync);

export async function startTerminal(options: TerminalOptions = {}): Promise<RunningTerminal> {
  const userData = options.userData ?? mkdtempSync(join(tmpdir(), 'ombrel-'));
  const isSeen = options.env?.['NOVRA_HEADLESS'] === '';
  const program = !isSeen && !process.env['NOVRA_CHROMIUM'] && unseenBrowser;
  const child = spawn(process.execPath, ['dist/node/main.js', ...(options.args ?? [])], {
    cwd: root,
    env: {
      ...process.env,
      ...{ NOVRA_USER_DATA: userData, NOVRA_HEADLESS: '1', NOVRA_DEBUG_PORT: '0' },
      NOVRA_AMA_FEED: join(root, 'dist/node/ama-feed.js'),
      SIGNING_KEY: PRACTICE_SIGNING_KEY,
      ...(program && { NOVRA_CHROMIUM: program }),
      ...options.env,
    },
    stdio: process.env['NOVRA_TEST_OUTPUT'] ? 'inherit' : 'ignore',
  });
  const endAll = () => void child.kill('SIGKILL');
  process.once('exit', endAll);
  const port = await debugPort(userData, () => child.exitCode).catch((error) => {
    endAll();
    throw error;
  });
  let browser = await control(port, isSeen);
  const pages = () => browser.contexts().flatMap((context) => context.pages());
  return {
    userData,
    process: child,
    pages,
    async page(name) {
      const isAsked = (page: Page) => new URL(page.url()).pathname.endsWith(`/${name}.html`);
      const page = await until(`page "${name}"`, () => pages().find(isAsked));
      await page.waitForFunction(() => 'OB' in window);
      return page;
    },
    log: () => readLogs(userData),
    async reconnect() {
      await browser.close();
      browser = await control(port, isSeen);
    },
    async followRestart() {
      const started = Date.now();
      // before that it logs in, and fetches a version
      await until('the end of the first run', () => child.exitCode !== null, 60_000);
      await browser.close().catch(() => {});
      browser = await control(await debugPort(userData, () => null, started), isSeen);
    },
    async stop(signal = 'SIGTERM') {
      const exited = new Promise((resolve) => child.once('exit', resolve));
      process.off('exit', endAll);
      if (child.exitCode === null && child.signalCode === null) {
        child.kill(signal);
        await Promise.race([exited, new Promise((resolve) => setTimeout(resolve, 3000))]);
      }
      // one that it has started itself is nobody's child
      const programs = processesOf(userData).filter((one) => one.includes('dist/node/main.js'));
      for (const one of programs) process.kill(Number.parseInt(one, 10), signal);
      await browser.close().catch(() => {});
      // on a busy machine one that is still starting hears late that the others have gone
      const left = await until('nothing left', () => (processesOf(userData).length ? undefined : []), 10_000).catch(
        () => processesOf(userData),
      );
      if (!options.userData) rmSync(userData, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
      return left;
    },
  };
}

/** The main window is the user's when it ends. */
export async function logIn(terminal: RunningTerminal, account: number): Promise<void> {
  const login = await terminal.page('login');
  await login.getByLabel('账户').fill(String(account));
  await login.getByLabel('密码', { exact: true }).fill('practice');
  await login.getByLabel('已阅读并同意').check();
  await login.getByLabel('密码', { exact: true }).press('Enter');
  await until('the end of the login window', () => login.isClosed(), 60_000);
}

/** Who asks for a file next gets this one: the operating system's own window is nobody's to click here. */
export async function answerWithFile(page: Page, path: string): Promise<void> {
  await page.evaluate((file) => {
    const { ipc } = (window as unknown as { OB: { ipc: { invoke(...given: unknown[]): Promise<unknown> } } }).OB;
    const { invoke } = ipc;
    ipc.invoke = (...given) => {
      if (given[1] !== 'showOpenDialog') return invoke.apply(ipc, given);
      ipc.invoke = invoke;
      return Promise.resolve({ canceled: false, filePaths: [file] });
    };
  }, path);
}

/** Answers the terminal's own question for a folder. */
export async function answerWithFolder(page: Page, folder: string): Promise<void> {
  const path = page.getByRole('textbox', { name: '文件夹', exact: true });
  await path.fill(folder);
  await path.press('Enter');
  await page.getByRole('button', { name: '选择该文件夹' }).click();
}

/** The field has it a moment after the question has gone: what is pressed before that knows of no folder. */
export async function chooseFolder(field: Locator, folder: string): Promise<void> {
  await field.click();
  await answerWithFolder(field.page(), folder);
  await until('the folder in its field', async () => (await field.inputValue()) === folder);
}

/** Keys as hands press them: a button takes two clicks within 50 ms for one. */
export async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) {
    await page.keyboard.press(key);
    await new Promise((resolve) => setTimeout(resolve, 60));
  }
}

/** As somebody who has seen the row in its place: one that has just come there is left alone. */
export async function doubleClick(row: Locator): Promise<void> {
  await row.waitFor();
  await row.page().waitForTimeout(600);
  await row.dblclick();
}

/** Looks less often at what takes longer: each look is work for the terminal, too. */
export async function until<T>(
  what: string,
  look: () => T | undefined | Promise<T | undefined>,
  ms = 20_000,
): Promise<T> {
  const begin = Date.now();
  for (;;) {
    const found = await look();
    if (found) return found;
    const waited = Date.now() - begin;
    if (waited > ms) throw new Error(`Waited ${ms} ms in vain for ${what}`);
    await new Promise((resolve) => setTimeout(resolve, Math.min(Math.max(20, waited / 10), 100)));
  }
}

async function debugPort(userData: string, exitCode: () => number | null, started = Date.now()): Promise<string> {
  const port = await until(
    'Chromium',
    () => {
      if (exitCode() !== null) throw new Error(`The terminal ended with ${exitCode()}\n${readLogs(userData)}`);
      const folder = existsSync(userData) ? readdirSync(userData).filter((name) => name.startsWith('chromium')) : [];
      const files = folder.map((name) => join(userData, name, 'DevToolsActivePort')).filter(existsSync);
      // earlier runs and other instances have left theirs
      const file = files.find((path) => statSync(path).mtimeMs > started);
      return file && readFileSync(file, 'utf8').trim().split('\n')[0];
    },
    60_000,
  );
  return `http://127.0.0.1:${port}`;
}

function readLogs(userData: string): string {
  const folder = join(userData, 'log');
  if (!existsSync(folder)) return '';
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.log'))
    .map((name) => readFileSync(join(folder, name), 'utf8'))
    .join('\n');
}

/** What still runs of a terminal with this user data: its processes have it in their environment or arguments. */
function processesOf(userData: string): string[] {
  const all = readdirSync('/proc').filter((name) => /^\d+$/.test(name) && name !== String(process.pid));
  return all.flatMap((pid) => {
    const [args, env] = ['cmdline', 'environ'].map((name) => read(`/proc/${pid}/${name}`));
    return args && `${args}${env}`.includes(userData) ? [`${pid} ${args.replaceAll('\0', ' ')}`] : [];
  });
}

function read(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    // it ended meanwhile
    return '';
  }
}
