import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { formatDate } from '../../common/date';
import { writeWholeFile } from '../files';

const customRootKey = 'Settings:PBTrade:curLogDir:change_log_dir';

export interface LogRootOptions {
  userData: string;
  temp: string;
  /** The settings files that may name another root, the one that wins first. */
  settingsFiles: string[];
  now: Date;
}

export interface LogRoot {
  root: string;
  /** Where this run's logs go, also after midnight. */
  logToday: string;
  /** The user's own folder could not be used and was dropped from the settings: tell the user. */
  customFailed: boolean;
}

export const customLogRootNotice = {
  type: 'info',
  title: '自定义目录报错',
  message: '自定义的日志目录创建失败，将使用默认的日志目录',
  buttons: ['关闭'],
};

/** Finds a folder for the logs before anything else of the program runs. It never fails: at worst it is the temporary one. */
export function chooseLogRoot({ userData, temp, settingsFiles, now }: LogRootOptions): LogRoot {
  const standard = join(userData, 'log');
  const day = formatDate('yyyyMMdd', now);
  const open = (root: string, customFailed = false): LogRoot => {
    const logToday = join(root, day, 'sys');
    mkdirSync(logToday, { recursive: true });
    return { root, logToday, customFailed };
  };
  let custom = '';
  try {
    custom = customRoot(settingsFiles);
    return open(custom || standard);
  } catch (error) {
    console.error('Create log path error:', error);
  }
  try {
    if (custom) {
      forgetCustomRoot(settingsFiles);
      return open(standard, true);
    }
  } catch (error) {
    console.error('Create log path error:', error);
  }
  return { root: temp, logToday: join(temp, day, 'sys'), customFailed: custom !== '' };
}

function customRoot(files: string[]): string {
  for (const file of files) {
    const settings = readSettings(file);
    if (!(customRootKey in settings)) continue;
    return String(settings[customRootKey] || '');
  }
  return '';
}

function forgetCustomRoot(files: string[]): void {
  for (const file of files) {
    const { [customRootKey]: dropped, ...settings } = readSettings(file);
    if (dropped === undefined) continue;
    writeWholeFile(file, JSON.stringify(settings));
  }
}

function readSettings(file: string): Record<string, unknown> {
  return existsSync(file) ? Object(JSON.parse(readFileSync(file, 'utf8'))) : {};
}
