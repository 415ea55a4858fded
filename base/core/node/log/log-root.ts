import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { formatDate } from '../../common/date';
import { changeSettings, holdFolder } from '../file-lock';
import { checkWritable, writeWholeFile } from '../files';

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
  /** Where this run's trade records go: wherever the user wants the logs, these stay where nobody else may read. */
  records: string;
  /** The user's own folder could not be used and was dropped from the settings: tell the user. */
  customFailed: boolean;
}

export const customLogRootNotice = {
  type: 'info',
  title: '自定义目录报错',
  message: '自定义的日志目录创建失败，将使用默认的日志目录',
  buttons: ['关闭'],
};

/**
 * Finds the folders for logs and records before anything else of the program runs. At worst they are new ones among the
 * temporary files, which no other user of the machine can open.
 */
export function chooseLogRoot({ userData, temp, settingsFiles, now }: LogRootOptions): LogRoot {
  const standard = join(userData, 'log');
  const day = formatDate('yyyyMMdd', now);
  const custom = customRoot(settingsFiles);
  let temporary = '';
  const atWorst = () => {
    temporary ||= mkdtempSync(join(temp, 'ombrel-'));
    return temporary;
  };
  const open = (root: string, customFailed = false): LogRoot => {
    const logToday = join(root, day, 'sys');
    mkdirSync(logToday, { recursive: true });
    // somebody else may have made it, where several people keep their logs
    if (root === custom) checkWritable(logToday);
    const records = openRecords(join(standard, day, 'sys'), atWorst);
    if (!records.startsWith(logToday)) holdLogs(logToday);
    return { root, logToday, records, customFailed };
  };
  try {
    return open(custom || standard);
  } catch (error) {
    console.error('Create log path error:', String(error));
  }
  try {
    if (custom) {
      changeSettings(userData, () => forgetCustomRoot(settingsFiles));
      return open(standard, true);
    }
  } catch (error) {
    console.error('Create log path error:', String(error));
  }
  return open(atWorst(), custom !== '');
}

/** Nobody shall clean them away while this runs. Where there are no locks, as on some network drives, it can't be helped. */
function holdLogs(folder: string): void {
  try {
    holdFolder(folder);
  } catch (error) {
    console.error('The logs are not held:', String(error));
  }
}

function openRecords(standard: string, atWorst: () => string): string {
  for (const parent of [() => standard, atWorst]) {
    try {
      const folder = join(parent(), 'sqlite');
      mkdirSync(folder, { recursive: true });
      chmodSync(folder, 0o700);
      holdFolder(folder);
      return folder;
    } catch (error) {
      console.error('Create record path error:', String(error));
    }
  }
  throw new Error('There is no folder for the records');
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

/** A broken file names no folder. What becomes of it is for those to say who keep the settings. */
function readSettings(file: string): Record<string, unknown> {
  if (!existsSync(file)) return {};
  try {
    return Object(JSON.parse(readFileSync(file, 'utf8')));
  } catch (error) {
    console.error('Settings that name the log path cannot be read:', file, error);
    return {};
  }
}
