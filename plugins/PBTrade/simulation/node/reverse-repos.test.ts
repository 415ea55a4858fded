/*
 * Runs the stores behind timed lending without a window, against the simulated firm. A page joins
 * a store that starts and stops strategies, a list of today's orders and reminders that ask about
 * orders come due; they share one line and one reader. The simulation launches, stops and confirms
 * at random, and replaces the page while calls may still be under way. How often an order went out
 * is counted across pages, while what was heard belongs to one page, so it is judged before that
 * page is closed. In the end the strategies shown must be those that run, and no unconfirmed order
 * may have gone unasked.
 */
import {
  answerTo,
  errorOf,
  formatDate,
  outcomeOf,
  outcomesIn,
  PB_LBM,
  type RowOutcome,
  StrategyTimerInfo,
  sleep,
  TimerOrderState,
  TimerQueryType,
  TimerStrategyState,
  TimerStrategyType,
  type TradeRow,
  textOf,
  toldOf,
} from '@ob/trade';
import { AlgoSelectionStore } from '../../algorithms/common/algo-store';
import { RepoReminders } from '../../bonds/common/repo-reminders';
import { ReverseRepoStore } from '../../bonds/common/reverse-repo';
import { OrdersOfToday, repoOrderOf, repoRowsOf } from '../../bonds/common/reverse-repo-orders';
import { faultsOfTold, hear, openDesk, think, userStore } from './desk.testing';
import { simulate, type World } from './world.testing';

// Money that is lent by itself at a time of the day. What runs is what its user was told, and he hears of all that it wants: each is lent
// once, or not at all.

const calls = [
  PB_LBM.REVERSEREPO_MANAGE,
  PB_LBM.REVERSEREPO_MANAGE,
  PB_LBM.REVERSEREPO_ORDER,
  PB_LBM.REVERSEREPO_QUERY,
];
const ACCOUNTS = [1001, 1007, 1013];
const REPO = { market: '1', stkcode: '204001', name: 'GC001', buyunit: 10, priceunit: 0.005 };

type Page = Awaited<ReturnType<typeof openPage>>;

/**
 * `sent` comes from outside because it must outlive the page: an order sent from a closed page can
 * be offered again on the next one.
 */
async function openPage(world: World, store: ReturnType<typeof userStore>, sent: Map<number, number>) {
  const { clock } = world;
  const desk = await openDesk(world, store);
  const { cache, requests, line, say, isClosed } = desk;
  // Shared by signing, confirming and the reminders: while `isAsked` is set, the reminders count
  // the user as busy and the main loop starts nothing new.
  const reader = { isAsked: false };
  const algorithm = new AlgoSelectionStore('systemSetting.test', {
    clock,
    catalog: () => ({ all: [], granted: [], nameOf: () => '', orders: [] }),
    configs: () => new Map(),
    settings: { get: () => undefined, set() {} },
  });
  // An error is thrown, not returned as an empty list, which would read as 'nothing runs' or 'no
  // orders'.
  const query = async (querytype: number) => {
    const params = { querytype, strategy_type: TimerStrategyType.reverseRepo, strategy_sno: 0 };
    const told = toldOf(await line.api.callLBMAsync(PB_LBM.REVERSEREPO_QUERY, params, { isQuery: true }));
    if (told.errcode) throw new Error(told.errmsg);
    return told.data;
  };
  const strategies = new ReverseRepoStore({
    ...{ algorithm, stock: () => REPO, nextOperator: () => '' },
    // Accounts that the cache doesn't know yet are left out.
    accounts: () => ACCOUNTS.flatMap((id) => cache.asset(id) ?? []) as unknown as readonly TradeRow[],
    query: () => query(TimerQueryType.strategies),
    // Three outcomes stay apart: no answer throws, a refusal returns its text (a general one if it
    // has none), and success returns an empty string.
    async manage(timer_strategy_manage_list) {
      const answer = await answerTo((callback) => requests.manageReverseRepo({ timer_strategy_manage_list }, callback));
      if (outcomeOf(answer) === 'unknown') throw new Error('未收到应答');
      const error = errorOf(answer);
      return error ? error.errmsg || '逆回购策略操作失败' : '';
    },
    ...{ mayHandOn: async () => true, algorithmRefusal: async () => undefined },
    async sign() {
      await think(world, reader);
      // He may have closed the page while he was thinking; then nothing is signed.
      return { agree: !isClosed(), msg: '' };
    },
  });
  const orders = new OrdersOfToday({
    today: () => textOf(world.firm.practice.day.today),
    query: () => query(TimerQueryType.ordersOfToday),
  });
  /** What he has read of each here, by its number. */
  const heard = new Map<number, RowOutcome[]>();
  // Sends what `offer` lets through. The user may take long to think, so the page is checked again
  // before anything goes out, and again after each answer.
  const confirm = async (list: readonly TradeRow[]) => {
    const open = orders.offer(list);
    if (!open.length) return;
    await think(world, reader, 90_000);
    if (isClosed()) return;
    // The rows go out side by side, so one slow answer doesn't hold up the others.
    await Promise.all(
      repoRowsOf(open, [REPO]).map(async (row) => {
        const order = repoOrderOf(row, algorithm, '');
        const number = Number(row['logsno']);
        // Counted before the call, so that an order whose answer is lost still counts as sent.
        sent.set(number, (sent.get(number) ?? 0) + 1);
        const answer = await answerTo((callback) => requests.reverseRepoOrder(order, callback));
        // A closed page tells nobody anything, so the outcome isn't noted as heard.
        if (isClosed()) return;
        // Outcomes are added to those heard before: one order can get several answers on the same
        // page.
        const outcomes = heard.get(number) ?? [];
        heard.set(number, outcomes);
        hear(outcomes, outcomesIn([row], answer)[0]!, (text) => say(`order ${number}: ${text}`));
      }),
    );
    // More may have come due while he was busy with these, so the reminders look once more after
    // the answers are in.
    void reminders.look();
  };
  const reminders = new RepoReminders({
    ...{ clock, orders, mayLend: () => !isClosed(), isSilent: isClosed },
    ...{ isBusy: () => reader.isAsked, ask: (list) => void confirm(list) },
    tellFailed: (count, reasons) => say(`${count} failed: ${reasons}`),
  });
  const { look } = reminders;
  // Wrapping in Object lets a message of null or undefined pass as one without a topic.
  line.messages!.addDataHandler(line.messages!.dataType.MSG_PUB, (message: unknown) => {
    if (Object(message).topic === StrategyTimerInfo) void look();
  });
  // Looks again when the line is back, and once at the start for orders left over from an earlier
  // page.
  line.messages!.on(line.messages!.event.lineBack, look);
  void look();
  return { ...{ strategies, orders, heard, reader, confirm, say, isClosed }, close: desk.close };
}

simulate('reverse repos', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { timerStrategies } = firm.practice;
  const owner = { uid: 100001, name: '' };
  const store = userStore(world);
  const faults: string[] = [];
  /** How often each went out, from all of his pages. */
  const sent = new Map<number, number>();
  let page: Page = await openPage(world, store, sent);
  // What the firm runs, against which the page's own view is compared.
  const running = () =>
    timerStrategies.strategiesOf(owner).filter((row) => row['record_status'] === TimerStrategyState.running);
  // Raised by 1000 before a launch, so the first lends 2000 and no two launches share an amount.
  let amount = 1000;
  /** By the firm's clock. */
  const begun = clock.now() - clock.passed();

  /** Each page has told its own. */
  const judge = () => {
    // An order counts as lent once it has an instruction number.
    const lent = new Set(timerStrategies.ordersOf(owner).flatMap((row) => (row['instrsno'] ? [row['logsno']] : [])));
    for (const [number, outcomes] of page.heard) {
      const there = lent.has(number) ? 1 : 0;
      faults.push(...faultsOfTold(`order ${number}`, { sent: sent.get(number)!, there }, outcomes));
    }
  };
  const press = async () => {
    // The page may be replaced during any of the waits below. The one he pressed on is kept, so
    // that its messages and state aren't mixed with those of its successor.
    const own = page;
    const { strategies } = own;
    // the form takes nothing meanwhile
    if (strategies.loading) return;
    await strategies.load();
    if (own.isClosed() || !strategies.isKnown) return own.say(strategies.errorMsg);
    if (strategies.start) {
      amount += 1000;
      // Due 5 to 90 seconds from now, so an order can come due while the run goes on.
      const due = new Date(begun + clock.passed() + pick([5000, 20_000, 40_000, 90_000]));
      // The first account is always chosen, so the list is never empty.
      strategies.set({
        ...{ trigger_time: formatDate('hhmmss', due), price: '1.5', amt: { 0: String(amount), 1: '1' }, stkcode: REPO },
        popup_confirm: chance(70),
        fundArr: ACCOUNTS.filter((id) => id === ACCOUNTS[0] || chance(60)).map(String),
      });
      tell(`lends ${amount} at ${strategies.values.trigger_time}`);
      // Written as '1001 2000,1007 2000'. The accounts are in ascending order and have four
      // digits, so this matches the sorted list from the firm.
      const wanted = strategies.values.fundArr.map((id) => `${id} ${amount}`).join();
      await strategies.launch();
      const there = running().map(({ projectid, amt }) => `${projectid} ${amt}`);
      // Compared only if the page is open and claims success; after an error or an unknown outcome
      // it hasn't promised anything.
      const isDone = !own.isClosed() && strategies.isKnown && !strategies.errorMsg;
      if (isDone && wanted !== there.sort().join()) faults.push(`${there} run, and ${wanted} were wanted`);
    } else if (chance(40)) {
      // He hesitates before he stops, and the page may close in that time.
      await sleep(clock, between(500, 5000));
      if (own.isClosed()) return;
      tell('stops');
      await strategies.stop();
    }
    if (own.isClosed()) return;
    own.say(
      `${strategies.isKnown} ${strategies.start ? 'nothing runs' : `${strategies.stopList.length} run`} ${strategies.errorMsg}`,
    );
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, [StrategyTimerInfo], { uid: owner.uid, accounts: ACCOUNTS });
    // Below 2 the page is replaced, from 2 to 6 he presses, from 7 on he confirms what is listed.
    // The last two happen only while he isn't being asked something.
    const what = between(0, 9);
    if (what < 2) {
      // Must come before the change of page, as what was heard goes with the old one.
      judge();
      page.close(world.isSudden());
      page = await openPage(world, store, sent);
    } else if (!page.reader.isAsked) {
      // Not awaited, so that a step can overlap with calls of earlier ones, or the page can be
      // closed in the middle of them.
      if (what < 7) void press();
      else void page.confirm(page.orders.rows ?? []);
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  void page.strategies.load();
  await pass(15_000);
  // Numbers are turned into text and sorted on both sides, so only the set of strategies matters,
  // not its order.
  const [shown, there] = [page.strategies.stopList, running()].map((rows) =>
    rows.map(({ strategy_sno }) => textOf(strategy_sno)).sort(),
  );
  if (`${shown}` !== `${there}`) faults.push(`${shown} are shown to run, and ${there} do`);
  // Failures that can still be taken were never passed to the user.
  if (page.orders.takeFailures().length) faults.push('nobody was told of what failed');
  judge();
  for (const order of timerStrategies.ordersOf(owner)) {
    const { logsno, strategy_status, amt, projectid } = order;
    tell(`order ${logsno} of ${projectid}: ${amt} ${strategy_status} ${order['remark']}`);
    // After the recovery the present page must have brought up each order that is still
    // unconfirmed; what an earlier page heard doesn't count.
    if (strategy_status === TimerOrderState.unconfirmed && !page.heard.has(Number(logsno)))
      faults.push(`nobody was asked about order ${logsno}`);
  }
  page.close();
  return faults;
});
