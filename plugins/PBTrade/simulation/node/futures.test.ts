/*
 * Runs the futures code against a simulated firm without drawing a page, and returns as texts what
 * went wrong. Each opened page joins a desk, an order form and the dealing with holdings; random
 * steps type wishes, close the lots of one account, move those of the other, or replace the page.
 * The lists sent and left outlive the pages: left gets a row's key when it goes out, sent what was
 * heard of it. Several rounds then finish what is undone, and the last checks compare lists and
 * wishes with the exchange's own instructions and holdings.
 */
import {
  bsFlagConst,
  type CachedQuote,
  Emitter,
  futures_sub_type_val,
  getStkid,
  isFtMarket,
  marketFt,
  numberOf,
  PB_LBM,
  PriceMode,
  type RowOutcome,
  sleep,
  type TradeRow,
  textOf,
  toDisposable,
  type Watched,
} from '@ob/trade';
import { Securities } from '../../../../practice/common/securities';
import { Confirmation } from '../../confirm-popups/common/confirmation';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { RowQuotes } from '../../confirm-popups/common/price-terms';
import { doubtOfOrders, orderConfirm } from '../../confirm-popups/common/send-order';
import { closeRows, reckonClosing } from '../../futures/common/futures-close';
import { futuresForm } from '../../futures/common/futures-form';
import { contractsLike, openRows, reckonOpening } from '../../futures/common/futures-open';
import { futuresRequest } from '../../futures/common/futures-orders';
import { type DealOrders, HoldingOrders } from '../../futures/common/holding-orders';
import type { OrderAbout } from '../../order-entry/common/contracts';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { orderRows, type RowOrderHost, type RowOrders } from '../../workflow/common/order-rows';
import { callOffLost, type Desk, hear, openDesk, rowOrdersOf, staleRecords, think, userStore } from './desk.testing';
import { simulate, type World } from './world.testing';

// Futures: lots are opened and closed by the form, what is held is closed from its list, and moved to a later contract before the old one
// ends. Their user presses again when nothing seems to come of it, and has each order once; what he wanted to be rid of is gone.

const USER = 100001;
const accounts = [1004, 1016];
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
const { MRKC, MCKC, MRPC, MCPC } = bsFlagConst;
const { TODAY, YESTER } = futures_sub_type_val;
/** What it held in the morning is closed, and of the other one it is moved. */
const [CLOSED, ROLLED] = [1004, 1016];
const LATER = 'IF2704';

/** One order of which he has heard something. */
interface Sent {
  readonly key: string;
  readonly outcomes: RowOutcome[];
}
/**
 * Serves requested rows, which carry qty, as well as recorded instructions with instrqty, so that
 * both give one key. Market and td_close aren't in it: closing 5 of today's lots and 5 earlier
 * ones of one contract gives the same key twice.
 */
const keyOf = (row: TradeRow) =>
  [row['projectid'], row['stkcode'], row['bsflag'], numberOf(row['qty'] ?? row['instrqty'])].map(textOf).join(' ');

const contractsOf = ({ practice }: World['firm']) =>
  new Securities(practice.day.now())
    .of(({ stktype }) => stktype === 'f')
    .map(({ market, code, name, contract }) => ({
      ...{ market, stkcode: code, name, expiredate: contract!.expires, productid: code.replace(/\d+/, '') },
    }));

type Page = Awaited<ReturnType<typeof openPage>>;

/**
 * The store, sent and left come from outside, so a page opened after another goes on with what the
 * earlier one wrote there.
 */
async function openPage(
  world: World,
  store: ReturnType<typeof userStore>,
  { sent, left }: { sent: Sent[]; left: string[] },
  isSilent: boolean,
) {
  const { clock, firm, tell, chance, between } = world;
  const { securities, prices } = firm.practice;
  const desk: Desk = await openDesk(world, store);
  const { cache, rules } = desk;
  void desk.records?.accounts.setUp(accounts.map((id) => cache.asset(id)!));
  const reader = { isAsked: false };
  // Set by close. From then on no new outcomes are noted and questions go without consent, though
  // calls already under way may still end.
  let isOver = false;
  const noteOf = (caption: string, outcomes: readonly RowOutcome[]) => {
    for (const outcome of isOver ? [] : outcomes) {
      // Each outcome gets an entry of its own even if the key is known, because the checks at the
      // end count entries. They read the last state of each, so hear has to leave at least one.
      const one: Sent = { key: keyOf(outcome.row), outcomes: [] };
      sent.push(one);
      hear(one.outcomes, outcome, (text) => tell(`${caption} ${one.key}: ${text}`));
    }
  };
  const send = (request: InstrOrderRequest) => {
    // Noted before the call, so a request whose answer gets lost counts as well.
    left.push(...(request.datas ?? []).map((row) => keyOf(row as never)));
    return rules.futures.instrOrderMulti(request);
  };
  /** Quotes come late, and stop. */
  const follow = (
    { market, stkcode }: Watched,
    onQuote: (quote: CachedQuote) => void,
    onFault: (text: string) => void,
  ) => {
    const security = securities.get(market, stkcode)!;
    const tellQuote = () => {
      if (chance(15)) return onFault('行情中断');
      const { last, bid, ask, highest, lowest } = prices.quote(security);
      const limits = { maxrisevalue: highest, maxdownvalue: lowest, closeprice: security.close };
      // The cache is written first because the quote handed on is read back from it.
      cache.updateStock(market, stkcode, { lastprice: last, buyprice1: bid, saleprice1: ask, ...limits });
      onQuote(cache.quote(market, stkcode) as CachedQuote);
    };
    // The first quote comes within 2500 ms, before the regular one at 3000. Both timers must be
    // disposed of, since a watcher may leave before the first has rung.
    const first = clock.after(between(20, 2500), tellQuote);
    const further = clock.every(3000, tellQuote);
    return toDisposable(() => {
      first.dispose();
      further.dispose();
    });
  };
  // who wants another contract has to be asked
  const isUnasked = (popupKey: unknown) => isSilent && popupKey !== 'futureHoldOpen';
  const config = createConfig({ getVal: (popupKey) => ({ noLongerRemind: isUnasked(popupKey) }), save() {} });
  const contractOf = (market: string, stkcode: string) => {
    const security = isFtMarket(market) && securities.get(market, stkcode);
    if (!security) return cache.stock(market, stkcode);
    const { name, tick, multiplier } = security;
    return {
      ...{ market, stkcode, name, stktype: 'f', buyunit: 1, minbuyqty: 1, priceunit: tick, convertunit: multiplier },
      precision: 2,
    };
  };
  // Replaces stock alone. Other members are read with the cache itself as receiver, so its getters
  // don't run on the proxy.
  const known = new Proxy(cache, {
    get: (own, name) => (name === 'stock' ? contractOf : Reflect.get(own, name, own)),
  });
  let funds: { asset: TradeRow }[] = [];
  const fundsChange = new Emitter<void>();
  const form = new OrderModel(futuresForm, {
    ...{ clock, cache: known, rules, search: () => [], settings: { get() {}, set() {} }, watchQuote: follow },
    accounts: {
      get accounts() {
        return funds;
      },
      ...{ onChange: fundsChange.event, untick() {} },
    },
    async send(request: InstrOrderRequest, about: OrderAbout) {
      const outcomes = await orderConfirm(
        {
          ...{ entry: config.pageConf.FuturesDoOrder, requestOf: futuresRequest, trace() {}, sent() {} },
          checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
          send,
          doubtAbout: (rows) => doubtOfOrders(cache.untold, rows),
          async confirm({ rows, doubt, confirmed }) {
            // The doubt is worked out after the thinking, since cache.untold may have changed
            // meanwhile. Undefined means that he doesn't agree.
            await think(world, reader);
            if (doubt()) tell(doubt());
            return isOver || doubt() ? undefined : confirmed(rows, '');
          },
        },
        request,
        about,
      );
      noteOf('form', outcomes);
      return outcomes;
    },
  } as unknown as OrderHost);
  const watching = form.watch();

  const host: RowOrderHost<RowOrders & DealOrders & { contract?: string }> = {
    ...rowOrdersOf(world, desk),
    async ask({ rows, terms, reckon, caption }, { doubt, confirmed }) {
      const confirmation = new Confirmation(rows, { clock, cache: cache as never, terms, reckon, doubt });
      await think(world, reader);
      // He looks again after thinking and before the doubt is read, as what it rests on may have
      // changed.
      confirmation.lookAgain();
      if (confirmation.doubt) tell(`${caption}: ${confirmation.doubt}`);
      if (isOver || confirmation.doubt) return undefined;
      // This turns adding lots into moving them. It has to come before refusal and chosen are
      // read, so that they reflect the changed contract.
      if (caption === '加仓') for (const line of confirmation.lines) confirmation.edit(line, 'contract', LATER);
      const { refusal } = confirmation;
      const agreed = confirmation.chosen.map(({ row }) => row);
      tell(`${caption}: agrees to ${agreed.map(keyOf)} ${refusal}`);
      return refusal ? undefined : confirmed(agreed, '');
    },
  };
  const { order } = new HoldingOrders({
    ...{ clock, hint: host.hint, notice: (caption, text) => tell(`${caption}: ${text}`) },
    quotesOf: (rows) => new RowQuotes(cache, follow, rows, clock),
    async order(orders) {
      const outcomes = await orderRows(host, { ...orders, send });
      noteOf(orders.caption, outcomes);
      return [];
    },
  });
  const listed = contractsOf(firm);

  return {
    ...{ desk, form, reader },
    choose(ids: readonly number[]) {
      funds = ids.map((id) => ({ asset: cache.asset(id)! })).filter(({ asset }) => asset);
      fundsChange.fire();
    },
    stockOf: contractOf,
    sell: (held: readonly TradeRow[]) =>
      order({
        ...{ config: config.pageConf.futureHoldSale, caption: '平仓', none: '未选中可平仓的持仓' },
        ...{ held, contracts: held, rows: () => closeRows(cache, held), reckon: reckonClosing },
      }),
    add: (held: readonly TradeRow[]) =>
      order({
        ...{ config: config.pageConf.futureHoldOpen, caption: '加仓', none: '未选中可加仓的持仓', held },
        contracts: held.flatMap((row) => contractsLike(listed, row as never)) as never,
        rows: () => openRows(cache, rules.futures, listed, held),
        reckon: (row) => reckonOpening(cache, rules.futures, row),
      }),
    close(wasSudden = false) {
      // Comes before the rest, so that nothing ended by the closing is noted or agreed to.
      isOver = true;
      watching.dispose();
      desk.close(wasSudden);
    },
  };
}

/** Lots that he wants once, by the form. */
interface Wish {
  readonly key: string;
  readonly projectid: number;
  readonly market: string;
  readonly stkcode: string;
  readonly opType: string;
  readonly qty: number;
}

simulate('futures', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { exchange, securities } = firm.practice;
  const store = userStore(world);
  const sent: Sent[] = [];
  /** Whatever has left his pages, also those that could hear no more of it. */
  const left: string[] = [];
  const faults: string[] = [];
  const isSilent = chance(50);
  /** Of Shanghai, some from today besides those of before. */
  const held = [...exchange.accounts.get(ROLLED)!.holdings.values()];
  const steel = held.find(({ market }) => market === marketFt.SHFE)!;
  const price = securities.get(steel.market, steel.stkcode)!.close * 1.05;
  const today = { ...{ projectid: CLOSED, market: steel.market, stkcode: steel.stkcode, bsflag: MRKC }, qty: 3 };
  exchange.place(
    [{ ...today, price: Math.round(price), pricemode: PriceMode.LIMIT_PRICE, amount: 0, more: {} } as never],
    { uid: 100_010, name: '' },
  );
  let page: Page = await openPage(world, store, { sent, left }, isSilent);
  await pass(5000);

  // Reads page at the time of the call, so after a change of pages it sees the new cache.
  const rowsOf = (projectid: number) =>
    page.desk.cache.holdingsIn(projectid).filter((row) => isFtMarket(textOf(row['market'])));
  const wishes: Wish[] = [];
  const instrsOf = (wish: Wish) => [...exchange.instrs.values()].filter((row) => keyOf(row) === wish.key);
  // What his own page shows, which may lag behind instrsOf. Whether he repeats an order depends on
  // this, the final count on the exchange.
  const isShown = (wish: Wish) => [...page.desk.cache.getInstr().values()].some((row) => keyOf(row) === wish.key);
  const isDone = ({ key }: Wish) =>
    sent.some((one) => one.key === key && one.outcomes.some(({ state }) => state === 'done'));

  /** He types it, and presses once or twice. */
  let isTyping = false;
  // A second call while one is running is dropped, not queued. The flag is shared with
  // closeByForm, as both fill the same form.
  const type = async (wish: Wish) => {
    if (isTyping) return;
    isTyping = true;
    await enter(wish);
    isTyping = false;
  };
  const enter = async (wish: Wish) => {
    // Kept because the page may be replaced during the sleep, and the wish mustn't be sent from a
    // closed one.
    const own = page;
    const { form, reader } = own;
    // An order that is shown or was told as done isn't typed again, so callers may repeat a wish
    // freely.
    if (reader.isAsked || form.form.isSubmitting || isShown(wish) || isDone(wish)) return;
    callOffLost(world, own.desk);
    own.choose([wish.projectid]);
    const { market, stkcode, opType, qty } = wish;
    form.form.set({ stock: own.stockOf(market, stkcode), opType, num: String(qty) } as never);
    const td_close = pick([TODAY, YESTER]);
    form.form.set({ priceMode: pick([PriceMode.LIMIT_PRICE, PriceMode.FOLLOW_PRICE]), td_close } as never);
    await sleep(clock, between(500, 4000));
    if (page !== own || reader.isAsked) return;
    for (let press = pick([1, 1, 2, 3]); press > 0 && !isDone(wish); press--) {
      // Isn't awaited, so another press may come 50 to 900 ms later while the first is still under
      // way; three presses still have to end in one instruction.
      void form.form.submit().then((isGone) => tell(`form ${wish.key}: ${isGone ? 'sent' : form.form.errorMsg}`));
      await sleep(clock, between(50, 900));
    }
  };
  /** Neither held nor moved. */
  const others = contractsOf(firm).filter(
    ({ stkcode }) => stkcode !== LATER && held.every((row) => row.stkcode !== stkcode),
  );
  const wish = () => {
    const { market, stkcode } = pick(others);
    // The quantity grows with the list, 10 for the first wish and 11 for the second, so no two
    // wishes share a key.
    const [projectid, opType, qty] = [pick(accounts), pick([MRKC, MCKC]), 10 + wishes.length];
    const one = { projectid, market, stkcode, opType, qty };
    wishes.push({ ...one, key: keyOf({ ...one, bsflag: opType }) });
    tell(`wants ${wishes.at(-1)!.key}`);
    void type(wishes.at(-1)!);
  };
  // While records are incomplete or an outcome is open, his page can't tell whether something was
  // already done; closing by the form and moving are skipped meanwhile.
  const isOld = () => page.desk.cache.recordsState !== 'complete' || page.desk.cache.untold.rows.length > 0;

  /** What he held in the morning he wants to be rid of. */
  const closing = rowsOf(CLOSED)
    .filter(({ schemeid }) => !Number(schemeid))
    .map(({ kid }) => textOf(kid));
  /** The form closes today's lots of Shanghai, or the earlier ones. */
  const closeByForm = async (row: TradeRow) => {
    const { form, reader, choose } = page;
    if (isTyping || reader.isAsked || form.form.isSubmitting || isOld()) return;
    isTyping = true;
    choose([CLOSED]);
    const fault = form.takeHolding(row);
    form.form.set({ priceMode: PriceMode.FOLLOW_PRICE });
    // Longer than the 2500 ms within which a first quote is due, so the form has had one, or a
    // break, before it is submitted.
    await sleep(clock, 3000);
    const isGone = await form.form.submit();
    tell(`form closes ${form.form.values.num} of ${row['kid']}: ${fault}${isGone ? 'sent' : form.form.errorMsg}`);
    isTyping = false;
  };
  const closeSome = () => {
    // Rows with nothing available are left out, so calling this again once the lots are gone does
    // nothing.
    const rows = rowsOf(CLOSED).filter(({ kid, t0stkavl }) => closing.includes(textOf(kid)) && Number(t0stkavl) > 0);
    if (!rows.length || page.reader.isAsked) return;
    if (chance(25)) return void closeByForm(pick(rows));
    const some = chance(50) ? rows : [pick(rows)];
    tell(`closes ${some.map(({ kid, t0stkavl, t0stkavl_ft_yd_qty }) => [kid, t0stkavl, t0stkavl_ft_yd_qty])}`);
    void page.sell(some);
    // The repeat takes the same rows, but the page that is open when the timer rings, which may be
    // a new one.
    if (chance(30)) clock.after(between(50, 2000), () => void page.sell(some));
  };

  /** He moves his lots to a later contract: opened there once, then closed here. */
  const rolled = held.find(({ stkcode, schemeid }) => stkcode.startsWith('IF') && !schemeid)!;
  const isLater = (row: TradeRow) =>
    Number(row['projectid']) === ROLLED && row['stkcode'] === LATER && row['bsflag'] === MCKC;
  const opened = () => {
    const orders = [...exchange.orders.values()].filter((row) => isLater(row as never));
    // What was cancelled doesn't count: 5 ordered with 2 cancelled are 3 opened. Lots still
    // resting in the market do count.
    return orders.reduce((sum, { orderqty, cancelqty }) => sum + orderqty - cancelqty, 0);
  };
  const roll = () => {
    if (page.reader.isAsked || isOld()) return;
    const row = rowsOf(ROLLED).find(({ kid }) => kid === rolled.kid);
    // One call does one half of the move: without a recorded opening it opens in LATER, with one
    // it closes the old lots. Hence isOld is asked first, as with incomplete records he could open
    // twice.
    const isThere = [...page.desk.cache.getInstr().values()].some(isLater);
    if (!row || !Number(row['t0stkavl'])) return;
    tell(`${isThere ? 'closes what was moved' : 'moves'} ${row['t0stkavl']} of ${row['stkcode']}`);
    const press = isThere ? page.sell : page.add;
    void press([row]);
    // Unlike the repeat in closeSome, this one stays with the page of the first press.
    if (chance(30)) clock.after(between(50, 2000), () => void press([row]));
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order', 'match', 'stkhold'], { uid: USER, accounts });
    // Of 100 numbers 25 make a new wish, 20 repeat one, 20 close, 20 move and 15 change the page.
    // While there are no wishes, a 30 falls through to closeSome.
    const what = between(0, 99);
    if (what < 25) wish();
    else if (what < 45 && wishes.length) void type(pick(wishes));
    else if (what < 65) closeSome();
    else if (what < 85) roll();
    else {
      const isSudden = world.isSudden();
      page.close(isSudden);
      page = await openPage(world, store, { sent, left }, isSilent);
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  // No more harm is added from here. Several rounds are needed because roll does one half at a
  // time, and a closing that was taken back has to be ordered anew.
  for (let time = 0; time < 8; time++) {
    callOffLost(world, page.desk);
    // what rests in the market he takes back
    for (const { instrkid, orderqty, matchqty, cancelqty } of exchange.orders.values()) {
      // With 10 ordered, 4 matched and 1 cancelled, 5 still rest and the instruction is looked up;
      // with nothing resting, instr is false.
      const instr = orderqty > matchqty + cancelqty && exchange.instrs.get(String(instrkid));
      // Closings alone are taken back, since their lots can be closed anew; the wishes and the
      // move need their openings.
      if (instr && [MRPC, MCPC].includes(instr.bsflag as never)) exchange.cancelInstr(instr.instrsno, getStkid(instr));
    }
    await pass(20_000);
    for (const one of wishes) {
      if (isShown(one)) continue;
      // Typing takes at most 4000 ms and three presses 900 each, 6700 in all, so the minute leaves
      // time for the answers too.
      void type(one);
      await pass(60_000);
    }
    closeSome();
    await pass(30_000);
    roll();
    await pass(60_000);
  }

  for (const one of wishes) {
    const { length } = instrsOf(one);
    // None is a fault as well as two.
    if (length !== 1) faults.push(`${one.key} is there ${length} times`);
  }
  for (const key of new Set(sent.map((one) => one.key))) {
    const told = sent.filter((one) => one.key === key).map(({ outcomes }) => outcomes.at(-1)!.state);
    const count = (state: RowOutcome['state']) => told.filter((one) => one === state).length;
    const there = [...exchange.instrs.values()].filter((row) => keyOf(row) === key).length;
    if (there < count('done'))
      faults.push(`${key} was told as done ${count('done')} times, and is there ${there} times`);
    const gone = left.filter((one) => one === key).length;
    // With 3 gone out and 1 refused, at most 2 may be there. Fewer pass this check, since a
    // request may be lost on its way.
    if (there > gone - count('refused'))
      faults.push(
        `${key} went out ${gone} times, was told as refused ${count('refused')} times, and is there ${there} times`,
      );
  }
  for (const { kid, stkholdqty } of exchange.accounts.get(CLOSED)!.holdings.values())
    if (closing.includes(kid) && stkholdqty) faults.push(`${stkholdqty} are left of ${kid}`);
  const unmoved = exchange.accounts.get(ROLLED)!.holdings.get(rolled.kid)?.stkholdqty ?? 0;
  // Both numbers must agree: fewer opened means an unfinished move, more means one done twice.
  if (opened() !== rolled.baseqty || unmoved)
    faults.push(`${opened()} of ${rolled.baseqty} were moved, and ${unmoved} are left`);
  faults.push(...staleRecords(world, page.desk, USER, accounts));
  page.close();
  return faults;
});
