/*
 * Takes a terminal through logins at a practice firm, first in the login window and then in the
 * main window alone. The tests run in order and share state: the registration test keeps the login
 * message in request and sees the login window close, after which logInAgain reloads the main page
 * and posts that message with another account in it. A session left by one test may be the
 * starting point of the next. The tests cause trouble by adding faults to the practice firm and
 * read the outcome from the page, the firm and the terminal's log.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { CONTENT_FILES } from '../../base/backend/common/content-files';
import { encryptLoginSecret } from '../../base/backend/node/login-cipher';
import { READING } from '../../base/core/common/presses';
import { PRACTICE_PASSWORD } from '../../practice/common/seed-users';
import { connect } from '../../practice/node/test-terminal';
import { type Practice, startPractice } from './firm';
import { type RunningTerminal, startTerminal, until } from './terminal';

// From the login button to the main window, and what becomes of a session there. One terminal serves all users: the main
// window's page is loaded again for each.

let folder: string;
let practice: Practice;
let terminal: RunningTerminal;
let login: Page;
let main: Page;
/** What the login window asked for, to be asked again for other accounts. */
let request: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'practice-'));
  // The firm has to be up first, because the terminal is given its origin and sites through the
  // environment when it starts.
  practice = await startPractice({ folder, projects: 24, securities: 1200 });
  const { origin, sites } = practice;
  terminal = await startTerminal({ env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  [login, main] = await Promise.all([terminal.page('login'), terminal.page('main')]);
  // Ticked once for the whole file: logIn leaves this box as it is.
  await login.getByLabel('已阅读并同意').check();
});
afterAll(async () => {
  // If starting failed halfway, one or both of these are still undefined, hence the question
  // marks. The folder goes last, when nothing that was started here uses it any more.
  await terminal?.stop();
  await practice?.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** For people who want to see what users see: NOVRA_SCREENSHOTS names a folder. */
async function show(name: string): Promise<void> {
  // Without the variable nothing is written. The picture is of the login window, so this has to be
  // called before that window closes.
  const shots = process.env['NOVRA_SCREENSHOTS'];
  if (shots) await login.screenshot({ path: join(shots, `${name}.png`) });
}

/**
 * Returns after the click without waiting for an outcome, which is for the caller to await. Since
 * fill replaces what a field holds, it can be called again after a failed try.
 */
async function logIn(account: string, password = 'practice'): Promise<void> {
  await login.getByLabel('账户').fill(account);
  // Without exact, a label that merely contains this word would match as well.
  await login.getByLabel('密码', { exact: true }).fill(password);
  await login.getByRole('button', { name: '登录', exact: true }).click();
}

async function shown(locator: Locator, name: string): Promise<void> {
  await locator.waitFor();
  await show(name);
}

it('tells why a login does not go on, and lets the next user try', async () => {
  // Three accounts are stopped in three ways. Where a dialog opens it is cancelled, so that the
  // next logIn finds the form free.
  await logIn('100001', 'wrong');
  await shown(login.getByRole('alert').getByText('账户或密码错误'), 'wrong-password');

  await logIn('100003');
  const elsewhere = login.getByRole('dialog', { name: '提示' });
  await shown(elsewhere.getByText('该账户已在其他终端登录'), 'logged-in-elsewhere');
  await elsewhere.getByRole('button', { name: '取消' }).click();
  // Both locators have to match the same element: after the dialog the focus is back in the
  // password field, ready for another try.
  await login.locator(':focus').and(login.getByLabel('密码')).waitFor();

  await logIn('100002');
  const change = login.getByRole('dialog', { name: '修改密码' });
  await change.waitFor();
  // The new password is the one that logIn has just used, which is what the refusal below is
  // about.
  for (const field of ['新密码', '确认密码']) await change.getByLabel(field).fill('practice');
  await change.getByRole('button', { name: '确认' }).click();
  await shown(change.getByText('新密码不能与原密码相同'), 'new-password');
  await change.getByRole('button', { name: '取消' }).click();
});

it('an Enter too many ends nobody’s session elsewhere', async () => {
  await login.getByLabel('账户').fill('100003');
  await login.getByLabel('密码', { exact: true }).fill('practice');
  const question = login.getByRole('dialog', { name: '提示' });
  // Not awaited here: it becomes true when the question appears, and the presses below race
  // against it.
  const seen = question.waitFor().then(() => true);
  // Gives true if the question is there within 150 ms of the key, and false otherwise; the third
  // argument of setTimeout is what resolve receives.
  const press = async () => {
    await login.keyboard.press('Enter');
    return Promise.race([seen, new Promise<boolean>((resolve) => setTimeout(resolve, 150, false))]);
  };
  // Keeps pressing until the question opens, so that the further presses reach it as those of an
  // impatient user would.
  while (!(await press()));
  for (let more = 0; more < 3; more++) {
    await login.keyboard.press('Enter');
    await login.waitForTimeout(150);
  }
  // Had one of the three extra presses confirmed the question, it would be gone by now.
  expect(await question.isVisible()).toBe(true);
  await question.getByRole('button', { name: '取消' }).click();
});

it('registers an unknown account and shows it the main window', async () => {
  request = '';
  // Begun before the login and awaited after it, because a message sent before the listener exists
  // would be missed. The listener copies the message and leaves the login to run on.
  const asked = main.evaluate<string>(`new Promise((resolve) => {
    OB.ipc.channel('unityLoginChannel').onMessage((message) => {
      if (message.action === 'DoLogin') resolve(JSON.stringify(message.param));
    });
  })`);
  // The answer to the login comes a second late, so that the notice about the registration can be
  // seen before the window goes on.
  practice.faults.add({ kind: 'late', funcid: 922001, ms: 1000 });
  await logIn('100007');
  await shown(login.getByText('注册完成'), 'registered');
  request = await asked;
  // From here on the login page is closed, and the tests below work with the main window.
  await until('the end of the login window', () => login.isClosed(), 60_000);
  expect(await user()).toMatchObject({ uid: 100007, projects: 12 });
  expect(request).not.toContain('practice');
  // The bare word may occur, for instance in a path with the folder practice-; it counts when it
  // stands in quotes or right behind a colon.
  expect(terminal.log()).not.toMatch(/"practice"|:practice\b/);
});

/**
 * What user() reads from the page: the centre comes from the visible text, the rest from the
 * page's own User object.
 */
interface Seen {
  uid: number;
  projects: number;
  isT0: boolean;
  isManager: boolean;
  centre: string;
}

async function user(): Promise<Seen> {
  // drawn once the login has ended
  await main
    .locator('.status-line')
    .getByText(/(上海|深圳)节点/)
    .waitFor();
  // Passed as text, so that the page resolves the import and not the test runner. For 上海节点 the
  // match gives 上海 as the centre.
  return main.evaluate(`import('@ob/renderer').then(({ User }) => ({
    uid: User.PB_USERINFO.uid,
    projects: User.PB_CANTRADEPID.length,
    isT0: User.isT0User(),
    isManager: User.isSystemManager(),
    centre: document.body.innerText.match(/(上海|深圳)节点/)?.[1],
  }))`);
}

/** The last thing that the main window said about the login, and who is there then. */
async function logInAgain(param: object): Promise<{ said: string } & Seen> {
  // The wait for the load event begins before the reload; the other way round the event could pass
  // unnoticed.
  await Promise.all([main.waitForEvent('load'), main.evaluate(() => location.reload())]);
  // The given fields replace those of the recorded request and the rest stays. With userId 100006
  // the message is that of 100007 except for the account, so the registration test must have run
  // before.
  const message = JSON.stringify({ action: 'DoLogin', param: { ...JSON.parse(request), ...param } });
  // The listener is in place before the check is posted that makes the page report. Without
  // isAsked the second LoginReady would send the login twice. The first of the four outcomes
  // settles the promise.
  const said = await main.evaluate<string>(`new Promise((resolve) => {
    const channel = OB.ipc.channel('unityLoginChannel');
    let isAsked = false;
    channel.onMessage(({ action, param }) => {
      // the page says so when it begins, and again when it is asked
      if (action === 'LoginReady' && !isAsked) {
        isAsked = true;
        channel.postMessage(${message});
      }
      if (['LoadingFinished', 'LoginError', 'MultiLogin', 'ChangePasswd'].includes(action)) resolve(action);
    });
    channel.postMessage({ action: 'StationConnectionCheck' });
  })`);
  return { said, ...(await user()) };
}

// The first of these follows a user with 12 projects and has none, so anything left over from that
// user would show in the count.
it.each([
  { account: '100006', uid: 100006, projects: 0, centre: '上海' },
  { account: '600001', uid: 600001, projects: 5, centre: '深圳' },
])('$account logs in after another user, and the window is theirs', async ({ account: userId, centre, ...known }) => {
  const requestCenterName = centre === '深圳' ? 'southCentre' : 'northCentre';
  const seen = await logInAgain({ userId, requestCenterName });
  expect(seen).toEqual({ said: 'LoadingFinished', centre, isT0: false, isManager: false, ...known });
});

it('what the firm sends to a user whose page is gone reaches no other page', async () => {
  expect(await logInAgain({ userId: '100005' })).toMatchObject({ said: 'LoadingFinished' });
  // this one was logged in by the process that receives their pushes
  await until('the login in its log', () => terminal.log().includes('[进程][登录响应] funcid:922001'));
  // The page is loaded anew and nobody logs in on it, while the firm may still have pushes for the
  // user before.
  await Promise.all([main.waitForEvent('load'), main.evaluate(() => location.reload())]);
  await main.evaluate(`import('@ob/renderer').then(({ MsgManager }) => {
    window.heard = [];
    MsgManager.addDataHandler(MsgManager.dataType.FINAL, ({ topic }) => heard.push(topic));
    // whoever says so is sent everything at once
    OB.ipc.channel('sw-messages:agent').postMessage({ type: 'READY', payload: { pbIsLoadingFinished: true } });
  })`);
  const line = { projectid: 1001, market: '1', stkcode: '600001', bsflag: '0B', pricemode: '1', price: 0 };
  for (let orders = 0; orders < 20; orders++) {
    // Twenty orders, 100 ms apart, give the firm about two seconds in which a push could reach the
    // page. They are placed for user 1, not for the one who was logged in.
    practice.exchange.place([{ ...line, qty: 100, amount: 0, more: {} }], { uid: 1, name: '别人' });
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  expect(await main.evaluate('heard')).toEqual([]);
});

it('comes back after its site failed during a call, which is not sent again', async () => {
  // nothing of the page that this user had before is left at the firm
  expect(await logInAgain({ userId: '100004' })).toMatchObject({ said: 'LoadingFinished' });
  const call = (timeout: number) =>
    main.evaluate<number>(`import('@ob/renderer').then(async ({ api }) => {
      const { errcode } = await api.callLBMAsync(922021, {}, { timeout: ${timeout} });
      return errcode;
    })`);
  // Shows that the call works before the site is made to fail, so that the next result is due to
  // the fault.
  expect(await call(5000)).toBe(0);
  // Good for two drops although one call follows: a call sent again would use up the second one
  // and leave the list empty.
  practice.faults.add({ kind: 'drop', funcid: 922021, times: 2 });
  expect(await call(3000)).toBe(-109999);
  // the site would have dropped two such calls, and has seen one
  expect(practice.faults.list()).toHaveLength(1);
  // The drop that is left would otherwise hit the next call. That one has ten seconds, enough for
  // the connection to come back first.
  practice.faults.clear();
  expect(await call(10_000)).toBe(0);
});

it('tells a user whose account was taken over elsewhere, and sends nothing more for them', async () => {
  // Goes out in the session of 100004 that the test before has left open.
  const call = () => main.evaluate<object>("import('@ob/renderer').then(({ api }) => api.callLBMAsync(100030))");
  expect(await call()).toMatchObject({ errcode: 0 });
  const { HOST, PORT } = practice.sites.northCentre[0]!;
  // The second terminal is a bare connection, so the test itself has to fetch the firm's public
  // key and encrypt the secrets with it.
  const configs = await (await fetch(`${practice.origin}/${CONTENT_FILES.stations}`)).json();
  const [pwd, mac, hdd] = [PRACTICE_PASSWORD, '1', '2'].map((text) =>
    encryptLoginSecret(text, configs.login_public_key),
  );
  const elsewhere = await connect(`${HOST}:${PORT}/msg`);
  await elsewhere.login({ ucode: '100004', checkflags: '0', pwd, mac, hdd });
  await main.getByText('该账户已在其他终端登录').waitFor();
  expect(await call()).toMatchObject({ errcode: -1, errmsg: expect.stringContaining('会话已失效') });
  elsewhere.close();
});

it('asks a user to log in again whom the firm has forgotten, and nothing looks as if it were new', async () => {
  // Takes back the account that the test before has given to another connection.
  expect(await logInAgain({ userId: '100004', forceLogin: true })).toMatchObject({ said: 'LoadingFinished' });
  const light = main.locator('.connection [role=status]');
  await light.waitFor();
  // Tests the light itself and not its children, so the count is 0 or 1. It has to be 0 before the
  // fault, or the change below would prove nothing.
  expect(await light.locator('xpath=self::*[contains(@class, "lost")]').count()).toBe(0);
  practice.faults.add({ kind: 'forget' });
  await main.getByText('当前登录已失效，交易系统可能已重启').waitFor();
  expect(await light.innerText()).toContain('登录已失效，请重新登录');
  await main.getByText('登录已失效，列表不再更新，请重新登录').first().waitFor();
  // sooner nobody has read it
  await main.waitForTimeout(READING);
  await main.keyboard.press('Enter');
  await main.locator('.list-tools:visible').getByRole('button', { name: '导出' }).click();
  // who reads the file doesn't see the list
  await main.getByRole('dialog', { name: '导出' }).getByText('列表不再更新').waitFor();
  await main.keyboard.press('Escape');
  // The same locator serves after the reload as well, because it looks for its element anew at
  // each use.
  expect(await logInAgain({ userId: '100004' })).toMatchObject({ said: 'LoadingFinished' });
  expect(await light.innerText()).not.toContain('失效');
});
