/*
 * Random sessions at simulated terminals place orders, take them back, pause algorithms and reload
 * pages while calls to the firm are disturbed, and afterwards the firm's books are compared with
 * what the users were told. The steps record their intentions in `placed`, `wanted`, `swept` and
 * `splits`, and the judging at the end reads these beside the instructions and orders of the
 * practice exchange. Judging comes after `world.recover`, so what still buys by then counts as
 * going on for good. The returned strings are the faults found, and an empty list means that the
 * run has passed.
 */
import {
  ANSWER_LIMIT,
  BOUNCE,
  instr_status_const,
  inTheEnd,
  PB_LBM,
  PriceMode,
  PriceType,
  type RowOutcome,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { InstrRow } from '../../../../practice/common/exchange/rows';
import { sendRows } from '../../confirm-popups/common/send-order';
import { type InstrOrderRequest, instrRowOf } from '../../rules/common/instr-requests';
import { planCancel, planStop } from '../../workflow/common/cancel';
import { faultsOfTold, hear, staleRecords } from './desk.testing';
import { openTerminal, type Terminal, type TerminalUser } from './ordering-terminal.testing';
import { simulate, type World } from './world.testing';

// What orders by itself, and how it is stopped: nobody who was told that something has ended has it still buying, nothing is
// ordered beyond its instruction, and nothing is taken back that nobody wanted back.

const calls = [
  ...[PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.AUTO_ADD_ORDER_STOP, PB_LBM.AUTO_ADD_ORDER_STOP],
  ...[PB_LBM.BATCH_ADDITIONAL_ORDER, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.CMTL_INSTRANSFER, PB_LBM.BATCH_ORDER],
  ...[PB_LBM.STOP_ALGO_OPERATE, PB_LBM.ORDER_CANCEL],
];
/**
 * Kept apart from `SPLIT`: `instrsIn` looks at these codes alone, so the random cancelling and
 * passing on never touches an order that goes out in pieces, and its sums can be checked at the
 * end.
 */
const CODES = ['600000', '600001'];
const SPLIT = ['600002', '600003'];
const DAY = '20270104';
const { canceled } = instr_status_const;
/** For these large orders go out in pieces. */
const PIECES = [1002, 1013];
/** Who places something for whom. The dealer carries out what is placed for the second account. */
const manager: TerminalUser = { account: '100001' };
/**
 * The manager's list below names `DIRECT` twice, so two of three picks fall on it and one on
 * `DEALT`.
 */
const [DIRECT, DEALT, OWN] = [1001, 1009, 1021];
const others: readonly TerminalUser[] = [
  { account: '100009', posts: 'dealer' },
  { account: '100014', posts: 'im,assessor,dealer', next: 100014, isAutomatic: true },
];
/**
 * A user without an entry here, such as 100009, places nothing: his steps go to `carryOut`, and
 * his records are compared for `DEALT` alone.
 */
const accounts: Readonly<Record<string, readonly number[]>> = { 100001: [DIRECT, DIRECT, DEALT], 100014: [OWN] };

/**
 * What one press of the order key meant. `sent` and `heard` change later: the first when the rows
 * go out, the second as outcomes arrive, which may be long after other steps have begun.
 */
interface Placed {
  readonly name: string;
  readonly desk: Terminal;
  readonly projectid: number;
  readonly qty: number;
  readonly kind: 'plain' | 'chase' | 'algorithm';
  sent: number;
  readonly heard: RowOutcome[];
}

// `world` supplies both the chances and the clock. Actions are started without waiting for their
// answers, so several may be on their way at once, and only `pass` and `recover` let time go by
// between them.
simulate('stops', async (world: World) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { exchange } = firm.practice;
  const desks = [await openTerminal(world, manager)];
  for (const other of others) if (chance(60)) desks.push(await openTerminal(world, other));
  const placed: Placed[] = [];
  /** Who wanted what back, by the keys of instructions. */
  const wanted = new Set<string>();
  /** Who has pressed the key for all of an account, and what he had placed for it. */
  const swept: { readonly desk: Terminal; readonly at: number; readonly meant: readonly Placed[] }[] = [];

  // The quantity doubles as a mark: the first placing gets 200, the second 300, the fourteenth
  // 1500. An instruction at the firm is traced back to its placing by account, quantity and user,
  // so two placings must not share a quantity.
  const place = (desk: Terminal, projectid: number) => {
    const kind = pick(['plain', 'plain', 'chase', 'chase', 'algorithm'] as const);
    const { cache, rules } = desk.page;
    const asset = cache.asset(projectid);
    if (!asset) return;
    const one = {
      name: `${kind} ${placed.length + 1}`,
      desk,
      projectid,
      kind,
      qty: (placed.length + 2) * 100,
      sent: 0,
      heard: [] as RowOutcome[],
    };
    const percent = pick([92, 92, 95, 100, 109]);
    const form = { opType: 'Buy', bsflag: '0B', num: one.qty, priceMode: PriceMode.LIMIT_PRICE };
    const funds = [{ asset }];
    const rows = CODES.slice(0, pick([1, 1, 2])).flatMap((stkcode) => {
      // Multiplying by whole percent and dividing by 100 after rounding leaves two decimals: a
      // close of 10.53 at 92 gives 968.76, then 969, then 9.69.
      const price = Math.round(Number(firm.securities.get(`1:${stkcode}`)!['closeprice']) * percent) / 100;
      return rules.instr.common.calcOrderData({ ...form, market: '1', stkcode, price, funds });
    });
    // Leaving before the push keeps the numbering of names and quantities without gaps, and
    // nothing is judged that was never sent.
    if (!rows.length) return;
    const chase = {
      ...{ interval: pick([2, 5, 20]), num: pick([1, 3, 10]), priceMode: PriceMode.FOLLOW_PRICE },
      priceType: pick([PriceType.MATCH_PRICE_ONE, PriceType.RAISE_LIMIT_PRICE]),
    };
    const times = { TimeStart: `${DAY}-09:30:00`, TimeEnd: `${DAY}-10:${between(10, 40)}:00` };
    const params =
      kind === 'chase'
        ? { $autoAddOrder: chase }
        : kind === 'algorithm'
          ? { paramvalue: { strategy_id: '8002', hidden: [], ...times } }
          : {};
    // Recorded before anything is sent, so that a sweep pressed while the rows are still on their
    // way counts this placing among those it was meant for.
    placed.push(one);
    const how = kind === 'chase' ? `every ${chase.interval} s, ${chase.num} times` : '';
    tell(
      `${desk.user.account} places ${one.name}: ${one.qty} of ${rows.length} at ${percent}% for ${projectid} ${how}`,
    );
    // Counts rows, one for a security, so a placing for two codes is expected twice at the firm.
    one.sent = rows.length;
    const host = { send: (request: InstrOrderRequest) => rules.instr.common.instrOrderMulti(request) };
    // Not awaited: the session goes on while the rows travel, and this is how a cancel can
    // overtake an order. Outcomes are added to `heard` one by one for `faultsOfTold`.
    void sendRows(host, rows, (row) => ({ datas: [instrRowOf(row)], params })).then((outcomes) => {
      for (const outcome of outcomes) hear(one.heard, outcome, (text) => tell(`${one.name}: ${text}`));
    });
  };
  /** Each for a security of its own. */
  const splits: { stkcode: string; qty: number; outcomes?: readonly RowOutcome[]; desk: Terminal }[] = [];
  // The index is the number of splits so far, so a third call finds no code and does nothing. One
  // security for each split lets the quantities at the firm be summed without knowing which piece
  // is which.
  const split = (desk: Terminal) => {
    const stkcode = SPLIT[splits.length];
    if (!stkcode || desk.user !== manager) return;
    const { cache, rules } = desk.page;
    const qty = between(3, 40) * 100;
    const price = Math.round(Number(firm.securities.get(`1:${stkcode}`)!['closeprice']) * 95) / 100;
    const form = {
      opType: 'Buy',
      bsflag: '0B',
      num: qty,
      price,
      priceMode: PriceMode.LIMIT_PRICE,
      market: '1',
      stkcode,
    };
    // An account that the page's cache doesn't have is dropped here instead of becoming a fund
    // without an asset.
    const funds = PIECES.flatMap((projectid) => cache.asset(projectid) ?? []).map((asset) => ({ asset }));
    const rows = funds.flatMap((one) => rules.instr.common.calcOrderData({ ...form, funds: [one] }));
    // Pieces of 100 to 1000 against a total of 300 to 4000: the total may fit into one piece or
    // need many, and an interval of 0 sends them without a pause.
    const [unit, interval] = [between(1, 10) * 100, pick([0, 250, 3000])];
    tell(`${qty} of ${stkcode} go out for ${rows.length} accounts, ${unit} every ${interval} ms`);
    const one: (typeof splits)[number] = { stkcode, qty, desk };
    splits.push(one);
    // `outcomes` is set twice, first as told at once and then as settled by `inTheEnd`. If the
    // promise hasn't resolved by the judging, it stays undefined and only the upper limit is
    // checked.
    void desk.page.split(rows, unit, interval).then(async (outcomes) => {
      one.outcomes = outcomes;
      tell(`${stkcode}: ${outcomes.map(({ row, state }) => `${row['qty']} ${state}`).join()}`);
      one.outcomes = await Promise.all(outcomes.map(inTheEnd));
    });
  };
  const instrsIn = (desk: Terminal) =>
    [...desk.page.cache.getInstr().values()].filter(({ stkcode }) => CODES.includes(textOf(stkcode)));
  const some = (rows: readonly TradeRow[]) => (chance(30) ? rows : rows.length ? [pick(rows)] : []);
  // Only cancelling is noted in `wanted`. Stopping must leave the instruction alive, so one that
  // ends up cancelled after a mere stop is reported.
  const takeBack = (desk: Terminal) => {
    const own = instrsIn(desk).filter(({ directoperid }) => textOf(directoperid) === desk.user.account);
    const [chosen, planOf] = [some(own), chance(30) ? planStop : planCancel];
    tell(`${desk.user.account} ${planOf === planStop ? 'stops' : 'takes back'} ${chosen.map(({ kid }) => kid).join()}`);
    for (const { kid } of planOf === planCancel ? chosen : []) wanted.add(textOf(kid));
    // Wrapped in a function because one time in five the key is pressed twice, with the same rows
    // and before the first press has been answered.
    const press = () => void desk.page.takeBack(chosen, planOf);
    press();
    if (chance(20)) press();
  };
  // The last sweep of this desk counts, whichever account it was for. With none so far the time is
  // taken as 0, so a press within the first `BOUNCE` of the clock is dropped as well.
  const sweep = (desk: Terminal, projectid: number) => {
    // the key has bounced
    if (clock.passed() - (swept.findLast((one) => one.desk === desk)?.at ?? 0) < BOUNCE) return;
    tell(`${desk.user.account} takes back all of ${projectid}`);
    // A snapshot: what is placed after the press isn't in it, so it may go on buying without being
    // held against this sweep.
    const meant = placed.filter((one) => one.desk === desk && one.projectid === projectid);
    swept.push({ desk, at: clock.passed(), meant });
    void desk.page.press('all', projectid);
  };
  // The part of a user without accounts of his own. In seven of ten cases, or when no order
  // qualifies, he passes instructions on; otherwise he takes back orders whose instruction his
  // page knows.
  const carryOut = (desk: Terminal) => {
    const { cache } = desk.page;
    const orders = [...cache.getOrder().values()].filter(
      ({ orderstatus, instrkid }) => '27'.includes(textOf(orderstatus)) && cache.getInstr(instrkid),
    );
    if (chance(70) || !orders.length) return void desk.page.pass(some(instrsIn(desk)));
    const chosen = some(orders);
    tell(`${desk.user.account} takes back the orders ${chosen.map(({ kid }) => kid).join()}`);
    void desk.page.takeBackOrders(chosen);
  };
  // Picks among algorithms with status 0 or 2. `judge` counts only 0 as still buying, so one that
  // is left paused isn't reported as such.
  const operate = (desk: Terminal) => {
    const working = instrsIn(desk).filter(({ fn_algo_status: is }) => is === '0' || is === '2');
    if (working.length) void desk.page.operate(pick(working), chance(60));
  };

  // Disturbances are set up before the action, in half of the steps, and are narrowed to the
  // records of the desk that acts, so that they meet the calls it is about to make.
  for (let step = between(8, 32); step > 0; step--) {
    const desk = pick(desks);
    const own = accounts[desk.user.account];
    const owner = { uid: Number(desk.user.account), accounts: own ?? [DEALT] };
    if (chance(50)) world.harm(calls, ['instr', 'order', 'match'], owner);
    const what = between(0, 19);
    // The number is a weighted choice: 0 to 8 place, 9 to 12 take back, 13 to 16 sweep, 17
    // operates an algorithm or splits. A desk without accounts carries out whatever the number is.
    desk.page.do(() => {
      if (!own) return carryOut(desk);
      if (what < 9) return placed.length < 14 && place(desk, pick(own));
      if (what < 13) return takeBack(desk);
      if (what < 17) return sweep(desk, pick(own));
      if (what === 17) return chance(50) ? operate(desk) : split(desk);
    });
    // Tested outside `do` since a reload has to be awaited. A dealer with this number has acted
    // just before, so his page may go while his request is open.
    if (what === 18 && chance(40)) await desk.reload();
    await pass(pick([10, 50, 500, 3000, 12_000, 40_000]));
  }
  await world.recover(8 * 60_000);

  const faults: string[] = [];
  // Judges one instruction, so a placing for two codes comes here twice. It reads the firm's own
  // rows for what is true and the desk's `told` for what the user believes.
  const judge = (one: Placed, instr: InstrRow) => {
    const { told } = one.desk;
    const name = `${one.name} (${instr.kid})`;
    const orders = [...exchange.orders.values()].filter(({ instrkid }) => instrkid === instr.kid);
    const open = orders.filter(({ orderqty, matchqty, cancelqty }) => orderqty > matchqty + cancelqty);
    // Cancelled shares free their room again. For an instruction of 500, an order of 500 with 300
    // cancelled and a second of 300 make 200 + 300 = 500, which is allowed; a further 100 makes
    // 600 and is a fault.
    const taken = orders.reduce((sum, { orderqty, cancelqty }) => sum + orderqty - cancelqty, 0);
    const isCanceled = instr.instrstkstatus === canceled;
    const isLeft = !isCanceled && instr.matchqty < instr.instrqty;
    const isChased = isLeft && instr['algostatus'] === '2';
    // Three ways to go on buying: an open order at the exchange, a chase that would order again,
    // or an algorithm at work. The last two count only while the instruction is neither cancelled
    // nor filled.
    const isBuying = open.length > 0 || isChased || (isLeft && instr['fn_algo_status'] === '0');
    const state = `status ${instr.instrstkstatus}, chase ${instr['algostatus']}, algorithm ${instr['fn_algo_status']}`;
    tell(`${name}: ${state}, ${orders.length} orders, ${open.length} open, ${instr.matchqty} of ${instr.instrqty}`);
    if (taken > instr.instrqty) faults.push(`${name}: ${taken} ordered, ${instr.instrqty} wanted`);
    if (isChased) faults.push(`${name}: its chase goes on at the firm, and nobody looks after it`);
    const sweeps = swept.filter(({ meant }) => meant.includes(one));
    // A cancelled instruction needs a reason on record, either its own key in `wanted` or a sweep
    // whose snapshot holds its placing.
    if (isCanceled && !wanted.has(instr.kid) && !sweeps.length)
      faults.push(`${name}: cancelled, and nobody wanted that`);
    const said = told.filter(({ text }) => text.includes(instr.kid));
    // Each told line carries in `orders` a mark that is compared with order numbers: told at 12,
    // an order 13 of this instruction came later and is a fault, while 12 is not. `isUndone` lets
    // a later line lift the promise, as resuming does for a pause.
    const after = (what: string, isUndone = (_text: string) => false) =>
      said.some(
        ({ text, orders: before }, at) =>
          text.startsWith(`${what} ${instr.kid} done `) &&
          !said.slice(at).some((later) => isUndone(later.text)) &&
          orders.some(({ ordersno }) => ordersno > before),
      );
    if (after('撤单')) faults.push(`${name}: ordered after its user was told that it is taken back`);
    // The second account is left out because a dealer passes its instructions on himself, so a new
    // order there needn't come from the chase.
    if (one.projectid !== DEALT && after('停止追单'))
      faults.push(`${name}: ordered after its user was told that its chase has ended`);
    if (after('暂停', (text) => text.startsWith('恢复'))) faults.push(`${name}: ordered while it is paused`);
    // Only the latest answer about cancelling binds, so an earlier one is outweighed by a refusal
    // that followed it.
    const last = said.findLast(({ text }) => text.startsWith('撤单'));
    if (isBuying && last?.text.includes(' done')) faults.push(`${name}: told as taken back, and it still buys`);
    for (const { told } of desks) {
      for (const { text, orders: before } of told) {
        // Takes the order number from behind the underscore, 17 from a key such as 12_17. Other
        // texts yield undefined, which becomes NaN and equals no order number.
        const [, ordersno] = /^撤委托 \d+_(\d+) done /.exec(text) ?? [];
        const order = orders.find((one) => one.ordersno === Number(ordersno));
        // Looked up in the lines of the same desk that took the order back: a warning shown to
        // somebody else doesn't help him. Plain orders are exempt below, since nothing orders
        // again for them.
        const isTold = told.some((one) => one.text.includes(`${order?.kid}`) && one.text.includes('仍会再次委托'));
        if (order && !isTold && one.kind !== 'plain' && orders.some((later) => later.ordersno > before))
          faults.push(`${name}: ordered again after its order was taken back, and nobody was told`);
      }
    }
    const sweep = sweeps.at(-1);
    if (!isBuying || !sweep) return;
    // Still buying after a sweep is excused only by something the user could read since then: a
    // line that names this instruction as refused, unknown or kept, a general warning, or a reload
    // before the time for an answer was over.
    const isTold = told.some(
      ({ at, text }) =>
        at >= sweep.at &&
        ((/ (refused|unknown|kept) /.test(text) && text.includes(instr.kid)) ||
          /一直未到达|上次登录全撤|尚未委托/.test(text) ||
          // he sees that nobody has answered, and looks at his orders
          (text === '页面重新加载' && at < sweep.at + ANSWER_LIMIT)),
    );
    if (!isTold) faults.push(`${name}: still buys after all was taken back, and nobody was told`);
  };
  for (const { stkcode, qty, outcomes } of splits) {
    for (const account of PIECES) {
      // One sum for two kinds of rows: those of the exchange carry `instrqty`, those of the
      // outcomes `qty`.
      const sum = (rows: readonly { instrqty?: unknown; qty?: unknown }[]) =>
        rows.reduce<number>((all, row) => all + Number(row.instrqty ?? row.qty), 0);
      const booked = sum(
        [...exchange.instrs.values()].filter((row) => row.stkcode === stkcode && row.projectid === account),
      );
      const own = outcomes?.filter(({ row }) => Number(row['projectid']) === account) ?? [];
      const rowsIn = (...states: string[]) => own.filter(({ state }) => states.includes(state)).map(({ row }) => row);
      const [done, unknown] = [sum(rowsIn('done')), sum(rowsIn('unknown'))];
      tell(`${stkcode} for ${account}: ${booked} of ${qty}, told ${done} done, ${unknown} unknown`);
      if (booked > qty) faults.push(`${stkcode} for ${account}: ${booked} ordered, ${qty} wanted`);
      // The firm must lie between what was told as done and that plus the unknown. With 600 done
      // and 200 unknown, 600 to 800 will do, while 500 or 900 is a fault.
      if (outcomes && (booked < done || booked > done + unknown))
        faults.push(`${stkcode} for ${account}: ${booked} ordered, and told were ${done} and ${unknown} unknown`);
    }
  }
  for (const one of placed) {
    const booked = [...exchange.instrs.values()].filter(
      ({ projectid, instrqty, directoperid }) =>
        projectid === one.projectid && instrqty === one.qty && textOf(directoperid) === one.desk.user.account,
    );
    // Rows for two different codes are expected, so only a repeated code shows that a placing was
    // booked twice.
    if (new Set(booked.map(({ stkcode }) => stkcode)).size < booked.length)
      faults.push(`${one.name}: ${booked.length} times at the firm`);
    faults.push(...faultsOfTold(one.name, { sent: one.sent, there: booked.length }, one.heard));
    for (const instr of booked) judge(one, instr);
  }
  // The pages are compared with the firm before their desks are closed, since the comparison reads
  // the page's own records.
  for (const desk of desks) {
    const { account } = desk.user;
    const own = accounts[account] ?? [DEALT];
    for (const fault of staleRecords(world, desk.page, Number(account), own)) faults.push(`${account}: ${fault}`);
    desk.close();
  }
  return faults;
});
