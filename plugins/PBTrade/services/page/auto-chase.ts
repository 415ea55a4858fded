/*
 * Builds the page's one chase service from the live cache, requests, clock and queue, and ties its
 * running to the trade login. Instruction changes flow from the cache into the service, which asks
 * back through the callbacks given here about closed markets, barred accounts and the user's right
 * to chase.
 */
import { CacheStore, chaseQueue, firmToday, host, serverClock, User, WorkflowStore } from '@ob/renderer';
import { isTradeDay, processLog, storeEvent, systemClock, type TradeRow, textOf } from '@ob/trade';
import { mayChase as mayChaseBy } from '../../algorithms/common/custom-settings';
import { keepQuoted } from '../../data/page/follow-or-ask';
import { tellTrouble } from '../../data/page/tell-trouble';
import { accountLoads, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { AutoAddOrderService } from '../common/auto-chase';
import { isInOwnHours } from '../common/own-hours';

/**
 * Looked up on each call, so a change of rights takes effect without building the service again.
 */
const mayChase = () => mayChaseBy((menu) => User.hasMenu(menu));

export const autoAddOrderService = new AutoAddOrderService({
  ...{ clock: systemClock, cache: tradeCacheStore, requests: tradeRequestService, queue: chaseQueue },
  onInstrChange: (listener) =>
    tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) => listener(changed)),
  watch: keepQuoted,
  // while no exchange trades; its hours come with the login, and know no holidays
  isCloseMarket(instr) {
    if (!isTradeDay(CacheStore.data.tradeCalendar, firmToday())) return true;
    // Without an instruction, or with an unknown security, only the hours of the markets decide.
    const security = instr && tradeCacheStore.stock(textOf(instr['market']), textOf(instr['stkcode']));
    if (security && isInOwnHours(security, serverClock.now())) return false;
    const markets = new Set(CacheStore.data.continuousAuctionTime.map(({ market }) => textOf(market)));
    // Closed only if hours are known and no listed market is in continuous auction. With an empty
    // list the answer is false, so hours not yet loaded do not count as closed.
    return markets.size > 0 && ![...markets].some((market) => tradeCacheStore.isContinuousAuction(market));
  },
  nextId: (projectid, bsflag, market) => WorkflowStore.getNextId(projectid, bsflag, market) ?? '',
  ...{ userId: () => User.PB_GPARAMS.g_userid, mayChase },
  isBarred: (projectid) => accountLoads.isBarred(projectid),
  tellTrouble,
  tellLeft(count) {
    const what = mayChase()
      ? `因终端重新加载或账户权限变更，${count}条自动追单已不再追单`
      : `您没有自动追单权限，${count}条指令不会自动追单`;
    tellTrouble(`${what}，正在通知后台停止。未成交部分请在今日指令中处理。`);
  },
});

/** Runs as long as a user is logged in. One without the right to chase may still pass the chases of others. */
export function startAutoChase(): void {
  // A logout disposes the service and a later login starts the same instance, so it must bear
  // being started again after dispose.
  const follow = () => {
    const id = host.loginInfo.getTradeLoginId();
    if (!id) return autoAddOrderService.dispose();
    if (!mayChase()) processLog.info(`[AutoAddOrder][No permission] ${id} 无自动追单的菜单权限，只停止，不追单。`);
    autoAddOrderService.start();
  };
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(autoAddOrderService);
  owned.add(host.loginInfo.onTradeLoginChange(follow));
  // A login that happened before the listener was added would otherwise go unnoticed.
  follow();
}
