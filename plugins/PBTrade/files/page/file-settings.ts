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
const folderSettings = () => host.configs.getInstance('fileTrade_fileOrder', true);

const parameter = (id: (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS], otherwise: number) =>
  Number(CacheStore.sysParamValue(id)) || otherwise;
/** Both in milliseconds. */
export const shortestInterval = () => parameter(SYS_PARAMS.FILE_ORDER_SCAN_INTERVAL_LOWER_LIMIT, 100);
const usualInterval = () =>
  Math.max(shortestInterval(), parameter(SYS_PARAMS.FILE_ORDER_SCAN_INTERVAL_DEFAULT_VALUE, 1000));

export function scanConfig(): FoScanConfig {
  const stored = folderSettings().get(KEY);
  const { scanInterval, ...config } = (isRecord(stored) ? stored : {}) as Partial<FoScanConfig>;
  return { filePath: '', handle: 'cease', ...config, scanInterval: textOf(scanInterval) || `${usualInterval()}` };
}

export function saveScanConfig(config: Partial<FoScanConfig>): void {
  folderSettings().set(KEY, config, true);
}

/** One value with settings of its own. An earlier version kept it under the user's number. */
function storedValue(instance: string, key: string, otherwise: string) {
  const settings = () => host.configs.getInstance(instance, true);
  const earlier = () => host.configs.getInstance(`${instance}_${User.PB_USERINFO.uid}`).get(key);
  return {
    init: () => textOf(settings().get(key)) || textOf(earlier()) || otherwise,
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
const taskSettings = () => host.configs.getInstance('conditionImport_fileOrder', true);
/** One encoding for what is read and what is written. */
export const conditionImportFileCode = {
  ...fileOrderFileCode('conditionImport'),
  event: FileCodeConditionOrderEvent.change,
};

export function conditionScanConfig(): ConditionScanConfig {
  const stored = taskSettings().get(TASK_KEY);
  const { scanInterval, ...config } = (isRecord(stored) ? stored : {}) as Partial<ConditionScanConfig>;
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
