/*
 * Creates the application's windows, each paired with a manager for its embedded views, and keeps
 * the pairs in one map until the window closes. The lookups by contents id, view or `bizId` all
 * search that map, so a closed window is no longer found. A view may be shown by another window
 * than the one whose page made it, and the lookups keep the two apart. Each window is also watched
 * for changes of its size state and for a page that stops answering.
 */
import { Barrier } from '../../base/core/common/async';
import type { Clock } from '../../base/core/common/clock';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { type Disposable, DisposableStore } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import type { Shell } from '../../shell/node/shell';
import type { ShellWindow, WindowOptions } from '../../shell/node/window';
import { formatAppUrl } from './app-urls';
import type { ContentsGuard, GuardOptions } from './contents-guard';
import { BrowserViewManager, type ManagedView, type ViewRegistry } from './view-manager';

export interface AppWindowOptions extends Partial<WindowOptions> {
  bizId?: string | number;
  guard?: GuardOptions['type'];
}

/** A visible window with its embedded views. */
export interface AppWindow {
  readonly win: ShellWindow;
  readonly viewManager: BrowserViewManager;
  readonly bizId: string | number | undefined;
  send(channel: string, ...args: unknown[]): void;
}

/**
 * Milliseconds. A ping sent at one check and still unanswered at the next is reported, so a hang
 * reaches the log some 10 to 20 seconds after it begins.
 */
const checkEvery = 10_000;

/** The main process's knowledge of its windows, and of the moment from which they are there. */
export class AppContext implements ViewRegistry {
  readonly started = new Barrier();
  readonly vars = { isMutiOpen: false };
  userId = '';
  private readonly windows = new Map<ShellWindow, AppWindow>();

  constructor(
    readonly shell: Shell,
    private readonly clock: Clock,
    private readonly contentsGuard: ContentsGuard,
  ) {}

  createWindow(options: AppWindowOptions = {}): AppWindow {
    // The default size stands before the spread and the address after it: callers can change the
    // size, but their url has to pass through formatAppUrl. A width given as undefined would
    // replace the default too.
    const win = this.shell.createWindow({
      width: 1024,
      height: 576,
      ...options,
      url: formatAppUrl(options.url ?? 'placeholder'),
    });
    const viewManager = new BrowserViewManager(this.shell, this.clock, win, this, { bizId: options.bizId });
    const appWindow: AppWindow = {
      win,
      viewManager,
      bizId: options.bizId,
      send(channel, ...args) {
        // A failed send is only logged; the caller isn't told that the message was lost.
        if (!win.contents.send(channel, ...args)) processLog.warn('[window][send] webContents 不存在或已销毁', channel);
      },
    };
    this.windows.set(win, appWindow);
    this.contentsGuard.guard(win.contents, { type: options.guard, window: win });
    const watching = this.watch(appWindow);
    // The map entry goes last, so that windowOf and viewOf still find this window while its views
    // are being disposed of.
    win.onClosed(() => {
      watching.dispose();
      viewManager.dispose();
      this.windows.delete(win);
    });
    return appWindow;
  }

  all(): AppWindow[] {
    return [...this.windows.values()];
  }

  managers(): BrowserViewManager[] {
    return this.all().map(({ viewManager }) => viewManager);
  }

  /** The window in which a page or view is seen. */
  windowOf(contentsId: number): AppWindow | undefined {
    // A window's page is matched by its contents id, a view by its host, which after a transfer is
    // another manager than the one that lists it.
    const host = this.viewOf(contentsId)?.host;
    return this.all().find(({ win, viewManager }) => win.contents.id === contentsId || viewManager === host);
  }

  viewOf(contentsId: number): ManagedView | undefined {
    return this.managers()
      .map((manager) => manager.views.get(contentsId))
      .find(Boolean);
  }

  /** What a page is told about where it is. */
  placeOf(id: number): { windowId: number; hostId?: number; viewId?: number; menuId?: number | string } {
    // An id that belongs to no window and no view gets windowId 0 and an undefined hostId.
    const win = this.windowOf(id)?.win;
    const view = this.viewOf(id);
    // also from a window of its own a view speaks with the page that made it
    const own = { windowId: win?.id ?? 0, hostId: (view?.manager.window ?? win)?.contents.id };
    return view ? { ...own, viewId: id, menuId: view.options.menuId } : own;
  }

  guard(view: ManagedView): void {
    // The title is read when the name is asked for, so a later change of the options shows.
    this.contentsGuard.guard(view.contents, { name: () => view.options.title });
  }

  findByBizId(bizId: string | number): AppWindow | undefined {
    // Compared strictly: 5 doesn't find a window opened with '5'. Of several with the same id, the
    // one created first is returned.
    return this.all().find((window) => window.bizId === bizId);
  }

  /** Gives a view a window of its own, where its page starts anew. */
  transfer(view: ManagedView): { host: BrowserViewManager; onClosed(listener: () => void): Disposable } {
    const { title, bounds } = view.options;
    // Only title and size are handed over. Without a url the window's own page is 'placeholder'.
    const { win, viewManager } = this.createWindow({
      title,
      width: bounds?.width ?? 1024,
      height: bounds?.height ?? 576,
    });
    return { host: viewManager, onClosed: (listener) => win.onClosed(listener) };
  }

  /** Tells the page that it has all the screen, and the log of a page that hangs. */
  private watch({ win, send }: AppWindow): Disposable {
    const watching = new DisposableStore();
    // The last known state is kept because a resize alone doesn't say what changed. Entering and
    // leaving full screen are both sent, maximizing only when it begins.
    let { isFullScreen: wasFullScreen, isMaximized: wasMaximized } = win;
    watching.add(
      win.onResized(() => {
        if (win.isFullScreen !== wasFullScreen) send('fullscreen', win.isFullScreen);
        if (win.isMaximized && !wasMaximized) send(IPC_EVENTS.sys.maximize);
        ({ isFullScreen: wasFullScreen, isMaximized: wasMaximized } = win);
      }),
    );
    // `isWaiting` means that a ping is out, `isHanging` that its silence was already logged, which
    // limits a hang to one error.
    let isWaiting = false;
    let isHanging = false;
    watching.add(
      this.clock.every(checkEvery, () => {
        const { contents } = win;
        if (isWaiting && !isHanging) {
          isHanging = true;
          processLog.error(`[unresponsive][${contents.title}] 程序失去响应`);
        }
        // No second ping goes out while one is pending, and a page that is loading or has crashed
        // isn't asked.
        if (isWaiting || contents.isLoading || contents.isCrashed) return;
        isWaiting = true;
        const answered = () => {
          isWaiting = false;
          if (isHanging) processLog.info(`[responsive][${contents.title}] 程序恢复响应`);
          isHanging = false;
        };
        // A rejected ping counts as answered too. Otherwise `isWaiting` would stay true and this
        // window would never be pinged again.
        this.shell.ipc.invokeOn(contents.id, 'shell:ping').then(answered, answered);
      }),
    );
    return watching;
  }
}
