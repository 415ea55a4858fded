import { makeAutoObservable, observableRef as ref, runInAction } from 'mobx';
import { settingsKey } from '../../../../shared/common/config-protocol';
import type { FromLoginWindow, LoginChannel, ToLoginWindow } from '../../../backend/common/login-channel';
import type { Disposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { errorText } from '../../../core/common/text';
import type { LoginServices } from '../login/login-services';
import { type LoginConfig, storageKeys } from '../login/storage';
import { AppUpdateWay, checkIsNeedUpdate, type Running, type UpdateInfo } from './update-check';

export interface UpdaterHost {
  readonly channel: Pick<LoginChannel<FromLoginWindow, ToLoginWindow>, 'post' | 'onMessage'>;
  readonly config: Pick<LoginConfig, 'get' | 'set'>;
  readonly services: Pick<LoginServices, 'update' | 'protect'>;
  readonly running: Running;
  /** The user has asked for a login that goes on by itself after an update. */
  isAutoLogin(): boolean;
  isMultiOpen(): Promise<boolean>;
  restart(): void;
  /** To who looks after the terminal. */
  report(fault: string): void;
  openExternal(url: string): void;
}

/**
 * `asked`: the user decides. `preparing`: what was fetched is being installed, and nobody can go back. `shown`: the
 * file is in its folder, and it is the user who installs it. `installing`: its installer has begun.
 */
export type UpdateStage = 'asked' | 'loading' | 'preparing' | 'restarting' | 'installing' | 'shown' | 'failed';

/**
 * The update that the login has found, until the terminal starts anew or the login goes on. Nothing begins by itself but
 * what nobody may go on without, and that only once: an update that has changed nothing waits for the user.
 */
export class Updater {
  info: UpdateInfo | undefined;
  stage: UpdateStage = 'asked';
  fault = '';
  /** The file that was fetched. */
  path = '';
  /** Bytes; `total` is 0 while it isn't known. */
  progress = { loaded: 0, total: 0 };
  /** It was installed before, and isn't what runs. */
  wasTried = false;
  private loading: Disposable | undefined;
  private login = { account: '', password: '' };

  constructor(private readonly host: UpdaterHost) {
    makeAutoObservable<this, 'host' | 'loading' | 'login'>(
      this,
      { info: ref, progress: ref, host: false, loading: false, login: false },
      { autoBind: true },
    );
    host.channel.onMessage((message) => {
      if (message.action === 'SetUpdateInfo') this.offer(message.param);
    });
  }

  /** Who may not go on without it can, when it doesn't work here: the firm still decides whom it serves. */
  get canSkip(): boolean {
    return !this.info?.forceUpdate || this.wasTried;
  }

  private get isInstalling(): boolean {
    return this.stage === 'preparing' || this.stage === 'restarting';
  }

  private offer({
    updateInfos,
    userId: account,
    password,
  }: {
    updateInfos: unknown;
    userId: string;
    password: string;
  }) {
    const [isDue, info] = checkIsNeedUpdate(updateInfos, this.host.running);
    if (!isDue) return this.goOn();
    this.login = { account, password };
    this.info = info;
    this.stage = 'asked';
    this.fault = '';
    this.wasTried = this.host.config.get(storageKeys.triedUpdate) === nameOf(info);
    if (info.forceUpdate && !this.wasTried) void this.start();
  }

  async start(): Promise<void> {
    const { info, host } = this;
    if (!info || this.stage === 'loading' || this.isInstalling) return;
    this.stage = 'loading';
    this.progress = { loaded: 0, total: info.size };
    // its files may be in use; those that take the place of others are moved one by one
    const isFree = info.type === 'app' && info.way === AppUpdateWay.free;
    try {
      if (!isFree && (await host.isMultiOpen())) {
        return this.fail('检测到本机有其他Ombrel终端正在运行，请先关闭后再更新');
      }
    } catch (error) {
      processLog.error('[update] not known whether other terminals run', error);
      return this.fail('未能确认本机是否有其他Ombrel终端正在运行，请重试');
    }
    // the user may have thought better of it meanwhile
    if (!this.isLoading()) return;
    runInAction(() => {
      this.loading = host.services.update.load.subscribe(info, {
        onData: (told) => {
          if ('fault' in told) this.fail(told.fault);
          else if ('path' in told) void this.finish(info, told.path);
          else this.setProgress({ ...told, total: told.total || info.size });
        },
        onError: (error) => this.fail(error.message),
      });
    });
  }

  /** Nothing of the download is left. */
  stop(): void {
    if (!this.isLoading()) return;
    this.endLoading();
    this.stage = 'asked';
  }

  /** The login goes on with what runs. */
  skip(): void {
    if (!this.canSkip || this.isInstalling) return;
    this.endLoading();
    processLog.info('[update] not now', this.info?.type, this.info?.version);
    this.info = undefined;
    this.goOn();
  }

  /** People fetch it themselves. */
  manualUpdate(): void {
    const { updateUrl = [], site = '' } = this.info ?? {};
    const address = updateUrl[0] || site;
    if (address) this.host.openExternal(address);
  }

  private async finish(info: UpdateInfo, path: string): Promise<void> {
    this.endLoading();
    this.setPath(path);
    this.setStage('preparing');
    const { config, services } = this.host;
    try {
      // a login with another version finds out whether it has helped
      config.set(storageKeys.triedUpdate, nameOf(info));
      if (info.type === 'app') {
        const { kind, fault } = await services.update.install.mutate({ info, path });
        if (kind !== 'restart') return this.setStage(kind, fault);
        // the next start is of the new version, and says so
        config.set(settingsKey(null, 'relaunch'), 1);
      }
      // without it people log in themselves
      await this.keepLogin().catch((error) => processLog.error('[update] the login is not kept', error));
      this.setStage('restarting');
      this.host.restart();
    } catch (error) {
      processLog.error('[update] not installed', error);
      this.fail(errorText(error));
    }
  }

  /** For the login after the start. It is read once. */
  private async keepLogin(): Promise<void> {
    if (!this.host.isAutoLogin()) return;
    const { account, password: text } = this.login;
    const password = await this.host.services.protect.query(text);
    this.host.config.set(storageKeys.autoLogin, { isUpdate: true, account, password });
  }

  private isLoading(): boolean {
    return this.stage === 'loading';
  }

  private fail(fault: string): void {
    this.endLoading();
    processLog.error('[update] reportUpdateError', this.info?.version, fault);
    this.host.report(`${this.info?.type} ${this.info?.version}: ${fault}`);
    this.setStage('failed', fault);
  }

  private setStage(stage: UpdateStage, fault = ''): void {
    this.stage = stage;
    this.fault = fault;
  }

  private setPath(path: string): void {
    this.path = path;
  }

  private setProgress(progress: { loaded: number; total: number }): void {
    this.progress = progress;
  }

  private endLoading(): void {
    this.loading?.dispose();
    this.loading = undefined;
  }

  private goOn(): void {
    this.host.channel.post({ action: 'SetUpdateInfo', param: {} });
  }
}

/** A corrected package has another digest: it is a new chance. */
function nameOf({ type, version, md5 }: UpdateInfo): string {
  return [type, version, md5].join(' ');
}
