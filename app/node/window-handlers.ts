/*
 * Lets a page act on the window it sits in and ask about it, and opens paths and addresses outside
 * the app. handleWindowRequests registers the channels. A request is led to a window by the number
 * of its sender, and its name picks an entry from the actions, which answer nothing, or from the
 * queries, whose result goes back. Failures to open something end in the log and not at the page.
 */
import { dirname, resolve } from 'node:path';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { processLog } from '../../base/core/common/process-log';
import type { Ipc } from '../../shell/common/types';
import type { ShellWindow } from '../../shell/node/window';
import type { AppContext, AppWindow } from './app-context';

/**
 * A name needs an entry of the same spelling in actions, or the request only leaves a warning.
 */
export const WindowAction = {
  maximize: 'maximize',
  minimize: 'minimize',
  restore: 'restore',
  toggleFullScreen: 'toggleFullScreen',
  focus: 'focus',
  blur: 'blur',
  show: 'show',
  notify: 'notify',
} as const;

export const WindowInfoQuery = {
  isFullScreen: 'isFullScreen',
  getPosition: 'getPosition',
  getSize: 'getSize',
  adjustPosition: 'adjustPosition',
  getMinimumSize: 'getMinimumSize',
} as const;

/** From now on every invoke on the channel answers this value. */
export function handleInvokeValue(ipc: Ipc, channel: string, value: unknown): void {
  ipc.handle(channel, () => value);
}

export const minimumSize = [400, 450] as const;

const actions: Record<string, (window: ShellWindow, argument: unknown) => void> = {
  maximize: (window) => window.maximize(),
  minimize: (window) => window.minimize(),
  restore: (window) => window.restore(),
  // Only a real boolean sets the mode; with anything else, the text 'false' included, it is
  // flipped.
  toggleFullScreen: (window, on) => void window.setFullScreen(typeof on === 'boolean' ? on : !window.isFullScreen),
  focus: (window) => window.focus(),
  // Listed although it does nothing, so that the request passes without the warning for unknown
  // names.
  blur: () => {},
  show: (window) => window.show(),
  notify: (window) => window.contents.send('shell:flash'),
};

const queries: Record<string, (window: ShellWindow, argument: unknown) => unknown> = {
  isFullScreen: (window) => window.isFullScreen,
  getPosition: async (window) => {
    const { x, y } = await window.getBounds();
    return [x, y];
  },
  getSize: async (window) => {
    const { width, height } = await window.getBounds();
    return [width, height];
  },
  adjustPosition: async (window, position) => {
    const [x, y] = Array.isArray(position) ? position.map(Number) : [];
    // ['10', 20] moves the window to 10, 20. Without two finite numbers nothing moves, and the
    // call only tells the position.
    if (Number.isFinite(x) && Number.isFinite(y)) await window.setBounds({ x, y });
    const bounds = await window.getBounds();
    return [bounds.x, bounds.y];
  },
  getMinimumSize: () => minimumSize,
};

/** What pages may do to their own window, and ask about it. */
export function handleWindowRequests(context: AppContext): void {
  const { ipc } = context.shell;
  const own = (senderId: number): AppWindow | undefined => context.windowOf(senderId);
  ipc.on(IPC_EVENTS.request.bwAction, ({ senderId }, name, argument) => {
    const window = own(senderId)?.win;
    // hasOwn keeps out names that objects inherit, such as toString, which would otherwise be
    // found and called.
    const act = Object.hasOwn(actions, String(name)) ? actions[String(name)] : undefined;
    if (window && act) act(window, argument);
    else processLog.warn('[window] 未定义的窗口操作', name);
  });
  ipc.handle(IPC_EVENTS.invoke.bwInfo, ({ senderId }, name, ...args) => {
    const window = own(senderId)?.win;
    const query = Object.hasOwn(queries, String(name)) ? queries[String(name)] : undefined;
    return window && query?.(window, args[0]);
  });
  ipc.handle(IPC_EVENTS.invoke.getWindowContentSized, ({ senderId }) => {
    const size = own(senderId)?.win.contentSize;
    return size && [size.width, size.height];
  });
  ipc.handle(IPC_EVENTS.invoke.getWindowIsMaximized, async ({ senderId }) => {
    return (await own(senderId)?.win.getBounds())?.state === 'maximized';
  });
  ipc.handle(IPC_EVENTS.window.viewTransfer, ({ senderId }, request) => {
    // Object turns a missing request into an empty one, and the number of the view is then the
    // sender's own: a view can ask to be moved out without naming itself.
    const { viewId = senderId } = Object(request) as { viewId?: number };
    // For a view that the context doesn't know, the manager of the sender's window is asked, if
    // there is one; it answers with code -1 when it doesn't find the view either.
    const manager = context.viewOf(viewId)?.manager ?? own(senderId)?.viewManager;
    return manager?.transfer(viewId);
  });
  const display = async (senderId: number) => {
    // The question goes to the page of the window, which need not be the sender.
    const window = own(senderId)?.win;
    return window && ipc.invokeOn(window.contents.id, 'shell:display');
  };
  ipc.handle(IPC_EVENTS.invoke.getPrimaryDisplay, ({ senderId }) => display(senderId));
  ipc.handle(IPC_EVENTS.invoke.getFocusDisplay, ({ senderId }) => display(senderId));
  const openHere = async (path: string) => {
    if (!(await context.shell.openPath(path))) processLog.warn(`[openPath]打开: ${path} 失败`);
  };
  // Resolved against the working directory of the process, then cut to its folder: '/data/a.txt'
  // gives '/data'.
  ipc.on(IPC_EVENTS.request.openFileFolder, (_event, path) => void openHere(dirname(resolve(String(path)))));
  ipc.on('shell:open-path', (_event, path) => void openHere(resolve(String(path))));
  ipc.on('shell:html-fullscreen', ({ senderId }, on) => own(senderId)?.send('html-fullscreen', on === true));
  const openOutside = async (url: unknown) => {
    // A rejection becomes undefined and is told apart from false below. Nothing is thrown by a
    // failed opening, as the callers don't wait for the outcome.
    const opened = await context.shell.openExternal(String(url)).catch(() => undefined);
    if (opened === undefined) processLog.warn('[onNewWindow]未知的协议', url);
    else if (opened) processLog.info(`[onNewWindow]打开URL: ${url} 成功`);
    else processLog.warn(`[onNewWindow]打开URL: ${url} 失败`);
  };
  ipc.on('shell:open-url', (_event, url) => void openOutside(url));
  context.shell.windows.onStray((url) => void openOutside(url));
  context.shell.windows.onLoadFailed((url) => {
    processLog.error('[did-fail-load]', `[userId:${context.userId}] failed to load (${url})`);
  });
}
