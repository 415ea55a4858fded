import { raceTimeout } from '../../core/common/async';
import type { Clock } from '../../core/common/clock';
import { type Disposable, DisposableStore } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { AppConstants } from '../../core/common/vocabulary/app-constants';
import { statusMapping } from '../../core/common/vocabulary/base-cache';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import type { TradeSites } from '../../core/common/vocabulary/trade-sites';
import { type Api, beforeLogin } from './api';
import type { CacheStore } from './base-info/cache-store';
import { type LbmResult, TIMED_OUT } from './calls';
import type { StationEntry } from './content-files';
import { type LoginAnswer, LoginErrno, type LoginParams, readLoginAnswer } from './login-answer';
import type { LoginChannel, LoginRequest, ToLoginWindow, ToMainWindow } from './login-channel';
import type { MsgManager } from './msg-manager';
import type { FuturesQuoteConnectionProxy } from './quote/futures-quote-proxy';
import { type Menus, SessionRecord } from './session-record';
import type { TradeConnectionPool } from './trade-connection-pool';

export interface LoginFlowHost {
  readonly clock: Clock;
  readonly channel: LoginChannel<ToLoginWindow, ToMainWindow>;
  readonly sites: Pick<TradeSites, 'setCdnStationConfig' | 'chooseCentre'>;
  readonly pool: Pick<TradeConnectionPool, 'initConnection' | 'groups'>;
  readonly futuresQuotes: Pick<FuturesQuoteConnectionProxy, 'initConnection'>;
  readonly api: Pick<Api, 'callLBMAsync' | 'loginParams' | 'doRegister'>;
  readonly messages: MsgManager;
  /** The firm tells its back office apart from those who trade. */
  readonly appType?: string;
  readonly baseInfo: Pick<CacheStore, 'onPreLoginCallback' | 'onLogin' | 'loadBaseInfo'>;
  /** Makes the user's own settings readable. */
  loadSettings(uid: number): Promise<unknown>;
  /** Keeps what decides which sites the account is offered at its next login. */
  saveStationMatch(account: string, match: { orgid: string; menus: string[] }): void;
  /** What the firm says of the terminal's versions when one is newer, else nothing. */
  findUpdate(): Promise<unknown>;
  /** Asks the firm for the day's records and for pushes, and tells that the login is over. Nobody has to wait for it. */
  subscribe(uid: number, request: LoginRequest): void;
  /** The user is logged in: the main window may be shown. */
  finish(uid: number): void;
  quit(): void;
}

/** Who tries again would be told that his old password is wrong. */
const MAYBE_CHANGED = '没有收到应答，新密码可能已生效：请取消后用新密码登录，如提示密码错误再用原密码';

/** How long one step of the login may take before the user is told. */
const patience = 30_000;
/** The login window gives up when it hears nothing for a minute, and a large load may take longer. */
const lifeSign = 15_000;

const progress = { connected: 0.1, checked: 0.2, loggedIn: 0.3, loaded: 0.9 } as const;

/** How many loads there will be depends on the user: each one takes a part of what is left. */
const whileLoading = (loads: number) => progress.loaded - (progress.loaded - progress.loggedIn) * 0.85 ** loads;

/**
 * The main window's side of the login: from the login window's `DoLogin` to the moment when both windows can change
 * places. A new `DoLogin` ends the one before it, whatever that one waits for.
 */
export class LoginFlow implements Disposable {
  private readonly owned = new DisposableStore();
  private attempt = 0;
  /** Whose sites are connected. */
  private connectedFor = '';
  private isFinished = false;
  /** Ended loads of the base information, while it is loaded. */
  private loads: number | undefined;
  private siteReport: ((isConnected: boolean) => void) | undefined;
  private newPassword: ((passwords: NewPassword) => void) | undefined;
  private updateDeclined: (() => void) | undefined;

  constructor(private readonly host: LoginFlowHost) {}

  start(): void {
    const { channel } = this.host;
    this.owned.add(channel.onMessage((message) => this.receive(message)));
    channel.post({ action: 'LoginReady' });
  }

  dispose(): void {
    this.attempt++;
    this.owned.dispose();
  }

  private receive(message: ToMainWindow): void {
    switch (message.action) {
      case 'StationConnectionCheck':
        return this.host.channel.post({ action: 'LoginReady' });
      case 'DoLogin':
        return void this.login(message.param, message.cdn_pro);
      case 'PreLoginCheck':
      case 'LoginError':
        return this.siteReport?.(message.action === 'PreLoginCheck');
      case 'LoginInfoMsg':
        if (this.loads === undefined || message.param.status === statusMapping.progressing) return;
        return this.tell(whileLoading(++this.loads));
      case 'DoChangePwd':
        return this.newPassword?.(message.param);
      case 'SetUpdateInfo':
        return this.updateDeclined?.();
      case 'Quit':
        return this.host.quit();
    }
  }

  private async login(request: LoginRequest, station: StationEntry | undefined): Promise<void> {
    if (this.isFinished) return;
    const attempt = ++this.attempt;
    const { channel } = this.host;
    processLog.info(`[login] DoLogin userId:${request.userId} forceLogin:${request.forceLogin ?? false}`);
    /** What an older attempt still waits for must not touch the new one. */
    const step = async <T>(work: Promise<T>): Promise<T> => {
      const result = await work;
      if (attempt !== this.attempt) throw replaced;
      return result;
    };
    try {
      await this.run(request, station, step);
    } catch (error) {
      if (error === replaced || attempt !== this.attempt) return;
      if (error instanceof Question) return channel.post({ action: 'MultiLogin', param: { message: error.message } });
      if (!(error instanceof Refusal)) processLog.error('[login] the login failed', error);
      const text = error instanceof Refusal ? error.message : '登录失败，请重试';
      processLog.warn('[login] LoginError', text);
      if (text) channel.post({ action: 'LoginError', param: text });
    }
  }

  private async run(request: LoginRequest, station: StationEntry | undefined, step: Step): Promise<void> {
    const { api, baseInfo, channel, messages } = this.host;
    this.forgetUser();
    // whoever only agreed to end the other session is connected already
    if (!request.forceLogin || this.connectedFor !== request.userId) await step(this.connect(request, station));
    this.tell(progress.connected);

    const { userId, password: pwd, mac, hdd, forceLogin } = request;
    const params: LoginParams = api.loginParams(userId, { pwd, mac, hdd, checkflags: forceLogin ? '0' : '1' });
    const checked = await step(this.check(request, params, step));
    const uid = Number(checked[0]?.['uid']);
    if (!uid) throw new Error('the pre-login check names no user');
    await step(this.host.loadSettings(uid));
    baseInfo.onPreLoginCallback(checked, uid);
    this.tell(progress.checked);

    const { jdata } = await step(this.call(PB_LBM.USER_LOGIN, params));
    const answer = readLoginAnswer(jdata!);
    messages.user.PB_LOGIN_CALLBACK = jdata!;
    bindSession(messages, answer, this.appType);
    const menus = answer.menus.filter(({ granted }) => granted === '1').map(({ menuid }) => String(menuid));
    this.host.saveStationMatch(userId, { orgid: textOf(answer.user.orgid), menus });
    this.tell(progress.loggedIn);
    const password = answer.user.pwdmustmod === '1' ? await this.changePassword(answer, step) : pwd;

    const update = this.host.findUpdate();
    baseInfo.onLogin(answer);
    await step(this.load());
    await step(this.offerUpdate({ ...request, password }, await step(update)));
    this.host.subscribe(uid, request);
    this.isFinished = true;
    channel.post({ action: 'LoadingFinished' });
    processLog.info('[login] finished', uid);
    this.host.finish(uid);
  }

  private async connect({ userId, requestCenterName, site }: LoginRequest, station?: StationEntry): Promise<void> {
    const { futuresQuotes, pool, sites } = this.host;
    this.connectedFor = '';
    sites.setCdnStationConfig(station);
    sites.chooseCentre(userId, requestCenterName);
    const reported = new Promise<boolean>((resolve) => {
      this.siteReport = resolve;
    });
    pool.initConnection(userId, site);
    futuresQuotes.initConnection(userId, site, requestCenterName, station);
    if (!pool.groups.length) throw new Refusal('没有可用的交易站点，请检查站点设置');
    // the login window has heard of the failure from the pool
    if (!(await reported)) throw new Refusal('');
    this.connectedFor = userId;
  }

  /** The user's modes. An account that the firm does not know yet is registered first. */
  private async check(request: LoginRequest, params: LoginParams, step: Step): Promise<TradeRow[]> {
    const { api, channel, clock } = this.host;
    const ask = () => api.callLBMAsync(PB_LBM.USER_PRE_LOGIN_CHECK, params, { ...this.limits, isQuery: true });
    let result = await step(ask());
    if (result.errcode === LoginErrno.NOT_REGISTERED) {
      channel.post({ action: 'SetRegistering', param: { showRegisterMsg: false } });
      const late = () => ({ errorCode: '-1', errorMsg: '注册超时，请稍后重试', data: [] });
      const registering = api.doRegister(request.userId, request.password, patience);
      const { errorCode, errorMsg, data } = await step(raceTimeout(registering, patience, late, clock));
      if (textOf(errorCode) !== '0') throw new Refusal(textOf(errorMsg) || '注册失败，请联系客服人员');
      const steps = Array.isArray(data) ? data.map(textOf) : [];
      channel.post({ action: 'SetRegistering', param: { showRegisterMsg: true, steps } });
      result = await step(ask());
    }
    return accepted(result).data as TradeRow[];
  }

  private async call(funcid: number, params: object): Promise<LbmResult> {
    return accepted(await this.host.api.callLBMAsync(funcid, params, { ...this.limits, formatData: false }));
  }

  /** Nothing else may be done before the user has a new password, which is answered. */
  private async changePassword({ user, session }: LoginAnswer, step: Step): Promise<string> {
    const { api, channel, messages } = this.host;
    const rule = user.pwdmodrule || undefined;
    channel.post({ action: 'ChangePasswd', param: { message: '首次登录请修改密码', rule } });
    for (;;) {
      const passwords = await step(
        new Promise<NewPassword>((resolve) => {
          this.newPassword = resolve;
        }),
      );
      const params = { uid: session.g_userid, ...passwords };
      const result = await step(api.callLBMAsync(PB_LBM.MODIFY_PWD, params, { timeout: patience }));
      if (result.errcode === 0) {
        const [row] = result.data as TradeRow[];
        if (row) messages.bindPBGParams({ g_userpwd: textOf(row['newpwd']) });
        channel.post({ action: 'ChangePwdSuccess' });
        return passwords.newpwd;
      }
      channel.post({ action: 'ChangePwdFail', param: result.errcode === TIMED_OUT ? MAYBE_CHANGED : faultOf(result) });
    }
  }

  /** Nobody sees the main window before it is decided: an update starts the terminal anew. */
  private async offerUpdate({ userId, password }: LoginRequest, updateInfos: unknown): Promise<void> {
    if (updateInfos === undefined) return;
    const declined = new Promise<void>((resolve) => {
      this.updateDeclined = resolve;
    });
    this.host.channel.post({ action: 'SetUpdateInfo', param: { updateInfos, userId, password } });
    await declined;
    this.tell(progress.loaded);
  }

  private get limits() {
    return { timeout: patience, gparams: { ...beforeLogin, g_apptype: this.appType } };
  }

  private get appType(): string {
    return this.host.appType ?? AppConstants.APP_TYPE.INVEST;
  }

  private async load(): Promise<void> {
    const { baseInfo, clock } = this.host;
    this.loads = 0;
    const alive = clock.every(lifeSign, () => this.tell(whileLoading(this.loads ?? 0)));
    try {
      await baseInfo.loadBaseInfo();
    } finally {
      alive.dispose();
      this.loads = undefined;
    }
    this.tell(progress.loaded);
  }

  /** Nothing of a user whose login did not come to its end may be left to the next one. */
  private forgetUser(): void {
    const { user } = this.host.messages;
    const logoutSessionId = user.PB_GPARAMS.g_sessionid;
    if (logoutSessionId) Object.assign(user, new SessionRecord(), { logoutSessionId });
  }

  private tell(param: number): void {
    this.host.channel.post({ action: 'LoginProgress', param });
  }
}

type NewPassword = { oldpwd: string; newpwd: string };
type Step = <T>(work: Promise<T>) => Promise<T>;

const replaced = new Error('another login has begun');

/** Why the login ends, as the user reads it; "" when that was told already. */
class Refusal extends Error {}
/** The firm asks whether to end the user's session elsewhere. */
class Question extends Error {}

function accepted(result: LbmResult): LbmResult {
  if (result.errcode === LoginErrno.LOGGED_IN) throw new Question(faultOf(result));
  if (result.errcode) throw new Refusal(faultOf(result));
  return result;
}

function faultOf({ errcode, errmsg }: LbmResult): string {
  if (errcode === TIMED_OUT) return '交易站点没有应答，请检查网络或站点设置后重试';
  return errmsg || `登录失败[${errcode}]`;
}

/** What the login told, for all who ask about the user. */
function bindSession(messages: MsgManager, answer: LoginAnswer, g_apptype: string): void {
  const { session, user, menus, rights, projects, serverGroups, status, organisations, lastLogin } = answer;
  messages.bindUserinfo(user);
  messages.bindPBGParams({ ...session, lastloginfo: lastLogin ?? null, g_apptype });
  messages.bindAllMenu(menusOf(menus));
  messages.bindUserMenu(menusOf(menus.filter(({ granted }) => granted === '1')));
  messages.user.PB_USERRIGHT = rights.map(({ rightid }) => rightid);
  messages.bindCanTradePid(projects);
  messages.bindServerGroup(serverGroups);
  messages.bindSysInitStatus({ ...status });
  messages.bindUserOrg(organisations);
}

function menusOf(menus: LoginAnswer['menus']): Menus {
  return Object.fromEntries(menus.map((menu) => [menu.menuid, { ...menu }]));
}
