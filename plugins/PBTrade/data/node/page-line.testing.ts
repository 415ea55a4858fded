/*
 * Opens a test window, logs an account in, and joins the parts that keep a trade cache filled.
 * Pushed rows go from the FINAL handler into the cache, account changes go to the account loads,
 * and the agent line asks the record loads for what is missing. The caller first awaits the
 * opening, then hands its cache to `load`, and ends with `close`. Timers run on the clock that is
 * passed in.
 */
import { type Clock, Emitter, PB_LBM, PUSH_CHANNELS, sleep, type TradeRow, toldOf } from '@ob/trade';
import { watchSession } from '../../../../base/renderer/common/session-watch';
import type { Practice } from '../../../../practice/node/practice';
import { openTestWindow, type TestWindowParts } from '../../../../practice/node/test-window';
import { AccountLoads } from '../common/account-loads';
import { AgentLine } from '../common/agent-line';
import { CalcFlow } from '../common/calc-flow';
import { OwnAccounts } from '../common/own-accounts';
import { PidDataReloader } from '../common/pid-data-reloader';
import type { TradeCacheStore } from '../common/trade-cache-store';
import type { PushedRows } from '../common/trade-records';

const quiet = () => {};
const UNTOLD_CHECK = 5000;
/** Who reads of this button presses it. */
const LOAD_AGAIN = '重载数据';

export type PageLine = Awaited<ReturnType<typeof openPageLine>>;

/**
 * The line of a trading page that has just begun, and whose user has logged in: whatever happens to it, the day's records come,
 * and nothing stays missing. `load` begins that.
 */
export async function openPageLine(
  practice: Practice,
  folder: string,
  account: string,
  clock: Clock,
  parts: TestWindowParts = {},
) {
  const page = await openTestWindow(practice, folder, { ...parts, clock });
  const { api, messages, pool, user } = page.backend;
  pool.initConnection(account, null);
  const isReady = () => page.toldLogin.some((told) => Object(told).action === 'PreLoginCheck');
  // Logging in waits until the window has told of its PreLoginCheck, looked for every 50 ms of the
  // given clock.
  while (!isReady()) await sleep(clock, 50);
  await page.logIn(account);
  user.PB_USERINFO.uid = Number(user.PB_GPARAMS.g_userid);
  // `load` puts its parts in front of the page, so that `close` disposes of the page last, after
  // what still uses its channel and messages.
  const disposables: { dispose(): void }[] = [page];
  const ask = async (funcid: number, params: object = {}) =>
    toldOf(await api.callLBMAsync(funcid, params, { isQuery: true }));
  // the login window offers him to load again what is missing
  let assets = await ask(PB_LBM.CACHE_ASSET);
  // Asked again until an answer carries no errcode, because `load` takes its account rows from
  // this answer.
  while (assets.errcode) assets = await ask(PB_LBM.CACHE_ASSET);
  const told = new Emitter<string>();
  return {
    ...{ api, user, messages },
    load(cache: TradeCacheStore) {
      // Replaces the asset rows the cache was made with and leaves other base data, such as
      // `fund`, as it is. It comes first because the list of traded accounts below is read from
      // the cache.
      Object.assign(cache.baseInfo.data, { asset: assets.data });
      const calcFlow = new CalcFlow({ clock, cache, instructionProjects: {}, mustRestart: quiet });
      cache.feed(calcFlow);
      const isOwn = (projectid: string) => cache.asset(projectid) !== undefined;
      // Plays the user: a text that names the button leads to a new load 5 seconds later. `loads`
      // is declared further down, which works because it is read when the timer fires.
      const showMessage = (_title: string, text: string) => {
        told.fire(text);
        if (text.includes(LOAD_AGAIN)) clock.after(5000, () => void loads.load());
      };
      const session = watchSession(page.backend, { clock, isOwn, showMessage, ipc: page.ipc });
      const loads = session.subscription;
      loads.onRecordsChange((state) => cache.setRecordsState(state));
      const { untold } = cache;
      // What was still untold up to `at` can be completed now; the cache says for which accounts
      // records are lacking.
      loads.onTold((at) => untold.completeUntil(at, loads.isWhole, (projectid) => cache.lacksRecords(projectid)));
      const line = new AgentLine({
        channel: page.ipc.channel(PUSH_CHANNELS.agent),
        session: () => ({
          ...{ startTime: 0, login: {}, isT0User: false, isSimpleTradeUser: false, assetCount: 5, isLoaded: false },
          ...{ checkInterval: 1, longestSilence: 1 },
        }),
        securities: () => [],
        reloading: () => ({}),
        loadMissing: (reportsno) => void loads.loadMissing({ reportsno }),
        ...{ validInterval: quiet, report: quiet },
      });
      // The reloader and `own` need each other. `load` is a closure, so `own` is read when a
      // reload happens, not here, where it does not exist yet.
      const reloader: PidDataReloader = new PidDataReloader({
        ...{ clock, isAutoReload: () => true, emit: (event, come) => cache.emit(event, come) },
        hasCome: (projectid) => cache.hasCome(projectid),
        load: (projects) => own.load(projects),
      });
      // Starts with the accounts in the cache at this moment; `setTraded` replaces the whole list
      // later.
      let traded: readonly unknown[] = cache.getAsset().map(({ projectid }) => projectid);
      const own = new OwnAccounts({
        ...{ cache, loads, reloader, tellViews: quiet, tellTrouble: (text) => told.fire(text) },
        traded: () => traded,
        setTraded(projects) {
          traded = projects;
        },
      });
      const accounts = new AccountLoads({
        ...{ clock, cache, ask, subscribeTopic: () => ({ dispose: quiet }) },
        // A failed answer leaves the previous accounts in place, but is still returned, so that
        // the caller sees its errcode.
        async refreshAccounts() {
          const answer = await ask(PB_LBM.CACHE_ASSET);
          if (!answer.errcode) Object.assign(cache.baseInfo.data, { asset: answer.data });
          return answer;
        },
        checkPushes: () => line.checkNumbers(),
        ...{ addAccounts: own.addAccounts, loseAccounts: own.loseAccounts, barAccounts: own.barAccounts },
      });
      const changes = messages.on<readonly TradeRow[]>(messages.event.dataChange, (rows) => {
        for (const { funcid, projectid } of rows) void accounts.changed(Number(funcid), projectid);
      });
      // Object() lets a null message through the test without throwing; whatever has no array in
      // `data` is ignored.
      messages.addDataHandler('FINAL', (message) => {
        if (Array.isArray(Object(message).data)) cache.receive(message as PushedRows);
      });
      // Comes after the handlers above are registered, so that rows which the login brings find
      // someone listening.
      loads.login({ miniMode: 0, lightMode: 0 });
      line.ready();
      calcFlow.runInstrCalcInterval();
      const checking = clock.every(UNTOLD_CHECK, () => untold.wantsCheck(clock.passed()) && line.checkNumbers());
      disposables.unshift(own.start(), changes, reloader, calcFlow, session, line, checking);
      return { loads, accounts, reloader, onTold: told.event };
    },
    close() {
      // splice empties the list, so a second `close` does nothing.
      for (const one of disposables.splice(0)) one.dispose();
    },
  };
}
