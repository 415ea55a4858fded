import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { processLog } from '../../base/core/common/process-log';
import { BROWSER_GONE, type Contents } from '../../shell/node/contents';
import type { ShellWindow } from '../../shell/node/window';
import type { CrashStats } from './crash-stats';
import type { DialogBridge } from './dialogs';

export interface GuardOptions {
  type?: 'main' | 'hide' | 'login';
  window?: ShellWindow;
  /** What users call it, when its page's own title says less. */
  name?: () => string | undefined;
  onCrashed?: (info: string, detail: string) => void;
}

export interface GuardHost {
  crashStats: CrashStats;
  dialogs: DialogBridge;
  /** In which the page is seen. */
  windowOf(contents: Contents): ShellWindow | undefined;
  userId(): string;
  /** What ends now has not crashed: a signal may reach the browser and the hidden processes too. */
  isQuitting(): boolean;
  quit(): void;
  restart(): void;
  /** What runs in the trading window is ended first. False when its user would rather stay. */
  askToRestart(): Promise<boolean>;
}

/** Notes every crash of a page or hidden process, and asks the user what to do where there is one to ask. */
export class ContentsGuard {
  private readonly guarded = new WeakSet<Contents>();

  constructor(private readonly host: GuardHost) {}

  guard(contents: Contents, options: GuardOptions = {}): void {
    if (this.guarded.has(contents)) return;
    this.guarded.add(contents);
    const titleThen = contents.title;
    contents.onCrashed((details) => {
      if (this.host.isQuitting()) return;
      const title = options.name?.() || contents.title || titleThen;
      const tag = `[webContents][render-process-gone][${title}]`;
      const info = `[userId:${this.host.userId()}][details:${JSON.stringify(details)}]`;
      const reason = details.reason === 'oom' ? '内存不足' : details.reason || '<unknown>';
      const detail = `renderer process crashed(原因: ${reason}, code: ${details.exitCode ?? '<unknown>'})`;
      this.host.crashStats.writeToFile(info, tag);
      options.onCrashed?.(info, detail);
      if (options.type === 'hide') this.host.crashStats.writeToFile('process reload', '[hide webContents reload]');
      // all windows went with it: what the trading window asks is about every one of them
      else if (details.reason === BROWSER_GONE && options.type !== 'main') return;
      else void this.ask(contents, options, title || tag, detail);
    });
  }

  private async ask(contents: Contents, { type, window }: GuardOptions, title: string, detail: string): Promise<void> {
    const isMain = type === 'main' && window;
    const box = {
      type: 'error',
      detail,
      ...(isMain
        ? {
            title: '主程序运行出错',
            message: '遇到了一个严重的错误，请尝试重新打开',
            buttons: ['重新打开', '关闭'],
          }
        : {
            title: '程序运行出错',
            message: `[${title}]子程序遇到了一个异常，请尝试重新载入`,
            buttons: ['重新载入', '重启应用'],
          }),
    } as const;
    const { response } = await this.host.dialogs.show('showMessageBox', box, this.host.windowOf(contents));
    processLog.info(`[${IPC_EVENTS.pb.restartApp}] answer`, response);
    // a box that was closed without an answer leaves nothing to go on with either
    if (isMain) return response === 0 ? this.host.restart() : this.host.quit();
    // Escape means this page alone: orders may be under way in the trading window
    if (response !== 1 || !(await this.host.askToRestart())) contents.reload();
  }
}
