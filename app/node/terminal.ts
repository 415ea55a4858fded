// The terminal's windows and processes, from the first one to the last.
import { spawn } from 'node:child_process';
import type { Clock } from '../../base/core/common/clock';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import type { Disposable } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import { CONTENT_PLACE } from '../../base/core/node/env';
import type { Contents } from '../../shell/node/contents';
import { listProcesses } from '../../shell/node/process-list';
import type { Shell } from '../../shell/node/shell';
import type { ShellWindow, WindowOptions } from '../../shell/node/window';
import type { AppContext, AppWindow } from './app-context';
import { formatAppUrl } from './app-urls';
import { serveAutoAddOrder } from './auto-add-order';
import type { ContentsGuard } from './contents-guard';
import { createGatewayWindow, createReceiveWindow, type HiddenWindow } from './hidden-windows';
import { loginSize } from './login-size';
import type { UtilityProcess } from './utility-process';
import { handleInvokeValue, handleWindowRequests } from './window-handlers';

const quitPatience = 3000;
const longestStart = 3000;
/** From the end of its loading until a page is seen. */
const drawing = 50;
export const usualSize = { width: 1440, height: 900 };

export interface TerminalHost {
  shell: Shell;
  clock: Clock;
  context: AppContext;
  guard: ContentsGuard;
  utility: UtilityProcess;
  /** Keeps the local tables. */
  tables: UtilityProcess;
  practice?: Disposable;
  /** What the program was started with. */
  argv: string[];
  /** How the main window opens. */
  left: Required<Pick<WindowOptions, 'width' | 'height' | 'maximized'>>;
  onLogin(): void;
  /** The last thing that happens. */
  exit(): void;
}

export class Terminal {
  readonly main: AppWindow;
  private readonly addOrders: ReturnType<typeof serveAutoAddOrder>;
  private login: ShellWindow;
  private hidden: HiddenWindow[] = [];
  private hasStarted = false;
  isQuitting = false;
  private isLoggedIn = false;

  constructor(private readonly host: TerminalHost) {
    const { shell, clock, context, guard } = host;
    this.main = context.createWindow({
      url: 'main',
      title: 'Ombrel',
      ...host.left,
      show: false,
      bizId: 'main',
      guard: 'main',
    });
    this.login = this.openLogin();
    shell.ipc.on(IPC_EVENTS.sys.loginWinMin, () => this.login.minimize());
    shell.ipc.on(IPC_EVENTS.update.fitLogin, ({ senderId }, isUpdating) => {
      if (senderId === this.login.contents.id) void fitLogin(this.login, isUpdating === true);
    });
    // who logs out wants to be out
    shell.ipc.handle(IPC_EVENTS.message, ({ senderId }) =>
      senderId === this.login.contents.id && !context.userId ? automaticLogin(host.argv) : undefined,
    );
    shell.ipc.on(loginFinished, (_event, userId) => {
      this.isLoggedIn = true;
      const user = String(userId ?? '');
      // nobody goes on with another user's orders
      if (user !== context.userId) this.addOrders.queue.remove();
      context.userId = user;
      this.main.win.show();
      this.login.close();
      host.onLogin();
    });
    this.askPageBeforeClose(this.main.win);
    this.main.win.onClosed(() => void this.quit());

    const showLog = (name: string, width: number, height: number) =>
      void shell.createWindow({ url: formatAppUrl('process-log', { name }), title: name, width, height });
    const hidden = {
      shell,
      clock,
      guard,
      tradeWindow: () => this.main.win,
      showLog: process.env['NOVRA_SHOW_PROCESS_WINDOW'] === '1' ? showLog : undefined,
    };
    // nothing may take the machine's time from the first thing that people see
    void whenDrawn(this.login.contents, clock).then(() => {
      if (this.isQuitting) return;
      this.hidden = [createReceiveWindow(hidden), createGatewayWindow(hidden)];
      void listProcesses().then((all) => {
        processLog.info('[进程列表]', all.map(({ name, pid, parent }) => `${name}(${pid}<${parent})`).join(' '));
      });
    });
    this.addOrders = serveAutoAddOrder(shell.ipc, clock, () => {
      const { id, isLoading, isCrashed } = this.main.win.contents;
      return this.isLoggedIn && !isLoading && !isCrashed ? id : undefined;
    });

    handleWindowRequests(context);
    handleInvokeValue(shell.ipc, IPC_EVENTS.invoke.getTradeWinId, this.main.win.contents.id);
    shell.ipc.on(IPC_EVENTS.sys.closeSystem, () => void this.quit());
    shell.ipc.on(IPC_EVENTS.pb.restartApp, ({ senderId }) => {
      void (senderId === this.main.win.contents.id ? this.restart() : this.askToRestart());
    });
    shell.ipc.on(IPC_EVENTS.pb.unLoadApp, ({ senderId }) => {
      // a page that starts anew makes its views itself
      context.windowOf(senderId)?.viewManager.clear();
      if (senderId !== this.main.win.contents.id) return;
      // its user's session goes with the old page, wherever it was kept
      if (this.hasStarted) for (const window of this.hidden) window.beginAnew();
      this.hasStarted = true;
      if (!this.isLoggedIn) return;
      this.isLoggedIn = false;
      this.login = this.openLogin();
    });
  }

  private openLogin(): ShellWindow {
    const { shell, guard } = this.host;
    processLog.info('[登录窗口] 初始化');
    const login = shell.createWindow({ url: formatAppUrl('login'), title: '登录窗口', ...loginSize });
    login.contents.onLoaded(() => processLog.info('[登录窗口] 加载完毕'));
    guard.guard(login.contents, { type: 'login', window: login });
    this.askPageBeforeClose(login);
    login.onClosed(() => {
      if (!this.isLoggedIn) void this.quit();
    });
    return login;
  }

  /** The system's close button means what the page's own means, which asks whoever guards the way out. */
  private askPageBeforeClose(window: ShellWindow): void {
    window.askBeforeClose(() => {
      const asked = this.host.shell.ipc.invokeOn(
        window.contents.id,
        IPC_EVENTS.sys.closeSystem,
        '{"closeSystem":true}',
      );
      void asked.catch(() => this.quit());
    });
  }

  /**
   * For whoever isn't the trading window's page, which ends what still runs there. Answers false when its user would
   * rather stay.
   */
  async askToRestart(): Promise<boolean> {
    const { id, isCrashed } = this.main.win.contents;
    if (this.isLoggedIn && !isCrashed) {
      const asked = this.host.shell.ipc.invokeOn(id, IPC_EVENTS.pb.restartApp);
      const isLeaving = await asked.catch((error) => processLog.error('[restart] not asked', error));
      if (isLeaving === false) return false;
    }
    await this.restart();
    return true;
  }

  async restart(): Promise<void> {
    if (this.isQuitting) return;
    await this.quit(() => {
      // what this run told its own processes means nothing to the next
      const { OB_APP_PATHS: _paths, APP_START_SN: _run, [CONTENT_PLACE]: _place, ...env } = process.env;
      const args = [...process.execArgv, ...process.argv.slice(1)];
      spawn(process.execPath, args, { env, detached: true, stdio: 'inherit' }).unref();
    });
  }

  /** The trading window gets a moment to put its things away. Nothing keeps the terminal longer than that. */
  async quit(then?: () => void): Promise<void> {
    if (this.isQuitting) return;
    this.isQuitting = true;
    processLog.info('[quit]');
    const { contents } = this.main.win;
    const { shell, clock, utility } = this.host;
    if (!contents.isDestroyed && !contents.isCrashed && !contents.isLoading) {
      processLog.info('主进程发送close 文件单或策略单委托监控写入请求');
      contents.send(IPC_EVENTS.pb.closeFileOrderWrite, '{}');
      processLog.info('主进程发送close addon请求');
      contents.send(IPC_EVENTS.pb.closeAddon, '{}');
      processLog.info('主进程发送关闭utility process请求');
      utility.process.send(IPC_EVENTS.pb.closeUtilityProcess);
      const put = shell.ipc.invokeOn(contents.id, pageQuit).catch((error) => processLog.warn('[quit]', error));
      const late = new Promise((resolve) => void clock.after(quitPatience, () => resolve('late')));
      if ((await Promise.race([put, late])) === 'late') processLog.warn('close addon关闭应答失败');
    }
    this.addOrders.queue.close(true);
    utility.kill();
    this.host.tables.kill();
    for (const part of [...this.hidden, this.host.practice]) part?.dispose();
    await shell.quit();
    then?.();
    this.host.exit();
  }
}

const updaterSize = { width: 544, height: 414 };

/** An update takes less room. The middle stays where it is. */
async function fitLogin(login: ShellWindow, isUpdating: boolean): Promise<void> {
  const size = isUpdating ? updaterSize : loginSize;
  const { x, y, width } = await login.getBounds();
  await login.setBounds({ x: Math.round(x + (width - size.width) / 2), y, ...size });
}

function whenDrawn(contents: Contents, clock: Clock): Promise<void> {
  return new Promise((resolve) => {
    contents.onLoaded(() => clock.after(drawing, resolve));
    clock.after(longestStart, resolve);
  });
}

/** The main window's page says that a user is logged in and everything is loaded. */
export const loginFinished = 'app:login-finished';
/** Asks a page to put away what must not be lost. */
export const pageQuit = 'app:quit';

/** Nothing unless both an account and a password were given. */
function automaticLogin(argv: string[]): string[] | undefined {
  return ['account', 'password'].every((word) => argv.some((argument) => argument.includes(word))) ? argv : undefined;
}
