import { env } from '@ob/common';
import { readText } from '@ob/node';
import { host, MsgManager, User, userLogs } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { startReverseRepo } from '../../bonds/page/reverse-repo-orders';
import { installTradeLogs } from '../../data/common/trade-loggers';
import { startExports } from '../../exports/page/export-service';
import { startTaskExport } from '../../exports/page/task-export';
import { startFileOrders } from '../../files/page/file-orders';
import { startTaskFiles } from '../../files/page/task-files';
import { startHedges } from '../../hedges/page/hedge-service';
import { startAutoChase } from './auto-chase';
import { startAutoExec } from './auto-exec';
import { followInstructions } from './instr-index';
import { checkFixUserFilter, checkInitFinished, guardWayOut } from './leave-guard';

/** What goes on while a user is logged in, whatever is shown. */
export function startServices(): void {
  installTradeLogs({
    ...{ post: userLogs.post, userDir: userLogs.folder, runNumber: env['APP_START_SN'] ?? '', readText },
    ...{ userId: () => textOf(User.PB_USERINFO.uid), now: () => new Date() },
  });
  followInstructions();
  startAutoChase();
  startAutoExec();
  startHedges();
  startFileOrders();
  startExports();
  startReverseRepo();
  startTaskExport();
  startTaskFiles();
  guardWayOut();
  const warn = () => {
    checkFixUserFilter();
    checkInitFinished();
  };
  host.pluginStore.ownedBy('PBTrade').add(MsgManager.on(MsgManager.event.loginFinish, warn));
  if (host.loginInfo.getTradeLoginId()) warn();
}
