/*
 * Reads and writes what the user has set for exports, in three places: two preferences, and a user
 * configuration for the products. Each read goes to the store and fills gaps or settles
 * contradictions; no copy is kept here. Saves give their caller nothing to wait for, and isSaved
 * is the way to learn whether they have arrived.
 */
import { CacheStore, host } from '@ob/renderer';
import { isRecord, raceTimeout, SYS_PARAMS, textOf } from '@ob/trade';
import { fundRights } from '../../data/page/trade-data';
import { creatFundSettingArr, type ExportStore, type ExportUser } from '../common/export-settings';
import type { ExportConfig, ExportState } from '../common/live-exports';

// What the user has set for the export files. Another user of this machine has his own.

const CONFIG = 'ExportSettingConfigObj';
const TIME = 'exportsSettingSConfigStore';
const userSettings = () => host.configs.getInstance('ExportSettingUserConfig', true);
const SAVED_WITHIN = 3000;

/** What the firm sets in seconds, in milliseconds. */
export const seconds = (id: (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS], otherwise: number) =>
  1000 * (Number(CacheStore.sysParamValue(id)) || otherwise);
export const shortestInterval = () => seconds(SYS_PARAMS.DATA_AUTO_EXPORT_LOWER_LIMIT, 3);
/**
 * Never below the limit: with a limit of 600 seconds and a default of 300 it gives 600 000 ms.
 */
const usualInterval = () => Math.max(shortestInterval(), seconds(SYS_PARAMS.DATA_AUTO_EXPORT_DEFAULT_VALUE, 300));

export function exportConfig(): ExportConfig {
  const stored = host.prefs.getPref(CONFIG)['ExportConfig'];
  // A stored interval comes back as text and a missing one as a number, both in milliseconds, so a
  // reader turns it with Number.
  const { filePath, exportInterval, handle, ...config } = isRecord(stored) ? stored : {};
  return {
    ...config,
    filePath: textOf(filePath),
    exportInterval: textOf(exportInterval) || usualInterval(),
    handle: textOf(handle) as ExportState | '',
  };
}

/**
 * Each field is saved by itself, so those not in part keep their stored value.
 */
export function saveExportConfig(part: Partial<ExportConfig>): void {
  for (const [name, value] of Object.entries(part)) host.prefs.savePart(CONFIG, ['ExportConfig', name], value);
}

export const mayExportLive = () => host.prefs.getPref('pbtradesettingctrl')['can_setting_export_realtime'] === true;

/** Who may not export in real time has the other choice. */
export function exportStore(): ExportStore {
  const { exportTime } = host.prefs.getPref(TIME) as unknown as ExportStore;
  // Exactly one of the two is checked in the result: if both or neither are stored as checked, it
  // is the timed one.
  const isLive = mayExportLive() && exportTime.realTime.isCheck && !exportTime.after.isCheck;
  return {
    exportTime: {
      realTime: { ...exportTime.realTime, isCheck: isLive },
      after: { ...exportTime.after, isCheck: !isLive },
    },
  };
}

export const saveExportStore = ({ exportTime }: ExportStore) => host.prefs.savePart(TIME, ['exportTime'], exportTime);

export const exportUsers = (): ExportUser[] =>
  creatFundSettingArr(CacheStore.data.fund, userSettings().get('user'), (fundid) =>
    fundRights.checkFundAutoExport(fundid),
  );

export const saveExportUsers = (users: readonly ExportUser[]) => void userSettings().set('user', users, true);

/**
 * False says only that 3000 ms went by; the save may still finish.
 */
export const isSaved = () =>
  raceTimeout(
    host.settingsSaved().then(() => true),
    SAVED_WITHIN,
    () => false,
  );
