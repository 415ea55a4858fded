import { env } from '@ob/common';
import { readText } from '@ob/node';
import { CacheStore, firmClock, firmToday, host, MsgManager, User, userLogs } from '@ob/renderer';
import { followDayLists, isTradeDay, systemClock, textOf } from '@ob/trade';
import { startReverseRepo } from '../../bonds/page/reverse-repo-orders';
import { installTradeLogs } from '../../data/common/trade-loggers';
import { followInstructions } from '../../data/page/instr-index';
import { accountLoads, exchangeRates } from '../../data/page/trade-data';
import { startExports } from '../../exports/page/export-service';
import { startTaskExport } from '../../exports/page/task-export';
import { tellOfAwaited } from '../../fasttrade/page/awaited-cancels';
import { startFileOrders } from '../../files/page/file-orders';
import { startTaskFiles } from '../../files/page/task-files';
import { startHedges } from '../../hedges/page/hedge-service';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { keepAnswers } from '../../workflow/page/kept-answers';
import { followDayRate } from '../common/day-rate';
import { startAutoChase } from './auto-chase';
import { startAutoExec } from './auto-exec';
import { checkFixUserFilter, checkInitFinished, guardWayOut } from './leave-guard';
import { followLeftWork } from './left-work';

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
  host.pluginStore.ownedBy('PBTrade').add(keepAnswers());
  host.pluginStore.ownedBy('PBTrade').add(tellOfAwaited());
  host.pluginStore.ownedBy('PBTrade').add(followLeftWork());
  host.pluginStore.ownedBy('PBTrade').add(
    followDayRate({
      ...{ clock: systemClock, today: firmToday, queryRate: () => CacheStore.queryHKExchangeRate() },
      isWanted: () =>
        Boolean(host.loginInfo.getTradeLoginId()) && isTradeDay(CacheStore.data.tradeCalendar, firmToday()),
      rateDay() {
        const [rate] = CacheStore.data.hkExchangeRate;
        // a firm that doesn't tell its day has no other
        return rate ? textOf(rate['sync_date']) || firmToday() : '';
      },
    }),
  );
  const { repo } = orderRulesRegistry.bond;
  host.pluginStore.ownedBy('PBTrade').add(
    followDayLists({
      ...{ clock: systemClock, now: () => firmClock.now(), isWanted: () => Boolean(host.loginInfo.getTradeLoginId()) },
      lists: [
        () => CacheStore.beginDay(),
        () => CacheStore.renewSecurities(),
        () => exchangeRates.renew(),
        () => repo.renew(),
        () => accountLoads.renewMargins(),
        () => accountLoads.renewCreditLists(),
      ],
    }),
  );
  const warn = () => {
    checkFixUserFilter();
    checkInitFinished();
  };
  host.pluginStore.ownedBy('PBTrade').add(MsgManager.on(MsgManager.event.loginFinish, warn));
  if (host.loginInfo.getTradeLoginId()) warn();
}
