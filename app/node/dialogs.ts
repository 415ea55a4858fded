/*
 * Asks the user through a page that draws the dialog, and lists folders for such a page to browse.
 * A request from a page comes in over IPC and ends in the same `show` that the main process calls
 * directly; `show` picks a window, waits until its page has loaded, passes the question on and
 * returns the answer. Folder listings go over a channel of their own and need no window.
 */
import { type Dirent, readdirSync, statSync } from 'node:fs';
import { dirname, join, parse, resolve, sep } from 'node:path';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { processLog } from '../../base/core/common/process-log';
import { type AppPaths, getPaths } from '../../base/core/node/env';
import {
  type DialogCalls,
  type DialogName,
  dialogChannel,
  type FolderView,
  folderChannel,
} from '../../shell/common/dialog';
import type { Shell } from '../../shell/node/shell';
import type { ShellWindow } from '../../shell/node/window';
import { formatAppUrl } from './app-urls';

/** What a dialog answers when nobody could be asked. */
const unanswered: { [K in DialogName]: DialogCalls[K]['answer'] } = {
  showMessageBox: { response: -1, checkboxChecked: false },
  showOpenDialog: { canceled: true, filePaths: [] },
  showSaveDialog: { canceled: true },
};

/** The same three dialogs for the main process and for pages. */
export class DialogBridge {
  constructor(
    private readonly shell: Shell,
    private readonly windowOf: (senderId: number) => ShellWindow | undefined,
  ) {
    shell.ipc.handle(IPC_EVENTS.invoke.dialog, (event, name, options) => {
      // The name comes from a page. `hasOwn` lets the three dialogs through but not inherited
      // names such as 'toString'.
      if (!Object.hasOwn(unanswered, String(name))) throw new Error(`没有对话框 "${name}"`);
      return this.show(name as DialogName, options as never, this.windowOf(event.senderId));
    });
    shell.ipc.handle(folderChannel, (_event, path) => listFolder(String(path ?? '')));
  }

  /** Without a window, or over a page that can't draw any more, the dialog gets a window of its own. */
  async show<K extends DialogName>(
    name: K,
    options: DialogCalls[K]['options'],
    window?: ShellWindow,
  ): Promise<DialogCalls[K]['answer']> {
    const canDraw = window && !window.isDestroyed && !window.contents.isCrashed && window.isVisible;
    const host = canDraw ? window : this.openWindow(name);
    try {
      if (host.contents.isLoading) await loaded(host);
      const answer = await this.shell.ipc.invokeOn(host.contents.id, dialogChannel, name, options);
      // The defaults lie underneath, so an answer of undefined still gives a full result, such as
      // response -1 for a message box.
      return { ...unanswered[name], ...(answer as DialogCalls[K]['answer']) };
    } catch (error) {
      // A page that goes away or fails while asked counts as no answer. Callers must expect that:
      // ContentsGuard reloads a view on -1, but quits for the main window.
      processLog.error('[dialog]', name, error);
      return unanswered[name];
    } finally {
      // The caller's own window stays open; one opened for this question goes, whether it was
      // answered or not.
      if (host !== window) host.close();
    }
  }

  private openWindow(name: DialogName): ShellWindow {
    const size = name === 'showMessageBox' ? { width: 480, height: 260 } : { width: 800, height: 520 };
    return this.shell.createWindow({ url: formatAppUrl('dialog'), title: 'Ombrel', ...size });
  }
}

/**
 * Whichever comes first settles it, and a promise ignores what follows, so closing the window
 * after loading rejects nothing. Without the second listener, a window closed too early would keep
 * `show` waiting for good.
 */
function loaded(window: ShellWindow): Promise<void> {
  return new Promise((resolve, reject) => {
    window.contents.onLoaded(resolve);
    window.contents.onDestroyed(() => reject(new Error('the window was closed')));
  });
}

/**
 * An empty path means the home folder. When reading fails, the view still carries path, parent and
 * places beside the error, so the user can go elsewhere. At a root, `parent` is the root itself.
 */
export function listFolder(asked: string, paths: AppPaths = getPaths()): FolderView {
  const path = resolve(asked || paths.home);
  const view: FolderView = {
    path,
    parent: dirname(path),
    separator: sep,
    places: [
      ['桌面', paths.desktop],
      ['下载', paths.downloads],
      ['个人文件夹', paths.home],
      ['此电脑', parse(path).root],
    ],
    entries: [],
  };
  try {
    // Folders come first: for a file a and a folder b the difference is 1 - 0, which puts b ahead.
    // Names decide among equals.
    view.entries = readdirSync(path, { withFileTypes: true })
      .flatMap((entry) => entryOf(path, entry) ?? [])
      .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name, 'zh-CN'));
  } catch (error) {
    const code = (error as NodeJS.ErrnoException).code;
    view.error = code === 'EACCES' || code === 'EPERM' ? '没有权限查看这个文件夹' : '这个文件夹不存在';
  }
  return view;
}

/**
 * `statSync` follows links, so a link to a folder is listed as a folder, which the Dirent alone
 * would not tell.
 */
function entryOf(folder: string, entry: Dirent) {
  const path = join(folder, entry.name);
  // a link that leads nowhere is nothing to choose
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats) return undefined;
  return { name: entry.name, path, isFolder: stats.isDirectory(), size: stats.size, changed: stats.mtimeMs };
}
