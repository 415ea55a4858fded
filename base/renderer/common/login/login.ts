import { makeAutoObservable, observableRef as ref, runInAction } from 'mobx';
import type { StationEntry } from '../../../backend/common/content-files';
import type { FromLoginWindow, LoginChannel, LoginRequest, ToLoginWindow } from '../../../backend/common/login-channel';
import type { Clock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { errorText } from '../../../core/common/text';
import { applyLoadReport, type LoadProgress } from '../../../core/common/vocabulary/base-cache';
import type { CenterName } from '../../../core/common/vocabulary/enums';
import type { TradeSites } from '../../../core/common/vocabulary/trade-sites';
import { readStationMatch, type StationRules, stationFor } from './content';
import { type CentreQuestion, findCentre } from './login-centre';
import type { LoginServices, Secret } from './login-services';
import type { SiteSettings } from './site-settings';
import { type AutoLogin, type LoginConfig, readAccounts, readLightMode, saveAccount, storageKeys } from './storage';

export interface LoginHost {
  clock: Clock;
  config: LoginConfig;
  channel: LoginChannel<FromLoginWindow, ToLoginWindow>;
  services: LoginServices;
  sites: TradeSites;
  settings: SiteSettings;
  newId(): string;
}

/** What the user is asked before the login goes on, or after it stopped. */
export type LoginQuestion =
  | ({ kind: 'centre'; answer(centre: CenterName | undefined): void } & CentreQuestion)
  | { kind: 'multiLogin'; message: string }
  | { kind: 'newPassword'; message: string; rule: string; fault: string; isSending: boolean }
  | { kind: 'problem'; message: string };

/** The login gives up when the main window hasn't said anything for so long. */
const patience = 60_000;
const missingFile = "The argument 'file' cannot be empty. Received ''";
export const missingFileNotice = '文件缺失，请重新到官网';

/**
 * One user's way from the form to the trading window. The login itself is the main window's: here the account, its
 * centre, its sites and the cipher texts are gathered, and what the main window says is turned into what the user sees.
 */
export class Login {
  account = '';
  /** Where the account will most likely be connected. */
  centre: CenterName = 'northCentre';
  accounts: string[] = [];
  remember = false;
  consent = false;
  /** After a restart for an update the login is to go on by itself. */
  autoLogin = false;
  isBusy = false;
  error = '';
  /** Nobody answered: what can the user try? */
  offersHelp = false;
  question: LoginQuestion | undefined;
  /** What goes on right now, before anything is loaded. */
  stage = '';
  /** 0 to 1, once it is known. */
  progress: number | undefined;
  loading: LoadProgress = { entries: [] };
  registering: string[] = [];
  updateTips = '';
  /** Everything is loaded. The main process opens the trading window and closes this one. */
  isDone = false;

  /** The field with the clear password; nobody else keeps it. */
  passwordField: { value: string } = { value: '' };

  private isReady = false;
  private waiting: FromLoginWindow | undefined;
  private request: LoginRequest | undefined;
  private updateLogin: AutoLogin | undefined;
  /** Asked for, and not yet accepted. */
  private newPassword = '';
  private timeout: Disposable | undefined;
  private stations: Promise<StationRules> = Promise.resolve({ entries: [], connectionCheck: undefined });

  constructor(private readonly host: LoginHost) {
    makeAutoObservable<
      this,
      'host' | 'isReady' | 'waiting' | 'request' | 'updateLogin' | 'newPassword' | 'timeout' | 'stations'
    >(
      this,
      {
        ...{ question: ref, loading: ref, registering: ref, accounts: ref },
        ...{ host: false, passwordField: false, newPassword: false, isReady: false, waiting: false },
        ...{ request: false, updateLogin: false, timeout: false, stations: false },
      },
      { autoBind: true },
    );
    host.channel.onMessage(this.receive);
  }

  /** `updateLogin` is a login that an update interrupted; `given` are the words that the program was started with. */
  start(stations: Promise<StationRules>, options: { updateLogin?: AutoLogin; given?: readonly string[] } = {}): void {
    const { config } = this.host;
    const { remembered, used } = readAccounts(config);
    this.accounts = used;
    this.remember = remembered !== '';
    this.consent = config.get(storageKeys.consent) === 'true';
    this.updateLogin = options.updateLogin;
    this.setAccount(this.updateLogin?.account || remembered || this.account);
    this.stations = stations;
    void stations.then(({ connectionCheck }) => {
      this.host.channel.post({ action: 'StationConnectionCheck', param: connectionCheck });
    });
    const [account, password] = ['account', 'password'].map((name) => givenValue(options.given ?? [], name));
    if (account && password) {
      this.setAccount(account);
      this.passwordField.value = password;
      this.autoLogin = true;
    }
    if (this.autoLogin || this.updateLogin) void this.login();
  }

  setAccount(account: string): void {
    this.account = account.trim();
    this.centre = this.host.sites.chooseCentre(this.account, 'northCentre');
    // the other account's password is no use
    if (this.updateLogin?.account !== this.account) this.updateLogin = undefined;
    this.clearError();
  }

  setRemember(remember: boolean): void {
    this.remember = remember;
  }

  setAutoLogin(isOn: boolean): void {
    this.autoLogin = isOn;
  }

  setConsent(consent: boolean): void {
    this.consent = consent;
    this.host.config.set(storageKeys.consent, String(consent));
  }

  async login(): Promise<void> {
    if (this.isBusy) return;
    processLog.info('[login] click login btn');
    this.begin();
    const { account, host } = this;
    processLog.info('[login] userid:', account);
    if (!account) return this.stop('账户不能为空');
    if (!this.consent) {
      return this.stop('请您先阅读并同意《Quorvex证券网上交易服务协议》、《Quorvex证券隐私政策》后进行登录');
    }
    try {
      const station = await this.chooseStation(account);
      runInAction(() => {
        this.accounts = saveAccount(host.config, account, this.remember);
      });
      const choice = host.settings.choice();
      const site = choice && JSON.stringify(choice);
      const password = await this.readPassword();
      if (!password) return this.stop('密码不能为空');
      const centre = await this.chooseCentre(account, password, site);
      if (!centre) return;
      runInAction(() => {
        this.centre = host.sites.chooseCentre(account, centre);
      });
      processLog.info('[login] start get login param');
      const [mac = '', hdd = ''] = await this.readSecrets(['mac', 'hdd']);
      processLog.info('[login] get login param success');
      this.request = {
        userId: account,
        password,
        mac,
        hdd,
        site,
        lightMode: readLightMode(host.config),
        StationMode: choice ? '1' : '0',
        isAcceptProtocol: true,
        requestCenterName: centre,
        isAutoLogin: this.autoLogin || this.updateLogin !== undefined,
      };
      this.send({ action: 'DoLogin', param: this.request, ...(station && { cdn_pro: station }) });
      const { password: _password, mac: _mac, hdd: _hdd, ...shown } = this.request;
      processLog.info('[login] loginParam:', shown, host.settings.stored.proxy);
    } catch (error) {
      processLog.error('[login] the login could not be prepared', error);
      this.updateLogin = undefined;
      const message = errorText(error);
      this.stop('', { kind: 'problem', message: message === missingFile ? missingFileNotice : message });
    }
  }

  /** The user agrees to end the session elsewhere. */
  loginAnyway(): void {
    if (!this.request) return;
    this.question = undefined;
    this.isBusy = true;
    this.send({ action: 'DoLogin', param: { ...this.request, forceLogin: true } });
  }

  async changePassword(password: string): Promise<void> {
    const { question, request, host } = this;
    if (question?.kind !== 'newPassword' || !request) return;
    this.question = { ...question, fault: '', isSending: true };
    try {
      const newpwd = await host.services.encrypt.query(password);
      this.newPassword = password;
      host.channel.post({ action: 'DoChangePwd', param: { oldpwd: request.password, newpwd } });
    } catch (error) {
      processLog.error('[login] the new password could not be sent', error);
      this.refuseNewPassword('密码修改失败，请重试');
    }
  }

  closeQuestion(): void {
    this.question = undefined;
    this.isBusy = false;
  }

  /** For good, with a login that an update has left behind. */
  quit(): void {
    this.host.config.delete(storageKeys.autoLogin);
    this.host.channel.post({ action: 'Quit', param: {} });
  }

  /** Asked for by the user, or begun by an update. */
  get goesOnByItself(): boolean {
    return this.request?.isAutoLogin ?? false;
  }

  clearError(): void {
    this.error = '';
    this.offersHelp = false;
  }

  dispose(): void {
    this.timeout?.dispose();
    this.host.channel.dispose();
  }

  private receive(message: ToLoginWindow): void {
    if (message.action !== 'LoginInfoMsg') processLog.info('[login] reviceChannelMessage, action:', message.action);
    switch (message.action) {
      case 'LoginReady':
        this.isReady = true;
        if (this.waiting) this.host.channel.post(this.waiting);
        this.waiting = undefined;
        break;
      case 'PreLoginCheck':
        this.hearProgress();
        // sites that are out of reach do not stop the login yet
        this.stage = '正在等待交易站点验证账户';
        break;
      case 'LoginProgress':
        this.hearProgress();
        this.progress = message.param;
        break;
      case 'LoginInfoMsg':
        this.hearProgress();
        this.loading = applyLoadReport(this.loading, message.param);
        break;
      case 'SetRegistering': {
        this.hearProgress();
        const { showRegisterMsg, steps } = message.param;
        this.registering = showRegisterMsg && steps?.length ? steps : ['注册中...'];
        break;
      }
      case 'LoginError':
        this.autoLogin = false;
        this.updateLogin = undefined;
        this.stop(message.param);
        // the speed below the fault is of before it, and may say that a lost site answers
        void this.host.settings.test();
        break;
      case 'MultiLogin':
        processLog.info('show multiLogin tips');
        this.stop('', { kind: 'multiLogin', message: message.param.message });
        break;
      case 'ChangePasswd': {
        const { message: text = '首次登录请修改密码', rule = '' } = message.param;
        this.timeout?.dispose();
        this.question = { kind: 'newPassword', message: text, rule, fault: '', isSending: false };
        break;
      }
      case 'ChangePwdFail':
        this.refuseNewPassword(message.param);
        break;
      case 'ChangePwdSuccess':
        // a login that is tried again needs it
        this.passwordField.value = this.newPassword;
        this.newPassword = '';
        this.question = undefined;
        this.stage = '密码修改成功，正在登录';
        this.hearProgress();
        break;
      case 'SetUpdateInfo':
        // the user decides, for as long as he likes
        this.timeout?.dispose();
        break;
      case 'CheckUpdateTips':
        this.updateTips = message.param;
        break;
      case 'LoadingFinished':
        this.timeout?.dispose();
        this.progress = 1;
        this.isDone = true;
        break;
    }
  }

  private refuseNewPassword(fault: string): void {
    if (this.question?.kind === 'newPassword') this.question = { ...this.question, fault, isSending: false };
  }

  private begin(): void {
    this.timeout?.dispose();
    this.isBusy = true;
    this.clearError();
    this.stage = '正在准备登录';
    this.progress = undefined;
    this.loading = { entries: [] };
    this.registering = [];
  }

  /** The user may press the button again. */
  private stop(error: string, question?: LoginQuestion): void {
    this.timeout?.dispose();
    this.waiting = undefined;
    this.isBusy = false;
    this.error = error;
    this.question = question;
  }

  private async chooseStation(account: string): Promise<StationEntry | undefined> {
    const { entries } = await this.stations;
    const station = stationFor(entries, account, await readStationMatch(this.host.config, account, this.host.clock));
    this.host.settings.setStation(station);
    return station;
  }

  private readSecrets(keys: readonly Secret[]): Promise<string[]> {
    return this.host.services.secrets.query({ keys, password: this.passwordField.value });
  }

  private async readPassword(): Promise<string> {
    return this.updateLogin?.password || (await this.readSecrets(['password']))[0] || '';
  }

  /** Only accounts with 12 digits may live in either centre. Nothing when the login is not to go on. */
  private async chooseCentre(custid: string, pwd: string, site: string | null): Promise<CenterName | undefined> {
    if (custid.length !== 12) return 'northCentre';
    this.setStage('正在查询登录站点');
    const { sites } = this.host;
    const hosts = [
      ...sites.getLoginStationHosts('northCentre', site),
      ...sites.getLoginStationHosts('southCentre', site),
    ];
    const answer = await findCentre(this.host, hosts, { custid, pwd });
    if ('centre' in answer) return answer.centre;
    if ('choice' in answer) {
      const chosen = await this.askCentre(answer.choice);
      if (!chosen) {
        processLog.info('[login] [客户登录站点查询], 客户点击账户节点关闭按钮, 中止登录');
        this.stop('');
      }
      return chosen;
    }
    this.stop(answer.fault);
    runInAction(() => {
      this.offersHelp = answer.isUnreachable;
    });
    return undefined;
  }

  private askCentre(choice: CentreQuestion): Promise<CenterName | undefined> {
    return new Promise((resolve) => {
      runInAction(() => {
        const answer = (centre: CenterName | undefined) => {
          runInAction(() => {
            this.question = undefined;
          });
          resolve(centre);
        };
        this.question = { kind: 'centre', ...choice, answer };
      });
    });
  }

  private send(message: FromLoginWindow): void {
    if (this.isReady) this.host.channel.post(message);
    else this.waiting = message;
    this.setStage('正在连接交易站点');
    this.hearProgress();
  }

  private setStage(stage: string): void {
    this.stage = stage;
  }

  private hearProgress(): void {
    this.timeout?.dispose();
    this.timeout = this.host.clock.after(patience, () => {
      this.stop('登录超时，请检查网络后重试');
      void this.host.settings.test();
      runInAction(() => {
        this.offersHelp = true;
      });
    });
  }
}

/** "--account=66012807": what follows the first "=". */
function givenValue(words: readonly string[], name: string): string {
  const word = words.find((word) => word.includes(name) && word.includes('='));
  return word ? word.slice(word.indexOf('=') + 1) : '';
}
