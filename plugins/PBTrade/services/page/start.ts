/*
 * Starts the background work of the trade plugin, in a fixed order and independent of the screen
 * shown. Log writing is installed first, then the services are started one by one, and the way out
 * is guarded. After that the lists that must be renewed for a new day are registered and the day
 * is followed. What is returned as a disposable goes to the plugin's store, which owns it from
 * then on. Last come the warnings that a user should see after login.
 */
import { env } from '@ob/common';
import { readText } from '@ob/node';
import { CacheStore, firmToday, host, MsgManager, quoteLine, User, userLogs } from '@ob/renderer';
import { hongKongRateDay, isTradeDay, PB_MENU, type Renew, systemClock, textOf } from '@ob/trade';
import { startReverseRepo } from '../../bonds/page/reverse-repo-orders';
import { installTradeLogs } from '../../data/common/trade-loggers';
import { dayLists, followDays } from '../../data/page/day-lists';
import { followInstructions } from '../../data/page/instr-index';
import {
  accountLoads,
  exchangeRates,
  hkPriceSteps,
  newIssues,
  priceUnits,
  tradeCacheStore,
} from '../../data/page/trade-data';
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
  // Comes before the services, so the logs are in place when these start. User and time are passed
  // as functions and so are read when needed: a login that comes later is still seen.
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
      // Wanted only while someone is logged in and today is in the calendar as a trade day.
      isWanted: () =>
        Boolean(host.loginInfo.getTradeLoginId()) && isTradeDay(CacheStore.data.tradeCalendar, firmToday()),
      // Empty as long as no rates are loaded. Otherwise it is the day that the rates tell, and
      // rates that tell none count as today's.
      rateDay() {
        const rates = CacheStore.data.hkExchangeRate;
        // a firm that doesn't tell its day has no other
        return rates.length ? hongKongRateDay(rates) || firmToday() : '';
      },
    }),
  );
  const { repo } = orderRulesRegistry.bond;
  // Each entry is a function, so nothing is renewed while the list is built, and the IPO menu
  // right is asked again at each renewal.
  const lists: readonly Renew[] = [
    () => CacheStore.renewSettings(),
    () => exchangeRates.renew(),
    () => repo.renew(),
    () => accountLoads.renewMargins(),
    () => accountLoads.renewCreditLists(),
    // who may not subscribe may not be told, however often he asks
    () => (User.hasMenu(PB_MENU.IPO_INST) ? newIssues.morning() : newIssues.renew()),
    () => hkPriceSteps.renew(),
    async () => {
      // Here values are only dropped and nothing is fetched; the async wrapper gives it the shape
      // of the other entries.
      priceUnits.forget();
      tradeCacheStore.funds.forgetIopvs();
    },
    // price limits of what nobody trades until noon
    async () => quoteLine.send('begin-day'),
  ];
  // Registered before followDays() is called below, so it finds the lists complete.
  for (const renew of lists) dayLists.add(renew);
  host.pluginStore.ownedBy('PBTrade').add(followDays());
  const warn = () => {
    checkFixUserFilter();
    checkInitFinished();
  };
  host.pluginStore.ownedBy('PBTrade').add(MsgManager.on(MsgManager.event.loginFinish, warn));
  // The listener above serves logins that finish later. If the login was there before this ran,
  // the warnings are shown now.
  if (host.loginInfo.getTradeLoginId()) warn();
}
