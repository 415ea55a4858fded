/*
 * Has one or two users subscribe through the desks themselves, without a window, and checks that
 * each pair of account and issue they asked for is there once in the end. A press goes from the
 * form's plan through orderConfirm to the rules' request, and gives an outcome for each row, which
 * is held against the exchange at once and again if it changes later. The pairs gather in one set.
 * Presses and cancels run unawaited beside closing and reopening pages, so an outcome may reach a
 * page that is over and is then dropped. After recovery the first user presses for everything
 * three times, and the set is counted.
 */
import {
  bsFlagConst,
  formatDate,
  inTheEnd,
  PB_LBM,
  type RowOutcome,
  storeEvent,
  type TradeRow,
  textOf,
  toldOf,
} from '@ob/trade';
import { awaits, isWanted } from '../../../../practice/common/exchange/instr-notes';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { doubtOfOrders, orderConfirm } from '../../confirm-popups/common/send-order';
import { NewIssues } from '../../data/common/new-issues';
import { IssueDesk } from '../../new-issues/common/issue-desk';
import { Subscribed, subscribing } from '../../new-issues/common/subscribed';
import { AskedCancels } from '../../workflow/common/asked-cancels';
import { type CancelHost, cancelInstructions } from '../../workflow/common/cancel';
import { callOffLost, openDesk, staleRecords, think, userStore } from './desk.testing';
import { simulate, type World } from './world.testing';

// Many accounts subscribe to new issues in one go, and their users press again when some of it seems to be missing. Each account has each
// issue once, and what it hasn't its user knows of.

const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.QUERY_IPO_Info];
const APPROVER = { uid: 100_010, name: '许观澜' };
const ACCOUNTS = [1001, 1003, 1007, 1010, 1013, 1015];
const config = createConfig({ getVal: () => undefined, save() {} });

/** An account, and an issue. */
const keyOf = ({ projectid, stkcode }: TradeRow) => `${textOf(projectid)}:${textOf(stkcode)}`;

interface User {
  readonly name: string;
  /**
   * Belongs to the user and not to a page: each page he opens gets the same store.
   */
  readonly store: ReturnType<typeof userStore>;
}

type Page = Awaited<ReturnType<typeof openPage>>;

async function openPage(world: World, user: User) {
  const { clock, tell } = world;
  const desk = await openDesk(world, user.store, user.name);
  const { cache, rules, line, records } = desk;
  // Set on closing. From then on the page says nothing, agrees to nothing, and press drops its
  // outcomes.
  let isOver = false;
  const reader = { isAsked: false };
  const say = (text: string) => isOver || tell(`${user.name} reads: ${text}`);
  const today = () => formatDate('yyyyMMdd', new Date(clock.now()));
  const issues = new NewIssues({
    ...{ clock, cache, loadShareholders: () => records!.accounts.loadShareholders() },
    ask: async (funcid, params = {}) => toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true })),
  });
  // Not waited for, so a form may have no rows yet when it is first used.
  void issues.begin();
  const subscribed = new Subscribed({
    ...{ instructions: () => cache.getInstr().values(), today },
    unknown: () => cache.untold.doubtfulSides(),
  });
  let ticked: readonly number[] = ACCOUNTS;
  const accounts = {
    get accounts() {
      // Read through a getter, so both forms see the accounts of the latest press. An account that
      // the cache doesn't hold drops out.
      return ticked.flatMap((id) => cache.asset(id) ?? []).map((asset) => ({ asset }));
    },
  };
  const forms = (['ipo', 'ipo_bond'] as const).map(
    (kind) => new IssueDesk(kind, { issues, subscribed, accounts, rules: rules.ipo }),
  );
  const cancels: CancelHost = {
    ...{ clock, rules: rules.ipo, underWay: new Set(), asked: new AskedCancels(clock, () => 0) },
    record: (kid) => cache.getInstr(textOf(kid)),
    ...{ isResting: () => false, isSilent: () => true, checkNextPersons: async () => true, sending() {} },
    // Passes on only the keys of what has changed; the rows themselves are looked up through
    // record.
    onRecords: (listener) =>
      cache.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) => listener(changed.keys())),
    confirm: async () => undefined,
  };
  return {
    ...{ desk, cache, reader, say, issues },
    get isOver() {
      return isOver;
    },
    /** The button. Gives what became of each row. */
    async subscribe(
      form: IssueDesk,
      codes: readonly string[],
      some: readonly number[],
    ): Promise<readonly RowOutcome[]> {
      // Not waited for either: the press may work with the rows from before the renewal, as a
      // user's would.
      void issues.renew();
      // Must come before the form is used, because the form gets its accounts from this variable.
      ticked = some;
      form.tick((form.rows ?? []).flatMap(({ kid, stkcode }) => (codes.includes(textOf(stkcode)) ? textOf(kid) : [])));
      for (const { kid, stkcode } of form.ipoInstrInput) if (stkcode === '889991') form.changeQty(kid, '200');
      // A form with a tip, or with nothing to send, ends the press with no outcomes, and so adds
      // nothing to what is wanted.
      if (form.tip || !form.ipoInstrInput.length) {
        say(form.tip || 'no such issue');
        return [];
      }
      const { rows } = form.plan();
      const way = subscribing(subscribed, clock);
      // One doubtful row is enough to turn hasRemind off for the whole press. The entry is copied
      // for it, so the shared config stays as it is.
      const isDoubtful = rows.some((row) => row['isDoubtful']);
      return orderConfirm(
        {
          entry: isDoubtful ? { ...config.pageConf.ipoAddOrder, hasRemind: false } : config.pageConf.ipoAddOrder,
          checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
          ...{ trace() {}, sent() {}, ...way },
          send: (request) => rules.ipo.instrOrderMulti(request),
          doubtAbout: (about) => doubtOfOrders(cache.untold, about),
          async confirm({ rows: shown, doubt, confirmed }) {
            await think(world, reader);
            // The page may be closed while he thinks; nothing is confirmed then.
            if (isOver) return undefined;
            // he sees which are meant
            const chosen = shown.filter((row) => !row['isHasError'] && !row['isDoubtful']);
            say(`${shown.length} rows, ${chosen.length} of them meant ${doubt()}`);
            // Rows with an error and doubtful ones are left out. With 6 shown, 1 wrong and 2
            // doubtful, 3 are confirmed; if none is left, he declines.
            return chosen.length ? confirmed(chosen, '') : undefined;
          },
        },
        { datas: rows },
      );
    },
    takeBack: (rows: readonly TradeRow[]) => cancelInstructions(cancels, rows),
    forms,
    close(isSudden: boolean) {
      // Set before the desk closes, so that whatever the closing sets off is no longer told to the
      // user.
      isOver = true;
      desk.close(isSudden);
    },
  };
}

simulate('new issues', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { exchange } = firm.practice;
  const faults: string[] = [];
  if (chance(50)) {
    const [standard] = firm.practice.workflows.of(ACCOUNTS[0]!);
    firm.practice.changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [APPROVER.uid]] });
    tell('an approver is asked');
  }
  // In 30% of the runs a second user works on the same accounts, with a store of his own.
  const users: User[] = ['100001', '100014'].slice(0, chance(30) ? 2 : 1).map((name) => ({
    ...{ name, store: userStore(world) },
  }));
  const pages = new Map<User, Page>();
  for (const user of users) pages.set(user, await openPage(world, user));
  // Pairs that must be there once at the end. An outcome other than 'kept' adds one, and only a
  // refusal for want of 可用额度 takes it out.
  const wanted = new Set<string>();
  const instrsOf = (key: string) =>
    [...exchange.instrs.values()].filter((instr) => instr.bsflag === bsFlagConst.XGSG && keyOf(instr) === key);
  // Narrower than instrsOf, which also finds instructions that are no longer wanted. A row told as
  // done needs only the wider test, as it may have been refused or taken back since.
  const isThere = (key: string) => instrsOf(key).some(isWanted);

  const press = async (user: User, form = pick(pages.get(user)!.forms), isAll = chance(60)) => {
    const page = pages.get(user)!;
    const all = (form.rows ?? []).map(({ stkcode }) => textOf(stkcode));
    const codes = isAll ? all : all.filter(() => chance(60));
    const some = isAll ? ACCOUNTS : ACCOUNTS.filter(() => chance(60));
    const outcomes = await page.subscribe(form, codes, some);
    if (page.isOver) return;
    const hear = ({ row, state, reason }: RowOutcome, isLast: boolean) => {
      const key = keyOf(row);
      // more than its shares allow
      if (/可用额度/.test(reason)) wanted.delete(key);
      if (state === 'done' && !instrsOf(key).length) faults.push(`${key} was told as done, and isn't there`);
      // a colleague may have been faster
      if (state === 'refused' && isThere(key) && users.length === 1)
        faults.push(`${key} is there, and was told as refused: ${reason}`);
      if (isLast && state !== 'kept') page.say(`${key} in the end ${state} ${reason}`);
    };
    const states = outcomes.map(({ state, reason }) => `${state} ${reason}`);
    for (const one of new Set(states)) page.say(`${states.filter((state) => state === one).length} ${one}`);
    for (const outcome of outcomes) {
      // Added before hear is called, because hear takes it out again when the quota is used up. In
      // the other order the pair would stay wanted though it can't be had.
      if (outcome.state !== 'kept') wanted.add(keyOf(outcome.row));
      hear(outcome, false);
      // A doubtful outcome may be settled later. The same object coming back means that nothing
      // has changed, and a page closed meanwhile hears nothing.
      void inTheEnd(outcome).then((last) => last !== outcome && !page.isOver && hear(last, true));
    }
  };
  // What is taken back stays among the wanted pairs, so the presses at the end have to subscribe
  // to it again.
  const takeBack = async (user: User) => {
    const page = pages.get(user)!;
    const open = [...page.cache.getInstr().values()].filter(
      (row) =>
        textOf(row['bsflag']) === bsFlagConst.XGSG &&
        ACCOUNTS.includes(Number(row['projectid'])) &&
        page.desk.rules.ipo.calcCancelData({ datas: [row] }).filterData.length,
    );
    if (!open.length) return;
    const chosen = [pick(open)];
    tell(`${user.name} takes back ${chosen.map(keyOf)}`);
    const outcomes = await page.takeBack(chosen);
    for (const { row, state, reason } of outcomes ?? []) page.say(`take back ${keyOf(row)} ${state} ${reason}`);
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: 100001, accounts: ACCOUNTS });
    // The approver decides straight at the exchange, also while presses are under way.
    for (const instr of exchange.instrs.values()) {
      if (instr.bsflag !== bsFlagConst.XGSG || !awaits(instr, APPROVER) || !chance(15)) continue;
      if (chance(50)) exchange.order(instr, instr.instrqty, 0, APPROVER);
      else exchange.refuse(instr, '', APPROVER);
    }
    const user = pick(users);
    const page = pages.get(user)!;
    // Of the ten values, 0 and 1 reopen the page, 2 to 8 press and 9 takes back. While a question
    // is open on the page, nothing but reopening is done.
    const what = between(0, 9);
    if (what < 2) {
      page.close(world.isSudden(user.name));
      pages.set(user, await openPage(world, user));
    } else if (!page.reader.isAsked) {
      if (what < 9) void press(user);
      else void takeBack(user);
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  // Two forms in three rounds make six full presses, 30 seconds apart. Doubtful rows are left out
  // of a press, so a pair may need a later round to get through.
  for (let time = 0; time < 3; time++) {
    const page = pages.get(users[0]!)!;
    callOffLost(world, page.desk);
    for (const form of page.forms) {
      void press(users[0]!, form, true);
      await pass(30_000);
    }
  }
  // Checked only now, since until the last round a pair may rightly be missing: lost, refused or
  // taken back.
  for (const key of wanted) {
    const { length } = instrsOf(key).filter(isWanted);
    if (length > 1) faults.push(`${key} is there ${length} times`);
    if (!length) faults.push(`${key} isn't there`);
  }
  for (const [user, page] of pages) {
    faults.push(...staleRecords(world, page.desk, Number(user.name), ACCOUNTS));
    page.close(false);
  }
  return faults;
});
