import { join } from 'node:path';
import { processLog, WK_SUBTOPIC } from '@ob/trade';
import { appPaths, requireAddon, workerBase } from '@ob/workers';
import { SystemInfo } from '../common/system-info';

const { GetSystemInfo, CloseAddon } = WK_SUBTOPIC.WKNodeCtp;
const base = workerBase('启动CTP信息上报线程');
const info = new SystemInfo({
  load: () => requireAddon('node-ctp'),
  logPath: join(appPaths.userData, 'log', 'addon.log'),
  push: (text) => base.pushMainMsg(GetSystemInfo, text),
});
base.onSend(GetSystemInfo, () => info.getSystemInfo());
base.onSend(CloseAddon, () => {
  info.closeAddon();
  processLog.info('[ADDON.CTP][Worker_WKNodeCtp]发送关闭Addon应答给主线程');
  base.pushMainMsg(CloseAddon, {});
  // whoever quits waits for it
  return true;
});
void base.init();
