// Windows on a real screen, where Chromium opens them in other ways than without one, and a window manager has its say.
import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import type { Bridge } from '../../shared/page/bridge';
import { type Practice, startPractice } from './firm';
import { logIn, type RunningTerminal, startTerminal, until } from './terminal';

/**
 * Exists only inside the pages: functions handed to evaluate run there, and this line merely tells
 * the type checker.
 */
declare const OB: Bridge;

/**
 * Both groups of tests are skipped unless all three programs are installed.
 */
const isThere = ['Xvfb', 'openbox', 'fluxbox'].every((program) => existsSync(join('/usr/bin', program)));

/** For terminals in which nobody logs in: one of its own would cost each as much as its windows. */
let practice: Practice;
const firm = mkdtempSync(join(tmpdir(), 'practice-'));
beforeAll(async () => {
  practice = await startPractice({ folder: firm, projects: 12, securities: 1200 });
});
afterAll(async () => {
  // Without a value if the start failed; the folder is to go all the same.
  await practice?.stop();
  rmSync(firm, { recursive: true, force: true });
});

interface Screen {
  env: Record<string, string>;
  close(): void;
}

/**
 * Starts an X server and then a window manager on it. The shared practice firm must be running
 * already, since its origin and sites go into the environment for the terminal.
 */
async function openScreen(manager: string, size: string): Promise<Screen> {
  const home = mkdtempSync(join(tmpdir(), 'screen-'));
  // With -displayfd the server picks a free display by itself and writes its number to descriptor
  // 3 once it can be used, so that no number has to be agreed on between runs.
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', `${size}x24`], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  // Waiting for the number is also waiting for the server to be ready. It comes with a line break:
  // "99\n" becomes ":99".
  const display = await new Promise((resolve) => server.stdio[3]?.once('data', (text) => resolve(`:${text}`.trim())));
  const env = { DISPLAY: String(display) };
  const { origin, sites } = practice;
  // An empty home keeps the settings of whoever runs the tests away from the window manager, which
  // could place windows differently.
  const managing: ChildProcess = spawn(manager, { env: { ...process.env, ...env, HOME: home }, stdio: 'ignore' });
  return {
    env: { ...env, NOVRA_HEADLESS: '', NOVRA_PRACTICE: JSON.stringify({ origin, sites }) },
    // Uses no "this", so it can be handed on as a bare function, as the tests below do.
    close() {
      for (const one of [managing, server]) one.kill();
      rmSync(home, { recursive: true, force: true });
    },
  };
}

const sizeOf = (page: Page) => page.evaluate(() => [innerWidth, innerHeight]);

/** Wholly on the screen, and half a second later still. */
async function staysInSight(page: Page): Promise<void> {
  const isInSight = () =>
    page.evaluate(
      () =>
        screenX >= 0 && screenY >= 0 && screenX + innerWidth <= screen.width && screenY + innerHeight <= screen.height,
    );
  // One look out of sight ends the round, and the next begins again at zero. A window that opens
  // in place and is then moved by the window manager therefore does not pass on its first good
  // look.
  await until('the window in sight', async () => {
    for (let look = 0; look < 10; look++) {
      if (!(await isInSight())) return false;
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    return true;
  });
}

describe.skipIf(!isThere)('whoever manages the windows', () => {
  // What has to be undone, as a stack. The last thing pushed goes first, one after the other: the
  // terminal stops, then its screen closes, and at the end its folder is removed, when the
  // terminal no longer writes to it. Push in the opposite order.
  const ends: (() => unknown)[] = [];
  afterEach(async () => {
    while (ends.length) await ends.pop()!();
  });

  it.each([
    ['openbox', '1366x768'],
    ['fluxbox', '1366x768'],
    ['fluxbox', '1920x1080'],
  ])('the login window is in sight, and after it the main window: %s, %s', async (manager, size) => {
    const screen = await openScreen(manager, size);
    const userData = mkdtempSync(join(tmpdir(), 'docked-'));
    // Files may still be appearing in the folder while it is removed, hence the retries.
    ends.push(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }), screen.close);
    // the last one may have been larger
    writeFileSync(join(userData, 'shell-1.json'), JSON.stringify({ screen: { width: 1920, height: 1080 } }));
    const terminal = await startTerminal({ env: screen.env, userData });
    ends.push(terminal.stop);
    await staysInSight(await terminal.page('login'));
    const main = await terminal.page('main');
    // A page cannot tell whether its window is minimized; the browser can, over the DevTools
    // protocol.
    const browser = await main.context().newCDPSession(main);
    const isAway = async () => (await browser.send('Browser.getWindowForTarget')).bounds.windowState === 'minimized';
    // The main window has to be seen minimized first, or else the wait after the login message
    // could be over before the message had any effect.
    await until('the main window out of the way', isAway);
    // Nobody logs in here: this message alone makes the terminal go on as after a login.
    await main.evaluate(() => OB.ipc.send('app:login-finished', 7));
    await until('the main window', async () => !(await isAway()));
    await staysInSight(main);
    const [width, height] = await sizeOf(main);
    // 1440 by 900 fits on the large screen but not on one of 1366 by 768, where the window takes
    // the full width and at least 701 of the 768 pixels in height, leaving up to 67 for bars.
    if (size === '1920x1080') expect([width, height]).toEqual([1440, 900]);
    // all but the bars of the system
    else await until('a full screen', () => main.evaluate(() => innerWidth === 1366 && innerHeight > 700));
  });

  it('the main window opens as large as its user left it', async () => {
    const screen = await openScreen('openbox', '1600x1000');
    const userData = mkdtempSync(join(tmpdir(), 'left-'));
    ends.push(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }), screen.close);
    // Both starts use the same folder, which is how the second can know what the first has kept.
    const start = async (env: Record<string, string>) => {
      const terminal = await startTerminal({ env, userData });
      ends.push(terminal.stop);
      await logIn(terminal, 100004);
      const main = await terminal.page('main');
      await staysInSight(main);
      return { terminal, main };
    };
    const first = await start(screen.env);
    expect(await sizeOf(first.main)).toEqual([1440, 900]);
    const browser = await first.main.context().newCDPSession(first.main);
    const { windowId } = await browser.send('Browser.getWindowForTarget');
    await browser.send('Browser.setWindowBounds', { windowId, bounds: { width: 1210, height: 760 } });
    // Object() turns a setting that is not there yet into an empty object, so that the poll goes
    // on instead of throwing.
    const stored = () => first.main.evaluate(() => Object(OB.config.get('Settings::restoreParam')).width === 1210);
    // Stopping before the size is stored would leave the second start nothing to restore.
    await until('the size', stored);
    await first.terminal.stop();
    // as somebody has it who has set up nothing: with a firm of its own
    const { main } = await start({ ...screen.env, NOVRA_PRACTICE: '' });
    expect(await sizeOf(main)).toEqual([1210, 760]);
    // two starts with two logins
  }, 120_000);
});

// One screen and one terminal serve these tests, and their order matters: the first ends the login
// and so brings up the main window that the others use.
describe.skipIf(!isThere)('on a screen', () => {
  let screen: Screen;
  let terminal: RunningTerminal;

  beforeAll(async () => {
    screen = await openScreen('openbox', '1600x1000');
    terminal = await startTerminal({ env: screen.env });
  });
  afterAll(async () => {
    await terminal?.stop();
    screen?.close();
  });

  it('the login window stands in the middle, and the main window is there when the login ends', async () => {
    const login = await terminal.page('login');
    const main = await terminal.page('main');
    // Centred on 1600 pixels, a window 1011 wide starts at about 294 and ends at about 1305, well
    // within these limits.
    await until('the place', () => login.evaluate(() => screenX > 200 && screenX + innerWidth < 1400));
    expect(await sizeOf(login)).toEqual([1011, 533]);
    expect(await login.getByLabel('关闭').isVisible()).toBe(false);
    await main.evaluate(() => OB.ipc.send('app:login-finished', 7));
    await until('no login window', () => !terminal.pages().includes(login));
    await until('the size', () => main.evaluate(() => innerWidth === 1440 && innerHeight === 900));
  });

  it('has no buttons beside those of the system, whose way to close it asks who guards the way out', async () => {
    const main = await terminal.page('main');
    await main.locator('.title-bar').waitFor();
    expect(await main.getByTitle('关闭').isVisible()).toBe(false);
    // The guard answers false, which keeps the window open for the next test, and hands what it
    // was asked to the promise that is read below.
    await main.evaluate(`import('@ob/renderer').then(({ host }) => {
      window.asked = new Promise((resolve) => host.wayOut.guard((leaving) => { resolve(leaving); return false; }));
    })`);
    // the terminal answers the browser's question, not this test
    main.on('dialog', () => {});
    // Runs the page's beforeunload as closing by the system does, and returns without waiting for
    // the page to go.
    await main.close({ runBeforeUnload: true });
    expect(await main.evaluate('asked')).toEqual({ closeSystem: true });
  });

  it('a view opens in a window of its own, and keys of the browser’s do nothing', async () => {
    const main = await terminal.page('main');
    await main.evaluate(() => OB.ipc.invoke('ob:view-create-1', { url: 'placeholder', mode: 'new-window' }));
    const own = await terminal.page('placeholder');
    // the page listens before the first key is pressed: keys and scripts reach it by different ways
    await own.evaluate(() => {
      const keys: [string, boolean][] = [];
      const pressed = new Promise((resolve) => {
        addEventListener('keyup', ({ key }) => key === 'Escape' && setTimeout(() => resolve(keys)));
        // Whether a key was prevented is read in a later task, when the other listeners have had
        // their turn. Escape ends the list by a timeout of its own, so that keys noted before it
        // are in.
        addEventListener('keydown', (event) => {
          if (event.key !== 'Control') setTimeout(() => keys.push([event.key, event.defaultPrevented]));
        });
      });
      Object.assign(window, { pressed });
    });
    for (const keys of ['F5', 'Control+w', 'Control+c', 'Escape']) await own.keyboard.press(keys);
    const pressed = (await own.evaluate('pressed')) as [string, boolean][];
    // F5 and Control+w must be held back, while Control+c has to get through for copying. Escape
    // is in the list too, but is not compared.
    expect(Object.fromEntries(pressed)).toMatchObject({ F5: true, w: true, c: false });
    // nor is it white for as long as its styles are on their way
    const ground = await own.evaluate(() => {
      for (const sheet of document.styleSheets) sheet.disabled = true;
      // Canvas is a system colour that follows the colour scheme of the page: Chromium makes it
      // white for a light one and 18, 18, 18 for a dark one. The dark scheme must therefore hold
      // even with the style sheets disabled.
      document.body.style.background = 'Canvas';
      return getComputedStyle(document.body).backgroundColor;
    });
    expect(ground).toBe('rgb(18, 18, 18)');
  });
});
