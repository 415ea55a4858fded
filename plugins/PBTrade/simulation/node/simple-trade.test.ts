/*
 * Tries the logic of the simple order form without a page, for a user whose Enter comes twice, and
 * checks that each wish reaches the exchange exactly once. openPage builds a host around a
 * simulated desk and notes what leaves and what is answered, in collections that outlive the page.
 * A wish is known by its quantity, and press repeats it until it is heard as done or listed. The
 * random steps don't wait for it, so a page can close in the middle. After recovery the reader
 * agrees to doubts, what is missing is sent, and the counts are compared.
 */
import { type CachedQuote, Emitter, PB_LBM, type RowOutcome, sleep, type TradeRow, toDisposable } from '@ob/trade';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { doubtOfOrders, orderConfirm } from '../../confirm-popups/common/send-order';
import { type SimpleHost, SimpleOrder, simpleRequest } from '../../simple-trade/common/simple-order';
import { callOffLost, faultsOfTold, hear, openDesk, staleRecords, think, userStore } from './desk.testing';
import { simulate, type World } from './world.testing';

// Plain orders of somebody who wants no question, and whose Enter bounces: each goes out once.

const USER = 100001;
const ACCOUNT = 1001;
const calls = [PB_LBM.INSTR_ORDER_MULTI];
const CODE = '600010';

type Page = Awaited<ReturnType<typeof openPage>>;

async function openPage(
  world: World,
  store: ReturnType<typeof userStore>,
  { heard, sent }: { heard: Map<number, RowOutcome[]>; sent: number[] },
) {
  const { clock, firm } = world;
  const desk = await openDesk(world, store);
  const { cache, rules, say, isClosed } = desk;
  const reader = { isAsked: false, isCertain: false };
  const { simpleDoOrder } = createConfig({ getVal: () => ({ noLongerRemind: true }), save() {} }).pageConf;
  const chosen = new Emitter<void>();
  const host = {
    ...{ clock, cache, rules, search: () => [], settings: { get() {}, set() {} } },
    ...{ rulesOf: () => rules.instr.common, isMarginBuy: () => false },
    accounts: {
      // Looked up anew at each reading, so the account appears once the cache has its asset and
      // the list is empty before.
      get accounts() {
        const asset = cache.asset(ACCOUNT);
        return asset ? [{ asset }] : [];
      },
      ...{ onChange: chosen.event, untick() {} },
    },
    watchQuote({ market, stkcode }, onQuote) {
      // Calls back at once and just this one time, so the form has a quote without waiting. With a
      // close of 10.00 the limits are 11.00 and 9.00, and the price of 92% that press enters lies
      // between them.
      const closeprice = Number(firm.securities.get(`${market}:${stkcode}`)!['closeprice']);
      const limits = { maxrisevalue: closeprice * 1.1, maxdownvalue: closeprice * 0.9 };
      onQuote({ market, stkcode, closeprice, lastprice: closeprice, ...limits } as CachedQuote);
      return toDisposable(() => {});
    },
    async send(request, about) {
      const outcomes = await orderConfirm(
        {
          ...{ entry: { ...simpleDoOrder, hasRemind: true }, requestOf: simpleRequest, trace() {}, sent() {} },
          checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
          send(one) {
            // Noted before the request leaves, so one that is lost on the way counts as sent too.
            // The final check needs that to judge what he was told.
            for (const { qty } of one.datas ?? []) sent.push(Number(qty));
            return rules.instr.common.instrOrderMulti(one);
          },
          doubtAbout: (rows) => doubtOfOrders(cache.untold, rows),
          async confirm({ rows, doubt, confirmed }) {
            await think(world, reader);
            say(`${doubt()} ${reader.isCertain}`);
            // An unsure reader lets nothing in doubt go out, and neither does a closed page. That
            // changes only after the recovery.
            return isClosed() || !reader.isCertain ? undefined : confirmed(rows, '');
          },
        },
        request,
        about,
      );
      // Nobody reads the answers of a closed page, so they don't count as heard, and the wish
      // stays open until the list shows it.
      for (const outcome of isClosed() ? [] : outcomes) {
        const qty = Number(outcome.row['qty']);
        heard.set(qty, heard.get(qty) ?? []);
        hear(heard.get(qty)!, outcome, (text) => say(`${qty} ${text}`));
      }
      return outcomes;
    },
  } satisfies Partial<SimpleHost> as unknown as SimpleHost;
  const order = new SimpleOrder(false, host);
  const watching = order.watch();
  return {
    ...{ desk, order, reader, say, choose: () => chosen.fire() },
    // The order lets go before the desk it works on is closed.
    close(isSudden = false) {
      watching.dispose();
      order.dispose();
      desk.close(isSudden);
    },
  };
}

simulate('simple trade', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const store = userStore(world);
  /** By their quantities: what he has heard, and what has left his pages. */
  const heard = new Map<number, RowOutcome[]>();
  const sent: number[] = [];
  const faults: string[] = [];
  let page: Page = await openPage(world, store, { heard, sent });
  const close = Number(firm.securities.get(`1:${CODE}`)!['closeprice']);
  /** By their quantities. */
  const wishes: number[] = [];
  // Counts the exchange's own instructions, whatever the page shows or the user believes.
  const there = (qty: number) =>
    [...firm.practice.exchange.instrs.values()].filter(
      ({ projectid, stkcode, instrqty }) => projectid === ACCOUNT && stkcode === CODE && instrqty === qty,
    );
  // From the user's view: neither heard as done nor in the list of the present page. An order that
  // arrived unseen is therefore wished again, and the form has to keep it from going out twice.
  const isMissing = (qty: number) => {
    const isListed = ({ stkcode, instrqty }: TradeRow) => stkcode === CODE && Number(instrqty) === qty;
    const isDone = heard.get(qty)?.some(({ state }) => state === 'done');
    return !isDone && ![...page.desk.cache.getInstr().values()].some(isListed);
  };
  const press = async (qty: number) => {
    // Closing replaces the shared page during the waits below, so this press stays with the one it
    // began on.
    const own = page;
    const { order } = own;
    const { form } = order;
    // Leaves a form alone that is still sending, and a reader who has a question before him. The
    // bouncing Enter below goes round this on purpose.
    if (form.isSubmitting || page.reader.isAsked) return;
    own.choose();
    const stock = page.desk.cache.stock('1', CODE)!;
    if (order.stock?.stkcode !== CODE) form.set({ stock } as never);
    // 92% of the close, cut to whole cents: 5.43 gives 499.56, then 499, then 4.99.
    form.set({ price: String(Math.floor(close * 92) / 100), num: String(qty) });
    tell(`Enter for ${qty}`);
    // behind a sleep of the machine it is no key that bounces
    const slept = () => clock.passed() - clock.counted();
    // The gap between time passed and time counted grows while the machine sleeps. If it is the
    // same later, there was no sleep in between.
    const before = slept();
    // Not awaited yet, so that the second Enter can meet the first still on its way, 5 to 400 ms
    // later.
    const sending = form.submit();
    if (chance(60)) {
      await sleep(clock, between(5, 400));
      if (slept() === before) void form.submit();
    }
    await sending;
    // one that comes when the first has just been answered
    if (chance(30) && slept() === before) void form.submit();
    own.say(form.errorMsg || 'no fault');
    // This message claims that the same order was just placed, so the exchange must have it.
    // Otherwise he would give up an order that never arrived.
    if (form.errorMsg.startsWith('与刚下达的委托相同') && !there(qty).length)
      faults.push(`${qty} was told as placed, and isn't there`);
  };
  for (let step = between(8, 30); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: USER, accounts: [ACCOUNT] });
    if (chance(15)) {
      page.close(world.isSudden());
      page = await openPage(world, store, { heard, sent });
    } else {
      // What is missing comes before new wishes. After two wishes the next is 300, and as
      // quantities begin at 100, none is taken for undefined.
      const missing = wishes.find(isMissing);
      const qty = missing ?? 100 * (wishes.length + 1);
      if (!missing) wishes.push(qty);
      // Left to run on its own, so that the next step can close the page in the midst of sending.
      void press(qty);
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  page.reader.isCertain = true;
  // Sends at most one missing wish per round, so there is a round for each and two to spare for
  // those that fail once more.
  for (let left = wishes.length + 2; left > 0; left--) {
    callOffLost(world, page.desk);
    const missing = wishes.find(isMissing);
    if (missing) void press(missing);
    await pass(30_000);
  }
  for (const qty of wishes) {
    const { length } = there(qty);
    // None means that it was lost, two that an Enter was counted twice.
    if (length !== 1) faults.push(`${qty} is there ${length} times`);
    // How often it left a page, over all pages of the run. It is set against what is there and
    // what he heard, as an answer can be wrong even where the count is right.
    const times = sent.filter((one) => one === qty).length;
    faults.push(...faultsOfTold(`${qty}`, { sent: times, there: length }, heard.get(qty) ?? []));
  }
  faults.push(...staleRecords(world, page.desk, USER, [ACCOUNT]));
  page.close();
  return faults;
});
