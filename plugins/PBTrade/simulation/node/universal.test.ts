/*
 * Runs the store behind the firm's described forms, without a browser, for many accounts in one
 * submission. order fills the form and presses without waiting, send passes the rows through the
 * confirmation, and the outcomes are kept by account and quantity. Pages are closed and opened
 * again on the same store while calls fail, so later pages must learn from the records what has
 * gone out. When the failures are over the user sends what is missing, and in the end each wished
 * account must have exactly one instruction.
 */
import { bsFlagConst, PB_LBM, type RowOutcome, textOf, toDisposable } from '@ob/trade';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { doubtOfOrders, orderConfirm } from '../../confirm-popups/common/send-order';
import { UniversalConfigs } from '../../universal/common/universal-configs';
import { universalSending } from '../../universal/common/universal-requests';
import { UniversalTradeStore } from '../../universal/common/universal-trade-store';
import { callOffLost, hear, openDesk, staleRecords, think, userStore } from './desk.testing';
import { simulate, type World } from './world.testing';

// Businesses whose forms the firm describes, for many accounts in one go. Whoever presses again means the accounts that are still ticked:
// each has said once what its user wants.

const { YSYY } = bsFlagConst;
const calls = [
  PB_LBM.INSTR_ORDER_MULTI,
  PB_LBM.INSTR_ORDER_MULTI,
  PB_LBM.INSTR_ORDER_MULTI,
  PB_LBM.QUERY_UNIVERSAL_CONFIG,
];
const ACCOUNTS = [1001, 1003, 1009, 1010, 1013, 1015];
const STOCK = { market: '1', stkcode: '600000', name: '海天股份' };
/**
 * Settings that remember nothing: reading gives undefined and saving has no effect, so no run
 * depends on another.
 */
const config = createConfig({ getVal: () => undefined, save() {} });

type Page = Awaited<ReturnType<typeof openPage>>;

async function openPage(world: World, store: ReturnType<typeof userStore>) {
  const { clock } = world;
  const desk = await openDesk(world, store);
  const { cache, requests, rules, say } = desk;
  // Shared with think and with the main loop, which doesn't press while a question is open.
  // isCertain is turned on near the end and changes what he confirms.
  const reader = { isAsked: false, isCertain: false };
  // The form reads this set through a getter and unticks accounts in it, so a second press means
  // those that are left.
  const ticked = new Set<number>();
  /** What he has read of each account, by the quantity that he wanted. */
  const outcomes = new Map<string, RowOutcome[]>();
  const form = new UniversalTradeStore({
    ...{ clock, configs: new UniversalConfigs((kind) => requests.queryUniversalConfig(kind)) },
    accounts: {
      get accounts() {
        // An account that the cache doesn't know yet is left out instead of passing an undefined
        // asset on.
        return [...ticked].flatMap((id) => cache.asset(id) ?? []).map((asset) => ({ asset }));
      },
      untick(keys) {
        for (const key of keys) ticked.delete(Number(key));
      },
    },
    offered: () => YSYY,
    search: () => [],
    optionMarkets: () => ['0', '1'].map((value) => ({ value, label: value })),
    security: (market, stkcode) => cache.stock(market, stkcode),
    watchQuote: () => toDisposable(() => {}),
    async send({ rows, faultNow }) {
      // The rows that really go out are chosen in confirm below, so fewer may be told of than the
      // form handed over.
      const told = await orderConfirm(
        {
          ...{ entry: config.pageConf.universalCommon, trace() {}, sent() {} },
          ...{ ...universalSending(rules.universal), faultNow },
          checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
          doubtAbout: (some) => doubtOfOrders(cache.untold, some),
          async confirm({ rows: shown, doubt, confirmed }) {
            await think(world, reader);
            // The page may have been closed while he was reading, and then nothing may be sent
            // from it.
            if (desk.isClosed()) return undefined;
            // he sees in his list which are meant, and once nothing is under way any more, what isn't there
            const chosen = shown.filter((row) => reader.isCertain || !cache.untold.doubtfulIn([row]).length);
            say(`${shown.length} rows, ${chosen.length} of them meant ${doubt()}`);
            // If every row is in doubt he confirms none, and undefined ends it without a call.
            return chosen.length ? confirmed(chosen, '') : undefined;
          },
        },
        { datas: rows },
      );
      for (const outcome of told) {
        // Account and quantity make the key, such as 1001:200. Quantities differ between wishes,
        // so outcomes of two wishes don't mix.
        const key = `${outcome.row['projectid']}:${outcome.row['qty']}`;
        const own = outcomes.get(key) ?? [];
        // The list is stored before hear gets it, so what is added there stays with the key for
        // judge.
        outcomes.set(key, own);
        hear(own, outcome, (text) => say(`${key} ${text}`));
      }
      // The form needs the outcomes as well, to finish its submission.
      return told;
    },
  });
  const watching = form.watch();
  return {
    ...{ desk, cache, reader, say, form, ticked, outcomes },
    // Watching ends before the desk closes, so the form doesn't react to a desk that is going
    // away.
    close(isSudden = false) {
      watching.dispose();
      desk.close(isSudden);
    },
  };
}

simulate('universal', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { exchange } = firm.practice;
  for (const id of ACCOUNTS) exchange.accounts.get(id)!.hold(exchange.security(STOCK), 100_000);
  const store = userStore(world);
  const faults: string[] = [];
  // Replaced whenever he opens the page again. The helpers below read it at the moment of the call
  // and so follow the new one.
  let page: Page = await openPage(world, store);
  /** Each wish is known by its quantity. */
  const wishes: { qty: number; accounts: readonly number[] }[] = [];
  // Looks at the exchange itself, which is the truth here; isShown asks what the page knows, and
  // that may lag behind.
  const instrsOf = (projectid: number, qty: number) =>
    [...exchange.instrs.values()].filter(
      (instr) => instr.bsflag === YSYY && instr.projectid === projectid && instr.instrqty === qty,
    );
  const isShown = (projectid: number, qty: number) =>
    [...page.cache.getInstr().values()].some(
      (row) =>
        textOf(row['bsflag']) === YSYY && Number(row['projectid']) === projectid && Number(row['instrqty']) === qty,
    );
  // The outcomes belong to the page, so this has to run before the page is replaced or they are
  // lost unchecked.
  const judge = () => {
    for (const [key, outcomes] of page.outcomes) {
      const [projectid, qty] = key.split(':').map(Number) as [number, number];
      const { length } = instrsOf(projectid, qty);
      const isDone = outcomes.some(({ state }) => state === 'done');
      if (isDone && !length) faults.push(`${key} was told as done, and isn't there`);
      // The last outcome decides, and only if none was done: a refusal followed by an unknown
      // result is no contradiction to an instruction that is there.
      if (length && !isDone && outcomes.at(-1)?.state === 'refused')
        faults.push(`${key} is there, and was told as refused: ${outcomes.at(-1)!.reason}`);
    }
  };
  const fill = (qty: number, accounts: readonly number[]) => {
    const { form } = page.form;
    // Old ticks go first, or accounts of the wish before would be ordered with this quantity.
    page.ticked.clear();
    for (const id of accounts) page.ticked.add(id);
    form.set({ stock: STOCK });
    form.set({ bsflag: YSYY });
    // the firm may not have described it yet
    if (page.form.config) form.set({ price: '12.5', instrqty: String(qty) });
  };
  const press = async () => {
    // Remembered because the page may be another one when submit returns, and the message belongs
    // to the one that was pressed.
    const own = page;
    const { form } = own.form;
    // it may take a while to be described
    const isDone = await form.submit();
    own.say(`${isDone ? 'sent' : form.errorMsg}, ${own.ticked.size} are ticked`);
  };
  /** Another wish, or the rest of the last one: whoever has lost his ticks looks at his list. */
  const order = (isNew = true) => {
    const { form } = page.form;
    // A submission is still under way, and changing the form now would mix two wishes.
    if (form.isSubmitting) return;
    const last = wishes.at(-1);
    // The form still holds the last wish and some accounts are ticked, so he presses again without
    // touching it.
    const isOpen = last && textOf(form.values['instrqty']) === String(last.qty) && page.ticked.size > 0;
    if (!isOpen) {
      const missing = wishes.find(({ qty, accounts }) => accounts.some((id) => !isShown(id, qty)));
      // An absence from the list proves something only when the records are complete and no order
      // is left without an answer. Before that, filling in the missing ones could order them
      // twice.
      const isKnown = page.cache.recordsState === 'complete' && !page.cache.untold.rows.length;
      if (missing && isKnown)
        fill(
          missing.qty,
          missing.accounts.filter((id) => !isShown(id, missing.qty)),
        );
      else if (!isNew) return;
      else {
        // The first wish is for 100, the second for 200 and so on, which keeps quantities unique.
        // About a fifth of the accounts are left out.
        const wish = { qty: 100 * (wishes.length + 1), accounts: ACCOUNTS.filter(() => chance(80)) };
        wishes.push(wish);
        fill(wish.qty, wish.accounts);
      }
    }
    tell(`presses for ${form.values['instrqty']} of ${[...page.ticked]}`);
    // Not awaited, so that time goes on and the page can be closed in the middle of a submission.
    void press();
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: 100001, accounts: ACCOUNTS });
    if (chance(20)) {
      judge();
      // The store outlives the page, whether it closes in order or suddenly, and the next page
      // starts from what is kept there.
      page.close(world.isSudden());
      page = await openPage(world, store);
    } else if (!page.reader.isAsked) order();
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  judge();
  // Set after the recovery, when an order that isn't in the list won't turn up any more, so he now
  // confirms doubtful rows too.
  page.reader.isCertain = true;
  // Two rounds for each wish, 30 seconds apart, give every one a chance to be filled in and sent
  // again.
  for (let left = 2 * wishes.length; left > 0; left--) {
    callOffLost(world, page.desk);
    // With false no new wish is made; only the last one or what is missing from the list is sent.
    order(false);
    await pass(30_000);
  }
  for (const { qty, accounts } of wishes)
    for (const id of accounts) {
      const { length } = instrsOf(id, qty);
      // Both directions are faults: 0 means that the order was lost, 2 that it was sent twice.
      if (length !== 1) faults.push(`${qty} of ${id} is there ${length} times`);
    }
  faults.push(...staleRecords(world, page.desk, 100001, ACCOUNTS));
  page.close();
  return faults;
});
