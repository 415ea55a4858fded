/*
 * Plays a user who orders shares and now and then closes his page, against a simulated firm, and
 * compares what the exchange holds with what he was told. `order` lists a Press before it asks and
 * fills in its outcome as answers come; `reach` brings one share to a fixed holding through an
 * order form, perhaps beside a colleague who does the same. Both give orderConfirm a host built
 * upon `way`, whose confirm waits and then looks at doubt(). The loop starts them without awaiting
 * them and moves the clock, so they can overlap. After a recovery the faults are gathered and
 * returned.
 */
import { Emitter, inTheEnd, PB_LBM, PriceMode, type TradeRow, toDisposable } from '@ob/trade';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { doubtOfOrders, orderConfirm, type SendOrderHost } from '../../confirm-popups/common/send-order';
import { TargetOrders } from '../../confirm-popups/common/target-orders';
import type { RowOutcome } from '../../order-entry/common/contracts';
import { aShares } from '../../order-entry/common/order-business';
import { OrderModel } from '../../order-entry/common/order-model';
import { type InstrOrderRequest, instrRowOf } from '../../rules/common/instr-requests';
import { callOffLost, type Desk, openDesk, staleRecords, think, userStore } from './desk.testing';
import { simulate } from './world.testing';

// A user who wants shares for several accounts, and presses again when nothing seems to come of it. He has each order once, is never
// told what isn't so, and nothing that nobody has heard of holds back its quantity without a word.

const USER = 100001;
const accounts = [1001, 1013];
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];

/** What he wants to hold of a share that he orders nothing else of. */
const TARGET = { projectid: 1001, stkcode: '600010', more: 700 };

/**
 * The outcome stays undefined until orderConfirm has answered on a desk that is still the current
 * one. A press whose page went first therefore claims nothing, and only its number at the exchange
 * and its place in the lists are checked.
 */
interface Press {
  readonly name: string;
  readonly row: TradeRow;
  outcome?: RowOutcome;
}

simulate('orders', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const store = userStore(world);
  const config = createConfig({ getVal: () => undefined, save() {} });
  let desk: Desk = await openDesk(world, store);
  const presses: Press[] = [];
  const faults: string[] = [];
  // Account, share and quantity are enough to know an instruction by, because no two presses have
  // the same quantity. The target's share isn't among those that `order` picks, so its
  // instructions can't be mistaken for a press.
  const instrsOf = ({ row }: Press) =>
    [...firm.practice.exchange.instrs.values()].filter(
      (instr) =>
        instr.projectid === row['projectid'] && instr.stkcode === row['stkcode'] && instr.instrqty === row['qty'],
    );

  /** Nobody presses anything else while he is asked. */
  const reader = { isAsked: false };
  const way = ({ cache, rules }: Desk) => ({
    entry: config.pageConf.stockDoOrder,
    checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
    trace() {},
    sent() {},
    send: (request: InstrOrderRequest) => rules.instr.common.instrOrderMulti(request),
    // Asks the untold orders of the desk that the host was made for, even if `desk` has been
    // replaced since.
    doubtAbout: (rows: readonly TradeRow[]) => doubtOfOrders(cache.untold, rows),
  });

  const order = async () => {
    const [projectid, stkcode] = [pick(accounts), pick(['600000', '600001', '600005'])];
    // each is known by its quantity
    const num = 100 * (presses.length + 1);
    const close = Number(firm.securities.get(`1:${stkcode}`)!['closeprice']);
    // The loop may put another desk into `desk` while this order waits. The one it began with is
    // kept, and a difference after an await means that its page has gone.
    const own = desk;
    const { cache, rules } = own;
    const { common } = rules.instr;
    const asset = cache.asset(projectid);
    if (!asset) return;
    // The price is 92% of the close, cut down to a hundredth: a close of 10.37 gives 954.04, then
    // 954, then 9.54.
    const input = { market: '1', stkcode, opType: 'Buy', bsflag: '0B', num, price: Math.floor(close * 92) / 100 };
    const funds = [{ asset }];
    const datas = common
      .calcOrderData({ ...input, funds, priceMode: PriceMode.LIMIT_PRICE })
      .map((row) => instrRowOf(row));
    // The three fields that instrsOf compares are written last, so they hold even if calcOrderData
    // gave no row or another quantity.
    const press: Press = { name: `order ${presses.length + 1}`, row: { ...datas[0], projectid, stkcode, qty: num } };
    // Nothing is awaited between the reading of presses.length and this push. Otherwise two
    // presses could get the same quantity.
    presses.push(press);
    tell(`${press.name}: ${num} ${stkcode} for ${projectid}`);
    const host: SendOrderHost = {
      ...way(own),
      async confirm({ rows, doubt, confirmed }) {
        await think(world, reader);
        // the question has gone with its page
        if (desk !== own) return undefined;
        // he means another one, and says so
        if (doubt()) tell(`${press.name}: ${doubt()}`);
        // A doubt doesn't stop him here, unlike in `reach`: another order with a quantity of its
        // own is what he wants.
        return confirmed(rows, '');
      },
    };
    const [outcome] = await orderConfirm(host, { datas, params: {} }, {});
    if (desk !== own) return;
    press.outcome = outcome!;
    tell(`${press.name}: ${outcome!.state} ${outcome!.reason ?? ''}`);
    // The first outcome may not be the last word. The later one takes its place, since the checks
    // at the end judge by what he was told last.
    void inTheEnd(outcome!).then((last) => {
      if (desk !== own) return;
      press.outcome = last;
      if (last !== outcome) tell(`${press.name} in the end: ${last.state} ${last.reason}`);
    });
  };

  /** Who wants the same share brought to the same target, and looks at it whenever he likes. */
  const colleague = chance(40) ? await openDesk(world, userStore(world), '100015') : undefined;
  const other = { isAsked: false };
  /** Who has sent his while he could see none of the other's, and where. */
  const unseen = new Map<object, Desk>();
  const targets = new Map<Desk, TargetOrders>();
  let isTold = false;
  // A desk keeps one TargetOrders for all its forms. `reach` builds a new form each time, and a
  // new tracker with it would also add another listener.
  const targetsOf = (own: Desk) => {
    const known = targets.get(own);
    if (known) return known;
    const made = new TargetOrders({ clock, cache: own.cache, userId: () => own.line.user.PB_GPARAMS.g_userid });
    made.onOvertaken(([instr]) => {
      tell(`somebody has bought for the target just before ${instr!['instrsno']}`);
      // Only a desk that is still open can have told anybody. Once true it stays true.
      isTold ||= !own.isClosed();
    });
    targets.set(own, made);
    return made;
  };

  // Adds up what was ordered less what was cancelled, whoever ordered it: 700 with 200 cancelled
  // and another 200 make 700.
  const bought = () => {
    const { projectid, stkcode } = TARGET;
    const isMeant = (row: { projectid: number; stkcode: string }) =>
      row.projectid === projectid && row.stkcode === stkcode;
    return [...firm.practice.exchange.orders.values()]
      .filter(isMeant)
      .reduce((sum, { orderqty, cancelqty }) => sum + orderqty - cancelqty, 0);
  };
  // Read once, before anything is ordered. The target is this plus 700 and must not move with what
  // is bought later.
  const heldAtFirst = Number(
    desk.cache.holdingsIn(TARGET.projectid).find(({ stkcode }) => stkcode === TARGET.stkcode)?.['stkholdqty'] ?? 0,
  );
  /** He orders what is missing, as often as he likes, and means nothing twice. */
  const reach = async (own = desk, by = reader) => {
    const { cache, rules } = own;
    const { projectid, stkcode, more } = TARGET;
    const asset = cache.asset(projectid);
    if (!asset) return;
    callOffLost(world, own);
    const close = Number(firm.securities.get(`1:${stkcode}`)!['closeprice']);
    const host: SendOrderHost = {
      ...way(own),
      async confirm({ rows, doubt, confirmed }) {
        await think(world, by);
        // Looked up after he has thought, because the other's instruction may have arrived
        // meanwhile. If he sees one for this share he is taken out of `unseen` again.
        const isThere = [...cache.getInstr().values()].some((row) => row['stkcode'] === stkcode);
        if (isThere) unseen.delete(by);
        else unseen.set(by, own);
        // He agrees only on a desk that is still in use, his own or the colleague's, and only
        // without a doubt. Undefined leaves the order unsent.
        return (desk === own || colleague === own) && !doubt() ? confirmed(rows, '') : undefined;
      },
    };
    const { form } = new OrderModel(aShares, {
      ...{ clock, cache: cache as never, rules, search: () => [], settings: { get() {}, set() {} } },
      accounts: { accounts: [{ asset }], onChange: new Emitter<void>().event, untick() {} },
      watchQuote: () => toDisposable(() => {}),
      placedSince: () => targetsOf(own).placedSince(),
      // the next approver may be away, and he is asked whether he means it all the same
      async vaildNextFlow() {
        if (chance(50)) await think(world, by);
        return true;
      },
      async send(request, about) {
        const missing = request.datas?.[0]?.['qty'];
        tell(`${missing} are missing of the target`);
        const outcomes = await orderConfirm(host, request, about);
        tell(`${missing} of the target: ${outcomes[0]?.state} ${outcomes[0]?.reason}`);
        return outcomes;
      },
    });
    // The form gets the holding to end with, not the quantity to buy. With 300 held at first that
    // is 1000, and the quantity in the request is what is still missing.
    form.set({ stock: cache.stock('1', stkcode)!, opType: 'Transfer', num: String(heldAtFirst + more) } as never);
    form.set({ price: String(Math.floor(close * 109) / 100) });
    if (!(await form.submit())) tell(`nothing to the target: ${form.errorMsg}`);
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: USER, accounts });
    if (colleague && chance(40)) other.isAsked || void reach(colleague, other);
    // Of a hundred steps about 60 order, 28 go for the target and 12 close the page and open it
    // again. While he is being asked, the first two do nothing but let time pass.
    if (chance(60)) reader.isAsked || void order();
    else if (chance(70)) reader.isAsked || void reach();
    else {
      desk.close(world.isSudden());
      // The new desk gets the same store, so what the old one kept for this user is there again.
      desk = await openDesk(world, store);
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  // Further tries after the recovery must neither leave the target short nor go beyond it.
  for (let time = 0; time < 3; time++) {
    void reach();
    await pass(2 * 60_000);
  }
  // what both send while nothing comes through nobody can know before
  const isHeard = isTold || [...unseen.values()].some((one) => one.isClosed());
  // If both buy 700 there are 1400. That is accepted only if both sent unseen and a desk told of
  // it, or one of their pages was closed and could tell nobody.
  if (bought() !== TARGET.more && (unseen.size < 2 || !isHeard))
    faults.push(`${bought()} were bought of the target, and ${TARGET.more} were wanted`);

  for (const press of presses) {
    const there = instrsOf(press);
    const { state, reason = '', isUnsent } = press.outcome ?? {};
    if (there.length > 1) faults.push(`${press.name} is there ${there.length} times`);
    if (state === 'done' && !there.length) faults.push(`${press.name} was told as done, and isn't there`);
    if (there.length && (state === 'refused' || state === 'kept'))
      faults.push(`${press.name} is there, and was told as ${isUnsent ? 'not sent' : state}: ${reason}`);
    // This holds for an order that isn't there at all, since `every` is true of an empty list.
    const isShown = there.every(({ kid }) => desk.cache.getInstr(kid));
    if (!isShown) faults.push(`${press.name} is there, and in no list`);
  }
  const { untold } = desk.cache;
  const lost = new Set(untold.lost.map(({ id }) => id));
  for (const { id, rows } of untold.unanswered(clock.passed())) {
    // The rows of an untold order are matched by quantity alone, which they carry as instrqty and
    // the press as qty.
    const like = presses.find(({ row }) => rows.some((one) => Number(one['instrqty']) === row['qty']));
    const isThere = like && instrsOf(like).length > 0;
    // An order that has arrived must no longer be unanswered. One that hasn't must be among the
    // lost ones, or its quantity would stay held back with no way out for the user.
    if (isThere) faults.push(`${like.name} is there, and counts as unknown`);
    else if (!lost.has(id))
      faults.push(`${like?.name} holds back its quantity, and its user can't say that it never arrived`);
  }
  faults.push(...staleRecords(world, desk, USER, accounts));
  desk.close();
  colleague?.close();
  return faults;
});
