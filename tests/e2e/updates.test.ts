/*
 * Starts the whole program against a practice firm that offers an update, and follows it through
 * the restart into the new version or back to the old one. Each test has its own firm and user
 * folder and goes the same way: set the fault that describes the update, wait until it is ready,
 * then begin and log in. The versions are read from the running page, and what remains of the
 * update from the user's folder.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type Practice, startPractice } from './firm';
import { type RunningTerminal, startTerminal, until } from './terminal';

/**
 * Exists inside the program's pages, so it can be used within evaluate and not in the test itself.
 */
declare const OB: {
  env: Record<string, string>;
  config: { get(key: string): unknown; set(key: string, value: unknown): void };
};

// each starts the program several times
vi.setConfig({ testTimeout: 120_000 });
afterAll(() => vi.resetConfig());

let folder: string;
let userData: string;
let practice: Practice;
let terminal: RunningTerminal;

/**
 * Not a part of beforeEach, because the offer has to be in place before the program starts. Home
 * and configuration point into the temporary folder, which keeps the machine's own settings out of
 * it.
 */
async function begin(): Promise<void> {
  const { origin, sites } = practice;
  const env = { NOVRA_PRACTICE: JSON.stringify({ origin, sites }), XDG_CONFIG_HOME: folder, HOME: folder };
  terminal = await startTerminal({ userData, env });
}

/**
 * With goesOn the automatic login is ticked, so that the program can log in again after its
 * restart. Returns without waiting for the main window, since an offer may come first.
 */
async function logIn(goesOn = true) {
  const login = await terminal.page('login');
  await login.getByLabel('账户').fill('100001');
  await login.getByLabel('密码', { exact: true }).fill('practice');
  await login.getByLabel('已阅读并同意').check();
  if (goesOn) await login.getByLabel('自动登录').check();
  await login.getByLabel('密码', { exact: true }).press('Enter');
  return login;
}

/**
 * The version that runs, then the one that came with the program. An update changes the first
 * alone: afterwards it reads 90.1.0 beside the former version.
 */
const versionOf = async () =>
  (await terminal.page('main')).evaluate(() => [OB.env['CONTENT_VERSION'], OB.env['PACKAGE_CONTENT_VERSION']]);
/**
 * The login is over when no open page has its address any more.
 */
const isIn = () =>
  until('the main window', () => !terminal.pages().some((page) => page.url().includes('/login.html')), 60_000);

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'updates-'));
  userData = join(folder, 'user');
  practice = await startPractice({ folder: join(folder, 'firm'), projects: 12, securities: 1200 });
});
// The programs stop first, as they use the folder. The removal is repeated for files that are
// briefly still held.
afterEach(async () => {
  await terminal?.stop();
  await practice.stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
});

it('goes from an offered version to its main window, with everything as it was', async () => {
  practice.faults.add({ kind: 'update', text: 'content' });
  await practice.updates.ready();
  await begin();
  const [before] = await versionOf();
  const login = await logIn();
  // who presses on while he waits has agreed to nothing
  const offer = login.getByText('发现新版本');
  // Looks before it presses, so the last Enter falls when the offer is already visible. The button
  // must still be there afterwards.
  for (let isSeen = false; !isSeen; ) {
    isSeen = await offer.isVisible();
    await login.keyboard.press('Enter');
    await login.waitForTimeout(100);
  }
  expect(await login.getByRole('button', { name: '立即更新' }).isVisible()).toBe(true);
  // A value of the user's own, set before the update and looked for after it.
  await (await terminal.page('main')).evaluate(() => OB.config.set('mine', 'as it was'));
  await login.getByRole('button', { name: '立即更新' }).click();
  await terminal.followRestart();
  expect(await versionOf()).toEqual(['90.1.0', before]);
  const main = await terminal.page('main');
  // it stays for a few seconds
  await Promise.all([main.getByText('Ombrel已更新至版本90.1.0').waitFor(), isIn()]);
  expect(await main.evaluate(() => OB.config.get('mine'))).toBe('as it was');
  expect(readdirSync(join(userData, 'update')).filter((name) => name.startsWith('update'))).toEqual([]);

  // help tells of it, and has the logs of other days cleared away
  const old = join(userData, 'log', '20200101', 'sys');
  mkdirSync(old, { recursive: true });
  await main.evaluate(
    `import('@ob/renderer').then(({ host }) => host.settingsMenu.open({ menuId: 'HelpIcon', subMenuId: 'version' }))`,
  );
  await main.getByText('版本号: 90.1.0').waitFor();
  await main.getByRole('tab', { name: '日志', exact: true }).click();
  await main.getByRole('button', { name: '清理所有日志' }).click();
  await main.getByText('清理成功').waitFor();
  // The folder of another day is gone, while the log folder isn't empty.
  expect([existsSync(old), readdirSync(join(userData, 'log')).length > 0]).toEqual([false, true]);
});

it('refuses a damaged version', async () => {
  practice.faults.add({ kind: 'update', text: 'damaged forced content' });
  await practice.updates.ready();
  await begin();
  // No automatic login here, as this test ends at the login window.
  const login = await logIn(false);
  await login.getByText('更新未完成：升级包校验未通过，已删除，请重试').waitFor();
  // The version is forced, so its failure must not open a way to go on without it.
  expect(await login.getByRole('button', { name: '继续登录' }).count()).toBe(0);
  expect(existsSync(join(userData, 'update', 'update.json'))).toBe(false);
});

it('gives a version that never starts up for the old one', async () => {
  practice.faults.add({ kind: 'update', text: 'dead forced content' });
  await practice.updates.ready();
  await begin();
  const [before] = await versionOf();
  await logIn();
  await terminal.followRestart();
  expect((await versionOf())[0]).toBe(before);
  // it logs in by itself, but doesn't begin the same again
  const again = await terminal.page('login');
  await again.getByText('上次更新到该版本没有成功').waitFor();
  await again.getByRole('button', { name: '继续登录' }).click();
  await isIn();
  expect(terminal.log()).toContain('新版本 90.2.0 未能启动，已恢复为原版本');
  const settings = readFileSync(join(userData, 'main.config-5.1'), 'utf8');
  expect(settings).not.toContain('RidevLogin-AutoLogin');
});
