import { type Clock, type Disposable, Emitter, raceTimeout } from '@ob/trade';
import {
  byFund,
  type ExportStore,
  type ExportTime,
  type ExportUser,
  exportConfigIsAllFalse,
  exportFault,
  isLive,
  isTimed,
  NO_FLAG,
  NO_FOLDER,
  startFault,
  timeFault,
  wholeTime,
} from './export-settings';
import type {
  CloseMarketTime,
  ExportConfig,
  ExportFlag,
  ExportSettings,
  ExportState,
  LiveExportAnswer,
} from './live-exports';

export interface ExportControlHost {
  readonly clock: Clock;
  config(): ExportConfig;
  saveConfig(part: Partial<ExportConfig>): void;
  exportStore(): ExportStore;
  saveExportStore(store: ExportStore): void;
  users(): ExportUser[];
  saveUsers(users: readonly ExportUser[]): void;
  /** Whether what was saved is on disk. It waits a while for it. */
  isSaved(): Promise<boolean>;
  /** Milliseconds between two pulses, at least. */
  shortestInterval(): number;
  /** Settles with the thread's answer; with nothing when the thread ended before it. */
  handOver(settings: ExportSettings): Promise<LiveExportAnswer | undefined>;
  /** What the thread has taken: what the firm has to be asked for goes the same way. */
  follow(settings: ExportSettings): void;
  /** Writes what the firm has to be asked for, once. What of it wasn't written, or ''. */
  exportQueried(settings: ExportSettings): Promise<string>;
  /** Who did what, for who looks for it later. */
  log(text: string): void;
}

/** What is awaited: a start, a stop, or the files of a full export. */
type Awaited = ExportState | 'full';

const CONFIRMED_WITHIN = 10_000;
/** A day of many accounts takes its time. */
const WRITTEN_WITHIN = 300_000;
const NOTICE = 3000;
/** Boxes are ticked one after the other. */
const TICKING = 500;
const NOT_SAVED = '设置未能保存到磁盘，重新启动后可能丢失，请检查磁盘空间';
const ENDED = '导出线程意外中断，请重试';
const late: Readonly<Record<Awaited, string>> = {
  start: '启动尚未得到确认，实时导出可能没有运行，请稍后查看状态或重新启动',
  cease: '停止尚未得到确认，文件可能仍在更新，请稍后查看状态或重新停止',
  full: '全量导出尚未完成，写完后会在此提示',
};

/**
 * Starts and stops the exports, and hands over what the user changes. What it tells is what the thread has confirmed: never
 * that a request has left.
 */
export class ExportControl implements Disposable {
  exportState: ExportState = 'cease';
  awaited: Awaited | undefined;
  /** What keeps exports from running, or from being complete. */
  exportError = '';
  /** Files that wait for something that the user has to see to. */
  trouble = '';
  /** What is wrong with the closing times. */
  afterExportErrMsg = '';
  /** Something that was done; it is told for a moment. */
  notice = '';
  private turn = 0;
  /** As they were handed over last, with what is exported of each. */
  private products = '';
  private noticeEnd: Disposable | undefined;
  private ticking: Disposable | undefined;
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;

  constructor(private readonly host: ExportControlHost) {}

  dispose(): void {
    this.noticeEnd?.dispose();
    this.ticking?.dispose();
  }

  /**
   * What the user chose last goes on, also after a new start of the terminal. The thread keeps all of the day's rows: who has
   * stopped his exports needs none.
   */
  async begin(): Promise<void> {
    const { settings } = this;
    const { filePath, handle } = settings.exportConfig;
    const isIdle = !this.turn && !isLive(settings) && !isTimed(settings);
    if (!filePath || isIdle) return;
    const fault = await this.scanHandle();
    if (fault) this.set({ exportError: handle === 'start' ? `实时导出未能恢复：${fault}` : fault });
  }

  /** The user may have other products than when his exports began. They are shown as exported, and others can't be any more. */
  async knowProducts(): Promise<void> {
    const { settings } = this;
    if (!this.turn || this.products === JSON.stringify(settings.exportUserConfig)) return;
    const fault = await this.scanHandle(settings);
    if (fault) this.set({ exportError: fault });
  }

  private get settings(): ExportSettings {
    const { host } = this;
    return {
      exportStore: host.exportStore(),
      exportConfig: host.config(),
      exportUserConfig: byFund(host.users()),
    };
  }

  /** What keeps files from being written while exports run; '' when it is over. */
  tellTrouble(trouble: string): void {
    this.set({ trouble });
  }

  /** Hands over what is saved. Why it wasn't taken, or ''. */
  async scanHandle(settings = this.settings): Promise<string> {
    const turn = ++this.turn;
    this.products = JSON.stringify(settings.exportUserConfig);
    this.ticking?.dispose();
    // whatever goes wrong there, the buttons live
    const failed = (error: unknown): LiveExportAnswer => ({ status: 'cease', errmsg: `导出设置未能生效：${error}` });
    const answer = await this.host.handOver(settings).catch(failed);
    // a later one takes the place of this one, and tells what runs
    if (turn === this.turn) {
      this.set({ exportState: answer?.status ?? 'cease' });
      this.host.follow(settings);
    }
    return answer ? answer.errmsg : ENDED;
  }

  /** Starts the real-time export, or stops it. */
  async scanHandler(): Promise<void> {
    if (this.awaited) return;
    const { host } = this;
    const handle = this.exportState === 'start' ? 'cease' : 'start';
    if (handle === 'start') {
      const fault = startFault(host.config(), host.users(), host.shortestInterval());
      this.set({ exportError: fault });
      if (fault) return;
    }
    host.saveConfig({ handle });
    const fault = await this.wait(handle, this.scanHandle(), CONFIRMED_WITHIN);
    if (this.exportState === handle) return host.log(handle === 'start' ? STARTED : STOPPED);
    // what was refused isn't tried again at the next start
    if (handle === 'start' && fault && fault !== late.start) host.saveConfig({ handle: 'cease' });
  }

  /** Writes every file once. */
  async fullExport(): Promise<void> {
    if (this.awaited || this.exportState === 'start') return;
    const { host, settings } = this;
    const fault = exportFault(settings.exportConfig, host.users());
    this.set({ exportError: fault });
    if (fault) return;
    host.log('启动文件单全量导出');
    // never stored: the next start would export everything once more
    const asked = { ...settings, exportConfig: { ...settings.exportConfig, isFullExport: true } };
    // what is asked for goes the same way as the settings, behind them
    const write = async () => [await this.scanHandle(asked), await host.exportQueried(asked)];
    const done = write().then((faults) => faults.filter(Boolean).join('；'));
    void done.then((left) => !left && this.tell('数据全量导出成功'));
    await this.wait('full', done, WRITTEN_WITHIN);
  }

  /** Waits for what the thread says, though not for ever: what comes later still counts. */
  private async wait(awaited: Awaited, done: Promise<string>, limit: number): Promise<string> {
    this.set({ awaited, exportError: '' });
    const told = done.then((fault) => {
      if (!this.exportError || this.exportError === late[awaited]) this.set({ exportError: fault });
      return fault;
    });
    const fault = await raceTimeout(told, limit, () => late[awaited], this.host.clock);
    this.set({ awaited: undefined, ...(fault && { exportError: fault }) });
    return fault;
  }

  /** A time that was typed. */
  checkTime(time: CloseMarketTime): void {
    this.set({ afterExportErrMsg: timeFault(time) });
  }

  async submitCloseMarketTime(typed: readonly CloseMarketTime[]): Promise<void> {
    const { host } = this;
    const times = typed.map(wholeTime);
    if (!host.config().filePath.trim()) return this.set({ exportError: NO_FOLDER });
    const afterExportErrMsg = times.map(timeFault).find(Boolean) ?? '';
    this.set({ afterExportErrMsg });
    if (this.exportError || afterExportErrMsg) return;
    host.saveConfig({ closeMarketTime: times.filter(({ hh, mm }) => hh && mm) });
    const fault = (await this.scanHandle()) || (await this.saveFault());
    if (fault) this.set({ afterExportErrMsg: fault });
    else this.tell('保存成功');
  }

  /** The folder, or how often the pulse comes. */
  change(part: Partial<ExportConfig>): void {
    this.host.saveConfig(part);
    this.saved({ exportError: '', afterExportErrMsg: '' });
  }

  /** While files are written in real time, nothing else can be chosen. */
  changeExportTime(exportTime: ExportTime): void {
    if (this.exportState === 'start' || this.awaited) return;
    const { host } = this;
    const { realTime, after } = host.exportStore().exportTime;
    host.saveExportStore({
      exportTime: {
        realTime: { ...realTime, isCheck: exportTime === 'realTime' },
        after: { ...after, isCheck: exportTime === 'after' },
      },
    });
    if (exportTime === 'after') host.log('启动文件单定时导出');
    this.saved({ exportError: '', afterExportErrMsg: '' });
  }

  toggleChecked(fundId: string, flag: ExportFlag, isOn: boolean): void {
    this.setToConfigStore(this.host.users().map((user) => (user.fundId === fundId ? { ...user, [flag]: isOn } : user)));
  }

  toggleAllChecked(flag: ExportFlag, isOn: boolean): void {
    this.setToConfigStore(this.host.users().map((user) => ({ ...user, [flag]: isOn })));
  }

  private setToConfigStore(users: readonly ExportUser[]): void {
    if (this.exportState === 'start' || this.awaited) return;
    this.host.saveUsers(users);
    this.saved({ exportError: exportConfigIsAllFalse(users) ? NO_FLAG : '' });
  }

  /** Something was saved. A timed export gets it at once; one in real time when it is started. */
  private saved(state: Partial<Shown>): void {
    this.set(state);
    this.ticking?.dispose();
    this.ticking = this.host.clock.after(TICKING, async () => {
      const fault = (await this.scanHandle()) || (await this.saveFault());
      if (fault) this.set({ exportError: fault });
    });
  }

  private async saveFault(): Promise<string> {
    return (await this.host.isSaved()) ? '' : NOT_SAVED;
  }

  private tell(notice: string): void {
    this.noticeEnd?.dispose();
    this.set({ notice });
    this.noticeEnd = this.host.clock.after(NOTICE, () => this.set({ notice: '' }));
  }

  private set(state: Partial<Shown>): void {
    Object.assign(this, state);
    this.changed.fire();
  }
}

type Shown = Pick<
  ExportControl,
  'exportState' | 'awaited' | 'exportError' | 'trouble' | 'afterExportErrMsg' | 'notice'
>;
const STARTED = '启动文件单实时导出成功';
const STOPPED = '停止文件单实时导出成功';
