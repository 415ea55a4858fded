/*
 * Builds simulated terminals from the order, chase, cancel and fast-trade services, so a
 * simulation can act as the user and compare what he read with what the firm holds. `openTerminal`
 * keeps what outlives a page: the bus with the main process's side of chasing, the store, the
 * texts told and the orders sent. `openPage` builds the part that ends on a reload, and hands
 * texts and counts upward through callbacks. Page code has to run inside `pages`, since the public
 * cache picks its keys by the page in force.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import {
  ApproveResult,
  type Clock,
  type Disposable,
  DisposableStore,
  Emitter,
  filterCancelData,
  inTheEnd,
  isRecord,
  outcomesIn,
  type RowOutcome,
  recordsNotes,
  safeJSONParse,
  storeEvent,
  type TradeRow,
  textOf,
  toDisposable,
  userPostsOf,
} from '@ob/trade';
import { serveAutoAddOrder } from '../../../../app/node/auto-add-order';
import { IPC_EVENTS } from '../../../../base/core/common/ipc-events';
import { GridSelected } from '../../../../base/ui/common/grid/selected';
import { testBus } from '../../../../shared/common/bus.testing';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { doubtOfOrders, orderConfirm, sendRows } from '../../confirm-popups/common/send-order';
import { AlgoManager } from '../../data/common/algo-manager';
import type { DayStore } from '../../data/common/kept-orders';
import { publicCache } from '../../data/common/public-cache';
import { DeskCancels } from '../../fasttrade/common/desk-cancels';
import { deskOrders } from '../../fasttrade/common/desk-orders';
import { FastSettings } from '../../fasttrade/common/fast-settings';
import { FastTrade } from '../../fasttrade/common/fast-trade';
import { OrderEnds } from '../../fasttrade/common/order-ends';
import { fastGroups, fastKeys } from '../../fasttrade/common/settings-fields';
import { SplitOrderRunner } from '../../options/common/split-orders';
import { instrRowOf } from '../../rules/common/instr-requests';
import { AutoAddOrderService } from '../../services/common/auto-chase';
import { AutoExecInstrService } from '../../services/common/auto-exec';
import { AskedCancels } from '../../workflow/common/asked-cancels';
import {
  type CancelHost,
  cancelInstructions,
  orderedAgainTips,
  planCancel,
  planStop,
  tipsOf,
} from '../../workflow/common/cancel';
import { hear, openDesk, userStore } from './desk.testing';
import type { World } from './world.testing';

// A terminal that orders by itself and takes orders back: its main process goes on while its page is loaded anew.

const pages = new AsyncLocalStorage<string>();
{
  // each page has its own, as every other module of it
  const { getCache, setCache, clear } = publicCache;
  // Page `1001:3` asking for `x` gets the key `1001:3 x`, so two pages don't meet in one entry.
  // Code outside `pages.run` has no store, and shares the keys that begin with a bare space.
  const own = (name?: string) => `${pages.getStore() ?? ''} ${name}`;
  Object.assign(publicCache, {
    getCache: (name: string) => getCache.call(publicCache, own(name)),
    setCache: (name: string, value: unknown) => setCache.call(publicCache, own(name), value),
    clear: (name?: string) => clear.call(publicCache, own(name)),
  });
}

export interface TerminalUser {
  readonly account: string;
  readonly posts?: string;
  /** Who has in hand next what he places. */
  readonly next?: number;
  /** What he places goes on by itself. */
  readonly isAutomatic?: boolean;
}

export interface Told {
  readonly at: number;
  readonly text: string;
  /** So many orders the firm had by then. */
  readonly orders: number;
}

/** By the form of fast trade. */
interface Ordered {
  /**
   * Counts rows as they are handed to `instrOrderMulti`, before any answer, so orders whose answer
   * is lost are counted too.
   */
  sent: number;
  /** Of each what he has heard last. */
  readonly heard: RowOutcome[];
}

const [MAIN, PAGE] = [0, 1];
/**
 * Goes up with each page of any terminal in this process, so a reloaded page gets a name, and with
 * it cache keys, that no earlier page had.
 */
let opened = 0;

export async function openTerminal(world: World, user: TerminalUser) {
  const bus = testBus();
  const main = bus.place(MAIN);
  // By this the main process finds its page. It stays false until `openPage` has finished, and is
  // false again from the start of a reload.
  let isThere = false;
  const served = serveAutoAddOrder(main.ipc, world.clock, () => (isThere ? PAGE : undefined));
  const told: Told[] = [];
  const ordered: Ordered = { sent: 0, heard: [] };
  const kept = { awaited: 0 };
  const store = userStore(world);
  const say = (text: string) => {
    told.push({ at: world.clock.passed(), text, orders: world.firm.practice.exchange.orders.size });
    world.tell(`${user.account} reads: ${text}`);
  };
  const start = async () => {
    // A count is taken over when it differs from this page's last one, beginning at 0. If the old
    // page left 3 and the new one first reports 0, the 3 stays and the user reads of 3 orders; a
    // first report of 2 replaces it.
    let before = 0;
    const page = await openPage(
      world,
      user,
      bus.place(PAGE),
      say,
      (count) => {
        if (count !== before) kept.awaited = count;
        before = count;
      },
      store,
      ordered,
    );
    isThere = true;
    if (kept.awaited) say(`上次登录全撤时有${kept.awaited}笔委托尚未到达`);
    kept.awaited = 0;
    return page;
  };
  let page = await start();
  return {
    ...{ user, told, ordered },
    // A getter, since `reload` replaces the page: whoever keeps it in a variable goes on with the
    // ended one.
    get page() {
      return page;
    },
    async reload() {
      say('页面重新加载');
      // The main process loses sight of the page before that ends, so it has none to send to while
      // the new one is being built.
      isThere = false;
      page.end();
      page = await start();
    },
    close() {
      page.end();
      served.dispose();
    },
  };
}

/** What its user was told that he has taken back, and still waits in the market. */
export function leftInMarket({ firm }: World, { told }: Pick<Terminal, 'told'>): string[] {
  // An order for 1000 with 300 matched and 200 cancelled still has 500 waiting, and counts as
  // open; with 300 and 700 it doesn't.
  const open = [...firm.practice.exchange.orders.values()].filter(
    ({ orderqty, matchqty, cancelqty }) => orderqty > matchqty + cancelqty,
  );
  // Relies on the text that `tellOutcomes` writes, such as `撤单 12 done`; the space after the
  // number keeps 12 from matching 123. The last such line decides, as a row may be told again
  // later. An instruction that nobody spoke of isn't reported.
  const isTold = (kid: string) => told.findLast(({ text }) => text.startsWith(`撤单 ${kid} `))?.text.includes(' done');
  return open.flatMap(({ instrkid }) =>
    isTold(textOf(instrkid)) ? [`${instrkid} was told as taken back, and still waits`] : [],
  );
}

export type Terminal = Awaited<ReturnType<typeof openTerminal>>;

/**
 * Wires the services over one desk, cache and clock, then starts them in the page's context.
 * Callbacks come in through `inPage` and texts go out through `tell`; both do nothing once `end`
 * has set `isOver`.
 */
async function openPage(
  world: World,
  { account, posts = 'im', next, isAutomatic = false }: TerminalUser,
  place: ReturnType<ReturnType<typeof testBus>['place']>,
  say: (text: string) => void,
  keepAwaited: (count: number) => void,
  store: DayStore,
  ordered: Ordered,
) {
  const name = `${account}:${++opened}`;
  let isOver = false;
  // The clock, the bus and the cache may call back while another page's context, or none, is in
  // force. This restores the right one. What `run` returns is lost, so it suits listeners, not
  // functions that are asked for a value.
  const inPage = <Args extends unknown[]>(run: (...args: Args) => void) => {
    return (...args: Args): void => void (isOver || pages.run(name, () => run(...args)));
  };
  const owned = new DisposableStore();
  const keep = (timer: Disposable) => owned.add(timer) ?? timer;
  // The world's time, with timers that belong to the page and are disposed of with `owned`. A
  // service given `world.clock` directly would go on working after a reload.
  const clock: Clock = {
    now: () => world.clock.now(),
    passed: () => world.clock.passed(),
    counted: () => world.clock.counted(),
    after: (ms, run) => keep(world.clock.after(ms, inPage(run))),
    every: (ms, run) => keep(world.clock.every(ms, inPage(run))),
  };
  const desk = await openDesk(world, store, account, posts, next ? { person: next } : {});
  const { cache, requests, rules, adapter, line } = desk;
  const records = desk.records!;
  const tell = (text: string) => void (isOver || say(text));
  records.onTold(inPage(tell));
  const isBarred = (projectid: unknown) => records.accounts.isBarred(projectid);
  const uid = Number(account);
  const { ipc } = place;
  const onInstrChange = (listener: (changed: ReadonlyMap<string, TradeRow>) => void) =>
    cache.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, inPage(listener));

  // The other end of this queue is `serveAutoAddOrder` in `openTerminal`, which stays when the
  // page goes. Messages cross the bus as JSON text.
  const chases = new AutoAddOrderService({
    ...{ clock, cache, requests, onInstrChange, tellTrouble: tell },
    queue: {
      tell: (message) => ipc.send(IPC_EVENTS.pb.AutoAddOrderQueue, JSON.stringify(message)),
      onRequest: (listener) =>
        ipc.on(
          IPC_EVENTS.pb.ReqAutoAddOrderRmi,
          inPage((_event, text) => {
            const request = safeJSONParse(String(text));
            if (isRecord(request)) listener(request);
          }),
        ),
    },
    ...{ watch: () => toDisposable(() => {}), isCloseMarket: () => false, isBarred, nextId: () => '' },
    ...{ userId: () => uid, mayChase: () => true },
    tellLeft: (count) => tell(`${count}条自动追单已不再追单，正在通知后台停止。未成交部分请在今日指令中处理。`),
  });
  const automatic = new AutoExecInstrService({
    ...{ clock, cache, rules: rules.stock, adapter, onInstrChange },
    needsSomebody: () => new Set(),
    checkFundAutoApproveAuth: () => true,
    isReady: async () => true,
    isCurrent: () => records.loads.isCurrent,
    onCurrent: (listener) => records.loads.onCurrent(inPage(listener)),
    ...{ userId: () => uid, posts: () => userPostsOf(posts) },
    tellRefused: (rows) => tell(`自动处理指令未成功：${rows.map(({ row }) => row['instrsno']).join()}`),
    tellDoubtful: (count) => tell(`${count}条指令已自动发送，尚未见结果`),
  });

  const pieces = new SplitOrderRunner(clock);
  const asked = new AskedCancels(clock, () => 0);
  // One set for both ways to cancel: the host takes it to `cancelInstructions`, and
  // `isBeingCancelled` reads it for the fast-trade keys.
  const underWay = new Set<string>();
  const { common } = rules.instr;
  const host: CancelHost = {
    ...{ clock, rules: common, underWay, asked },
    record: (kid) => cache.getInstr(String(kid)),
    isResting: (kid) => cache.ordersOf(kid).some(({ orderstatus }) => '27'.includes(textOf(orderstatus))),
    onRecords: (listener) => onInstrChange((changed) => listener(changed.keys())),
    sending() {},
    isSilent: () => true,
    checkNextPersons: async () => true,
    confirm: async () => undefined,
  };
  /** What its user reads of each row, in the end, too. */
  const tellOutcomes = (what: string, outcomes: readonly RowOutcome[]) => {
    // A row still open is told twice: its state now, and again when `inTheEnd` settles. The caller
    // doesn't wait for the second.
    for (const outcome of outcomes) {
      const tellOne = ({ row, state, reason }: RowOutcome) => tell(`${what} ${row['kid']} ${state} ${reason}`);
      tellOne(outcome);
      if (outcome.later) void inTheEnd(outcome).then(tellOne);
    }
  };
  const take = async (rows: readonly TradeRow[], planOf = planCancel) => {
    const outcomes = await cancelInstructions(host, rows, planOf);
    if (!outcomes) tell(`${planOf === planStop ? '停止追单' : '撤单'}：没有可撤的指令`);
    return outcomes;
  };

  const recent = requests.recent;
  const ends = new OrderEnds(cache, recent);
  // The trade form and the cancel keys get the same `recent`, `ends` and `late`, so that each sees
  // what the other changes there.
  const late = new Set<string>();
  const ticks = new GridSelected();
  let projectid: unknown;
  const algorithms = new AlgoManager({
    ...{ clock, cache, api: line.api, userId: () => uid, anyFlag: { bsflag: '@', market: '@' } },
    ...{ nextOperator: () => '', machine: () => ({ ip: '', mac: '' }), sendNotice() {} },
  });
  const canCancel = (instr: TradeRow) => filterCancelData(instr, uid);
  const chosen = new Emitter<void>();
  const config = createConfig({ getVal: () => ({ noLongerRemind: true }), save() {} });
  const trade = new FastTrade({
    ...{ clock, cache: cache as never, rules, rulesOf: () => common, mayTrade: async () => true, search: () => [] },
    ...{ isForDayTraders: false, queryMoney: async () => null, countMost: async () => undefined },
    fast: new FastSettings({
      ...{ groups: fastGroups([]), keys: fastKeys, stored: () => ({ isSaved: '1' }), store() {}, hasMenu: () => true },
    }),
    accounts: {
      get accounts() {
        const asset = cache.asset(projectid);
        return asset ? [{ asset }] : [];
      },
      ...{ onChange: chosen.event, untick() {} },
    },
    watchQuote({ market, stkcode }, onQuote) {
      // A still market made from the close: at 10 the book is 9.99 to 10.01, and the limits are 9
      // and 11. A security that the firm doesn't have throws here.
      const close = Number(world.firm.securities.get(`${market}:${stkcode}`)!['closeprice']);
      const book = { buyprice1: close * 0.999, saleprice1: close * 1.001 };
      const limits = { maxrisevalue: close * 1.1, maxdownvalue: close * 0.9 };
      const quote = { market, stkcode, lastprice: close, closeprice: close, ...limits, ...book };
      return clock.every(1000, () => onQuote(quote as never));
    },
    settings: { get: () => undefined, set() {} },
    orderAllIn: async () => ({ row: {}, state: 'kept', reason: '' }),
    async send(request, about) {
      const outcomes = await orderConfirm(
        {
          ...{ entry: { ...config.pageConf.stockDoOrder, hasRemind: true }, trace() {}, sent() {} },
          checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
          send(one) {
            ordered.sent += one.datas?.length ?? 0;
            return common.instrOrderMulti(one);
          },
          doubtAbout: (rows) => doubtOfOrders(cache.untold, rows),
          // who doesn't know whether it is there already says no
          confirm: async ({ doubt }) => void tell(`是否仍要下单？${doubt()}`),
        },
        request,
        about,
      );
      // The list belongs to the terminal, so what was heard of an order outlasts the page that
      // sent it.
      for (const outcome of outcomes)
        hear(
          ordered.heard,
          outcome,
          (text) => tell(`下单 ${text}`),
          () => !isOver,
        );
      return outcomes;
    },
    ...deskOrders({ cache, recent, ends, asked, late, canCancel }),
  });
  // `keepAwaited` leads out to `openTerminal`, so the next page can still tell how many orders
  // were awaited.
  const cancels = new DeskCancels({
    ...{ clock, cache, recent, ends, late, ticks, keepAwaited },
    trade,
    projectid: () => projectid,
    isByBatch: () => false,
    canCancel,
    isBeingCancelled: (kid) => underWay.has(textOf(kid)),
    cancelAtOnce: (instrs) => take(instrs),
    tipsOf: (instrs) => {
      const { stopped, cancelled } = planCancel(common, instrs);
      return tipsOf(stopped, cancelled);
    },
    ...{ sending: () => [], hedgesOf: () => ({ ordering: [], sending: [] }) },
    recordsNote: () => recordsNotes[cache.recordsState],
    toast: ({ content }) => tell(content),
    tellOutcomes: (outcomes) => tellOutcomes('撤单', outcomes),
  });
  // The account is set before the event fires, because a listener that reads `accounts` in answer
  // would otherwise get the old one.
  const choose = (account: unknown) => {
    if (projectid === account) return;
    projectid = account;
    chosen.fire();
  };
  owned.add(trade);
  owned.add(
    cache.on(
      storeEvent.CalcOrderChange,
      inPage(() => {
        trade.look();
        cancels.look();
      }),
    ),
  );
  owned.add(onInstrChange(() => cancels.takeLate()));
  // What the services start here, with the promises that follow, inherits the page's context. The
  // event hands them a copy of the instructions already in the cache, as if these had just
  // changed.
  pages.run(name, () => {
    chases.start();
    if (isAutomatic) automatic.start({ instAutoApprove: true, instAutoExec: true });
    // both listen before the day's records come
    cache.emit(storeEvent.CalcInstrChange, new Map(cache.getInstr()));
  });

  return {
    ...{ trade, choose, cache, records, rules, kept: desk.kept },
    /** What its user does. */
    do: <Result>(run: () => Result): Result => pages.run(name, run),
    /** 撤单 with ticked instructions, or 停止追单. */
    async takeBack(rows: readonly TradeRow[], planOf = planCancel) {
      tellOutcomes(planOf === planStop ? '停止追单' : '撤单', (await take(rows, planOf)) ?? []);
    },
    /** What a dealer does with orders by themselves. */
    async takeBackOrders(orders: readonly TradeRow[]) {
      // The question is told, not asked: the cancel goes out right after it.
      tell(`是否撤单？${orders.map(({ kid }) => kid)} ${orderedAgainTips(orders, host.record)}`);
      tellOutcomes('撤委托', await common.cancelStockOrder({ datas: orders }));
    },
    /** Of what waits for its user. */
    async pass(rows: readonly TradeRow[]) {
      const { filterData: datas } = common.calcApproveData({ datas: rows });
      if (datas.length) tellOutcomes('执行', await rules.stock.approveOrder({ datas, opType: ApproveResult.PASS }));
    },
    async operate(row: TradeRow, isPaused: boolean) {
      const [answer] = await (isPaused ? algorithms.stopAlogo(row) : algorithms.restartAlogo(row));
      if (answer) tellOutcomes(isPaused ? '暂停' : '恢复', outcomesIn([row], answer));
    },
    /** A large order goes out in pieces. */
    split: (rows: readonly TradeRow[], unit: number, interval: number) =>
      new Promise<readonly RowOutcome[]>((resolve) =>
        pieces.doSplitOrder({
          ...{ rows, setting: { unit, interval }, ended: resolve },
          // Each row makes a request of its own. The runner lives on the page's clock, so the
          // promise may never settle if the page ends first.
          send: (some) =>
            sendRows({ clock, send: (request) => common.instrOrderMulti(request) }, some, (row) => ({
              datas: [instrRowOf(row)],
            })),
        }),
      ),
    /** The keys of fast trade, for one account. */
    press(mode: 'one' | 'all', account: unknown) {
      // The account comes first, since `cancels` asks for `projectid` and would otherwise act on
      // the one chosen before.
      choose(account);
      return cancels.cancel(mode);
    },
    /** Without a word to anybody, as a page that crashes. */
    end() {
      // Set first, so that nothing set off by the disposing below reaches the user. A request
      // already awaited goes on, but `tell` drops its texts.
      isOver = true;
      owned.dispose();
      place.leave();
      desk.close(true);
    },
  };
}
