/*
 * Drives LoginFlow through whole logins against a firm, a connection pool and a login window that
 * are faked in memory. The open helper takes the firm's replies by function id and keeps three
 * lists: told for messages to the login window, steps for calls on the host, calls for requests to
 * the firm. A test speaks as the login window through say or login, lets the flow settle, and
 * compares the lists. MsgManager and its session record are the real ones, so they can be asked
 * what a login has bound.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import type { TradeRow } from '../../core/common/trade/row';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { type LbmResult, TIMED_OUT } from './calls';
import { type LoginAnswer, LoginErrno, loginDatasets } from './login-answer';
import type { LoginRequest, ToLoginWindow, ToMainWindow } from './login-channel';
import { LoginFlow } from './login-flow';
import { MsgManager } from './msg-manager';
import { SessionRecord } from './session-record';

const { USER_PRE_LOGIN_CHECK: CHECK, USER_LOGIN: LOGIN, MODIFY_PWD } = PB_LBM;

/**
 * What is left out means success: errcode 0, one row with the caller's uid, and the login answer
 * that answerFor builds for that uid.
 */
type Reply = { errcode?: number; errmsg?: string; rows?: TradeRow[]; login?: LoginAnswer };

/**
 * The session id carries the uid, as in s100001, so a test can see whose session a request used.
 * Menu 77 is added to each answer without being granted, to tell known menus from permitted ones.
 */
const answerFor = (uid: number, more: Partial<LoginAnswer['user']> = {}, menus: number[] = [1]): LoginAnswer => {
  const text = { g_userpwd: 'token', g_stationaddr: 'IP[10.0.0.1]MAC[02]LIP[]', g_userway: '', g_qxstr: '' };
  const menu = { menupos: 'a', menutype: '1', linkplugins: '0', libname: '', targeturl: '', granted: '1' };
  return {
    session: { g_userid: uid, g_sessionid: `s${uid}`, ...text },
    user: { uid, orgid: '1001', pwdmustmod: '0', pwdmodrule: '', ...more } as LoginAnswer['user'],
    menus: [...menus.map((menuid) => ({ menuid, ...menu })), { menuid: 77, ...menu, granted: '0' }] as never,
    rights: [{ rightid: '22' }],
    projects: [{ pid: 1001 }],
    serverGroups: [{ projectid: 1001, servergroup: 2 }],
    status: { stkinitstatus: 1, tradedate: 20260102 },
    markets: [{ market: '1' }],
    businessFlags: [{ busiflag: '0' }],
    organisations: [{ orgid: '1001', orgname: '上海' }],
  };
};

const nothing = () => ({ dispose() {} });

/** A main window whose firm gives these replies, each call its next one. */
function open(replies: Record<number, Reply[]> = {}) {
  const clock = new ManualClock();
  const told: ToLoginWindow[] = [];
  const steps: string[] = [];
  const calls: { funcid: number; params: TradeRow; session: unknown }[] = [];
  const messages = new MsgManager(new SessionRecord(), {
    ...{ clock, env: {} },
    road: { send() {}, onUnsent: nothing, onReadyChange: nothing },
  });
  let say: (message: ToMainWindow) => void = () => {};
  const groups = [{}] as never[];
  const firm = { update: undefined as unknown };
  const sites = { isReached: true, groups };
  const flow = new LoginFlow({
    clock,
    messages,
    channel: {
      post: (message) => void told.push(message),
      onMessage(listener) {
        say = listener;
        return { dispose() {} };
      },
      dispose() {},
    },
    sites: { setCdnStationConfig() {}, chooseCentre: (_user, centre) => centre },
    pool: {
      // Read through a getter, so that a test can empty sites.groups after the flow was built.
      get groups() {
        return sites.groups;
      },
      // A failure is reported before this returns, a success a microtask later. Both work because
      // connect sets siteReport first, as a promise's executor runs at once. The report goes to
      // the flow and not into told.
      initConnection(user) {
        steps.push(`connect ${user}`);
        if (!sites.isReached) say({ action: 'LoginError', param: '交易站点{甲}连接失败' });
        else queueMicrotask(() => say({ action: 'PreLoginCheck', param: {} }));
      },
    },
    futuresQuotes: { initConnection() {} },
    api: {
      loginParams: (account, secrets) => ({ ...secrets, uid: account, qsid: '', version: '' }),
      doRegister: async () => ({ errorCode: '0', errorMsg: '', data: ['核对账户信息', '注册完成'] }),
      async callLBMAsync(funcid, params, options) {
        // A request without gparams, such as the password change, falls back to the session bound
        // in messages.
        const session = options?.gparams?.g_sessionid ?? messages.user.PB_GPARAMS.g_sessionid;
        calls.push({ funcid: Number(funcid), params: params as TradeRow, session });
        const uid = Number((params as TradeRow)['uid']);
        // Each call uses up one reply. When the list is empty or there is none, the default
        // success applies, which is why a second try gets through.
        const { errcode = 0, errmsg = '', rows = [{ uid }], login } = replies[Number(funcid)]?.shift() ?? {};
        const jdata = { data: loginDatasets(login ?? answerFor(uid)) };
        return { req: null, jdata, data: rows, funcid, errcode, errmsg } satisfies LbmResult;
      },
    },
    baseInfo: {
      onPreLoginCallback: (_rows, uid) => void steps.push(`modes ${uid}`),
      onLogin: () => void steps.push('rights'),
      async loadBaseInfo() {
        steps.push('load');
        say({ action: 'LoginInfoMsg', param: { funcid: 1, status: 0 } });
        return true;
      },
    },
    findUpdate: async () => firm.update,
    loadSettings: async (uid) => void steps.push(`settings ${uid}`),
    saveStationMatch: (account, { orgid, menus }) => void steps.push(`${account} is of ${orgid} with ${menus}`),
    subscribe: () => void steps.push('subscribe'),
    finish: (uid) => void steps.push(`show ${uid}`),
    quit: () => void steps.push('quit'),
  });
  flow.start();
  // Advances by no time, so the 30 second limit and the 15 second life sign do not come due; only
  // pending work runs on.
  const settle = () => clock.advanceAsync(0).then(() => clock.advanceAsync(0));
  return {
    ...{ clock, told, steps, calls, messages, sites, firm },
    user: () => messages.user,
    actions: () => told.map(({ action }) => action).filter((action) => action !== 'LoginProgress'),
    last: () => told.filter(({ action }) => action !== 'LoginProgress').at(-1),
    async say(message: ToMainWindow) {
      say(message);
      // One message sets off a long chain of awaits; several rounds let the flow run until it ends
      // or waits for the next message.
      for (let turn = 0; turn < 5; turn++) await settle();
    },
    async login(userId = '100001', more: Partial<LoginRequest> = {}) {
      const param = { userId, password: '<p>', mac: '<m>', hdd: '<h>', site: null, ...more } as LoginRequest;
      await this.say({ action: 'DoLogin', param });
    },
  };
}

it('leads a user from the sites to the main window, and knows who it is', async () => {
  const window = open();
  await window.login();
  expect(window.steps).toEqual([
    ...['connect 100001', 'settings 100001', 'modes 100001', '100001 is of 1001 with 1'],
    ...['rights', 'load', 'subscribe', 'show 100001'],
  ]);
  expect(window.actions()).toEqual(['LoginReady', 'LoadingFinished']);
  expect(window.calls.map(({ funcid, params }) => [funcid, params['checkflags']])).toEqual([
    [CHECK, '1'],
    [LOGIN, '1'],
  ]);
  // Progress must not run backwards: 0.1, 0.2 and 0.3 for the first steps, 0.9 once all is loaded.
  // In between, one counted load gives 0.9 - 0.6 * 0.85 = 0.39.
  const shown = window.told.flatMap((message) => (message.action === 'LoginProgress' ? message.param : []));
  expect(shown).toEqual([...shown].sort((a, b) => a - b));
  const user = window.user();
  expect(user.PB_GPARAMS).toMatchObject({ g_userid: 100001, g_sessionid: 's100001' });
  expect(user.PB_USERINFO).toMatchObject({ uid: 100001, ip: '10.0.0.1' });
  expect([user.hasMenu(1), user.hasMenu(77), Boolean(user.ALL_MENU[77])]).toEqual([true, false, true]);
  expect([user.PB_CANTRADEPID, user.getServerGroupList(), user.getIsSpecialRight()]).toEqual([[1001], [2], true]);
});

// Each case gives the firm's replies and the last message the login window must get. Error 5 comes
// without a text, so faultOf makes one with the number, while a timeout's own errmsg is replaced
// by advice to the user.
it.each<[string, Record<number, Reply[]>, ToLoginWindow]>([
  [
    'a refusal of the check',
    { [CHECK]: [{ errcode: LoginErrno.WRONG_PASSWORD, errmsg: '账户或密码错误' }] },
    { action: 'LoginError', param: '账户或密码错误' },
  ],
  ['a refusal of the login itself', { [LOGIN]: [{ errcode: 5 }] }, { action: 'LoginError', param: '登录失败[5]' }],
  [
    'a silent firm',
    { [CHECK]: [{ errcode: TIMED_OUT, errmsg: '数据查询超时[funcid: 922006]' }] },
    { action: 'LoginError', param: '交易站点没有应答，请检查网络或站点设置后重试' },
  ],
  [
    'a session elsewhere',
    { [CHECK]: [{ errcode: LoginErrno.LOGGED_IN, errmsg: '是否继续登录？' }] },
    { action: 'MultiLogin', param: { message: '是否继续登录？' } },
  ],
])('%s is told, and the next try may succeed', async (_case, replies, expected) => {
  const window = open(replies);
  await window.login();
  expect(window.last()).toEqual(expected);
  expect(window.steps).not.toContain('load');
  await window.login();
  expect(window.last()).toEqual({ action: 'LoadingFinished' });
});

it('whoever agrees to end the other session stays connected', async () => {
  const window = open({ [CHECK]: [{ errcode: LoginErrno.LOGGED_IN }] });
  await window.login();
  await window.login('100001', { forceLogin: true });
  // The first 1 is the check that was answered with LOGGED_IN; the forced attempt then sends 0 in
  // both its check and its login.
  expect(window.calls.map(({ params }) => params['checkflags'])).toEqual(['1', '0', '0']);
  // connectedFor still names this user, since the question came after the site was connected, so
  // the second attempt skips connect.
  expect(window.steps.filter((step) => step.startsWith('connect'))).toHaveLength(1);
  expect(window.last()).toEqual({ action: 'LoadingFinished' });
});

it('a site that cannot be used is told once, by who found out; no sites at all are told too', async () => {
  const window = open();
  window.sites.isReached = false;
  await window.login();
  // The pool's own LoginError reached the flow, which ends with an empty Refusal and posts
  // nothing, or the user would read the failure twice.
  expect(window.actions()).toEqual(['LoginReady']);
  // isReached is still false, but connect looks at the groups before it awaits the report, so this
  // text wins.
  window.sites.groups = [];
  await window.login();
  expect(window.last()).toEqual({ action: 'LoginError', param: '没有可用的交易站点，请检查站点设置' });
});

it('an unknown account is registered and goes on', async () => {
  const window = open({ [CHECK]: [{ errcode: LoginErrno.NOT_REGISTERED }] });
  await window.login();
  expect(window.told.filter(({ action }) => action === 'SetRegistering')).toEqual([
    { action: 'SetRegistering', param: { showRegisterMsg: false } },
    { action: 'SetRegistering', param: { showRegisterMsg: true, steps: ['核对账户信息', '注册完成'] } },
  ]);
  expect(window.last()).toEqual({ action: 'LoadingFinished' });
});

it('nothing is loaded before a password that must change has changed', async () => {
  const login = answerFor(100002, { pwdmustmod: '1', pwdmodrule: '至少6位' });
  const refused = { errcode: -1, errmsg: '新密码至少6位' };
  const silent = { errcode: TIMED_OUT };
  // The three replies answer the three changes in turn: refused, unanswered, accepted with a new
  // token.
  const window = open({ [LOGIN]: [{ login }], [MODIFY_PWD]: [refused, silent, { rows: [{ newpwd: 'token 2' }] }] });
  window.firm.update = { content: { version: '2' } };
  await window.login('100002');
  expect(window.last()).toMatchObject({ action: 'ChangePasswd', param: { rule: '至少6位' } });
  await window.say({ action: 'DoChangePwd', param: { oldpwd: '<p>', newpwd: '<q>' } });
  expect(window.last()).toEqual({ action: 'ChangePwdFail', param: '新密码至少6位' });
  expect(window.steps).not.toContain('load');
  await window.say({ action: 'DoChangePwd', param: { oldpwd: '<p>', newpwd: '<better>' } });
  // A timeout does not tell whether the firm made the change, so the user hears that the new
  // password may already hold; the flow keeps waiting for another try.
  expect(window.last()).toMatchObject({ action: 'ChangePwdFail', param: expect.stringContaining('可能已生效') });
  await window.say({ action: 'DoChangePwd', param: { oldpwd: '<p>', newpwd: '<better>' } });
  expect(window.calls.at(-1)).toMatchObject({ params: { uid: 100002, newpwd: '<better>' }, session: 's100002' });
  expect(window.actions().slice(-2)).toEqual(['ChangePwdSuccess', 'SetUpdateInfo']);
  // a login that goes on after an update needs the new one
  expect(window.last()).toMatchObject({ param: { password: '<better>' } });
  expect(window.user().PB_GPARAMS.g_userpwd).toBe('token 2');
});

it('a new login ends the one before it, and inherits no right of its user', async () => {
  const first = answerFor(100002, { pwdmustmod: '1' }, [5]);
  const window = open({ [LOGIN]: [{ login: first }] });
  await window.login('100002');
  expect(window.user().hasMenu(5)).toBe(true);
  await window.login('100001');
  // The first attempt still waits for this message and its resolver is called, but step then finds
  // a newer attempt number and throws, so nothing is sent to the firm.
  await window.say({ action: 'DoChangePwd', param: { oldpwd: '<p>', newpwd: '<q>' } });
  expect(window.calls.filter(({ funcid }) => funcid === MODIFY_PWD)).toHaveLength(0);
  expect(window.steps.filter((step) => step.startsWith('show'))).toEqual(['show 100001']);
  // forgetUser resets the record and keeps just the old session id, as logoutSessionId.
  expect([window.user().hasMenu(5), window.user().logoutSessionId]).toEqual([false, 's100002']);
});

it('shows no main window before it is decided whether a newer version comes first', async () => {
  const window = open();
  window.firm.update = { content: { version: '2' } };
  await window.login();
  const param = { updateInfos: window.firm.update, userId: '100001', password: '<p>' };
  expect(window.last()).toEqual({ action: 'SetUpdateInfo', param });
  expect(window.steps.at(-1)).toBe('load');
  await window.say({ action: 'SetUpdateInfo', param: {} });
  expect(window.steps.slice(-2)).toEqual(['subscribe', 'show 100001']);
});
