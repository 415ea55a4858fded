/*
 * Buys baskets or rebalances to them through the order model and the preview, without a page,
 * while the connection, the basket and the desk change. `openForm` wires both to a desk and
 * answers the confirmation for the reader, who notes what he agreed to and what he heard. The main
 * loop presses, changes numbers, redraws the basket and restarts, and after recovery the missing
 * orders are made up for. In the end the firm's instructions are compared with the agreements, and
 * the orders with the quantities he aimed at.
 */
import {
  Emitter,
  numberOf,
  numTypeConst,
  opTypeConst,
  PB_LBM,
  price_diff_type,
  type RowOutcome,
  sleep,
  type TradeRow,
  textOf,
  toldOf,
  untilKnown,
} from '@ob/trade';
import { basketOrders } from '../../baskets/common/basket-orders';
import { BasketPreview } from '../../baskets/common/basket-preview';
import { type BasketLine, basketLines, basketRequest, sendLines } from '../../baskets/common/basket-request';
import { indexAction, indexInfo, membersRequest } from '../../baskets/common/basket-templates';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { doubtOfOrders, orderConfirm } from '../../confirm-popups/common/send-order';
import type { SendOrder } from '../../order-entry/common/contracts';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import { callOffLost, type Desk, faultsOfTold, hear, openDesk, think, userStore } from './desk.testing';
import { simulate, type World } from './world.testing';

// Baskets for several accounts at once, bought or rebalanced to. Whoever presses again, or comes back, has each share once, nobody holds
// more than he aims at, and what he agreed to is what goes out, whatever has become of the basket and the form since.

const USER = 100001;
const ACCOUNTS = [1001, 1013];
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.QUERY_INDEX_DETAIL_INFO_SIMPLE];
/**
 * Nothing is stored and nothing is saved, so a choice made in one confirmation can't reach the
 * next.
 */
const config = createConfig({ getVal: () => undefined, save() {} });
const { Buy, Transfer } = opTypeConst;

/**
 * Belongs to the person and not to the form, so it lives on when desk and form are replaced.
 */
interface Reader {
  isAsked: boolean;
  isCertain: boolean;
  /** What he has read that it is done, by account and number. */
  readonly done: Set<string>;
  /** How often he has agreed to what, as `keyOf` names it. */
  readonly agreed: Map<string, number>;
  /** What he has read in the end of each share. */
  readonly told: RowOutcome[];
}
/**
 * Identifies a share by account, code, side, quantity and price, such as
 * "1001,600014,0B,300,10.5". Shares on the screen and instructions at the firm go through the same
 * function, and `numberOf` makes 300 and "300" equal.
 */
const keyOf = (row: TradeRow) =>
  [row['projectid'], row['stkcode'], row['bsflag'], numberOf(row['instrqty']), numberOf(row['instrprice'])].join();

/**
 * Makes a preview and an order model for one desk. After a restart a new form is needed, and the
 * old one has to be closed, or it would go on noting what nobody reads.
 */
function openForm(world: World, desk: Desk, reader: Reader, indexid: string) {
  const { clock, tell } = world;
  const { cache, requests, rules, line } = desk;
  const { minstr } = rules;
  let isOver = false;
  const preview = new BasketPreview({
    ...{ clock, cache, rules: minstr, filter: { get: () => ({}), set: () => {} } },
    watchQuote: (stock, onQuote) =>
      clock.every(
        3000,
        () => void requests.queryQuote([stock]).then(() => onQuote(cache.quote(stock.market, stock.stkcode) as never)),
      ),
    loadQuotes: (stocks) => requests.queryQuote(stocks),
    async membersOf(_kind, { stkcode }) {
      const params = { indexid: stkcode };
      const told = toldOf(
        await line.api.callLBMAsync(PB_LBM.QUERY_INDEX_DETAIL_INFO_SIMPLE, params, { isQuery: true }),
      );
      // An answer with an error code is turned into an exception, so that it isn't taken for a
      // basket without members.
      if (told.errcode) throw new Error(told.errmsg);
      return told.data;
    },
  });
  const send: SendOrder = async (_rows, about) => {
    // Taken before the first wait. The form and the basket may change while he is asked, and what
    // goes out has to stay what was pressed.
    const { values, subject, chosen: shares } = preview.pressed!;
    const lines = basketLines(minstr, shares, values);
    const outcomes = await orderConfirm(
      {
        entry: config.pageConf.stockDoMinstrOrder,
        // Compliance lets everything pass here, so it neither cancels an order nor adds risks to
        // the question.
        checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
        ...{ trace() {}, sent() {} },
        requestOf: (one, wishes) => basketRequest(minstr, one as BasketLine, { values, risks: [] }, wishes),
        send: (request) => minstr.instrOrderMulti(request),
        sendRows: sendLines,
        doubtAbout: (rows) => doubtOfOrders(cache.untold, rows),
        async confirm({ rows, doubt, confirmed }) {
          // Noted before he thinks, as he agrees to what was shown when the question came.
          const shown = shares.map(keyOf);
          await think(world, reader);
          // He says yes if the form is still open and nothing is in doubt. After recovery
          // `isCertain` lets him agree in spite of a doubt.
          const isMeant = !isOver && (!doubt() || reader.isCertain);
          tell(`${rows.length} baskets of ${shares.length}, ${doubt()} ${isMeant}`);
          if (!isMeant) return undefined;
          // Counted and not just marked, since agreeing twice to the same share may rightly give
          // two instructions.
          for (const key of shown) reader.agreed.set(key, (reader.agreed.get(key) ?? 0) + 1);
          return confirmed(rows, '');
        },
      },
      { datas: lines, params: {} },
      { ...about, reckon: undefined },
    );
    // Whoever has closed the form reads no outcomes, though the preview below still learns of
    // them.
    for (const outcome of isOver ? [] : outcomes) {
      hear(
        reader.told,
        outcome,
        () => {},
        () => !isOver,
      );
      if (outcome.state === 'done') reader.done.add(`${outcome.row['projectid']}:${values.num}`);
    }
    // Settled at once with what is known, and again when open outcomes are decided. Both use the
    // subject of this press, even if the form has moved on to another basket.
    preview.settle(outcomes, subject);
    untilKnown(clock, outcomes, (known) => preview.settle(known, subject));
    const states = outcomes.map(({ state, reason }) => `${state} ${reason}`);
    // Equal outcomes are counted together, so four shares that are done make one entry with a 4.
    if (!isOver)
      tell([...new Set(states)].map((one) => `${states.filter((state) => state === one).length} ${one}`).join());
    return outcomes;
  };
  const changed = new Emitter<void>();
  let ticked: readonly number[] = ACCOUNTS;
  const order = new OrderModel(basketOrders(preview), {
    ...{ clock, cache, rules, search: () => [], settings: { get: () => '', set: () => {} }, send },
    accounts: {
      // A getter, so the model sees the accounts ticked at this moment. One whose asset isn't in
      // the cache yet is left out.
      get accounts() {
        return ticked.flatMap((id) => cache.asset(id) ?? []).map((asset) => ({ asset }));
      },
      ...{ onChange: changed.event, untick() {} },
    },
  } as never as OrderHost);
  const watching = order.watch();
  return {
    ...{ preview, order },
    choose(opType: string, num: number, accounts = ACCOUNTS) {
      // The accounts are set before the event fires, because those who listen read them through
      // the getter.
      ticked = accounts;
      changed.fire();
      if (order.form.values.opType !== opType) order.takeSide(opType);
      const price = { priceDiff: '5', priceDiffType: price_diff_type.Ratio, mark: '+' };
      // chosen anew, what has gone out is forgotten
      order.form.set({ stock: '' });
      const stock = { stkcode: indexid, market: '', name: '篮子', data: { indexid, righttype: '1' } };
      order.form.set({ stock, numType: numTypeConst.NUM_TYPE, ...price } as never);
      order.form.set({ num: String(num) });
    },
    close() {
      // Set at once, so that a question or an answer still under way finds the form closed.
      isOver = true;
      watching.dispose();
    },
  };
}

simulate('baskets', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { exchange } = firm.practice;
  const store = userStore(world);
  let desk = await openDesk(world, store);
  const reader: Reader = { isAsked: false, isCertain: false, done: new Set(), agreed: new Map(), told: [] };
  const faults: string[] = [];
  const opType = chance(50) ? Buy : Transfer;
  let codes = Array.from({ length: between(2, 12) }, (_, at) => `${600_014 + at}`);

  let indexid = '';
  const draw = async () => {
    const { line, requests } = desk;
    const created = indexInfo({ indexname: '篮子', righttype: '1' }, indexAction.create, line.user.PB_GPARAMS.g_userid);
    // The index is created once: as soon as there is an id, the right side isn't evaluated, and
    // later draws just replace the members. If no id has come, the next draw tries again.
    indexid ||= textOf(toldOf(await line.api.callLBMAsync(PB_LBM.CREATE_INDEX_INFO, created)).data[0]?.['indexid']);
    const members = codes.map((stkcode) => ({ market: '1', stkcode, qty: 100 }));
    await requests
      .ImportIndexstkdetail(membersRequest(indexid, '1', members))
      .catch((fault) => tell(`drawn without an answer: ${textOf(fault.errmsg)}`));
  };
  void draw();
  await pass(2000);
  let form = openForm(world, desk, reader, indexid);
  // Taken before the first order, as the base from which the holdings are reckoned at the end.
  const heldAtFirst = new Map(
    ACCOUNTS.flatMap((id) =>
      desk.cache.holdingsIn(id).map((row) => [`${id}:${row.stkcode}`, numberOf(row['stkholdqty'])] as const),
    ),
  );

  /** How many of the basket he wants: of purchases each, of a rebalancing the last. */
  const wanted: number[] = [];
  // Finds the instructions of one basket order by quantity. Each member counts 100 in a basket, so
  // an order for 3 has rows of 300.
  const instrsOf = (id: number, num: number) =>
    [...desk.cache.getInstr().values()].filter(
      (row) => row['projectid'] === id && row['bastketid'] === indexid && row['instrqty'] === num * 100,
    );
  const press = () => {
    // what he has typed while he was asked is what he wants by now
    const num = Number(form.order.form.values.num);
    // Noted before sending, so the number counts as wanted even if its answer never comes.
    if (num && !wanted.includes(num)) wanted.push(num);
    form.order.sendClicked();
    // what a form refuses at once is told there
    if (form.order.form.errorMsg) tell(`form: ${form.order.form.errorMsg}`);
  };
  // Waits between choosing and pressing, so others can act in between, and `press` reads the
  // number from the form again.
  const begin = async (num: number, accounts = ACCOUNTS) => {
    tell(`${opType} ${num} for ${accounts.join()}`);
    form.choose(opType, num, accounts);
    // its members and their prices come
    await sleep(world.clock, 1000);
    press();
  };
  /** He looks at what is there, and orders what isn't. */
  const goOn = () => {
    const num = opType === Transfer ? wanted.at(-1) : pick(wanted);
    if (num === undefined) return;
    const isMissing = (id: number) => !instrsOf(id, num).length && !reader.done.has(`${id}:${num}`);
    // A rebalancing is pressed again for all accounts, since it starts from what they hold. A
    // purchase is repeated just where it is neither in the cache nor read as done, or it would be
    // bought twice.
    const missing = opType === Transfer ? ACCOUNTS : ACCOUNTS.filter(isMissing);
    // As long as the records aren't complete, a purchase that is there could look as if it were
    // missing.
    if (missing.length && desk.cache.recordsState === 'complete') void begin(num, missing);
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr', 'order', 'match'], { uid: USER, accounts: ACCOUNTS });
    // Of 20 values, 0 to 2 restart, 3 and 4 redraw the basket, 5 to 7 take a higher number, and
    // the rest press again or go on, which has to wait while he is asked.
    const what = between(0, 19);
    if (what < 3) {
      const isSudden = world.isSudden();
      form.close();
      desk.close(isSudden);
      desk = await openDesk(world, store);
      form = openForm(world, desk, reader, indexid);
    } else if (what < 5) {
      // Adds a share or drops the first one. A basket without any gets 600014, so it never stays
      // empty.
      codes = chance(50) ? [...codes, `${600_030 + step}`] : codes.slice(1);
      if (!codes.length) codes = ['600014'];
      tell(`somebody draws the basket anew: ${codes.join()}`);
      void draw().then(() => form.preview.templateChanged(indexid, { indexid, indexname: '篮子', righttype: '1' }));
    } else if (what < 8) {
      // also while he is asked: another thing has changed the form, or a colleague
      const num = (wanted.at(-1) ?? 0) + between(1, 3);
      if (reader.isAsked) form.order.form.set({ num: String(num) });
      else {
        // Noted here already, because `begin` presses a while later, and until then `goOn` should
        // know the newest number.
        wanted.push(num);
        void begin(num);
      }
    } else if (!reader.isAsked) {
      if (what < 14) press();
      else goOn();
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  reader.isCertain = true;
  if (!wanted.length) wanted.push(1);
  // Several rounds, as one attempt may still leave something out. Each first deals with what was
  // lost, and then orders what isn't there.
  for (let time = 0; time < 4; time++) {
    callOffLost(world, desk);
    // Of a rebalancing just the last number matters, as it replaces the earlier aims. Purchases
    // add up, so each number is looked for.
    for (const num of opType === Transfer ? wanted.slice(-1) : wanted) {
      const missing = opType === Transfer ? ACCOUNTS : ACCOUNTS.filter((id) => !instrsOf(id, num).length);
      if (missing.length) void begin(num, missing);
      if (missing.length) await pass(60_000);
    }
  }

  const booked = [...exchange.instrs.values()].filter(({ bastketid }) => bastketid === indexid);
  for (const row of booked) if (!reader.agreed.has(keyOf(row))) faults.push(`nobody agreed to ${keyOf(row)}`);
  for (const [key, times] of reader.agreed) {
    const there = booked.filter((row) => keyOf(row) === key).length;
    const told = reader.told.filter(({ row }) => keyOf(row) === key);
    // What he agreed to, less what was kept back: three agreements with one told as kept make two
    // that were sent, to be compared with those the firm has.
    const sent = times - told.filter(({ state }) => state === 'kept').length;
    faults.push(...faultsOfTold(key, { sent, there }, told));
  }
  for (const id of ACCOUNTS) {
    const own = booked.filter(({ projectid }) => projectid === id);
    if (opType === Buy) {
      for (const num of wanted) {
        const there = own.filter(({ instrqty }) => instrqty === num * 100).map(({ stkcode }) => stkcode);
        if (!there.length) faults.push(`${num} for ${id} aren't there`);
        // The set drops repeated codes, so it is smaller than the list as soon as one share was
        // ordered twice for the same number.
        if (new Set(there).size < there.length) faults.push(`${num} for ${id} are there twice: ${there}`);
      }
      continue;
    }
    // Goes by the basket as it was drawn last. Shares that have been dropped from it aren't
    // checked.
    for (const code of codes) {
      const orders = [...exchange.orders.values()].filter((row) => row.projectid === id && row.stkcode === code);
      const sum = (flag: string) =>
        orders.filter(({ bsflag }) => bsflag === flag).reduce((all, row) => all + row.orderqty - row.cancelqty, 0);
      const held = heldAtFirst.get(`${id}:${code}`) ?? 0;
      // Held at first, plus what was bought, less what was sold, without cancelled quantities.
      // With 200 at first, 300 bought and none sold it is 500, which fits a last wanted number of
      // 5.
      const now = held + sum('0B') - sum('0S');
      const aim = wanted.at(-1)! * 100;
      if (now !== aim) faults.push(`${id} holds ${now} of ${code}, ${held} at first, and aims at ${aim}`);
    }
  }
  form.close();
  desk.close();
  return faults;
});
