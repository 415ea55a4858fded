import { processLog } from '../../base/core/common/process-log';
import type { Ipc } from '../../shell/common/types';

const mark = '● ';

/** What the main process asks a window's page about itself. Answers how to register what is saved when all closes. */
export function answerWindow(ipc: Ipc): (save: () => void | Promise<void>) => void {
  const saves: (() => void | Promise<void>)[] = [];
  ipc.handle('shell:ping', () => true);
  ipc.handle('shell:display', () => {
    const { width, height, availWidth, availHeight } = screen;
    const { availLeft = 0, availTop = 0 } = screen as unknown as { availLeft?: number; availTop?: number };
    return {
      bounds: { x: 0, y: 0, width, height },
      workArea: { x: availLeft, y: availTop, width: availWidth, height: availHeight },
      size: { width, height },
      workAreaSize: { width: availWidth, height: availHeight },
      scaleFactor: devicePixelRatio,
    };
  });
  ipc.on('shell:title', (_event, title) => {
    document.title = String(title);
  });
  // the window wants to be looked at, and says so until it is
  ipc.on('shell:flash', () => {
    if (document.hasFocus() || document.title.startsWith(mark)) return;
    document.title = mark + document.title;
    addEventListener('focus', () => (document.title = document.title.replace(mark, '')), { once: true });
  });
  document.addEventListener('fullscreenchange', () => {
    ipc.send('shell:html-fullscreen', Boolean(document.fullscreenElement));
  });
  ipc.handle('app:quit', async () => {
    const done = await Promise.allSettled(saves.map(async (save) => save()));
    for (const one of done) if (one.status === 'rejected') processLog.error('[quit] not put away:', one.reason);
    return true;
  });
  return (save) => void saves.push(save);
}

/** Links to the web open in the system's browser, never in a window of the terminal. */
export function leadLinksOut(ipc: Ipc): void {
  addEventListener(
    'click',
    (event) => {
      const link = event.composedPath().find((one): one is HTMLAnchorElement => one instanceof HTMLAnchorElement);
      if (!link || !/^https?:$/.test(link.protocol) || link.origin === location.origin) return;
      event.preventDefault();
      ipc.send('shell:open-url', link.href);
    },
    true,
  );
  const { open } = window;
  window.open = (url = '', ...more) => {
    // the terminal's own windows are opened this way
    if (String(url).startsWith(`${location.origin}/window/`)) return open.call(window, url, ...more);
    if (url) ipc.send('shell:open-url', String(url));
    return null;
  };
}
