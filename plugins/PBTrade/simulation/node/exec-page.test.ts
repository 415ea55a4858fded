/*
 * Runs a dealer's page through 8 to 20 random steps against single instructions and baskets, and
 * returns the faults it has found. Each step places up to two more, may harm calls, tidies the
 * page, and then executes, refuses, cancels orders, hurries or reloads. Careful actions note what
 * the firm holds before the click and compare it afterwards with what the page says. The
 * exchange's own list of steps and its orders are the measure, and the page's messages are what is
 * tested. At the end no instruction may have more ordered than it wants, whatever hurry has done
 * to it.
 */
import { PB_GSDT_InstrType, PB_LBM } from '@ob/trade';
import { carelessHand, clickable } from './careless.testing';
import { actions, actOn, hearOf, leaveOut, openTab } from './day-lists.testing';
import { buttonIn, labelled } from './dialogs.testing';
import { fill } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// A dealer carries out what managers have placed, baskets too: what is ticked, all of a basket, and one by one at prices of his own and
// in parts, with care and in a hurry, while some of it is taken back.

const [DEALT, DEALER] = [1009, 100009];
const MANAGER = { uid: 100001, name: '周明远' };
const CODES = ['600000', '600001', '600005', '600010'];
const calls = [
  ...[PB_LBM.BATCH_ORDER, PB_LBM.BATCH_ORDER],
  ...[PB_LBM.BATCH_INSTR_REJECT_APPROVE, PB_LBM.BATCH_CANCEL_ORDER, PB_LBM.CMTL_STOCKORDERWITHDRAW],
];
/**
 * In milliseconds of the simulated clock. The loop in executeOne takes 100 off at each turn, so it
 * gives up after 1500 turns.
 */
const PATIENCE = 150_000;

simulatePages('exec page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const window = await openWindow(world, String(DEALER));
  const { hand, told } = window;
  const isSilent = chance(50);
  if (isSilent) await leaveOut(['instr_approv', 'instr_reject']);
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  let count = 0;
  // The quantity grows with each call, 400, then 800, then 1200, so placements can be told apart
  // in the log. A basket takes the last 2, 3 or 4 of the codes, never one alone, so the number of
  // lines is enough to choose between Combine and Single.
  const place = () => {
    const qty = 400 * ++count;
    const lines = (chance(40) ? CODES.slice(between(0, 2)) : [pick(CODES)]).map((stkcode) => {
      const { close } = exchange.security({ market: '1', stkcode });
      // A close of 10 gives 9.5, 10 or 10.3. The rounding keeps it to two decimals, as multiplying
      // can leave a long fraction.
      const price = Number((close * pick([0.95, 1, 1.03])).toFixed(2));
      return {
        ...{ projectid: DEALT, market: '1', stkcode, bsflag: '0B', qty, pricemode: '2', price },
        amount: 0,
        more: {},
      };
    });
    const { Single, Combine } = PB_GSDT_InstrType;
    const [outcome] = exchange.place(lines, MANAGER, { instrtype: lines.length > 1 ? Combine : Single });
    const placed = lines.map(({ stkcode, price }) => `${stkcode} at ${price}`);
    tell(`placed ${qty} of ${placed}: ${outcome!['instrsno']} ${outcome!.errmsg}`);
  };
  // Worked out anew at each call, so the answer changes as instructions are taken back. Whoever
  // has to compare before and after must keep the list he got first.
  const waiting = () =>
    [...exchange.instrs.values()].filter((instr) => JSON.stringify(instr['awaitlist']).includes(String(DEALER)));
  /** What he says to these isn't among the firm's steps. */
  const wantedBack = new Set<unknown>();
  /** Others do something with what he has before him. */
  const interfere = () => {
    const instr = waiting().length ? pick(waiting()) : undefined;
    // With nothing waiting another one is placed. Otherwise half the calls place, about a tenth
    // ask for an instruction back that has no orders yet, and the rest cancel it outright.
    if (!instr || chance(50)) return place();
    if (chance(20) && !instr.order_counts) {
      exchange.askToCancel(instr, { uid: DEALER, name: '秦书言' });
      wantedBack.add(instr);
    } else exchange.cancelInstr(instr.instrsno, instr.stkid, {}, MANAGER);
    tell(`its manager wants ${instr.instrsno} back`);
  };
  type Instr = ReturnType<typeof waiting>[number];
  // Goes by kid and not by instrsno, because the lines of a basket share their number and would be
  // credited with each other's orders.
  const ordersOf = (instrs: readonly Instr[]) =>
    [...exchange.orders.values()].filter(({ instrkid }) => instrs.some(({ kid }) => kid === instrkid));

  const rows = () => [...(seen('.instr-manage .rows')?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);

  const executeTicked = async () => {
    // The draw is made for each line but kept by number, so one hit takes the whole basket. A
    // basket of four at 60 in 100 is left out only if all four miss, which is about 3 times in
    // 100.
    const chosen = new Set(waiting().flatMap(({ instrsno }) => (chance(60) ? instrsno : [])));
    const meant = waiting().filter(({ instrsno }) => chosen.has(instrsno));
    if (!meant.length) return;
    const numbers = meant.map(({ instrsno }) => instrsno);
    const name = pick(['execute', 'execute', 'refuseToExecute'] as const);
    tell(`means to ${name} ${numbers}`);
    // Has to be read before the action: judge takes whatever was added after this count as the
    // outcome of it.
    const steps = exchange.steps.length;
    for (let more = between(0, 2); more > 0; more--) world.clock.after(between(1000, 8000), interfere);
    judge(name, meant, steps, await actOn(world, window, actions[name], numbers));
  };
  // Lives as long as the run and only grows. An instruction agreed to in one step may be carried
  // out during a later one, and must not be taken there for something he never meant.
  const agreed = new Set<Instr>();
  const judge = (
    name: string,
    meant: readonly Instr[],
    steps: number,
    { said, text }: Awaited<ReturnType<typeof actOn>>,
  ) => {
    // The steps of the manager carry another uid, so cancels that fall in between don't count as
    // the dealer's work.
    const done = exchange.steps.slice(steps).filter(({ user }) => user.uid === DEALER);
    const successes = Number(/成功 (\d+) 条/.exec(text)?.[1] ?? 0);
    tell(`${said} "${text}": ${done.map(({ instr, kind }) => `${kind} ${instr.instrsno}`)}`);
    // the firm may have taken up an earlier one late
    for (const instr of meant) agreed.add(instr);
    const others = done.filter(({ instr }) => !agreed.has(instr));
    if (others.length) faults.push(`${others.map(({ instr }) => instr.instrsno)} weren't meant`);
    if (said === 'silent') faults.push(`nobody says what became of ${name}: ${text}`);
    const untold = meant.filter((instr) => wantedBack.has(instr)).length;
    // Answers to a wish for cancelling aren't in the steps, so they are allowed for. If 5 are told
    // as done, 4 steps are found and 1 was wanted back, that agrees; 6 told would be a fault.
    // Fewer told than done is let pass here.
    if (successes > done.length + untold)
      faults.push(`${successes} were told as done, and ${done.length} are: ${text}`);
  };
  /** As the basket's own button says it. */
  const executeBasket = async () => {
    const groups = rows().filter((one) => one.matches('.isGroup'));
    if (!groups.length) return;
    const group = pick(groups);
    await hand.click(group.querySelector('.stkcode'));
    await pass(1000);
    const desk = seen('.exec-desk .exec-form');
    const number = Number(readable(desk?.querySelector('h3')).replace(/\D/g, ''));
    const name = pick(['execute', 'execute', 'refuseToExecute'] as const);
    const button = buttonIn(desk, name === 'execute' ? /整个/ : /^拒绝/);
    const meant = waiting().filter(({ instrsno }) => instrsno === number);
    // The desk may still show another instruction than the row just clicked, or none. Its number
    // has to stand in that row, or the answer would be judged against the wrong basket.
    if (!button || !readable(group).includes(String(number))) return tell(`the basket isn't there: ${readable(desk)}`);
    tell(`means to ${name} all ${meant.length} of ${number}`);
    const steps = exchange.steps.length;
    // These may come from the very moment of the click on, earlier than for ticked rows, where the
    // first second is left free.
    for (let more = between(0, 2); more > 0; more--) world.clock.after(between(0, 8000), interfere);
    judge(name, meant, steps, await hearOf(world, window, actions[name], meant.length, () => hand.click(button)));
  };
  /** A part at a price of his own. */
  const executeOne = async () => {
    if (!waiting().length) return;
    const instr = pick(waiting());
    const { instrsno, instrqty, orderqty, instrprice, stkcode } = instr;
    // Number and code are both needed, as the number alone fits every line of a basket.
    const row = rows().find((one) => [String(instrsno), stkcode].every((text) => readable(one).includes(text)));
    if (!row) return;
    await pass(100);
    await hand.click(row.querySelector('[role=gridcell]:nth-child(3)') ?? row);
    await pass(1500);
    // A function, since it is asked again after the fields are filled: the form may have moved on
    // to another instruction meanwhile, and the price would then be sent for that one.
    const isShown = () =>
      readable(seen('.instr-detail header span')) === String(instrsno) &&
      readable(seen('.instr-detail')).includes(stkcode);
    const form = () => seen('.exec-form');
    if (!isShown() || !form()?.querySelector('input:enabled')) return tell(`${instrsno} isn't there`);
    const button = () => form()?.querySelector('footer button');
    // Whole hundreds up to the quantity, but no more than what is still to be ordered, and at
    // least 100. With 800 wanted and 300 ordered, a draw of 700 becomes 500.
    const qty = Math.max(100, Math.min(instrqty - orderqty, 100 * between(1, instrqty / 100)));
    // At the instruction's price half the time, else one or two hundredths below. Without the
    // rounding a fraction left by the subtraction would differ from the order's price in the
    // strict comparison below.
    const price = Number((instrprice - pick([0, 0, 0.01, 0.02])).toFixed(2));
    await fill(hand, labelled(form(), '执行价格'), String(price));
    await fill(hand, labelled(form(), '执行数量'), String(qty));
    await pass(600);
    if (!isShown()) return tell(`${instrsno} has gone`);
    // The same button takes the instruction back if its manager asks for that, so pressing it here
    // would be another deed than the one judged.
    if (readable(button()).startsWith('撤单')) return tell(`${instrsno} is to be taken back`);
    // Both marks are set before the click. Orders and messages beyond them are taken as the answer
    // to it.
    const [before, heard] = [ordersOf([instr]).length, told.length];
    tell(`has ${qty} of ${instrsno} ordered at ${price}`);
    if (chance(30)) world.clock.after(between(0, 5000), interfere);
    await hand.click(button());
    let text = '';
    for (let left = PATIENCE; left > 0 && !text; left -= 100) {
      await pass(100);
      // A question is read and then left with Escape, so no order may come of it. Its text ends
      // the loop and holds no word of success.
      if (question()) {
        await pass(1500);
        text = `asked: ${readable(question())}`;
        await hand.press('Escape');
      }
      text ||= told.slice(heard).findLast((one) => one.includes('执行：') && !one.includes('执行：正在')) ?? '';
      // The note in the form is read only from the seventh turn, 700 ms after the click, so one
      // that stood there before has time to go. Messages that execution is under way were passed
      // over above, as they aren't an outcome.
      if (left < PATIENCE - 500)
        text ||= /未执行：.*|请输入.*|执行[价数].*/.exec(readable(form()?.querySelector('.told')))?.[0] ?? '';
    }
    // Orders stand in the order they were added, so cutting off the earlier count leaves the new
    // ones.
    const own = ordersOf([instr]).slice(before);
    const done = own.map(({ orderqty: ordered, orderprice }) => `${ordered} at ${orderprice}`);
    tell(`"${text}": ${done}`);
    if (!text) faults.push(`nobody says what became of ${qty} of ${instrsno}, which has ${done}: ${readable(form())}`);
    if (own.length > 1 || own.some((one) => one.orderqty !== qty || one.orderprice !== price))
      faults.push(`${qty} of ${instrsno} at ${price} were wanted, and there are ${done}`);
    // Success must be told exactly when there is an order: success without one is a fault, and so
    // is an order without success. Words of an unknown or voided outcome are excused either way.
    if (/成功 1 条/.test(text) !== own.length > 0 && !/未知|作废/.test(text))
      faults.push(`${qty} of ${instrsno} has ${done}, and is told as ${text}`);
  };
  /** The firm doesn't hear of it, and his page breaks: the next one says what may still be there. */
  const loseCancel = async (left: () => number) => {
    // Ticks each row that isn't ticked yet, so the cancel covers all the records shown.
    for (const box of seen('.exec-records')?.querySelectorAll('.GridRow:not(.checked) .check_box') ?? [])
      await hand.click(box);
    await pass(600);
    // Must be in force before the click, or the cancel could still get its answer and there would
    // be nothing to lose.
    firm.practice.faults.add({ kind: 'silent', ms: 20_000 });
    await hand.click(seen('[data-action=cancel-order]'));
    await pass(1000);
    const isAsked = readable(question()).startsWith(actions.cancelOrders.asks);
    await hand.press('Enter');
    await pass(300);
    const heard = told.length;
    await window.reload(true);
    await pass(8000);
    const isTold = told.slice(heard).some((one) => one.includes('笔委托在上次登录时已发送撤单'));
    // A message is owed only if the cancel was really asked about and orders are still resting.
    // The count is taken now, since the firm may have cancelled them during the reload.
    if (isAsked && left() && !isTold) faults.push(`${left()} are left of what he took back, and nobody says so`);
  };
  /** Of the instruction before him. */
  const takeOrdersBack = async () => {
    await openTab(hand, '已通过');
    await pass(1000);
    // Each row has 30 chances in 100, from the top down. If none is drawn, the records that
    // already stand there are used.
    const row = rows().find(() => chance(30));
    if (row) await hand.click(row.querySelector('[role=gridcell]:nth-child(3)'));
    await pass(1000);
    // What is neither matched nor cancelled: 1000 ordered, 400 matched and 100 cancelled leave
    // 500.
    const isResting = ({ orderqty, matchqty, cancelqty }: ReturnType<typeof ordersOf>[number]) =>
      orderqty - matchqty - cancelqty > 0;
    const shown = [...(seen('.exec-records')?.querySelectorAll('[role=gridcell]') ?? [])].map(readable);
    const orders = [...exchange.orders.values()].filter(
      (one) => isResting(one) && shown.includes(String(one.ordersno)),
    );
    if (!orders.length) return;
    const numbers = orders.map(({ ordersno }) => ordersno);
    tell(`takes back ${numbers}`);
    if (chance(30)) return loseCancel(() => orders.filter(isResting).length);
    const { said, text } = await actOn(world, window, actions.cancelOrders, numbers);
    const left = orders.filter(isResting).length;
    tell(`${said} "${text}": ${left} are left`);
    if (said === 'silent') faults.push(`nobody says what became of the cancel of ${numbers}: ${text}`);
    if (said === 'done' && left)
      faults.push(`${left} of ${numbers} are left, and all were told as taken back: ${text}`);
    // Told as refused, unsent or kept, it is false only if something of every order was cancelled.
    // One order left untouched is enough to let the words stand.
    if (/refused|unsent|kept/.test(said) && orders.every(({ cancelqty }) => cancelqty > 0))
      faults.push(`${numbers} are taken back, and told as ${said}: ${text}`);
  };
  const executeInHurry = async () => {
    for (let left = between(2, 6); left > 0; left--) {
      // Looked up at each turn, since the last press may have replaced the form.
      const button = seen('.exec-form')?.querySelector('footer button');
      if (rows().length && chance(30))
        await quick.click(pick(rows()).querySelector(pick(['.check_box', '[role=gridcell]'])));
      else if (button && chance(30)) await quick.click(button);
      else if (chance(15)) await quick.click(pick(clickable()));
      else await quick.press(pick(['F10', 'F10', 'F11', 'Enter', 'Enter', 'ArrowDown', ' ']));
      await pass(between(50, 1500));
      if (chance(20)) interfere();
    }
  };

  for (let step = between(8, 20); step > 0; step--) {
    for (let more = between(0, 2); more > 0; more--) place();
    if (chance(40)) world.harm(calls, ['instr', 'order'], { uid: DEALER, accounts: [DEALT] });
    await pass(pick([100, 1000]));
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!seen('.instr-manage')) await window.openMenu('指令管理');
    if (chance(80)) await openTab(hand, '待处理');
    // Each chance counts only for what those before it have left: about 30 in 100 ticked, 18 a
    // basket, 11 cancels, 21 a single one, 18 in a hurry and 3 reloads.
    if (chance(30)) await executeTicked();
    else if (chance(25)) await executeBasket();
    else if (chance(20)) await takeOrdersBack();
    else if (chance(50)) await executeOne().catch(({ message }) => tell(`gave up: ${message}`));
    else if (chance(85)) await executeInHurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    // what is left of an instruction is only in questions, and these name the first eight
    faults.push(...window.faults().filter((fault) => !fault.includes('read quantity of 30004')));
    await pass(pick([100, 1000, 15_000]));
  }
  for (const instr of exchange.instrs.values()) {
    const { instrsno, instrqty } = instr;
    // Cancelled quantity is free to be ordered again. If 400 are wanted and an order of 400 had
    // 100 cancelled, another 100 makes 400 and is right, while 200 would be a fault.
    const ordered = ordersOf([instr]).reduce((sum, { orderqty, cancelqty }) => sum + orderqty - cancelqty, 0);
    if (ordered > instrqty) faults.push(`${instrsno} wants ${instrqty}, and ${ordered} are ordered`);
  }
  await window.close();
  return faults;
});
