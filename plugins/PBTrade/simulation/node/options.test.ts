/*
 * Lets one or two users trade options on the same accounts, each at a desk of his own, and returns
 * the faults it found. A wish has a unique name that goes out with its requests and is looked for
 * as `investstrategy`, in the lists and at the exchange. press orders what missing still counts as
 * lacking, by the function kept in `ways`; openPage builds the forms and lists that send it, and
 * follow collects the outcomes. A page may close in between, while store, settings and wishes of
 * its trader go on with the next one.
 */
import {
  add,
  bsFlagConst,
  Emitter,
  PBDicts as F,
  type LbmAnswer,
  PB_LBM,
  PriceMode,
  type RowOutcome,
  StockOptionHoldDirection,
  sleep,
  sub,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import type { Security } from '../../../../practice/common/securities';
import { Confirmation } from '../../confirm-popups/common/confirmation';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { doubtOfOrders, orderConfirm, type SendOrderHost } from '../../confirm-popups/common/send-order';
import { optionExercise } from '../../options/common/option-exercise';
import { closingRows, exerciseRows, lockingRows } from '../../options/common/option-positions';
import { optionRequest } from '../../options/common/option-requests';
import { type Contract, optionTrade, securityOf } from '../../options/common/option-trade';
import { inPieces, SplitOrderRunner, StockOptionSplitOrderSettings } from '../../options/common/split-orders';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OptionRow } from '../../rules/common/stock-option';
import { orderRows, type RowOrderHost, type RowOrders } from '../../workflow/common/order-rows';
import { callOffLost, type Desk, hear, openDesk, rowOrdersOf, staleRecords, think, userStore } from './desk.testing';
import { simulate, type World } from './world.testing';

// Options, of two users who trade the same accounts: each opens as many as he wants, whole or in pieces, closes and exercises them,
// and locks shares for them. Nothing is there twice, however often he presses, and each is told what became of it.

const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
const topics = ['instr', 'stkhold', 'asset'];
/** Each with the account for shares of the same client. */
const OPTIONS = [1005, 1017];
/**
 * Paired with OPTIONS by position: 1005 goes with 1001, and 1017 with 1013. Reordering one list
 * alone would lock shares for the wrong account.
 */
const SHARES = [1001, 1013];
const { GGQQMK, GGQQMP, GGQQSK, GGQQSP, GGQQBK, GGQQBP, ZQSD } = bsFlagConst;
const { right, duty } = StockOptionHoldDirection;
/** Of each that can be closed or exercised. */
const HELD = 400;
/** So much later a hand presses once more than it means. In ms. */
const BOUNCES = 500;

/** So many contracts, or shares, that a user wants to have ordered for each of these accounts. */
interface Wish {
  readonly name: string;
  readonly accounts: readonly number[];
  readonly qty: number;
  readonly outcomes: RowOutcome[];
  /** Of these nobody has told him the end. */
  underWay: number;
  /** A page has gone before it could tell him. */
  isUntold: boolean;
}

type Page = Awaited<ReturnType<typeof openPage>>;

interface Trader {
  readonly account: string;
  readonly store: ReturnType<typeof userStore>;
  readonly settings: Map<string, unknown>;
  readonly wishes: Wish[];
  page: Page;
}

const sumOf = (rows: readonly TradeRow[], field: string) => rows.reduce((all, row) => add(all, Number(row[field])), 0);

simulate('options', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { exchange } = firm.practice;
  const listed = [...firm.options.values()].map(({ market, stkcode }) => exchange.security({ market, stkcode }));
  const isToday = ({ contract }: Security) => contract!.expires === '20270104';
  const oneOf = (market: string, isCall: boolean, isEnding: boolean) =>
    listed.find((one) => one.market === market && one.contract!.isCall === isCall && isToday(one) === isEnding)!;
  // Two of market '1' come first, then two of '0', each time a call and a put. The slice(2) below
  // relies on this order to give duty positions in market '0' alone.
  const traded = ['1', '0'].flatMap((market) => [oneOf(market, true, false), oneOf(market, false, false)]);
  /** Exercised today. */
  const ending = [oneOf('1', true, true), oneOf('0', false, true)];
  for (const [at, projectid] of OPTIONS.entries()) {
    const account = exchange.accounts.get(projectid)!;
    for (const contract of [...traded, ...ending]) account.hold(contract, HELD, { direction: right });
    for (const contract of traded.slice(2)) account.hold(contract, HELD, { direction: duty });
    const lock = { market: '1', stkcode: '510010', bsflag: ZQSD, pricemode: '', price: 0, amount: 0 };
    // Locks shares before anyone starts, so that there is something to unlock. It carries no
    // investstrategy, so no wish counts it as its own.
    exchange.place([{ ...lock, projectid, qty: 100_000, more: { targetprojectid: SHARES[at] } }], { uid: 1, name: '' });
  }

  const traders: Trader[] = [];
  for (const account of ['100001', ...(chance(50) ? ['100014'] : [])]) {
    const [store, settings] = [userStore(world), new Map<string, unknown>([['isSilent', chance(50)]])];
    // Writes through to the trader's map. Each page makes settings of its own over the same map,
    // so a reopened page cuts orders up as the one before did.
    const split = new StockOptionSplitOrderSettings({
      get: (key) => settings.get(key),
      set: (key, value) => settings.set(key, value),
    });
    if (chance(70)) {
      split.toggleChecked(PriceMode.LIMIT_PRICE, true);
      split.onChangeUnit(PriceMode.LIMIT_PRICE, String(between(5, 40)));
      split.onChangeInterval(PriceMode.LIMIT_PRICE, String(pick([0, 250, 250, 3000])));
    }
    traders.push({ account, store, settings, wishes: [], page: await openPage(world, account, store, settings) });
  }

  const hearAll = (page: Page, { name, outcomes }: Wish, told: readonly RowOutcome[]) => {
    const isThere = () => !page.isOver;
    for (const outcome of isThere() ? told : [])
      hear(outcomes, outcome, (text) => tell(`${name}: ${outcome.row['qty']} ${text}`), isThere);
  };
  /** What of his wish is for one of its accounts: shares are locked by another one than has them. */
  const isFor =
    ({ accounts }: Wish, account: number) =>
    ({ projectid }: TradeRow) =>
      accounts.length === 1 || projectid === account;
  /** By what he sees in his lists, or was told. */
  const missing = ({ page }: Trader, wish: Wish, account = wish.accounts[0]!) => {
    const listed = [...page.desk.cache.getInstr().values()].filter((instr) => instr['investstrategy'] === wish.name);
    const done = wish.outcomes.filter(({ state }) => state === 'done').map(({ row }) => row);
    const [shown, told] = [listed, done].map((rows) => rows.filter(isFor(wish, account)));
    // The larger of both, not their sum, as the same contracts may be in the list and in the
    // outcomes. With 50 wanted, 20 listed and 30 told as done, 20 are missing; going by the list
    // alone would order 30, which is 10 too many while the list lags.
    return sub(wish.qty, Math.max(sumOf(shown!, F.FN_INSTRQTY), sumOf(told!, 'qty')));
  };
  const wishFor = (trader: Trader, what: string, accounts: readonly number[], qty: number): Wish => {
    // The count of his wishes makes the name unique, also after his page was reopened. Two wishes
    // of one name would be added up together.
    const name = `${trader.account}-${trader.wishes.length + 1} ${what}`;
    const wish: Wish = { name, accounts, qty, outcomes: [], underWay: 0, isUntold: false };
    trader.wishes.push(wish);
    tell(`${name} for ${accounts}: ${qty}`);
    return wish;
  };
  const follow = async (trader: Trader, wish: Wish, send: (page: Page) => Promise<readonly RowOutcome[]>) => {
    // Held from the start, since trader.page may be another one when the answer comes. If this
    // page is over by then the count is left alone: reopen has set it to 0, and lowering it would
    // make it negative.
    const { page } = trader;
    wish.underWay++;
    const outcomes = await send(page);
    if (page.isOver) return;
    wish.underWay--;
    hearAll(page, wish, outcomes);
  };

  /** What each wish is ordered by, as often as it takes. */
  const ways = new Map<
    Wish,
    (page: Page, accounts: readonly number[], qty: number) => Promise<readonly RowOutcome[]>
  >();
  const wantOption = (trader: Trader) => {
    const bsflag = pick([GGQQMK, GGQQMK, GGQQSK, GGQQSP, GGQQMP, GGQQBK, GGQQBP]);
    const contract = pick(traded);
    const { market, code: stkcode, close } = contract;
    // Rounded to four decimals and at least 0.0001: a close of 0.0312 times 1.2 is 0.03744, which
    // gives 0.0374.
    const price = Math.max(1, Math.round(close * pick([0.8, 1, 1.2]) * 10_000)) / 10_000;
    const wish = wishFor(
      trader,
      `${bsflag} ${stkcode}`,
      chance(40) ? OPTIONS : [pick(OPTIONS)],
      between(1, bsflag === GGQQBK || bsflag === GGQQBP ? 6 : 90),
    );
    tell(`${wish.name} at ${price}`);
    // Accounts and quantity come from press each time, so a repeat asks for just what is missing
    // and not for the whole wish again.
    ways.set(wish, (page, accounts, qty) =>
      page.order({ accounts, market, stkcode, bsflag, price, qty, name: wish.name }),
    );
    return wish;
  };
  const wantExercise = (trader: Trader) => {
    const { market, code: stkcode } = pick(ending);
    const wish = wishFor(trader, `exercise ${stkcode}`, [pick(OPTIONS)], between(3, 60));
    const isOfForm = chance(50);
    ways.set(wish, (page, accounts, qty) =>
      isOfForm
        ? page.exercise({ accounts, market, stkcode, qty, name: wish.name })
        : page.ofHolding('行权', accounts[0]!, stkcode, qty, wish.name),
    );
    return wish;
  };
  const wantClosed = (trader: Trader) => {
    const { code: stkcode } = pick(traded);
    const wish = wishFor(trader, `close ${stkcode}`, [pick(OPTIONS)], between(3, 60));
    ways.set(wish, (page, accounts, qty) => page.ofHolding('平仓', accounts[0]!, stkcode, qty, wish.name));
    return wish;
  };
  const wantLocked = (trader: Trader) => {
    const caption = pick(['锁仓', '锁仓', '解锁'] as const);
    const wish = wishFor(trader, caption, [pick(SHARES)], 10_000 * between(1, 9));
    ways.set(wish, (page, accounts, qty) => page.ofHolding(caption, accounts[0]!, '510010', qty, wish.name));
    return wish;
  };
  const press = (trader: Trader, wish: Wish) => {
    if (chance(30)) callOffLost(world, trader.page.desk);
    const left = wish.accounts.map((account) => missing(trader, wish, account));
    // One order has one quantity for all its accounts, so just those that lack the most are
    // ordered for. If 50 are wanted and one account lacks 50 and the other 20, the order is 50 for
    // the first; with it the second would end at 80. It waits for a later press.
    const most = Math.max(...left);
    if (most <= 0) return;
    const accounts = wish.accounts.filter((_account, at) => left[at] === most);
    // Not awaited: the main loop lets the time pass that an answer needs, and other presses, harm
    // or a reopened page can come in between.
    void follow(trader, wish, (page) => ways.get(wish)!(page, accounts, most));
  };

  const reopen = async (trader: Trader) => {
    const isSudden = world.isSudden(trader.account);
    const { page } = trader;
    // whoever leaves has agreed to that
    if (!isSudden) page.pieces.runnerEnd('用户已退出');
    // Lets outcomes that runnerEnd has just settled reach follow, so that wishes told their end in
    // time aren't marked as untold below.
    await pass(0);
    for (const wish of trader.wishes) {
      // A page that goes with an order under way, or with an unknown outcome, can't tell the rest.
      // The mark stays for good and spares the wish the check for untold contracts at the end,
      // though not the one for too many.
      wish.isUntold ||= wish.underWay > 0 || wish.outcomes.some(({ state }) => state === 'unknown');
      wish.underWay = 0;
    }
    page.close(isSudden);
    trader.page = await openPage(world, trader.account, trader.store, trader.settings);
  };

  for (let step = between(8, 28); step > 0; step--) {
    const trader = pick(traders);
    if (chance(50)) world.harm(calls, topics, { uid: Number(trader.account), accounts: [...OPTIONS, ...SHARES] });
    // Wishes with an answer outstanding are left out: missing would take contracts that are on
    // their way for lacking, and a repeat could order them twice.
    const open = trader.wishes.filter(
      (wish) => !wish.underWay && wish.accounts.some((account) => missing(trader, wish, account) > 0),
    );
    if (chance(10)) await reopen(trader);
    else if (!trader.page.reader.isAsked) {
      const again = chance(40) ? open.at(-1) : undefined;
      const want = pick([wantOption, wantOption, wantOption, wantClosed, wantExercise, wantLocked]);
      const wish = again ?? want(trader);
      press(trader, wish);
    }
    await pass(pick([100, 700, 3000, 12_000, 40_000]));
  }
  await world.recover(5 * 60_000);

  const faults: string[] = [];
  for (const trader of traders) {
    for (const wish of trader.wishes) {
      const { name, qty, outcomes, underWay, isUntold } = wish;
      if (underWay) faults.push(`${name}: nobody has told its end`);
      for (const account of wish.accounts) {
        const isMeant = isFor(wish, account);
        const instrs = [...exchange.instrs.values()].filter((instr) => instr['investstrategy'] === name);
        const there = sumOf(instrs.filter(isMeant), 'instrqty');
        const told = (state: string) => {
          const like = outcomes.filter((one) => one.state === state && isMeant(one.row));
          return sumOf(
            like.map(({ row }) => row),
            'qty',
          );
        };
        const [done, unknown] = [told('done'), told('unknown')];
        const what = `${name} for ${account}: ${there} of ${qty}`;
        tell(`${what}, told ${done} done, ${unknown} unknown`);
        // With 30 wanted, 20 told as done and 10 as unknown, anything from 20 to 30 passes; 31 are
        // too many, and 19 are fewer than was told. Had he heard of the 20 alone, 30 would be a
        // fault as well, unless isUntold is set.
        if (there > qty) faults.push(`${what} are there`);
        if (there < done) faults.push(`${what} are there, and ${done} were told as done`);
        if (!isUntold && there > done + unknown) faults.push(`${what} are there, and told were ${done + unknown}`);
      }
    }
    const own = [...OPTIONS, ...SHARES];
    for (const fault of staleRecords(world, trader.page.desk, Number(trader.account), own))
      faults.push(`${trader.account}: ${fault}`);
    trader.page.close();
  }
  return faults;
});

interface Order {
  readonly accounts: readonly number[];
  readonly market: string;
  readonly stkcode: string;
  readonly qty: number;
  readonly name: string;
}

/**
 * Joins the program's own forms, row orders and confirmations to one simulated desk. Both forms
 * and the lists share its cache, the reader and isOver, so one close() is enough to stop whatever
 * is still being asked.
 */
async function openPage(
  world: World,
  account: string,
  store: ReturnType<typeof userStore>,
  settings: Map<string, unknown>,
) {
  const { clock, tell, between } = world;
  const desk: Desk = await openDesk(world, store, account);
  const { cache, rules } = desk;
  const { trade, execute } = rules.stockOption;
  // some want no question
  const config = createConfig({ getVal: () => ({ noLongerRemind: settings.get('isSilent') === true }), save() {} });
  const reader = { isAsked: false };
  let isOver = false;
  const pieces = new SplitOrderRunner(clock);
  const split = new StockOptionSplitOrderSettings({
    get: (key) => settings.get(key),
    set: (key, value) => settings.set(key, value),
  });
  const sendTrade = ({ datas, params }: { datas?: readonly TradeRow[] | undefined; params?: TradeRow }) =>
    trade.doOrderForStockOptionTrade({ datas: datas ?? [], ...params })[0]!;
  const sendExercise = ({ datas, params }: { datas?: readonly TradeRow[] | undefined; params?: TradeRow }) =>
    execute.doOrderForStockOptionExecute({ datas: datas ?? [], ...params });

  /** What he wants now, and where the rest of its outcomes is told. */
  let wanted = { name: '', told: (_outcomes: readonly RowOutcome[]) => {} };
  // What both forms need besides their entry and their sender. The name goes out as the remark of
  // each request, which ties the instructions to the wish. The doubt is asked for after the time
  // to think, since it may have come up meanwhile; with one, or on a closed page, nothing is
  // agreed to.
  const way = (name: string): Omit<SendOrderHost, 'entry' | 'send'> => ({
    checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
    ...{ trace() {}, sent() {}, requestOf: (row, wishes) => optionRequest(row, { ...wishes, remark: name }) },
    doubtAbout: (rows) => doubtOfOrders(cache.untold, rows),
    async confirm({ rows, doubt, confirmed }) {
      await think(world, reader);
      if (doubt()) tell(`${name}: ${doubt()}`);
      return isOver || doubt() ? undefined : confirmed(rows, name);
    },
  });

  const chosen = new Emitter<void>();
  let ticked: readonly number[] = [];
  const accounts = {
    // Read anew on each access, as submit replaces `ticked`. An account the cache doesn't know
    // drops out.
    get accounts() {
      return ticked.flatMap((id) => cache.asset(id) ?? []).map((asset) => ({ asset }));
    },
    ...{ onChange: chosen.event, untick() {} },
  };
  const host = {
    ...{ clock, cache: cache as never, rules, search: () => [], settings: { get() {}, set() {} }, accounts },
    watchQuote: () => toDisposable(() => {}),
  };
  const business = optionTrade({ isSplit: (mode) => split.isOn(mode), hint: () => '' });
  const form = new OrderModel(business, {
    ...host,
    async send(request, about) {
      // Taken before the first await: the next submit replaces `wanted`, and the outcomes must go
      // to the wish they belong to.
      const { name, told } = wanted;
      const [first = {}] = request.datas ?? [];
      const setting = split.activeFor(textOf(first['pricemode']), first['qty']);
      const outcomes = await orderConfirm(
        {
          ...{ ...way(name), entry: config.pageConf.stockOptionDoOrder, send: sendTrade },
          ...(setting && { sendRows: inPieces(pieces, setting, told) }),
        },
        request,
        about,
      );
      // `told` is a promise's resolve, so the first call counts and later ones do nothing. When an
      // order in pieces went well so far, telling is left to inPieces, which has the same
      // function; a call here would settle the wish while pieces may still wait. Anything but
      // 'done' is told at once.
      if (!setting || outcomes.some(({ state }) => state !== 'done')) told(outcomes);
      return outcomes;
    },
  });
  const exercising = new OrderModel(optionExercise, {
    ...host,
    async send(request, about) {
      const { name, told } = wanted;
      const entry = config.pageConf.stockOptionExecute;
      const outcomes = await orderConfirm({ ...way(name), entry, send: sendExercise }, request, about);
      told(outcomes);
      return outcomes;
    },
  });
  const watching = [form.watch(), exercising.watch()];
  const contractOf = (market: string, stkcode: string) =>
    securityOf(cache.getStockOption(market, stkcode) as unknown as Contract);
  const submit = async (model: OrderModel, { accounts, name }: Order, fill: () => void) => {
    // While the form is sending, nothing of it may change: new accounts or a new `wanted` would
    // mix with the order under way. The empty list lets follow lower its count, and the wish can
    // be tried again.
    if (model.form.isSubmitting) return [];
    ticked = accounts;
    chosen.fire();
    fill();
    return new Promise<readonly RowOutcome[]>((resolve) => {
      wanted = { name, told: resolve };
      // a hand that trembles, if it isn't on a machine that sleeps by then
      const at = clock.passed();
      // A second submit, 20 to 500 ms after the first and meant for the same wish. The time is
      // compared because a sleep may end far later than asked, when the form could hold another
      // order.
      const again = () => isOver || clock.passed() - at > BOUNCES || model.form.submit();
      if (world.chance(30)) void sleep(clock, between(20, BOUNCES)).then(again);
      void model.form.submit().then((isDone) => {
        if (isDone) return;
        tell(`${name}: the form says ${model.form.errorMsg}`);
        // nothing more is heard of what never left it
        if (model.form.errorMsg) void sleep(clock, 100).then(() => resolve([]));
      });
    });
  };

  const rowHost: RowOrderHost<PositionOrders> = {
    ...rowOrdersOf(world, desk),
    // Does for the lists what confirm does for the forms. It looks again after the time to think,
    // writes the wanted quantity into the first line and goes on with the rows as edited. A
    // refusal, or the first remark on a row, makes him leave it, and undefined is returned.
    async ask({ rows, qty, name, remarkOf }, { doubt, confirmed }) {
      const confirmation = new Confirmation(rows, { ...{ clock, cache, doubt, remarkOf }, isUnpriced: false });
      await think(world, reader);
      confirmation.lookAgain();
      if (confirmation.doubt) tell(`${name}: ${confirmation.doubt}`);
      if (isOver || confirmation.doubt) return undefined;
      confirmation.edit(confirmation.lines[0]!, 'qty', String(qty));
      const agreed = confirmation.chosen.map(({ row }) => row);
      const fault = confirmation.refusal || agreed.map((row) => textOf(row['remark'])).find(Boolean);
      if (fault) tell(`${name}: leaves it: ${fault}`);
      return fault ? undefined : confirmed(agreed, name);
    },
  };

  return {
    ...{ desk, reader, pieces },
    // A getter, since a copied value would stay false after close(), and follow would go on
    // counting for a page that is gone.
    get isOver() {
      return isOver;
    },
    order: (order: Order & { bsflag: string; price: number }) =>
      submit(form, order, () => {
        const { market, stkcode, bsflag, price, qty } = order;
        const isCover = bsflag === GGQQBK || bsflag === GGQQBP;
        form.form.set({ stock: contractOf(market, stkcode), isCover, opType: bsflag, num: String(qty) } as never);
        form.typePrice(String(price));
      }),
    exercise: (order: Order) =>
      submit(exercising, order, () => {
        const { market, stkcode, qty } = order;
        exercising.form.set({ stock: contractOf(market, stkcode), num: String(qty) } as never);
      }),
    /** What is done with a ticked holding. */
    ofHolding(
      caption: '平仓' | '行权' | '锁仓' | '解锁',
      projectid: number,
      stkcode: string,
      qty: number,
      name: string,
    ): Promise<readonly RowOutcome[]> {
      const held = cache.holdingsIn(projectid).filter((row) => row['stkcode'] === stkcode && !row['schemeid']);
      const contract = (market: string, code: string) => cache.getStockOption(market, code);
      const isLocking = caption === '锁仓' || caption === '解锁';
      const rows =
        caption === '平仓'
          ? closingRows(held).map((row) => ({ ...row, pricemode: PriceMode.LIMIT_PRICE, price: row['price'] || 0.01 }))
          : isLocking
            ? lockingRows(held, caption === '锁仓').rows
            : exerciseRows(held, contract);
      if (!rows.length) return Promise.resolve([]);
      const lackOf = (row: TradeRow) => trade.validate.instrData({ rowData: row as OptionRow }).errorMsg;
      const most = (row: TradeRow) => Number(row['enable_lock_amount'] ?? row['enable_unlock_amount'] ?? 0);
      // A contract may be held as right and as duty at once, which can give two rows. Just the
      // first is taken, since ask writes the whole quantity into one line.
      const orders: PositionOrders = {
        ...{ caption, rows: rows.slice(0, 1), qty, name, requestOf: optionRequest, isUntried: isLocking },
        send: (request) => (caption === '行权' ? sendExercise(request) : sendTrade(request)) as Promise<LbmAnswer[]>,
        // An empty text means no objection. With 60,000 to lock and 50,000 at hand it is
        // 数量超过可用数量50000, and ask leaves an order whose row has such a remark.
        remarkOf: (row) =>
          isLocking
            ? Number(row['qty']) > most(row)
              ? `数量超过可用数量${most(row)}`
              : ''
            : caption === '行权'
              ? execute.validate({ rowData: row as OptionRow }).errorMsg
              : lackOf(row),
      };
      return orderRows(rowHost, orders);
    },
    close(isSudden = false) {
      // Set before the rest is disposed, so that questions still waiting end without consent and
      // later outcomes go unheard.
      isOver = true;
      for (const one of watching) one.dispose();
      form.dispose();
      exercising.dispose();
      desk.close(isSudden);
    },
  };
}

interface PositionOrders extends RowOrders {
  readonly qty: number;
  readonly name: string;
  readonly remarkOf: (row: TradeRow) => string;
}
