import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PRACTICE_PASSWORD, SEED_USERS } from '../../../practice/common/seed-users';
import { folder, practice, startPracticeFirst } from '../../../practice/node/practice.testing';
import { openTestWindow, type TestWindow } from '../../../practice/node/test-window';
import { systemClock } from '../../core/common/clock';
import { installProcessLog } from '../../core/common/process-log';
import { CenterName } from '../../core/common/vocabulary/enums';
import { PB_MENU } from '../../core/common/vocabulary/menus';
import { type LoginRequest, openLoginWindowChannel, openMainWindowChannel } from '../common/login-channel';
import { LoginFlow } from '../common/login-flow';

// The whole login of every kind of account, from the login window's message to the firm and back.

const quiet = () => {};
installProcessLog({ error: quiet, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });

let page: TestWindow;
let flow: LoginFlow;

startPracticeFirst();
beforeEach(async () => {
  page = await openTestWindow(practice, folder);
  const { api, messages, pool, pushSides } = page.backend;
  flow = new LoginFlow({
    ...{ clock: systemClock, channel: openMainWindowChannel(page.ipc), sites: page.sites, pool, api, messages },
    futuresQuotes: { initConnection() {} },
    baseInfo: {
      // the login itself goes by way of the side that will get the pushes
      onPreLoginCallback([row]) {
        pushSides.isProcessMode = row?.['processmode'] === '1';
      },
      onLogin() {},
      loadBaseInfo: async () => true,
    },
    loadSettings: async () => {},
    saveStationMatch() {},
    findUpdate: async () => undefined,
    ...{ subscribe() {}, finish() {}, quit() {} },
  });
  flow.start();
});
afterEach(() => {
  flow.dispose();
  page.dispose();
});

const last = () =>
  (page.toldLogin as { action: string }[]).findLast(({ action }) => action !== 'LoginProgress')?.action;

/** Colleagues differ in what they do with instructions, which no login tells apart. */
const users = SEED_USERS.filter(({ account, posts }) => !['100002', '100007'].includes(account) && !posts);

it.each(users)('$account logs in and is who the firm says', async ({ account, uid, projects, centres, ...seed }) => {
  const [password, mac, hdd] = [PRACTICE_PASSWORD, '02-00', 'disk'].map(page.secret) as [string, string, string];
  const requestCenterName = centres.at(-1)!;
  const param = { userId: account, password, mac, hdd, site: null, requestCenterName } as LoginRequest;
  const window = openLoginWindowChannel(page.ipc);
  const ask = (more: Partial<LoginRequest> = {}) => window.post({ action: 'DoLogin', param: { ...param, ...more } });
  ask();
  if (seed.loggedInElsewhere) {
    await vi.waitFor(() => expect(last()).toBe('MultiLogin'), 10_000);
    ask({ forceLogin: true });
  }
  await vi.waitFor(() => expect(last()).toBe('LoadingFinished'), 10_000);
  const { pool, user } = page.backend;
  expect({
    ...{ uid: user.PB_USERINFO.uid, projects: user.PB_CANTRADEPID.length, centre: pool.centerName },
    ...{ isT0: user.isT0User(), isManager: user.isSystemManager() },
  }).toEqual({
    uid,
    // the firm has no more
    projects: Math.min(projects, 300),
    isT0: seed.extraMenus?.includes(PB_MENU.T0_TRADE) ?? false,
    isManager: uid === 8888,
    centre: requestCenterName === 'southCentre' && uid !== 8888 ? CenterName.southCentre : CenterName.northCentre,
  });
  window.dispose();
});
