import { CacheStore, chaseQueue, host, PB_MENU, User, WorkflowStore } from '@ob/renderer';
import { processLog, storeEvent, systemClock, type TradeRow, textOf, toDisposable } from '@ob/trade';
import { toast } from '@ob/ui';
import { tellTrouble } from '../../data/page/tell-trouble';
import { quoteWatch, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { AutoAddOrderService } from '../common/auto-chase';

export const autoAddOrderService = new AutoAddOrderService({
  ...{ clock: systemClock, cache: tradeCacheStore, requests: tradeRequestService, queue: chaseQueue },
  onInstrChange: (listener) =>
    tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) => listener(changed)),
  watch(market, stkcode) {
    quoteWatch.add(market, stkcode);
    return toDisposable(() => quoteWatch.remove(market, stkcode));
  },
  // while no exchange trades; its hours come with the login
  isCloseMarket() {
    const markets = new Set(CacheStore.data.continuousAuctionTime.map(({ market }) => textOf(market)));
    return markets.size > 0 && ![...markets].some((market) => tradeCacheStore.isContinuousAuction(market));
  },
  nextId: (projectid, bsflag, market) => WorkflowStore.getNextId(projectid, bsflag, market) ?? '',
  userId: () => User.PB_GPARAMS.g_userid,
  tellOldPrice: tellTrouble,
  tellLeft: (count) =>
    toast({
      ...{ type: 'warning', duration: 10_000 },
      content: `终端重新加载前的${count}条自动追单已不再追单，正在通知后台停止。未成交部分请在今日指令中处理。`,
    }),
});

/** Runs as long as a user who may chase automatically is logged in. */
export function startAutoChase(): void {
  const follow = () => {
    const id = host.loginInfo.getTradeLoginId();
    if (!id) return autoAddOrderService.dispose();
    if (User.hasMenu(PB_MENU.AUTO_INST)) return autoAddOrderService.start();
    processLog.info(`[AutoAddOrder][No permission] ${id} 无自动追单的菜单权限，自动追单模块不启动。`);
  };
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(autoAddOrderService);
  owned.add(host.loginInfo.onTradeLoginChange(follow));
  follow();
}
