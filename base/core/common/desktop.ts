import { processLog } from './process-log';

/** The desktop's own ways to open things. */
export interface Desktop {
  /** Gives what went wrong, "" when nothing did. */
  openPath(path: string): Promise<string>;
  showItemInFolder(path: string): Promise<void>;
  openExternal(url: string): Promise<void>;
}

/** Opens a file or folder, or shows it where it lies. */
export async function openPath(desktop: Desktop, path: string, inFolder = false): Promise<'' | 'failed'> {
  try {
    const error = inFolder ? await desktop.showItemInFolder(path) : await desktop.openPath(path);
    if (!error) return '';
    processLog.warn('[openPath]', path, error);
  } catch (error) {
    processLog.warn('[openPath]', path, error);
  }
  return 'failed';
}

/** Opens a web page outside the terminal. Other addresses could start programs, and are refused. */
export async function openUrl(desktop: Desktop, url: string): Promise<void> {
  if (/^https?:\/\//i.test(url)) await desktop.openExternal(url);
  else processLog.warn('[openUrl] refused, it is no web address:', url);
}
