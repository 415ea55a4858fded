/*
 * Drives a real Login through both ends of its channel, with stubbed services, a clock moved by
 * hand and settings in a Map. `openWindow` builds a fresh set before each test; the test then lets
 * the page log in, posts what the main window would say, and checks the state shown and the
 * messages sent. Messages and promises need `settle` before their effects can be checked.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { settle, testBus } from '../../../../shared/common/bus.testing';
import type { StationEntry } from '../../../backend/common/content-files';
import {
  openLoginWindowChannel,
  openMainWindowChannel,
  type ToMainWindow,
} from '../../../backend/common/login-channel';
import { ManualClock } from '../../../core/common/clock';
import { TradeSites } from '../../../core/common/vocabulary/trade-sites';
import { Login } from './login';
import { type LoginServices, type Secret, unreachable } from './login-services';
import { SiteSettings } from './site-settings';
import { type LoginConfig, storageKeys, takeAutoLogin } from './storage';

const site = (NAME: string, PORT: number) => ({ NAME, HOST: 'ws://127.0.0.1', PORT });
const station: StationEntry = { rule: '*', uid: [], orgid: [], menuid: '' };

/** A login window with the main window's end of the channel in the test's hands. */
function openWindow(stored: Record<string, unknown> = { [storageKeys.consent]: 'true' }) {
  const clock = new ManualClock();
  const bus = testBus();
  const settings = new Map(Object.entries(stored));
  const config: LoginConfig = {
    get: (key) => settings.get(key) ?? null,
    set: (key, value) => void settings.set(key, value),
    delete: (key) => void settings.delete(key),
    loadPrivate: async () => ({}),
    getPrivate: () => null,
  };
  const asked: string[] = [];
  // The stubs read these at each call, so a test can change them after the window is open.
  // `selectAtp` is the answer that leaves the choice of centre to the user.
  const firm = { centre: 'selectAtp', speed: 10, fault: undefined as Error | undefined };
  const services = {
    secrets: {
      async query({ keys, password }: { keys: readonly Secret[]; password: string }) {
        if (firm.fault) throw firm.fault;
        // An empty password must stay "": Login takes that as nothing typed, and would otherwise
        // go on with "cipher of ".
        return keys.map((key) => (key === 'password' ? password && `cipher of ${password}` : `cipher of ${key}`));
      },
    },
    encrypt: { query: async (text: string) => `cipher of ${text}` },
    measureSite: { query: async () => firm.speed },
    askLoginCentre: {
      async query({ host }: { host: string }) {
        asked.push(host);
        return { status: 200, text: JSON.stringify({ errorCode: '0', data: { station: firm.centre, tips: [] } }) };
      },
    },
  } as unknown as LoginServices;
  const sites = new TradeSites({
    environment: 'practice',
    practice: { northCentre: [site('n', 1)], southCentre: [site('s', 2)] },
  });
  const siteSettings = new SiteSettings({ config, sites, services, clock, restart: () => {} });
  const channel = openLoginWindowChannel(bus.place(1).ipc);
  const login = new Login({ clock, config, channel, services, sites, settings: siteSettings, newId: () => 'id' });
  const main = openMainWindowChannel(bus.place(2).ipc);
  const heard: ToMainWindow[] = [];
  main.onMessage((message) => {
    heard.push(message);
    // `start` posts StationConnectionCheck, and this answer makes the login ready. Without `start`
    // a DoLogin waits inside Login until the test itself posts LoginReady.
    if (message.action === 'StationConnectionCheck') main.post({ action: 'LoginReady' });
  });
  const stations = Promise.resolve({ entries: [station], connectionCheck: { every: 1 } });
  return {
    login,
    siteSettings,
    main,
    config,
    settings,
    asked,
    firm,
    clock,
    logins: () => heard.filter((message) => message.action === 'DoLogin'),
    heard,
    async start(options?: Parameters<Login['start']>[1]) {
      login.start(stations, options);
      await settle();
    },
    async logIn(account = '100001', password = 'practice') {
      login.setAccount(account);
      login.passwordField.value = password;
      // Not awaited, because `login` stays pending while it asks for the centre; awaiting it would
      // block the test before it could answer.
      void login.login();
      await settle();
    },
  };
}

let window: ReturnType<typeof openWindow>;
beforeEach(() => {
  window = openWindow();
});
afterEach(() => window.login.dispose());

it('hands the main window everything but the clear password, once that listens', async () => {
  const { login, logIn, main, logins } = window;
  // Consent is otherwise read from the settings by `start`, which doesn't run here.
  login.setConsent(true);
  await logIn();
  expect(login.isBusy).toBe(true);
  expect(logins()).toEqual([]);
  main.post({ action: 'LoginReady' });
  await settle();
  expect(logins()).toEqual([
    {
      action: 'DoLogin',
      param: {
        userId: '100001',
        password: 'cipher of practice',
        mac: 'cipher of mac',
        hdd: 'cipher of hdd',
        site: null,
        lightMode: 0,
        StationMode: '0',
        isAcceptProtocol: true,
        requestCenterName: 'northCentre',
        isAutoLogin: false,
      },
    },
  ]);
});

// Account and consent are checked before any service is called, the password once its cipher text
// has come back empty. The third account has 12 digits and would lead to a query for its centre,
// so it shows that the empty password stops the login before that.
it.each([
  ['no account', '', 'x', 'true', '账户不能为空'],
  ['no password', '100001', '', 'true', '密码不能为空'],
  ['no password for an account that may live in either centre', '101000000001', '', 'true', '密码不能为空'],
  [
    'no consent',
    '100001',
    'x',
    'false',
    '请您先阅读并同意《Quorvex证券网上交易服务协议》、《Quorvex证券隐私政策》后进行登录',
  ],
])('refuses a login with %s before anything is sent', async (_case, account, password, consent, message) => {
  const window = openWindow({ [storageKeys.consent]: consent });
  await window.start();
  await window.logIn(account, password);
  expect(window.login).toMatchObject({ error: message, isBusy: false });
  expect([window.logins(), window.asked]).toEqual([[], []]);
});

describe('the centre of an account', () => {
  // Only 12 digits lead to a query: 11 and 13 digits give northCentre unasked, though the stub
  // would answer southCentre. For 12 digits the hosts of both centres are candidates, and one
  // usable answer ends the search.
  it.each([
    ['10100000000', 0, 'northCentre'],
    ['1010000000001', 0, 'northCentre'],
    ['101000000001', 1, 'southCentre'],
  ])('of %s is asked for %i times', async (account, times, centre) => {
    await window.start();
    window.firm.centre = 'southCentre';
    await window.logIn(account);
    expect(window.asked).toHaveLength(times);
    expect(window.logins()).toMatchObject([{ param: { requestCenterName: centre } }]);
  });

  it('is the user’s to choose when there are two, and to leave the login at that', async () => {
    const { login, logins, logIn } = window;
    await window.start();
    await logIn('104000000001');
    expect(login.question).toMatchObject({ kind: 'centre', title: 'ATP账户分区设置' });
    // The check of `kind` narrows the union so that `answer` can be called. Undefined means that
    // the question was closed, which ends the login without a DoLogin.
    if (login.question?.kind === 'centre') login.question.answer(undefined);
    await settle();
    expect([login.isBusy, login.question, logins()]).toEqual([false, undefined, []]);
    await logIn('104000000001');
    if (login.question?.kind === 'centre') login.question.answer('southCentre');
    await settle();
    expect(logins()).toMatchObject([{ param: { requestCenterName: 'southCentre' } }]);
  });
});

it('logs in again by force only when the user agrees', async () => {
  const { login, main, logins } = window;
  await window.start();
  await window.logIn();
  main.post({ action: 'MultiLogin', param: { message: '已登录' } });
  await settle();
  expect(login).toMatchObject({ isBusy: false, question: { message: '已登录' } });
  expect(logins()).toHaveLength(1);
  // The request outlives the stop by MultiLogin, so it is sent again with the same cipher texts
  // and only `forceLogin` added.
  login.loginAnyway();
  await settle();
  expect(logins()[1]).toEqual({ action: 'DoLogin', param: { ...logins()[0]?.param, forceLogin: true } });
  expect(login).toMatchObject({ isBusy: true, question: undefined });
});

it('gives up after a minute of silence, not while something goes on', async () => {
  const { login, main, clock } = window;
  await window.start();
  await window.logIn();
  // Sending DoLogin starts the minute at 0 s. The progress heard at 50 s moves its end to 110 s,
  // so the login is still busy at 100 s and gives up at 110 s.
  clock.advance(50_000);
  main.post({ action: 'LoginProgress', param: 0.5 });
  await settle();
  clock.advance(50_000);
  expect(login).toMatchObject({ isBusy: true, progress: 0.5 });
  clock.advance(10_000);
  expect(login).toMatchObject({ isBusy: false, error: '登录超时，请检查网络后重试', offersHelp: true });
});

it('shows no site as fast that a refused login has found out of reach', async () => {
  const { login, main, firm, siteSettings } = window;
  await siteSettings.test();
  expect(siteSettings.speedOf(login.centre)).toBe(10);
  // The first measurement gave 10. LoginError makes the settings measure again, and only that run
  // sees the new speed.
  firm.speed = unreachable;
  main.post({ action: 'LoginError', param: '未连接交易站点' });
  await settle();
  expect(siteSettings.speedOf(login.centre)).toBe(unreachable);
});

it('goes on by itself after an update, with a password that is used up by that', async () => {
  const record = { isUpdate: true, account: '100002', password: 'kept cipher' };
  const window = openWindow({ [storageKeys.consent]: 'true', [storageKeys.autoLogin]: record });
  // The record is taken out of the settings before the login begins, so it can't be used a second
  // time. Its cipher text goes into the request as it is, without a call for secrets.
  await window.start({ updateLogin: takeAutoLogin(window.config) });
  expect(window.settings.has(storageKeys.autoLogin)).toBe(false);
  expect(window.logins()).toMatchObject([{ param: { userId: '100002', password: 'kept cipher', isAutoLogin: true } }]);
  window.main.post({ action: 'LoginError', param: '账户或密码错误' });
  await settle();
  expect(window.login).toMatchObject({ error: '账户或密码错误', isBusy: false });
  // The account is the same, so `setAccount` alone would keep the stored login; that the typed
  // password is sent shows that LoginError has dropped it.
  await window.logIn('100002', 'typed');
  expect(window.logins()[1]).toMatchObject({ param: { password: 'cipher of typed', isAutoLogin: false } });
});

it('takes account and password from the command line, and the password to no other place', async () => {
  // Both words are needed for a login by itself. A value begins after the first "=", so `a=b`
  // stays whole.
  await window.start({ given: ['node', '--account=100003', '--password=a=b'] });
  expect(window.logins()).toMatchObject([{ param: { userId: '100003', password: 'cipher of a=b' } }]);
  // The stub's cipher text contains the clear one, so this would notice either of them in the
  // settings.
  expect(JSON.stringify([...window.settings])).not.toContain('a=b');
});

it('changes a password that must be changed, and goes on', async () => {
  const { login, main, heard } = window;
  await window.start();
  await window.logIn();
  main.post({ action: 'ChangePasswd', param: {} });
  await settle();
  await login.changePassword('better');
  await settle();
  const param = { oldpwd: 'cipher of practice', newpwd: 'cipher of better' };
  expect(heard.at(-1)).toEqual({ action: 'DoChangePwd', param });
  main.post({ action: 'ChangePwdFail', param: '新密码至少6位' });
  await settle();
  expect(login.question).toMatchObject({ fault: '新密码至少6位', isSending: false });
  // The field takes the new password only on success, since the old one is valid until then;
  // afterwards a repeated login needs `better`.
  expect(login.passwordField.value).toBe('practice');
  main.post({ action: 'ChangePwdSuccess' });
  await settle();
  expect(login).toMatchObject({ isBusy: true, question: undefined, passwordField: { value: 'better' } });
});

it('tells the user what kept it from beginning', async () => {
  await window.start();
  // Thrown by the first call for secrets, the one for the password, and caught in `login`, which
  // shows a question and leaves `error` empty.
  window.firm.fault = new Error('未能获取登录配置');
  await window.logIn();
  expect(window.login).toMatchObject({ isBusy: false, question: { kind: 'problem', message: '未能获取登录配置' } });
});
