/*
 * Runs the built terminal end to end and checks its windows, embedded views, dialogs, stored
 * settings, recovery and shutdown. The tests in the described block share one terminal and its two
 * page handles, and they depend on their order: the crash test replaces the login handle, and the
 * next one fetches main again and brings the login window back. Most steps run inside a page
 * through the bridge, while processes are followed by log lines, files and signals. The two tests
 * at the end start terminals of their own, because they kill or close them.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import type { Bridge, BridgeGlobals } from '../../shared/page/bridge';
import { enterInView } from '../../shell/common/view';
import { type RunningTerminal, startTerminal, until } from './terminal';

/**
 * These exist only inside the pages. A callback given to evaluate is sent there as source, so it
 * can use them, but it sees no variable or import of this file unless that is passed as an
 * argument.
 */
declare const OB: Bridge;
declare const client: BridgeGlobals['client'];

describe('the running terminal', () => {
  let terminal: RunningTerminal;
  let main: Page;
  let login: Page;

  beforeAll(async () => {
    terminal = await startTerminal();
    // page() waits until the window is there and has OB in it, so no bridge call below can come
    // too early.
    [login, main] = await Promise.all([terminal.page('login'), terminal.page('main')]);
  });
  // When the start fails, terminal is still unset, and the question mark keeps a second error from
  // joining the first.
  afterAll(() => terminal?.stop());

  it('shows the login window in its size, with a bridge but without Node', async () => {
    expect(await login.evaluate(() => [innerWidth, innerHeight, OB.runEnvId, typeof require])).toEqual([
      1011,
      533,
      'login',
      'undefined',
    ]);
    // The view test below calculates its rectangle from this 1440 by 900.
    expect(await main.evaluate(() => OB.ipc.invoke('invoke.getWindowContentSized'))).toEqual([1440, 900]);
  });

  it('writes what the pages’ own scripts log into the log files', async () => {
    await until('the first lines', () => /\[main\] 启动路径/.test(terminal.log()));
  });

  it('embedded views load, show, move and go on the channels of their window', async () => {
    const view = await main.evaluate(async () => {
      // The placeholder page draws its error from the query: code 7 and description abc become
      // "[7]abc".
      const url = 'placeholder?type=fail-load&errorCode=7&errorDescription=abc';
      const made = (await OB.ipc.invoke('ob:view-create-1', { url, bizId: 'first' })) as { viewId: number };
      // Instead of a width and height this gives the gap to keep below the view, so its size
      // follows the window.
      await OB.ipc.invoke('ob:view-select-1', made.viewId, true, { x: 53, y: 62, bottom: 28 });
      return made.viewId;
    });
    const frame = await until('the view', () => main.frames().find((one) => one.url().includes('placeholder')));
    expect(await frame.locator('.load-error').textContent()).toBe('[7]abc');
    // Visibility is read as well because a hidden iframe still has a rectangle.
    const frames = () =>
      main.locator('iframe').evaluateAll((all) =>
        all.map((one) => {
          const { x, y, width, height } = one.getBoundingClientRect();
          return [x, y, width, height, getComputedStyle(one).visibility];
        }),
      );
    // x 53 and y 62 leave a width of 1387 and, with 28 kept free below, a height of 810. The
    // single entry also shows that there is just one iframe.
    await expect.poll(frames, { timeout: 10_000 }).toEqual([[53, 62, 1440 - 53, 900 - 62 - 28, 'visible']]);
    const again = await main.evaluate(async () => {
      // A bizId already in use answers with the view that has it, even for another url. The two
      // made without one get new ids, so the three ids in again all differ.
      const same = (await OB.ipc.invoke('ob:view-create-1', { url: 'placeholder', bizId: 'first' })) as {
        viewId: number;
      };
      const many = await OB.ipc.invoke('ob:views-create-1', [{ url: 'placeholder' }, { url: 'placeholder' }]);
      return [same.viewId, ...(many as number[])];
    });
    expect(again[0]).toBe(view);
    expect(new Set(again).size).toBe(3);
    await main.evaluate((ids) => ids.forEach((id) => void OB.ipc.send('ob:view-remove-1', id)), again);
    // The removals were sent without an answer to wait for, so the iframes are watched instead.
    // One left over would make the iframe locator of the next test ambiguous.
    await until('no views', async () => (await frames()).length === 0);
  });

  it('a press inside a view closes what a press outside would close, and the page knows where the pointer is, and of Enter', async () => {
    await main.evaluate(async (enter) => {
      const { viewId } = (await OB.ipc.invoke('ob:view-create-1', { url: 'placeholder' })) as { viewId: number };
      await OB.ipc.invoke('ob:view-select-1', viewId, true, { x: 100, y: 100, width: 300, height: 300 });
      const pressed: unknown[] = [];
      // Kept on window, because the array has to outlive this evaluate and be read by a later one.
      Object.assign(window, { pressed });
      for (const type of ['mousemove', 'pointerdown'] as const)
        document.addEventListener(type, ({ clientX, clientY }) => pressed.push([type, clientX, clientY]), {
          once: true,
        });
      document.addEventListener(enter, () => pressed.push(enter), { once: true });
    }, enterInView);
    // The view stands at 100, 100, so a press at 20, 30 inside it has to reach the page's own
    // document as 120, 130.
    await main.locator('iframe').click({ position: { x: 20, y: 30 } });
    // The click has put the focus into the iframe, so this key goes there, and the page hears of
    // it through the event that enterInView names.
    await main.keyboard.press('Enter');
    const pressed = () => main.evaluate(() => (window as unknown as { pressed: unknown }).pressed);
    await expect.poll(pressed).toEqual([['mousemove', 120, 130], ['pointerdown', 120, 130], enterInView]);
    await main.evaluate(() => OB.ipc.send('ob:view-clear-1'));
  });

  it('a site in a view gets no bridge, and can’t take the window’s place', async () => {
    // Every path gets the same link. If its _top target were obeyed, the whole window would go to
    // /taken.
    const site = createServer((_request, response) => {
      response.setHeader('Content-Type', 'text/html').end('<a href="/taken" target="_top">take</a>');
    });
    await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
    // by its name it is another site than the terminal's pages
    const url = `http://localhost:${(site.address() as AddressInfo).port}/`;
    const selected = await main.evaluate(async (url) => {
      const { viewId } = (await OB.ipc.invoke('ob:view-create-1', { url })) as { viewId: number };
      return OB.ipc.invoke('ob:view-select-1', viewId);
    }, url);
    expect(selected).toBe(true);
    // The address is compared whole, which is why url ends in the slash that a browser adds to a
    // bare host.
    const frame = await until('the site', () => main.frames().find((one) => one.url() === url));
    expect(await frame.evaluate(() => 'OB' in window)).toBe(false);
    await frame.getByText('take').click();
    expect(await main.evaluate(() => location.pathname)).toContain('/main.html');
    await main.evaluate(() => OB.ipc.send('ob:view-clear-1'));
    site.close();
    // close only stops new connections; this ends the ones the browser still holds.
    site.closeAllConnections();
  });

  it('dialogs are drawn in the window that asked, and choose files of this machine', async () => {
    // also above a popup that stands beside the page
    await login.evaluate(() => {
      const popup = Object.assign(document.createElement('div'), { id: 'beside', popover: 'manual' });
      popup.style.cssText = 'width: 100vw; height: 100vh';
      document.body.append(popup);
      // A shown popover lies in the browser's top layer, above any z-index, and a manual one isn't
      // closed by a press elsewhere. A dialog drawn merely in the page would be covered by it.
      popup.showPopover();
    });
    // Not awaited here, as it settles only when the dialog is answered further down. Awaiting it
    // at once would wait for ever.
    const answer = login.evaluate(() =>
      OB.ipc.invoke('invoke.dialog', 'showMessageBox', {
        message: '确定退出？',
        buttons: ['取消', '退出'],
        defaultId: 1,
      }),
    );
    await login.getByText('确定退出？').waitFor();
    // Enter takes the default button: defaultId 1 is the second of the two, so the response is 1.
    await login.keyboard.press('Enter');
    expect(await answer).toMatchObject({ response: 1 });
    const chosen = login.evaluate(
      (defaultPath) => OB.ipc.invoke('invoke.dialog', 'showOpenDialog', { defaultPath }),
      terminal.userData,
    );
    // The list opens at defaultPath, the user data folder, where the running terminal has this
    // file.
    await login.getByText('instance-1.lock').dblclick();
    expect(await chosen).toMatchObject({ filePaths: [join(terminal.userData, 'instance-1.lock')] });
    const folder = login.evaluate(() =>
      OB.ipc.invoke('invoke.dialog', 'showOpenDialog', { properties: ['openDirectory'] }),
    );
    // who types at once and presses no Enter means what he has typed
    await login.getByLabel('文件夹', { exact: true }).fill(terminal.userData);
    await login.getByRole('button', { name: '选择文件夹' }).click();
    expect(await folder).toMatchObject({ filePaths: [terminal.userData] });
    await login.evaluate(() => document.getElementById('beside')?.remove());
  });

  it('a table that a user imports is read by a thread of its own', async () => {
    const path = join(terminal.userData, 'orders.csv');
    // The byte order mark must not end up in the first column's name, and 000001 must stay text,
    // since as a number it would lose its zeros.
    writeFileSync(path, '\ufeff代码,数量\n000001,100\n');
    const answer = await main.evaluate((path) => {
      const { port } = OB.startWorker('sheet-reader', { path });
      // A port can't be handed out of the page, so the page waits for the first message and
      // returns that.
      return new Promise((resolve) => port.onMessage(resolve));
    }, path);
    expect(answer).toMatchObject({ sheets: [{ rows: [{ 代码: '000001', 数量: '100' }] }] });
  });

  it('a setting does not wait for a long list', async () => {
    const waited = await main.evaluate(async () => {
      const { db, persistantStore } = client;
      // Counting up to five million keeps the database busy long enough to notice whether anything
      // has to queue behind it.
      const count =
        'WITH RECURSIVE n(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM n WHERE x < 5e6) SELECT COUNT(*) FROM n';
      // A first small query gets the connection going, so that its start isn't measured.
      await db.sqliteDB.get.query({ sql: 'SELECT 1' });
      const begin = performance.now();
      // Started but not awaited, so that the setting is asked for while the list is still being
      // counted.
      const list = db.sqliteDB.get.query({ sql: count }).then(() => performance.now() - begin);
      await persistantStore.get.query('a');
      // The time of the setting is taken before the list is awaited. If it took 20 ms and the list
      // 1000, this gives 0.02; a setting queued behind the list would come near 1.
      return (performance.now() - begin) / (await list);
    });
    expect(waited).toBeLessThan(0.5);
  });

  it('a killed utility process comes back, and pages reach it again', async () => {
    // its log is written a little later
    const pid = Number(await until('its process', () => /\[utility\] onSpawn pid:(\d+)/.exec(terminal.log())?.[1]));
    await login.evaluate(() => OB.config.set('before', 1));
    // Asked once before the kill, so that the same answer afterwards speaks for the restart and
    // not for a value that had never arrived.
    expect(await login.evaluate(() => client.persistantStore.get.query('before'))).toBe(1);
    process.kill(pid, 'SIGKILL');
    // Each start writes one such line, so a second one means that the process has been started
    // again.
    await until('the restart', () => (terminal.log().match(/\[utility\] onSpawn/g)?.length ?? 0) > 1);
    // The page hasn't been reloaded: its old client has to find the new process.
    expect(await login.evaluate(() => client.persistantStore.get.query('before'))).toBe(1);
  });

  it('a crash of a page is told with a way out', async () => {
    const session = await login.context().newCDPSession(login);
    // A crashed page can't be counted on to answer, so the command is neither awaited nor allowed
    // to fail the test.
    void session.send('Page.crash').catch(() => {});
    const box = await terminal.page('dialog');
    await box.getByText('[登录窗口]子程序遇到了一个异常，请尝试重新载入').waitFor();
    await box.getByRole('button', { name: '重新载入' }).click();
    // The old connection goes on taking the page for crashed, so a new one is made and the handle
    // fetched again.
    await terminal.reconnect();
    login = await terminal.page('login');
    expect(await login.evaluate(() => OB.ipc.invoke('trade.win.id'))).toBeTypeOf('number');
  });

  it('a main window that starts anew has lost its user, and asks for the login again', async () => {
    // reconnect closed the connection that the earlier handle belonged to.
    main = await terminal.page('main');
    await main.evaluate(() => OB.ipc.send('app:login-finished', 7));
    await until('no login window', () => !terminal.pages().some((page) => page.url().includes('/login.html')));
    await main.reload();
    await terminal.page('login');
  });

  it('a page that starts anew leaves no log thread behind, which would write each line once more', async () => {
    await until('the end of the old one', async () => {
      const line = `written once ${Math.random()}`;
      await main.evaluate((text) => OB.logger.info(text), line);
      await until('the line', () => terminal.log().includes(line));
      await new Promise((resolve) => setTimeout(resolve, 200));
      // Splitting at the line gives two parts when it was written once and three when twice. Each
      // round logs a new random line, so copies from earlier rounds don't count, and the 200 ms
      // give a second copy time to come.
      return terminal.log().split(line).length === 2;
    });
  });
});

/**
 * A file that isn't there yet reads as empty, so until simply looks again.
 */
const read = (path: string) => (existsSync(path) ? readFileSync(path, 'utf8') : '');

it('settings survive a kill of the whole program, which leaves nothing behind', async () => {
  // The folder belongs to the test, so stop leaves it in place for the next start.
  const userData = mkdtempSync(join(tmpdir(), 'ombrel-'));
  try {
    const first = await startTerminal({ userData });
    await (await first.page('login')).evaluate(() => OB.config.set('Settings::colour', '红'));
    // The kill has to wait for this: SIGKILL leaves the program no moment to write anything more.
    await until('the file', () => read(join(userData, 'main.config-5.1')).includes('红'), 5000);
    expect(await first.stop('SIGKILL')).toEqual([]);
    const second = await startTerminal({ userData });
    expect(await (await second.page('login')).evaluate(() => OB.config.get('Settings::colour'))).toBe('红');
    // Started while the second still runs on the same folder, so this one finds itself an
    // additional instance and the second does not.
    const third = await startTerminal({ userData });
    expect(await (await third.page('login')).evaluate(() => OB.env['OB_IS_MUTIOPEN'])).toBe('1');
    expect(await (await second.page('login')).evaluate(() => OB.env['OB_IS_MUTIOPEN'])).toBe('0');
    // Each stop signals and awaits every terminal on this folder, so neither can be ended without
    // the other.
    await Promise.all([second.stop(), third.stop()]);
  } finally {
    rmSync(userData, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
  }
  // a busy machine needs long for three terminals
}, 120_000);

it('closing waits three seconds for a page that hangs, one for a process, and no longer', async () => {
  const terminal = await startTerminal();
  const main = await terminal.page('main');
  // its log is written a little later
  const pid = Number(await until('its process', () => /\[utility\] onSpawn pid:(\d+)/.exec(terminal.log())?.[1]));
  // The endless loop starts 50 ms later, so that evaluate can return first; the 100 ms below make
  // sure that it is running.
  await main.evaluate(() =>
    setTimeout(() => {
      for (;;);
    }, 50),
  );
  await new Promise((resolve) => setTimeout(resolve, 100));
  // A stopped process still exists but reacts to no polite request to end.
  process.kill(pid, 'SIGSTOP');
  const start = Date.now();
  // Listened for before the signal, or a quick exit could be missed.
  const exited = new Promise((resolve) => terminal.process.once('exit', resolve));
  terminal.process.kill('SIGTERM');
  await exited;
  // Three seconds and one make 4000 ms, which leaves 800 for everything else.
  expect(Date.now() - start).toBeLessThan(4800);
  expect(await terminal.stop()).toEqual([]);
});
