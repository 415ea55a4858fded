/*
 * Runs the built terminal as a process without a display and reads from its output the address it
 * offers. A small web server on another port shows that address as a link, and a browser follows
 * it. The test then asks for a view inside the page and calls the bridge from there, so the whole
 * way from link to answer is gone through.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { expect, it } from 'vitest';
import type { Bridge } from '../../shared/page/bridge';
import { findChromium } from '../../shell/node/chromium';
import { root, until } from './terminal';

declare const OB: Bridge;

it('without a display any browser may open a window, also from a link on another site, and its views', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'offered-'));
  // Emptied rather than left alone, because the process would otherwise take over the values of
  // whoever runs the tests.
  const env = { ...process.env, NOVRA_USER_DATA: userData, DISPLAY: '', WAYLAND_DISPLAY: '', NOVRA_HEADLESS: '' };
  const terminal = spawn(process.execPath, ['dist/node/main.js'], {
    cwd: root,
    env,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  let said = '';
  terminal.stdout.on('data', (text) => (said += text));
  // The address is looked up with each request, so the server can be made before the terminal has
  // said anything.
  const site = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html').end(`<a href="${/“Ombrel”：(\S+)/.exec(said)?.[1]}">open</a>`);
  });
  let browser: Browser | undefined;
  try {
    await until('the address', () => said.includes('“Ombrel”'));
    // Port 0 lets the system pick a free one, which is read back for the address below.
    await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
    browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
    const page = await browser.newPage();
    await page.goto(`http://127.0.0.1:${(site.address() as AddressInfo).port}/`);
    await page.getByText('open').click();
    await page.waitForFunction(() => 'OB' in window);
    // a page that has only just begun closes the views that stood before it
    const view = await until('the view', async () => {
      const frame = page.frames().find((each) => each.url().includes('placeholder'));
      // A frame can be there before its bridge is, and evaluating fails while it is still loading.
      // Both count as not yet, and until asks again.
      if (frame) return (await frame.evaluate(() => 'OB' in window).catch(() => false)) ? frame : undefined;
      // Asked for again in each round without a frame, since an earlier view may have been closed
      // by the page's own beginning.
      await page.evaluate(() => OB.ipc.invoke('ob:view-create-1', { url: 'placeholder' }));
      await new Promise((resolve) => setTimeout(resolve, 500));
      return undefined;
    });
    expect(await view.evaluate(() => OB.ipc.invoke('trade.win.id'))).toBeTypeOf('number');
  } finally {
    // The browser is missing if something failed before its launch. The folder goes last, after
    // the terminal that writes to it has ended.
    await browser?.close();
    site.close();
    terminal.kill();
    await new Promise((resolve) => terminal.once('exit', resolve));
    rmSync(userData, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  }
});
