import {
  AppDispatcher,
  api,
  CacheStore,
  Events,
  firmClock,
  firmToday,
  isWatchingQuotes,
  localRecords,
  logTopicFilterSet,
  openViewPage,
  QuoteSub,
  User,
} from '@ob/renderer';
import {
  accountBusiFlag,
  canTrade,
  findLastTradeDay,
  followDayLists,
  hongKongRateOf,
  isFrozen,
  isTradeDay,
  type LbmOptions,
  numberOf,
  processLog,
  publishedDay,
  QuoteWatch,
  type SYS_PARAMS,
  systemClock,
  type TradeRow,
  textOf,
  toDisposable,
  toldOf,
} from '@ob/trade';
import { toast } from '@ob/ui';
import { reaction } from 'mobx';
import { EtfChannel } from '../common/etf-channel';
import { EtfStore } from '../common/etf-store';
import { EtfProfits } from '../funds/common/profits';
import { DayNews } from '../lists/common/day-news';
import { EtfMatchSummaryStore } from '../lists/common/match-summary';
import { EtfPanelStore } from '../panels/common/panel-store';
import { EtfTagStore } from '../panels/common/tag-store';

// What the parts of the window share. There is one of each for its page.

export const { viewApi } = openViewPage();

/** A question that changes nothing at the firm. */
export const ask = async (funcid: number, params: object = {}, timeout?: LbmOptions['timeout']) =>
  toldOf(await api.callLBMAsync(funcid, params, { isQuery: true, timeout }));

export const etfChannel = new EtfChannel(viewApi, systemClock);

/** The firm's day, or the one before as long as the firm hasn't begun with this one. */
function since(): string {
  const today = firmToday();
  // that is known of the login alone, which may have been early
  const isPublished = isTradeDay(CacheStore.data.tradeCalendar, today) && publishedDay(firmClock.now()) === today;
  const hasBegun = isPublished || numberOf(User.VELTA_SYS_INIT_STATUS['stkinitstatus']) === 1;
  return hasBegun ? today : findLastTradeDay(CacheStore.data.tradeCalendar, today);
}

export const etfStore = new EtfStore({
  ...{ clock: systemClock, channel: etfChannel, ask, cache: CacheStore, since },
  user: {
    get orgid() {
      return User.PB_USERINFO.orgid;
    },
  },
});

/** Live quotes of whatever the window shows one by one. */
export const quoteWatch = new QuoteWatch({
  ...{ clock: systemClock, quotes: etfStore.quotes, live: QuoteSub },
  futures: {
    follow(_market, _stkcode, _onQuote, onFault) {
      onFault('没有行情');
      return toDisposable(() => {});
    },
  },
  queryQuote: (securities) => api.queryQuote(securities),
  unsubscribeDelay: () => 0,
  isPolling: () => false,
});

/** One quote for who has no live ones: an order at the market's price goes out at the day's limit, which nothing else tells. */
export async function askWithoutLive({ market, stkcode }: { market: string; stkcode: string }): Promise<void> {
  if (isWatchingQuotes()) return;
  try {
    const quotes = await api.queryQuote([{ market, stkcode }]);
    if (isWatchingQuotes()) return;
    for (const quote of quotes) etfStore.takeLatest(textOf(quote['market']), textOf(quote['stkcode']), quote);
  } catch (error) {
    processLog.warn('[ETF套利] the quote that was asked for did not come', market, stkcode, error);
  }
}

export const getHKExchangeRate = (market?: string) => hongKongRateOf(CacheStore.data.hkExchangeRate, market);

const tradesShares = new Set<unknown>([accountBusiFlag.stock, accountBusiFlag.credit]);
/** Whether the user may trade shares on it, and can today. */
export function isTradable(account: TradeRow): boolean {
  const { projectid, busiflag } = account;
  return (
    tradesShares.has(busiflag) &&
    canTrade(account, { isAgency: User.isFreeAccoutUser() }) &&
    !isFrozen(account) &&
    User.PB_CANTRADEPID.some((one) => textOf(one) === textOf(projectid))
  );
}

export const etfPanelStore = new EtfPanelStore({
  ...{ clock: systemClock, store: etfStore, ask },
  cache: {
    getHKExchangeRate,
    accounts: () => CacheStore.getAllAsset().filter(isTradable),
    stock: (market, stkcode) => CacheStore.stock(market, stkcode),
    getStocksAsync: (wanted) => CacheStore.getStocksAsync(wanted),
    sysParamValue: (id) => CacheStore.sysParamValue(id as typeof SYS_PARAMS.HK_QUOTE_TIMEOUT),
  },
  follow: (stock, onQuote, onFault) => quoteWatch.follow(stock, onQuote, onFault),
});

export const etfTagStore = new EtfTagStore(() => `${firmClock.now()}-${crypto.randomUUID().slice(0, 8)}`);
export const etfProfits = new EtfProfits();
export const dayNews = new DayNews(etfChannel, localRecords);
export const etfMatchSummary = new EtfMatchSummaryStore({
  ...{ clock: systemClock, ask, uid: () => User.PB_USERINFO.uid, today: firmToday },
});

/** Begins when the page knows what its window knows. */
export function startStores(): void {
  etfChannel.on('ETFArbitrageProfitChange', (rows) => etfProfits.update(rows));
  reaction(
    () => [etfTagStore.tagList, etfTagStore.activeTag] as const,
    ([tags, active]) => etfPanelStore.follow(tags, active),
  );
  reaction(
    () => etfStore.ETFArbitrageBaseInfo,
    () => etfPanelStore.followDay(),
  );
  etfChannel.on('RECONNECTED', () => {
    void etfStore.loadBaseInfo();
    // a firm that has restarted knows nobody who follows its profits
    void etfStore.subscribeMenu();
  });
  etfChannel.on('RecordsStateChange', (state) =>
    etfProfits.setLost(state === 'complete' ? undefined : systemClock.now()),
  );
  void dayNews.ask();
  etfChannel.onSilence((content) => toast({ type: 'error', content, duration: 15_000 }));
  for (const topic of ['ETFArbitrageProfitChange', 'ETFIOPVChange']) logTopicFilterSet.add(topic);
  // what each of them consists of is of the day
  const lists = [
    async () => {
      etfProfits.beginDay();
      etfStore.forgetIopvs();
    },
    async () => {
      await etfStore.loadBaseInfo();
      // those of the day before stay when it fails, and the firm may have none yet when it answers again
      const { fault, ETFArbitrageBaseInfo: known } = etfStore;
      if (fault || !known.length) throw new Error(fault || 'the firm has no ETF of today yet');
    },
  ];
  const isWanted = () => isTradeDay(CacheStore.data.tradeCalendar, firmToday());
  followDayLists({ clock: systemClock, now: () => firmClock.now(), isWanted, lists });
  // whoever has turned live quotes off has none here, either
  if (!isWatchingQuotes()) quoteWatch.destroy();
  AppDispatcher.register(({ action }) => {
    if (action.type !== Events.SetWatchQuote) return;
    if (action['isWatchQuote']) quoteWatch.restore();
    else quoteWatch.destroy();
  });
  viewApi.onShow(() => etfPanelStore.see(true));
  viewApi.onHide(() => etfPanelStore.see(false));
  void etfStore.init();
}
