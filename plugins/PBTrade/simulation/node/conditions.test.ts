/*
 * Plays a random trading day in which one or two users import a sheet of conditional orders, stop,
 * delete, restart and rewrite them, and buy at the upper limit, while answers are disturbed and
 * pages are closed and opened again. openPage builds a page around one cache, and its host is the
 * way by which the sheet, changes, drafts and strategies send their orders. A user's store,
 * settings and list of sent orders outlive his pages. After the random steps the connection
 * recovers, the users import again, and the firm's own books are compared with what was sent,
 * shown and told. A mismatch becomes a text in faults, which the run returns.
 */
import {
  CoProgressStatus,
  IMPORT_STATE,
  ImportRows,
  PB_LBM,
  storeEvent,
  type TradeRow,
  textOf,
  toldOf,
} from '@ob/trade';
import { ConditionChanges } from '../../conditions/common/condition-changes';
import { ConditionDraft } from '../../conditions/common/condition-draft';
import { conditionImport } from '../../conditions/common/condition-import';
import { canDelete, canStart, isEditable, isWaiting } from '../../conditions/common/condition-list';
import { ConditionQuestions } from '../../conditions/common/condition-questions';
import { type ConditionCommand, conditionCommands } from '../../conditions/common/condition-requests';
import { TwinConditions } from '../../conditions/common/twins';
import { UnheardConditions } from '../../conditions/common/unheard';
import { ConditionLoads } from '../../data/common/condition-loads';
import { LimitUpTradeStore } from '../../limit-up/common/limit-up-form';
import { doubtsOf, openDesk, think, userStore } from './desk.testing';
import { simulate, type World } from './world.testing';

// Orders that wait for a price, from a sheet that its users choose again and again. Each is there once, and none fires that was stopped.

const ACCOUNT = 1001;
/** All wait for this one. */
const WATCHED = '600010';
const calls = [PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.QUERY_CONDITION_ORDER_DATA];
/**
 * A draw from this list favours stopping, which has three of the five entries.
 */
const commands: readonly ConditionCommand[] = ['stop', 'stop', 'stop', 'delete', 'active'];
/**
 * Decides by command which rows may be chosen; change draws only from rows that pass.
 */
const fits = { stop: isWaiting, delete: canDelete, active: canStart };
const { done, deleted, stoped } = CoProgressStatus;
/**
 * An order that has fired still counts. Otherwise one that has fired and a twin that still waits
 * would look like a single order.
 */
const mayFire = (row: TradeRow) => isWaiting(row) || row['strategy_status'] === done;
/** Nothing but its own code tells a row of the sheet from the others. */
const codeOf = (row: TradeRow) => textOf(row['fx_stkid'] || row['stkid']).slice(0, 6);

type Page = Awaited<ReturnType<typeof openPage>>;

/**
 * What belongs to the person and not to his page. The same object goes into openPage again after a
 * close, so whatever is kept here carries over.
 */
interface User {
  readonly name: string;
  readonly settings: Map<string, unknown>;
  readonly store: ReturnType<typeof userStore>;
  /** What has left his pages, and whether they showed such an order by then. */
  readonly sent: { code: string; isShown: boolean; isForgotten(): boolean }[];
  /** What the day shows he may believe. */
  isCertain: boolean;
}

/**
 * Wires one page for a user. What is held in local variables here, such as isOver, seen and told,
 * starts afresh with a reopened page.
 */
async function openPage(world: World, user: User) {
  const { clock, tell } = world;
  const desk = await openDesk(world, user.store, user.name);
  const { cache, requests, line } = desk;
  // Closing doesn't cancel work that is under way. Whatever goes on after an await has to look at
  // this first.
  let isOver = false;
  // One object for all pauses of this page. The main loop reads isAsked through the returned page
  // and begins nothing new there while it is true.
  const reader = { isAsked: false };
  const say = (text: string) => isOver || tell(`${user.name} reads: ${text}`);
  /** Since when each order stands in his list. */
  const seen = new Map<unknown, number>();
  // Only the first arrival of a kid is timed, so later changes of the same order don't make it
  // look young again.
  cache.on<readonly TradeRow[]>(storeEvent.CalcConditionOrderChange, (rows) => {
    for (const row of rows) requests.conditionArrived(row);
    for (const { kid } of rows) if (!seen.has(kid)) seen.set(kid, clock.passed());
  });
  const loads = new ConditionLoads({
    ...{ clock, cache },
    ask: async (funcid, params = {}) => toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true })),
  });
  loads.start();
  // Loading waits until the cache has its records complete. It is tried on each progress event and
  // once directly, because that state may have been reached before the listener was there.
  const load = () => cache.recordsState === 'complete' && void loads.load();
  cache.on(storeEvent.LoadingProgress, load);
  load();
  const unheard = new UnheardConditions(doubtsOf(world, desk, 'Condition', user.settings));
  /** Who can't know whether something is there leaves it for later. */
  const agrees = (message: string) =>
    !isOver && (user.isCertain || !/可能重复|相同|无法核对|未能更新|尚未加载/.test(message));
  const questions = new ConditionQuestions({
    ...{ clock, cache, loads, priceDoubt: async () => '', warn: say },
    doubtAbout: (rows) => unheard.doubtAbout(rows),
    // The answer is worked out after the pause, so a page that was closed in the meantime says no.
    async confirm({ message }) {
      await think(world, reader);
      say(`${message} ${agrees(message)}`);
      return agrees(message);
    },
    // Accepts only the offer to send the remaining rows. The sentence that counts the equal ones
    // is cut out before the message is judged, because its word 相同 would by itself make agrees
    // refuse. With "其中3条与已有的条件单相同" at the end, only the text before it decides.
    async choose(message, choices) {
      await think(world, reader);
      const first = choices[0]!;
      const isRest =
        first.label.startsWith('只下达其余') && agrees(message.replace(/其中\d+条与已有的条件单相同.*/, ''));
      say(`${message} ${isRest ? first.label : 'no'}`);
      return isRest ? first.rows : undefined;
    },
  });
  const orders = () => cache.getConditionOrder();
  // Shared by the sheet, the changes, the drafts and the strategies, so that whatever they send
  // passes through the one manageConditionOrder below and is noted there.
  const host = {
    ...{ cache, clock, isAllowed: () => true, isFreeUser: () => false, nextOperator: () => '' },
    account: (projectid: unknown) => cache.asset(projectid),
    accounts: () => [`${ACCOUNT}`],
    chosen: (rows: readonly TradeRow[]) => questions.chosen(rows as never),
    // Records a new order before it is requested, then gives the same pending answer to unheard,
    // to twins and to the caller. Recording it later would lose the orders whose answer never
    // comes.
    manageConditionOrder(order: TradeRow) {
      const info = order['strategy_info'] as TradeRow;
      if (order['cmd'] === conditionCommands.create) {
        // Old means in the list for more than 5000 ms. Seen first at 10,000 and sent at 15,000
        // isn't old yet, at 15,001 it is. A kid that was never seen gives minus infinity and so
        // isn't old.
        const isOld = ({ kid }: TradeRow) => clock.passed() - (seen.get(kid) ?? Infinity) > 5000;
        const isShown = [...orders().values()].some(
          (row) => codeOf(row) === codeOf(info) && mayFire(row) && isOld(row),
        );
        // isForgotten is a function because it is asked at the end of the run: it tells whether
        // the page that sent this order has been closed since.
        user.sent.push({ code: codeOf(info), isShown, isForgotten: () => isOver });
      }
      const answering = requests.manageConditionOrder(order);
      unheard.note(order, answering);
      // twins is declared further down, so no order may pass through here before openPage has got
      // that far.
      void twins.note(order, answering);
      return answering;
    },
  };
  const changes = new ConditionChanges({ ...host, orders });
  const twins = new TwinConditions({ clock, cache });
  twins.onFound(async (found) => {
    say(`somebody else has placed ${found.map(codeOf)} just before`);
    await think(world, reader);
    // Asked again after the pause, since some of the found ones may have gone by then. Only those
    // that are left are deleted, and as copies, so the rows sent are not the objects of the list.
    const left = twins.among(found).map((row) => ({ ...row }));
    if (!isOver && left.length) await changes.send('delete', left);
  });
  /** Strategies that buy at the upper limit: what became of the last one. */
  let told = '';
  // Uses the same host, but reports its end through done, which leaves its mark in told for
  // buyAtLimit to read.
  const strategies = new LimitUpTradeStore({
    ...host,
    search: () => [],
    // The question about a repetition comes first, and doOrder runs only after a yes. A no leaves
    // told empty.
    async order(one) {
      const { projectid, stock, bsflag } = one.formData.values;
      const order = { projectid: textOf(projectid), fx_stkid: stock ? `${stock.stkcode}SS` : '', bsflag };
      if (await questions.mayRepeat([order])) await one.doOrder();
    },
    done() {
      told = 'done';
    },
  });
  return {
    // Returns 'done' or an empty text. told is shared by the page, so it is emptied before the
    // form is submitted; otherwise the success of an earlier strategy would be taken for this one.
    async buyAtLimit(amt: string) {
      told = '';
      const stock = { market: '1', stkcode: '600014', name: '' };
      strategies.formData.set({ projectid: `${ACCOUNT}`, stock, amt });
      await strategies.formData.submit();
      say(`strategy of ${amt}: ${told || strategies.formData.errorMsg}`);
      return told;
    },
    ...{ cache, loads, say, host, questions, orders },
    sheet: new ImportRows(conditionImport(host)),
    changes,
    // A getter, as a plain property would keep the value from the moment the page was built. The
    // same holds for isOver.
    get isAsked() {
      return reader.isAsked;
    },
    get isOver() {
      return isOver;
    },
    think: () => think(world, reader),
    // isOver is set before anything is torn down, so that work which ends because of it finds the
    // page closed and says nothing more.
    close(isSudden: boolean) {
      isOver = true;
      loads.dispose();
      desk.close(isSudden);
    },
  };
}

simulate('conditions', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { exchange, conditions } = firm.practice;
  const { close } = exchange.security({ market: '1', stkcode: WATCHED });
  // The threshold lies above the last close of the watched security. With a close of 10.00 it is
  // 10.50, 10.90 or 15.00, so one jump of the price may fire some lines and leave others waiting.
  const lineOf = (code: number) => ({
    ...{ project_id: `${ACCOUNT}`, instr_type: '1', stk_id: `${code}SS`, bs_flag: '0B', price_mode: '3' },
    ...{ price_type: 'M', offset_type: '', offset_vol: '', qty: '100', valid_period: '0' },
    condition: `LAST(${WATCHED}SS)>=${(close * pick([1.05, 1.09, 1.5])).toFixed(2)}`,
  });
  // Codes run from 600100 to at most 600159, so the first six characters of stk_id identify a
  // line. The strategies use 600014, which sorts below and is kept out by the comparisons with
  // '600100'.
  const lines = Array.from({ length: pick([4, 12, 60]) }, (_, at) => lineOf(600_100 + at));
  /** What its users have given up, by code. */
  const ended = new Set<string>();
  /** Those of which a user has read that they are stopped or gone, by number. */
  const stopped = new Map<number, string>();
  const faults: string[] = [];
  const users: User[] = ['100001', '100014'].slice(0, chance(40) ? 2 : 1).map((name) => ({
    ...{ name, settings: new Map(), store: userStore(world), sent: [], isCertain: false },
  }));
  const pages = new Map<User, Page>();
  for (const user of users) pages.set(user, await openPage(world, user));

  // What the firm itself holds for a code. Stopped and fired orders are included, deleted ones are
  // not.
  const booked = (code: string) =>
    conditions.of(new Set([ACCOUNT])).filter((order) => codeOf(order) === code && order.strategy_status !== deleted);
  const instrsOf = (code: string) => [...exchange.instrs.values()].filter(({ stkcode }) => stkcode === code);

  // Leaves out what has been given up, reads the rest as one sheet, sends it and holds the state
  // told for a row against the books.
  const importSheet = async (page: Page) => {
    const wanted = lines.filter(({ stk_id }) => !ended.has(stk_id.slice(0, 6)));
    if (!wanted.length) return;
    try {
      page.sheet.read([{ name: '条件单', headers: Object.keys(wanted[0]!), rows: wanted }]);
    } catch (error) {
      return page.say(String(error));
    }
    // Counted just before sending, because earlier imports may have left orders. Only the growth
    // is judged: from 1 to 2 is one more, which fits 'done' and contradicts 'refused'.
    const before = new Map(lines.map(({ stk_id }) => [stk_id.slice(0, 6), booked(stk_id.slice(0, 6)).length]));
    await page.sheet.send([]);
    if (page.isOver) return;
    for (const row of page.sheet.rows) {
      const [code, state] = [codeOf(row), row[IMPORT_STATE]];
      const more = booked(code).length - before.get(code)!;
      // With two users the growth may come from the colleague, and a code given up in the meantime
      // may have lost its order again, so neither case proves anything.
      if (users.length > 1 || ended.has(code)) continue;
      if (state === 'done' ? more < 1 : state === 'refused' && more > 0)
        faults.push(`${code} was told as ${state} (${row['importResult']}), and ${more} more are there`);
    }
    const count = (state: string) => page.sheet.rows.filter((row) => row[IMPORT_STATE] === state).length;
    page.say(['ready', 'done', 'refused', 'unknown', 'faulty'].map((state) => `${state} ${count(state)}`).join());
  };
  const change = async (page: Page) => {
    const command = pick(commands);
    const fitting = [...page.orders().values()].filter((row) => codeOf(row) >= '600100' && fits[command](row));
    if (!fitting.length) return;
    // Copies keep the rows as they were when he chose them, while the list may move on during the
    // pause.
    const shown = (chance(30) ? fitting : [pick(fitting)]).map((row) => ({ ...row }));
    await page.think();
    if (page.isOver) return;
    const codes = shown.map(codeOf);
    tell(`${command} ${codes.join()}`);
    // Noted before the request, because the wish holds whatever becomes of the answer. A code in
    // ended is left out of later imports and may be missing at the end.
    for (const code of codes)
      if (command === 'active') ended.delete(code);
      else ended.add(code);
    // from now on it may go on again, whatever is heard of it
    if (command === 'active') for (const row of shown) stopped.delete(Number(row['strategy_sno']));
    const outcomes = await page.changes.send(command, shown);
    // Outcomes with equal state and reason are told in one message, with the codes they concern.
    const states = [...new Set(outcomes.map(({ state, reason }) => `${state} ${reason}`))];
    for (const one of states)
      page.say(
        `${command} ${outcomes.filter(({ state, reason }) => one === `${state} ${reason}`).map(({ row }) => codeOf(row))} ${one}`,
      );
    // Only a confirmed stop or delete is kept, by strategy_sno, for the check at the end. Unknown
    // outcomes promise the user nothing.
    for (const { row, state } of outcomes)
      if (state === 'done' && command !== 'active') stopped.set(Number(row['strategy_sno']), codeOf(row));
  };
  const edit = async (page: Page) => {
    const fitting = [...page.orders().values()].filter((row) => codeOf(row) >= '600100' && isEditable(row));
    if (!fitting.length) return;
    const original = pick(fitting);
    // Compares objects, not numbers: a waiting record that has replaced the original counts as
    // another one, and the edit is dropped.
    const hasOther = () =>
      [...page.orders().values()].some((row) => codeOf(row) === codeOf(original) && mayFire(row) && row !== original);
    // Looks the order up anew by its kid, as its state may have changed since the draft was
    // opened. One that has left the list isn't idle.
    const isIdle = ({ kid }: TradeRow) => {
      const now = page.orders().get(textOf(kid));
      return now !== undefined && isEditable(now);
    };
    const draft = new ConditionDraft(
      { ...page.host, isIdle, meansPrices: (rows) => page.questions.meansPrices(rows), tell: page.say },
      original,
    );
    await page.think();
    if (page.isOver || hasOther()) return;
    tell(`writes ${codeOf(original)} anew`);
    // Writing it anew means that the order is wanted again, so from here on its absence counts as
    // a fault.
    ended.delete(codeOf(original));
    const isDone = await draft.send();
    if (page.isOver) return;
    page.say(`${codeOf(original)} anew: ${isDone} ${draft.message} ${draft.faultOf(draft.table.rows[0]!)}`);
    draft.dispose();
  };

  /** Each is known by its amount. */
  const amounts: string[] = [];
  const strategiesOf = (amt: string) =>
    conditions.of(new Set([ACCOUNT])).filter((order) => textOf(order['amt']) === amt && mayFire(order));
  /** Those that he has read to be there. */
  const placed = new Set<string>();
  const buyAtLimit = async (page: Page) => {
    // the list says that it may lack some
    if (page.loads.note) return;
    // Known is what he has read as done or sees in the list. The first amount that is neither is
    // tried again unchanged, and only without one does a new amount follow: after two amounts,
    // 30000.
    const known = new Set([...placed, ...[...page.orders().values()].map((order) => textOf(order['amt']))]);
    const missing = amounts.find((one) => !known.has(one));
    const amt = missing ?? `${(amounts.length + 1) * 10_000}`;
    if (!missing) amounts.push(amt);
    const before = strategiesOf(amt).length;
    const told = await page.buyAtLimit(amt);
    if (told === 'done') placed.add(amt);
    // Measured as growth, since the same amount may have been sent before with an unknown end.
    if (told === 'done' && strategiesOf(amt).length <= before) faults.push(`the strategy of ${amt} isn't there`);
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['strategy.info']);
    const user = pick(users);
    const page = pages.get(user)!;
    // Of the numbers 0 to 19, two make the price jump, three reopen the page, three buy at the
    // limit, three import, two send the sheet again, five change orders and two rewrite one.
    const what = between(0, 19);
    if (what < 2) {
      const ms = pick([1000, 20_000]);
      tell(`the price jumps for ${ms}`);
      firm.practice.faults.add({ kind: 'rise', code: WATCHED, ms });
    } else if (what < 5) {
      // Actions begun on the old page go on running against it; the user continues on the new one
      // with his store and settings.
      page.close(world.isSudden(user.name));
      pages.set(user, await openPage(world, user));
    } else if (!page.isAsked) {
      if (what < 8) void buyAtLimit(page);
      // two colleagues may each think that it is theirs to do
      else if (what < 11) for (const one of chance(40) ? pages.values() : [page]) void importSheet(one);
      else if (what < 13) void page.sheet.send([]);
      else if (what < 18) void change(page);
      else void edit(page);
    }
    // The actions above aren't awaited, so a short step lets them overlap and a long one lets them
    // come to an end.
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  // After the recovery a row may no longer be unknown if its order is in the books. With two users
  // the order could be the colleague's, so that case is left out.
  for (const [{ name }, { sheet }] of pages)
    for (const row of sheet.rows)
      if (row[IMPORT_STATE] === 'unknown' && users.length === 1 && booked(codeOf(row)).some(mayFire))
        faults.push(`${codeOf(row)} is there, and ${name} sees it as unknown`);
  for (const user of users) {
    // From here on he accepts the doubtful questions too, so that what is still missing gets sent.
    // The users take turns, six minutes each, and the second finds what the first has ordered.
    user.isCertain = true;
    for (let time = 0; time < 3; time++) {
      void importSheet(pages.get(user)!);
      await pass(60_000);
      if (amounts.some((amt) => !strategiesOf(amt).length)) void buyAtLimit(pages.get(user)!);
      await pass(60_000);
    }
  }
  for (const amt of amounts) {
    const { length } = strategiesOf(amt);
    if (length > 1 && users.length === 1) faults.push(`the strategy of ${amt} is there ${length} times`);
  }

  for (const { stk_id } of lines) {
    const code = stk_id.slice(0, 6);
    const live = booked(code).filter(mayFire);
    const instrs = instrsOf(code);
    const senders = users.filter(({ sent }) => sent.some((one) => one.code === code));
    // nobody can know what a colleague orders in the same second, and a price may be met before he has read of it
    const isKnown =
      senders.length < 2 || senders.some(({ sent }) => sent.some((one) => one.code === code && one.isShown));
    // he reads it on the page that has sent them
    const isTold = !users.some(({ sent }) => sent.some((one) => one.code === code && one.isForgotten()));
    // Two colleagues who each sent a code before seeing the other's make isKnown false. Two live
    // orders are then still a fault if the sending pages stayed open, because these can report the
    // twin, while two firings are excused.
    if (live.length > 1 && (isKnown || isTold)) faults.push(`${code} is there ${live.length} times`);
    if (instrs.length > 1 && isKnown) faults.push(`${code} has fired ${instrs.length} times`);
    if (!live.length && !ended.has(code))
      faults.push(`${code} isn't there: ${booked(code).map((one) => one.strategy_status)}`);
    // Each user's list has to agree with the books, also for orders that only his colleague has
    // sent. One missing from the list shows up as undefined.
    for (const user of users)
      for (const order of booked(code)) {
        const shown = pages.get(user)!.orders().get(order.kid);
        if (shown?.['strategy_status'] !== order.strategy_status)
          faults.push(`${code} is shown as ${shown?.['strategy_status']}, and is ${order.strategy_status}`);
      }
  }
  for (const [number, code] of stopped) {
    // A number that the books no longer have counts as deleted, which is as good as stopped here.
    const { strategy_status = deleted } = conditions.get(number) ?? {};
    if (strategy_status !== stoped && strategy_status !== deleted)
      faults.push(`${code} was told as stopped, and is ${strategy_status}`);
  }
  // Closed only after the checks, since closing sets isOver and would turn each isForgotten to
  // true.
  for (const page of pages.values()) page.close(false);
  return faults;
});
