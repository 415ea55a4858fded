import { existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { processLog } from '../../base/core/common/process-log';
import { textOf } from '../../base/core/common/trade/row';
import { md5 } from '../../base/core/node/digest';
import { readAsset } from '../../base/core/node/packed-folder';
import { recordOf } from '../../base/host/common/plugin-entries';
import type { PluginCheck } from '../../base/renderer/common/help/troubleshooter';
import { PACKED, pluginFile } from './app-urls';

/** The one that most users have. */
const usual = 't0BusTrade';

/** What is here of the firm's packaged plugins, and whether a newer one could be put there. For who looks for a fault. */
export function checkPlugins(userData: string, now: number): PluginCheck {
  const root = join(userData, 'ob-plugins');
  const folders = existsSync(root) ? readdirSync(root, { withFileTypes: true }) : [];
  const names = folders.filter((entry) => entry.isDirectory() && entry.name !== '_download_').map(({ name }) => name);
  const currentTestPlugin = names.includes(usual) ? usual : (names[0] ?? usual);
  processLog.info('[Troubleshooter][getTestPluginInfo] 获取当前已有的插件信息', currentTestPlugin);
  const record = pluginFile(root, `${currentTestPlugin}/ob-app.json`);
  const cacheVersion = record ? textOf(recordOf(readAsset(record).toString('utf8'))['version']) : '';
  const probe = cacheVersion ? join(root, currentTestPlugin, `${now}.zip`) : join(userData, 'text.txt');
  const packed = join(root, currentTestPlugin, PACKED);
  return {
    ...{ currentTestPlugin, cacheVersion, systemPermission: canWrite(probe, now) },
    // it may lie here unpacked
    currentAsarMd5: cacheVersion && existsSync(packed) ? md5(packed, true) : '',
  };
}

function canWrite(path: string, date: number): boolean {
  processLog.info('[Troubleshooter][systemPermission] 检测用户插件目录', path);
  try {
    writeFileSync(path, JSON.stringify({ date }));
    rmSync(path);
    return true;
  } catch (error) {
    processLog.warn('[Troubleshooter][systemPermission]', error);
    return false;
  }
}
