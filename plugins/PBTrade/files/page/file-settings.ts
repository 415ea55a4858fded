import { CacheStore, host, User } from '@ob/renderer';
import {
  FileCodeConditionOrderEvent,
  FileCodeEvent,
  FileModeEvent,
  fileModeType,
  isRecord,
  SYS_PARAMS,
  textOf,
} from '@ob/trade';
import type { FileConfig } from '../common/file-orders';
import type { FileMode } from '../common/file-requests';
import type { FoScanConfig } from '../common/scan-control';

// What the user has set for his order files. Another user of this machine has his own.

const KEY = 'FoScanConfig';
const FOLDERS = 'fileTrade_fileOrder';
const folderSettings = () => host.configs.getInstance(FOLDERS, true);

/** Earlier versions kept them by the other one of these names first. */
const ofEarlier = (instance: string, key: string) => host.privateStorage.getItem(`Settings:PBTrade:${key}:${instance}`);
const recordOf = (value: unknown) => (isRecord(value) ? value : {});
/** Whether files go out isn't taken over: this version doesn't know which of them have. */
const storedConfig = (instance: string, key: string) => ({
  ...{ ...recordOf(ofEarlier(instance, key)), handle: 'cease' },
  ...recordOf(host.configs.getInstance(instance, true).get(key)),
});

const parameter = (id: (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS], otherwise: number) =>
  Number(CacheStore.sysParamValue(id)) || otherwise;
/** Both in milliseconds. */
export const shortestInterval = () => parameter(SYS_PARAMS.FILE_ORDER_SCAN_INTERVAL_LOWER_LIMIT, 100);
const usualInterval = () =>
  Math.max(shortestInterval(), parameter(SYS_PARAMS.FILE_ORDER_SCAN_INTERVAL_DEFAULT_VALUE, 1000));

export function scanConfig(): FoScanConfig {
  const { scanInterval, ...config } = storedConfig(FOLDERS, KEY) as FoScanConfig;
  return { ...{ filePath: '' }, ...config, scanInterval: textOf(scanInterval) || `${usualInterval()}` };
}

export function saveScanConfig(config: Partial<FoScanConfig>): void {
  folderSettings().set(KEY, config, true);
}

/** One value with settings of its own. The first version kept it under the user's number. */
function storedValue(instance: string, key: string, otherwise: string) {
  const settings = () => host.configs.getInstance(instance, true);
  const ofFirst = () => host.configs.getInstance(`${instance}_${User.PB_USERINFO.uid}`).get(key);
  return {
    init: () => textOf(settings().get(key)) || textOf(ofEarlier(instance, key)) || textOf(ofFirst()) || otherwise,
    change: (value: string) => void settings().set(key, value, true),
  };
}

const fileOrderFileCode = (name: string) => storedValue(`sendFileCode2WK_${name}`, 'code', 'gb2312');
const SendFileMode2WK = storedValue('sendFileMode2WK_export', 'mode', 'merge');

/** How order files are read and result files written. The thread hears of what changes for files that it writes. */
export const fileSettings = {
  importFileCode: { ...fileOrderFileCode('import'), event: undefined },
  exportFileCode: { ...fileOrderFileCode('export'), event: FileCodeEvent.change },
  exportFileMode: { ...SendFileMode2WK, event: FileModeEvent.change },
} satisfies Record<keyof FileConfig, object>;

export const fileConfig = (): FileConfig => ({
  importFileCode: fileSettings.importFileCode.init(),
  exportFileCode: fileSettings.exportFileCode.init(),
  exportFileMode: fileSettings.exportFileMode.init(),
});

/** What the user has set for the folders of his task files. */
export interface ConditionScanConfig extends Pick<FoScanConfig, 'scanInterval' | 'handle' | 'enableProcessLog'> {
  importFilePath: string;
  exportFilePath: string;
  fileCode: string;
}

const TASK_KEY = 'ConditionScanConfig';
const TASK_FOLDERS = 'conditionImport_fileOrder';
const taskSettings = () => host.configs.getInstance(TASK_FOLDERS, true);
/** One encoding for what is read and what is written. */
export const conditionImportFileCode = {
  ...fileOrderFileCode('conditionImport'),
  event: FileCodeConditionOrderEvent.change,
};

export function conditionScanConfig(): ConditionScanConfig {
  const { scanInterval, ...config } = storedConfig(TASK_FOLDERS, TASK_KEY) as Partial<ConditionScanConfig>;
  return {
    ...{ importFilePath: '', exportFilePath: '', handle: 'cease', ...config },
    ...{ scanInterval: textOf(scanInterval) || `${usualInterval()}`, fileCode: conditionImportFileCode.init() },
  };
}

export function saveConditionScanConfig(config: Partial<ConditionScanConfig>): void {
  taskSettings().set(TASK_KEY, config, true);
}

const modeKey = () => `Settings:PBTrade:modeFileIdKey:FoMonitor_${User.PB_USERINFO.uid}`;

/** As the next login will have it. */
export function storedMode(): FileMode {
  const stored = textOf(host.privateStorage.getItem(modeKey()));
  return stored in fileModeType ? (stored as FileMode) : fileModeType.normalMode;
}

export function setFileMode(mode: FileMode): void {
  host.privateStorage.setItem(modeKey(), mode);
}
