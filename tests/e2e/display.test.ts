// Windows on a real screen, where Chromium opens them in other ways than without one.
import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import type { Bridge } from '../../app/page/bridge';
import { type RunningTerminal, startTerminal, until } from './terminal';

declare const OB: Bridge;

const screen = '/usr/bin/Xvfb';

describe.skipIf(!existsSync(screen))('on a screen', () => {
  let server: ChildProcess;
  let terminal: RunningTerminal;

  beforeAll(async () => {
    server = spawn(screen, ['-displayfd', '3', '-screen', '0', '1600x1000x24'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    });
    const display = await new Promise((resolve) => server.stdio[3]?.once('data', (text) => resolve(`:${text}`.trim())));
    terminal = await startTerminal({ env: { NOVRA_HEADLESS: '', DISPLAY: String(display) } });
  });
  afterAll(async () => {
    await terminal?.stop();
    server?.kill();
  });

  it('the login window stands in the middle, and the main window is there when the login ends', async () => {
    const login = await terminal.page('login');
    const main = await terminal.page('main');
    await until('the place', () => login.evaluate(() => screenX > 200 && screenX + innerWidth < 1400));
    expect(await login.evaluate(() => [innerWidth, innerHeight])).toEqual([1011, 533]);
    expect(await login.getByLabel('关闭').isVisible()).toBe(false);
    await main.evaluate(() => OB.ipc.send('app:login-finished', 7));
    await until('no login window', () => !terminal.pages().includes(login));
    await until('the size', () => main.evaluate(() => innerWidth === 1440 && innerHeight === 900));
  });

  it('has no buttons beside those of the system, whose way to close it asks who guards the way out', async () => {
    const main = await terminal.page('main');
    await main.locator('.title-bar').waitFor();
    expect(await main.getByTitle('关闭').isVisible()).toBe(false);
    await main.evaluate(`import('@ob/renderer').then(({ host }) => {
      window.asked = new Promise((resolve) => host.wayOut.guard((leaving) => { resolve(leaving); return false; }));
    })`);
    // the terminal answers the browser's question, not this test
    main.on('dialog', () => {});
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
        addEventListener('keydown', (event) => {
          if (event.key !== 'Control') setTimeout(() => keys.push([event.key, event.defaultPrevented]));
        });
      });
      Object.assign(window, { pressed });
    });
    for (const keys of ['F5', 'Control+w', 'Control+c', 'Escape']) await own.keyboard.press(keys);
    const pressed = (await own.evaluate('pressed')) as [string, boolean][];
    expect(Object.fromEntries(pressed)).toMatchObject({ F5: true, w: true, c: false });
  });
});
