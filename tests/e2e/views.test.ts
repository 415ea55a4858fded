/*
 * Puts views and foreign web sites into the trading window and makes them work hard, run out of
 * memory, crash or try to take over, while the window itself has to go on. The terminal and a
 * small local web server are started once for all tests. After a crash the test's connection has
 * to be renewed, and with it main, so pages and frames found earlier are not used again. Each test
 * with views clears them away at its end or leaves them to the next, which relies on it.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Bridge } from '../../shared/page/bridge';
import { findChromium } from '../../shell/node/chromium';
import { type RunningTerminal, startTerminal, until } from './terminal';

declare const OB: Bridge;

// What is shown in the trading window without being part of it: views, which have processes of their own, and web sites.

let folder: string;
let terminal: RunningTerminal;
/**
 * Assigned anew after each reconnect, since the old object belongs to the connection that was
 * given up.
 */
let main: Page;
let site: Server;
let siteUrl: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'views-'));
  // a page that needs too much shall need it soon
  const browser = join(folder, 'chromium');
  // With exec the browser takes the place of the shell, so the terminal deals with the browser's
  // own process. "$@" hands on its arguments unchanged, behind the limit of 150 MB for the script
  // heap.
  writeFileSync(browser, `#!/bin/sh\nexec '${findChromium()}' --js-flags=--max-old-space-size=150 "$@"\n`);
  chmodSync(browser, 0o700);
  terminal = await startTerminal({ env: { NOVRA_CHROMIUM: browser } });
  main = await terminal.page('main');
  // one that comes sooner ends as the page begins
  await main.locator('.title-bar').waitFor();
  // Answers every path with the same page. The second link leads to the terminal's own origin,
  // read from main at each request.
  site = createServer((request, response) => {
    response.setHeader('Content-Type', 'text/html');
    const taken = `${new URL(main.url()).origin}/window/1`;
    response.end(`<title>site</title>${request.url}
      <a href="/taken" target="_top">take the place</a>
      <a href="${taken}" target="_blank">open another</a>`);
  });
  // Port 0 lets the system choose a free one, which is known once the server listens; the address
  // below can't be built earlier.
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
  siteUrl = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`;
});
afterAll(async () => {
  await terminal?.stop();
  site?.close();
  // close() takes no new connections but lets open ones be; this ends those too.
  site?.closeAllConnections();
  rmSync(folder, { recursive: true, force: true });
});

/** The page in the view, once it has begun. */
function viewPage(): Promise<Frame> {
  // The frame may be missing, or be replaced while it is asked. Both count as not yet, and until
  // tries again.
  return until('the view', async () => {
    const frame = main.frames().find((one) => one.url().includes('placeholder'));
    return (await frame?.evaluate(() => 'OB' in window).catch(() => false)) ? frame : undefined;
  });
}

it('a view that works for long does not keep the window waiting', async () => {
  await main.evaluate(async () => {
    const made = await OB.ipc.invoke('ob:view-create-1', { url: 'placeholder', title: '行情' });
    await OB.ipc.invoke('ob:view-select-1', (made as { viewId: number }).viewId);
  });
  const view = await viewPage();
  let isWorking = true;
  // Not awaited, so that the window can be asked meanwhile. The flag falls when the loop in the
  // view is over.
  const work = view
    .evaluate(() => {
      for (const end = Date.now() + 1500; Date.now() < end; );
    })
    .then(() => (isWorking = false));
  await main.evaluate(() => OB.ipc.invoke('trade.win.id'));
  // Still true means that the window's answer came before the view's 1.5 seconds were up. Sharing
  // one thread, it would have had to wait for them.
  expect(isWorking).toBe(true);
  await work;
});

it('a view that runs out of memory does not take the window along, and comes back when the user wants it', async () => {
  // A mark that lives as long as this page. If the crash or the new connection had reloaded the
  // window, it would be missing at the end.
  await main.evaluate(() => void Object.assign(window, { isSame: true }));
  const view = await viewPage();
  void view
    .evaluate(() => {
      // Each array has a million slots, some 4 to 8 MB, and all keeps hold of them, so a few dozen
      // pass the limit.
      for (const all: unknown[] = []; ; ) all.push(new Array(1e6).fill(all));
    })
    .catch(() => {});
  await until('the note of the crash', () => terminal.log().includes('[render-process-gone][行情]'), 40_000);
  // to the test's own connection the whole page counts as crashed
  await terminal.reconnect();
  main = await terminal.page('main');
  // before the login the window can't be seen, so that the question has one of its own
  const box = await terminal.page('dialog');
  await box.getByText('[行情]子程序遇到了一个异常，请尝试重新载入').waitFor();
  await box.getByRole('button', { name: '重新载入' }).click();
  // The question has to be over before the connection is renewed, or its window could still be
  // among the pages.
  await until('the end of the question', () => box.isClosed());
  await terminal.reconnect();
  main = await terminal.page('main');
  await viewPage();
  expect(await main.evaluate(() => 'isSame' in window)).toBe(true);
  await main.evaluate(() => OB.ipc.send('ob:view-clear-1'));
});

// The table is built before beforeAll has run, when the site's port isn't known yet. It therefore
// says URL, which the test replaces.
it.each([
  ['a frame of the page', "host.views.create({ url: 'URL', bizId: 'site' })", '.web-frame'],
  [
    'a plugin',
    `host.pluginStore.loadPlugin({ id: 'site', url: 'URL' }).then(async (id) => {
      const [{ createElement }, { createRoot }] = await Promise.all([import('react'), import('react-dom/client')]);
      const root = document.body.appendChild(document.createElement('div'));
      Object.assign(root.style, { position: 'fixed', inset: '0', zIndex: '99' });
      createRoot(root).render(createElement(host.pluginStore.getImpl(id), { url: 'URL' }));
    })`,
    '.external iframe',
  ],
])('a web site in %s can’t take the place of the window', async (_what, open, selector) => {
  const before = main.url();
  await main.evaluate(`import('@ob/renderer').then(({ host }) => void ${open.replaceAll('URL', siteUrl)})`);
  const frame = main.frameLocator(selector);
  // The link aims at the topmost page. Had it worked, the frame would be gone for the next click
  // and the address of main would differ.
  await frame.getByText('take the place').click();
  await frame.getByText('open another').click();
  // The trading window and the login, which is still open at this point, make two.
  await until('the end of the popup', () => terminal.pages().length === 2);
  expect(main.url()).toBe(before);
  // the terminal still has the window that it had, and can close it
  await main.evaluate((one) => document.querySelector(one)?.remove(), selector);
});

it('who starts the terminal anew for a view that crashed is asked about what runs in the trading window, and may stay', async () => {
  // Ends the login, so that the window is shown and the question appears within it instead of in a
  // dialog page.
  await main.evaluate(() => OB.ipc.send('app:login-finished', 7));
  await until('no login window', () => terminal.pages().length === 1);
  // push gives the new length, so the guard answers the first question with false (1 > 1) and the
  // terminal stays; a second one would get true.
  await main.evaluate(`import('@ob/renderer').then(({ host }) => {
    window.asked = [];
    host.wayOut.guard((leaving) => window.asked.push(leaving) > 1);
  })`);
  const asked = () => main.evaluate(() => (window as unknown as { asked: unknown[] }).asked);
  // The expected figure is how often the guard has been asked so far: not at all for Escape, once
  // for the restart.
  for (const [press, expected] of [
    ['Escape', 0],
    ['重启应用', 1],
  ] as const) {
    await main.evaluate(async () => {
      const made = await OB.ipc.invoke('ob:view-create-1', { url: 'placeholder', title: '行情' });
      await OB.ipc.invoke('ob:view-select-1', (made as { viewId: number }).viewId);
    });
    // split gives one more than the number of occurrences. That does no harm, as the results are
    // compared with each other; the log still holds earlier crashes.
    const count = (text: string) => terminal.log().split(text).length;
    const crashes = count('[render-process-gone][行情]');
    const session = await main.context().newCDPSession(await viewPage());
    // The process dies before it can answer, so the call isn't awaited and its failure is dropped.
    void session.send('Page.crash').catch(() => {});
    await until('the note of the crash', () => count('[render-process-gone][行情]') > crashes);
    await terminal.reconnect();
    main = await terminal.page('main');
    const box = main.getByRole('alertdialog');
    await box.getByText('[行情]子程序遇到了一个异常，请尝试重新载入').waitFor();
    // Counted before the answer is given, so that a quick new start isn't missed.
    const begun = count('[placeholder] [APP_START_SN');
    if (press === 'Escape') await main.keyboard.press(press);
    else await box.getByRole('button', { name: press }).click();
    await until('the page that begins anew', () => count('[placeholder] [APP_START_SN') > begun);
    await terminal.reconnect();
    main = await terminal.page('main');
    // In both rounds the view comes back, also when the restart was asked for and refused.
    await viewPage();
    expect(await asked()).toHaveLength(expected);
    await main.evaluate(() => OB.ipc.send('ob:view-clear-1'));
  }
  expect(await asked()).toEqual([{ closeSystem: false, isAgreed: true }]);
  // exitCode stays null as long as the process runs.
  expect(terminal.process.exitCode).toBe(null);
});
