/*
 * Connects the pages of ETF arbitrage with this window's caches, records and order code. Once
 * answerArbitrage has registered the table of answers, each request first makes its page known and
 * then runs its answer. Orders and operations are acknowledged at once and worked on afterwards;
 * how an order ended reaches the page later as a message through pages. The same pages object
 * passes on changes of the stores and keeps the subscriptions of each view, which end when the
 * view is left.
 */
import { host, MsgManager, recordLoads, User, WorkflowStore } from '@ob/renderer';
import {
  type EtfBasketOrder,
  type EtfOrder,
  etfRequests,
  type InstrOperation,
  isRecord,
  PB_LBM,
  processLog,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { toast } from '@ob/ui';
import { ask, basketTemplateCache, quoteWatch, subscribeTopic, tradeCacheStore } from '../../data/page/trade-data';
import { ArbitragePages, type EtfSource } from '../common/arbitrage-pages';
import { ArbitrageWishes, type WishKind } from '../common/arbitrage-wishes';

// This window's end of the line to the pages of ETF arbitrage. What they wish for is loaded when the first of them asks.

const desk = () => import('./arbitrage-desk');
const cache = tradeCacheStore;
const { NoticeChange, ETFIOPVChange, ETFArbitrageProfitChange } = storeEvent;
const { cacheAssetsUpdate } = MsgManager.event;

const told =
  (event: Parameters<typeof cache.on>[0]): EtfSource =>
  (tell) =>
    cache.on(event, tell);

const pages = new ArbitragePages({
  post: (message, viewId) => host.views.postMessage(message, viewId),
  sources: {
    // An empty or absent list of rows isn't passed on, so pages hear of notices only when there
    // are some.
    NoticeChange: (tell) => cache.on<readonly TradeRow[]>(NoticeChange, (rows) => rows?.length && tell(rows)),
    ETFIOPVChange: told(ETFIOPVChange),
    ETFArbitrageProfitChange: told(ETFArbitrageProfitChange),
    // The event's payload is dropped: pages learn that something changed, not what.
    CacheAssetInfoChange: (tell) => MsgManager.on(cacheAssetsUpdate, () => tell()),
    WorkflowChange: (tell) => WorkflowStore.onSelectChange(() => tell()),
    RecordsStateChange: (tell) => recordLoads?.onRecordsChange(tell) ?? toDisposable(() => {}),
    RECONNECTED(tell) {
      // Tells only on the step into 'complete'. If the records are complete when this begins,
      // nothing is told until they have left that state and come back; if they aren't, the first
      // completion is told as well. So wasComplete must be updated after the comparison, not
      // before.
      let wasComplete = recordLoads?.records === 'complete';
      const follow = recordLoads?.onRecordsChange((state) => {
        if (state === 'complete' && !wasComplete) tell();
        wasComplete = state === 'complete';
      });
      return follow ?? toDisposable(() => {});
    },
  },
});

const wishes = new ArbitrageWishes({
  clock: systemClock,
  sent: (viewId, kind) => pages.tell('ETFDoOrderCallBack', kind, viewId),
  // A failure is shown in this window as well as told to the page, whereas a refusal goes to the
  // page alone.
  failed(viewId, errmsg) {
    toast({ type: 'error', content: errmsg, duration: 8000 });
    pages.tell('ETFDoOrderError', { errmsg }, viewId);
  },
  refused: (viewId, errmsg) => pages.tell('ETFDoOrderError', { errmsg }, viewId),
});

/** What pages may read and do of the window's records, by name. */
const records: Readonly<Record<string, (data: TradeRow) => unknown>> = {
  getNotice: () => notices(),
  setNoticeHaveRead({ kid }) {
    // Marked as read before the notices are collected, so the answer already shows the new state.
    cache.notices.read([textOf(kid)]);
    return notices();
  },
  setNoticeAllHaveRead() {
    cache.notices.read();
    return notices();
  },
  getRecordsState: () => recordLoads?.records,
  getETFIopvCache: () => Object.fromEntries(cache.funds.allIopvs),
  getFundProjectComb: ({ projectid }) => cache.getFundProjectComb(projectid),
};
const notices = () => Object.fromEntries(cache.notices.rows);

/** What it is is done after the answer: nobody waits for a user who reads. */
const DONE = { errcode: 0 };

type Answer = (payload: TradeRow, viewId: number) => unknown;

/**
 * Returns before the order has been looked at; its end is reported through the callbacks given to
 * wishes. The desk is loaded inside the task, so a failed import is handled there like any other
 * failure of an order.
 */
function order(kind: WishKind, wish: TradeRow, viewId: number): typeof DONE {
  void wishes.take(viewId, kind, wish, async (left) => {
    const { orderStock, orderBasket, orderEtf } = await desk();
    const silence = (question: object) => pages.tell('ETFArbitrage_onNoLongerRemindChange', question, viewId);
    if (kind === 'stock') return orderStock(wish as EtfOrder, left, silence);
    return (kind === 'etf' ? orderEtf : orderBasket)(wish as unknown as EtfBasketOrder, left);
  });
  return DONE;
}
/**
 * The wish's own kind decides, not the topic it came under: 'etf' goes to orderEtf, and whatever
 * else it says is taken as a basket.
 */
const orderOfBasket: Answer = (wish, viewId) => order(wish['kind'] === 'etf' ? 'etf' : 'basket', wish, viewId);

/**
 * Subscribing and unsubscribing must build the same key, or drop would miss what hold began.
 * Market '1' with code '600000' gives 'stock:1:600000'.
 */
const keyOf = ({ market, stkcode }: TradeRow) => `stock:${textOf(market)}:${textOf(stkcode)}`;
const stockIn = ({ currentStock }: TradeRow): TradeRow => (isRecord(currentStock) ? currentStock : {});

/**
 * The type demands an answer for each request in etfRequests, so a new one there doesn't compile
 * until it is handled here.
 */
const answers: Readonly<Record<(typeof etfRequests)[keyof typeof etfRequests], Answer>> = {
  [etfRequests.pbCacheStore]({ func, data }) {
    // Looks at own keys only, so that a name such as 'toString' doesn't find an inherited
    // function. An unknown name is logged and answered with undefined.
    const answer = Object.hasOwn(records, textOf(func)) ? records[textOf(func)] : undefined;
    if (!answer) processLog.warn("[ETF套利] pages can't ask for this", func);
    return answer?.(isRecord(data) ? data : {});
  },
  [etfRequests.doTrade]: (wish, viewId) => order('stock', wish, viewId),
  [etfRequests.saleStkhold]: orderOfBasket,
  [etfRequests.makeUpToTargetqty]: orderOfBasket,
  [etfRequests.operateInstr](operation) {
    // DONE has gone out by the time this can fail, so the error is caught here and shown in a
    // toast; the page gets no message of it.
    void desk()
      .then(({ operate }) => operate(operation as unknown as InstrOperation))
      .catch((error) => {
        processLog.error('[ETF套利] operateInstr', error);
        toast({ type: 'error', content: '操作未完成，请以今日指令为准', duration: 8000 });
      });
    return DONE;
  },
  [etfRequests.queryBasketInfo]() {
    void basketTemplateCache.queryBasketInfo();
    return DONE;
  },
  // the choice of the next person is kept where both read it
  [etfRequests.onWorkflowChange]: () => DONE,
  [etfRequests.subscribeStock](payload, viewId) {
    const stock = stockIn(payload);
    const [market, stkcode] = [textOf(stock['market']), textOf(stock['stkcode'])];
    if (!stkcode) return DONE;
    const tell = (quote: unknown) => pages.tell('CacheStockChange', quote, viewId);
    // one that has stopped says so itself
    const stopped = () => tell(cache.quote(market, stkcode) ?? { market, stkcode, isOld: true });
    // Only a way to begin: hold decides whether to run it, and a page that already holds this key
    // gets no second watch. A falsy fault is ignored; any other sends the last cached quote, or a
    // bare one marked isOld.
    const begin = () => quoteWatch.follow({ market, stkcode }, tell, (fault) => fault && stopped());
    pages.hold(viewId, keyOf(stock), begin);
    return DONE;
  },
  [etfRequests.ubSubscribeStock](payload, viewId) {
    pages.drop(viewId, keyOf(stockIn(payload)));
    return DONE;
  },
  [etfRequests.subscribeMenu]({ subtopic }, viewId) {
    // of the user's own organisation alone
    if (subtopic !== `etf.gid.${textOf(User.PB_USERINFO.orgid)}`)
      return { errcode: -1, errmsg: `不能订阅${textOf(subtopic)}` };
    // Having passed the comparison, subtopic is known to be a string, so this key equals the one
    // that unsubscribeMenu builds with textOf.
    pages.hold(viewId, `menu:${subtopic}`, () => subscribeTopic(subtopic));
    return DONE;
  },
  [etfRequests.unsubscribeMenu]({ subtopic }, viewId) {
    pages.drop(viewId, `menu:${textOf(subtopic)}`);
    return DONE;
  },
  [etfRequests.getPaginationConfig](_payload, viewId) {
    // The setting travels as a message of its own; the answer to the request is just DONE.
    pages.tell('PaginationConfig', host.prefs.getPref('pagination'), viewId);
    return DONE;
  },
  [etfRequests.getPrefStore]: ({ key }) => host.prefs.getPref(textOf(key)),
  [etfRequests.savePrefStore]({ group, key, value }) {
    host.prefs.savePref(textOf(group), textOf(key), value);
    return DONE;
  },
  async [etfRequests.tradeQueryOrSaveClientSetting]({ type, key, config_list }) {
    // For the number 2 the list is built from key alone, so key 'x' gives one entry with paramname
    // 'x'. Any other type, even the text '2', takes the page's config_list as it came.
    const list = type === 2 ? [{ paramname: textOf(key) }] : config_list;
    const params = { action_type: type, userid: User.PB_USERINFO.uid, config_list: list };
    const { errcode, errmsg, data } = await ask(PB_LBM.CLIENT_SETTING, params);
    return { errcode, errmsg, data };
  },
};

/** Opens a message where its user is. False where no page of ETF arbitrage lies over this window's own. */
export function showInArbitrage(kid: unknown): boolean {
  const page = host.views.shownHere().find(([viewId]) => pages.isThere(viewId));
  // The first page found is told, and no other.
  if (page) pages.tell('TradeMessageClick', textOf(kid), page[0]);
  return page !== undefined;
}

/** For as long as the plugin is there. */
export function answerArbitrage(): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(pages);
  owned.add(host.views.onPageLeft((viewId) => pages.leave(viewId)));
  for (const [topic, answer] of Object.entries(answers)) {
    owned.add(
      host.views.answer(topic, (payload, { vmc }) => {
        // Must come before the answer: a page that isn't known can hold nothing, so a subscription
        // made by its very first request would be lost.
        pages.know(vmc.viewId);
        // A payload that is no record becomes an empty one, so that answers can destructure it
        // without throwing.
        return answer(isRecord(payload) ? payload : {}, vmc.viewId);
      }),
    );
  }
}
